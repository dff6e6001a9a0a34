#pragma once

#include "Imaging/Pix.h"

#include <Image/ColorParams.h>
#include <Image/TransformationParams.h>

/// Changes of light and dark that leave every pixel at its place. Null when nothing would change.
namespace Image {

CPix AdjustLevels(const PIX* pix, const CLevelsAdjustmentParams& params);
/// From -100 to 100 each. What is not given is found out, so that the image has dark ink and light paper.
CPix CorrectBrightnessContrast(const PIX* pix, const CBrightnessContrastCorrectionParams& params);
CPix Dither(const PIX* pix, EDithering method);
/// At one level for the whole image, which suits it.
CPix BinarizeFast(const PIX* pix);

}  // namespace Image
