#pragma once

#include "OcrExport/Page/PageReading.h"

#include <Export/IExporter.h>

namespace OcrExport {

/// A page of nothing but what was selected of another one, in the order of the items. An element that has been deleted
/// since is left out; one that the layout doesn't have is an internal error.
CPage ReadSelection(const DocumentProcessing::ILayout& layout, const VObj::CArray<Export::CClipboardItem>& items,
                    const CReadingRules& rules);

}  // namespace OcrExport
