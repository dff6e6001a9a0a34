#pragma once

#include "Imaging/Pix.h"

#include <VObj/Files/MemoryFile.h>

#include <span>

/// What the image library leaves out of JPEG 2000: resolutions, and levels with other than 8 bits, as archives keep
/// them.
namespace Image {

struct CJpeg2000Header {
    VObj::CSize size;
    int32_t colorCount = 0;
    /// The library takes that for granted and reads beyond the smaller ones.
    bool haveColorsOneSize = false;
    bool have8Bits = true;
    /// 0 when the file tells none.
    int32_t horizontalResolution = 0;
    int32_t verticalResolution = 0;
};
/// Without colours for what is no such picture.
CJpeg2000Header ReadJpeg2000Header(std::span<const uint8_t> jp2);

/// For pictures with other than 8 bits. Null for what can't be read.
CPix DecodeDeepJpeg2000(std::span<const uint8_t> jp2);

/// To a file of the library's, which tells none.
void AddResolution(VObj::CBytes& jp2, int32_t horizontal, int32_t vertical);

}  // namespace Image
