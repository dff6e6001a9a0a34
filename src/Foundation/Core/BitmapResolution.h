#pragma once

#include <cstdint>
#include <span>

/// Bitmaps that hosts hand over in memory, and their resolution in dots per inch.
namespace Ravik {

/// A packed bitmap begins with this header. All numbers are little-endian.
struct CDibHeader {
    uint32_t size;
    int32_t width;
    int32_t height;
    uint16_t planes;
    uint16_t bitCount;
    uint32_t compression;
    uint32_t imageSize;
    int32_t horizontalPixelsPerMetre;
    int32_t verticalPixelsPerMetre;
    uint32_t usedColors;
    uint32_t importantColors;
};

/// The header of a packed bitmap. Fewer bytes than a header raise ERR_NO_GDI_RESOURCE.
CDibHeader GetDibHeader(std::span<const uint8_t> dib);
/// The header that describes a bitmap object: of 32 bytes for one that belongs to a device, which
/// has no resolution, or of 104 bytes for one in memory. Any other size raises ERR_NO_GDI_RESOURCE.
CDibHeader GetBitmapHeader(std::span<const uint8_t> bitmap);

/// Dots per inch, rounded up; 0 when the bitmap does not say. A negative resolution is an internal
/// error.
int32_t GetDibHorizontalResolution(std::span<const uint8_t> dib);
int32_t GetDibVerticalResolution(std::span<const uint8_t> dib);
int32_t GetBitmapHorizontalResolution(std::span<const uint8_t> bitmap);
int32_t GetBitmapVerticalResolution(std::span<const uint8_t> bitmap);

}  // namespace Ravik
