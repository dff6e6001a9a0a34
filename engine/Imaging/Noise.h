#pragma once

#include "Imaging/Pix.h"

#include <Image/TransformationParams.h>

/// Noise and texture taken out of images. All give null when nothing would change.
namespace Image {

/// Each pixel becomes the mean of a square around it.
CPix Average(const PIX* pix, const CAveragingParams& params);
/// The first kind of noise is specks of one or two pixels, the second is grain, as films and cameras have it.
CPix RemoveNoise(const PIX* pix, const CDenoiseParams& params);
/// Each pixel becomes the mean of those around it that are like it: within so many times the noise. Edges stay sharp.
CPix ApplySigmaFilter(const PIX* pix, const CSigmaFilterParams& params);
/// Takes out woven and printed patterns that are finer than letters.
CPix SmoothTexture(const PIX* pix);

/// How much levels differ where the image shows nothing, as a standard deviation.
float MeasureNoise(const PIX* pix);

}  // namespace Image
