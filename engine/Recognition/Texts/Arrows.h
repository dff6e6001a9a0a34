#pragma once

#include "Recognition/Texts/ReadWord.h"

namespace Recognition {

/// Arrows to the left or right in lines of text, as between the names of menus. The engine takes them for dashes and
/// other signs. They are told by their shapes.
VObj::CArray<CReadLetter> FindArrows(PIX* ink, VObj::CArray<VObj::CRect> shapes, int32_t resolution);

}  // namespace Recognition
