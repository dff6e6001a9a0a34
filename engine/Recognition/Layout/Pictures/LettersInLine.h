#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// No letter has strokes as thick as its height allows, as bars do, nor as much room between two of them, half way up,
/// nor next to no ink, as outlines of things.
bool MayBeLetter(PIX* shape);

/// The letters, at least so high, of names whose level and upright strokes are all too thick for a font, as in logos.
VObj::CArray<VObj::CRect> FindHeavyNames(PIX* binary, const VObj::CArray<VObj::CRect>& shapes, int32_t least);

/// What tells large letters from drawings, whatever their font: they stand in a line with others. The shapes are those
/// of the page.
bool StandsInLine(PIX* binary, const VObj::CRect& letter, const VObj::CArray<VObj::CRect>& shapes);

/// Dark plates with light letters, each with what else is printed as close to it as the letters of a word are.
VObj::CArray<VObj::CRect> FindPlates(PIX* binary, const VObj::CArray<VObj::CRect>& shapes);

}  // namespace Recognition
