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

namespace {

/// The name under which damaged bytes of a class are reported.
VObj::CUnicodeString ReportedName(const VObj::CUnicodeString& className) {
    // A class named Foo is reported as <Foo>.
    return u"<" + className + u">";
}

}  // namespace

void CBufferedObject::CContent::Load(VObj::IObject& object) const {
    // Works for whatever class the object has, since the class name serves only the report here.
    // CreateObject and LoadObject both end up here.
    VObj::LoadStoredBytes(object, bytes, ReportedName(className));
}

// Every change of content goes through here. The new content is complete before the lock is taken,
// so an exception while it is built leaves the old one in place. The guard is declared after next
// and is therefore destroyed first, which means the old content swapped into next is freed once
// the lock is released.
void CBufferedObject::Hold(VObj::CUnicodeStringView className, VObj::CBytes bytes) {
    // The stored byte count is an int32, and GetDataSize casts to one without a check of its own.
    Verify(bytes.size() <= std::numeric_limits<int32_t>::max());
    std::shared_ptr<const CContent> next;
    // An empty class name means that nothing is held, and any bytes given with it are dropped.
    if (!className.empty()) {
        next = std::make_shared<const CContent>(VObj::CUnicodeString(className), std::move(bytes));
    }
    const std::lock_guard guard(lock);
    content.swap(next);
}

std::shared_ptr<const CBufferedObject::CContent> CBufferedObject::FindContent() const {
    const std::lock_guard guard(lock);
    // The copied pointer keeps this content alive for the caller, even when another thread
    // replaces it right afterwards.
    return content;
}

std::shared_ptr<const CBufferedObject::CContent> CBufferedObject::GetContent() const {
    auto held = FindContent();
    Verify(held != nullptr);
    return held;
}

void CBufferedObject::SetObject(const VObj::IObject* object) {
    if (object == nullptr) {
        Hold({}, {});
        return;
    }
    const VObj::CUnicodeString className = VObj::GetObjectClassName(*object);
    // Hold takes an empty name as an order to empty itself, so without this check an object of an
    // unregistered class would silently wipe the content.
    Verify(!className.empty());
    Hold(className, VObj::StoredBytes(*object));
}

VObj::CPtr<VObj::IObject> CBufferedObject::CreateObject() const {
    // One snapshot supplies both the class name and the bytes, so they belong together even if
    // another thread calls SetObject meanwhile.
    const auto held = GetContent();
    VObj::CPtr<VObj::IObject> object = VObj::CreateStoredObject(held->className, ReportedName(held->className));
    held->Load(*object);
    return object;
}

void CBufferedObject::LoadObject(VObj::IObject& object) const {
    GetContent()->Load(object);
}

bool CBufferedObject::HasObject() const {
    return FindContent() != nullptr;
}

VObj::CUnicodeString CBufferedObject::GetClassName() const {
    const auto held = FindContent();
    return held != nullptr ? held->className : VObj::CUnicodeString();
}

int32_t CBufferedObject::GetDataSize() const {
    return static_cast<int32_t>(GetContent()->bytes.size());
}

std::shared_ptr<const VObj::CBytes> CBufferedObject::GetData() const {
    const auto held = GetContent();
    // The pointer leads to the bytes but shares ownership of the whole content, so nothing is
    // copied and the bytes outlive a later Hold.
    return {held, &held->bytes};
}

void CBufferedObject::WriteData(VObj::CArchive& archive) const {
    const auto held = GetContent();
    archive.Write(held->bytes.data(), held->bytes.size());
}

void CBufferedObject::WriteDataToFile(VObj::CBaseFile& file) const {
    const auto held = GetContent();
    file.Write(held->bytes.data(), held->bytes.size());
}

void CBufferedObject::ReadData(VObj::CArchive& archive, int32_t count, VObj::CUnicodeStringView className) {
    // The bytes are read before Hold is entered, so a failed read changes nothing. A count of -5
    // reads 0 bytes and, given a class name, holds an object without data.
    Hold(className, archive.ReadBytes(std::max(count, 0)));
}

void CBufferedObject::ReadDataFromFile(VObj::CBaseFile& file, int32_t count, VObj::CUnicodeStringView className) {
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
    ReadData(archive, count, className);
    archive.Close();
}

void CBufferedObject::AttachData(VObj::CMemoryFile& file, VObj::CUnicodeStringView className) {
    Hold(className, file.Detach());
}

bool CBufferedObject::IsEqual(const CBufferedObject& other) const {
    // The two locks are taken one after the other, never together. Two threads comparing a with b
    // and b with a cannot block each other, and an object can be compared with itself although the
    // mutex is not recursive.
    const auto held = FindContent();
    const auto others = other.FindContent();
    // Equal pointers settle the cases of shared content and of two empty objects without looking
    // at bytes.
    return held == others || (held != nullptr && others != nullptr && *held == *others);
}

void CBufferedObject::Serialize(VObj::CArchive& archive) {
    if (archive.IsStoring()) {
        const auto held = FindContent();
        archive.Store(VObj::ToUtf8(held != nullptr ? held->className : VObj::CUnicodeString()));
        if (held != nullptr) {
            archive.Store(held->bytes);
        }
        return;
    }
    VObj::CUnicodeString className;
    SerializeUtf8String(archive, className);
    // No byte count follows an empty name, so trying to load one would consume data that belongs
    // to whatever comes next.
    Hold(className, className.empty() ? VObj::CBytes() : archive.Load<VObj::CBytes>());
}

void CBufferedObject::Skip(VObj::CArchive& archive) {
    if (!archive.Load<VObj::CString>().empty()) {
        // The count is checked as a number of one-byte items before it is used to move. With a
        // count of 300 the archive then goes 300 bytes forward without reading them.
        const std::size_t size = archive.CheckCount(archive.Load<int32_t>(), 1);
        archive.Seek(static_cast<int64_t>(size), VObj::CArchive::EOrigin::Current);
    }
}

void CopyObjectIfDifferent(const VObj::IObject& source, VObj::IObject& target) {
    if (&source == &target) {
        return;
    }
    const VObj::CBytes bytes = VObj::StoredBytes(source);
    const VObj::CUnicodeString className = VObj::GetObjectClassName(source);
    // The target is stored for comparison only when the class names match, because the first
    // difference already decides. Objects of different classes are still loaded from the source's
    // bytes.
    if (className != VObj::GetObjectClassName(target) || bytes != VObj::StoredBytes(target)) {
        VObj::LoadStoredBytes(target, bytes, ReportedName(className));
    }
}

}  // namespace Kavari
