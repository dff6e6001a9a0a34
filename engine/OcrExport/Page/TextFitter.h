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

    /// Finds out by how much most letters of each look must become narrower to be as wide as on the page.
    void LearnWidths(const CPage& page);

    /// What was found for a paragraph's look; 1 for letters that are no wider than on the page.
    double FindUsualScale(const CParagraph& paragraph) const;

    /// By how much a paragraph's letters must become narrower, so that its lines need no more room than on the page: as
    /// much as most others of their look, if that nearly fits, and 1 where these are no wider. Where its lines end at a
    /// line or at other texts, the room for them is given, in twentieths of a point.
    double FindScale(const CPage& page, const CParagraph& paragraph, VObj::COptional<int32_t> cell = std::nullopt);

    /// The same for a line whose words stand far apart, as in columns: those before a gap must not reach what is
    /// behind.
    double FindScaleBeforeGaps(const CPage& page, const CParagraph& paragraph);

    /// In twentieths of a point.
    int32_t FindWidth(VObj::CUnicodeStringView text, const TextLayout::CCharParams& looks);
    /// That of the widest line.
    int32_t FindWidth(const CParagraph& paragraph);
    /// That of the widest word, as narrow as its letters are written; 0 where widths are guessed. Words may break
    /// behind hyphens.
    int32_t FindWidestWord(const CParagraph& paragraph);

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
    using CFonts = std::map<std::pair<VObj::CUnicodeString, Fonts::CFontStyle>, VObj::CPtr<Fonts::IFont>>;
    CFonts fonts;
    /// Those that programs take for fonts that they lack.
    CFonts otherFonts;
    using CLook = std::tuple<VObj::CUnicodeString, int32_t, bool, bool>;
    /// Those that were learned.
    std::map<CLook, double> usualScales;

    /// The widest line of a paragraph, and the room that its lines have on the page.
    struct CFit {
        CWidth widest;
        double room = 0;
        std::size_t letterCount = 0;

        double GetScale() const { return widest.width > 0 ? room / widest.width : 0; }
    };

    static CLook LookOf(const CParagraph& paragraph);
    CFit Fit(const CPage& page, const CParagraph& paragraph, bool hasOwnRoom);
    /// May be null.
    Fonts::IFont* FindFont(const TextLayout::CCharParams& looks);
    /// The one that programs without it take, and the width that its letters get there.
    std::pair<const Fonts::IFont*, double> FindFontInstead(const TextLayout::CCharParams& looks);
    CWidth Measure(VObj::CUnicodeStringView text, const TextLayout::CCharParams& looks);
    CWidth MeasureSmallCapitals(VObj::CUnicodeStringView text, TextLayout::CCharParams looks);
    CWidth Measure(const CLine& line, int32_t from = 0, int32_t to = INT32_MAX);
};

}  // namespace OcrExport
