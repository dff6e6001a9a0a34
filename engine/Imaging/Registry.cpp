#include "Imaging/DocumentCreator.h"
#include "Imaging/DocumentEditor.h"
#include "Imaging/DocumentSaver.h"
#include "Imaging/FormFilter.h"
#include "Imaging/Image.h"
#include "Imaging/ImageFile.h"
#include "Imaging/Imaging.h"
#include "Imaging/Transformers.h"

#include <VObj/Modules/ModuleClasses.h>

/// Stored data names none of these.
namespace Image {

static constexpr auto Refused = VObj::EStoredData::Refused;

template <TransformFunction Function>
static constexpr VObj::CClassEntry Transformer(const char16_t* name) {
    return VObj::Creatable<TTransformer<Function>>(name, Refused);
}

static constinit const VObj::CClassEntry imagingClasses[] = {
    VObj::Creatable<ImageDocument::CDocumentSaver>(u"DocumentProcessing.DocumentSaver", Refused),
    VObj::Creatable<ImageDocument::CImageDocumentEditor>(u"DocumentProcessing.ImageDocumentEditor", Refused),
    VObj::Creatable<ImageDocument::CLegacyDocumentTools>(u"DocumentProcessing.LegacyDocumentTools", Refused),
    VObj::Creatable<ImageDocument::CFixedFormsTemplateFilter>(u"ImageDocument.FixedFormsTemplateFilter", Refused),
    VObj::Creatable<ImageDocument::CFixedFormsVariableFilter>(u"ImageDocument.FixedFormsVariableFilter", Refused),
    VObj::Creatable<ImageDocument::CImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator", Refused),
    VObj::Creatable<ImageDocument::CImageDocumentTools>(u"ImageDocument.Tools", Refused),
    Transformer<&AverageImage>(u"Image.AveragingTransformer"),
    VObj::Creatable<CBlackSquaresFinder>(u"Image.BlackSquaresFinder", Refused),
    Transformer<&EqualizeImage>(u"Image.BrightnessEqualizationTransformer"),
    Transformer<&FilterImageColor>(u"Image.ColorFiltrationTransformer"),
    Transformer<&ConvertToGray>(u"Image.ColorityConversionToGrayTransformer"),
    Transformer<&ConvertToColor>(u"Image.ColorityConversionToRGBTransformer"),
    Transformer<&ConvertToBlackAndWhite>(u"Image.ColorityConversionToRLETransformer"),
    VObj::Creatable<CCrop>(u"Image.Crop", Refused),
    Transformer<&CutRect>(u"Image.CutRectTransformer"),
    Transformer<&DenoiseImage>(u"Image.DenoiseTransformer"),
    Transformer<&ConvertByDithering>(u"Image.DitheringBinarizer"),
    Transformer<&ConvertToBlackAndWhiteFast>(u"Image.FastBinarizer"),
    VObj::Creatable<CFileOpener>(u"Image.FileOpener", Refused),
    VObj::Creatable<CImageSerializationTools>(u"Image.ImageSerializationTools", Refused),
    VObj::Creatable<CImageTransformationServices>(u"Image.ImageTransformationServices", Refused),
    VObj::Creatable<CImagesCreator>(u"Image.ImagesCreator", Refused),
    VObj::Creatable<CImaging>(u"Image.Imaging", Refused),
    Transformer<&EnhanceImage>(u"Image.LocalContrastTransformer"),
    Transformer<&PaintImage>(u"Image.PaintingTransformer"),
    Transformer<&StretchImage>(u"Image.StretchTransformer"),
    Transformer<&SmoothImageTexture>(u"Image.TextureSmoother"),
};
VOBJ_MODULE_CLASSES(imagingClasses);

}  // namespace Image
