#include "Recognition/Layout/Marks/PunchHoles.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Recognition {

static bool IsDisc(PIX* shape) {
    const int32_t width = pixGetWidth(shape);
    const int32_t height = pixGetHeight(shape);
    return std::abs(width - height) * 8 < width &&
           std::abs(GetBlackShare(shape) - std::numbers::pi_v<float> / 4) < 0.05f;
}

/// They are about a quarter of an inch wide.
bool IsPunchHole(const VObj::CRect& picture, const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes) {
    const int32_t margin = page.resolution * 3 / 4;
    const VObj::CRect inner = Widened(BoundsOf(page.pix.binary.get()), -margin, -margin);
    return std::ranges::any_of(shapes, [&](const VObj::CRect& shape) {
        return Width(shape) * 6 > page.resolution && Width(shape) * 11 < page.resolution * 4 &&
               Common(shape, inner).IsEmpty() && CoversMost(picture, shape) && CoversMost(shape, picture) &&
               IsDisc(CutShape(page.pix.binary.get(), shape).get());
    });
}

}  // namespace Recognition
