#pragma once

#include "Imaging/PixView.h"

#include <array>
#include <span>

/// What the image module does with pixels everywhere.
namespace Image {

/// Of 1, 8 or 32 bits, without a palette; never changed.
using CSharedPix = std::shared_ptr<PIX>;

/// Takes over what a function made. It answers null when memory is short; that is raised.
CPix Checked(PIX* made);

/// Raises ERR_IMAGE_TOO_LARGE for colours that would take more than 2 GB, and greys of more than 1 GB. Black and white
/// counts like grey, which previews and analysis make of it.
void CheckSize(EColorType type, int64_t width, int64_t height, VObj::CUnicodeStringView name);
/// To be called when a library that doesn't tell why made nothing of a picture: raises CMemoryException when there is
/// no room for it, and ERR_IMAGE_NOT_READABLE otherwise.
[[noreturn]] void RaiseNotDecoded(EColorType type, VObj::CSize size, VObj::CUnicodeStringView name);
/// New pixels, all zero: white, or black when grey or coloured.
CPix CreatePix(EColorType type, VObj::CSize size);

/// The same pixels, to be changed.
CPix Copy(const PIX* pix);
/// A row of pixels that are being made.
inline uint32_t* GetRow(PIX* pix, int32_t y) {
    return pixGetData(pix) + std::ptrdiff_t{y} * pixGetWpl(pix);
}

/// Red, green and blue.
using CChannels = std::array<int32_t, 3>;
inline CChannels GetChannels(uint32_t pixel) {
    return {static_cast<int32_t>(pixel >> 24), static_cast<int32_t>(pixel >> 16 & 0xFF),
            static_cast<int32_t>(pixel >> 8 & 0xFF)};
}
inline uint32_t JoinChannels(const CChannels& channels) {
    return static_cast<uint32_t>(channels[0]) << 24 | static_cast<uint32_t>(channels[1]) << 16 |
           static_cast<uint32_t>(channels[2]) << 8;
}
/// A row of colours from three bytes for each pixel, red first, and back.
void PackColors(const uint8_t* bytes, int32_t width, uint32_t* words);
void UnpackColors(const uint32_t* words, int32_t width, uint8_t* bytes);

/// What shows all colours of a palette.
EColorType FindType(std::span<const uint32_t> palette);
/// Sets a pixel of a new picture to a colour that suits its type.
inline void PutPixel(PIX* pix, int32_t x, int32_t y, uint32_t color) {
    uint32_t* const row = GetRow(pix, y);
    switch (pixGetDepth(pix)) {
        case 1:
            if (color == 0) {
                SET_DATA_BIT(row, x);
            }
            break;
        case 8:
            SET_DATA_BYTE(row, x, color >> 24);
            break;
        default:
            row[x] = color;
    }
}

/// Whether any pixel of a black-and-white picture is black.
bool HasInk(const PIX* pix);
EColorType GetType(const PIX* pix);
VObj::CSize GetSize(const PIX* pix);
/// Makes any decoded picture one of the three types. Transparent pixels lie on white.
CPix Simplify(CPix decoded);
/// Black and white by a level that follows the ground from place to place.
CPix Convert(const PIX* pix, EColorType type);
CPix Binarize(const PIX* pix, int32_t threshold);

/// To be called once, before the first picture.
void PrepareImageLibrary();

}  // namespace Image
