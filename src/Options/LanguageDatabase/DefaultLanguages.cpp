/*
 * Chooses languages of recognition from the language ids of the system. The ids are turned into
 * names from the database, special variants are dropped, and languages with a combined form, such
 * as Japanese with English, can be replaced by it. CreateLanguage tries an exact match first, then
 * a wider offer or a looser pair, and at last the nearest language; the two list functions instead
 * fill up their results with common languages. Names are replaced by combined ones only when the
 * database knows these.
 */
#include "Options/LanguageDatabase/DefaultLanguages.h"

#include "Library/LanguageConstants.h"
#include "Options/LanguageDatabase/LanguageClassification.h"
#include "Options/LanguageDatabase/LanguageMatching.h"
#include "Options/OcrLanguage.h"

#include <Kavari/ISystemLanguages.h>

#include <VObj/Base/InterfaceLanguage.h>
#include <VObj/Modules/ClassRegistry.h>
#include <Wendeq/Languages.h>

namespace Kavari {

namespace {

using Names = IOcrLanguage::Names;

constexpr const char16_t* DefaultNames[] = {u"English", u"German", u"French", u"Spanish", u"Italian", u"Russian"};

/// Languages that the database has one name for. Without a second one the first is replaced alone.
struct CCombination {
    Names combined;
    VObj::CUnicodeStringView first;
    VObj::CUnicodeStringView second;
};

bool IsKnown(const ILanguageDatabase& database, VObj::CUnicodeStringView name) {
    return database.GetStdLanguages()->Find(name) >= 0;
}

/// Puts the combined names where the first of the languages stands; answers whether the list changed.
bool Combine(const ILanguageDatabase& database, const CCombination& combination, Names& names) {
    // Both languages must be in the list and all combined names known, or the list stays as it
    // was. Without a second language both iterators are the same.
    const auto first = std::ranges::find(names, combination.first);
    const auto second = combination.second.empty() ? first : std::ranges::find(names, combination.second);
    if (first == names.end() || second == names.end() ||
        !std::ranges::all_of(combination.combined, [&](const auto& name) { return IsKnown(database, name); })) {
        return false;
    }
    const bool isPair = first != second;
    const auto earlier = std::min(first, second);
    // The later name goes first, so that the iterator to the earlier one stays valid. From
    // Russian, German, English, the pair for Mixed erases English, then Russian, and puts Mixed
    // before German. A single name is erased once, and its replacement takes its place.
    auto place = names.erase(std::max(first, second));
    if (isPair) {
        place = names.erase(earlier);
    }
    names.insert(place, combination.combined.begin(), combination.combined.end());
    return true;
}

void ReplaceByCombinedLanguages(const ILanguageDatabase& database, Names& names) {
    const CCombination pairs[] = {
        {{u"Mixed"}, u"Russian", u"English"},
        {{u"Norwegian"}, u"NorwegianBokmal", u"NorwegianNynorsk"},
        {{u"ChinesePRC+English"}, u"ChinesePRC", u"English"},
        {{u"ChineseTaiwan+English"}, u"ChineseTaiwan", u"English"},
        {{u"Japanese+English"}, u"Japanese", u"English"},
        {{u"Korean+English"}, u"Korean", u"English"},
    };
    // The order counts: a language used up by one pair is gone for the next. Russian, Japanese,
    // English become Mixed, Japanese, as no English is left to join Japanese.
    for (const CCombination& pair : pairs) {
        Combine(database, pair, names);
    }
}

/// East Asian texts hold English words.
bool ReplaceAsianByCombined(const ILanguageDatabase& database, Names& names) {
    bool isChanged = false;
    for (const char16_t* const name : {u"ChinesePRC", u"ChineseTaiwan", u"Japanese", u"Korean"}) {
        // Combine stands before `||`, so that it runs for each name even after an earlier change.
        isChanged = Combine(database, {{name + VObj::CUnicodeString(u"+English")}, name, {}}, names) || isChanged;
    }
    return isChanged;
}

/// The same for a text that is to be read in these languages; nothing unless one is East Asian.
VObj::COptional<Names> ApplyAsianCombinations(const ILanguageDatabase& database, const Names& names) {
    Names changed = names;
    if (ReplaceAsianByCombined(database, changed)) {
        return changed;
    }
    // For KoreanHangul the answer is just this pair, and other languages of the list are dropped;
    // the changed copy serves only to test that the pair applies.
    const Names hangul{u"KoreanHangul", u"English"};
    return Combine(database, {hangul, hangul.front(), {}}, changed) ? VObj::COptional<Names>(hangul) : std::nullopt;
}

void RemoveSpecialVariants(Names& names) {
    std::erase_if(names, [](const VObj::CUnicodeString& name) {
        return name == u"RussianOldSpelling" || name == u"RussianWithAccent" || IsHistoricLanguageName(name);
    });
}

void AddDefaultLanguages(const ILanguageDatabase& database, Names& names) {
    for (const char16_t* const name : DefaultNames) {
        // Fills up to five names and never cuts a longer list. German and Polish are joined by
        // English, French and Spanish, if the database knows them; German is skipped as a
        // duplicate, and no room is left for the rest.
        if (names.size() < 5 && std::ranges::find(names, name) == names.end() && IsKnown(database, name)) {
            names.emplace_back(name);
        }
    }
}

Names OfferedLanguages(const ILanguageDatabase& database, std::span<const uint16_t> ids) {
    Names names = GetLanguageNamesById(database, ids, ELanguageChoice::Common, ELanguageMatch::Related);
    RemoveSpecialVariants(names);
    // Names are dropped before the defaults are added, so that the freed places can be filled.
    std::erase_if(names, IsEastAsianOrThaiLanguageName);
    AddDefaultLanguages(database, names);
    return names;
}

/// Whether their letters tell two languages apart; no for a group.
bool HaveOtherLetters(const ILanguageDatabase& database, const Names& pair) {
    VObj::CArray<int32_t> classes;
    for (const VObj::CUnicodeString& name : pair) {
        const IStdLanguages& languages = *database.GetStdLanguages();
        if (const auto* const simple = dynamic_cast<IStdSimpleLanguage*>(languages.GetAt(languages.Find(name)))) {
            classes.push_back(GetAlphabetClass(simple->GetLanguageId()));
        }
    }
    return classes.size() == 2 && classes[0] != classes[1];
}

enum class EPair { Any, WithOtherLetters };

/// The language when the ids stand for one, or for a pair that is accepted.
VObj::CPtr<IOcrLanguage> TryCreateFromSystemIds(const ILanguageDatabase& database, std::span<const uint16_t> ids,
                                                EPair accepted) {
    Names names = GetLanguageNamesById(database, ids, ELanguageChoice::Common, ELanguageMatch::Same);
    RemoveSpecialVariants(names);
    ReplaceByCombinedLanguages(database, names);
    if (names.size() == 1) {
        // A single KoreanHangul can become two names here, which then have to pass the check for
        // pairs below.
        names = ApplyAsianCombinations(database, names).value_or(names);
    }
    // No names, or more than two, give null, and the caller goes on to its next choice.
    const bool isAccepted =
        names.size() == 1 || (names.size() == 2 && (accepted == EPair::Any || HaveOtherLetters(database, names)));
    return isAccepted ? VObj::Make<CLanguageDatabaseOcrLanguage>(std::move(names)) : nullptr;
}

/// The language that is nearest to the ids, or else the preferred one.
VObj::CPtr<IOcrLanguage> CreateNearest(const ILanguageDatabase& database, std::span<const uint16_t> ids) {
    Names names = GetLanguageNamesById(database, ids, ELanguageChoice::All, ELanguageMatch::Related);
    RemoveSpecialVariants(names);
    if (names.empty()) {
        names.push_back(GetPreferredLanguageName(database));
        std::erase(names, u"");
    }
    ReplaceByCombinedLanguages(database, names);
    // The wider choice and the looser match can bring several names; unless a combination applies,
    // only the first is kept.
    if (auto combined = ApplyAsianCombinations(database, names)) {
        names = std::move(*combined);
    } else if (names.size() > 1) {
        names.resize(1);
    }
    return names.empty() ? nullptr : VObj::Make<CLanguageDatabaseOcrLanguage>(std::move(names));
}

}  // namespace

VObj::CArray<uint16_t> GetSystemLanguageIds() {
    VObj::CArray<uint16_t> ids;
    const auto add = [&](uint16_t id) {
        // Zero and repeated ids are left out, so the order is that of first appearance, beginning
        // with the interface language.
        if (id != 0 && std::ranges::find(ids, id) == ids.end()) {
            ids.push_back(id);
        }
    };
    add(VObj::GetSystemLanguageIdFromInterfaceCode(VObj::GetCurrentLanguageCode()));
    constexpr VObj::CUnicodeStringView className = u"Kavari.SystemLanguages";
    if (VObj::IsRegisteredClassName(className)) {
        std::ranges::for_each(VObj::CreateObject<ISystemLanguages>(className)->GetLanguageIds(), add);
    } else {
        add(GetDefaultLanguageId());
    }
    return ids;
}

VObj::CPtr<IOcrLanguage> CreateLanguage(bool several, const ILanguageDatabase& database) {
    const VObj::CArray<uint16_t> ids = GetSystemLanguageIds();
    VObj::CPtr<IOcrLanguage> language = TryCreateFromSystemIds(database, ids, EPair::WithOtherLetters);
    // Where one language is wanted, a pair with the same alphabet is now good enough; where
    // several are, the longer offer is preferred to it.
    if (!language && !several) {
        language = TryCreateFromSystemIds(database, ids, EPair::Any);
    }
    if (!language && several) {
        if (Names names = OfferedLanguages(database, ids); !names.empty()) {
            language = VObj::Make<CLanguageDatabaseOcrLanguage>(std::move(names));
        }
    }
    return language ? language : CreateNearest(database, ids);
}

VObj::CArray<VObj::CUnicodeString> GetSystemLanguages(const ILanguageDatabase& database) {
    return OfferedLanguages(database, GetSystemLanguageIds());
}

VObj::CArray<VObj::CUnicodeString> GetSystemLanguagesExtended(const ILanguageDatabase& database) {
    Names names = GetLanguageNamesById(database, GetSystemLanguageIds(), ELanguageChoice::All, ELanguageMatch::Related);
    RemoveSpecialVariants(names);
    // Combined before the filling up: German and ChinesePRC become German and ChinesePRC+English,
    // and three common languages can follow.
    ReplaceAsianByCombined(database, names);
    AddDefaultLanguages(database, names);
    return names;
}

int32_t GetAlphabetClass(uint16_t languageId) {
    VObj::Verify(Wendeq::Languages::IsValidId(languageId));
    const Wendeq::CCharacterSet letters = Wendeq::Languages::GetAlphabet(languageId);
    const auto alphabets = GetReferenceAlphabets();
    int32_t best = static_cast<int32_t>(alphabets.size());
    std::ptrdiff_t mostLetters = 0;
    for (std::size_t i = 0; i < alphabets.size(); ++i) {
        const std::ptrdiff_t count = std::ranges::count_if(alphabets[i], [&](char16_t c) { return letters.Has(c); });
        // A tie goes to the earlier alphabet: counts of 0, 33 and 33 give 1. If no alphabet shares
        // a letter, the result stays at the number of alphabets.
        if (count > mostLetters) {
            best = static_cast<int32_t>(i);
            mostLetters = count;
        }
    }
    return best;
}

}  // namespace Kavari
