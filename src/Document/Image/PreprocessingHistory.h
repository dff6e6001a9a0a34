#pragma once

#include "Document/Records/ImageModifications.h"

#include <ImageDocument/IImageDocument.h>

/// What a page's history says of the preprocessing that has made its picture.
namespace Kavari {

/// Writes down what the engine reports of a picture that it has made of an image, which may show several. It says
/// nothing of a picture that was to be straightened, and is straight.
void RecordPreprocessing(CBatchPageImageModifications& history, const ImageDocument::IImageDocument& madeDocument,
                         const Image::IImageInfo& sourceInfo, std::size_t pictureCount, bool isStraight);

/// Whether preprocessing alone has made the picture from the page's source image: nobody edited it before or since.
bool IsAsPreprocessed(const CBatchPageImageModifications& history, const ImageDocument::IImageDocument& picture);

}  // namespace Kavari
