#pragma once

#include "OcrExport/Files/PackedPicture.h"

namespace OcrExport {

/// Letters of one colour, as black on white.
struct CLetters {
    Kavari::CBlockColor color = Kavari::BlackColor;
    Image::CPix pixels;
};

/// Letters are given as black on white, with the picture that they were found on. Most pages are written in one colour,
/// which comes first; there are 16 at most.
VObj::CArray<CLetters> DivideByColor(const CPage& page, const PIX* picture, Image::CPix letters);

/// The layer that most letters in a rectangle belong to; null when there are none.
const CLetters* FindLayerOf(const VObj::CArray<CLetters>& layers, const VObj::CRect& rect);

/// How light a pixel of a picture in grey or colours is.
uint32_t GetLight(const uint32_t* row, int32_t x, bool isColored);

}  // namespace OcrExport
