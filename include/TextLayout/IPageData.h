#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Values.h>

namespace AuxInfo {
class IPageAuxData;
}
namespace DocumentProcessing {
class ILayout;
}
namespace Image {
class ICoordinatesConverter;
}
namespace ImageDocument {
struct CDocumentCreationParams;
class IImageDocument;
}  // namespace ImageDocument
namespace Kavari {
class IPropertySet;
}

namespace TextLayout {

class IPageStructure;
class ITextStorage;
class ITextVariantsStorage;

/// A page as those see it who read, recognise, synthesise or export it. It is empty until the page is supplied, and
/// again after its release: then everything is an internal error but the two first questions and the last three.
///
/// What is given out is never null unless it says so. The items are the page's own or copies, as whoever supplies the
/// page decides; the page structure is not bound.
class IPageData : public virtual VObj::IObject {
public:
    virtual bool HasPage() const = 0;
    /// Whether the page is one of those that are worked on and can be supplied.
    virtual bool IsSuppliedPage() const = 0;

    /// Null for a page without a picture, as is its converter.
    virtual VObj::CPtr<ImageDocument::IImageDocument> GetImageDocument() = 0;
    /// The picture as it was before it was edited; null when it was not kept.
    virtual VObj::CPtr<ImageDocument::IImageDocument> GetSourceImageDocument() = 0;
    /// What the page's picture was made with; null when nobody knows.
    virtual const ImageDocument::CDocumentCreationParams* GetImageDocumentCreationParams() = 0;
    virtual VObj::CPtr<Image::ICoordinatesConverter> GetCoordinatesConverter() = 0;
    /// -1 when it is not known.
    virtual int32_t GetImageResolution() = 0;
    /// 0 black and white, 1 grey, 2 colour.
    virtual int32_t GetImageColorType() = 0;
    virtual VObj::CSize GetImageSize() = 0;
    virtual bool IsPhoto() = 0;
    virtual bool IsImageWithText() = 0;
    virtual bool IsStretchedTwice() = 0;

    virtual VObj::CPtr<DocumentProcessing::ILayout> GetLayout() = 0;
    virtual VObj::CPtr<ITextStorage> GetTextStorage() = 0;
    virtual VObj::CPtr<ITextVariantsStorage> GetTextVariantsStorage() = 0;
    virtual VObj::CPtr<Kavari::IPropertySet> GetLayoutProperties() = 0;
    virtual VObj::CPtr<IPageStructure> GetPageStructure() = 0;

    /// Also of a page that is not supplied: then a copy.
    virtual VObj::CPtr<IPageStructure> GetPageStructureForRead() = 0;
    /// What the PDF file says that the page comes from; null for any other page.
    virtual VObj::CPtr<AuxInfo::IPageAuxData> GetSourceAuxData() = 0;
    /// -1 without such data.
    virtual int32_t GetSourceAuxDataPageIndex() = 0;
};

}  // namespace TextLayout
