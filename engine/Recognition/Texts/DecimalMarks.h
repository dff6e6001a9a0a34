#pragma once

#include <TextLayout/RecognizedText.h>

#include <span>

namespace Recognition {

/// Small points of numbers are taken for commas. Where nearly all numbers of a table have points before their decimals,
/// the others get them, too, and thousands have commas.
void RestoreDecimalPoints(std::span<TextLayout::CRecognizedText* const> cells);

/// The marks of "1.020.94" can't both be points. The other amounts of a page tell which stands before decimals.
void TellMarksOfAmounts(std::span<TextLayout::CRecognizedText* const> texts);

/// A "0" or "1" alone in its cell is taken for a letter. Numbers above and below it tell what it is.
void RestoreLoneFigures(std::span<TextLayout::CRecognizedText* const> cells);

}  // namespace Recognition
