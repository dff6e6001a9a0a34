#pragma once

#include "Imaging/Pix.h"

#include <VObj/Files/MemoryFile.h>

#include <span>

/// PCX, and DCX, which is up to 1023 of them in one file. All numbers are little-endian:
///
///     10, version, encoding, bits   uint8 each; the encoding is 0 for none, or 1 for runs; 1, 2, 4 or 8 bits for a
///                                   pixel of a plane
///     edges                         uint16 each: left, top, right, bottom; the last two belong to the image
///     resolutions                   uint16 each
///     palette                       16 times red, green, blue
///     0, planes                     uint8 each
///     row size                      uint16, of one plane
///     ...                           up to 128 bytes
///     rows                          from the top down, each with all its planes
///     12, palette                   256 times red, green, blue, at the end of the file, for one plane of 8 bits
namespace Image {

struct CPcxHeader {
    EColorType type{};
    VObj::CSize size;
    int32_t horizontalResolution = 0;
    int32_t verticalResolution = 0;
};
/// Whether a file begins as such pictures do.
bool IsPcx(std::span<const uint8_t> bytes);
CPcxHeader ReadPcxHeader(std::span<const uint8_t> bytes, VObj::CUnicodeStringView name);
/// What is damaged raises ERR_IMAGE_NOT_READABLE with the name.
CPix DecodePcx(std::span<const uint8_t> bytes, VObj::CUnicodeStringView name);
/// Without a loss.
VObj::CBytes EncodePcx(const PIX* pix);

struct CFilePart {
    int64_t begin = 0;
    int64_t size = 0;
};
inline constexpr std::size_t MostDcxPages = 1023;
/// A mark, and the places of the pages with a 0 behind them.
inline constexpr std::size_t DcxHeadSize = 4 * (MostDcxPages + 2);
/// Where the pages of a DCX file lie that begins with these bytes; none for another file.
VObj::CArray<CFilePart> FindDcxPages(std::span<const uint8_t> head, int64_t fileSize);
VObj::CBytes JoinDcxPages(std::span<const VObj::CBytes> pages);

}  // namespace Image
