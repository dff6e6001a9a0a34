#pragma once

#include <Kavari/IDocumentPage.h>

namespace Kavari {

/// Observes how a set of pages is processed, page by page.
class IPageProcessingListener : public virtual VObj::IObject {
public:
    /// Called before the first page and after each one.
    virtual void OnProgress(int32_t pagesDone, int32_t pagesLeft) = 0;
    virtual void OnPageStarted(IDocumentPage& page) = 0;
    virtual void OnPageFinished(IDocumentPage& page) = 0;
    /// A problem that does not stop the work.
    virtual void OnPageMessage(IDocumentPage& page, const CProcessingMessage& message) = 0;
};

/// How the processing of a set of pages went; none of these when all was done. Higher bits belong to the kind
/// of processing.
VOBJ_ENUM(TPageSetResult, 3, Cancelled, PagesLeft, NothingProcessed);
using CPageSetResult = VObj::CEnumSet<TPageSetResult>;

}  // namespace Kavari
