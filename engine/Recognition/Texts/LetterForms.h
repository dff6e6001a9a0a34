#pragma once

#include "Recognition/Page/Pix.h"

#include <algorithm>

namespace Recognition {

/// How certain a letter is that the engine didn't read, but that is seen.
constexpr uint8_t SeenConfidence = 95;

/// The columns between which some rows of a letter are black; the rows are given in hundredths of its height.
struct CExtent {
    int32_t left = INT32_MAX;
    int32_t right = -1;

    /// 0 where nothing is black.
    int32_t GetWidth() const { return std::max(right - left + 1, 0); }
};
CExtent GetExtent(PIX* letter, int32_t top, int32_t bottom);

/// Whether a stroke that rises to the right crosses a stem in its middle, as in "\u0142".
bool IsCrossedL(PIX* letter);

/// Whether its stem goes on below the line, where a "u" has nothing, and it is open above, where a "p" is round: a
/// "\u00B5" does so.
bool IsMicro(PIX* letter);

/// How many areas of ground a letter surrounds.
int32_t CountHoles(PIX* letter);

/// Whether a figure without holes has a stem at its upper left and none below it, as only a five has.
bool IsFive(PIX* letter);

/// Whether a raised letter is open at its left: "\u00AA" is, and "\u00BA" is not.
bool IsRaisedA(PIX* letter);

/// What a letter makes up by itself.
enum class EAlone { Nothing, Word, Line };

/// What a letter is that an engine takes for another one, as their forms tell. Small letters are those like x, in the
/// same line. Only what makes up its line may be a "1" that was taken for a letter.
char16_t CorrectByForm(char16_t read, PIX* letter, float smallLetterHeight, EAlone alone);

/// The fraction that a shape shows, as "\u00BD"; 0 if there is none.
char16_t FindFraction(PIX* shape);

}  // namespace Recognition
