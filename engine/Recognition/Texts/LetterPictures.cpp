#include "Recognition/Texts/LetterPictures.h"

#include <algorithm>
#include <bit>

namespace Recognition {

CPixelBits GetPixelBits(PIX* pix, int32_t x, int32_t y) {
    const int32_t width = pixGetWidth(pix);
    if (y < 0 || y >= static_cast<int32_t>(pixGetHeight(pix)) || x >= width || x <= -64) {
        return 0;
    }
    if (x < 0) {
        return GetPixelBits(pix, 0, y) >> -x;
    }
    const l_uint32* const row = GetRow(pix, y);
    const auto get = [&](int32_t word) { return word < pixGetWpl(pix) ? CPixelBits{row[word]} : 0; };
    const int32_t word = x / 32;
    const int32_t shift = x % 32;
    const CPixelBits bits = (get(word) << 32 | get(word + 1)) << shift;
    return (shift > 0 ? bits | get(word + 2) >> (32 - shift) : bits) & FirstPixels(width - x);
}

/// Whether only edges differ when one of them is moved.
static bool AreAlikeWhen(const CLetterPicture& a, const CLetterPicture& b, int32_t right, int32_t down) {
    CSpots spots;
    for (int32_t y = -1; y <= a.GetHeight() && spots.Get() == 0; ++y) {
        spots.Add((a.GetRow(y) >> 1) ^ (b.GetRow(y - down) >> (1 + right)));
    }
    return spots.Get() == 0;
}

bool AreAlike(const CLetterPicture& a, const CLetterPicture& b) {
    if (std::abs(a.width - b.width) > 1 || std::abs(a.GetHeight() - b.GetHeight()) > 1 || std::abs(a.top - b.top) > 1) {
        return false;
    }
    for (int32_t down = -1; down <= 1; ++down) {
        for (int32_t right = -1; right <= 1; ++right) {
            if (AreAlikeWhen(a, b, right, down)) {
                return true;
            }
        }
    }
    return false;
}

static VObj::COptional<CLetterPicture> TakeWhole(PIX* ink, const VObj::CRect& rect) {
    CLetterPicture picture;
    picture.width = Width(rect);
    CPixelBits columns = 0;
    for (int32_t y = rect.top; y < rect.bottom; ++y) {
        const CPixelBits row = GetPixelBits(ink, rect.left - 1, y) & FirstPixels(Width(rect) + 2);
        columns |= row;
        picture.rows.push_back(row << 1);
    }
    const bool isWhole = std::countl_zero(columns) == 1 && std::countr_zero(columns) == 63 - Width(rect) &&
                         picture.rows.front() != 0 && picture.rows.back() != 0;
    return isWhole ? VObj::COptional<CLetterPicture>(std::move(picture)) : std::nullopt;
}

VObj::COptional<CLetterPicture> TakePicture(PIX* ink, const VObj::CRect& rect) {
    if (rect.IsEmpty() || Width(rect) > CLetterPicture::MostColumns) {
        return std::nullopt;
    }
    if (VObj::COptional<CLetterPicture> picture = TakeWhole(ink, rect)) {
        return picture;
    }
    // Another letter may reach above or below this one.
    const CPix near = Cut(ink, Widened(rect, 1, 1));
    const CPix own(
        near ? pixSelectBySize(near.get(), Width(rect), Height(rect), 8, L_SELECT_IF_BOTH, L_SELECT_IF_GTE, nullptr)
             : nullptr);
    return own ? TakeWhole(own.get(), {1, 1, 1 + Width(rect), 1 + Height(rect)}) : std::nullopt;
}

void TakeOut(const CLetterPicture& picture, int32_t x, int32_t y, PIX* ink) {
    for (int32_t row = -1; row <= picture.GetHeight(); ++row) {
        CPixelBits pixels = (picture.GetRow(row - 1) | picture.GetRow(row) | picture.GetRow(row + 1)) >> 1;
        pixels |= pixels << 1 | pixels >> 1;
        for (int32_t column = 0; column < picture.width + 2; ++column) {
            if ((pixels << column & FirstPixels(1)) != 0) {
                pixSetPixel(ink, x - 1 + column, y + row, 0);  // nothing outside
            }
        }
    }
}

int32_t FindFirstSpot(PIX* ink) {
    constexpr int32_t step = 63;  // a spot has two columns
    for (int32_t x = 0; x < static_cast<int32_t>(pixGetWidth(ink)); x += step) {
        CSpots spots;
        for (int32_t y = 0; y < static_cast<int32_t>(pixGetHeight(ink)); ++y) {
            spots.Add(GetPixelBits(ink, x, y));
        }
        if (spots.Get() != 0) {
            return x + std::countl_zero(spots.Get());
        }
    }
    return -1;
}

}  // namespace Recognition
