#pragma once

#include <AuxInfo/IDocumentAuxData.h>
#include <ImageDocument/IImageDocument.h>
#include <Kavari/IDocumentAddImagesCallback.h>
#include <Kavari/IDocumentPageImageInfo.h>
#include <Kavari/IDocumentOperation.h>
#include <Kavari/PageReadRequest.h>

#include <span>

namespace Kavari {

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
    VObj::CSize size;
    /// From one row to the next, in bytes.
    int64_t stride = 0;
    /// In dots per inch; 0 when it is not known.
    int32_t horizontalResolution = 0;
    int32_t verticalResolution = 0;
    std::span<const uint8_t> rows;
};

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

    // Work on many pages, here or in worker processes (IDocumentOperation.h). Pages are added to the operation.

    /// Analyses and recognises pages whose pictures are prepared before, once. The provider, which may be null, tells
    /// what the host knows of them (`CPreprocessImageOperationData`).
    virtual VObj::CPtr<IDocumentOperation> CreateRecognizeAnalyzeOperation(
        const CPageReadRequest& request, VObj::CPtr<IImageOperationDataProvider> preprocessing) = 0;
    /// One edit of each page's picture, with its parameters as they are by default without a provider. A page may become
    /// several.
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
};

}  // namespace Kavari
