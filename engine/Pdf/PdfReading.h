#pragma once

#include "Pdf/PdfFile.h"
#include "PdfService/IPdfReading.h"

namespace PdfService {

/// "PdfService.Reading"
class CPdfReading final : public IPdfReading {
public:
    VObj::CPtr<IPdfDocument> OpenDocument(VObj::CBaseFile& file,
                                          const VObj::CPtr<IPdfProcessingCallback>& callback) override;
    VObj::CPtr<IPdfDocument> LoadSvg(VObj::CUnicodeStringView path) override;
    void Save(IPdfDocument& document, VObj::CBaseFile& target) override;
};

}  // namespace PdfService
