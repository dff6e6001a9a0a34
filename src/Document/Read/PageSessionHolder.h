#pragma once

#include "Document/Read/RecognizerSessionHolder.h"

#include <Brisca/IPdfDocumentsCache.h>

namespace Kavari {

class CImageDocument;
class CImageLoadData;
class IDocumentOptions;
class IPageProcessingData;

/// Keeps the session of the page that was worked on last, for as long as its picture stays the same, and with it the
/// recogniser and the PDF files of a document. A document has one, and each task that works on its pages elsewhere. One
/// thread at a time uses it.
class CPageSessionHolder final : public VObj::IObject {
public:
    explicit CPageSessionHolder(CRecognizerSessionParams recognizerParams) : params(std::move(recognizerParams)) {}

    /// Which recogniser it was made for.
    const CRecognizerSessionParams& GetParams() const noexcept { return params; }

    /// Loads the page's picture, unless the session is there already.
    VObj::CPtr<CDocumentProcessingSession> GetPageSession(IPageProcessingData& page);
    /// The page has another picture, or nobody works on it now.
    void ReleasePageSession(CPageId id);
    void ReleaseAllSessions();

    CRecognizerSessionHolder& GetRecognizerSessionHolder();
    void SetRecognizerSessionHolder(CRecognizerSessionHolder& holder) {
        recognizer = VObj::CPtr<CRecognizerSessionHolder>(&holder);
    }

    /// What a page keeps of its PDF file, or else what that has; null when it is gone.
    VObj::CPtr<AuxInfo::IDocumentAuxData> FindAuxData(const CImageLoadData& page);
    /// What the PDF file of a page says of it, but for what was painted over; null for a page without such a file.
    VObj::CPtr<AuxInfo::IPageAuxData> FindSourceAuxData(CImageLoadData page, const IDocumentOptions& options);

    Brisca::IPdfDocumentsCache& GetPdfDocumentsCache();
    /// Closes the PDF files that are kept for their next pages. A failure is a warning.
    void ClearPdfDocumentsCache();
    /// To be called after each page.
    void OnPageProcessed();

private:
    const CRecognizerSessionParams params;
    VObj::CPtr<CRecognizerSessionHolder> recognizer;
    VObj::CPtr<Brisca::IPdfDocumentsCache> pdfDocuments;

    /// Null without a page.
    VObj::CPtr<CDocumentProcessingSession> session;
    CPageId pageId{};
    int32_t imageKey = -1;

    CDocumentProcessingSession::CSourcePage FindSourcePage(IPageProcessingData& page, CImageDocument& picture);
    void Forget() noexcept;
};

}  // namespace Kavari
