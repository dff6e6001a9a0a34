#pragma once

#include "Drawings/Places.h"
#include "Recognition/Page/StraightPage.h"

namespace Recognition {

/// By how much paper differs from place to place: old one has stains, and what is printed overleaf shows through. Next
/// to nothing on new one.
int32_t MeasureStains(PIX* ground);

/// Whether one of the areas is darker inside its edge than outside, and by more than stains are. Shadows and uneven
/// paper fade away, and hardly are. The lightest is what it may have of the lightness outside, from 0 to 1.
bool HasClearEdge(PIX* ground, PIX* areas, const VObj::CRect& area, float lightest, int32_t stains);

/// Whether somebody has gone over the field of a form with a marker: its frame lies within the place, which reaches a
/// little further at both sides.
bool IsMarkedField(const CStraightPage& page, const VObj::CRect& place);

/// Something darker than the paper as a whole.
struct CDrawnArea {
    VObj::CRect place;
    /// Bars and the grounds of texts are areas, what fades away is a picture, and all else is drawn.
    Drawings::CDrawnShape::EKind kind{};
    /// Whether somebody has gone over the field of a form with a marker.
    bool isMarkedField = false;
};

/// Also what is darker on others. The shapes are those of the page, the rows those of its letters. The ground is the
/// page without letters, so many times smaller.
VObj::CArray<CDrawnArea> FindDrawnAreas(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes,
                                        const VObj::CArray<VObj::CRect>& rows, PIX* ground, int32_t scale);

}  // namespace Recognition
