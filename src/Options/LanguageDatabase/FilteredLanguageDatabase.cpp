/*
 * Puts a filter, made from the engine's options, in front of a language database. Callers get
 * filtered collections, while the user's languages are read and repeated on the inner database,
 * past the filter. The object listens to the inner database and to the options; a change only
 * marks the filter as outdated, and GetFilter makes it anew at the next need. Operations are
 * passed on to the inner database, with notifications around a change of folder and around
 * loading.
 */
#include "Options/LanguageDatabase/FilteredLanguageDatabase.h"

#include "Foundation/Messages.h"
#include "Foundation/Tools/Changes.h"
#include "Library/KavariOptions.h"
#include "Options/LanguageDatabase/FilteredCollections.h"

#include <Kavari/ITextLanguage.h>

#include <VObj/Archive/Archive.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

// The collections only store the reference to this unfinished object; they must not ask for the
// filter until the constructor is through.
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
    // Callers may still hold the collections, which would otherwise ask a destroyed object for its
    // filter.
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
        // The search goes through the filter, so a hidden language is refused even if the inner
        // database knows it. All refused names are gathered for a single message.
        if (languages->Find(name) < 0) {
            unknown += (unknown.empty() ? u"" : u", ") + name;
        }
    }
    if (!unknown.empty()) {
        VObj::GenerateCheck(ERR_KV_LANGUAGE_NOT_SUPPORTED, unknown);
    }
    return database->CreateTextLanguage(names, addLatinCharacters);
}

CFilteredLanguageDatabase::CUserLanguages CFilteredLanguageDatabase::GetUserLanguages() const {
    CUserLanguages found;
    const IStdLanguages& all = *database->GetStdLanguages();
    for (int32_t i = 0; i < all.GetCount(); ++i) {
        const IStdLanguage* const language = all.GetAt(i);
        if (language->IsBuiltIn()) {
            continue;
        }
        // A simple language keeps its id and has no members; a group has the id 0 and its members'
        // names.
        const auto* const simple = dynamic_cast<const IStdSimpleLanguage*>(language);
        const auto* const group = dynamic_cast<const IStdGroupLanguage*>(language);
        const VObj::CUnicodeString name = language->GetName();
        found.emplace_back(name, CUserLanguage{name, simple != nullptr ? simple->GetLanguageId() : uint16_t(),
                                               group != nullptr ? group->GetMemberNames() : Names()});
    }
    return found;
}

void CFilteredLanguageDatabase::Repeat(const CUserLanguages& before, const CUserLanguages& after) {
    IStdLanguages& all = *database->GetStdLanguages();
    const auto take = [&all](const VObj::CUnicodeString& name, const CUserLanguage* language) {
        // Looked up anew for each change, since adding and removing can shift the places. Null
        // means that the language is to go: from A, B to a changed B and C, A is removed, B
        // replaced and C added.
        const int32_t index = all.Find(name);
        if (language != nullptr && index < 0) {
            all.Add(*language);
        } else if (language != nullptr) {
            all.Replace(index, *language);
        } else if (index >= 0) {
            all.RemoveAt(index);
        }
    };
    ForEachChange(before, after, take, [](const CUserLanguage& a, const CUserLanguage& b) {
        return a.languageId == b.languageId && a.memberNames == b.memberNames;
    });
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
    // Marks the filter itself and, unlike SetFolder, sends no notification of its own.
    isFilterOutdated = true;
}

void CFilteredLanguageDatabase::Refresh() {
    database->Refresh();
    isFilterOutdated = true;
}

void CFilteredLanguageDatabase::Serialize(VObj::CArchive& archive) {
    // Storing changes nothing, so only loading is announced and outdates the filter.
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
        // Made from the inner database, as the filtered collections would call GetFilter again.
        // The flag is cleared last, so that a failure leaves the filter outdated.
        filter = MakeLanguageFilter(*engineOptions, *database);
        isFilterOutdated = false;
    }
    return filter;
}

void CFilteredLanguageDatabase::OnAfterChange(VObj::IObject&) {
    // Marked before the listeners are told, so that one which reads the collections at once gets
    // the new filter.
    isFilterOutdated = true;
    SendGenericAfterChangeNotify();
}

}  // namespace Kavari
