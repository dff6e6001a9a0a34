#pragma once

#include <VObj/Base/Enum.h>

/// The edits of a page's picture by name, and the choices that some of them offer.
namespace Kavari {

/// Tasks and stored queues keep the numbers.
VOBJ_ENUM(TImageOperation, 46, RotateClockwise, RotateUpsideDown, RotateCounterClockwise, Rotate, Invert,
          FlipHorizontalAxis, FlipVerticalAxis, RemoveGeometricalDistortions, Deskew, ShadowsHighlights,
          RemoveMotionBlur, ReduceIsoNoise, DiscardToBlackAndWhite, CorrectPerspective, CorrectResolution, Crop, Split,
          CorrectBrightnessContrast, AdjustLevels, Preprocess, SplitBusinessCards, CorrectColority,
          CorrectResolutionAutomatically, SplitDualPage, CorrectOrientation, CorrectOrientationAndSplitDualPage,
          BackgroundWhiten, CropAutomatically, RemoveColorMarks, StraightenTextLines, EnhanceLocalContrast, Despeckle,
          RemoveScannerShadow, OverrideImageSize, Reserved34, Erase, CorrectInversion, RemoveNoise,
          BinarizeWithDithering, SmoothTexture, EqualizeBrightness, SmoothImage, RemoveColorObjects, ModifyRegions,
          TemplateFilterFixedForms, VariableFilterFixedForms);

VOBJ_ENUM(TNoiseMode, 2, Noise1, Noise2);
VOBJ_ENUM(TDitheringMethod, 3, Bayer, FloydSteinberg, SierraLite);
VOBJ_ENUM(TColorObjectsFilter, 4, Red, Green, Blue, Yellow);
VOBJ_ENUM(TColorObjectsMode, 3, Full, Background, Stamp);

}  // namespace Kavari
