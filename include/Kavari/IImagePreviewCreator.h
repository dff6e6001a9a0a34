#pragma once

#include <ImageDocument/IImageDocument.h>
#include <Kavari/IDocumentPage.h>

namespace Kavari {

/// "Kavari.ImagePreviewCreator": small images of pages, each with the coordinates converter from the page's picture as
/// its companion. One thread at a time uses it. Sizes are at least 1 by 1.
class IImagePreviewCreator : public virtual VObj::IObject {
public:
    /// As large as fits into the size. No file need be open.
    virtual CPagePreview CreatePreviewOf(const ImageDocument::IImageDocument& document, const VObj::CSize& size) = 0;

    /// Opens a file that pages are made from, and closes the last one first. With `isGray` the pages of a PDF file lose
    /// their colours.
    virtual void Open(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password, bool isGray) = 0;
    virtual void Close() = 0;

    // These need an open file, and a page that it has.

    virtual int32_t GetPageCount() = 0;
    virtual CPagePreview CreatePagePreview(int32_t page, const VObj::CSize& size) = 0;
    /// The size that the preview would have.
    virtual VObj::CSize GetPagePreviewSize(int32_t page, const VObj::CSize& size) = 0;
};

}  // namespace Kavari
