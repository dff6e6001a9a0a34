#pragma once

#include "Recognition/Texts/ReadWord.h"

namespace Recognition {

/// Arrows to the left or right in lines of text, as between the names of menus. The engine takes them for dashes and
/// other signs. They are told by their shapes.
VObj::CArray<CReadLetter> FindArrows(PIX* ink, VObj::CArray<VObj::CRect> shapes, int32_t resolution);

/// Whether a sign is a triangle that points to the right, whatever it has inside.
bool IsTriangle(PIX* sign);
/// Those in lines of text, as before the entries of a form and those of a list that runs on. The lines of empty ones
/// are thin, and often pale.
VObj::CArray<CReadLetter> FindTriangles(PIX* page, PIX* pale, int32_t resolution);

}  // namespace Recognition
