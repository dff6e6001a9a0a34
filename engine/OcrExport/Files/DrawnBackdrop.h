#pragma once

#include "OcrExport/Files/PackedPicture.h"

namespace OcrExport {

/// What a page has drawn behind its texts (Page/Backdrops.h). Where letters stood, the colours around them go on.
CPackedPicture PackBackdrop(const CPage& page, const CBackdrop& backdrop, const Export::CPictureParams& params);

}  // namespace OcrExport
