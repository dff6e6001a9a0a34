#pragma once

#include "Document/Pdf/PdfDocumentHolder.h"
#include "Options/Translators/ImagePreprocessOptionsTranslator.h"

namespace Kavari {

/// Finds out what the pages of PDF files consist of. A file that can't be opened and a page that isn't there are no
/// errors: nothing is known of them.
class CPdfPageTypeDetector {
public:
    /// The callback, which may be null, hears what is wrong with the files.
    CPdfPageTypeDetector(VObj::CPtr<CPdfDocumentHolder> usedHolder, VObj::CPtr<IProcessingCallback> processingCallback);
    CPdfPageTypeDetector(const CPdfPageTypeDetector&) = delete;
    CPdfPageTypeDetector& operator=(const CPdfPageTypeDetector&) = delete;
    ~CPdfPageTypeDetector();

    /// `None` when nothing can be told.
    ETextLayerType DetectPageType(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password, int32_t page);
    /// The turn that sets the text upright.
    TRotationType DetectPageRotation(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password, int32_t page);
    /// Whether the file is only a wrapper around others.
    bool GetDocumentFlag(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password, int32_t page);

private:
    const VObj::CPtr<CPdfDocumentHolder> holder;
    const VObj::CPtr<IProcessingCallback> callback;
    /// The page that was looked at last; -1 for none.
    int32_t lastPage = -1;

    bool OpenPage(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password, int32_t page);
};

}  // namespace Kavari
