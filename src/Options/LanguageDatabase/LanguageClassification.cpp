/*
 * Tells East Asian, Thai and historic languages from the rest, by id or by name. The id tests look
 * in shared sets of ids, while the name tests either turn the name into an id first or search one
 * of the two lists below. The tests on an IOcrLanguage share one walk, which replaces groups by
 * their members through the database and stops at the first language that fits.
 */
#include "Options/LanguageDatabase/LanguageClassification.h"

#include "Library/LanguageConstants.h"

#include <Kavari/IOcrLanguage.h>

#include <VObj/Errors/Exceptions.h>
#include <Wendeq/Languages.h>

#include <algorithm>
#include <set>

namespace Kavari {

namespace {

constexpr VObj::CUnicodeStringView HistoricNames[] = {u"LatvianGothic", u"OldEnglish", u"OldGerman",
                                                      u"OldFrench",     u"OldItalian", u"OldSpanish"};
constexpr VObj::CUnicodeStringView EastAsianAndThaiNames[] = {
    u"Chinese",  u"ChineseHongKong", u"ChineseMacau", u"ChinesePRC", u"ChineseSingapore", u"ChineseTaiwan",
    u"Japanese", u"Korean",          u"KoreanJohab",  u"Thai",       u"KoreanHangul"};

/// Asks for each language once, also when groups hold each other.
template <class Predicate>
bool HasLanguage(const IOcrLanguage& language, const ILanguageDatabase& database, Predicate predicate) {
    const IStdLanguages& languages = *database.GetStdLanguages();
    IOcrLanguage::Names names = language.GetLanguageNames();
    std::set<VObj::CUnicodeString> seen;
    // The names still to be looked at serve as a stack. Its order doesn't matter, since the answer
    // is just whether some language fits.
    while (!names.empty()) {
        const VObj::CUnicodeString name = std::move(names.back());
        names.pop_back();
        const int32_t index = languages.Find(name);
        // The set of seen names also ends the walk: if group A holds B and B holds A, the second A
        // is dropped here.
        if (index < 0 || !seen.insert(name).second) {
            continue;
        }
        if (const auto* const group = dynamic_cast<const IStdGroupLanguage*>(languages.GetAt(index))) {
            std::ranges::copy(group->GetMemberNames(), std::back_inserter(names));
        } else if (predicate(*languages.GetAt(index))) {
            return true;
        }
    }
    return false;
}

}  // namespace

bool IsEastAsianLanguageId(uint16_t id) {
    return GetEastAsianLanguageIds().Has(id);
}

// Goes by the id that Wendeq has for the name, not by the names listed above.
bool IsEastAsianLanguageName(VObj::CUnicodeStringView name) {
    return IsEastAsianLanguageId(Wendeq::Languages::GetId(name));
}

bool IsThaiLanguageId(uint16_t id) {
    return GetThaiLanguageIds().Has(id);
}

bool IsHistoricLanguageName(VObj::CUnicodeStringView name) {
    return std::ranges::find(HistoricNames, name) != std::end(HistoricNames);
}

bool IsEastAsianOrThaiLanguageName(VObj::CUnicodeStringView name) {
    return std::ranges::find(EastAsianAndThaiNames, name) != std::end(EastAsianAndThaiNames);
}

bool IsSimpleNonAsianLanguage(const IStdLanguage& language) {
    const auto* const simple = dynamic_cast<const IStdSimpleLanguage*>(&language);
    return simple != nullptr && language.GetKind() != 0 && simple->IsNatural() &&
           !IsEastAsianOrThaiLanguageName(language.GetName());
}

bool HasEastAsianLanguage(const IOcrLanguage& language, const ILanguageDatabase& database) {
    return HasLanguage(language, database, [](const IStdLanguage& found) {
        const auto* const simple = dynamic_cast<const IStdSimpleLanguage*>(&found);
        // Groups were replaced by their members in the walk, so what arrives here has to be a
        // simple language with an id.
        VObj::Verify(simple != nullptr);
        return IsEastAsianLanguageId(simple->GetLanguageId());
    });
}

bool HasHistoricLanguage(const IOcrLanguage& language, const ILanguageDatabase& database) {
    return HasLanguage(language, database,
                       [](const IStdLanguage& found) { return IsHistoricLanguageName(found.GetName()); });
}

}  // namespace Kavari
