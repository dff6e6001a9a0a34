#pragma once

#include "OcrExport/Page/PageModel.h"

#include <functional>

namespace OcrExport {

/// What stands between two words of a line.
constexpr VObj::CUnicodeStringView Blanks = u" \t";

/// A paragraph in which each character has a place.
struct CPlacedText {
    TextLayout::CParagraph paragraph;
    VObj::CArray<TextLayout::CRecognizedChar> chars;

    void Append(const CPlacedText& other, int32_t from, int32_t to) {
        paragraph.Append(other.paragraph.Part(from, to));
        chars.insert(chars.end(), other.chars.begin() + from, other.chars.begin() + to);
    }
};

/// Characters that somebody has typed get places between their neighbours, or in the room of the whole text.
CPlacedText PlaceText(const TextLayout::CParagraph& paragraph, const VObj::CRect& room);

/// The text without the words that have a hidden character. Their lines stay lines.
CPlacedText RemoveHidden(CPlacedText source, const std::function<bool(const VObj::CRect&)>& isHidden);

}  // namespace OcrExport
