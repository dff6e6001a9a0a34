#pragma once

#include <AuxInfo/IDocumentAuxData.h>
#include <DocumentProcessing/Blocks.h>
#include <ImageDocument/IImageDocument.h>
#include <Kavari/IDetectedTextLanguages.h>
#include <Kavari/IDocumentAddImagesCallback.h>
#include <Kavari/IDocumentOperation.h>
#include <Kavari/IDocumentPageImageInfo.h>
#include <Kavari/IPageProcessingListener.h>
#include <Kavari/PageReadRequest.h>
#include <Kavari/Quadrangle.h>

#include <span>

namespace Export {
struct CImportantArea;
}
namespace DocumentProcessing {
struct CDoublePageSplit;
}

namespace Kavari {

class IPageTextSource;
struct CRemoveColorMarksImageOperationData;

/// How pages are added. The callbacks may be null.
struct CAddImagesParams {
    VObj::CPtr<IProcessingCallback> callback = nullptr;
    VObj::CPtr<IDocumentAddImagesCallback> addImagesCallback = nullptr;
    /// The page that the new ones come before; null, or a page that is deleted by then, for the end.
    const IDocumentPage* before = nullptr;
    /// What the host knows of the images.
    CSourceImageParams sourceImageParams{};
};

/// Rows of pixels in the host's memory, in their order.
struct CBitmapBits {
    /// Black and white: one bit for each pixel, the leftmost one highest, 0 is black. Grey: one byte, 255 is white.
    /// Colours: three bytes, red first.
    Image::EColorType type = Image::EColorType::Gray;
    /// A negative height counts like a positive one.
    VObj::CSize size;
    /// From one row to the next, in bytes.
    int64_t stride = 0;
    /// In dots per inch; 0 when it is not known.
    int32_t horizontalResolution = 0;
    int32_t verticalResolution = 0;
    std::span<const uint8_t> rows;
};

/// A prepared picture, and what is known of it from elsewhere. All but the picture may be missing.
struct CPreparedPicture {
    VObj::CPtr<ImageDocument::IImageDocument> document;
    /// Of the PDF file that the picture came from, with the page there, from 0.
    VObj::CPtr<AuxInfo::IDocumentAuxData> auxData = nullptr;
    int32_t auxPageIndex = -1;
    /// How the page came into being, for one that another document had.
    VObj::CPtr<ICreatePageEvent> createEvent = nullptr;
    /// Its two resolutions are equal.
    VObj::CPtr<IDocumentPageSourceImageInfo> sourceImageInfo = nullptr;
};

/// What was found out about some pages, and how that went.
template <class Answer>
struct TPagesAnswer {
    CPageSetResult result;
    Answer answer;
};

/// The turn that sets a page upright; nothing when it can't be told.
struct CPageTurn {
    VObj::CPtr<IDocumentPage> page;
    VObj::COptional<DocumentProcessing::ETurn> turn;
};

/// Which pages must have a text in their PDF files. Hosts know the numbers.
VOBJ_ENUM(TTextLayerCheck, 2, AnyPage, EveryPage);
/// What a picture is to be divided into. Hosts know the numbers.
VOBJ_ENUM(TPageSplitSearch, 2, DoublePage, BusinessCards);

/// Does work on the pages of a document, which it belongs to.
///
/// Others can work on the document while pages are added: it is locked for one page at a time. What fails, or is
/// cancelled, leaves the pages that are whole by then.
class IDocumentProcessor : public virtual VObj::IObject {
public:
    /// Makes pages from files, one for each page that a file has: images, PDF and SVG files, and folders with a picture
    /// of this engine. A file becomes the source image of its pages: the document takes a copy or refers to it, as its
    /// settings say.
    ///
    /// A file that can't be opened is told to the callback for adding images and passed over; without that callback it
    /// raises before any page is made. A page whose pixels turn out to be damaged is known by its error later.
    virtual CDocumentPagesArray AddImageFiles(const VObj::CArray<VObj::CUnicodeString>& paths,
                                              const CAddImagesParams& params) = 0;
    /// The same for temporary files, which become the document's: their pages have this source name and id, neither of
    /// them empty.
    virtual CDocumentPagesArray AddImageFilesWithSource(const VObj::CArray<VObj::CUnicodeString>& paths,
                                                        VObj::CUnicodeStringView sourceName,
                                                        const VObj::CGuid& sourceId,
                                                        const CAddImagesParams& params) = 0;
    /// A packed bitmap: header, palette, pixels. Resolutions of 0 are taken from the header.
    virtual VObj::CPtr<IDocumentPage> AddImageFromDib(std::span<const uint8_t> dib, int32_t horizontalResolution,
                                                      int32_t verticalResolution, const CAddImagesParams& params) = 0;
    virtual VObj::CPtr<IDocumentPage> AddImageFromBuffer(const CBitmapBits& bits, const CAddImagesParams& params) = 0;
    virtual VObj::CPtr<IDocumentPage> AddImageWithAuxData(const CPreparedPicture& picture,
                                                          const CAddImagesParams& params) = 0;

