#pragma once

#include "OcrExport/Page/PageModel.h"

#include <map>

/// Which language a document is in.
namespace OcrExport {

/// The code of the language whose English name begins the given one: that of "GermanNewSpelling" is "de". Empty for an
/// unknown one.
std::string FindLanguageCode(VObj::CUnicodeStringView name);

/// The same of a language identifier, as systems have them.
std::string FindLanguageCode(int32_t id);

/// A language as office programs know it, for their dictionaries.
struct CLocale {
    std::string language;
    /// Where most of its speakers live.
    std::string country;
    uint32_t id = 0;
};

/// Finds the language of most lines.
class CLanguageFinder {
public:
    void Add(const CPage& page);
    /// Its code; empty when nobody knows.
    std::string FindCode() const;
    /// Nothing when nobody knows.
    VObj::COptional<CLocale> FindLocale() const;

private:
    VObj::CMap<VObj::CUnicodeString, int32_t> lines;
};

}  // namespace OcrExport
