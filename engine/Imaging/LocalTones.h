#pragma once

#include "Imaging/Pix.h"

/// Changes of light and dark that differ from place to place.
namespace Image {

/// Numbers for the squares of an image, read between their middles.
struct CGrid {
    /// The side of a square, in pixels.
    int32_t step = 1;
    VObj::CSize size;
    VObj::CArray<float> values;

    float At(int32_t x, int32_t y) const { return values[static_cast<std::size_t>(y * size.width + x)]; }
};

/// One grid for a grey image, three for a coloured one.
using CGrids = VObj::CArray<CGrid>;

/// Black-and-white images have no light and shade, and small ones show no paper. What follows is for others.
bool HasTones(const PIX* pix);
/// The lightness of places, whatever is there, without letters.
CGrids MeasureGround(const PIX* pix);
/// That of the paper. Pictures and what lies around it are passed over, so that it changes slowly everywhere.
CGrids MeasurePaper(const PIX* pix);
/// How much darker than the paper things are, from 0 to 1.
struct CContrast {
    /// Letters. Places without any have what is usual around them; on an empty page it is 1 everywhere.
    CGrid ink;
    /// The paper's own specks and noise.
    float grain = 0;
};
CContrast MeasureContrast(const PIX* pix);
/// The level that nine tenths of the squares don't reach.
float GetLightest(const CGrid& grid);

/// A level becomes level * factor + shift.
struct CLocalTones {
    CGrids factors;
    /// None when nothing is added.
    CGrids shifts = {};
    /// What would become lighter stays.
    bool onlyDarkens = false;
};
CPix Apply(const PIX* pix, const CLocalTones& tones);

}  // namespace Image
