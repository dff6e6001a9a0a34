/*
 * Finds out what text a page's source has, first from the type recorded in the page's attributes
 * and, when that is unknown, from the PDF file itself.
 */
#include "Document/Edits/SourceTextLayer.h"

#include "Document/Image/PageProcessingData.h"
#include "Document/Pdf/PdfPageTypeDetector.h"

namespace Kavari {

CSourceTextLayer DetectSourceTextLayer(IPageProcessingData& page, const VObj::CPtr<IProcessingCallback>& callback) {
    CSourceTextLayer found;
    found.type = static_cast<ETextLayerType>(page.GetAttributes().createEvent.textLayerType);
    if (found.type != ETextLayerType::Unknown) {
        // This answer carries the recorded type alone: the rotation stays `Unknown` and
        // `isPortfolio` false, whatever the file says.
        return found;
    }
    const CBatchPageSourceImageRef& source = page.GetAttributes().sourceImage;
    const VObj::CUnicodeString& path = page.GetImageLoadData().GetSourceImagePath();
    CPdfPageTypeDetector detector(page.GetPdfDocumentHolder(), callback);
    found.type = detector.DetectPageType(path, source.password, source.pageIndex);
    found.isPortfolio = detector.GetDocumentFlag(path, source.password, source.pageIndex);
    // Other types keep the rotation `Unknown`, and the detector is spared the question.
    if (found.type == ETextLayerType::Text) {
        found.rotation = detector.DetectPageRotation(path, source.password, source.pageIndex);
    }
    return found;
}

}  // namespace Kavari
