#pragma once

#include <VObj/Base/Values.h>
#include <VObj/Files/MemoryFile.h>

#include <span>

namespace PdfService {

/// The pages of a JBIG2 file as PDF files hold them: a stream for each, and one that all of them use.
struct CJbig2File {
    struct CPage {
        VObj::CSize size;
        /// In dots per inch; 0 when the file tells none.
        int32_t resolution = 0;
        VObj::CBytes stream;
    };
    VObj::CBytes common;
    VObj::CArray<CPage> pages;
};

/// Raises ERR_IMAGE_NOT_READABLE with the name for what is no such file. The pictures themselves are not looked at.
CJbig2File ReadJbig2(std::span<const uint8_t> bytes, VObj::CUnicodeStringView name);

}  // namespace PdfService
