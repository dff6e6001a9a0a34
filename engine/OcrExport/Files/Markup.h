#pragma once

#include <Kavari/BlockColor.h>

#include <VObj/Base/Text.h>

#include <algorithm>
#include <charconv>
#include <cmath>

namespace OcrExport {

/// The characters that every format can have: without control characters, half surrogates and what is no character.
inline VObj::CUnicodeString CleanText(VObj::CUnicodeStringView text) {
    const auto isBetween = [&](std::size_t i, char16_t first, char16_t last) {
        return i < text.size() && text[i] >= first && text[i] <= last;
    };
    VObj::CUnicodeString clean;
    clean.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (isBetween(i, 0xD800, 0xDBFF) && isBetween(i + 1, 0xDC00, 0xDFFF)) {
            clean.append(text.substr(i++, 2));
        } else if (!isBetween(i, 0, 0x1F) && !isBetween(i, 0x7F, 0x9F) && !isBetween(i, 0xD800, 0xDFFF) &&
                   !isBetween(i, 0xFFFE, 0xFFFF)) {
            clean += text[i];
        } else if (text[i] == u'\t' || text[i] == u'\n') {
            clean += text[i];
        }
    }
    return clean;
}

/// For XML and HTML.
inline void AppendXml(std::string& xml, VObj::CUnicodeStringView text) {
    for (const char character : VObj::ToUtf8(CleanText(text))) {
        switch (character) {
            case '&':
                xml += "&amp;";
                break;
            case '<':
                xml += "&lt;";
                break;
            case '>':
                xml += "&gt;";
                break;
            case '"':
                xml += "&quot;";
                break;
            case '\'':
                xml += "&#39;";
                break;
            default:
                xml += character;
        }
    }
}

inline void AppendMarkup(std::string& markup, std::string_view part) {
    markup += part;
}
inline void AppendMarkup(std::string& markup, VObj::CUnicodeStringView text) {
    AppendXml(markup, text);
}
/// With two digits at most behind a point, whatever the language of the process.
inline void AppendMarkup(std::string& markup, double number) {
    constexpr double most = 1e9;
    char digits[32];
    const double written = std::isfinite(number) ? std::round(std::clamp(number, -most, most) * 100) / 100 : 0;
    markup.append(digits, std::to_chars(digits, std::end(digits), written == 0 ? 0 : written).ptr);
}
template <std::integral Number>
void AppendMarkup(std::string& markup, Number number) {
    char digits[24];
    markup.append(digits, std::to_chars(digits, std::end(digits), +number).ptr);
}

/// XML and the like from its parts. Bytes are markup and stand as they are; texts of the document, which have 16-bit
/// units, can never become any:
///
///     xml += Markup("<p id='", number, "'>", paragraph.text, "</p>");
template <class... Parts>
std::string Markup(const Parts&... parts) {
    std::string markup;
    (AppendMarkup(markup, parts), ...);
    return markup;
}
/// The same behind what is there already.
template <class... Parts>
void AddMarkup(std::string& markup, const Parts&... parts) {
    (AppendMarkup(markup, parts), ...);
}

constexpr std::string_view XmlHead = "<?xml version='1.0' encoding='UTF-8' standalone='yes'?>\n";

/// An element with a text; nothing for an empty one.
inline std::string MakeOptional(std::string_view element, VObj::CUnicodeStringView text) {
    return text.empty() ? std::string() : Markup("<", element, ">", text, "</", element, ">");
}

/// A length in twentieths of a point.
inline std::string InPoints(int32_t twips) {
    return Markup(twips / 20.0, "pt");
}

/// Two digits, as in "0F".
inline std::string MakeHex(uint8_t byte) {
    constexpr std::string_view digits = "0123456789ABCDEF";
    return {digits[byte >> 4], digits[byte & 15]};
}

/// As in "FF8000".
inline std::string MakeColor(Kavari::CBlockColor color) {
    return MakeHex(color.Red()) + MakeHex(color.Green()) + MakeHex(color.Blue());
}

}  // namespace OcrExport
