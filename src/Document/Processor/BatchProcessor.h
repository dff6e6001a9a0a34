/*
 * Carries out the operations of `CBatchOperations` on the pages of one document. Work on sets of
 * pages goes through `Run`, which has one function called for the pages and gives back what became
 * of the set. `Ask` builds on `Run` for a single page and turns the outcome into an optional
 * answer. The methods for pictures and single places lock the page themselves and use neither.
 * Deleting texts or layouts also tries to reset the synthesis data of the document, which is
 * possible only while the document isn't locked and its pages are idle.
 */
#pragma once

#include "Document/Background/BatchOperations.h"
#include "Document/Pages/PageArrays.h"

#include <functional>

namespace Kavari {

/// The class lies in several sources: BatchProcessor.cpp (adding pages), BatchProcessorPages.cpp (work that goes from
/// page to page), BatchProcessorPictures.cpp (work on the picture of one page), BatchProcessorTexts.cpp (the text of the
/// document as a whole).
class CBatchProcessor final : public CBatchOperations {
public:
    using CBatchOperations::CBatchOperations;

    CDocumentPagesArray AddImageFiles(const VObj::CArray<VObj::CUnicodeString>& paths,
                                      const CAddImagesParams& params) override;
    CDocumentPagesArray AddImageFilesWithSource(const VObj::CArray<VObj::CUnicodeString>& paths,
                                                VObj::CUnicodeStringView sourceName, const VObj::CGuid& sourceId,
                                                const CAddImagesParams& params) override;
    VObj::CPtr<IDocumentPage> AddImageFromDib(std::span<const uint8_t> dib, int32_t horizontalResolution,
                                              int32_t verticalResolution, const CAddImagesParams& params) override;
    VObj::CPtr<IDocumentPage> AddImageFromBuffer(const CBitmapBits& bits, const CAddImagesParams& params) override;
    VObj::CPtr<IDocumentPage> AddImageWithAuxData(const CPreparedPicture& picture,
                                                  const CAddImagesParams& params) override;

    // A null listener is allowed: the blocks are loaded all the same, but nobody hears of blocks
    // that lie outside the layout.
    CPageSetResult LoadBlocks(const CDocumentPagesArray& pages, const ILayout& layout, IProcessingCallback* callback,
                              IPageProcessingListener* listener) override;
    // The layout is read once, before the first page is touched, so a file that can't be read
    // leaves the pages as they were.
    CPageSetResult LoadBlocksFromFile(const CDocumentPagesArray& pages, VObj::CUnicodeStringView path,
                                      IProcessingCallback* callback, IPageProcessingListener* listener) override;
    void SaveLayoutToFile(IDocumentPage& page, VObj::CUnicodeStringView path) override;
    // Afterwards the synthesis data of the document is reset too, if the document isn't locked and
    // no page is busy. The result tells only of the pages, not of that reset.
    CPageSetResult DeleteText(const CDocumentPagesArray& pages, IProcessingCallback* callback,
                              IPageProcessingListener* listener) override;
    CPageSetResult DeleteLayout(const CDocumentPagesArray& pages, IProcessingCallback* callback,
                                IPageProcessingListener* listener) override;
    CPageSetResult ReplaceStyles(const CDocumentPagesArray& pages,
                                 const VObj::CMap<VObj::CGuid, VObj::CGuid>& replacements,
                                 IProcessingCallback* callback, IPageProcessingListener* listener) override;
    CPageSetResult LearnCheckmarks(IDocumentPage& page, IProcessingCallback* callback,
                                   IPageProcessingListener* listener) override;

    // Only finds the turns and gives each back with its page; the pages are not turned here. Pages
    // whose analysis was cancelled have no entry, so the array can be shorter than `pages` and
    // must not be matched by index.
    TPagesAnswer<VObj::CArray<CPageTurn>> CorrectOrientation(const CDocumentPagesArray& pages,
                                                             IProcessingCallback* callback,
                                                             IPageProcessingListener* listener) override;
    TPagesAnswer<VObj::CPtr<IDetectedTextLanguagesStatistics>> CalculateLanguagesStatistics(
        const CDocumentPagesArray& pages, bool onlyDetected, IProcessingCallback* callback,
        IPageProcessingListener* listener) override;
    // Without any page to look at, the answer is true for `EveryPage` and false otherwise. After a
    // cancelled run it rests only on the pages seen so far, so the result has to be looked at
    // first.
    TPagesAnswer<bool> CheckTextLayer(const CDocumentPagesArray& pages, TTextLayerCheck check,
                                      IProcessingCallback* callback, IPageProcessingListener* listener) override;
    // The caller must hold the locks of all these pages. Library errors don't reach the caller:
    // they are reported, and the list is empty.
    VObj::CArray<VObj::CUnicodeString> DetectLanguages(const CDocumentPagesArray& pages,
                                                       IProcessingCallback* callback) override;

