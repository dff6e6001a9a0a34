#pragma once

#include "Recognition/Page/Pix.h"

/// The pictures of single letters, small enough for a machine word to hold a row, and where they fit.
namespace Recognition {

/// A row of pixels; the first one is the highest bit.
using CPixelBits = uint64_t;

constexpr CPixelBits FirstPixels(int32_t count) {
    return count <= 0 ? 0 : ~CPixelBits{0} << (64 - std::min(count, 64));
}

/// The pixels from a place on; white outside the picture.
CPixelBits GetPixelBits(PIX* pix, int32_t x, int32_t y);

/// Two pictures of one letter differ by single pixels along its edges. Where pixels differ two by two, a stroke is
/// missing, or a letter stands closed that was open.
class CSpots {
public:
    /// The next row of differences.
    void Add(CPixelBits differences) {
        const CPixelBits pairs = differences & (differences << 1);
        found |= pairs & last;
        last = pairs;
    }
    /// By their first columns.
    CPixelBits Get() const { return found; }

private:
    CPixelBits last = 0;
    CPixelBits found = 0;
};

struct CLetterPicture {
    static constexpr int32_t MostColumns = 60;

    char16_t letter = 0;
    int32_t width = 0;
    /// From the base line downwards.
    int32_t top = 0;
    VObj::CArray<CPixelBits> rows;
    /// How many letters look like that.
    int32_t count = 1;

    int32_t GetHeight() const { return static_cast<int32_t>(rows.size()); }
    CPixelBits GetRow(int32_t y) const { return y >= 0 && y < GetHeight() ? rows[static_cast<std::size_t>(y)] : 0; }
};

bool AreAlike(const CLetterPicture& a, const CLetterPicture& b);

/// Takes the picture of what fills a rectangle; nothing where that can't be told from what is beside it.
VObj::COptional<CLetterPicture> TakePicture(PIX* ink, const VObj::CRect& rect);

/// Makes white what a picture covers, and the pixels around that.
void TakeOut(const CLetterPicture& picture, int32_t x, int32_t y, PIX* ink);

/// Where the first spot of ink begins; -1 if there is none.
int32_t FindFirstSpot(PIX* ink);

}  // namespace Recognition
