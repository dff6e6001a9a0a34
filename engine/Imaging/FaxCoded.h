#pragma once

#include "Imaging/Pix.h"

#include <VObj/Files/MemoryFile.h>

/// Two formats that may hold a black-and-white picture in the code of fax machines (CCITT group 4), which every reader
/// of theirs knows. All numbers are big-endian.
namespace Image {

/// One page:
///
///     97 4A 42 32 0D 0A 1A 0A, 1, 1 as uint32
///     segments          number as uint32, type, 0 and page as uint8 each, size as uint32, content:
///     48, page          width, height and pixels per metre both ways as uint32 each, 0, 0 as uint16
///     38, picture       width, height, left and top as uint32 each, 0, 1, the code
///     49, end of page, and 51, end of file, without content
VObj::CBytes EncodeJbig2(const PIX* blackAndWhite);

/// One page. Grey and colours are a JPEG of that quality:
///
///     "AT&T"
///     chunks            name, size as uint32, content, up to an even place
///     "FORM"            "DJVU" and all other chunks
///     "INFO"            width and height as uint16 each, 24, 0, dots per inch as little-endian uint16, 22, 1
///     "Smmr" or "BGjp"  "MMR", 0, width and height as uint16 each, the code; or the JPEG file
VObj::CBytes EncodeDjVu(const PIX* pix, int32_t quality);

}  // namespace Image
