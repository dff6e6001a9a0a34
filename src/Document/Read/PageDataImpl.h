#pragma once

#include "Document/Page/BatchPage.h"
#include "Document/Read/BatchPageDataTranslator.h"

#include <ImageDocument/Params.h>
#include <TextLayout/IPageData.h>
#include <TextLayout/IPageStructure.h>
#include <TextLayout/ITextStorage.h>
#include <TextLayout/ITextVariantsStorage.h>

#include <functional>

namespace Kavari {

class CPageSessionHolder;

/// A page for the components that read, recognise or export it, as long as a translator works on it. What it gives out
/// are the translator's items.
class CPageDataImpl : public TextLayout::IPageData {
public:
    using CSourceReader = std::function<VObj::CPtr<ImageDocument::IImageDocument>()>;

    /// The reader is for a page that doesn't know the file of its source image. Without sessions nobody asks what that
    /// file says.
    explicit CPageDataImpl(CBatchPageDataTranslator& pageTranslator, CPageSessionHolder* pageSessions = nullptr,
                           CSourceReader sourceReader = {})
        : fileSessions(pageSessions), readSource(std::move(sourceReader)), translator(&pageTranslator) {}
    /// A live page, which one of those that are worked on may get a translator for.
    CPageDataImpl(CBatchPage& ownerPage, bool canHaveTranslator) : page(&ownerPage), isInSet(canHaveTranslator) {}

    void Attach(CBatchPageDataTranslator& pageTranslator);
    /// From now on the page is not there.
    void Detach() noexcept;

    bool HasPage() const override { return translator != nullptr; }
    bool IsSuppliedPage() const override { return isInSet; }
    VObj::CPtr<ImageDocument::IImageDocument> GetImageDocument() override;
    /// Null also for a picture that was edited after it was made: whoever painted over something doesn't want it back.
    VObj::CPtr<ImageDocument::IImageDocument> GetSourceImageDocument() override;
    /// Null unless something was done to the picture that the options forbid for PDF files.
    const ImageDocument::CDocumentCreationParams* GetImageDocumentCreationParams() override;
    VObj::CPtr<Image::ICoordinatesConverter> GetCoordinatesConverter() override;
    int32_t GetImageResolution() override { return GetFormat().resolution; }
    int32_t GetImageColorType() override { return GetFormat().colorType; }
    VObj::CSize GetImageSize() override { return GetFormat().size; }
    bool IsPhoto() override { return HasForm(TImageContentForm::Photo); }
    bool IsImageWithText() override { return HasForm(TImageContentForm::ImageWithText); }
    bool IsStretchedTwice() override;

    VObj::CPtr<DocumentProcessing::ILayout> GetLayout() override { return Translator().GetTranslatedLayout(); }
    VObj::CPtr<TextLayout::ITextStorage> GetTextStorage() override;
    VObj::CPtr<TextLayout::ITextVariantsStorage> GetTextVariantsStorage() override;
    VObj::CPtr<IPropertySet> GetLayoutProperties() override;
    VObj::CPtr<TextLayout::IPageStructure> GetPageStructure() override;
    VObj::CPtr<TextLayout::IPageStructure> GetPageStructureForRead() override;
    /// Null without a live page or sessions. A page that isn't supplied need not be held; it is read as it is stored.
    VObj::CPtr<AuxInfo::IPageAuxData> GetSourceAuxData() override;
    int32_t GetSourceAuxDataPageIndex() override;

private:
    /// Null for a page whose data a task has taken along.
    const VObj::CPtr<CBatchPage> page;
    const bool isInSet = true;
    CPageSessionHolder* const fileSessions = nullptr;
    const CSourceReader readSource;
    /// Null while the page is not supplied.
    CBatchPageDataTranslator* translator = nullptr;
    // Made when they are first asked for.
    VObj::COptional<VObj::CPtr<ImageDocument::IImageDocument>> sourcePicture;
    VObj::CPtr<ImageDocument::IDocumentCreationParams> creationParams;

    CBatchPageDataTranslator& Translator() const;
    const CBatchPageAttributesBase& Attributes() const { return Translator().GetSource().GetAttributes(); }
    VObj::CPtr<CImageDocument> LoadPicture() const;
    VObj::CPtr<ImageDocument::IImageDocument> ReadSourcePicture() const;
    const CBatchPageImageFormat& GetFormat() const;
    bool HasForm(TImageContentForm form) const;
};

}  // namespace Kavari
