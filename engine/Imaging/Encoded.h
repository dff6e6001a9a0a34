#pragma once

#include "Imaging/Pix.h"

#include <Image/IImageFileFormat.h>

#include <VObj/Files/MemoryFile.h>

#include <span>

/// Pictures as the bytes of a common file format.
namespace Image {

/// What the head of a file tells.
struct CEncodedHeader {
    EFileFormat format = EFileFormat::Unknown;
    EColorType type{};
    VObj::CSize size;
    /// 0 when the file tells none.
    int32_t horizontalResolution = 0;
    int32_t verticalResolution = 0;
    /// As cameras count: 1 is upright. 0 when the file doesn't say.
    int32_t exifOrientation = 0;
    /// Whether the bytes may be kept in place of the pixels: a plain JPEG of grey or colours.
    bool canStay = false;
};

/// Formats of single pages: BMP, GIF, JPEG, JPEG 2000, PNG, PNM, WebP. What is none of them raises
/// ERR_IMAGE_NOT_READABLE with the name, and a size beyond reason ERR_IMAGE_TOO_LARGE before memory is taken for it.
CEncodedHeader ReadHeader(std::span<const uint8_t> bytes, VObj::CUnicodeStringView name);
/// The pixels in the type of the header.
CPix Decode(std::span<const uint8_t> bytes, VObj::CUnicodeStringView name);
/// Grey is always taken from the light that the file holds, never from decoded colours, which differ a little.
CPix DecodeJpegGray(std::span<const uint8_t> bytes, VObj::CUnicodeStringView name);
/// A quarter or an eighth of the size, in a fraction of the time.
CPix DecodeJpegReduced(std::span<const uint8_t> bytes, int32_t reduction, VObj::CUnicodeStringView name);

/// BMP, GIF, JPEG, JPEG 2000 or PNG. The quality, 1 to 100, is for those that lose something.
VObj::CBytes Encode(const PIX* pix, EFileFormat format, int32_t quality);
/// Without a loss, and fast.
VObj::CBytes EncodePng(const PIX* pix);

/// A bitmap as memory and files hold it, behind the file's own header. Resolutions stand in the pixels.
CPix DecodeDib(std::span<const uint8_t> dib, int64_t pixelsAt, VObj::CUnicodeStringView name);

}  // namespace Image
