/*
 * Lets edits change an image through the engine and put the outcome back into a document.
 * TransformImage gives an image together with a coordinates converter, and ReplaceImage makes a
 * document of both. ReduceColority gives only an image, which the caller has to put into a
 * document itself.
 */
#include "Document/Edits/ImageTools.h"

#include <Image/ColorParams.h>

namespace Kavari {

Image::CChangedImage TransformImage(const VObj::CPtr<Image::IImage>& image, VObj::CUnicodeStringView transformer,
                                    const VObj::IObject* parameters) {
    return VObj::CreateObject<Image::IImageTransformer>(transformer)->Transform(image, parameters);
}

CImageDocumentPtr ReplaceImage(const CImageDocumentPtr& document, const Image::CChangedImage& changed) {
    // Pointers are compared, not pixels. The converter is used only past this point, so it may be
    // null in both of these cases.
    if (!changed.image || changed.image == document->GetImage()) {
        return changed.image ? document : nullptr;
    }
    return VObj::CreateObject<ImageDocument::ILegacyDocumentTools>(u"DocumentProcessing.LegacyDocumentTools")
        ->Make(*document, changed.image, *changed.converter);
}

CImageDocumentPtr ReplaceImage(const CImageDocumentPtr& document, const VObj::CPtr<Image::IImage>& image) {
    const auto converters =
        VObj::CreateObject<Image::ICoordinatesConvertersCreator>(u"Image.CoordinatesConvertersCreator");
    // The identity converter spans the old document's size, so this overload fits only an image of
    // the same size.
    return ReplaceImage(document, {image, converters->CreateIdentity(document->GetSize())});
}

VObj::CPtr<Image::IImage> ReduceColority(const VObj::CPtr<Image::IImage>& image) {
    const Image::EColorType needed = GetTransformationServices()->GetNeededColorType(*image, nullptr);
    // Black and white alone takes the longer way below, through a transformer with a parameter.
    if (needed != Image::EColorType::BlackAndWhite) {
        return image->ConvertTo(needed);
    }
    constexpr uint8_t middle = 128;
    const auto params = MakeParams<Image::IColorityConversionParams>(u"Image.ColorityConversionParams",
                                                                     Image::CColorityConversionParams{middle});
    return TransformImage(image, u"Image.ColorityConversionToRLETransformer", params.Get()).image;
}

}  // namespace Kavari
