#pragma once

#include "Document/Add/AddImageProcessorFileHolder.h"
#include "Document/Add/BatchPageCreator.h"
#include "Document/Batch/BatchSourceImages.h"

#include <PdfService/IPdfDocument.h>

#include <memory>

namespace Kavari {

/// What the pages of temporary files say that they were made from.
struct CNamedSource {
    VObj::CUnicodeString name;
    VObj::CGuid id;
};

/// An image document that becomes a page, with what is known of it from elsewhere. All but the document may be missing.
struct CAddedImageDocument {
    VObj::CPtr<ImageDocument::IImageDocument> document;
    /// What a PDF file says of the page, and the page's place there.
    VObj::CPtr<CBatchPageStorageAuxData> auxData;
    int32_t auxPageIndex = -1;
    VObj::CPtr<ICreatePageEvent> createEvent;
    VObj::CPtr<IDocumentPageSourceImageInfo> sourceImageInfo;
};

/// Makes pages from files and pictures, as `IDocumentProcessor` says. One object serves one call.
///
/// All files are looked into first, so that the host knows what comes and hears of those that can't be opened. Then
/// each becomes the source of its pages: it is copied while nobody waits, and the document is locked for one page at a
/// time.
class CBatchImageAdder {
public:
    /// The source is that of temporary files; null for others.
    CBatchImageAdder(CBatch& pagesDocument, const CAddImagesParams& params, const CNamedSource* source = nullptr);

    CDocumentPagesArray AddImageFiles(const VObj::CArray<VObj::CUnicodeString>& paths);
    /// An image that is in no file yet.
    VObj::CPtr<CBatchPage> AddBitmap(const Image::IImage& image);
    VObj::CPtr<CBatchPage> AddImageDocument(const CAddedImageDocument& added);

private:
    using CFile = CAddImageProcessorFileHolder;
    class CSource;

    CBatch& document;
    CAddImagesHost host;
    const CSourceImageParams sourceImageParams;
    const std::unique_ptr<const CNamedSource> namedSource;
    CBatchPageCreator creator;
    std::vector<std::unique_ptr<CFile>> files;
    CAddImagesHost::CProgress progress;
    CDocumentPagesArray pages;

    void OpenFiles(const VObj::CArray<VObj::CUnicodeString>& paths);
    void AddPages(const CFile& file);
    void AddPages(const CFile& file, CSource& source);
    VObj::CPtr<CBatchPage> AddPage(const CFile& file, CSource& source, CPageCreateData data);
    void PassOver(const CFile& file);
    CPageCreateData Describe(const CFile& file, int32_t page, const CSource& source);
    CPageCreateData DescribePicture(TPageCreationKind kind);
    void TakeMetadata(PdfService::IPdfDocument& pdf);
};

}  // namespace Kavari
