#pragma once

#include "Recognition/Texts/ReadWord.h"

#include <TextLayout/RecognizedText.h>

/// The models that read know nothing of fonts, so the black pixels of each word are measured. It takes 2 % of the time
/// that reading does.
namespace Recognition {

TextLayout::CWordLook MeasureLook(PIX* word);

/// How wide the feet of its upright strokes are, in hundredths of the strokes: 100 without serifs, 150 to 250 with
/// them, 0 when no letter tells.
int32_t MeasureFeet(const CReadWord& word);

/// The black pixels of a word, as wide as its strokes are on the grey page: those of light ink lose their edges where
/// only half of black counts.
CPix FindWholeStrokes(CPix word, PIX* gray);

/// Whether a word of one letter is the dot before an item of a list, which is often taken for an "e": no letter is
/// black all over.
bool IsBullet(const TextLayout::CWordLook& look);

}  // namespace Recognition
