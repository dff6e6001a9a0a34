#pragma once

#include "Imaging/Pix.h"

#include <Image/ICoordinatesConverter.h>

/// What an image tells of how the page lies on it.
namespace Image {

/// The corners of a light sheet on darker ground, as a camera sees it.
VObj::COptional<CQuad> FindSheet(const PIX* gray);
/// The marks in the corners of forms: solid black squares of a few millimetres.
VObj::CArray<VObj::CRect> FindBlackSquares(const PIX* blackAndWhite, int32_t resolution);

/// How much of a colour image an image needs to be, beyond doubt: what is only nearly grey needs colours.
EColorType GetNeededType(const PIX* pix);
/// What type an image deserves: the paper's grain and the soft edges of letters are no tones.
EColorType GetGrade(const PIX* pix);

}  // namespace Image
