#pragma once

#include <Image/IImage.h>
#include <Kavari/IDocumentProcessor.h>

namespace Kavari {

/// The image that lies in the host's memory. Rows that reach beyond it, and sizes below 1, are an internal error.
VObj::CPtr<Image::IImage> CreateImageFromBits(const CBitmapBits& givenBits);

}  // namespace Kavari
