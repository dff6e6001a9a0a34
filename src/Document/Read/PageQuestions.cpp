#include "Document/Read/PageQuestions.h"

#include "Document/Page/BatchPage.h"
#include "Document/Read/DocumentProcessingCallback.h"

#include <Kavari/IEmptyPageDetectionOptions.h>
#include <Kavari/IImageDocumentContainer.h>

namespace Kavari {

VObj::CPtr<IPageProcessingData> OpenPagePicture(CBatchPage& page) {
    page.GetImageDocument();
    return VObj::Make<CPageBasedProcessingData>(page);
}

CPageQuestions::CPageQuestions(VObj::CPtr<IPageProcessingData> pageData, CPageSessionHolder& sessions,
                               const VObj::CPtr<IProcessingCallback>& callback)
    : data(std::move(pageData)),
      params(VObj::Make<CPageForParams>(data, sessions)),
      session(sessions.GetPageSession(*data)),
      listener(VObj::Make<CDocumentProcessingCallback>(callback)) {}

bool CPageQuestions::IsPageEmpty() const {
    const bool checksBarcodes = data->GetDocumentOptions().GetEmptyPageDetectionOptions()->GetAttributes().Has(
        TEmptyPageDetectionOptions::CheckBarcodes);
    return session->IsPageEmpty(params.CreateRecognitionParams(), params.CreateEmptyPageDetectionParams(),
                                checksBarcodes, listener);
}

TTextGraphicsType CPageQuestions::DetectTextGraphicsType() const {
    return session->DetectTextGraphicsType(params.CreateAnalysisParams({}), listener);
}

VObj::CPtr<Image::IRegion> CPageQuestions::DetectShadowRegion() const {
    return session->DetectShadowRegion(params.CreateRecognitionParams(), listener);
}

}  // namespace Kavari
