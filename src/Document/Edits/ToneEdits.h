#pragma once

#include "Document/Edits/ImageEditor.h"

#include <Kavari/IImageOperationData.h>

/// Edits of colours, brightness and noise. Nothing on the picture moves.
namespace Kavari::ImageEdits {

CImageEdit Invert();
/// Inverts a picture that is light on dark.
CImageResults CorrectInversion(CImageEditor& editor);

CImageEdit DiscardToBlackAndWhite();
CImageEdit BinarizeWithDithering(const CBinarizeWithDitheringImageOperationData& params);
/// Takes colours away that the picture doesn't need.
CImageEdit CorrectColority();

CImageEdit CorrectShadowsHighlights();
CImageEdit CorrectBrightnessContrast(const CBrightnessContrastImageOperationData& params);
CImageEdit AdjustLevels(const CAdjustLevelsImageOperationData& params);
CImageEdit EnhanceLocalContrast();
/// Not for black-and-white pictures.
CImageEdit EqualizeBrightness(const CEqualizeBrightnessImageOperationData& params);
/// Reduces the noise first, unless that was done before.
CImageResults WhitenBackground(CImageEditor& editor);

CImageEdit ReduceIsoNoise(const CReduceIsoNoiseImageOperationData& params);
CImageEdit RemoveNoise(const CRemoveNoiseImageOperationData& params);
CImageEdit RemoveMotionBlur(const CMotionBlurImageOperationData& params);
CImageEdit RemoveScannerShadow();
CImageEdit SmoothTexture();
/// Not for black-and-white pictures.
CImageEdit SmoothImage(const CSmoothImageImageOperationData& params);

}  // namespace Kavari::ImageEdits
