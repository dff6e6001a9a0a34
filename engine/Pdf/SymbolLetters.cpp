#include "Pdf/SymbolLetters.h"

#include <algorithm>
#include <cstring>
#include <string_view>
#include <vector>

namespace PdfService {

namespace {

constexpr std::u32string_view From20 =
    U" !\u2200#\u2203%&\u220B()\u2217+,-./0123456789:;<=>?\u2245\u0391\u0392\u03A7\u0394\u0395\u03A6\u0393"
    U"\u0397\u0399\u03D1\u039A\u039B\u039C\u039D\u039F\u03A0\u0398\u03A1\u03A3\u03A4\u03A5\u03C2\u03A9"
    U"\u039E\u03A8\u0396[\u2234]\u22A5_\u203E\u03B1\u03B2\u03C7\u03B4\u03B5\u03C6\u03B3\u03B7\u03B9\u03D5"
    U"\u03BA\u03BB\u03BC\u03BD\u03BF\u03C0\u03B8\u03C1\u03C3\u03C4\u03C5\u03D6\u03C9\u03BE\u03C8\u03B6{|}~";
constexpr std::u32string_view FromA0 =
    U"\u20AC\u03D2\u2032\u2264\u2044\u221E\u0192\u2663\u2666\u2665\u2660\u2194\u2190\u2191\u2192\u2193"
    U"\u00B0\u00B1\u2033\u2265\u00D7\u221D\u2202\u2022\u00F7\u2260\u2261\u2248\u2026\u23D0\u23AF\u21B5"
    U"\u2135\u2111\u211C\u2118\u2297\u2295\u2205\u2229\u222A\u2283\u2287\u2284\u2282\u2286\u2208\u2209"
    U"\u2220\u2207\u00AE\u00A9\u2122\u220F\u221A\u22C5\u00AC\u2227\u2228\u21D4\u21D0\u21D1\u21D2\u21D3"
    U"\u25CA\u27E8\u00AE\u00A9\u2122\u2211\u239B\u239C\u239D\u23A1\u23A2\u23A3\u23A7\u23A8\u23A9\u23AA"
    U"\uFFFD\u27E9\u222B\u2320\u23AE\u2321\u239E\u239F\u23A0\u23A4\u23A5\u23A6\u23AB\u23AC\u23AD";

char32_t NameSymbol(char32_t code) {
    const char32_t place = code - 0xF000;
    return place >= 0x20 && place < 0x20 + From20.size()   ? From20[place - 0x20]
           : place >= 0xA0 && place < 0xA0 + FromA0.size() ? FromA0[place - 0xA0]
                                                           : code;
}

/// "Dingbats" has its signs in the order in which they are characters, but for some that were characters before.
char32_t NameDingbat(char32_t code) {
    constexpr std::u32string_view older = U"%*+Hlnstuw\u00A8\u00A9\u00AA\u00AB\u00D5\u00D6\u00D7";
    constexpr std::u32string_view signs =
        U"\u260E\u261B\u261E\u2605\u25CF\u25A0\u25B2\u25BC\u25C6\u25D7\u2663\u2666\u2665\u2660\u2192\u2194\u2195";
    if (const std::size_t place = older.find(code); place != older.npos) {
        return signs[place];
    }
    return code > 0xAB && code < 0xB6    ? 0x2460 + code - 0xAC
           : code > 0xA0 && code < 0xFF  ? 0x2700 + code - 0x40
           : code > U' ' && code <= U'~' ? 0x2700 + code - 0x20
                                         : code;
}

/// A font of signs says that they are these letters.
struct CSign {
    std::string_view family;
    std::u32string_view letters;
    std::u32string_view signs;
};

constexpr CSign Signs[] = {
    {"TeX-fey", U"e", U"\u20AC"},
    {"Wingdings2", U"OPQRST\u00A3", U"\u2717\u2713\u2612\u2611\u2612\u2612\u2610"},
    {"Wingdings3", U"u}", U"\u25BA\u25BA"},
    {"Wingdings", U"EFGHlnoqv\u00A7\u00A8\u00D8\u00E0\u00E8\u00FB\u00FC\u00FD\u00FE",
     U"\u261C\u261E\u261D\u261F\u25CF\u25A0\u2610\u2751\u2756\u25AA\u2610\u27A2\u2192\u2794\u2717\u2713\u2612\u2611"},
    {"LCIRCLE", U"pqrstuvwxyz{|}~",
     U"\u25CF\u25CF\u25CF\u25CF\u25CF\u25CF\u25CF\u25CF\u25CF\u25CF\u25CF\u25CF\u25CF\u25CF\u25CF"},
    {"MSAM", U"\u0003\u00046>FIJNX", U"\u2610\u25A0\u2A7D\u2A7E\u2605\u25B6\u25C0\u25B2\u2713"},
    // Of journals.
    {"ChemBats", U"egfs9(\u201A-", U"\u2264\u2265\u2192\u2014\u25A0\u00B1\u00B7\u2013"},
    {"AdvMacMthSyN", U"\u00BC\u00FE\u00F0\u00DE", U"=+()"},
    {"AdvTA42", U"&n", U"\u00A9\u2217"},
    {"AdvEls-ent5", U"1", U"\u00B0"},
    {"AdvPi1", U"m", U"\u00B5"}};

const CSign* FindSigns(std::string_view fontName) {
    const auto* const found =
        std::ranges::find_if(Signs, [=](const CSign& sign) { return fontName.find(sign.family) != fontName.npos; });
    return found != std::end(Signs) ? found : nullptr;
}

/// Where the font of a sign is missing, "OpenSymbol" shows it, and only the code in that font is left. Signs of several
/// fonts share a code; those of "Symbol" are narrower than the boxes, ticks and arrows of others, but for its clubs,
/// which are wider than a small square.
const CSign* FindReplacedFont(const PdfReader::CFont& font, const PdfReader::CLetter& letter) {
    constexpr char32_t clubs = 0xF0A7;
    constexpr char32_t lessOrEqual = 0xF0A3;  // nearly as wide as a box
    const float widestOfSymbol = letter.code == lessOrEqual ? 0.85F : 0.79F;
    constexpr float widestSquare = 0.6F;
    const float width = (letter.right - letter.left) / font.size;
    if (letter.code >> 8 != 0xF0 || (letter.code == clubs ? width > widestSquare : width <= widestOfSymbol)) {
        return nullptr;
    }
    for (const std::string_view family : {"Wingdings", "Wingdings2"}) {
        const auto* const signs = std::ranges::find(Signs, family, &CSign::family);
        if (signs->letters.find(letter.code & 0xFF) != std::u32string_view::npos) {
            return signs;
        }
    }
    return nullptr;
}

}  // namespace

void NameSymbols(const VObj::CArray<PdfReader::CFont>& fonts, VObj::CArray<PdfReader::CLetter>& letters) {
    std::vector<const CSign*> signs;
    std::vector<bool> areOfSymbols;
    std::vector<bool> areDingbats;
    std::vector<bool> areReplaced;
    for (const PdfReader::CFont& font : fonts) {
        const std::string_view name(font.name, strnlen(font.name, sizeof(font.name)));
        signs.push_back(FindSigns(name));
        areOfSymbols.push_back(name.find("Symbol") != name.npos);
        areDingbats.push_back(name.find("Dingbats") != name.npos);
        areReplaced.push_back(name.find("OpenSymbol") != name.npos);
    }
    for (PdfReader::CLetter& letter : letters) {
        const auto font = static_cast<std::size_t>(letter.font);
        if (font >= fonts.size()) {
            continue;
        }
        const char32_t code = letter.code >> 8 == 0xF0 ? letter.code & 0xFF : letter.code;
        const CSign* const known = areReplaced[font] ? FindReplacedFont(fonts[font], letter) : signs[font];
        const std::size_t place = known != nullptr ? known->letters.find(code) : std::string::npos;
        if (place != std::string::npos) {
            letter.code = known->signs[place];
        } else if (areDingbats[font]) {
            letter.code = NameDingbat(code);
        } else if (letter.code >> 8 == 0xF0 && areOfSymbols[font]) {
            letter.code = NameSymbol(letter.code);
        }
    }
}

}  // namespace PdfService
