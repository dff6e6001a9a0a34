#pragma once

#include "Recognition/Texts/ReadWord.h"

#include <TextLayout/RecognizedText.h>

/// The models that read know nothing of fonts, so the black pixels of each word are measured. It takes 2 % of the time
/// that reading does.
namespace Recognition {

/// How wide the strokes of a word are, in thousandths of its height.
int32_t MeasureStem(PIX* word);

/// How far its letters lean, in degrees, as far as these don't have strokes that always do.
int32_t MeasureSlant(const CReadWord& word);

/// How wide the feet of its upright strokes are, in hundredths of the strokes: 100 without serifs, 150 to 250 with
/// them, 0 when no letter tells.
int32_t MeasureFeet(const CReadWord& word);

/// Whether a word of one letter is the dot before an item of a list, which is often taken for an "e": no letter is
/// black all over.
bool IsBullet(const TextLayout::CWordLook& look);

}  // namespace Recognition
