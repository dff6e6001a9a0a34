#pragma once

#include "Recognition/Texts/ReadWord.h"

/// The engine's frames are wrong for one letter in eight. The shapes of the ink tell better where letters stand.
namespace Recognition {

/// The shapes of a place from left to right; dots and accents belong to what is above or below them.
VObj::CArray<VObj::CRect> FindLetterShapes(PIX* ink, const VObj::CRect& place);

/// Finds the shapes of a word. Where it has as many as letters, each letter gets the place of its own.
void PlaceLetters(CReadWord& word);

/// Gives the letters of all other words their places, as far as their widths are known: the engine's are wrong for most
/// that touch each other or have come apart.
void DivideInk(CReadWord& word);

/// Lets the figures and letters of a word reach down as far as its others, also where worn print has lost their feet.
/// Raised ones are found before, and the engine never sees them.
void StandOnLine(CReadWord& word);

/// The shape in the place of a letter, once letters have their places; the end where that isn't clear.
VObj::CArray<VObj::CRect>::const_iterator FindShapeOf(const CReadWord& word, const CReadLetter& letter);

}  // namespace Recognition
