#pragma once

#include "Recognition/Texts/ReadWord.h"

#include <span>

/// Letters like "x" look the same small and large: only their height tells which they are.
namespace Recognition {

/// Of a word whose letters stand where their rectangles say.
void RestoreCase(std::span<CReadLetter> word);

/// Of such a word where the engine is in doubt about a letter as high as its capitals, as the "W" of "kWh".
void RestoreCapitals(CReadWord& word);

/// Of letters that stand alone, as in "35 x 50": the others of their line tell how high small ones are.
void RestoreLoneCase(TextLayout::CRecognizedText& text);

/// Of a table's cells that hold a single letter: the other cells tell how high small ones are.
void RestoreCase(const VObj::CArray<TextLayout::CRecognizedText*>& cells);

/// An "I" without serifs is taken for an "l" where it begins a name, as "Iestyn". But in most fonts it is lower than
/// the tall letters of its line.
void RestoreFirstI(TextLayout::CRecognizedText& text);

}  // namespace Recognition
