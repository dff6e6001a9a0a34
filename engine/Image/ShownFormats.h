#pragma once

#include <Image/IImageFileFormat.h>

#include <VObj/Files/BaseFile.h>

#include <string_view>

namespace Image {

/// The formats that the page reader shows besides PDF; `Unknown` for all others. The first bytes tell.
inline EFileFormat RecognizeShownFormat(VObj::CBaseFile& file) {
    char head[8] = {};
    file.Seek(0);
    file.Read(head, sizeof(head));
    file.Seek(0);
    const std::string_view mark(head, sizeof(head));
    return mark == "AT&TFORM"               ? EFileFormat::DjVu
           : mark == "\x97JB2\r\n\x1A\n"    ? EFileFormat::Jbig2
           : mark.starts_with("II\xBC")     ? EFileFormat::Wdp
           : mark.starts_with("PK\x03\x04") ? EFileFormat::Xps
                                            : EFileFormat::Unknown;
}

}  // namespace Image
