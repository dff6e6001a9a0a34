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
    /// A palette may turn out to have colours.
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

/// Formats of single pages: BMP, GIF, JPEG, JPEG 2000, PCX, PNG, PNM, WebP. The first bytes tell.
EFileFormat RecognizeFormat(std::span<const uint8_t> bytes);
/// What is none of these formats raises ERR_IMAGE_NOT_READABLE with the name, and so does a beginning of a file that
/// ends before all was told. A size beyond reason raises ERR_IMAGE_TOO_LARGE before memory is taken for it.
CEncodedHeader ReadHeader(std::span<const uint8_t> bytes, VObj::CUnicodeStringView name);
/// A damaged JPEG becomes a picture as far as it can be read. `isDamaged` may be null.
CPix Decode(std::span<const uint8_t> bytes, VObj::CUnicodeStringView name, bool* isDamaged = nullptr);
/// Grey is always taken from the light that the file holds, never from decoded colours, which differ a little.
CPix DecodeJpegGray(std::span<const uint8_t> bytes, VObj::CUnicodeStringView name);
/// A quarter or an eighth of the size, in a fraction of the time.
CPix DecodeJpegReduced(std::span<const uint8_t> bytes, int32_t reduction, VObj::CUnicodeStringView name,
                       bool* isDamaged = nullptr);

/// BMP, GIF, JPEG, JPEG 2000 or PNG. The quality, 1 to 100, is for those that lose something.
VObj::CBytes Encode(const PIX* pix, EFileFormat format, int32_t quality);
/// Without a loss, and fast.
VObj::CBytes EncodePng(const PIX* pix);
/// The pixels of a file whose parts are whole. Null unless they are grey or colours of 8 bits, one row after the other.
CPix DecodePlainPng(std::span<const uint8_t> png, VObj::CSize size);

/// A bitmap as memory and files hold it, behind the file's own header. Resolutions stand in the pixels.
CPix DecodeDib(std::span<const uint8_t> dib, int64_t pixelsAt, VObj::CUnicodeStringView name);

}  // namespace Image
