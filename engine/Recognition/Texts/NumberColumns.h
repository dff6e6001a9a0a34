#pragma once

#include <TextLayout/RecognizedText.h>

namespace Recognition {

/// Corrects the cells of a table's column, which are given from top to bottom. A "1" that stands nearly alone is taken
/// for a letter like "I", as nothing beside it tells what it is. The other cells do: they are mostly written alike.
void RestoreOnes(const VObj::CArray<TextLayout::CRecognizedText*>& column);

}  // namespace Recognition
