#pragma once

#include "Document/Records/BatchPageAttributes.h"

#include <Image/IImageFile.h>

namespace Kavari {

class IDocumentOptions;

/// The file of a page's source image, opened as the document's options want it. The password opens a protected file
/// and may be empty.
VObj::CPtr<Image::IImageFile> OpenSourceImageFile(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password,
                                                  const IDocumentOptions& options);

/// What pages keep of the image that they were made from. The file may be null.
CBatchPageSourceImageInfo MakeSourceImageInfo(const Image::IImage& image, const Image::IImageFile* file,
                                              TPageCreationKind creationKind);

/// What the format of a file with such an image is called in pages.
TSourceFileFormat DetectSourceImageFileFormat(Image::EFileFormat format, const Image::IImage& image);

}  // namespace Kavari
