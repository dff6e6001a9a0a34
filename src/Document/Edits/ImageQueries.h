#pragma once

#include <Image/IRegion.h>

#include <ImageDocument/IImageDocument.h>
#include <Kavari/Quadrangle.h>

/// What callers want to know of a page's picture, or take from it, without an edit.
namespace Kavari {

/// The corners of the sheet, from the top left one clockwise: those of the whole picture when none is seen.
CQuadrangle DetectPerspectiveQuad(const ImageDocument::IImageDocument& document);

/// The marks in the corners of forms.
VObj::CArray<VObj::CPtr<Image::IRegion>> FindBlackSquares(const ImageDocument::IImageDocument& document);

/// Saves what lies in the region as a picture of its own. The mode is that of a page's storage, 0 to 4.
void SaveRegionAsDocument(const VObj::CPtr<ImageDocument::IImageDocument>& document, const Image::IRegion& region,
                          VObj::CUnicodeStringView folder, int32_t storageMode);

}  // namespace Kavari
