#pragma once

#include "Recognition/Page/Pix.h"
#include "Recognition/Texts/UnknownWords.h"

#include <TextLayout/RecognizedText.h>

/// Where lines of a block are much larger or smaller than its others, the engine may leave them out, as the title above
/// a notice. It reads them when they stand alone. It also takes lines for dirt that only have a sign or two.
namespace Recognition {

/// Heights that divide the lines that were read from those that were left out, or that were taken for one line with
/// them; none when all were read.
VObj::CArray<int32_t> DivideAtLostLines(PIX* ink, const TextLayout::CRecognizedText& text, int32_t resolution);

/// Adds lines of the whole block's text that the engine has left out when it read its parts.
void AddLostLines(const TextLayout::CRecognizedText& whole, TextLayout::CRecognizedText& text);

/// The lines of a block that the engine hasn't read, and that have nothing but three points, or a few signs as large as
/// letters, such as the "}" that ends code.
VObj::CArray<VObj::CRect> FindLinesOfSigns(PIX* ink, const TextLayout::CRecognizedText& text);

/// Has them read alone, and adds them to the text of their block where they stand. What has no bracket may be dirt.
/// False when it was stopped.
bool ReadLinesOfSigns(const VObj::CArray<VObj::CRect>& lines, const CReadAlone& read,
                      TextLayout::CRecognizedText& text);

}  // namespace Recognition
