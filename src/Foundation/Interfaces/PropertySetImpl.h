#pragma once

#include <Kavari/PropertySet.h>

namespace Kavari {

/// A property set that keeps its values in the order in which they were added. Loading replaces all
/// values, or none when the data is damaged.
class CPropertySetImpl : public IPropertySet {
public:
    VObj::CPtr<VObj::IObject> GetProperty(VObj::CUnicodeStringView name) override;
    VObj::CPtr<const VObj::IObject> GetPropertyConst(VObj::CUnicodeStringView name) const override;
    VObj::COptional<CAbsentClassValue> GetPropertyData(VObj::CUnicodeStringView name) const override;
    void SetProperty(VObj::CUnicodeStringView name, VObj::CPtr<VObj::IObject> value) override;
    bool HasProperties() const override { return !entries.empty(); }
    VObj::CArray<VObj::CUnicodeString> GetPropertyNames() const override;
    void CopyFrom(const IPropertySet& source) override;
    void RemoveAll() override { entries.clear(); }

    void Serialize(VObj::CArchive& archive) override;

protected:
    /// Reads the name of the class to create for the next value. A reader of older data overrides it
    /// to give classes their present names.
    virtual VObj::CUnicodeString ReadValueClassName(VObj::CArchive& archive, int32_t version);

private:
    struct CEntry {
        VObj::CUnicodeString name;
        /// Null when only the bytes are known.
        VObj::CPtr<VObj::IObject> value;
        CAbsentClassValue absent;
    };
    VObj::CArray<CEntry> entries;

    VObj::CArray<CEntry>::const_iterator Find(VObj::CUnicodeStringView name) const;
    void Store(VObj::CArchive& archive) const;
    void Load(VObj::CArchive& archive);
};

}  // namespace Kavari
