#pragma once

#include <VObj/Base/Values.h>

namespace Recognition {

struct CDashedRules {
    VObj::CArray<VObj::CRect> lines;
    /// The scissors on them and the round corners at their ends, which are no letters.
    VObj::CArray<VObj::CRect> signs;
};

/// The part of a page along which one is to cut, or a part of a receipt, ends at a row of dashes or dots without a text
/// before or behind it.
CDashedRules FindDashedRules(const VObj::CArray<VObj::CRect>& shapes, int32_t resolution);

/// The same from top to bottom.
CDashedRules FindUprightDashedRules(const VObj::CArray<VObj::CRect>& shapes, int32_t resolution);

/// The places between two such rules with dashes at both sides, which are at most a fortieth of an inch away from those
/// of the place.
VObj::CArray<VObj::CRect> FindDashedBoxes(const VObj::CArray<VObj::CRect>& shapes,
                                          const VObj::CArray<VObj::CRect>& rules, int32_t resolution);

}  // namespace Recognition
