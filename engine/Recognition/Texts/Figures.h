#pragma once

#include "Recognition/Texts/ReadWord.h"

/// No dictionary has numbers, codes and units: only their own forms, and what stands beside them, tell how they go.
namespace Recognition {

/// Which of some letters or figures the engine finds so likely, from 0 to 100, where it has read something else; 0 if
/// none.
char16_t FindOtherReading(const TextLayout::CRecognizedText& text, std::size_t letter, VObj::CUnicodeStringView some,
                          uint8_t leastQuality);

/// Of a word whose letters have got their places, and are the right ones but for those that are figures.
void RestoreFigures(CReadWord& word);

/// Mends codes and units that consist of several words, as "SA46 0BX" and "20 l".
void RestoreCodes(TextLayout::CRecognizedText& text);

}  // namespace Recognition
