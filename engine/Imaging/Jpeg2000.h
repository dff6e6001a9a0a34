#pragma once

#include "Imaging/Pix.h"

#include <VObj/Files/MemoryFile.h>

#include <span>

/// JPEG 2000 pictures, with levels of any number of bits, as archives keep them.
namespace Image {

struct CJpeg2000Header {
    VObj::CSize size;
    /// 0 for what is no such picture.
    int32_t colorCount = 0;
    /// 0 when the file tells none.
    int32_t horizontalResolution = 0;
    int32_t verticalResolution = 0;
};
CJpeg2000Header ReadJpeg2000Header(std::span<const uint8_t> jp2);

/// Null for what can't be read.
CPix DecodeJpeg2000(std::span<const uint8_t> jp2);

/// To a file of the image library's, which tells none.
void AddResolution(VObj::CBytes& jp2, int32_t horizontal, int32_t vertical);

}  // namespace Image
