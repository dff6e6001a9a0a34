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

#include "Foundation/Tools/Changes.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>

namespace Kavari {

using VObj::Verify;

namespace {

/// Null when only the bytes are known: the class isn't there, or its version is newer than this one's.
VObj::CPtr<VObj::IObject> MakeLive(const CAbsentClassValue& stored, const VObj::CUnicodeString& archiveName) {
    if (!VObj::IsStorableClassName(stored.className)) {
        return nullptr;
    }
    const auto value = VObj::CreateStoredObject(stored.className, archiveName);
    try {
        VObj::LoadStoredBytes(*value, stored.bytes, archiveName);
    } catch (const VObj::CCheckException& exception) {
        if (!exception.Is(VObj::ERR_BAD_ARCHIVE_VERSION)) {
            throw;
        }
        return nullptr;
    }
    return value;
}

}  // namespace

CPropertySetImpl::CEntry CPropertySetImpl::MakeEntry(const VObj::CUnicodeString& name, CAbsentClassValue stored,
                                                     const VObj::CUnicodeString& archiveName) {
    auto value = MakeLive(stored, archiveName);
    return value ? CEntry{name, std::move(value), {}} : CEntry{name, nullptr, std::move(stored)};
}

CPropertySetImpl::CEntry* CPropertySetImpl::CEntries::Find(VObj::CUnicodeStringView name) const {
    const auto found = places.find(name);
    return found != places.end() ? &*found->second : nullptr;
}

void CPropertySetImpl::CEntries::Add(CEntry entry) {
    if (Find(entry.name) == nullptr) {
        list.push_back(std::move(entry));
        VObj::CRollback removing([this] { list.pop_back(); });
        places.emplace(list.back().name, std::prev(list.end()));
        removing.Commit();
    }
}

void CPropertySetImpl::CEntries::Set(CEntry entry) {
    if (CEntry* const present = Find(entry.name)) {
        present->value = std::move(entry.value);
        present->absent = std::move(entry.absent);
    } else {
        Add(std::move(entry));
    }
}

void CPropertySetImpl::CEntries::Remove(VObj::CUnicodeStringView name) {
    if (const auto found = places.find(name); found != places.end()) {
        const auto entry = found->second;
        places.erase(found);
        list.erase(entry);
    }
}

VObj::CPtr<VObj::IObject> CPropertySetImpl::GetProperty(VObj::CUnicodeStringView name) {
    const CEntry* const found = entries.Find(name);
    return found != nullptr ? found->value : nullptr;
}

VObj::CPtr<const VObj::IObject> CPropertySetImpl::GetPropertyConst(VObj::CUnicodeStringView name) const {
    const CEntry* const found = entries.Find(name);
    return found != nullptr ? found->value : nullptr;
}

VObj::COptional<CAbsentClassValue> CPropertySetImpl::GetPropertyData(VObj::CUnicodeStringView name) const {
    const CEntry* const found = entries.Find(name);
    return found != nullptr && !found->value ? std::optional(found->absent) : std::nullopt;
}

void CPropertySetImpl::SetProperty(VObj::CUnicodeStringView name, VObj::CPtr<VObj::IObject> value) {
    Verify(!name.empty());
    if (value) {
        entries.Set({VObj::CUnicodeString(name), std::move(value), {}});
    } else {
        entries.Remove(name);
    }
}

VObj::CArray<VObj::CUnicodeString> CPropertySetImpl::GetPropertyNames() const {
    VObj::CArray<VObj::CUnicodeString> names;
    std::ranges::transform(entries.List(), std::back_inserter(names), &CEntry::name);
    return names;
}

void CPropertySetImpl::CopyFrom(const IPropertySet& source) {
    if (&source == this) {
        return;
    }
    CEntries copies;
    for (const VObj::CUnicodeString& name : source.GetPropertyNames()) {
        const auto value = source.GetPropertyConst(name);
        if (!value) {
            auto absent = source.GetPropertyData(name);
            Verify(absent.has_value());
            copies.Add({name, nullptr, std::move(*absent)});
        } else if (VObj::IsStorableClassName(VObj::GetObjectClassName(*value))) {
            copies.Add({name, VObj::DuplicateObject(*value), {}});
        }
    }
    entries = std::move(copies);
}

void CPropertySetImpl::Repeat(const CPropertySetImpl& before, const CPropertySetImpl& after) {
    const auto take = [this](const VObj::CUnicodeString& name, const CAbsentClassValue* value) {
        if (value != nullptr) {
            entries.Set(MakeEntry(name, *value, name));
        } else {
            entries.Remove(name);
        }
    };
    ForEachChange(before.StoredValues(), after.StoredValues(), take,
                  [](const auto& a, const auto& b) { return a.className == b.className && a.bytes == b.bytes; });
}

void CPropertySetImpl::Serialize(VObj::CArchive& archive) {
    if (archive.IsStoring()) {
        Store(archive);
    } else {
        Load(archive);
    }
}

CPropertySetImpl::CStoredValues CPropertySetImpl::StoredValues() const {
    CStoredValues values;
    for (const CEntry& entry : entries.List()) {
        if (!entry.value) {
            values.emplace_back(entry.name, entry.absent);
        } else if (auto className = VObj::GetObjectClassName(*entry.value); VObj::IsStorableClassName(className)) {
            values.emplace_back(entry.name, CAbsentClassValue{std::move(className), VObj::StoredBytes(*entry.value)});
        }
    }
    return values;
}

void CPropertySetImpl::Store(VObj::CArchive& archive) const {
    archive.SerializeVersion(1);
    for (const auto& [name, value] : StoredValues()) {
        archive.Store(name);
        archive.Store(VObj::ToUtf8(value.className));
        archive.WriteSmallValue(std::ssize(value.bytes));
        archive.Write(value.bytes.data(), value.bytes.size());
    }
    archive.Store(VObj::CUnicodeString());
}

void CPropertySetImpl::Load(VObj::CArchive& archive) {
    CEntries loaded;
    const int32_t version = archive.SerializeVersion(1);
    for (auto name = archive.Load<VObj::CUnicodeString>(); !name.empty(); archive.Serialize(name)) {
        CAbsentClassValue stored{ReadValueClassName(archive, version), {}};
        stored.bytes = archive.ReadBytes(archive.ReadSmallValue());
        loaded.Add(MakeEntry(name, std::move(stored), archive.Name()));
    }
    entries = std::move(loaded);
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
