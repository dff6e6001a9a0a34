#include "Recognition/Texts/RaisedFigures.h"

#include "Recognition/Texts/Figures.h"
#include "Recognition/Texts/LetterForms.h"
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

/// A line may have only a unit, as "m\u00B2", whose letters are two thirds as high.
VObj::COptional<CLineMeasure> Measure(const CRecognizedText& text, const TextLayout::CRecognizedLine& line) {
    constexpr VObj::CUnicodeStringView tall = u"bdhkl";
    constexpr VObj::CUnicodeStringView low = u"acemnorsuvwxz";
    VObj::CArray<int32_t> bottoms;
    VObj::CArray<int32_t> heights;
    VObj::CArray<int32_t> lowBottoms;
    VObj::CArray<int32_t> lowHeights;
    for (auto i = static_cast<std::size_t>(line.begin); i < static_cast<std::size_t>(line.end); ++i) {
        const char16_t letter = text.text[i];
        const bool isCapital = IsCapital(letter) && letter != u'Q' && letter != u'J';
        if (!text.chars[i].rect.IsEmpty() &&
            (isCapital || TextLayout::IsDigit(letter) || tall.find(letter) != tall.npos)) {
            bottoms.push_back(text.chars[i].rect.bottom);
            heights.push_back(Height(text.chars[i].rect));
        } else if (low.find(letter) != low.npos && !text.chars[i].rect.IsEmpty()) {
            lowBottoms.push_back(text.chars[i].rect.bottom);
            lowHeights.push_back(Height(text.chars[i].rect) * 3 / 2);
        }
    }
    if (bottoms.empty()) {
        bottoms = std::move(lowBottoms);
        heights = std::move(lowHeights);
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

/// The "\u2082" of "CO\u2082" is taken for a comma, which is much smaller and begins lower.
bool MayBeLoweredFigure(const VObj::CRect& rect, const CLineMeasure& line) {
    return Height(rect) * 2 > line.height && Height(rect) * 4 < line.height * 3 && Width(rect) * 5 > Height(rect) * 2 &&
           rect.bottom > line.base && (line.base - rect.top) * 4 > line.height;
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
            if (!TextLayout::IsDigit(letter) || text->chars[i].confidence < sure ||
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

/// The one of some figures that looks like that; 0 if none does.
char16_t FindFigure(const CLetterPicture& raised, const VObj::CArray<CLetterPicture>& figures,
                    VObj::CUnicodeStringView some) {
    int32_t least = 20;
    char16_t found = 0;
    for (const CLetterPicture& figure : figures) {
        const int32_t difference = some.find(figure.letter) != some.npos ? Compare(raised, figure) : least;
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

/// A unit or a variable has one letter or two, as "km" or "T"; the marks of notes stand behind longer words.
bool IsBehindSymbol(const CRecognizedText& text, std::size_t letter) {
    std::size_t begin = letter;
    while (begin > 0 && TextLayout::IsLetter(text.text[begin - 1])) {
        --begin;
    }
    return letter - begin >= 1 && letter - begin <= 2;
}

/// A square or a cube, which the recogniser may take for a question mark; 0 if it is none. The figure may be known.
char16_t ReadPower(const CRecognizedText& text, std::size_t letter, char16_t figure, PIX* ink) {
    constexpr uint8_t likely = 50;
    if (figure == u'2' || figure == u'3') {
        return figure == u'2' ? u'\u00B2' : u'\u00B3';
    }
    const VObj::CRect& rect = text.chars[letter].rect;
    const bool mayBe = text.text[letter] == u'?' || FindOtherReading(text, letter, u"?", likely) != 0;
    const CPix pixels = mayBe ? Cut(ink, rect) : nullptr;
    return pixels != nullptr ? CorrectByForm(u'?', pixels.get(), static_cast<float>(Height(rect)), EAlone::Nothing)
                             : u'\0';
}

/// What a sign is that stands above its line, or below it; 0 if it is no figure.
char16_t ReadSmallFigure(const CRecognizedText& text, std::size_t letter, const VObj::CArray<CLetterPicture>& figures,
                         PIX* ink) {
    constexpr VObj::CUnicodeStringView all = u"0123456789";
    constexpr VObj::CUnicodeStringView powers = u"23";
    const VObj::COptional<CLetterPicture> picture = TakePicture(ink, text.chars[letter].rect);
    const auto find = [&](VObj::CUnicodeStringView some) {
        return picture ? FindFigure(*picture, figures, some) : u'\0';
    };
    if (text.text[letter] == u',') {
        const char16_t figure = IsBehindSymbol(text, letter) ? find(all) : u'\0';
        return figure != 0 ? static_cast<char16_t>(u'\u2080' + (figure - u'0')) : u'\0';
    }
    if (IsBehindSymbol(text, letter)) {
        const char16_t alike = find(powers);
        return ReadPower(text, letter, alike != 0 ? alike : ReadQuestionMark(text, letter), ink);
    }
    const char16_t figure = find(all);
    return figure != 0 ? figure : ReadQuestionMark(text, letter);
}

}  // namespace

void RestoreRaisedFigures(const VObj::CArray<CRecognizedText*>& texts, PIX* ink) {
    constexpr VObj::CUnicodeStringView taken = u"'\"*?!,\u00B0\u00AE\u00B2\u00B3\u2018\u2019\u201C\u201D\u2122";
    VObj::COptional<VObj::CArray<CLetterPicture>> figures;
    for (CRecognizedText* const text : texts) {
        for (const TextLayout::CRecognizedLine& line : text->lines) {
            VObj::COptional<CLineMeasure> measure;
            for (auto i = static_cast<std::size_t>(line.begin); i < static_cast<std::size_t>(line.end); ++i) {
                char16_t& letter = text->text[i];
                const bool mayBePower = TextLayout::IsDigit(letter) && IsBehindSymbol(*text, i);
                if ((!mayBePower && taken.find(letter) == taken.npos) ||
                    !(measure || (measure = Measure(*text, line)))) {
                    continue;
                }
                const VObj::CRect& rect = text->chars[i].rect;
                if (letter == u',' ? !MayBeLoweredFigure(rect, *measure) : !MayBeRaisedFigure(rect, *measure)) {
                    continue;
                }
                if (!figures) {
                    figures = TakeFigures(texts, ink);
                }
                if (const char16_t figure = ReadSmallFigure(*text, i, *figures, ink)) {
                    letter = figure;
                }
            }
        }
    }
}

}  // namespace Recognition
