#pragma once

#include <VObj/Archive/Archive.h>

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

    /// Stores the object here; null empties. The old content stays when storing fails.
    void SetObject(const VObj::IObject* object);
    /// A new live object of the held class.
    VObj::CPtr<VObj::IObject> CreateObject() const;
    /// Loads the held bytes into an existing object, whatever its class. Damaged bytes are reported
    /// under the held class's name in angle brackets.
    void LoadObject(VObj::IObject& object) const;

    bool HasObject() const;
    VObj::CUnicodeString GetClassName() const;
    int32_t GetDataSize() const;

    /// Appends the held bytes alone.
    void WriteData(VObj::CArchive& archive) const;
    void WriteDataToFile(VObj::CBaseFile& file) const;
    /// Holds the next `count` bytes as an object of the class; a count below 1 means no bytes.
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
    mutable std::recursive_mutex lock;
    VObj::CUnicodeString className;
    VObj::CBytes bytes;

    void Hold(VObj::CUnicodeStringView newClassName, VObj::CBytes newBytes);
};

/// Loads the target from the source's stored bytes unless it stores the same ones already.
void CopyObjectIfDifferent(const VObj::IObject& source, VObj::IObject& target);

}  // namespace Kavari
