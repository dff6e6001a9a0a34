#include "Document/Processor/PdfPageChecks.h"

#include "Document/Batch/Batch.h"
#include "Document/Edits/SourceTextLayer.h"
#include "Document/Image/PageProcessingData.h"
#include "Document/Page/BatchPage.h"
#include "Document/Pdf/SourcePdfs.h"

#include <AuxInfo/IDocumentAuxData.h>

namespace Kavari {

namespace {

ETextLayerType GetTextLayerType(CBatchPage& page, const VObj::CPtr<IProcessingCallback>& callback) {
    const auto known = static_cast<ETextLayerType>(page.GetTextLayerType());
    if (known != ETextLayerType::Unknown) {
        return known;
    }
    const ETextLayerType found = DetectSourceTextLayer(*VObj::Make<CPageBasedProcessingData>(page), callback).type;
    if (found != ETextLayerType::None) {
        page.Edit(
            [&](CBatchPageAttributes& record) { record.createEvent.textLayerType = static_cast<int32_t>(found); });
    }
    return found;
}

}  // namespace

bool HasTextLayer(CBatchPage& page, const VObj::CPtr<IProcessingCallback>& callback) {
    const ETextLayerType type = GetTextLayerType(page, callback);
    return type == ETextLayerType::Text || type == ETextLayerType::ScanWithText;
}

bool IsTextLayerTrusted(CBatchPage& page) {
    const VObj::CPtr<AuxInfo::IPageAuxData> source = page.GetSourceAuxData();
    const VObj::CPtr<AuxInfo::IPdfTextLayer> text = source ? source->GetTextLayer() : nullptr;
    return text && !text->IsUntrusted();
}

bool HasSignedPdfFile(CBatchPage& page, const VObj::CPtr<IProcessingCallback>& callback) {
    const VObj::CUnicodeString path = page.GetSourceImagePath();
    if (static_cast<ETextLayerType>(page.GetTextLayerType()) == ETextLayerType::None || path.empty()) {
        return false;
    }
    const VObj::CPtr<CPdfDocumentHolder>& holder = dynamic_cast<CBatch&>(page.GetDocument()).GetSourcePdfs().openFile;
    if (!holder->OpenWithPassword(path, page.GetAttributes().sourceImage.password, callback,
                                  page.GetErrorTranslator())) {
        return false;
    }
    return std::ranges::any_of(holder->GetDocument()->GetFormFields(), &PdfService::CPdfFormField::isSigned);
}

}  // namespace Kavari
