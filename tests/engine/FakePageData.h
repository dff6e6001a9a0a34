#pragma once

#include <AuxInfo/IDocumentAuxData.h>
#include <DocumentProcessing/Blocks.h>
#include <Image/ICoordinatesConverter.h>
#include <ImageDocument/IImageDocument.h>
#include <Kavari/PropertySet.h>
#include <TextLayout/IPageData.h>
#include <TextLayout/IPageStructure.h>
#include <TextLayout/ITextStorage.h>
#include <TextLayout/ITextVariantsStorage.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Tests {

/// A page that has nothing but its texts and its layout.
class CFakePageData : public TextLayout::IPageData {
public:
    const VObj::CPtr<TextLayout::ITextStorage> texts =
        VObj::CreateObject<TextLayout::ITextStorage>(u"Text.TextStorage");
    const VObj::CPtr<TextLayout::ITextVariantsStorage> variants =
        VObj::CreateObject<TextLayout::ITextVariantsStorage>(u"Text.TextVariantsStorageClass");
    const VObj::CPtr<DocumentProcessing::ILayout> layout =
        VObj::CreateObject<DocumentProcessing::ILayout>(u"DocumentProcessing.Layout");

    VObj::CPtr<TextLayout::ITextStorage> GetTextStorage() override { return texts; }
    VObj::CPtr<TextLayout::ITextVariantsStorage> GetTextVariantsStorage() override { return variants; }

    bool HasPage() const override { return true; }
    bool IsSuppliedPage() const override { return true; }
    VObj::CPtr<ImageDocument::IImageDocument> GetImageDocument() override { return nullptr; }
    VObj::CPtr<ImageDocument::IImageDocument> GetSourceImageDocument() override { return nullptr; }
    const ImageDocument::CDocumentCreationParams* GetImageDocumentCreationParams() override { return nullptr; }
    VObj::CPtr<Image::ICoordinatesConverter> GetCoordinatesConverter() override { return nullptr; }
    int32_t GetImageResolution() override { return -1; }
    int32_t GetImageColorType() override { return 0; }
    VObj::CSize GetImageSize() override { return {}; }
    bool IsPhoto() override { return false; }
    bool IsImageWithText() override { return false; }
    bool IsStretchedTwice() override { return false; }
    VObj::CPtr<DocumentProcessing::ILayout> GetLayout() override { return layout; }
    VObj::CPtr<Kavari::IPropertySet> GetLayoutProperties() override { return nullptr; }
    VObj::CPtr<TextLayout::IPageStructure> GetPageStructure() override { return nullptr; }
    VObj::CPtr<TextLayout::IPageStructure> GetPageStructureForRead() override { return nullptr; }
    VObj::CPtr<AuxInfo::IPageAuxData> GetSourceAuxData() override { return nullptr; }
    int32_t GetSourceAuxDataPageIndex() override { return -1; }
};

}  // namespace Tests
