#pragma once

#include "Imaging/Pix.h"

#include <optional>
#include <span>

/// JPEG files. The image library would write each complaint to the standard error stream, and cannot tell damage from a
/// lack of memory.
namespace Image {

struct CJpegHeader {
    VObj::CSize size;
    /// Four for inks.
    int32_t colorCount = 0;
    /// 0 when the file tells none.
    int32_t horizontalResolution = 0;
    int32_t verticalResolution = 0;
};
/// Nothing for what is no JPEG file, or ends before the pixels.
std::optional<CJpegHeader> ReadJpegHeader(std::span<const uint8_t> jpeg);

struct CJpegPicture {
    CPix pix;
    /// What could not be read is grey.
    bool isDamaged = false;
};
/// The size is divided by 1, 2, 4 or 8, which takes a fraction of the time. Grey is always taken from the light that
/// the file holds, never from decoded colours, which differ a little. Null pixels when nothing can be read.
CJpegPicture ReadJpeg(std::span<const uint8_t> jpeg, EColorType type, int32_t reduction);

}  // namespace Image
