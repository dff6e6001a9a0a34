#pragma once

#include "Recognition/Layout/PlaceReader.h"

namespace Recognition {

struct CFigures {
    /// Whole with all that is written in them, as windows of programs, plans in a frame, and small icons.
    VObj::CArray<VObj::CRect> boxes;
    /// Those without a frame, whose labels may stand beside them.
    VObj::CArray<VObj::CRect> drawings;
    /// The first lines of what is written below drawings, which is a text and no label of theirs.
    VObj::CArray<VObj::CRect> captions;
};

/// What is drawn on a scan, and called a figure by a line above or below it, windows of programs, and the icons of
/// paragraphs, which stand left of their first lines. Boxes and places with nothing but a text, as that of a program,
/// are none.
CFigures FindFigures(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes, const CPlaceReader& reader);

}  // namespace Recognition
