#pragma once

#include <Image/IImageFile.h>

namespace PdfService {

/// Opens what the page reader knows besides PDF: DjVu, HD Photo, JBIG2 and XPS. Null for all other files.
VObj::CPtr<Image::IImageFile> OpenOtherFile(VObj::CUnicodeStringView path);

}  // namespace PdfService
