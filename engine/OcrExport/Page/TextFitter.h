#pragma once

#include "OcrExport/Page/PageModel.h"

#include <Fonts/IFontServices.h>

#include <map>

namespace OcrExport {

/// Knows how wide texts are in the fonts that they are written in, which are seldom those of the page.
class CTextFitter {
public:
    /// Without a factory widths are guessed.
    explicit CTextFitter(VObj::CPtr<Fonts::IFontFactory> fontFactory) : factory(std::move(fontFactory)) {}

    /// By how much a paragraph's letters must become narrower, so that its lines need no more room than on the page; 1
    /// for those that fit. Where its lines end at a line or at other texts, the room for them is given, in twentieths
    /// of a point.
    double FindScale(const CPage& page, const CParagraph& paragraph, VObj::COptional<int32_t> cell = std::nullopt);

    /// The same for a line whose words stand far apart, as in columns: those before a gap must not reach what is
    /// behind.
    double FindScaleBeforeGaps(const CPage& page, const CParagraph& paragraph);

    /// In twentieths of a point.
    int32_t FindWidth(VObj::CUnicodeStringView text, const TextLayout::CCharParams& looks);
    /// That of the widest line.
    int32_t FindWidth(const CParagraph& paragraph);

    /// The widths between which a text's lines break as on the page, in twentieths of a point: the first has room for
    /// each of them, and the last for the next one's first word, too. Where these contradict each other, the longest
    /// line counts. The first line begins behind its marker. Nothing where widths are guessed.
    VObj::COptional<std::pair<int32_t, int32_t>> FindRoom(const CParagraph& paragraph, int32_t firstLineIndent,
                                                          int32_t markerLength);

    /// How many lines a text has of such a width; 0 where widths are guessed.
    std::size_t CountLines(const CParagraph& paragraph, double width, int32_t firstLineIndent, int32_t markerLength);

    /// From line to line as the font has it, in twentieths of a point; 0 if the font can't be had.
    int32_t FindLineHeight(const TextLayout::CCharParams& looks);

private:
    struct CWidth {
        double width = 0;
        bool isGuessed = false;
    };

    const VObj::CPtr<Fonts::IFontFactory> factory;
    std::map<std::pair<VObj::CUnicodeString, Fonts::CFontStyle>, VObj::CPtr<Fonts::IFont>> fonts;

    /// May be null.
    Fonts::IFont* FindFont(const TextLayout::CCharParams& looks);
    CWidth Measure(VObj::CUnicodeStringView text, const TextLayout::CCharParams& looks);
    CWidth Measure(const CLine& line, int32_t from = 0, int32_t to = INT32_MAX);
};

}  // namespace OcrExport
