#pragma once

#include "Document/Image/ImageDocument.h"
#include "Document/Records/BatchPageAttributes.h"

#include <Kavari/IDocumentPage.h>

#include <functional>

namespace Kavari {

class IPageProcessingData;

/// Adds what was done to the history of a picture.
using CImageModificationRecorder = std::function<void(CBatchPageImageModifications&)>;

/// A picture made for a page, with all that changes in the page's record when the page takes it
/// (`CBatchPage::ApplyImageChange`). A plain value, whose copies share the picture.
struct CPreparedImageInfo {
    /// Never null; empty while a page's picture is yet to be made from its source.
    VObj::CPtr<CImageDocument> imageDocument = VObj::Make<CImageDocument>();
    CPictureFacts facts;
    /// Without an image when there is none. The size is not stored.
    CPagePreview preview;
    int32_t textLayerType = 0;

    /// Leaves the preview as it is.
    void InitFromAttributes(VObj::CPtr<CImageDocument> document, const CBatchPageAttributesBase& attributes);

    // What an edit makes of a page's picture. The recorder, which may be empty, is called once.

    /// The page keeps its picture.
    void InitFromPage(IPageProcessingData& page, const CImageModificationRecorder& record);
    /// The page gets another one.
    void InitFromPreprocessing(IPageProcessingData& page, VObj::CPtr<CImageDocument> newDocument,
                               CPagePreview newPreview, int32_t newTextLayerType,
                               const CImageModificationRecorder& record);

    void Serialize(VObj::CArchive& archive);
};

CBatchPageImageFormat GetImageFormat(const ImageDocument::IImageDocument& document);
CImageContent GetImageContent(const ImageDocument::IImageDocument& document);

}  // namespace Kavari
