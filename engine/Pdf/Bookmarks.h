#pragma once

#include "Brisca/AuxData.h"
#include "Pdf/PdfFile.h"

namespace PdfService {

/// The file's table of contents.
Brisca::CBookmarks ReadBookmarks(CPdfFile& pdf);

}  // namespace PdfService
