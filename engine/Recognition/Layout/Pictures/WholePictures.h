#pragma once

#include "Recognition/Layout/Words/Pieces.h"
#include "Recognition/Page/StraightPage.h"

/// What belongs to pictures of which only parts were seen, and what doesn't though it touches them.
namespace Recognition {

/// Words so close above or below small pictures that no text stands there, as a name at the foot of a figure.
VObj::CArray<VObj::CRect> FindCloseNames(const VObj::CArray<VObj::CRect>& pictures,
                                         const VObj::CArray<VObj::CRect>& shapes, int32_t resolution);

/// A small picture with all of what its edges cut or nearly touch, as the rays of a sun, but for texts, lines and
/// frames.
VObj::CRect WithCutShapes(PIX* binary, const VObj::CRect& picture, const VObj::CArray<VObj::CRect>& shapes,
                          int32_t resolution);

/// Gives small pictures the pale points around them, as a ring of stars, which are no shapes. The words are all of the
/// page.
void AddPalePoints(const CStraightPage& page, const CPieces& words, VObj::CArray<VObj::CRect>& pictures);

/// Takes the last letters of the lines before a picture that touch its frame, and seemed to be a part of it. The
/// picture begins with its frame then.
VObj::CArray<VObj::CRect> TakeLettersAtFrame(PIX* binary, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution,
                                             VObj::CRect& picture);

/// Puts pictures together that cross each other, as a tower and what is joined to both of its sides, with their labels.
/// Where more than these stands in the corners between them, it is the text that goes round them.
void JoinCrossing(VObj::CArray<VObj::CRect>& pictures, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution);

}  // namespace Recognition
