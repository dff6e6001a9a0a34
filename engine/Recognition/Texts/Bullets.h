#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// The bullets of lists among the shapes of a page: discs, rings, squares, or four diamonds, alone before a line.
/// The engine takes them for one sign or another, or leaves them out.
VObj::CArray<VObj::CRect> FindBullets(PIX* ink, VObj::CArray<VObj::CRect> shapes, int32_t resolution);

}  // namespace Recognition
