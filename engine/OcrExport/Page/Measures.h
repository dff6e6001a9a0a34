#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// How a paragraph stands on its page, for the formats that set its lines anew.
struct CMeasures {
    /// That of its lines, in the page's pixels.
    VObj::CRect rect;
    /// In twentieths of a point, as is what follows.
    int32_t lineDistance = 0;
    /// Where its lines begin above the first letters.
    int32_t top = 0;
};

CMeasures Measure(const CPage& page, const CParagraph& paragraph);

/// How close a line may follow the one above it without losing parts of its letters, in twentieths of a point.
int32_t FindLeastLineDistance(const CParagraph& paragraph);

/// Where the first line of a block begins, with the room above the letters.
inline int32_t GetTextTop(const CPage& page, const CBlock& block) {
    return block.paragraphs.empty() ? page.ToTwips(block.rect.top) : Measure(page, block.paragraphs.front()).top;
}

/// The most room that a paragraph can have had from where its lines begin to where they end, in the page's pixels: in
/// more, one of them would have taken the next one's first word, too. Without a second line nothing tells it.
int32_t FindMostWidth(const CParagraph& paragraph);

/// Gives a paragraph's place more room where its lines end, in twentieths of a point: a font that is a little wider
/// than the page's must not break them.
void Widen(VObj::CRect& place, const CParagraph& paragraph);

}  // namespace OcrExport
