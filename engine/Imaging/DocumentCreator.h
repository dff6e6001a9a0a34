#pragma once

#include <DocumentProcessing/IImageDocumentEditor.h>
#include <ImageDocument/IImageDocument.h>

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

}  // namespace ImageDocument
