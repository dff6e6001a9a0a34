#pragma once

#include <AuxInfo/IDocumentAuxData.h>

namespace Brisca {

/// "Brisca.BriscaPdfDocumentsCache": the aux data of PDF files. Pages of one file that follow each other read it once.
/// Used by one thread at a time.
class IPdfDocumentsCache : public virtual VObj::IObject {
public:
    /// Never null. The password may be empty. Raises ERR_IMAGE_NOT_READABLE for what cannot be opened as a PDF file,
    /// and ERR_IMAGE_PASSWORD_NEEDED for a protected one whose password this is not.
    virtual VObj::CPtr<AuxInfo::IDocumentAuxData> GetDocumentAuxData(VObj::CUnicodeStringView path,
                                                                     VObj::CUnicodeStringView password) = 0;
    virtual bool IsEmpty() const = 0;
    virtual void Clear() = 0;
    /// To be called after each page: what is no longer needed may go.
    virtual void OnPageDone() = 0;
    /// Forgets a file, which is about to be changed or deleted.
    virtual void ReleaseFile(VObj::CUnicodeStringView path) = 0;
};

}  // namespace Brisca
