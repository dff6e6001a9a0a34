/*
 * Works out which languages and dictionaries of a database the engine options let through, as
 * indexes into that database. MakeLanguageFilter runs three rules over the languages one after
 * another: listed built-in ones, those of the user, then groups. CAllowedLanguages carries the
 * names and ids found by one rule to the next, so the order of the rules is fixed. Dictionaries
 * come last, as they are judged by the ids that the first rule gathered.
 */
#include "Options/LanguageDatabase/LanguageFilter.h"

#include <Kavari/IKavariOptions.h>

#include <Wendeq/Languages.h>

#include <algorithm>
#include <set>

namespace Kavari {

namespace {

/// Decides on one entry after another. Each rule needs what those before it found in the whole database.
class CAllowedLanguages {
public:
    explicit CAllowedLanguages(const IKavariOptions& options) {
        VObj::CArray<VObj::CUnicodeString> list;
        options.GetStringList(list, flags);
        listed.insert(list.begin(), list.end());
    }

    bool AreUserLanguagesAllowed() const { return flags.Has(TStringListFlags::UserLanguages); }

    // Keeps the ids of what it takes, not of what is merely listed: a listed name that the
    // database lacks lets no user language or dictionary through.
    bool TakeListed(const IStdLanguage& language) {
        const auto* const simple = dynamic_cast<const IStdSimpleLanguage*>(&language);
        const bool isTaken = simple != nullptr && simple->IsBuiltIn() && listed.contains(simple->GetName());
        if (isTaken) {
            listedIds.insert(simple->GetLanguageId());
        }
        return isTaken;
    }
    /// Those that resemble a listed language, or none at all.
    bool TakeOfUser(const IStdLanguage& language) {
        const auto* const simple = dynamic_cast<const IStdSimpleLanguage*>(&language);
        if (!AreUserLanguagesAllowed() || simple == nullptr || simple->IsBuiltIn()) {
            return false;
        }
        const uint16_t id = simple->GetLanguageId();
        const uint16_t primary = Wendeq::Languages::GetPrimaryLanguage(id);
        // Looks up the language's own id and its primary one. A listed sibling, another variant
        // with the same primary language, is therefore not enough.
        const bool isTaken =
            listedIds.contains(id) || listedIds.contains(primary) || primary == Wendeq::Languages::GetId(u"User");
        if (isTaken) {
            userNames.insert(simple->GetName());
        }
        return isTaken;
    }
    bool TakeGroup(const IStdLanguage& language) {
        const auto* const group = dynamic_cast<const IStdGroupLanguage*>(&language);
        if (!flags.Has(TStringListFlags::GroupLanguages) || group == nullptr ||
            !(group->IsBuiltIn() || AreUserLanguagesAllowed())) {
            return false;
        }
        // A built-in group needs its members in the options' list, a group of the user needs them
        // among the user languages already taken. One member outside refuses the whole group.
        const std::set<VObj::CUnicodeString>& members = group->IsBuiltIn() ? listed : userNames;
        return std::ranges::all_of(group->GetMemberNames(),
                                   [&](const VObj::CUnicodeString& name) { return members.contains(name); });
    }
    bool Take(const IEditableDictionary& dictionary) const {
        return listedIds.contains(dictionary.GetLanguageId()) &&
               (AreUserLanguagesAllowed() || !dictionary.IsUserDictionary());
    }

private:
    VObj::CEnumSet<TStringListFlags> flags;
    std::set<VObj::CUnicodeString> listed;
    std::set<uint16_t> listedIds;
    std::set<VObj::CUnicodeString> userNames;
};

}  // namespace

CLanguageFilter MakeLanguageFilter(const IKavariOptions& options, const ILanguageDatabase& database) {
    CLanguageFilter filter;
    filter.isActive = !options.GetAttributes().Has(TKavariOptions::NoLanguageRestrictions);
    // Both index lists stay empty here although everything is shown, so isActive has to be read
    // before them.
    if (!filter.isActive) {
        return filter;
    }
    CAllowedLanguages allowed(options);
    filter.areUserLanguagesAllowed = allowed.AreUserLanguagesAllowed();
    const IStdLanguages& languages = *database.GetStdLanguages();
    // Each rule gets a full pass because a user language may stand before the listed one it
    // resembles. With the user's at 0 and the listed one at 5, the passes yield 5, then 0, and the
    // sort below restores 0, 5.
    for (const auto take :
         {&CAllowedLanguages::TakeListed, &CAllowedLanguages::TakeOfUser, &CAllowedLanguages::TakeGroup}) {
        for (int32_t i = 0; i < languages.GetCount(); ++i) {
            if ((allowed.*take)(*languages.GetAt(i))) {
                filter.languages.push_back(i);
            }
        }
    }
    std::ranges::sort(filter.languages);
    const IEditableDictionaries& dictionaries = *database.GetEditableDictionaries();
    for (int32_t i = 0; i < dictionaries.GetCount(); ++i) {
        if (allowed.Take(*dictionaries.GetAt(i))) {
            filter.dictionaries.push_back(i);
        }
    }
    return filter;
}

}  // namespace Kavari
