/// The stored form:
///
///     class name   UTF-8 string, empty when nothing is held
///     byte count   int32, only with a class name
///     bytes        what the object's Serialize wrote, only with a class name

#include "Foundation/Serialization/BufferedObject.h"

#include "Foundation/Serialization/ArchiveTools.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

using VObj::Verify;

void CBufferedObject::Hold(VObj::CUnicodeStringView newClassName, VObj::CBytes newBytes) {
    VObj::CUnicodeString name(newClassName);
    const std::lock_guard guard(lock);
    className.swap(name);
    bytes.swap(newBytes);
}

void CBufferedObject::SetObject(const VObj::IObject* object) {
    if (object == nullptr) {
        Hold({}, {});
    } else {
        Hold(VObj::GetObjectClassName(*object), VObj::StoredBytes(*object));
    }
}

VObj::CPtr<VObj::IObject> CBufferedObject::CreateObject() const {
    const std::lock_guard guard(lock);
    Verify(HasObject());
    VObj::CPtr<VObj::IObject> object = VObj::CreateStoredObject(className, u"<" + className + u">");
    LoadObject(*object);
    return object;
}

void CBufferedObject::LoadObject(VObj::IObject& object) const {
    const std::lock_guard guard(lock);
    Verify(HasObject());
    VObj::LoadStoredBytes(object, bytes, u"<" + className + u">");
}

bool CBufferedObject::HasObject() const {
    const std::lock_guard guard(lock);
    return !className.empty();
}

VObj::CUnicodeString CBufferedObject::GetClassName() const {
    const std::lock_guard guard(lock);
    return className;
}

int32_t CBufferedObject::GetDataSize() const {
    const std::lock_guard guard(lock);
    Verify(HasObject());
    return static_cast<int32_t>(bytes.size());
}

void CBufferedObject::WriteData(VObj::CArchive& archive) const {
    const std::lock_guard guard(lock);
    Verify(HasObject());
    archive.Write(bytes.data(), bytes.size());
}

void CBufferedObject::WriteDataToFile(VObj::CBaseFile& file) const {
    const std::lock_guard guard(lock);
    Verify(HasObject());
    file.Write(bytes.data(), bytes.size());
}

void CBufferedObject::ReadData(VObj::CArchive& archive, int32_t count, VObj::CUnicodeStringView newClassName) {
    Hold(newClassName, archive.ReadBytes(std::max(count, 0)));
}

void CBufferedObject::ReadDataFromFile(VObj::CBaseFile& file, int32_t count, VObj::CUnicodeStringView newClassName) {
    if (count > file.GetLength() - file.GetPosition()) {
        throw VObj::CFileException(VObj::EFileCause::EndOfFile, 0, file.GetFileName());
    }
    VObj::CBytes read(static_cast<std::size_t>(std::max(count, 0)));
    file.ReadExactly(read.data(), read.size());
    Hold(newClassName, std::move(read));
}

void CBufferedObject::AttachData(VObj::CMemoryFile& file, VObj::CUnicodeStringView newClassName) {
    Hold(newClassName, file.Detach());
}

bool CBufferedObject::IsEqual(const CBufferedObject& other) const {
    if (this == &other) {
        return true;
    }
    const std::scoped_lock guard(lock, other.lock);
    return className == other.className && bytes == other.bytes;
}

void CBufferedObject::Serialize(VObj::CArchive& archive) {
    if (archive.IsStoring()) {
        const std::lock_guard guard(lock);
        SerializeUtf8String(archive, className);
        if (HasObject()) {
            archive.Store(bytes);
        }
        return;
    }
    VObj::CUnicodeString storedName;
    SerializeUtf8String(archive, storedName);
    if (storedName.empty()) {
        Hold({}, {});
    } else {
        Hold(storedName, archive.ReadBytes(archive.Load<int32_t>()));
    }
}

void CBufferedObject::Skip(VObj::CArchive& archive) {
    Verify(archive.IsLoading());
    VObj::CUnicodeString storedName;
    SerializeUtf8String(archive, storedName);
    if (!storedName.empty()) {
        const auto count = archive.SerializeCount(0);
        archive.Seek(static_cast<int64_t>(count), VObj::CArchive::EOrigin::Current);
    }
}

void CopyObjectIfDifferent(const VObj::IObject& source, VObj::IObject& target) {
    if (&source == &target) {
        return;
    }
    const VObj::CBytes bytes = VObj::StoredBytes(source);
    const VObj::CUnicodeString className = VObj::GetObjectClassName(source);
    if (className != VObj::GetObjectClassName(target) || bytes != VObj::StoredBytes(target)) {
        VObj::LoadStoredBytes(target, bytes, u"<" + className + u">");
    }
}

}  // namespace Kavari
