/*
 * Turns a sign's name from a font into UTF-16 text by constant tables, without shared state.
 * ReadMistakenSign looks for the whole name first and, failing that, reads an "H" and a number as
 * a place in one of several runs of signs. ReadNumberedSign does the like for a "C" and a number,
 * with one run that begins at 0. Neither calls the other, so a name must be given to both if both
 * kinds matter. A name that fits nothing gives an empty string, not an exception.
 */
#include "Pdf/SignNames.h"

#include "Pdf/FontTables.h"

#include <algorithm>

namespace PdfService {

namespace {

/// As fonts of TeX call them.
struct CNamedSign {
    std::string_view name;
    char16_t sign;
};
// Searched from the front by exact comparison in which case counts, so the order is free and a
// second row with the same name would have no effect.
constexpr CNamedSign NamedSigns[] = {{"angbracketleft", u'\u27E8'},
                                     {"angbracketright", u'\u27E9'},
                                     {"arrowbothv", u'\u2195'},
                                     {"arrowdblbothv", u'\u21D5'},
                                     {"arrownortheast", u'\u2197'},
                                     {"arrownorthwest", u'\u2196'},
                                     {"arrowsoutheast", u'\u2198'},
                                     {"arrowsouthwest", u'\u2199'},
                                     {"bardbl", u'\u2016'},
                                     {"ceilingleft", u'\u2308'},
                                     {"ceilingright", u'\u2309'},
                                     {"circlecopyrt", u'\u25EF'},
                                     {"circledivide", u'\u2298'},
                                     {"circledot", u'\u2299'},
                                     {"circleminus", u'\u2296'},
                                     {"coproduct", u'\u2210'},
                                     {"diamondmath", u'\u22C4'},
                                     {"epsilon1", u'\u03B5'},
                                     {"equivasymptotic", u'\u224D'},
                                     {"flat", u'\u266D'},
                                     {"floorleft", u'\u230A'},
                                     {"floorright", u'\u230B'},
                                     {"follows", u'\u227B'},
                                     {"followsequal", u'\u227D'},
                                     {"greatermuch", u'\u226B'},
                                     {"hyphenchar", u'-'},
                                     {"Ifractur", u'\u2111'},
                                     {"intersectionsq", u'\u2293'},
                                     {"latticetop", u'\u22A4'},
                                     {"lessmuch", u'\u226A'},
                                     {"lscript", u'\u2113'},
                                     {"natural", u'\u266E'},
                                     {"negationslash", u'\u0338'},
                                     {"owner", u'\u220B'},
                                     {"pi1", u'\u03D6'},
                                     {"precedesequal", u'\u227C'},
                                     {"prime", u'\u2032'},
                                     {"Rfractur", u'\u211C'},
                                     {"rho1", u'\u03F1'},
                                     {"sharp", u'\u266F'},
                                     {"similarequal", u'\u2243'},
                                     {"subsetsqequal", u'\u2291'},
                                     {"supersetsqequal", u'\u2292'},
                                     {"triangle", u'\u25B3'},
                                     {"triangleinv", u'\u25BD'},
                                     {"triangleleft", u'\u25C1'},
                                     {"triangleright", u'\u25B7'},
                                     {"turnstileleft", u'\u22A2'},
                                     {"turnstileright", u'\u22A3'},
                                     {"unionmulti", u'\u228E'},
                                     {"unionsq", u'\u2294'},
                                     {"wreathproduct", u'\u2240'}};

/// Many journals have signs whose names are an "H" and a number, which readers take for the code of a Chinese
/// character.
std::string ReadSignWithNumber(const std::string& name) {
    struct CRow {
        int32_t first;
        // The sign at index i has the number first + i, so a gap in the numbers needs a new row.
        std::u16string_view signs;
    };
    // The runs don't overlap, so at most one row fits a number. In the second, the usual sigma
    // comes before the final one, unlike in Unicode: H9268 is U+03C3 and H9269 is U+03C2.
    constexpr CRow rows[] = {
        {9001,
         u"\u0391\u0392\u0393\u0394\u0395\u0396\u0397\u0398\u0399\u039A\u039B\u039C\u039D\u039E\u039F\u03A0"
         u"\u03A1\u03A3\u03A4\u03A5\u03A6\u03A7\u03A8\u03A9"},
        {9251,
         u"\u03B1\u03B2\u03B3\u03B4\u03B5\u03B6\u03B7\u03B8\u03B9\u03BA\u03BB\u03BC\u03BD\u03BE\u03BF\u03C0"
         u"\u03C1\u03C3\u03C2\u03C4\u03C5\u03C6\u03C7\u03C8\u03C9"},
        {11001, u"+\u2212\u00D7\u00F7=\u00B1"},
        {11011, u"~"},
        {11021, u"<>"},
        {11032, u"\u2032\u2033\u00B0"},
        {11349, u"\u2264\u2265"},
        {11545, u"+\u2212\u00D7\u00F7=\u00B1"},
        {20841, u"|"},
        {20862, u"/"}};
    constexpr std::size_t longest = 6;
    // One to five digits: std::stoi would throw if there were none or if the number were too large
    // for an int.
    const bool isNumbered = name.size() > 1 && name.size() <= longest && name[0] == 'H' &&
                            name.find_first_not_of("0123456789", 1) == std::string::npos;
    // 0 lies below the first number of all rows and so finds nothing.
    const int32_t number = isNumbered ? std::stoi(name.substr(1)) : 0;
    for (const auto& [first, signs] : rows) {
        // H11003 is 2 behind 11001 and gives the third sign there, U+00D7. H11007 is 6 behind it,
        // past the last of six signs, and the result stays empty as the later rows begin above it.
        if (number >= first && number - first < std::ssize(signs)) {
            return ToUtf16(signs.substr(static_cast<std::size_t>(number - first), 1));
        }
    }
    return {};
}

}  // namespace

std::string ReadMistakenSign(const std::string& name) {
    const auto* const known = std::ranges::find(NamedSigns, name, &CNamedSign::name);
    return known != std::end(NamedSigns) ? ToUtf16({&known->sign, 1}) : ReadSignWithNumber(name);
}

/// The signs of scientific journals are named after their places in a font of TeX: "C0" is a minus. Letters have no
/// places as low as these.
std::string ReadNumberedSign(const std::string& name) {
    // The index is the place, from C0 to C31, so an insertion would shift all signs behind it. C15
    // is U+2022.
    constexpr std::u16string_view signs =
        u"\u2212\u00B7\u00D7\u2217\u00F7\u22C4\u00B1\u2213\u2295\u2296\u2297\u2298\u2299\u25EF\u25E6\u2022"
        u"\u224D\u2261\u2286\u2287\u2264\u2265\u227C\u227D\u223C\u2248\u2282\u2283\u226A\u226B\u227A\u227B";
    // One or two digits, so std::stoi can't fail. "C01" is read like "C1".
    const bool isNumbered = (name.size() == 2 || name.size() == 3) && name[0] == 'C' &&
                            name.find_first_not_of("0123456789", 1) == std::string::npos;
    // The size stands for "no place": it fails the check below, as C32 and higher numbers do.
    const std::size_t place = isNumbered ? static_cast<std::size_t>(std::stoi(name.substr(1))) : signs.size();
    return place < signs.size() ? ToUtf16(signs.substr(place, 1)) : std::string();
}

}  // namespace PdfService