    // Work on many pages, here or in worker processes (IDocumentOperation.h). Pages are added to the operation.

    /// Analyses and recognises pages whose pictures are prepared before, once. The provider, which may be null, tells
    /// what the host knows of them (`CPreprocessImageOperationData`).
    virtual VObj::CPtr<IDocumentOperation> CreateRecognizeAnalyzeOperation(
        const CPageReadRequest& request, VObj::CPtr<IImageOperationDataProvider> preprocessing) = 0;
    /// One edit of each page's picture, with its parameters as they are by default without a provider. A page may
    /// become several.
    virtual VObj::CPtr<IDocumentOperation> CreateProcessImageOperation(
        TImageOperation operation, VObj::CPtr<IImageOperationDataProvider> parameters) = 0;
    /// Finds out which pages are empty (`IDocumentPage::IsEmptyPage`), unless that is known.
    virtual VObj::CPtr<IDocumentOperation> CreateCheckIsPagesEmptyOperation() = 0;

    /// All that somebody has.
    virtual VObj::CArray<VObj::CPtr<IDocumentOperation>> GetOperations() const = 0;
    virtual bool HasRunningOperations() const = 0;
    virtual bool IsPageInProgress(const IDocumentPage& page) const = 0;
    /// In every operation that has the page.
    virtual void PrioritizePage(IDocumentPage& page, bool dedicate) = 0;

    // Work that is done when the call returns, on one page after the other in the order of their numbers. Others can
    // use the document meanwhile. Pages that others hold are left alone. What goes wrong with a page is kept with it,
    // and the work goes on. Callback and listener may be null.

    /// Gives each page these blocks, cut to its picture, in place of all that was found on it. The listener hears where
    /// something was cut off.
    virtual CPageSetResult LoadBlocks(const CDocumentPagesArray& pages, const ILayout& layout,
                                      IProcessingCallback* callback, IPageProcessingListener* listener) = 0;
    /// From a file that `SaveLayoutToFile` has written. Any other raises ERR_KV_BAD_BLOCKS_FILE.
    virtual CPageSetResult LoadBlocksFromFile(const CDocumentPagesArray& pages, VObj::CUnicodeStringView path,
                                              IProcessingCallback* callback, IPageProcessingListener* listener) = 0;
    virtual void SaveLayoutToFile(IDocumentPage& page, VObj::CUnicodeStringView path) = 0;
    virtual CPageSetResult DeleteText(const CDocumentPagesArray& pages, IProcessingCallback* callback,
                                      IPageProcessingListener* listener) = 0;
    /// With the text.
    virtual CPageSetResult DeleteLayout(const CDocumentPagesArray& pages, IProcessingCallback* callback,
                                        IPageProcessingListener* listener) = 0;
    /// Gives texts other styles of the document in place of the ones named. Passes over pages that were never
    /// synthesised. A new style that the document lacks is an internal error.
    virtual CPageSetResult ReplaceStyles(const CDocumentPagesArray& pages,
                                         const VObj::CMap<VObj::CGuid, VObj::CGuid>& replacements,
                                         IProcessingCallback* callback, IPageProcessingListener* listener) = 0;
    /// Shows the engine the page's checkmarks that are detected automatically, so that it knows them again.
    virtual CPageSetResult LearnCheckmarks(IDocumentPage& page, IProcessingCallback* callback,
                                           IPageProcessingListener* listener) = 0;

    /// Finds out how pages have to be turned, and leaves them as they are.
    virtual TPagesAnswer<VObj::CArray<CPageTurn>> CorrectOrientation(const CDocumentPagesArray& pages,
                                                                     IProcessingCallback* callback,
                                                                     IPageProcessingListener* listener) = 0;
    /// The languages of recognised words. With `onlyDetected`, texts whose language the recogniser was told are left
    /// out.
    virtual TPagesAnswer<VObj::CPtr<IDetectedTextLanguagesStatistics>> CalculateLanguagesStatistics(
        const CDocumentPagesArray& pages, bool onlyDetected, IProcessingCallback* callback,
        IPageProcessingListener* listener) = 0;
    /// Whether the PDF files that pages come from have usable texts for them.
    virtual TPagesAnswer<bool> CheckTextLayer(const CDocumentPagesArray& pages, TTextLayerCheck check,
                                              IProcessingCallback* callback, IPageProcessingListener* listener) = 0;

