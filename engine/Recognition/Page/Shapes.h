#pragma once

#include "Recognition/Page/Pix.h"

/// Connected areas of black, most of them letters.
namespace Recognition {

/// The frames of all shapes. Pixels that only touch at a corner belong together, but not with 4 neighbours.
VObj::CArray<VObj::CRect> FindShapes(PIX* binary, int32_t neighbours = 8);

/// The frame of all that is black in a place; empty without any.
VObj::CRect FindInked(PIX* binary, const VObj::CRect& place);

/// The longest row of columns of a place in which nothing is black; empty without any.
VObj::CInterval FindWidestGap(PIX* binary, const VObj::CRect& place);

/// A shape alone, without others inside its frame.
CPix CutShape(PIX* binary, const VObj::CRect& shape);

/// What is black in bricks of that size, such as lines. The library finds the same in ten times the time.
CPix FindBricks(PIX* binary, int32_t width, int32_t height);

/// The ground behind all dark strokes that have no room for such a brick. This, too, takes the library much longer.
CPix CloseGray(PIX* gray, int32_t width, int32_t height);

/// Letters are hardly ever smaller in print.
inline int32_t LeastLetterHeight(int32_t resolution) {
    return resolution / 30;
}

/// How many of them have the size of letters, which on signs and posters are up to four inches tall.
int32_t CountLetters(PIX* binary, int32_t resolution);
int32_t CountSignLetters(PIX* binary, int32_t resolution);

/// Shapes that stand beside each other, as the letters of a line do, with how many they are.
struct CShapeRow {
    VObj::CRect rect;
    int32_t count = 0;
};
VObj::CArray<CShapeRow> FindRows(VObj::CArray<VObj::CRect> shapes);
/// How many stand as close beside two others as the letters of a word do. Below each other, hardly any are so close.
int32_t CountInWords(VObj::CArray<VObj::CRect> shapes);

/// How many are about as tall as the letters of a text, and no wider.
std::ptrdiff_t CountAlike(const VObj::CArray<VObj::CRect>& shapes, int32_t height);

/// The height that divides the inked area into halves: that of the letters, whatever the number of specks.
int32_t MeasureLetters(VObj::CArray<VObj::CRect> shapes);

/// The same told by their number, whatever the size of headings, frames and covered pictures. Less than that is no
/// letter.
int32_t MeasureUsualLetters(VObj::CArray<VObj::CRect> shapes, int32_t least);

/// A dark area without the lines of text above and below that have grown together with it.
VObj::CRect WithoutText(PIX* dark, VObj::CRect area);

}  // namespace Recognition
