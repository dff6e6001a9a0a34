#include "Options/LanguageDatabase/FilteredLanguageDatabase.h"

#include "Foundation/Messages.h"
#include "Library/KavariOptions.h"
#include "Options/LanguageDatabase/FilteredCollections.h"

#include <Kavari/ITextLanguage.h>

#include <VObj/Archive/Archive.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

CFilteredLanguageDatabase::CFilteredLanguageDatabase()
    : database(VObj::CreateObject<ILanguageDatabase>(u"LanguageDatabase")),
      properties(VObj::As<IPropertySet>(database)),
      engineOptions(GetKavariOptions()),
      languages(VObj::Make<CFilteredStdLanguages>(*this, *database->GetStdLanguages())),
      dictionaries(VObj::Make<CFilteredEditableDictionaries>(*this, *database->GetEditableDictionaries())) {
    VObj::Verify(properties != nullptr);
    VObj::As<IGenericNotifySource>(database)->AddListener(*this, 0);
    engineOptions->AddListener(*this, 0);
}

CFilteredLanguageDatabase::~CFilteredLanguageDatabase() {
    VObj::WarnAndContinue([this] {
        VObj::As<IGenericNotifySource>(database)->RemoveListener(*this);
        engineOptions->RemoveListener(*this);
        NotifyDestroyed();
    });
    languages->ForgetOwner();
    dictionaries->ForgetOwner();
}

IStdLanguages* CFilteredLanguageDatabase::GetStdLanguages() const {
    return languages.Get();
}

IEditableDictionaries* CFilteredLanguageDatabase::GetEditableDictionaries() const {
    return dictionaries.Get();
}

VObj::CPtr<ITextLanguage> CFilteredLanguageDatabase::CreateTextLanguage(const Names& names, bool addLatinCharacters) {
    VObj::CUnicodeString unknown;
    for (const VObj::CUnicodeString& name : names) {
        if (languages->Find(name) < 0) {
            unknown += (unknown.empty() ? u"" : u", ") + name;
        }
    }
    if (!unknown.empty()) {
        VObj::GenerateCheck(ERR_KV_LANGUAGE_NOT_SUPPORTED, unknown);
    }
    return database->CreateTextLanguage(names, addLatinCharacters);
}

bool CFilteredLanguageDatabase::HasUserLanguages() const {
    const IStdLanguages& all = *database->GetStdLanguages();
    for (int32_t i = 0; i < all.GetCount(); ++i) {
        if (!all.GetAt(i)->IsBuiltIn()) {
            return true;
        }
    }
    return false;
}

bool CFilteredLanguageDatabase::AreUserLanguagesProhibited() const {
    return database->AreUserLanguagesProhibited() || (GetFilter().isActive && !GetFilter().areUserLanguagesAllowed);
}

void CFilteredLanguageDatabase::SetFolder(VObj::CUnicodeStringView folder) {
    SendGenericBeforeChangeNotify();
    database->SetFolder(folder);
    OnAfterChange(*this);
}

void CFilteredLanguageDatabase::Reset() {
    database->Reset();
    isFilterOutdated = true;
}

void CFilteredLanguageDatabase::Refresh() {
    database->Refresh();
    isFilterOutdated = true;
}

void CFilteredLanguageDatabase::Serialize(VObj::CArchive& archive) {
    if (archive.IsLoading()) {
        SendGenericBeforeChangeNotify();
    }
    database->Serialize(archive);
    if (archive.IsLoading()) {
        OnAfterChange(*this);
    }
}

const CLanguageFilter& CFilteredLanguageDatabase::GetFilter() const {
    if (isFilterOutdated) {
        filter = MakeLanguageFilter(*engineOptions, *database);
        isFilterOutdated = false;
    }
    return filter;
}

void CFilteredLanguageDatabase::OnAfterChange(VObj::IObject&) {
    isFilterOutdated = true;
    SendGenericAfterChangeNotify();
}

}  // namespace Kavari
