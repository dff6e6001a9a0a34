#pragma once

#include "Recognition/Texts/ReadWord.h"

/// The dashes and underscores of a word, which the engine loses, counts wrong, or takes for blanks and points.
namespace Recognition {

/// In "2145_1" it loses the stroke, or takes it for a point, and of two it reads one.
void TellUnderscores(CReadWord& word);
/// Adds those that it has left out before the first letter of a word, or behind the last.
void AddOuterDashes(CReadWord& word);
/// Tells hyphens from dashes by their length, as in "2010\u20132020", and counts them.
void TellDashes(CReadWord& word);
/// Adds those that it has taken for the blank behind a word.
void AddStrokesBehind(CReadWord& word);

}  // namespace Recognition
