#pragma once

#include <VObj/Base/Values.h>

namespace Recognition {

/// A part of a page along which one is to cut is a row of equal dashes or dots without a text before or behind it.
VObj::CArray<VObj::CRect> FindDashedRules(const VObj::CArray<VObj::CRect>& shapes, int32_t resolution);

}  // namespace Recognition
