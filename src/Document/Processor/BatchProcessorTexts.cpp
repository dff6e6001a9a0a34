/// What the processor does with the text of the document as a whole.

#include "Document/Batch/BatchLock.h"
#include "Document/DocumentSynthesis/DocumentSynthesizer.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/Pages/BatchPages.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Processor/BatchProcessor.h"
#include "Document/Processor/PageTextsSynthesizer.h"

namespace Kavari {

using Part = TEntireDocumentDataPart;

void CBatchProcessor::SynthesizePages(const CDocumentPagesArray& pages, IProcessingCallback* callback) {
    CDocumentSynthesizer(document).Synthesize(pages, callback);
}

void CBatchProcessor::RecognizeAndSynthesizePage(IDocumentPage& page, IPageTextSource& source,
                                                 IProcessingCallback* callback) {
    // Taken before the page is recognized and held until its text is synthesized, so that the
    // synthesis data stays reserved for the whole step.
    CEntireDocumentDataLock lock(document.GetEntireDocumentData(), true, {Part::SynthesisData});
    CPageTextsSynthesizer(AsBatchPage(page)).Run(source, callback);
    lock.Unlock();
}

void CBatchProcessor::ResetDocumentText() {
    const CBatchPagesArray pages = document.Pages().GetPages();
    // The pages are locked before the data of the document and stay so until their structures are
    // deleted. Otherwise others could see pages with old structures beside global data that is
    // already reset.
    CBatchPagesLock held(pages);
    CEntireDocumentDataLock lock(document.GetEntireDocumentData(), true, {Part::SynthesisData});
    document.EntireDocumentData().SynthesisData().ResetGlobalData();
    lock.Unlock();
    std::ranges::for_each(pages, [](const auto& page) { page->DeletePageStructure(true); });
    held.Release();
}

bool CBatchProcessor::ResetDocumentSynthesisIfIdle() {
    // The caller itself must hold no lock on the document; `ResetSynthesisUnlessLocked` checks
    // this beforehand.
    VObj::Verify(document.GetLockCount() == 0);
    CBatchFolderExclusiveOperation operation(document);
    // Whoever else is working on the document folder goes first: the reset is given up with false
    // and not forced.
    if (!operation.TryAcquire()) {
        return false;
    }
    CBatchLock documentLock(document);
    // A page with a synthesis event or an undo manager is still in use, and a single one is enough
    // to keep the data. With no pages the document counts as idle.
    const bool isIdle = std::ranges::all_of(document.Pages().GetPages(), [](const auto& page) {
        return page->HasNoSynthesisEvent() && page->GetUndoManager() == nullptr;
    });
    CBatchDocumentData& data = document.EntireDocumentData().SynthesisData();
    // The lock on the data is taken only if there is something to drop.
    if (isIdle && data.HasFindings()) {
        CEntireDocumentDataLock lock(document.GetEntireDocumentData(), true, {Part::SynthesisData});
        data.ResetGlobalData();
        lock.Unlock();
    }
    documentLock.Unlock();
    return isIdle;
}

void CBatchProcessor::UpdateGlobalDataPages() {
    // The document is locked before its synthesis data, as in `ResetDocumentSynthesisIfIdle`, and
    // the locks are given up in reverse. Keep this order, since opposite orders can make two
    // threads wait for each other.
    CBatchLock documentLock(document);
    CEntireDocumentDataLock lock(document.GetEntireDocumentData(), true, {Part::SynthesisData});
    document.EntireDocumentData().SynthesisData().UpdateGlobalDataPages();
    lock.Unlock();
    documentLock.Unlock();
}

}  // namespace Kavari
