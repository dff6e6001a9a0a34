#pragma once

#include "Imaging/Pix.h"

#include <Image/ICoordinatesConverter.h>

namespace Image {

/// How a camera saw a page that didn't lie straight before it: the quadrangle that has to become a rectangle for the
/// stems of all letters to stand upright and their lines to be level. It holds the sheet alone where one sees its
/// edges, and otherwise the whole picture. Nothing for pages that were seen from above, as a scanner sees them, and
/// where there are too few letters to tell.
VObj::COptional<CQuad> FindCameraView(const PIX* gray);

}  // namespace Image
