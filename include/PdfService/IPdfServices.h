#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Files/BaseFile.h>

namespace PdfService {

/// "PdfService.IPdfServices", one object for the process.
class IPdfServices : public virtual VObj::IObject {
public:
    /// Whether the file's content says that it is a PDF file.
    virtual bool IsPdf(VObj::CBaseFile& file) = 0;
};

}  // namespace PdfService
