#include "Document/Read/PageSessionHolder.h"

#include "Document/Image/PageProcessingData.h"

namespace Kavari {

VObj::CPtr<CDocumentProcessingSession> CPageSessionHolder::GetPageSession(IPageProcessingData& page) {
    const bool keepsSession =
        !page.GetDocumentDebugOptions().GetAttributes().Has(TDocumentDebugOptions::DontCachePageSessions);
    const int32_t key = GetImageKey(page);
    if (keepsSession && session && page.GetPageId() == pageId && key == imageKey) {
        return session;
    }
    const auto picture = page.GetImageLoadData().GetImageDocument(page.GetDocumentOptions());
    VObj::Verify(static_cast<bool>(picture));
    Forget();  // two prepared pictures at a time would be one too many
    auto made = GetRecognizerSessionHolder().CreatePageSession(page.GetStoredPageId(), {}, picture->GetImageDocument());
    if (keepsSession) {
        session = made;
        pageId = page.GetPageId();
        imageKey = key;
    }
    return made;
}

void CPageSessionHolder::ReleasePageSession(CPageId id) {
    if (!session || id != pageId) {
        return;
    }
    Forget();
    if (recognizer && recognizer->GetEffectiveMemoryPolicy() == TRecognizerSessionMemoryPolicy::ReleaseEachPage) {
        recognizer->ReleaseSession();
    }
}

void CPageSessionHolder::ReleaseAllSessions() {
    Forget();
    if (recognizer) {
        recognizer->ReleaseSession();
    }
}

void CPageSessionHolder::Forget() noexcept {
    session = nullptr;
    pageId = {};
    imageKey = -1;
}

CRecognizerSessionHolder& CPageSessionHolder::GetRecognizerSessionHolder() {
    if (!recognizer) {
        recognizer = VObj::Make<CRecognizerSessionHolder>(params);
    }
    return *recognizer;
}

Brisca::IPdfDocumentsCache& CPageSessionHolder::GetPdfDocumentsCache() {
    if (!pdfDocuments) {
        pdfDocuments = VObj::CreateObject<Brisca::IPdfDocumentsCache>(u"Brisca.BriscaPdfDocumentsCache");
    }
    return *pdfDocuments;
}

void CPageSessionHolder::ClearPdfDocumentsCache() {
    if (pdfDocuments) {
        VObj::WarnAndContinue([this] { pdfDocuments->Clear(); });
    }
}

void CPageSessionHolder::OnPageProcessed() {
    if (pdfDocuments) {
        pdfDocuments->OnPageDone();
    }
}

}  // namespace Kavari
