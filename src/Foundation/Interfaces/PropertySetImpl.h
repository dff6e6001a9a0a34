#pragma once

#include <Kavari/PropertySet.h>

#include <list>

namespace Kavari {

/// A property set that keeps its values in the order in which they were added. Loading replaces all
/// values, or none when the data is damaged.
class CPropertySetImpl : public IPropertySet {
public:
    VObj::CPtr<VObj::IObject> GetProperty(VObj::CUnicodeStringView name) override;
    VObj::CPtr<const VObj::IObject> GetPropertyConst(VObj::CUnicodeStringView name) const override;
    VObj::COptional<CAbsentClassValue> GetPropertyData(VObj::CUnicodeStringView name) const override;
    void SetProperty(VObj::CUnicodeStringView name, VObj::CPtr<VObj::IObject> value) override;
    bool HasProperties() const override { return !entries.IsEmpty(); }
    VObj::CArray<VObj::CUnicodeString> GetPropertyNames() const override;
    void CopyFrom(const IPropertySet& source) override;
    void RemoveAll() override { entries = {}; }
    /// Does to this set, name by name, what made `after` out of `before`. Values that cannot be stored are left out.
    void Repeat(const CPropertySetImpl& before, const CPropertySetImpl& after);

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
    /// In the order in which they were added, with the names to find them by.
    class CEntries {
    public:
        using CList = std::list<CEntry>;

        bool IsEmpty() const noexcept { return list.empty(); }
        const CList& List() const noexcept { return list; }
        /// Null when there is none.
        CEntry* Find(VObj::CUnicodeStringView name) const;
        /// A name that is there already keeps its first entry.
        void Add(CEntry entry);
        /// What is there already gets the value of this one.
        void Set(CEntry entry);
        void Remove(VObj::CUnicodeStringView name);

    private:
        CList list;
        VObj::CMap<VObj::CUnicodeStringView, CList::iterator> places;
    };
    CEntries entries;

    using CStoredValues = VObj::CArray<std::pair<VObj::CUnicodeString, CAbsentClassValue>>;

    static CEntry MakeEntry(const VObj::CUnicodeString& name, CAbsentClassValue stored,
                            const VObj::CUnicodeString& archiveName);
    /// Those that can be stored, in their order.
    CStoredValues StoredValues() const;
    void Store(VObj::CArchive& archive) const;
    void Load(VObj::CArchive& archive);
};

}  // namespace Kavari
