/// Work on the picture of one page, which is locked meanwhile, and what one wants to know of single places on a page.

#include "Document/Batch/Batch.h"
#include "Document/Edits/AreaEdits.h"
#include "Document/Edits/ImageQueries.h"
#include "Document/Edits/PictureAnalysis.h"
#include "Document/Page/BatchPage.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Processor/BatchProcessor.h"
#include "Document/Read/PageQuestions.h"
#include "Layout/Regions.h"

namespace Kavari {

namespace {

/// A page that is held with its picture.
class CHeldPicture {
public:
    // Members are set up in the order of their declaration: the lock is taken before this body
    // opens the picture. The reverse order at the end lets go of the picture before the lock, so
    // the two declarations must not change places.
    CHeldPicture(CBatch& document, IDocumentPage& shownPage, IProcessingCallback* hostCallback)
        : page(AsBatchPage(shownPage)), callback(hostCallback), sessions(document.GetPageSessionHolder()) {
        // The sessions come from `document`, so a page of another document must not be mixed with
        // them.
        VObj::Verify(&page.GetDocument() == &document);
        data = OpenPagePicture(page);
    }

    CBatchPage& GetPage() const { return page; }
    ImageDocument::IImageDocument& GetImage() const { return *GetEditor().GetDocument(); }
    CImageEditor GetEditor() const { return {*data, callback.Get()}; }
    // The analysis works on the data and sessions of this object and mustn't be used after it is
    // gone. In a chained call the temporary holder lasts until the end of the statement, which is
    // long enough.
    CPictureAnalysis Analyze() const { return {*data, callback, &sessions}; }

    /// The page is no longer held. Raises when it can't be stored.
    void ChangeAndRelease(const CPreparedImageInfo& changed) {
        // The change must be made while the page is still locked. Releasing by hand afterwards
        // lets an error in storing reach the caller.
        page.ApplyImageChange(changed, false);
        lock.Release();
    }

private:
    CBatchPage& page;
    const VObj::CPtr<IProcessingCallback> callback;
    CPageSessionHolder& sessions;
    CBatchPagesLock lock{page};
    VObj::CPtr<IPageProcessingData> data;
};

/// Half of the character is rounded down.
bool CoversMostOf(const Image::IRegion& region, const VObj::CRect& character) {
    // Starts as the whole rectangle of the character and is cut down to the part inside the
    // region.
    const auto common = CreateRegion(character);
    common->Intersect(region);
    int64_t area = 0;
    for (const VObj::CRect& rect : common->GetRects()) {
        area += GetArea(rect);
    }
    // A character with an area of 15 needs 8, as half of it is taken as 7. With an area of 100, 50
    // is not enough and 51 is. A character with no area never counts, since 0 is not more than 0.
    return area > GetArea(character) / 2;
}

// Goes through the paragraphs character by character and stops at the first one that is covered
// enough. A text without characters gives false.
bool HasCharacterIn(const Image::IRegion& region, const TextLayout::IText& text) {
    const TextLayout::CParagraphs paragraphs = text.GetParagraphs();
    for (std::size_t i = 0; i < paragraphs.size(); ++i) {
        for (int32_t character = 0; character < paragraphs[i]->GetLength(); ++character) {
            if (CoversMostOf(region, text.GetRecognized(static_cast<int32_t>(i), character).rect)) {
                return true;
            }
        }
    }
    return false;
}

}  // namespace

VObj::COptional<DocumentProcessing::CDoublePageSplit> CBatchProcessor::DetectDoublePage(
    IDocumentPage& page, VObj::COptional<DocumentProcessing::ETurn> turn, IProcessingCallback* callback) {
    return CHeldPicture(document, page, callback).Analyze().DetectDoublePage(turn);
}

VObj::CArray<VObj::CRect> CBatchProcessor::FindSplitRectangles(IDocumentPage& page, TPageSplitSearch search,
                                                               IProcessingCallback* callback) {
    const CHeldPicture picture(document, page, callback);
    CPictureAnalysis analysis = picture.Analyze();
    // Cards are looked for without finding the turn of the page first; only the split of a double
    // page needs it.
    if (search == TPageSplitSearch::BusinessCards) {
        return analysis.FindBusinessCards();
    }
    const auto turn = analysis.DetectOrientation();
    // After cancelling, the turn is worth nothing, so the split isn't tried with it.
    return analysis.IsCancelled() ? VObj::CArray<VObj::CRect>() : analysis.SplitDoublePage(turn);
}

VObj::COptional<int32_t> CBatchProcessor::DetectResolution(IDocumentPage& page, VObj::CInterval resolutions,
                                                           IProcessingCallback* callback) {
    return CHeldPicture(document, page, callback).Analyze().DetectResolution(resolutions);
}

CQuadrangle CBatchProcessor::DetectPerspectiveQuad(IDocumentPage& page) {
    // The namespace has to be named: inside the class the plain name would find this method, which
    // hides the free function.
    return Kavari::DetectPerspectiveQuad(CHeldPicture(document, page, nullptr).GetImage());
}

VObj::CArray<VObj::CPtr<Image::IRegion>> CBatchProcessor::FindBlackSquares(IDocumentPage& page) {
    return Kavari::FindBlackSquares(CHeldPicture(document, page, nullptr).GetImage());
}

void CBatchProcessor::SaveRegionAsDocument(IDocumentPage& page, const Image::IRegion& region,
                                           VObj::CUnicodeStringView folder) {
    const CHeldPicture picture(document, page, nullptr);
    // The new document is saved in the storage mode of the page that it is cut from.
    Kavari::SaveRegionAsDocument(picture.GetEditor().GetDocument(), region, folder, picture.GetPage().GetStorageMode());
}

VObj::CPtr<Image::IImage> CBatchProcessor::SplitColorLayers(IDocumentPage& page,
                                                            const CRemoveColorMarksImageOperationData& marks,
                                                            IProcessingCallback* callback) {
    CHeldPicture picture(document, page, callback);
    VObj::CPtr<Image::IImage> layer;
    // The edit gives out two things: the changed picture as its result, and the split-off layer
    // through the pointer.
    const CImageResults results = picture.GetEditor().Run(ImageEdits::SplitColorLayers(marks, &layer));
    if (results.empty()) {  // the callback has stopped it
        // Nothing has been applied, so the page keeps its picture, and the holder's lock ends with
        // it.
        return nullptr;
    }
    // One page can take only one picture, so more results would have no place to go.
    VObj::Verify(results.size() == 1);
    picture.ChangeAndRelease(results.front());
    return layer;
}

bool CBatchProcessor::DetectSignature(IDocumentPage& page, const Image::IRegion& region) {
    // An empty region covers no character, so the page needn't even be locked.
    if (region.IsEmpty()) {
        return false;
    }
    const CDocumentPageLock lock{VObj::CPtr<IDocumentPage>(&page)};
    return std::ranges::any_of(page.GetTextStorage()->GetElements(), [&](const auto& element) {
        const auto text = VObj::As<TextLayout::IText>(element);
        // Elements that are no texts give null and are passed over. The kind is compared before
        // the characters, which saves going through texts that are no signatures.
        return text && text->GetTextKind() == TextLayout::ETextKind::Signature && HasCharacterIn(region, *text);
    });
}

}  // namespace Kavari
