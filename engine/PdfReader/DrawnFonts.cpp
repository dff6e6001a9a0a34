#include "DrawnFonts.h"

#include <glib.h>

#include <algorithm>
#include <array>

namespace PdfReader {

namespace {

/// Letters from "a" to "z" and "A" to "Z", digits, all other letters, and those of Chinese, Japanese and Korean.
constexpr std::size_t KindCount = 55;
constexpr std::size_t Digit = 52;
constexpr std::size_t OtherLetter = 53;
constexpr std::size_t SquareLetter = 54;

struct CFace {
    /// Of the font that is usual for such letters.
    const char* name;
    /// How wide they are, in hundredths of their size.
    std::array<double, KindCount> widths;
};

/// Faces with serifs and without, each as usual, wide and bold. Some wide letters are as wide as bold ones, so that
/// only their ink tells whether they are.
constexpr CFace Faces[] = {
    {"Times New Roman",
     {44, 50, 44, 50, 44, 33, 50, 50, 28, 28, 50, 28, 78, 50, 50, 50, 50, 33, 39, 28, 50, 50, 72, 50, 50, 44, 72, 67,
      67, 72, 61, 56, 72, 72, 33, 39, 72, 61, 89, 72, 72, 56, 72, 67, 56, 61, 72, 72, 94, 72, 72, 61, 50, 50, 100}},
    {"Times New Roman",
     {56, 61, 49, 61, 54, 37, 54, 64, 32, 30, 58, 31, 94, 64, 58, 61, 61, 47, 45, 35, 64,  58, 86, 58, 56, 51, 70, 65,
      61, 73, 62, 59, 71, 79, 37, 36, 70, 62, 94, 76, 74, 60, 74, 66, 54, 61, 72, 68, 105, 66, 62, 59, 56, 58, 100}},
    {"Times New Roman",
     {50, 56, 44, 56, 44, 33, 50, 56, 28, 33, 56, 28, 83, 56, 50, 56, 56, 44, 39, 33, 56,  50, 72, 50, 50, 44, 72, 67,
      72, 72, 67, 61, 78, 78, 39, 50, 78, 67, 94, 72, 78, 61, 78, 72, 56, 67, 72, 72, 100, 72, 72, 67, 50, 53, 100}},
    {"Arial",
     {56, 56, 50, 56, 56, 28, 56, 56, 22, 22, 50, 22, 83, 56, 56, 56, 56, 33, 50, 28, 56, 50, 72, 50, 50, 50, 67, 67,
      72, 72, 67, 61, 78, 72, 28, 50, 67, 56, 83, 72, 78, 67, 78, 72, 67, 61, 72, 67, 94, 67, 67, 61, 56, 55, 100}},
    {"Arial",
     {61, 63, 55, 63, 62, 35, 63, 63, 28, 28, 58, 28, 97, 63, 61, 63, 63, 41, 52, 39, 63, 59, 82, 59, 59, 52, 68, 69,
      70, 77, 63, 58, 77, 75, 29, 29, 66, 56, 86, 75, 79, 60, 79, 69, 63, 61, 73, 68, 99, 69, 61, 69, 64, 60, 100}},
    {"Arial",
     {56, 61, 56, 61, 56, 33, 61, 61, 28, 28, 56, 28, 89, 61, 61, 61, 61, 39, 56, 33, 61, 56, 78, 56, 56, 50, 72, 72,
      72, 72, 67, 61, 78, 72, 28, 56, 72, 61, 83, 72, 78, 67, 78, 72, 67, 61, 72, 67, 94, 67, 67, 61, 56, 59, 100}}};

/// KindCount for what is no letter.
std::size_t FindKind(char16_t code) {
    if (code >= u'a' && code <= u'z') {
        return static_cast<std::size_t>(code - u'a');
    }
    if (code >= u'A' && code <= u'Z') {
        return static_cast<std::size_t>(code - u'A' + 26);
    }
    if (code >= u'0' && code <= u'9') {
        return Digit;
    }
    if ((code >= 0x3040 && code < 0xA4D0) || (code >= 0xAC00 && code < 0xD7B0) || (code >= 0xF900 && code < 0xFB00)) {
        return SquareLetter;
    }
    return g_unichar_isalpha(code) != 0 ? OtherLetter : KindCount;
}

struct CWidths {
    double sum = 0;
    double count = 0;
};
using CLetterWidths = std::array<CWidths, KindCount>;

/// How large a face is whose letters are as wide as these, and how far they still are from them.
struct CFit {
    double size = 0;
    double distance = 0;
};

CFit Fit(const CLetterWidths& letters, const CFace& face) {
    double products = 0;
    double squares = 0;
    for (std::size_t kind = 0; kind < KindCount; ++kind) {
        products += face.widths[kind] * letters[kind].sum;
        squares += face.widths[kind] * face.widths[kind] * letters[kind].count;
    }
    const double perHundredth = squares > 0 ? products / squares : 0;
    double distance = 0;
    for (std::size_t kind = 0; kind < KindCount; ++kind) {
        const CWidths& letter = letters[kind];
        const double wrong = letter.count > 0 ? letter.sum / letter.count - perHundredth * face.widths[kind] : 0;
        distance += letter.count * wrong * wrong;
    }
    return {100 * perHundredth, distance};
}

bool IsDrawn(const poppler::text_box& word) {
    return word.has_font_info() && word.get_font_name().empty() && word.get_font_size() > 0;
}

}  // namespace

CDrawnFonts::CDrawnFonts(const std::vector<poppler::text_box>& words) {
    std::map<double, CLetterWidths> letters;
    for (const poppler::text_box& word : words) {
        if (!IsDrawn(word)) {
            continue;
        }
        const bool isUpright = word.rotation() % 2 != 0;
        const poppler::ustring units = word.text();
        CLetterWidths& own = letters[word.get_font_size()];
        for (std::size_t i = 0; i < units.size(); ++i) {
            const std::size_t kind = FindKind(units[i]);
            if (kind < KindCount) {
                const poppler::rectf place = word.char_bbox(i);
                own[kind].sum += isUpright ? place.height() : place.width();
                ++own[kind].count;
            }
        }
    }
    for (const auto& [size, own] : letters) {
        const CFace& face =
            *std::ranges::min_element(Faces, {}, [&](const CFace& each) { return Fit(own, each).distance; });
        const double found = Fit(own, face).size;
        const bool isLatin =
            std::any_of(own.begin(), own.begin() + Digit, [](const CWidths& each) { return each.count > 0; });
        fonts[size] = {found > 0 ? found / size : 1, isLatin ? face.name : ""};
    }
}

const CDrawnFonts::CFont* CDrawnFonts::Find(const poppler::text_box& word) const {
    return IsDrawn(word) ? &fonts.at(word.get_font_size()) : nullptr;
}

}  // namespace PdfReader
