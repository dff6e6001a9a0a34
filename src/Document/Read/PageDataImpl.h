#pragma once

#include "Document/Page/BatchPage.h"
#include "Document/Read/BatchPageDataTranslator.h"

#include <TextLayout/IPageData.h>
#include <TextLayout/IPageStructure.h>
#include <TextLayout/ITextStorage.h>
#include <TextLayout/ITextVariantsStorage.h>

namespace Kavari {

/// A page for the components that read, recognise or export it, as long as a translator works on it. What it gives out
/// are the translator's items.
class CPageDataImpl : public TextLayout::IPageData {
public:
    explicit CPageDataImpl(CBatchPageDataTranslator& pageTranslator) : translator(&pageTranslator) {}
    /// A live page, which one of those that are worked on may get a translator for.
    CPageDataImpl(CBatchPage& ownerPage, bool canHaveTranslator) : page(&ownerPage), isInSet(canHaveTranslator) {}

    void Attach(CBatchPageDataTranslator& pageTranslator);
    /// From now on the page is not there.
    void Detach() noexcept { translator = nullptr; }

    bool HasPage() const override { return translator != nullptr; }
    bool IsSuppliedPage() const override { return isInSet; }
    VObj::CPtr<ImageDocument::IImageDocument> GetImageDocument() override;
    VObj::CPtr<ImageDocument::IImageDocument> GetSourceImageDocument() override { return nullptr; }
    const ImageDocument::CDocumentCreationParams* GetImageDocumentCreationParams() override { return nullptr; }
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
    /// Null without a live page.
    VObj::CPtr<AuxInfo::IPageAuxData> GetSourceAuxData() override;
    int32_t GetSourceAuxDataPageIndex() override;

private:
    /// Null for a page whose data a task has taken along.
    const VObj::CPtr<CBatchPage> page;
    const bool isInSet = true;
    /// Null while the page is not supplied.
    CBatchPageDataTranslator* translator = nullptr;

    CBatchPageDataTranslator& Translator() const;
    const CBatchPageAttributesBase& Attributes() const { return Translator().GetSource().GetAttributes(); }
    VObj::CPtr<CImageDocument> LoadPicture() const;
    const CBatchPageImageFormat& GetFormat() const;
    bool HasForm(TImageContentForm form) const;
};

}  // namespace Kavari
