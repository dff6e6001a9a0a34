#pragma once

#include <VObj/Archive/Archive.h>

#include <memory>
#include <mutex>

namespace Kavari {

/// An object in stored form: its registered class name and the bytes that its `Serialize` wrote.
/// It keeps large items cheap to hold, compare and pass on, and makes them live on demand.
/// All operations may be called from any thread. Operations that need a held object raise an
/// internal error when there is none.
class CBufferedObject final : public virtual VObj::IObject {
public:
    /// Holds nothing.
    CBufferedObject() = default;
    explicit CBufferedObject(const VObj::IObject* object) { SetObject(object); }

    /// Stores the object here; null empties. The class must be registered. The old content stays
    /// when storing fails.
    void SetObject(const VObj::IObject* object);
    /// A new live object of the held class. A class that stored data may not name raises
    /// ERR_BAD_ARCHIVE.
    VObj::CPtr<VObj::IObject> CreateObject() const;
    /// Loads the held bytes into an existing object, whatever its class. Damaged bytes are reported
    /// under the held class's name in angle brackets.
    void LoadObject(VObj::IObject& object) const;

    bool HasObject() const;
    /// Empty when nothing is held.
    VObj::CUnicodeString GetClassName() const;
    int32_t GetDataSize() const;
    /// The held bytes, which never change. Another object may be held by now.
    std::shared_ptr<const VObj::CBytes> GetData() const;

    /// Appends the held bytes alone.
    void WriteData(VObj::CArchive& archive) const;
    void WriteDataToFile(VObj::CBaseFile& file) const;
    /// Holds the next `count` bytes as an object of the class; a count below 1 means no bytes. More
    /// bytes than are left raise ERR_BAD_ARCHIVE, and the old content stays.
    void ReadData(VObj::CArchive& archive, int32_t count, VObj::CUnicodeStringView className);
    void ReadDataFromFile(VObj::CBaseFile& file, int32_t count, VObj::CUnicodeStringView className);
    /// Takes the file's content over and leaves the file empty.
    void AttachData(VObj::CMemoryFile& file, VObj::CUnicodeStringView className);

    /// Whether class names and bytes are the same.
    bool IsEqual(const CBufferedObject& other) const;

    void Serialize(VObj::CArchive& archive) override;
    /// Passes over one stored buffered object.
    static void Skip(VObj::CArchive& archive);

private:
    struct CContent {
        VObj::CUnicodeString className;
        VObj::CBytes bytes;

        void Load(VObj::IObject& object) const;
        friend bool operator==(const CContent&, const CContent&) = default;
    };

    mutable std::mutex lock;
    /// Null when nothing is held. The content itself never changes, only which one is held, so the
    /// lock is never kept while bytes are copied or other objects are called.
    std::shared_ptr<const CContent> content;

    void Hold(VObj::CUnicodeStringView className, VObj::CBytes bytes);
    std::shared_ptr<const CContent> FindContent() const;
    std::shared_ptr<const CContent> GetContent() const;
};

/// Loads the target from the source's stored bytes unless it stores the same ones already.
void CopyObjectIfDifferent(const VObj::IObject& source, VObj::IObject& target);

}  // namespace Kavari
