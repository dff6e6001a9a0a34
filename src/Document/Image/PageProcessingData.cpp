/*
 * Hands a page's data to processing, either from values given beforehand or from a live page whose
 * objects are created when first asked for. Both kinds keep the objects in `values.items`, where
 * later requests find them. CreateDataBasedProcessingDataCopy turns either kind into one that no
 * longer asks the page for anything.
 */
#include "Document/Image/PageProcessingData.h"

#include "Document/Batch/Batch.h"
#include "Document/Image/PreparedImageInfo.h"
#include "Document/Page/BatchPage.h"
#include "Document/Pdf/SourcePdfs.h"
#include "Layout/LayoutSupport.h"
#include "Library/KavariOptions.h"

namespace Kavari {

using VObj::Verify;

// A page without a layout has no significant blocks.
bool CDataBasedProcessingData::HasSignificantBlocks() {
    const auto layout = GetItem<ILayout>(TDocumentPageDataType::Layout);
    return layout && GetLayoutBlockTypes(*layout).Intersects(GetKavariOptions()->GetSignificantBlocks());
}

// Other kinds than those of `LayoutDataTypes` fail the check. Null stands both for a kind that was
// never given and for one kept as null.
VObj::CPtr<VObj::IObject> CDataBasedProcessingData::FindItem(TDocumentPageDataType type) {
    Verify(LayoutDataTypes.Has(type));
    const auto found = values.items.find(type);
    return found != values.items.end() ? found->second : nullptr;
}

// The page's lock must be held by the caller. The PDF holder is the document's own, so an open
// file is shared with it; a document that isn't a CBatch makes the cast throw.
CPageBasedProcessingData::CPageBasedProcessingData(CBatchPage& processedPage)
    : CDataBasedProcessingData(
          CValues{.options = VObj::CPtr<IDocumentOptions>(&processedPage.GetDocument().GetOptions()),
                  .debugOptions = VObj::CPtr<const IDocumentDebugOptions>(&processedPage.GetDebugOptions()),
                  .pageId = processedPage.GetId(),
                  .storedPageId = processedPage.GetAttributes().storedId,
                  .image = CImageLoadData(processedPage, false),
                  .items = {},
                  .processingValue = {},
                  .pdfDocument = dynamic_cast<CBatch&>(processedPage.GetDocument()).GetSourcePdfs().openFile}),
      page(&processedPage) {
    Verify(page->IsLockHeld());
}

// Asks the page itself, so no layout object has to be created for the answer.
bool CPageBasedProcessingData::HasSignificantBlocks() {
    return page->HasSignificantBlocks();
}

VObj::CPtr<VObj::IObject> CPageBasedProcessingData::FindItem(TDocumentPageDataType type) {
    // Looks for the key, not for an object: a kind that the page lacks is kept as null and isn't
    // asked for again.
    if (!values.items.contains(type)) {
        const VObj::CPtr<CBufferedObject> item = page->GetItemBuffered(type);
        values.items[type] = item ? item->CreateObject() : nullptr;
    }
    return CDataBasedProcessingData::FindItem(type);
}

VObj::CPtr<CDataBasedProcessingData> CreateDataBasedProcessingDataCopy(IPageProcessingData& source,
                                                                       const CPreparedImageInfo& image) {
    const CBatchPageImageModifications& older = source.GetAttributes().picture.history;
    CPageItemObjects items;
    // With a new active step in the picture's history the copy starts without objects, and
    // FindItem then answers null for each kind.
    if (!CBatchPageImageModificationsExpert::HasNewActiveModifications(older, image.facts.history)) {
        // Asking for every kind makes a live page create them all now, since the copy has no page
        // to turn to later.
        LayoutDataTypes.ForEach([&](auto type) { items[type] = source.FindItem(type); });
    }
    // No PDF holder is passed on, so the copy gets a new one by default and doesn't share the
    // source's.
    return VObj::Make<CDataBasedProcessingData>(CDataBasedProcessingData::CValues{
        .options = VObj::CPtr<IDocumentOptions>(&source.GetDocumentOptions()),
        .debugOptions = VObj::CPtr<const IDocumentDebugOptions>(&source.GetDocumentDebugOptions()),
        .pageId = source.GetPageId(),
        .storedPageId = source.GetStoredPageId(),
        .image = CImageLoadData(source.GetImageLoadData(), image),
        .items = std::move(items),
        .processingValue = source.GetProcessingValue()});
}

// Steps without an effect leave the key as it was, so what was found before them still counts.
int32_t GetImageKey(IPageProcessingData& page) {
    return CBatchPageImageModificationsExpert(page.GetAttributes().picture.history).GetLastActiveIndex();
}

}  // namespace Kavari
