#pragma once

#include "Recognition/Page/Pix.h"

#include <functional>

namespace Recognition {

/// Whether the grey picture of a sign that stands alone is no letter.
using CIsPicture = std::function<bool(PIX*)>;

/// Small pictures in lines of text, as the telephone before a number, among the shapes of a grey page. They stand there
/// like words, at the beginning or apart from those before them, and the engine takes them for letters.
VObj::CArray<VObj::CRect> FindSmallPictures(PIX* page, PIX* pale, VObj::CArray<VObj::CRect> shapes, int32_t resolution,
                                            const CIsPicture& isPicture);
/// Those of a page that has nothing else, from top to bottom; else none.
VObj::CArray<VObj::CRect> FindLonePictures(PIX* page, PIX* pale, VObj::CArray<VObj::CRect> shapes, int32_t resolution,
                                           const CIsPicture& isPicture);

}  // namespace Recognition
