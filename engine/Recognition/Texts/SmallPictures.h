#pragma once

#include "Recognition/Page/Pix.h"

#include <functional>

namespace Recognition {

/// How sure it is that the grey picture of a sign that stands alone is no letter, in percent.
using CMeasurePicture = std::function<int32_t(PIX*)>;

/// Small pictures in lines of text, as the telephone before a number, among the shapes of a grey page. They stand there
/// like words, at the beginning or apart from those before them, and the engine takes them for letters.
VObj::CArray<VObj::CRect> FindSmallPictures(PIX* page, PIX* pale, VObj::CArray<VObj::CRect> shapes, int32_t resolution,
                                            const CMeasurePicture& measure);
/// Those of a page that has nothing else, from top to bottom; else none.
VObj::CArray<VObj::CRect> FindLonePictures(PIX* page, PIX* pale, VObj::CArray<VObj::CRect> shapes, int32_t resolution,
                                           const CMeasurePicture& measure);

/// Thick bars before headings, from their tops down to what the letters stand on. The engine takes them for signs, and
/// they look like lines between texts.
VObj::CArray<VObj::CRect> FindBarsInLines(PIX* pale, VObj::CArray<VObj::CRect> shapes, int32_t resolution);
/// The one in a place that has nothing else, as the cell beside a heading.
VObj::COptional<VObj::CRect> FindLoneBar(PIX* pale, int32_t resolution);

}  // namespace Recognition
