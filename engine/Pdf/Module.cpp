#include "Pdf/StreamFilters.h"

#include <VObj/Modules/ModuleMain.h>

/// PDF files: what they consist of, and their pages as images. All that needs the PDF library.
VOBJ_MODULE(.initialise = PdfService::RegisterStreamFilters);
