#pragma once

#include <Kavari/ILanguageDatabase.h>

#include <array>
#include <span>

/// Finds the languages of a language database that suit given language ids, as the system or a document names them.
namespace Kavari {

/// How near a language is to the ids; smaller is nearer.
enum class ELanguageMatch : uint8_t {
    Same,
    /// One is the primary language of the other.
    Primary,
    /// Both have the same primary language.
    Related,
    None
};

enum class ELanguageChoice {
    All,
    /// Those that people speak, without their rarer variants.
    Common
};

/// The indexes of all languages that may be chosen for a user, by how near they are, each list in the database's order.
std::array<VObj::CArray<int32_t>, 4> RankLanguagesById(const ILanguageDatabase& database, std::span<const uint16_t> ids,
                                                       ELanguageChoice choice);
/// The names of those that are at least so near, the nearest first.
VObj::CArray<VObj::CUnicodeString> GetLanguageNamesById(const ILanguageDatabase& database,
                                                        std::span<const uint16_t> ids, ELanguageChoice choice,
                                                        ELanguageMatch worst);
/// The language for a user of whom nothing is known; empty when the database has none.
VObj::CUnicodeString GetPreferredLanguageName(const ILanguageDatabase& database);

}  // namespace Kavari
