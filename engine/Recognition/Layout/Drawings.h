#pragma once

#include "Recognition/Page/StraightPage.h"

namespace Recognition {

/// The drawings of a page, each whole with its labels: charts, maps, plans, diagrams, logos. The shapes are those of
/// the page; photos and grids may belong to a drawing. The ground is the page without letters, so many times smaller.
VObj::CArray<VObj::CRect> FindDrawings(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes,
                                       const VObj::CArray<VObj::CRect>& photos, const VObj::CArray<VObj::CRect>& grids,
                                       PIX* ground, int32_t scale);

}  // namespace Recognition
