#pragma once

#include "Document/Edits/ImageEditor.h"

#include <Kavari/IImageOperationData.h>

/// Edits of what stands on the picture: specks, marks, parts that are painted over. Nothing moves.
namespace Kavari::ImageEdits {

CImageEdit Despeckle(const CDespeckleImageOperationData& params);
/// Fills the rectangle with the colour that is around it.
CImageEdit Erase(const CEraseImageOperationData& params);
CImageEdit ModifyRegions(const CModifyRegionsImageOperationData& params);
/// No operation of its own: for callers who have a region to hide.
CImageEdit PaintRegion(const Image::IRegion& region, CBlockColor color);

CImageEdit RemoveColorMarks(const CRemoveColorMarksImageOperationData& params);
/// The same; `marks` gets what was taken away when the edit is run.
CImageEdit SplitColorLayers(const CRemoveColorMarksImageOperationData& params, VObj::CPtr<Image::IImage>* marks);
/// For colour pictures only.
CImageEdit RemoveColorObjects(const CRemoveColorObjectsImageOperationData& params);

// Take away the form from what was filled in. The layout no longer fits.

CImageEdit FilterFixedForms(const CTemplateFilterFixedFormsOperationData& params);
CImageEdit FilterVariableForms(const CVariableFilterFixedFormsOperationData& params);

}  // namespace Kavari::ImageEdits
