#pragma once

#include <Kavari/ILanguageDatabase.h>
#include <Kavari/IOcrLanguage.h>

/// The languages of recognition that suit a user of this computer.
namespace Kavari {

/// That of the system's messages and those that the host knows of, or else English. Each once.
VObj::CArray<uint16_t> GetSystemLanguageIds();

/// The language to begin with: that of the system, or two of them that are easily told apart. When that is not enough
/// to go by, `several` asks for all languages that a user may need, and else the nearest one is taken. Null when the
/// database has none that suits.
VObj::CPtr<IOcrLanguage> CreateLanguage(bool several, const ILanguageDatabase& database);

// Languages to offer to the user: those of the system, filled up with common ones. The first list is without East
// Asian languages and Thai, the second has them together with English.
VObj::CArray<VObj::CUnicodeString> GetSystemLanguages(const ILanguageDatabase& database);
VObj::CArray<VObj::CUnicodeString> GetSystemLanguagesExtended(const ILanguageDatabase& database);

/// The place of the language's letters among the reference alphabets; 5 for none of them.
int32_t GetAlphabetClass(uint16_t languageId);

}  // namespace Kavari
