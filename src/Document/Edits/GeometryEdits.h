#pragma once

#include "Document/Edits/ImageEditor.h"

#include <Kavari/IImageOperationData.h>

/// Edits after which things lie elsewhere on the picture, or measure otherwise.
namespace Kavari::ImageEdits {

CImageEdit TurnClockwise();
CImageEdit TurnUpsideDown();
CImageEdit TurnCounterClockwise();
CImageEdit Rotate(const CRotateImageOperationData& params);
/// Left becomes right.
CImageEdit FlipHorizontally();
CImageEdit FlipVertically();

CImageEdit Deskew(const CDeskewImageOperationData& params);
CImageEdit StraightenTextLines();
CImageEdit RemoveGeometricalDistortions();

CImageEdit Crop(const CCropImageOperationData& params);
CImageEdit CropAutomatically();
CImageResults CorrectPerspective(CImageEditor& editor, const CPerspectiveImageOperationData& params);

/// Two different resolutions are an internal error.
CImageEdit CorrectResolution(const CResolutionImageOperationData& params);
CImageResults CorrectResolutionAutomatically(CImageEditor& editor, const CResolutionImageOperationData& params);
/// The size is in millimetres. No operation has such parameters: for callers who know the size of the paper.
CImageEdit OverrideImageSize(VObj::CSize size);

}  // namespace Kavari::ImageEdits
