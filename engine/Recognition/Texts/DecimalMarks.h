#pragma once

#include <TextLayout/RecognizedText.h>

#include <span>

namespace Recognition {

/// Small points of numbers are taken for commas. Where nearly all numbers of a table have points before their decimals,
/// the others get them, too.
void RestoreDecimalPoints(std::span<TextLayout::CRecognizedText* const> cells);

}  // namespace Recognition
