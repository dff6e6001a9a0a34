#pragma once

#include <Image/IImageFile.h>

namespace PdfService {

/// Opens an image file that the page reader shows although it is no PDF file (Image/ShownFormats.h). Null for all
/// others.
VObj::CPtr<Image::IImageFile> OpenShownFile(VObj::CUnicodeStringView path);

}  // namespace PdfService
