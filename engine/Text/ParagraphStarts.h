#pragma once

#include <TextLayout/RecognizedText.h>

namespace TextLayout {

/// Tells of each line of a recognised text whether it begins a paragraph, as the first one always does. What counts are
/// the places of lines and words, the size and weight of their letters, and how sentences and items of lists begin and
/// end.
VObj::CArray<bool> FindParagraphStarts(const CRecognizedText& text);

}  // namespace TextLayout
