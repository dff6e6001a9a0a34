#include "OcrExport/Page/Languages.h"

#include <unicode/uloc.h>

namespace OcrExport {

std::string FindLanguageCode(VObj::CUnicodeStringView name) {
    std::string found;
    std::size_t longest = 0;
    for (const char* const* code = uloc_getISOLanguages(); *code != nullptr; ++code) {
        char16_t known[64];
        UErrorCode error = U_ZERO_ERROR;
        const int32_t length = uloc_getDisplayLanguage(*code, "en", known, std::size(known), &error);
        const VObj::CUnicodeStringView language(known, static_cast<std::size_t>(std::clamp(length, 0, 63)));
        if (U_SUCCESS(error) != 0 && language.size() > longest && name.starts_with(language)) {
            found = *code;
            longest = language.size();
        }
    }
    return found;
}

std::string FindLanguageCode(int32_t id) {
    char locale[ULOC_FULLNAME_CAPACITY];
    UErrorCode error = U_ZERO_ERROR;
    const int32_t length = uloc_getLocaleForLCID(static_cast<uint32_t>(id), locale, std::size(locale), &error);
    const std::string_view known(locale, U_SUCCESS(error) != 0 ? static_cast<std::size_t>(length) : 0);
    return std::string(known.substr(0, known.find('_')));
}

void CLanguageFinder::Add(const CPage& page) {
    ForEachLine(page.blocks, [&](const CLine& line, const CBlock&) {
        if (const VObj::CUnicodeString& language = line.words.front().language; !language.empty()) {
            ++lines[language];
        }
    });
}

std::string CLanguageFinder::FindCode() const {
    const auto most = std::ranges::max_element(lines, {}, [](const auto& entry) { return entry.second; });
    return most != lines.end() ? FindLanguageCode(most->first) : "";
}

VObj::COptional<CLocale> CLanguageFinder::FindLocale() const {
    CLocale locale{FindCode(), {}, 0};
    char likely[ULOC_FULLNAME_CAPACITY];
    char country[ULOC_COUNTRY_CAPACITY];
    UErrorCode error = U_ZERO_ERROR;
    uloc_addLikelySubtags(locale.language.c_str(), likely, std::size(likely), &error);
    uloc_getCountry(likely, country, std::size(country), &error);
    if (locale.language.empty() || U_FAILURE(error) != 0 || *country == '\0') {
        return std::nullopt;
    }
    locale.country = country;
    locale.id = uloc_getLCID((locale.language + "_" + locale.country).c_str());
    return locale;
}

}  // namespace OcrExport
