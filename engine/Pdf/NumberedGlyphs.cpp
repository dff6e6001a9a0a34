#include "Pdf/NumberedGlyphs.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

namespace PdfService {

namespace {

/// What a row of places has; a blank is a place that nobody needs.
struct CCodeRow {
    int64_t first;
    VObj::CUnicodeStringView letters;
};

constexpr CCodeRow EuropeanPlaces[] = {
    {0x0D, u"\u201A\u2039\u203A\u201C\u201D\u201E\u00AB\u00BB\u2013\u2014  \u0131 \uFB00\uFB01\uFB02\uFB03\uFB04"},
    {0x27, u"\u2019"},
    {0x60, u"\u2018"},
    {0x7F, u"-"},
    {0x80,
     u"\u0102\u0104\u0106\u010C\u010E\u011A\u0118\u011E\u0139\u013D\u0141\u0143\u0147\u014A\u0150\u0154"
     u"\u0158\u015A\u0160\u015E\u0164\u0162\u0170\u016E\u0178\u0179\u017D\u017B\u0132\u0130\u0111\u00A7"
     u"\u0103\u0105\u0107\u010D\u010F\u011B\u0119\u011F\u013A\u013E\u0142\u0144\u0148\u014B\u0151\u0155"
     u"\u0159\u015B\u0161\u015F\u0165\u0163\u0171\u016F\u00FF\u017A\u017E\u017C\u0133\u00A1\u00BF\u00A3"},
    {0xD7, u"\u0152"},
    {0xDF, u"\u1E9E"},
    {0xF7, u"\u0153"},
    {0xFF, u"\u00DF"}};

/// Accents stand before the letters that they belong to.
constexpr CCodeRow FirstPlaces[] = {
    {0x00,
     u"\u0393\u0394\u0398\u039B\u039E\u03A0\u03A3\u03A5\u03A6\u03A8\u03A9\uFB00\uFB01\uFB02\uFB03\uFB04"
     u"\u0131 \u0060\u00B4\u02C7\u02D8\u00AF\u02DA\u00B8\u00DF\u00E6\u0153\u00F8\u00C6\u0152\u00D8"},
    {0x22, u"\u201D"},
    {0x27, u"\u2019"},
    {0x3C, u"\u00A1"},
    {0x3E, u"\u00BF"},
    {0x5C, u"\u201C"},
    {0x5E, u"\u02C6\u02D9\u2018"},
    {0x7B, u"\u2013\u2014\u02DD\u02DC\u00A8"}};

constexpr std::string_view TellingLetters = "aceimnorst";

/// How wide the telling letters of a face are, in thousandths of its size; 0 if unknown.
struct CNumberedFace {
    std::array<double, TellingLetters.size()> widths;
    bool isBold = false;
    bool isItalic = false;
    bool hasSmallCapitals = false;
};

constexpr CNumberedFace Faces[] = {{{500, 444, 444, 278, 833, 556, 500, 392, 394, 389}},
                                   {{481, 444, 444, 239, 794, 517, 500, 342, 383, 361}},  // without serifs
                                   {{525, 525, 525, 525, 525, 525, 525, 525, 525, 525}},
                                   {{559, 511, 527, 319, 958, 639, 575, 474, 454, 447}, true},
                                   {{511, 460, 460, 307, 818, 562, 511, 422, 409, 332}, false, true},
                                   {{591, 532, 532, 356, 944, 650, 591, 502, 487, 385}, true, true},
                                   {{620, 0, 564, 303, 0, 620, 643, 609, 463, 598}, false, false, true},
                                   {{702, 669, 604, 360, 885, 733, 689, 698, 516, 638}, true, false, true}};

/// How far the letters of a font are from a face, at the size at which they come closest; 1 for too few.
double MeasureDistance(QPDFObjectHandle widths, int64_t firstCode, const CNumberedFace& face) {
    double products = 0;
    double squares = 0;
    double own = 0;
    int32_t count = 0;
    for (std::size_t i = 0; i < TellingLetters.size(); ++i) {
        const int64_t place = TellingLetters[i] - firstCode;
        const bool isKnown = place >= 0 && place < widths.getArrayNItems() && face.widths[i] > 0;
        QPDFObjectHandle width = isKnown ? widths.getArrayItem(static_cast<int>(place)) : QPDFObjectHandle::newNull();
        if (width.isNumber() && width.getNumericValue() > 0) {
            ++count;
            products += width.getNumericValue() * face.widths[i];
            squares += face.widths[i] * face.widths[i];
            own += width.getNumericValue() * width.getNumericValue();
        }
    }
    constexpr int32_t fewest = 5;
    return count >= fewest ? 1 - products * products / (squares * own) : 1;
}

constexpr int MostEntries = 512;  // the names of glyphs, with the numbers of their codes

std::vector<int64_t> FindCodes(QPDFObjectHandle font) {
    QPDFObjectHandle encoding = font.isDictionary() ? font.getKey("/Encoding") : QPDFObjectHandle::newNull();
    QPDFObjectHandle names = encoding.isDictionary() ? encoding.getKey("/Differences") : QPDFObjectHandle::newNull();
    std::vector<int64_t> codes;
    int64_t code = 0;
    for (int i = 0; names.isArray() && i < std::min(names.getArrayNItems(), MostEntries); ++i) {
        QPDFObjectHandle each = names.getArrayItem(i);
        if (each.isInteger()) {
            const int64_t first = each.getIntValue();
            code = first >= 0 && first <= LastSimpleCode ? first : LastSimpleCode + 1;
        } else if (each.isName() && each.getName() != "/.notdef") {
            if (code > LastSimpleCode || each.getName() != "/a" + std::to_string(code)) {
                return {};
            }
            codes.push_back(code++);
        } else {
            ++code;
        }
    }
    return codes;
}

bool HasAnyOf(const std::vector<int64_t>& codes, int64_t first, int64_t last) {
    return std::ranges::any_of(codes, [=](int64_t code) { return code >= first && code <= last; });
}

/// Letters of a typewriter have the signs of programs where the first encoding has others.
bool IsTyped(QPDFObjectHandle font) {
    QPDFObjectHandle widths = font.getKey("/Widths");
    double narrowest = INFINITY;
    double widest = 0;
    for (int i = 0; widths.isArray() && i < std::min(widths.getArrayNItems(), MostEntries); ++i) {
        const double width = widths.getArrayItem(i).isNumber() ? widths.getArrayItem(i).getNumericValue() : 0;
        narrowest = width > 0 ? std::min(narrowest, width) : narrowest;
        widest = std::max(widest, width);
    }
    return widest < 1.01 * narrowest;
}

/// Fonts of formulas have signs at the same places, and letters, but no words.
bool HasWords(const std::vector<int64_t>& codes) {
    constexpr std::string_view vowels = "aeiou";
    const auto isVowel = [&](int64_t code) { return vowels.find(static_cast<char>(code)) != vowels.npos; };
    return HasAnyOf(codes, ',', '.') || HasAnyOf(codes, 0x80, LastSimpleCode) ||
           std::ranges::count_if(codes, isVowel) > 2;
}

}  // namespace

bool HasNumberedGlyphs(QPDFObjectHandle font) {
    const std::vector<int64_t> codes = font.isDictionary() && font.getKey("/Subtype").isNameAndEquals("/Type3")
                                           ? FindCodes(font)
                                           : std::vector<int64_t>();
    // Other programs number the letters of a text from 0 on, as they come.
    const bool isCounted = !codes.empty() && codes.front() == 0 && codes.back() + 1 == std::ssize(codes);
    return !codes.empty() && !isCounted;
}

CTextLook FindNumberedLook(QPDFObjectHandle font) {
    constexpr double almostNone = 2e-4;
    QPDFObjectHandle widths = font.getKey("/Widths");
    QPDFObjectHandle firstCode = font.getKey("/FirstChar");
    if (!widths.isArray() || !firstCode.isInteger() || !HasNumberedGlyphs(font)) {
        return {};
    }
    const auto measure = [&](const CNumberedFace& face) {
        return MeasureDistance(widths, firstCode.getIntValueAsInt(), face);
    };
    const CNumberedFace& nearest = *std::ranges::min_element(Faces, {}, measure);
    CTextLook look;
    if (measure(nearest) < almostNone) {
        look.isBold = nearest.isBold;
        look.isItalic = nearest.isItalic;
        look.hasSmallCapitals = nearest.hasSmallCapitals;
    }
    return look;
}

CNumberedGlyphs::CNumberedGlyphs(const std::vector<QPDFObjectHandle>& fonts) {
    bool hasNewPlaces = false;
    bool hasFirstPlaces = false;
    for (const QPDFObjectHandle& font : fonts) {
        const std::vector<int64_t> codes = HasNumberedGlyphs(font) ? FindCodes(font) : std::vector<int64_t>();
        isEuropean = isEuropean || HasAnyOf(codes, 0x80, LastSimpleCode);
        hasNewPlaces = hasNewPlaces || (HasWords(codes) && HasAnyOf(codes, 0x1B, 0x1E));  // of ligatures
        hasFirstPlaces = hasFirstPlaces || (HasWords(codes) && HasAnyOf(codes, 0x0B, 0x0F));
    }
    isEuropean = isEuropean || (hasNewPlaces && !hasFirstPlaces);
}

CCodeTable CNumberedGlyphs::Name(QPDFObjectHandle font) const {
    CCodeTable table;
    if (!HasNumberedGlyphs(font) || font.hasKey("/ToUnicode") || (!isEuropean && IsTyped(font))) {
        return table;
    }
    const std::vector<int64_t> codes = FindCodes(font);
    const bool isOfSigns = !HasWords(codes) && HasAnyOf(codes, 0, 0x1F);
    for (const CCodeRow& row : isEuropean ? std::span<const CCodeRow>(EuropeanPlaces) : FirstPlaces) {
        for (const int64_t code : codes) {
            const auto place = static_cast<std::size_t>(code - row.first);
            if (code >= row.first && place < row.letters.size() && row.letters[place] != u' ' && !isOfSigns) {
                table[code] = ToUtf16(row.letters.substr(place, 1));
            }
        }
    }
    return table;
}

}  // namespace PdfService
