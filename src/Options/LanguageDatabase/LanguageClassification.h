#pragma once

#include <Kavari/ILanguageDatabase.h>

/// Languages that are handled in their own way.
namespace Kavari {

class IOcrLanguage;

/// Chinese, Japanese and Korean with all their variants.
bool IsEastAsianLanguageId(uint16_t id);
bool IsEastAsianLanguageName(VObj::CUnicodeStringView name);
bool IsThaiLanguageId(uint16_t id);
/// The languages of old prints, such as "OldEnglish".
bool IsHistoricLanguageName(VObj::CUnicodeStringView name);
/// By the names that the language database has for them.
bool IsEastAsianOrThaiLanguageName(VObj::CUnicodeStringView name);
/// Whether it can be offered to users where East Asian languages and Thai can't.
bool IsSimpleNonAsianLanguage(const IStdLanguage& language);

// Whether one of the languages, or of the members of a group among them, is such a language. Names that the database
// doesn't know are passed over.
bool HasEastAsianLanguage(const IOcrLanguage& language, const ILanguageDatabase& database);
bool HasHistoricLanguage(const IOcrLanguage& language, const ILanguageDatabase& database);

}  // namespace Kavari
