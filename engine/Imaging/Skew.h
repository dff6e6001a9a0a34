#pragma once

#include "Imaging/PixView.h"

#include <VObj/Base/Values.h>

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Image {

/// By how many degrees a turn clockwise makes the lines of a page level, or 0 for one that nobody would see. Nothing
/// when they have no common direction, as those of a bent page.
inline VObj::COptional<double> MeasureSkew(const PIX* blackAndWhite) {
    constexpr l_int32 leastSize = 100;
    constexpr l_float32 leastConfidence = 3;  // curved lines reach 1
    constexpr l_float32 largest = 20;         // the library's usual 7 lose pages that were laid on by hand
    constexpr l_float32 least = 0.08F;
    // What the search finds on pages that are level. On a small picture it is more than the least angle, and turning
    // that picture would blur its points away.
    constexpr double levelShift = 1.2;
    const CPixView view(blackAndWhite);
    l_float32 angle = 0;
    l_float32 confidence = 0;
    const bool isKnown = std::min(pixGetWidth(view), pixGetHeight(view)) > leastSize &&
                         pixFindSkewSweepAndSearch(view, &angle, &confidence, 4, 2, largest, 1, 0.01F) == 0 &&
                         confidence >= leastConfidence;
    if (!isKnown) {
        return std::nullopt;
    }
    const double shift = std::abs(angle) * std::numbers::pi / 180 * pixGetWidth(view);
    return std::abs(angle) >= least && shift > levelShift ? angle : 0;
}

}  // namespace Image
