#include "Document/Pdf/PdfPageTypeDetector.h"

#include <PdfService/IPageTypeDetector.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

ETextLayerType GetTextLayerType(PdfService::EPdfPageType type) {
    switch (type) {
        case PdfService::EPdfPageType::Drawing:
            return ETextLayerType::Drawing;
        case PdfService::EPdfPageType::Scan:
            return ETextLayerType::Scan;
        case PdfService::EPdfPageType::UnreadableText:
            return ETextLayerType::UnusableText;
        case PdfService::EPdfPageType::Text:
            return ETextLayerType::Text;
        case PdfService::EPdfPageType::ScanWithText:
            return ETextLayerType::ScanWithText;
        default:
            return ETextLayerType::None;
    }
}

/// Against the turn that the text has.
TRotationType GetUprightRotation(int32_t textTurn) {
    switch (textTurn) {
        case 0:
            return TRotationType::NoRotation;
        case 90:
            return TRotationType::CounterClockwise;
        case 180:
            return TRotationType::UpsideDown;
        case 270:
            return TRotationType::Clockwise;
        default:
            return TRotationType::Unknown;
    }
}

VObj::CPtr<PdfService::IPageTypeDetector> CreateDetector() {
    return VObj::CreateObject<PdfService::IPageTypeDetector>(u"PdfService.IPageTypeDetector");
}

}  // namespace

CPdfPageTypeDetector::CPdfPageTypeDetector(VObj::CPtr<CPdfDocumentHolder> usedHolder,
                                           VObj::CPtr<IProcessingCallback> processingCallback)
    : holder(std::move(usedHolder)), callback(std::move(processingCallback)) {
    VObj::Verify(static_cast<bool>(holder));
}

CPdfPageTypeDetector::~CPdfPageTypeDetector() {
    if (lastPage >= 0 && holder->GetDocument()) {
        VObj::WarnAndContinue([this] { holder->GetDocument()->ReleasePage(lastPage); });
    }
}

bool CPdfPageTypeDetector::OpenPage(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password, int32_t page) {
    const bool isThere =
        holder->OpenWithPassword(path, password, callback) && page >= 0 && page < holder->GetDocument()->GetPageCount();
    lastPage = isThere ? page : -1;
    return isThere;
}

ETextLayerType CPdfPageTypeDetector::DetectPageType(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password,
                                                    int32_t page) {
    if (!OpenPage(path, password, page)) {
        return ETextLayerType::None;
    }
    return GetTextLayerType(CreateDetector()->Classify(*holder->GetDocument()->GetPage(page)));
}

TRotationType CPdfPageTypeDetector::DetectPageRotation(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password,
                                                       int32_t page) {
    if (!OpenPage(path, password, page)) {
        return TRotationType::Unknown;
    }
    return GetUprightRotation(CreateDetector()->GetRotation(*holder->GetDocument()->GetPage(page)));
}

bool CPdfPageTypeDetector::GetDocumentFlag(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password,
                                           int32_t page) {
    return OpenPage(path, password, page) && holder->GetDocument()->IsPortfolio();
}

}  // namespace Kavari
