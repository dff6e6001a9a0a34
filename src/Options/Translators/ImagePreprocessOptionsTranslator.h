#pragma once

#include <Image/IImage.h>
#include <ImageDocument/Params.h>
#include <Kavari/IDocumentOptions.h>

namespace Kavari {

class CImagePreprocessOptions;

/// What a page's source is known to be; nothing leaves it to the options and the image.
struct CKnownImageContent {
    VObj::COptional<TImageContentForm> form;
    VObj::COptional<TImageContentType> type;
};

/// What was found in a page of a PDF file. Pages keep the numbers.
enum class ETextLayerType : int32_t {
    /// No PDF file, or nothing was found out.
    None = 0,
    Text = 1,
    ScanWithText = 2,
    Scan = 3,
    /// Nobody has looked yet. No document is made of such a page.
    Unknown = 4,
    UnusableText = 5,
    Drawing = 6,
};

/// From the options for image preprocessing to the parameters with which the picture of a page is made.
class CImagePreprocessOptionsTranslator {
public:
    /// Split regions are the documents that the caller sees on the image; there may be none. Where changes of the
    /// geometry are forbidden, the picture stays as large and as it lies.
    CImagePreprocessOptionsTranslator(VObj::CPtr<IDocumentOptions> documentOptions,
                                      VObj::CArray<CQuadrangle> splitRegions, bool forbidGeometryChanges);

    /// The rotation is the one that sets the source upright, or `Unknown`.
    VObj::CPtr<ImageDocument::IDocumentCreationParams> CreateDocumentCreationParams(
        const CKnownImageContent& content, ETextLayerType textLayerType, TRotationType sourceRotation,
        const Image::IImageInfo& image) const;

private:
    VObj::CPtr<IDocumentOptions> documentOptions;
    VObj::CArray<CQuadrangle> splitRegions;
    bool forbidGeometryChanges;

    const CImagePreprocessOptions& GetOptions() const;
    ImageDocument::CContentForms GetForms(ETextLayerType textLayerType, const Image::IImageInfo& image) const;
    ImageDocument::CContentTypes GetTypes() const;
};

/// For a picture that is made anew from another one: nothing is done but for a resolution that cannot be right.
VObj::CPtr<ImageDocument::IDocumentCreationParams> CreateImageCopyCreationParams(const Image::IImageInfo& image);

}  // namespace Kavari
