#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// How certain a letter is that the engine didn't read, but that is seen.
constexpr uint8_t SeenConfidence = 95;

/// How many areas of ground a letter surrounds.
int32_t CountHoles(PIX* letter);

/// What a letter makes up by itself.
enum class EAlone { Nothing, Word, Line };

/// What a letter is that an engine takes for another one, as their forms tell. Small letters are those like x, in the
/// same line. Only what makes up its line may be a "1" that was taken for a letter.
char16_t CorrectByForm(char16_t read, PIX* letter, float smallLetterHeight, EAlone alone);

/// The letters whose accents tell them apart from others.
bool MayHaveAccent(char16_t read);

/// The letter with the accent that stands above it; the same one if there is none. An "i" may be a "\u00FC".
char16_t AddAccent(char16_t read, PIX* letter);

}  // namespace Recognition
