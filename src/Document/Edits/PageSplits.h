#pragma once

#include "Document/Edits/ImageEditor.h"

#include <Kavari/IImageOperationData.h>

/// Edits that may make several pages of one, and the turn that sets pages upright, which goes together with them.
namespace Kavari::ImageEdits {

/// One page for each rectangle, at least one.
CImageResults Split(CImageEditor& editor, const CSplitImageOperationData& params);

CImageResults SplitDoublePage(CImageEditor& editor);
CImageResults CorrectOrientation(CImageEditor& editor);
CImageResults CorrectOrientationAndSplitDoublePage(CImageEditor& editor);

/// The page as it is, then each of the business cards on it, straight and upright.
CImageResults SplitBusinessCards(CImageEditor& editor);

}  // namespace Kavari::ImageEdits
