#include "LanguageDatabase/LanguageDatabase.h"

#include "LanguageDatabase/StdLanguages.h"
#include "LanguageDatabase/TextLanguage.h"

#include <Wendeq/Languages.h>

#include <set>

namespace Kavari {

class CEditableDictionaries final : public IEditableDictionaries {
public:
    int32_t GetCount() const override { return static_cast<int32_t>(dictionaries.size()); }
    const IEditableDictionary* GetAt(int32_t index) const override {
        VObj::Verify(index >= 0 && index < GetCount());
        return dictionaries[static_cast<std::size_t>(index)].Get();
    }

    VObj::CArray<VObj::CPtr<const IEditableDictionary>> dictionaries;
};

CLanguageDatabase::CLanguageDatabase()
    : languages(MakeBuiltInLanguages()),
      builtInCount(languages.size()),
      dictionaries(VObj::Make<CEditableDictionaries>()) {
    ShowUserLanguages();
}

IEditableDictionaries* CLanguageDatabase::GetEditableDictionaries() const {
    return dictionaries.Get();
}

VObj::CPtr<ITextLanguage> CLanguageDatabase::CreateTextLanguage(const Names& names, bool addLatinCharacters) {
    VObj::Verify(std::ranges::all_of(names, [&](const VObj::CUnicodeString& name) { return Find(name) >= 0; }));
    const VObj::CUnicodeString latin =
        Wendeq::Languages::GetAlphabet(Wendeq::Languages::GetId(u"English")).GetCharacters();
    VObj::CArray<CLanguageDictionary> words{CLanguageDictionary()};
    if (!wordListPath.empty()) {
        words.push_back({.kind = TLanguageDictionaryKind::WordList, .filePath = wordListPath});
    }
    VObj::CArray<CRecognitionLanguage> recognized;
    for (const IStdSimpleLanguage* const language : FindSimpleLanguages(names)) {
        VObj::CUnicodeString alphabet = Wendeq::Languages::GetAlphabet(language->GetLanguageId()).GetCharacters();
        if (addLatinCharacters && alphabet.find(latin.front()) == VObj::CUnicodeString::npos) {
            alphabet += latin;
        }
        recognized.push_back({language->GetName(), language->GetLanguageId(), std::move(alphabet), words});
    }
    VObj::CPtr<CTextLanguage> textLanguage = VObj::Make<CTextLanguage>();
    textLanguage->SetLanguages(std::move(recognized));
    return textLanguage;
}

CLanguageDatabase::Names CLanguageDatabase::SplitLanguageNames(VObj::CUnicodeStringView text) const {
    Names names;
    for (const VObj::CUnicodeString& part : VObj::SplitString(text, u",")) {
        const std::size_t start = part.find_first_not_of(u' ');
        if (start != VObj::CUnicodeString::npos) {
            names.push_back(part.substr(start, part.find_last_not_of(u' ') + 1 - start));
        }
    }
    return names;
}

void CLanguageDatabase::Reset() {
    if (HasUserLanguages()) {
        Change([&] {
            userLanguages.clear();
            ShowUserLanguages();
        });
    }
}

/// A language of the user that the engine itself knows by now is dropped.
void CLanguageDatabase::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    VObj::CArray<CUserLanguage> stored = userLanguages;
    archive.Serialize(stored);
    if (archive.IsLoading()) {
        archive.Check(std::ranges::all_of(stored, IsValid));
        languages.resize(builtInCount);
        std::erase_if(stored, [&](const CUserLanguage& language) { return Find(language.name) >= 0; });
        userLanguages = std::move(stored);
        ShowUserLanguages();
    }
}

IStdLanguage* CLanguageDatabase::GetAt(int32_t index) const {
    VObj::Verify(index >= 0 && index < GetCount());
    return languages[static_cast<std::size_t>(index)].Get();
}

int32_t CLanguageDatabase::Find(VObj::CUnicodeStringView name) const {
    const auto found = std::ranges::find(languages, name, [](const auto& language) { return language->GetName(); });
    return found != languages.end() ? static_cast<int32_t>(found - languages.begin()) : -1;
}

int32_t CLanguageDatabase::Add(const CUserLanguage& language) {
    VObj::Verify(IsValid(language) && Find(language.name) < 0);
    Change([&] {
        userLanguages.push_back(language);
        ShowUserLanguages();
    });
    return Find(language.name);
}

void CLanguageDatabase::RemoveAt(int32_t index) {
    const std::size_t removed = UserIndex(index);
    Change([&] {
        userLanguages.erase(userLanguages.begin() + static_cast<std::ptrdiff_t>(removed));
        ShowUserLanguages();
    });
}

void CLanguageDatabase::Replace(int32_t index, const CUserLanguage& language) {
    const std::size_t replaced = UserIndex(index);
    const int32_t found = Find(language.name);
    VObj::Verify(IsValid(language) && (found < 0 || found == index));
    Change([&] {
        userLanguages[replaced] = language;
        ShowUserLanguages();
    });
}

bool CLanguageDatabase::IsValid(const CUserLanguage& language) {
    return !language.name.empty() &&
           (!language.memberNames.empty() || Wendeq::Languages::IsValidId(language.languageId));
}

std::size_t CLanguageDatabase::UserIndex(int32_t index) const {
    VObj::Verify(index >= 0 && index < GetCount() && !GetAt(index)->IsBuiltIn());
    return static_cast<std::size_t>(index) - builtInCount;
}

/// Each once, also when groups hold each other. Members that are gone are left out.
VObj::CArray<const IStdSimpleLanguage*> CLanguageDatabase::FindSimpleLanguages(Names names) const {
    VObj::CArray<const IStdSimpleLanguage*> found;
    std::set<VObj::CUnicodeString> seen;
    for (std::size_t i = 0; i < names.size(); ++i) {
        const int32_t index = Find(names[i]);
        if (index < 0 || !seen.insert(names[i]).second) {
            continue;
        }
        if (const auto* const group = dynamic_cast<const IStdGroupLanguage*>(GetAt(index))) {
            const Names members = group->GetMemberNames();
            names.insert(names.begin() + static_cast<std::ptrdiff_t>(i) + 1, members.begin(), members.end());
        } else {
            found.push_back(dynamic_cast<const IStdSimpleLanguage*>(GetAt(index)));
        }
    }
    return found;
}

/// Makes the collections anew from what the user added.
void CLanguageDatabase::ShowUserLanguages() {
    languages.resize(builtInCount);
    for (const CUserLanguage& language : userLanguages) {
        if (language.memberNames.empty()) {
            languages.push_back(VObj::Make<CSimpleLanguage>(language.name, language.languageId, true));
        } else {
            languages.push_back(VObj::Make<CGroupLanguage>(language.name, language.memberNames, true));
        }
    }
    dictionaries->dictionaries.clear();
    for (const VObj::CPtr<IStdLanguage>& language : languages) {
        if (const auto dictionary = VObj::As<const IEditableDictionary>(language)) {
            dictionaries->dictionaries.push_back(dictionary);
        } else if (const auto group = VObj::As<CGroupLanguage>(language)) {
            VObj::CArray<uint16_t> ids;
            for (const IStdSimpleLanguage* const simple : FindSimpleLanguages({language->GetName()})) {
                ids.push_back(simple->GetLanguageId());
            }
            group->SetLanguageIds(std::move(ids));
        }
    }
}

}  // namespace Kavari
