#pragma once

#include <TextLayout/RecognizedText.h>

#include <span>

namespace Recognition {

/// What tills print is mended by what it can only be: amounts have figures and no blanks, also "RM7. OO" and "(0.28",
/// and the sign behind the rate of a tax is "%", also in "@X" for "0%". The other texts of a page tell what stands
/// before its amounts, and which rates there are.
void RestoreAmounts(std::span<TextLayout::CRecognizedText* const> texts);

}  // namespace Recognition
