#pragma once

#include "OcrExport/Page/PageModel.h"

#include <Fonts/IFontServices.h>

#include <map>

namespace OcrExport {

/// How a paragraph stands on its page, for the formats that set its lines anew.
struct CMeasures {
    /// That of its lines, in the page's pixels.
    VObj::CRect rect;
    /// In twentieths of a point, as is what follows.
    int32_t lineDistance = 0;
    /// Where its lines begin above the first letters.
    int32_t top = 0;
};

CMeasures Measure(const CPage& page, const CParagraph& paragraph);

/// Gives a paragraph's place more room where its lines end, in twentieths of a point: a font that is a little wider
/// than the page's must not break them.
void Widen(VObj::CRect& place, const CParagraph& paragraph);

/// Knows how wide texts are in the fonts that they are written in, which are seldom those of the page.
class CTextFitter {
public:
    /// Without a factory widths are guessed.
    explicit CTextFitter(VObj::CPtr<Fonts::IFontFactory> fontFactory) : factory(std::move(fontFactory)) {}

    /// By how much a paragraph's letters must become narrower, so that its lines need no more room than on the page; 1
    /// for those that fit.
    double FindScale(const CPage& page, const CParagraph& paragraph);

private:
    struct CWidth {
        double width = 0;
        bool isGuessed = false;
    };

    const VObj::CPtr<Fonts::IFontFactory> factory;
    std::map<std::pair<VObj::CUnicodeString, Fonts::CFontStyle>, VObj::CPtr<Fonts::IFont>> fonts;

    CWidth Measure(const CLine& line);
};

}  // namespace OcrExport
