#pragma once

#include <VObj/Archive/Archive.h>

namespace Kavari {

/// A stored value whose class this process does not have: it belongs to a newer version, or to a
/// component that is not there.
struct CAbsentClassValue {
    VObj::CUnicodeString className;
    VObj::CBytes bytes;
};

/// Objects by name, which a host or an extension keeps with an object of the engine. Names are
/// compared exactly. What is stored survives, also a value that this process cannot make live; a
/// value of a class without a registered name or a stored form lives in memory only.
class IPropertySet : public virtual VObj::IObject {
public:
    /// The value itself, not a copy. Null when there is none, or only its bytes are known.
    virtual VObj::CPtr<VObj::IObject> GetProperty(VObj::CUnicodeStringView name) = 0;
    virtual VObj::CPtr<const VObj::IObject> GetPropertyConst(VObj::CUnicodeStringView name) const = 0;
    /// A value that only its bytes are known of; nothing for any other.
    virtual VObj::COptional<CAbsentClassValue> GetPropertyData(VObj::CUnicodeStringView name) const = 0;
    /// Replaces the value or adds one; null removes it. An empty name is an internal error.
    virtual void SetProperty(VObj::CUnicodeStringView name, VObj::CPtr<VObj::IObject> value) = 0;
    virtual bool HasProperties() const = 0;
    virtual VObj::CArray<VObj::CUnicodeString> GetPropertyNames() const = 0;
    /// Replaces all values by copies of the source's, or none when one cannot be copied. Values that
    /// cannot be stored are left out.
    virtual void CopyFrom(const IPropertySet& source) = 0;
    virtual void RemoveAll() = 0;
};

}  // namespace Kavari
