#pragma once

#include <PdfService/IPdfServices.h>

namespace PdfService {

/// "PdfService.Reading": the part of "PdfService.IPdfServices" that opens files. It lies in a module of its own, which
/// is opened when it is first needed. What each operation does is told there.
class IPdfReading : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<IPdfDocument> OpenDocument(VObj::CBaseFile& file,
                                                  const VObj::CPtr<IPdfProcessingCallback>& callback) = 0;
    virtual VObj::CPtr<IPdfDocument> LoadSvg(VObj::CUnicodeStringView path) = 0;
    virtual void Save(IPdfDocument& document, VObj::CBaseFile& target) = 0;
};

}  // namespace PdfService
