#pragma once

#include <Export/IExporter.h>
#include <Image/IImage.h>

namespace Kavari {

/// The image with that painted over which must not be seen; the image itself when there is nothing. The callback may be
/// null; the index is the page's place in its file. A region that lies partly outside the image raises
/// ERR_EXPORT_HIDDEN_OUTSIDE_PAGE with the page's number: part of what is to be hidden would be seen.
VObj::CPtr<Image::IImage> PaintRegions(const VObj::CPtr<Image::IImage>& image,
                                       Export::IPaintedOverRegionsCallback* callback, int32_t index,
                                       int32_t pageNumber);

}  // namespace Kavari
