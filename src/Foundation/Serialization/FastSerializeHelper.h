#pragma once

#include <VObj/Archive/Archive.h>

#include <limits>

namespace Kavari {

/// The change counter after this one; 0 is left to what was never stored.
constexpr int32_t NextChange(int32_t counter) noexcept {
    return counter == std::numeric_limits<int32_t>::max() ? 1 : counter + 1;
}

/// Stands in front of a table whose file is written and read again and again, and spares what has
/// not changed. It keeps room for the table, counts its changes, and so tells a writer that nothing
/// needs writing and a reader that it has read the same before.
///
///     void CLocks::Serialize(VObj::CArchive& archive) {
///         record.Serialize(archive, CFastSerializeHelper::EGrowth::Doubling,
///                          [&](auto) { archive.Serialize(pageLocks, imageLocks); });
///     }
///
/// A save that fails, here or later, leaves the owner's memory ahead of the file: the owner then
/// resets the record and reads the table as if for the first time.
class CFastSerializeHelper {
public:
    enum class EContent {
        /// As last written or read by this record; there is nothing to do.
        Unchanged,
        Changed,
        /// To be written whole: nothing of the table stands at its place yet.
        Moved,
    };
    /// How the room grows when the table has outgrown it. What lies behind the table in the file
    /// moves with every growth.
    enum class EGrowth { Exact, Doubling };

    /// With an initial room for a table that should not move what lies behind it.
    explicit CFastSerializeHelper(int32_t initialRoom = 1) noexcept : firstRoom(initialRoom), room(initialRoom) {}

    /// Forgets what was written or read.
    void Reset() noexcept { *this = CFastSerializeHelper(firstRoom); }
    /// To be called after each change of the table.
    void MarkChanged() noexcept { isChanged = true; }
    bool IsChanged() const noexcept { return isChanged; }
    /// Has the whole table written next time, as in a new file or after one of an older format.
    void ForgetPlace() noexcept { start = -1; }

    /// Reads or writes the table at the archive's position and leaves the archive behind its room.
    /// Calls `body` with the kind of change, unless there is none; answers whether it did.
    template <std::invocable<EContent> Body>
    bool Serialize(VObj::CArchive& archive, EGrowth growth, Body&& body) {
        const EContent content = Begin(archive);
        if (content != EContent::Unchanged) {
            std::forward<Body>(body)(content);
        }
        End(archive, growth);
        return content != EContent::Unchanged;
    }

private:
    int32_t firstRoom;
    int32_t room;
    int32_t changeCounter = 0;
    int64_t start = -1;
    bool isChanged = false;

    EContent Begin(VObj::CArchive& archive);
    void End(VObj::CArchive& archive, EGrowth growth);
};

}  // namespace Kavari
