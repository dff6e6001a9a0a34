#pragma once

#include "Document/Image/PreparedImageInfo.h"

#include <Kavari/IImageOperationData.h>

namespace Kavari {

class IProcessingCallback;

/// Edits a page's picture and answers what became of it: one picture, or several when the page was split. The page
/// itself stays as it is. Nothing when the callback, which may be null, has cancelled the edit.
VObj::CArray<CPreparedImageInfo> RunImageOperation(IPageProcessingData& page, TImageOperation operation,
                                                   const IImageOperationData* parameters,
                                                   IProcessingCallback* callback);

}  // namespace Kavari
