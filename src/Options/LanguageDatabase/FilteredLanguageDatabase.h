#pragma once

#include "Foundation/Interfaces/GenericNotifySourceImpl.h"
#include "Options/LanguageDatabase/LanguageFilter.h"

#include <Kavari/PropertySet.h>

namespace Kavari {

class CFilteredEditableDictionaries;
class CFilteredStdLanguages;

/// The language database of a document: that of the recogniser, of which it shows only what the engine options allow.
/// It tells its listeners of changes of both, and of loading and of another folder. Right after construction
/// everything is shown; the first change puts the filter in force, which is then made when it is next needed.
class CFilteredLanguageDatabase final : public ILanguageDatabase,
                                        public CGenericNotifySourceImpl,
                                        public IPropertySet,
                                        private IGenericNotifySink {
public:
    using Names = VObj::CArray<VObj::CUnicodeString>;

    CFilteredLanguageDatabase();
    ~CFilteredLanguageDatabase() override;

    IStdLanguages* GetStdLanguages() const override;
    IEditableDictionaries* GetEditableDictionaries() const override;
    /// Languages that are not shown count as unknown.
    VObj::CPtr<ITextLanguage> CreateTextLanguage(const Names& names, bool addLatinCharacters) override;
    Names SplitLanguageNames(VObj::CUnicodeStringView text) const override {
        return database->SplitLanguageNames(text);
    }
    /// Also of those that are not shown.
    bool HasUserLanguages() const override { return !GetUserLanguages().empty(); }
    bool AreUserLanguagesProhibited() const override;
    VObj::CUnicodeString GetFolder() const override { return database->GetFolder(); }
    void SetFolder(VObj::CUnicodeStringView folder) override;
    Names GetFileNames() const override { return database->GetFileNames(); }
    void SetWordCustomDictionaryPath(VObj::CUnicodeStringView path) override {
        database->SetWordCustomDictionaryPath(path);
    }
    void Reset() override;
    void Refresh() override;
    void Serialize(VObj::CArchive& archive) override;

    // The values are kept by the recogniser's database.
    VObj::CPtr<VObj::IObject> GetProperty(VObj::CUnicodeStringView name) override {
        return properties->GetProperty(name);
    }
    VObj::CPtr<const VObj::IObject> GetPropertyConst(VObj::CUnicodeStringView name) const override {
        return properties->GetPropertyConst(name);
    }
    VObj::COptional<CAbsentClassValue> GetPropertyData(VObj::CUnicodeStringView name) const override {
        return properties->GetPropertyData(name);
    }
    void SetProperty(VObj::CUnicodeStringView name, VObj::CPtr<VObj::IObject> value) override {
        properties->SetProperty(name, std::move(value));
    }
    bool HasProperties() const override { return properties->HasProperties(); }
    Names GetPropertyNames() const override { return properties->GetPropertyNames(); }
    void CopyFrom(const IPropertySet& source) override { properties->CopyFrom(source); }
    void RemoveAll() override { properties->RemoveAll(); }

    /// By their names, also those that are not shown.
    using CUserLanguages = VObj::CArray<std::pair<VObj::CUnicodeString, CUserLanguage>>;
    CUserLanguages GetUserLanguages() const;
    /// Does to the user's languages, name by name, what made `after` out of `before`.
    void Repeat(const CUserLanguages& before, const CUserLanguages& after);

    const CLanguageFilter& GetFilter() const;

private:
    const VObj::CPtr<ILanguageDatabase> database;
    const VObj::CPtr<IPropertySet> properties;
    const VObj::CPtr<IKavariOptions> engineOptions;
    mutable CLanguageFilter filter;
    mutable bool isFilterOutdated = false;
    const VObj::CPtr<CFilteredStdLanguages> languages;
    const VObj::CPtr<CFilteredEditableDictionaries> dictionaries;

    void OnBeforeChange(VObj::IObject&) override { SendGenericBeforeChangeNotify(); }
    void OnAfterChange(VObj::IObject&) override;
    void OnSourceDestroyed(VObj::IObject&, int32_t) override {}
};

}  // namespace Kavari