    void BuildTextDocument(const CDocumentPagesArray& pages, IProcessingCallback* callback) override;

    // Like the other questions that go through `Ask`, this has no value when the run was
    // cancelled.
    VObj::COptional<TTextGraphicsType> DetectTextGraphics(IDocumentPage& page, IProcessingCallback* callback,
                                                          IPageProcessingListener* listener) override;
    VObj::COptional<bool> CheckPageEmpty(IDocumentPage& page, IProcessingCallback* callback,
                                         IPageProcessingListener* listener) override;
    VObj::COptional<bool> CheckPdfDigitalSignature(IDocumentPage& page, IProcessingCallback* callback,
                                                   IPageProcessingListener* listener) override;
    // An empty array can mean that there are no such areas or that the question was cancelled; the
    // two can't be told apart here.
    VObj::CArray<Export::CImportantArea> GetPdfMrcData(IDocumentPage& page, IProcessingCallback* callback,
                                                       IPageProcessingListener* listener) override;
    VObj::CPtr<Image::IRegion> DetectShadowRegion(IDocumentPage& page, IProcessingCallback* callback) override;

    VObj::COptional<DocumentProcessing::CDoublePageSplit> DetectDoublePage(
        IDocumentPage& page, VObj::COptional<DocumentProcessing::ETurn> turn, IProcessingCallback* callback) override;
    // Looks for business cards or for the halves of a double page, as `search` says. Empty when
    // the search for the turn of a double page was cancelled.
    VObj::CArray<VObj::CRect> FindSplitRectangles(IDocumentPage& page, TPageSplitSearch search,
                                                  IProcessingCallback* callback) override;
    VObj::COptional<int32_t> DetectResolution(IDocumentPage& page, VObj::CInterval resolutions,
                                              IProcessingCallback* callback) override;
    CQuadrangle DetectPerspectiveQuad(IDocumentPage& page) override;
    VObj::CArray<VObj::CPtr<Image::IRegion>> FindBlackSquares(IDocumentPage& page) override;
    void SaveRegionAsDocument(IDocumentPage& page, const Image::IRegion& region,
                              VObj::CUnicodeStringView folder) override;
    // Changes the page as well: the edited picture is stored in it, and the split-off layer is
    // returned. Null when the callback stops the work, and the page then keeps its picture.
    VObj::CPtr<Image::IImage> SplitColorLayers(IDocumentPage& page, const CRemoveColorMarksImageOperationData& marks,
                                               IProcessingCallback* callback) override;

    // True when a signature text on the page has at least one character that lies for the most
    // part in the region.
    bool DetectSignature(IDocumentPage& page, const Image::IRegion& region) override;

    // BatchProcessorTexts.cpp

    void SynthesizePages(const CDocumentPagesArray& pages, IProcessingCallback* callback) override;
    void RecognizeAndSynthesizePage(IDocumentPage& page, IPageTextSource& source,
                                    IProcessingCallback* callback) override;
    void ResetDocumentText() override;
    // The document must not be locked by the caller. True means that the pages were idle, even if
    // there was nothing to reset; false means that nothing was changed.
    bool ResetDocumentSynthesisIfIdle() override;
    void UpdateGlobalDataPages() override;

private:
    /// What is done with each page. The callback is never null.
    using CPageWork = std::function<void(CBatchPage& page, const VObj::CPtr<IProcessingCallback>& callback)>;

    // Both `callback` and `listener` may be null here; the work still gets a callback that it can
    // use.
    CPageSetResult Run(const CDocumentPagesArray& pages, IProcessingCallback* callback,
                       IPageProcessingListener* listener, CPageWork work);
    /// Answers what the question, a function like those, answers for the page; nothing when that is worth nothing.
    template <class Question>
    auto Ask(IDocumentPage& page, IProcessingCallback* callback, IPageProcessingListener* listener, Question question);
    // For callers that may run inside somebody else's document lock, where
    // `ResetDocumentSynthesisIfIdle` must not be called.
    void ResetSynthesisUnlessLocked();
};

}  // namespace Kavari
