#pragma once

#include <DocumentProcessing/IImageDocumentEditor.h>
#include <ImageDocument/IImageDocument.h>

#include <VObj/Errors/ImageErrors.h>

namespace ImageDocument {

/// "ImageDocument.ImageDocumentCreator"
class CImageDocumentCreator final : public IImageDocumentCreator {
public:
    VObj::CArray<VObj::CPtr<IImageDocument>> Create(const VObj::CPtr<Image::IImage>& image,
                                                    const VObj::IObject* parameters) override;
};

/// "ImageDocument.Tools"
class CImageDocumentTools final : public IImageDocumentTools {
public:
    EPageTurn GetTurn(const IImageDocument& document) override { return document.GetReport().turn; }
};

/// "DocumentProcessing.LegacyDocumentTools"
class CLegacyDocumentTools final : public ILegacyDocumentTools {
public:
    VObj::CPtr<IImageDocument> Make(const VObj::CPtr<Image::IImage>& image) override;
    VObj::CPtr<IImageDocument> Make(const IImageDocument& document, const VObj::CPtr<Image::IImage>& image,
                                    const Image::ICoordinatesConverter& change) override;
};

class CFixedFormsTemplateFilter final : public IFixedFormsTemplateFilter {
public:
    using CRegions = VObj::CArray<VObj::CPtr<Image::IRegion>>;

    VObj::CPtr<IImageDocument> Filter(const IImageDocument& document, const CRegions& regions,
                                      const IImageDocument& formTemplate, const CRegions& templateRegions) override;
};

class CFixedFormsVariableFilter final : public IFixedFormsVariableFilter {
public:
    VObj::CPtr<IImageDocument> Filter(const IImageDocument&, const VObj::CArray<VObj::CRect>&,
                                      const VObj::IObject*) override {
        VObj::GenerateCheck(VObj::ERR_IMAGE_CHANGE_NOT_AVAILABLE);
    }
};

}  // namespace ImageDocument
