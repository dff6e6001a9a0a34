#pragma once

#include <VObj/Files/File.h>

namespace Kavari {

/// A file that says, by being held, that somebody is there, and by its text, who. It goes when it is released.
///
/// It belongs to the process that made it. A process forked from that one does not hold it, so nobody takes the one
/// for alive because of the other.
class CLockFile {
public:
    CLockFile() = default;
    CLockFile(const CLockFile&) = delete;
    CLockFile& operator=(const CLockFile&) = delete;
    ~CLockFile() { Release(); }

    /// Deletes a file that nobody holds; false when somebody does. A missing file is fine, one that cannot be looked at
    /// counts as held.
    static bool RemoveIfFree(VObj::CUnicodeStringView path);

    /// Makes one attempt; false when somebody holds the file. Nothing must be held yet.
    bool Create(VObj::CUnicodeStringView path);
    /// Deletes the file. A failure is a warning.
    void Release() noexcept;
    bool IsHeld() const noexcept { return file.IsOpen(); }
    /// Whether the held file is still the one that others find at its path.
    bool IsInPlace() const { return file.IsInPlace(); }

private:
    VObj::CFile file;
    CLockFile* nextHeld = nullptr;

    /// What this process holds. A forked process lets go of it before it does anything else.
    static CLockFile* firstHeld;

    static void WatchForks();
    static void LeaveToParent() noexcept;
    bool Open(VObj::CUnicodeStringView path);
};

}  // namespace Kavari
