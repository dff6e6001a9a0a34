#pragma once

#include "Imaging/LetterLines.h"

#include <Image/ICoordinatesConverter.h>

namespace Image {

/// Lines that are parallel on paper, and meet somewhere on a picture of it. Places are counted from the middle of the
/// picture, in halves of its width.
struct CPencil {
    /// In the middle of the picture.
    double slope = 0;
    /// By how much the slope falls from one line to the next.
    double convergence = 0;
};

/// What of a picture is the page whose stems and lines of text run like these: without the ground that the sheet lies
/// on, where one sees the sheet's edge, and without a strip of the neighbouring page. Nothing when the picture was
/// taken so much from the side that little of it can be read. The text is that of dark letters; light ones are looked
/// for here.
VObj::COptional<CQuad> FindPageFrame(const CPencil& upright, const CPencil& level, const PIX* gray, CLetterLines text);

}  // namespace Image
