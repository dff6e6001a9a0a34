#pragma once

#include <TextLayout/RecognizedText.h>

#include <span>

namespace Recognition {

/// Small points of numbers are taken for commas. Where nearly all numbers of a table have points before their decimals,
/// the others get them, too, and thousands have commas.
void RestoreDecimalPoints(std::span<TextLayout::CRecognizedText* const> cells);

/// A "0" alone in its cell is taken for a letter. Numbers above and below it tell what it is.
void RestoreLoneZeros(std::span<TextLayout::CRecognizedText* const> cells);

}  // namespace Recognition
