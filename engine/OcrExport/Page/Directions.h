#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// Which way a text is written: that of its first letter.
inline bool IsRightToLeft(VObj::CUnicodeStringView text) {
    const auto isBetween = [](char16_t unit, char16_t first, char16_t last) { return unit >= first && unit <= last; };
    for (const char16_t unit : text) {
        if (isBetween(unit, 0x590, 0x8FF) || isBetween(unit, 0xFB1D, 0xFDFF) || isBetween(unit, 0xFE70, 0xFEFE)) {
            return true;
        }
        if (isBetween(unit, u'A', u'Z') || isBetween(unit, u'a', u'z') || isBetween(unit, 0xC0, 0x58F) ||
            isBetween(unit, 0x900, 0x1FFF) || isBetween(unit, 0x2E80, 0xD7FF)) {
            return false;
        }
    }
    return false;
}

inline bool IsRightToLeft(const CParagraph& paragraph) {
    return IsRightToLeft(paragraph.GetText());
}

/// `Left` where lines begin, whichever side that is.
inline TextLayout::EAlignment GetAlignmentByText(const CParagraph& paragraph) {
    using TextLayout::EAlignment;
    const EAlignment seen = paragraph.format.alignment;
    return seen == EAlignment::Center || !IsRightToLeft(paragraph) ? seen
           : seen == EAlignment::Left                              ? EAlignment::Right
                                                                   : EAlignment::Left;
}

}  // namespace OcrExport
