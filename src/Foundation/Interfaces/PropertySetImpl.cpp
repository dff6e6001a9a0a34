/// The stored form:
///
///     version         1
///     for each value
///         name        Unicode string, never empty
///         class name  8-bit string; in version 0 a byte, or 255 and a GUID
///         byte count  small value
///         bytes       what the value's Serialize wrote
///     end             an empty name

#include "Foundation/Interfaces/PropertySetImpl.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>

namespace Kavari {

using VObj::Verify;

VObj::CArray<CPropertySetImpl::CEntry>::const_iterator CPropertySetImpl::Find(VObj::CUnicodeStringView name) const {
    return std::ranges::find(entries, name, &CEntry::name);
}

VObj::CPtr<VObj::IObject> CPropertySetImpl::GetProperty(VObj::CUnicodeStringView name) {
    const auto found = Find(name);
    return found != entries.end() ? found->value : nullptr;
}

VObj::CPtr<const VObj::IObject> CPropertySetImpl::GetPropertyConst(VObj::CUnicodeStringView name) const {
    const auto found = Find(name);
    return found != entries.end() ? found->value : nullptr;
}

VObj::COptional<CAbsentClassValue> CPropertySetImpl::GetPropertyData(VObj::CUnicodeStringView name) const {
    const auto found = Find(name);
    return found != entries.end() && !found->value ? std::optional(found->absent) : std::nullopt;
}

void CPropertySetImpl::SetProperty(VObj::CUnicodeStringView name, VObj::CPtr<VObj::IObject> value) {
    Verify(!name.empty());
    const auto place = std::ranges::find(entries, name, &CEntry::name);
    if (place == entries.end()) {
        if (value) {
            entries.push_back({VObj::CUnicodeString(name), std::move(value), {}});
        }
    } else if (value) {
        place->value = std::move(value);
        place->absent = {};
    } else {
        entries.erase(place);
    }
}

VObj::CArray<VObj::CUnicodeString> CPropertySetImpl::GetPropertyNames() const {
    VObj::CArray<VObj::CUnicodeString> names;
    std::ranges::transform(entries, std::back_inserter(names), &CEntry::name);
    return names;
}

void CPropertySetImpl::CopyFrom(const IPropertySet& source) {
    if (&source == this) {
        return;
    }
    VObj::CArray<CEntry> copies;
    for (const VObj::CUnicodeString& name : source.GetPropertyNames()) {
        const auto value = source.GetPropertyConst(name);
        if (!value) {
            auto absent = source.GetPropertyData(name);
            Verify(absent.has_value());
            copies.push_back({name, nullptr, std::move(*absent)});
        } else if (!VObj::GetObjectClassName(*value).empty()) {
            copies.push_back({name, VObj::DuplicateObject(*value), {}});
        }
    }
    entries.swap(copies);
}

void CPropertySetImpl::Serialize(VObj::CArchive& archive) {
    if (archive.IsStoring()) {
        Store(archive);
    } else {
        Load(archive);
    }
}

void CPropertySetImpl::Store(VObj::CArchive& archive) const {
    archive.SerializeVersion(1);
    const auto storeValue = [&](const CEntry& entry, const VObj::CUnicodeString& className, const VObj::CBytes& bytes) {
        archive.Store(entry.name);
        archive.Store(VObj::ToUtf8(className));
        archive.WriteSmallValue(std::ssize(bytes));
        archive.Write(bytes.data(), bytes.size());
    };
    for (const CEntry& entry : entries) {
        if (!entry.value) {
            storeValue(entry, entry.absent.className, entry.absent.bytes);
        } else if (const auto className = VObj::GetObjectClassName(*entry.value); !className.empty()) {
            storeValue(entry, className, VObj::StoredBytes(*entry.value));
        }
    }
    archive.Store(VObj::CUnicodeString());
}

void CPropertySetImpl::Load(VObj::CArchive& archive) {
    VObj::CArray<CEntry> loaded;
    const int32_t version = archive.SerializeVersion(1);
    for (auto name = archive.Load<VObj::CUnicodeString>(); !name.empty(); archive.Serialize(name)) {
        CAbsentClassValue stored{ReadValueClassName(archive, version), {}};
        stored.bytes = archive.ReadBytes(archive.ReadSmallValue());
        if (VObj::IsStorableClassName(stored.className)) {
            const auto value = VObj::CreateStoredObject(stored.className, archive.Name());
            VObj::LoadStoredBytes(*value, stored.bytes, archive.Name());
            loaded.push_back({name, value, {}});
        } else {
            loaded.push_back({name, nullptr, std::move(stored)});
        }
    }
    entries.swap(loaded);
}

VObj::CUnicodeString CPropertySetImpl::ReadValueClassName(VObj::CArchive& archive, int32_t version) {
    if (version > 0) {
        return VObj::FromUtf8(archive.Load<VObj::CString>());
    }
    constexpr uint8_t guidFollows = 255;
    const auto number = archive.Load<uint8_t>();
    if (number == guidFollows) {
        return archive.Load<VObj::CGuid>().UnicodeStr();
    }
    constexpr VObj::CUnicodeStringView digits = u"0123456789ABCDEF";
    return VObj::CUnicodeString(u"Vesk5StdPropertyClass") + digits[number / 16] + digits[number % 16];
}

}  // namespace Kavari
