#pragma once

#include "Document/Edits/ImageEditor.h"

#include <Kavari/IImageOperationData.h>

namespace Kavari {

/// Makes a page's picture anew from its source, with all that the options for image preprocessing want done to it: one
/// page, or several when the source shows several. A page that has been through this stays as it is.
///
/// Where changes of the geometry are forbidden, the picture stays as large and as it lies.
CImageResults PreprocessImage(CImageEditor& editor, const CPreprocessImageOperationData& params,
                              bool forbidGeometryChanges);

}  // namespace Kavari
