#pragma once

#include "Imaging/Pix.h"

#include <Image/IImageModification.h>

/// Colours put on parts of an image.
namespace Image {

/// What of the region lies on the image. With a mask only its black pixels are painted; it is as large as the image.
void Paint(PIX* pix, const CRegionFill& fill, const PIX* mask = nullptr);
/// A black-and-white image of that size, black within the region.
CPix MakeMask(const IRegion& region, VObj::CSize size);
/// Dark masked pixels become light, and light ones dark.
void InvertMasked(PIX* pix, const PIX* mask);
/// The most frequent colour along the border of a rectangle, inside the image; white where there is none.
Kavari::CBlockColor GetBorderColor(const PIX* pix, const VObj::CRect& area);
/// The colour of the paper.
Kavari::CBlockColor GetGroundColor(const PIX* pix);

}  // namespace Image
