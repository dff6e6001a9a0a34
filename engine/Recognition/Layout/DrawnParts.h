#pragma once

#include "Recognition/Page/StraightPage.h"

namespace Recognition {

/// Something on a page that is larger than a letter: a line, a frame, a dark area, or a part of a drawing.
struct CDrawnPart {
    VObj::CRect place;
    /// As neither rules nor frames nor the grounds of texts are: slanted, round, dark without any text, or boxes that
    /// lines lead to.
    bool isDrawn = false;
    /// Darker than the paper as a whole.
    bool isArea = false;
    /// Its boxes hold texts and share their edges.
    bool isTable = false;
};

/// Where letters stand side by side.
VObj::CArray<VObj::CRect> FindLetterRows(const VObj::CArray<VObj::CRect>& shapes, int32_t resolution);

/// The shapes are those of the page, the rows those of its letters. The ground is the page without letters, so many
/// times smaller.
VObj::CArray<CDrawnPart> FindDrawnParts(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes,
                                        const VObj::CArray<VObj::CRect>& rows, PIX* ground, int32_t scale);

}  // namespace Recognition
