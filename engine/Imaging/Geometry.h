#pragma once

#include "Image/Matrix.h"
#include "Imaging/Pix.h"

#include <Image/IAlgorithm.h>
#include <ImageDocument/Enums.h>
#include <Kavari/BlockColor.h>

/// Changes of an image's place and size, each with the matrix that tells where its points went.
namespace Image {

struct CMoved {
    CPix pix;
    CMatrix fromSource = Identity;
};

CMoved Turn(const PIX* pix, ImageDocument::EPageTurn turn);
/// How an image lies whose camera or file says so: 1 to 8, 1 is upright.
ImageDocument::EPageTurn GetTurnOfExif(int32_t orientation);
/// Clockwise; large enough for all that was there.
CMoved Rotate(const PIX* pix, double degrees, Kavari::CBlockColor fill);
/// What of the rectangle lies outside the image is filled.
CMoved Cut(const PIX* pix, const VObj::CRect& rect, Kavari::CBlockColor fill);
CMoved Stretch(const PIX* pix, VObj::CSize size);
/// For looking at: black and white becomes grey.
CPix Shrink(const PIX* pix, VObj::CSize size);
/// The corners of the quadrangle, from the top left clockwise, become those of the image. One without an area is an
/// internal error.
CMoved Project(const PIX* pix, const CQuad& quad);

/// What of the rectangle lies on an image of that size.
VObj::CRect Clip(const VObj::CRect& rect, VObj::CSize size);

/// As a pixel of that type.
uint32_t ToPixel(Kavari::CBlockColor color, EColorType type);

VObj::CPtr<ICoordinatesConverter> MakeConverter(VObj::CSize sourceSize, const CMatrix& fromSource);

}  // namespace Image
