/*
 * Ranks the languages of a database by how near their ids are to the wanted ones, and picks a
 * language when no ids are known. Match compares two ids, BestMatch keeps the nearest result over
 * the wanted ids, and RankLanguagesById puts each candidate's index into the list for that result.
 * GetLanguageNamesById then joins the nearest lists into names.
 */
#include "Options/LanguageDatabase/LanguageMatching.h"

#include <VObj/Errors/Exceptions.h>
#include <Wendeq/Languages.h>

#include <algorithm>

namespace Kavari {

namespace {

ELanguageMatch Match(uint16_t language, uint16_t wanted) {
    const uint16_t primary = Wendeq::Languages::GetPrimaryLanguage(language);
    const uint16_t wantedPrimary = Wendeq::Languages::GetPrimaryLanguage(wanted);
    // The tests go from near to far. If A and B are variants with the primary language P, then A
    // against A is Same, A against P is Primary and A against B is Related.
    if (language == wanted) {
        return ELanguageMatch::Same;
    }
    if (language == wantedPrimary || wanted == primary) {
        return ELanguageMatch::Primary;
    }
    return primary == wantedPrimary ? ELanguageMatch::Related : ELanguageMatch::None;
}

ELanguageMatch BestMatch(uint16_t language, std::span<const uint16_t> wanted) {
    ELanguageMatch best = ELanguageMatch::None;
    for (const uint16_t id : wanted) {
        // The smaller value wins, which relies on the order of the enumerators. Without wanted ids
        // the result stays None.
        best = std::min(best, Match(language, id));
    }
    return best;
}

/// Null for a language that is never chosen for the user.
const IStdSimpleLanguage* AsCandidate(const IStdLanguage& language, ELanguageChoice choice) {
    const auto* const simple = dynamic_cast<const IStdSimpleLanguage*>(&language);
    const int32_t kind = language.GetKind();
    const bool isChosen = simple != nullptr && (kind == 1 || kind == 2) &&
                          (choice == ELanguageChoice::All || (simple->IsNatural() && simple->IsCommon()));
    return isChosen ? simple : nullptr;
}

}  // namespace

std::array<VObj::CArray<int32_t>, 4> RankLanguagesById(const ILanguageDatabase& database, std::span<const uint16_t> ids,
                                                       ELanguageChoice choice) {
    // One list for each value of ELanguageMatch, which is used as the index below; another
    // enumerator would need a larger array.
    std::array<VObj::CArray<int32_t>, 4> ranked;
    const IStdLanguages& languages = *database.GetStdLanguages();
    for (int32_t i = 0; i < languages.GetCount(); ++i) {
        if (const auto* const language = AsCandidate(*languages.GetAt(i), choice)) {
            ranked[static_cast<std::size_t>(BestMatch(language->GetLanguageId(), ids))].push_back(i);
        }
    }
    return ranked;
}

VObj::CArray<VObj::CUnicodeString> GetLanguageNamesById(const ILanguageDatabase& database,
                                                        std::span<const uint16_t> ids, ELanguageChoice choice,
                                                        ELanguageMatch worst) {
    VObj::CArray<VObj::CUnicodeString> names;
    const auto ranked = RankLanguagesById(database, ids, choice);
    // The limit itself is included: Primary has the value 1, so the first two lists are taken,
    // Same and Primary.
    for (const auto& indexes : std::span(ranked).first(static_cast<std::size_t>(worst) + 1)) {
        for (const int32_t index : indexes) {
            names.push_back(database.GetStdLanguages()->GetAt(index)->GetName());
        }
    }
    return names;
}

VObj::CUnicodeString GetPreferredLanguageName(const ILanguageDatabase& database) {
    const IStdLanguages& languages = *database.GetStdLanguages();
    const IStdLanguage* preferred = nullptr;
    for (int32_t i = 0; i < languages.GetCount(); ++i) {
        const IStdLanguage* const language = languages.GetAt(i);
        const int32_t kind = language->GetKind();
        // The lowest kind from 1 to 3 wins, and among equals the first in the database. Kinds 3,
        // 0, 2, 2 give the third language.
        if (kind > 0 && kind < 4 && (preferred == nullptr || kind < preferred->GetKind())) {
            preferred = language;
        }
    }
    return preferred != nullptr ? preferred->GetName() : VObj::CUnicodeString();
}

}  // namespace Kavari
