#pragma once

#include "Imaging/Pix.h"

#include <Image/IRegion.h>

namespace Image {

/// How far the picture moved while it was taken, in pixels; nothing when it kept still, or moved in a curve.
VObj::COptional<VObj::CPoint> FindMotion(const PIX* pix);
/// Takes back a movement in one direction. Null when there was none in the region.
CPix RemoveMotionBlur(const PIX* pix, const IRegion& region);

}  // namespace Image
