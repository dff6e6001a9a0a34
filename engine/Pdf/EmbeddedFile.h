#pragma once

#include "Pdf/PdfFile.h"

#include <PdfService/IPdfDocument.h>

namespace PdfService {

/// Null when nothing is embedded there: such a specification only names another file.
VObj::CPtr<IPdfEmbeddedFile> MakeEmbeddedFile(const std::shared_ptr<CPdfFile>& pdf, QPDFObjectHandle specification);

/// What a text object of a file says.
VObj::CUnicodeString GetText(QPDFObjectHandle text);

}  // namespace PdfService
