/// The stored forms:
///
///     versions    their number as a small value, each version
///     skippable   version 0
///     object      class name     UTF-8 string
///                 byte count     int32
///                 bytes          what the object's Serialize wrote

#include "Foundation/Serialization/ArchiveTools.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>
#include <limits>

namespace Kavari {

using VObj::Verify;

void SerializeUtf8String(VObj::CArchive& archive, VObj::CUnicodeString& text) {
    if (archive.IsStoring()) {
        archive.Store(VObj::ToUtf8(text));
    } else {
        text = VObj::FromUtf8(archive.Load<VObj::CString>());
    }
}

void SerializeFixedNarrowString(VObj::CArchive& archive, VObj::CString& text, std::size_t length) {
    if (archive.IsStoring()) {
        Verify(text.size() >= length);
        archive.Write(text.data(), length);
    } else {
        VObj::CString loaded(length, '\0');
        archive.Read(loaded.data(), length);
        text = std::move(loaded);
    }
}

void SerializeVersions(VObj::CArchive& archive, std::span<const int32_t> currentVersions) {
    auto count = static_cast<int32_t>(currentVersions.size());
    archive.SerializeSmallValue(count);
    archive.Check(count >= 0);
    if (count > std::ssize(currentVersions)) {
        VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE_VERSION, archive.Name());
    }
    for (const int32_t version : currentVersions.first(static_cast<std::size_t>(count))) {
        archive.SerializeVersion(version);
    }
}

namespace {

void CheckVersions(VObj::CUnicodeStringView name, const VObj::CArray<int32_t>& versions,
                   std::span<const int32_t> currentVersions) {
    if (versions.size() > currentVersions.size() ||
        !std::ranges::equal(versions, currentVersions.first(versions.size()), std::less_equal())) {
        VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE_VERSION, name);
    }
}

}  // namespace

void SerializeNamedVersions(VObj::CUnicodeStringView name, std::span<const int32_t> currentVersions,
                            CArchiveNode& node) {
    VObj::CArray<int32_t> versions(currentVersions.begin(), currentVersions.end());
    node.SerializeValue(name, versions);
    CheckVersions(name, versions, currentVersions);
}

void SerializeNamedVersionsText(VObj::CUnicodeStringView name, std::span<const int32_t> currentVersions,
                                CArchiveNode& node) {
    VObj::CUnicodeString text;
    for (const int32_t version : currentVersions) {
        text += (text.empty() ? u"" : u",") + VObj::UnicodeStr(version);
    }
    node.SerializeValue(name, text);
    VObj::CArray<int32_t> versions;
    for (const VObj::CUnicodeString& part : VObj::SplitString(text, u",")) {
        constexpr int32_t unknown = std::numeric_limits<int32_t>::max();
        versions.push_back(VObj::Value<int32_t>(part).value_or(unknown));
    }
    CheckVersions(name, versions, currentVersions);
}

namespace {

void StoreSkippableObject(VObj::CArchive& archive, const VObj::IObject& object) {
    const VObj::CUnicodeString className = VObj::GetObjectClassName(object);
    Verify(VObj::IsStorableClassName(className));
    archive.SerializeVersion(0);
    archive.Store(VObj::ToUtf8(className));
    archive.Store(VObj::StoredBytes(object));
}

}  // namespace

void SerializeSkippableObject(VObj::CArchive& archive, VObj::CPtr<VObj::IObject>& object, CClassNames classesToSkip,
                              VObj::ObjectTest isWanted) {
    if (archive.IsStoring()) {
        Verify(classesToSkip.empty());
        StoreSkippableObject(archive, *object);
        return;
    }
    archive.SerializeVersion(0);
    VObj::CUnicodeString className;
    SerializeUtf8String(archive, className);
    const auto size = static_cast<int64_t>(archive.CheckCount(archive.Load<int32_t>(), 1));
    const int64_t end = archive.Position() + size;
    if (std::ranges::find(classesToSkip, className) != classesToSkip.end()) {
        archive.Seek(end);
        return;
    }
    const VObj::CNestingScope nesting(archive);
    VObj::CPtr<VObj::IObject> loaded = object;
    if (loaded) {
        archive.Check(VObj::GetObjectClassName(*loaded) == className);
    } else {
        loaded = VObj::CreateStoredObject(className, archive.Name());
        archive.Check(isWanted(*loaded));
    }
    archive.Serialize(*loaded);
    archive.Check(archive.Position() == end);
    object = loaded;
}

}  // namespace Kavari
