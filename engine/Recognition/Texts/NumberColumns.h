#pragma once

#include <TextLayout/RecognizedText.h>

namespace Recognition {

/// Corrects the cells of a table's column, which are given from top to bottom. Figures that stand nearly alone are
/// taken for letters like "I" and "A", as nothing beside them tells what they are. The other cells do: they are mostly
/// written alike.
void RestoreNumbers(const VObj::CArray<TextLayout::CRecognizedText*>& column);

}  // namespace Recognition
