#pragma once

#include "Imaging/Pix.h"

#include <Image/ColorParams.h>
#include <Image/TransformationParams.h>

/// What is coloured on an image, taken off. The print below it stays: ink is transparent to light of its own colour.
namespace Image {

/// Null when there is nothing of that colour in the region.
CPix FilterColor(const PIX* pix, const CColorFiltrationParams& params);

struct CColorMarks {
    /// The marks alone, on white; null when there are none, like the other one.
    CPix marks;
    CPix rest;
};
CColorMarks TakeColorMarks(const PIX* pix, const CColorityLayersSplittingParams& params);

}  // namespace Image
