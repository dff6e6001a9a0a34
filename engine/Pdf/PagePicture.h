#pragma once

#include "Pdf/PageContent.h"

#include <VObj/Files/MemoryFile.h>

/// The picture that a page consists of, as an image file: nothing is drawn, so it has the very pixels that were
/// scanned.
namespace PdfService {

/// Nothing for what only the page reader understands: JBIG2, four colours, palettes, changed brightness.
std::optional<VObj::CBytes> TakePictureFile(QPDFObjectHandle image);
/// Whether its pixels are black and white.
bool IsBlackAndWhite(QPDFObjectHandle image);

// Small files for the page reader, which always shows a whole page with all that lies on it.

/// A page that is the picture, one point for each pixel. Shown at that size, not a pixel is changed.
std::shared_ptr<Buffer> PutPictureOnPage(QPDFObjectHandle image);
/// The page alone, with a box that has something to show.
std::shared_ptr<Buffer> TakePage(QPDF& document, QPDFPageObjectHelper page, EMarks marks);
/// The same with its fields only, and without text that is hidden or stands askew. It may be so many times larger.
std::shared_ptr<Buffer> TakePageToBeRead(QPDF& document, QPDFPageObjectHelper page, int32_t scale);

}  // namespace PdfService
