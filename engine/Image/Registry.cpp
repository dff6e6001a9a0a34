#include "Image/CoordinatesConverters.h"
#include "Image/ImageInfo.h"
#include "Image/ImagePreprocessorParams.h"
#include "Image/ImageServices.h"
#include "Image/ParamsFactories.h"
#include "Image/Region.h"

#include <Image/ColorParams.h>

#include <VObj/Modules/ModuleClasses.h>

namespace Image {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<IAlgorithm>(u"Image.AlgorithmClass"),
    VObj::Creatable<IAveragingParams>(u"Image.AveragingParams"),
    VObj::Creatable<IBrightnessContrastCorrectionParams>(u"Image.BrightnessContrastCorrectionParams"),
    VObj::Creatable<IBrightnessEqualizationParams>(u"Image.BrightnessEqualizationParams"),
    VObj::Creatable<IColorFiltrationParams>(u"Image.ColorFiltrationParams"),
    VObj::Creatable<IColorityConversionParams>(u"Image.ColorityConversionParams"),
    VObj::Creatable<IColorityLayersSplittingParams>(u"Image.ColorityLayersSplittingParams"),
    VObj::Creatable<CCompoundCoordinatesConverter>(u"Image.CompoundCoordinatesConverter"),
    VObj::Creatable<CCoordinatesConvertersCreator>(u"Image.CoordinatesConvertersCreator", VObj::EStoredData::Refused),
    VObj::Creatable<ICutRectParams>(u"Image.CutRectParams"),
    VObj::Creatable<IDenoiseParams>(u"Image.DenoiseParams"),
    VObj::Creatable<CDenoiseParamsCreator>(u"Image.DenoiseParamsCreator", VObj::EStoredData::Refused),
    VObj::Creatable<IDitheringParams>(u"Image.DitheringBinarizationParams"),
    VObj::Creatable<IGarbageRemovalParams>(u"Image.GarbageRemovalParams"),
    VObj::Creatable<CImageInfo>(u"Image.ImageInfo"),
    VObj::Creatable<IImageModification>(u"Image.ImageModification"),
    VObj::Creatable<CImagePreprocessorParams>(u"Image.ImagePreprocessorParams"),
    VObj::Singleton<CImageServices>(u"Image.ImageServices"),
    VObj::Creatable<ILevelsAdjustmentParams>(u"Image.LevelsAdjustmentParams"),
    VObj::Creatable<ILocalContrastParams>(u"Image.LocalContrastParams"),
    VObj::Creatable<IMultiscaleLocalContrastParams>(u"Image.MultiscaleLocalContrastParams"),
    VObj::Creatable<CMultiscaleLocalContrastParamsCreator>(u"Image.MultiscaleLocalContrastParamsCreator",
                                                           VObj::EStoredData::Refused),
    VObj::Creatable<IPaintRegions>(u"Image.PaintRegions"),
    VObj::Creatable<IPaintingParams>(u"Image.PaintingParams"),
    VObj::Creatable<IProjectiveTransformationParams>(u"Image.ProjectiveTransformationParams"),
    VObj::Creatable<CProjectiveTransformationParamsFactory>(u"Image.ProjectiveTransformationParamsFactory",
                                                            VObj::EStoredData::Refused),
    VObj::Creatable<CRegion>(u"Image.Region"),
    VObj::Creatable<ISigmaFilterParams>(u"Image.SigmaFilterParams"),
    VObj::Creatable<IStretchParams>(u"Image.StretchParams"),
    VObj::Creatable<ITextureSmootherParams>(u"Image.TextureSmootherParams"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Image
