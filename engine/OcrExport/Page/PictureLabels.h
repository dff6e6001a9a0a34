#pragma once

#include <TextLayout/IPageData.h>
#include <TextLayout/ITextStorage.h>

namespace OcrExport {

/// What the page's PDF file writes in the pictures of the layout, and in no text beside them: each picture's words as a
/// text under its id. Null where there are none. What was painted over is gone from them.
VObj::CPtr<TextLayout::ITextStorage> ReadPictureLabels(TextLayout::IPageData& data);

}  // namespace OcrExport
