#include "Recognition/Texts/RaisedFigures.h"

#include "Recognition/Texts/Figures.h"
#include "Recognition/Texts/LetterPictures.h"
#include "Recognition/Texts/SmallShapes.h"
#include "Text/LineLooks.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

namespace {

using TextLayout::CRecognizedText;

/// Where the letters of a line stand, and how high its figures and capitals are.
struct CLineMeasure {
    int32_t base = 0;
    int32_t height = 0;
};

VObj::COptional<CLineMeasure> Measure(const CRecognizedText& text, const TextLayout::CRecognizedLine& line) {
    constexpr VObj::CUnicodeStringView tall = u"bdhkl";
    VObj::CArray<int32_t> bottoms;
    VObj::CArray<int32_t> heights;
    for (auto i = static_cast<std::size_t>(line.begin); i < static_cast<std::size_t>(line.end); ++i) {
        const char16_t letter = text.text[i];
        const bool isCapital = IsCapital(letter) && letter != u'Q' && letter != u'J';
        if (!text.chars[i].rect.IsEmpty() && (isCapital || IsFigure(letter) || tall.find(letter) != tall.npos)) {
            bottoms.push_back(text.chars[i].rect.bottom);
            heights.push_back(Height(text.chars[i].rect));
        }
    }
    return bottoms.empty()
               ? VObj::COptional<CLineMeasure>()
               : CLineMeasure{TextLayout::MedianOf(std::move(bottoms)), TextLayout::MedianOf(std::move(heights))};
}

/// Apostrophes are smaller, and quotation marks are wider than a figure.
bool MayBeRaisedFigure(const VObj::CRect& rect, const CLineMeasure& line) {
    const int32_t height = Height(rect) * 20;
    return height >= line.height * 9 && height <= line.height * 15 && Width(rect) < Height(rect) &&
           (line.base - rect.bottom) * 4 > line.height;
}

/// How much of two pictures differs when both have the same size, in percent.
int32_t Compare(const CLetterPicture& a, const CLetterPicture& b) {
    constexpr int32_t steps = 16;
    const auto isBlack = [](const CLetterPicture& picture, int32_t x, int32_t y) {
        const int32_t column = (2 * x + 1) * picture.width / (2 * steps) + 1;
        return (picture.GetRow((2 * y + 1) * picture.GetHeight() / (2 * steps)) << column & FirstPixels(1)) != 0;
    };
    int32_t differences = 0;
    for (int32_t y = 0; y < steps; ++y) {
        for (int32_t x = 0; x < steps; ++x) {
            differences += isBlack(a, x, y) != isBlack(b, x, y) ? 1 : 0;
        }
    }
    return differences * 100 / (steps * steps);
}

/// Those that are read for sure, a few of each.
VObj::CArray<CLetterPicture> TakeFigures(const VObj::CArray<CRecognizedText*>& texts, PIX* ink) {
    constexpr uint8_t sure = 95;
    constexpr std::ptrdiff_t enough = 6;
    VObj::CArray<CLetterPicture> figures;
    for (const CRecognizedText* const text : texts) {
        for (std::size_t i = 0; i < text->text.size(); ++i) {
            const char16_t letter = text->text[i];
            if (!IsFigure(letter) || text->chars[i].confidence < sure ||
                std::ranges::count(figures, letter, &CLetterPicture::letter) >= enough) {
                continue;
            }
            if (VObj::COptional<CLetterPicture> picture = TakePicture(ink, text->chars[i].rect)) {
                picture->letter = letter;
                figures.push_back(std::move(*picture));
            }
        }
    }
    return figures;
}

/// 0 if none looks like that.
char16_t FindFigure(const CLetterPicture& raised, const VObj::CArray<CLetterPicture>& figures) {
    int32_t least = 20;
    char16_t found = 0;
    for (const CLetterPicture& figure : figures) {
        const int32_t difference = Compare(raised, figure);
        if (difference < least) {
            least = difference;
            found = figure.letter;
        }
    }
    return found;
}

/// The one that the recogniser finds possible where it saw a question mark, which stands on the line; 0 if none.
char16_t ReadQuestionMark(const CRecognizedText& text, std::size_t letter) {
    constexpr uint8_t leastQuality = 20;
    return text.text[letter] == u'?' ? FindOtherReading(text, letter, u"0123456789", leastQuality) : u'\0';
}

/// Behind a unit as "m" or "km" it belongs to that.
bool IsOfUnit(const CRecognizedText& text, std::size_t letter) {
    std::size_t begin = letter;
    while (begin > 0 && TextLayout::IsSmallLetter(text.text[begin - 1])) {
        --begin;
    }
    return letter - begin >= 1 && letter - begin <= 2 && text.text[letter - 1] == u'm';
}

}  // namespace

void RestoreRaisedFigures(const VObj::CArray<CRecognizedText*>& texts, PIX* ink) {
    constexpr VObj::CUnicodeStringView taken = u"'\"*?!\u00B0\u00AE\u00B2\u00B3\u2018\u2019\u201C\u201D\u2122";
    VObj::COptional<VObj::CArray<CLetterPicture>> figures;
    for (CRecognizedText* const text : texts) {
        for (const TextLayout::CRecognizedLine& line : text->lines) {
            VObj::COptional<CLineMeasure> measure;
            for (auto i = static_cast<std::size_t>(line.begin); i < static_cast<std::size_t>(line.end); ++i) {
                char16_t& letter = text->text[i];
                if (taken.find(letter) == taken.npos || !(measure || (measure = Measure(*text, line))) ||
                    !MayBeRaisedFigure(text->chars[i].rect, *measure)) {
                    continue;
                }
                const VObj::COptional<CLetterPicture> picture = TakePicture(ink, text->chars[i].rect);
                if (!figures) {
                    figures = TakeFigures(texts, ink);
                }
                const char16_t alike = picture ? FindFigure(*picture, *figures) : u'\0';
                const char16_t figure = alike != 0 ? alike : ReadQuestionMark(*text, i);
                if (figure != 0) {
                    const bool isPower = (figure == u'2' || figure == u'3') && IsOfUnit(*text, i);
                    letter = !isPower ? figure : figure == u'2' ? u'\u00B2' : u'\u00B3';
                }
            }
        }
    }
}

}  // namespace Recognition