    /// The languages of texts that the PDF files hold, from the most frequent one down, as the language database names
    /// them; one with several entries there has several names. Nothing is recognised. The pages must be held. What
    /// fails is told to the callback, which may be null.
    virtual VObj::CArray<VObj::CUnicodeString> DetectLanguages(const CDocumentPagesArray& pages,
                                                               IProcessingCallback* callback) = 0;

    // The same for one question about one page. There is no answer when the callback has stopped it, or when it failed:
    // then the page has the error. A page that others hold raises ERR_KV_SOME_PAGES_ARE_LOCKED.

    /// The script that the page is written in.
    virtual VObj::COptional<TTextGraphicsType> DetectTextGraphics(IDocumentPage& page, IProcessingCallback* callback,
                                                                  IPageProcessingListener* listener) = 0;
    virtual VObj::COptional<bool> CheckPageEmpty(IDocumentPage& page, IProcessingCallback* callback,
                                                 IPageProcessingListener* listener) = 0;
    /// Whether somebody has signed the PDF file that the page comes from. Nobody checks the signature.
    virtual VObj::COptional<bool> CheckPdfDigitalSignature(IDocumentPage& page, IProcessingCallback* callback,
                                                           IPageProcessingListener* listener) = 0;
    /// What no shadow covers; null without an answer.
    virtual VObj::CPtr<Image::IRegion> DetectShadowRegion(IDocumentPage& page, IProcessingCallback* callback) = 0;

    // Work on the picture of one page, which is locked for it. What fails is raised. The callback may be null; an
    // answer is worth nothing once it has stopped the work.

    /// Nothing for a single page. The page's turn is given when it is known.
    virtual VObj::COptional<DocumentProcessing::CDoublePageSplit> DetectDoublePage(
        IDocumentPage& page, VObj::COptional<DocumentProcessing::ETurn> turn, IProcessingCallback* callback) = 0;
    /// The places of the pages or cards on the picture; none when there is nothing to divide.
    virtual VObj::CArray<VObj::CRect> FindSplitRectangles(IDocumentPage& page, TPageSplitSearch search,
                                                          IProcessingCallback* callback) = 0;
    /// The one within the interval that the picture seems to have; nothing when it can't be told.
    virtual VObj::COptional<int32_t> DetectResolution(IDocumentPage& page, VObj::CInterval resolutions,
                                                      IProcessingCallback* callback) = 0;
    /// The corners of the sheet, from the top left one clockwise: those of the whole picture when none is seen.
    virtual CQuadrangle DetectPerspectiveQuad(IDocumentPage& page) = 0;
    /// The marks in the corners of forms.
    virtual VObj::CArray<VObj::CPtr<Image::IRegion>> FindBlackSquares(IDocumentPage& page) = 0;
    /// Saves what lies in the region as a picture of its own, in a folder.
    virtual void SaveRegionAsDocument(IDocumentPage& page, const Image::IRegion& region,
                                      VObj::CUnicodeStringView folder) = 0;
    /// Takes coloured marks off the picture and answers them; null when there were none.
    virtual VObj::CPtr<Image::IImage> SplitColorLayers(IDocumentPage& page,
                                                       const CRemoveColorMarksImageOperationData& marks,
                                                       IProcessingCallback* callback) = 0;

    /// Whether the region covers more than half of a character that belongs to a signature.
    virtual bool DetectSignature(IDocumentPage& page, const Image::IRegion& region) = 0;

    // The text of the document as a whole

    /// Finds out what the paragraphs of the pages are, and gives them and the document styles. Pages that others hold are
    /// left out; the callback hears of them, and of errors, which are raised without one.
    virtual void SynthesizePages(const CDocumentPagesArray& pages, IProcessingCallback* callback) = 0;
    /// The same for one page with texts that the source brings. A cancelled call leaves the page as it was.
    virtual void RecognizeAndSynthesizePage(IDocumentPage& page, IPageTextSource& source,
                                            IProcessingCallback* callback) = 0;
    /// Takes back what synthesis has found out, of all pages. Letters stay, and so does what somebody has formatted or
    /// named.
    virtual void ResetDocumentText() = 0;
    /// The same for a document that has no synthesised page any more, and no page that somebody may undo. Whether it was
    /// one, and nobody else had it open.
    virtual bool ResetDocumentSynthesisIfIdle() = 0;
    /// Notes that the styles are those of the pages as they are now.
    virtual void UpdateGlobalDataPages() = 0;
    virtual void BuildTextDocument(const CDocumentPagesArray& pages, IProcessingCallback* callback) = 0;
    /// What must stay legible on the page in a PDF file that is made of layers.
    virtual VObj::CArray<Export::CImportantArea> GetPdfMrcData(IDocumentPage& page, IProcessingCallback* callback,
                                                               IPageProcessingListener* listener) = 0;
};

}  // namespace Kavari
