#pragma once

#include "Foundation/Serialization/BufferedObject.h"

#include <Kavari/PropertySet.h>

namespace Kavari {

/// A property set for what is loaded often and read rarely. A value stays in stored form until it is
/// first asked for, also in a copy of the set. One thread at a time uses a set, also to read it.
/// Values are listed and stored in the order of their names.
class CLazyPropertySet final : public IPropertySet {
public:
    /// A value that cannot be made live is reported under its class's name, and stays as it is.
    VObj::CPtr<VObj::IObject> GetProperty(VObj::CUnicodeStringView name) override { return MakeLive(name); }
    VObj::CPtr<const VObj::IObject> GetPropertyConst(VObj::CUnicodeStringView name) const override {
        return MakeLive(name);
    }
    VObj::COptional<CAbsentClassValue> GetPropertyData(VObj::CUnicodeStringView name) const override;
    void SetProperty(VObj::CUnicodeStringView name, VObj::CPtr<VObj::IObject> value) override;
    bool HasProperties() const override { return !values.empty(); }
    VObj::CArray<VObj::CUnicodeString> GetPropertyNames() const override;
    void CopyFrom(const IPropertySet& source) override;
    void RemoveAll() override { values.clear(); }
    /// Does to this set, name by name, what made `after` out of `before`. Values that cannot be stored are left out.
    void Repeat(const CLazyPropertySet& before, const CLazyPropertySet& after);

    void Serialize(VObj::CArchive& archive) override;

private:
    using CStoredValues = VObj::CMap<VObj::CUnicodeString, VObj::CPtr<CBufferedObject>>;

    /// One of the two is null. The stored form is shared by copies of the set and never changes.
    struct CValue {
        VObj::CPtr<CBufferedObject> stored;
        VObj::CPtr<VObj::IObject> live;
    };
    mutable VObj::CMap<VObj::CUnicodeString, CValue> values;

    VObj::CPtr<VObj::IObject> MakeLive(VObj::CUnicodeStringView name) const;
    CStoredValues Store() const;
    void Hold(const CStoredValues& stored);
};

}  // namespace Kavari
