#pragma once

#include <TextLayout/IPageData.h>
#include <TextLayout/ITextStorage.h>

namespace OcrExport {

/// What is written in the pictures of the layout, and in no text beside them: each picture's words as a text under its
/// id. The page's PDF file has them, or recognition has read them. What was painted over is gone from them.
VObj::CPtr<TextLayout::ITextStorage> ReadPictureLabels(TextLayout::IPageData& data);

}  // namespace OcrExport
