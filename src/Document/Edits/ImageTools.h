#pragma once

#include "Document/Edits/ImageEditor.h"

#include <DocumentProcessing/IImageDocumentEditor.h>
#include <Image/IImageServices.h>
#include <Image/IImageTransformationServices.h>

#include <VObj/Modules/ClassRegistry.h>

/// How edits reach the engine, which takes parameters and transformers by name.
namespace Kavari {

inline VObj::CPtr<ImageDocument::IImageDocumentEditor> GetDocumentEditor() {
    return VObj::CreateObject<ImageDocument::IImageDocumentEditor>(u"DocumentProcessing.ImageDocumentEditor");
}
inline VObj::CPtr<Image::IImageServices> GetImageServices() {
    return VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices");
}
inline VObj::CPtr<Image::IImageTransformationServices> GetTransformationServices() {
    return VObj::CreateObject<Image::IImageTransformationServices>(u"Image.ImageTransformationServices");
}

template <class Params, class Values>
VObj::CPtr<Params> MakeParams(VObj::CUnicodeStringView name, Values values) {
    auto params = VObj::CreateObject<Params>(name);
    params->values = std::move(values);
    return params;
}

/// Null parameters stand for the usual ones.
Image::CChangedImage TransformImage(const VObj::CPtr<Image::IImage>& image, VObj::CUnicodeStringView transformer,
                                    const VObj::IObject* parameters);

// The document with another image in place of its own: null without one, and the document itself when nothing changes.

CImageDocumentPtr ReplaceImage(const CImageDocumentPtr& document, const Image::CChangedImage& changed);
/// For an image on which everything is where it was.
CImageDocumentPtr ReplaceImage(const CImageDocumentPtr& document, const VObj::CPtr<Image::IImage>& image);

/// The image in the least colour type that shows all of it.
VObj::CPtr<Image::IImage> ReduceColority(const VObj::CPtr<Image::IImage>& image);

}  // namespace Kavari
