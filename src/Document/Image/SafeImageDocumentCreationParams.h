#pragma once

#include "Options/Translators/ImagePreprocessOptionsTranslator.h"

#include <ImageDocument/IImageDocument.h>

namespace Kavari {

/// How a page's picture is to be made anew for a PDF file whose options forbid some of what was done to it. Null when
/// nothing of that was done. A corrected resolution is never in the way.
VObj::CPtr<ImageDocument::IDocumentCreationParams> CreateSafeImageDocumentCreationParams(
    const VObj::CPtr<IDocumentOptions>& options, const ImageDocument::IImageDocument& document,
    const CKnownImageContent& content, ETextLayerType textLayerType, TRotationType sourceRotation);

}  // namespace Kavari
