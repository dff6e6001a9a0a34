#pragma once

#include "OcrExport/Page/PageModel.h"

#include <TextLayout/Letters.h>

#include <optional>

namespace OcrExport {

/// Finds what a file has drawn behind and beside its texts, and nothing else in the page tells: colours that run into
/// each other, circles, a sky. What touches that belongs to it: stripes, grounds, pictures that it goes on from. Comes
/// last, when all else that is drawn has been found.
void TakeBackdrops(CPage& page, Kavari::CBlockColor ofDoubts);

/// Visits the places of words with the colour of their letters, and of small pictures among them, which have none.
template <class Visit>
void ForEachWrittenPlace(const CPage& page, const Visit& visit) {
    ForEachLine(page.blocks, [&](const CLine& line, const CBlock&) {
        for (const CWord& word : line.words) {
            visit(word.rect,
                  word.begin < word.end ? std::optional(line.params.GetRun(word.begin).value.textColor) : std::nullopt);
        }
        for (std::size_t i = 0; i < line.text.size(); ++i) {
            if (line.text[i] == TextLayout::SmallPicture) {
                visit(line.chars[i].rect, std::optional<Kavari::CBlockColor>());
            }
        }
    });
}

}  // namespace OcrExport
