/// The stored form:
///
///     version     0
///     count       int32
///     for each value
///         name    Unicode string
///         value   object "Kavari.BufferedObject"

#include "Foundation/Serialization/LazyPropertySet.h"

#include "Foundation/Tools/Changes.h"

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

using VObj::Verify;

namespace {

/// Null for an object that cannot be stored.
VObj::CPtr<CBufferedObject> StoreValue(const VObj::IObject& value) {
    // The check comes first because CBufferedObject raises an error for a class without a
    // registered name.
    const bool isStorable = VObj::IsStorableClassName(VObj::GetObjectClassName(value));
    return isStorable ? VObj::Make<CBufferedObject>(&value) : nullptr;
}

VObj::CPtr<CBufferedObject> StoreValue(CAbsentClassValue value) {
    auto stored = VObj::Make<CBufferedObject>();
    // The bytes are moved through a memory file into the buffered object, so the class itself is
    // not needed to keep its data.
    VObj::CMemoryFile bytes(std::move(value.bytes));
    stored->AttachData(bytes, value.className);
    return stored;
}

}  // namespace

/// A value of a newer version stays as it is stored.
VObj::CPtr<VObj::IObject> CLazyPropertySet::MakeLive(VObj::CUnicodeStringView name) const {
    // Changes an entry in place but never adds or removes one, so iterators into values stay valid
    // across a call. GetPropertyData relies on that.
    const auto found = values.find(name);
    if (found == values.end()) {
        return nullptr;
    }
    CValue& value = found->second;
    if (value.stored && VObj::IsStorableClassName(value.stored->GetClassName())) {
        try {
            // The object is created before the assignment happens, so an exception leaves the
            // stored form untouched. On success the stored form is dropped, because the caller may
            // alter the live object and Store must then write it anew.
            value = {nullptr, value.stored->CreateObject()};
        } catch (const VObj::CCheckException& exception) {
            // Only an unsupported version is tolerated, and null is returned for it. Other errors,
            // such as damaged bytes, reach the caller.
            if (!exception.Is(VObj::ERR_BAD_ARCHIVE_VERSION)) {
                throw;
            }
        }
    }
    return value.live;
}

VObj::COptional<CAbsentClassValue> CLazyPropertySet::GetPropertyData(VObj::CUnicodeStringView name) const {
    const auto found = values.find(name);
    if (found == values.end() || MakeLive(name)) {
        return std::nullopt;
    }
    // The name exists but gave no live object, so the stored form must be there: SetProperty and
    // Hold never leave both pointers null.
    const CBufferedObject& stored = *found->second.stored;
    return CAbsentClassValue{stored.GetClassName(), *stored.GetData()};
}

void CLazyPropertySet::SetProperty(VObj::CUnicodeStringView name, VObj::CPtr<VObj::IObject> value) {
    Verify(!name.empty());
    if (value) {
        values.insert_or_assign(VObj::CUnicodeString(name), CValue{nullptr, std::move(value)});
    } else {
        values.erase(VObj::CUnicodeString(name));
    }
}

VObj::CArray<VObj::CUnicodeString> CLazyPropertySet::GetPropertyNames() const {
    VObj::CArray<VObj::CUnicodeString> names;
    for (const auto& [name, value] : values) {
        names.push_back(name);
    }
    return names;
}

CLazyPropertySet::CStoredValues CLazyPropertySet::Store() const {
    CStoredValues stored;
    for (const auto& [name, value] : values) {
        // A value never asked for is passed on by pointer without being copied, while a live one
        // is serialised again on every call. Those that cannot be stored yield null and are left
        // out.
        if (auto storedValue = value.stored ? value.stored : StoreValue(*value.live)) {
            stored.emplace(name, std::move(storedValue));
        }
    }
    return stored;
}

void CLazyPropertySet::Hold(const CStoredValues& stored) {
    VObj::CMap<VObj::CUnicodeString, CValue> held;
    for (const auto& [name, value] : stored) {
        // Older sets may hold names without a value.
        if (value && value->HasObject()) {
            held.emplace(name, CValue{value, nullptr});
        }
    }
    // The new map is built completely before the swap, so a failure on the way keeps the old
    // values.
    values.swap(held);
}

void CLazyPropertySet::CopyFrom(const IPropertySet& source) {
    if (&source == this) {
        return;
    }
    if (const auto* lazy = dynamic_cast<const CLazyPropertySet*>(&source)) {
        // Going through Store gives this set its own form of each live value, so later changes to
        // the source's objects do not show up here.
        Hold(lazy->Store());
        return;
    }
    CStoredValues stored;
    for (const VObj::CUnicodeString& name : source.GetPropertyNames()) {
        if (const auto value = source.GetPropertyConst(name)) {
            // This may put a null into the map for an object that cannot be stored, and Hold drops
            // it.
            stored.emplace(name, StoreValue(*value));
        } else {
            auto absent = source.GetPropertyData(name);
            Verify(absent.has_value());
            stored.emplace(name, StoreValue(std::move(*absent)));
        }
    }
    Hold(stored);
}

void CLazyPropertySet::Repeat(const CLazyPropertySet& before, const CLazyPropertySet& after) {
    CStoredValues result = Store();
    // Stored forms are compared by content, since a live value gets a new buffered object with
    // each Store and pointers would differ even without a change.
    RepeatChanges(result, before.Store(), after.Store(), [](const auto& a, const auto& b) { return a->IsEqual(*b); });
    // All values are in stored form again after this, so objects handed out earlier by GetProperty
    // are no longer part of the set.
    Hold(result);
}

void CLazyPropertySet::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    if (archive.IsStoring()) {
        archive.Store(Store());
    } else {
        Hold(archive.Load<CStoredValues>());
    }
}

}  // namespace Kavari
