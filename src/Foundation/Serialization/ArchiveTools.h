#pragma once

#include <Kavari/NamedArchive.h>

/// What several stored formats use on top of the archive's own encodings. Data that cannot be right
/// raises ERR_BAD_ARCHIVE with the archive's name.
namespace Kavari {

/// A text as an 8-bit string in UTF-8.
void SerializeUtf8String(VObj::CArchive& archive, VObj::CUnicodeString& text);

/// An enumeration as a small value.
template <VObj::CountedEnum T>
void SerializeSmallEnum(VObj::CArchive& archive, T& value) {
    if (archive.IsStoring()) {
        archive.WriteSmallValue(static_cast<int32_t>(value));
    } else {
        const int32_t number = archive.ReadSmallValue();
        archive.Check(number >= 0 && number < VObj::EnumInfo<T>::Count);
        value = static_cast<T>(number);
    }
}

/// Exactly `length` bytes of a text, without their number in front.
void SerializeFixedNarrowString(VObj::CArchive& archive, VObj::CString& text, std::size_t length);

/// The versions of a format's components. Data with more components, or with a newer one, raises
/// ERR_BAD_ARCHIVE_VERSION; the stored versions have no other use.
void SerializeVersions(VObj::CArchive& archive, std::span<const int32_t> currentVersions);
/// The same in an item of the named form: a collection of numbers, or a text as in "3,0,12".
void SerializeNamedVersions(VObj::CUnicodeStringView name, std::span<const int32_t> currentVersions,
                            CArchiveNode& node);
void SerializeNamedVersionsText(VObj::CUnicodeStringView name, std::span<const int32_t> currentVersions,
                                CArchiveNode& node);

using CClassNames = std::span<const VObj::CUnicodeStringView>;

/// An object that a reader can pass over without knowing its class. On loading, an object of a class
/// to skip leaves the pointer as it was. Any other is loaded into the object that is there, which
/// must be of the stored class, or into a new one, which must be of the wanted kind.
void SerializeSkippableObject(VObj::CArchive& archive, VObj::CPtr<VObj::IObject>& object,
                              CClassNames classesToSkip = {},
                              VObj::ObjectTest isWanted = VObj::IsKindOf<VObj::IObject>);

/// Reads a counted list of skippable objects and answers those that were not skipped.
template <class Interface>
VObj::CArray<VObj::CPtr<Interface>> LoadSkippableObjectArray(VObj::CArchive& archive, CClassNames classesToSkip = {}) {
    VObj::CArray<VObj::CPtr<Interface>> objects;
    for (std::size_t left = archive.CheckCount(archive.Load<int32_t>(), 1); left > 0; --left) {
        VObj::CPtr<VObj::IObject> object;
        SerializeSkippableObject(archive, object, classesToSkip, VObj::IsKindOf<Interface>);
        if (object) {
            objects.push_back(VObj::As<Interface>(object));
        }
    }
    return objects;
}

}  // namespace Kavari
