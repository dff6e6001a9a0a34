#include "Recognition/Layout/Pictures/WholePictures.h"

#include "Recognition/Layout/Words/JoinedWords.h"
#include "Recognition/Layout/Words/SeenWords.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

/// Whether a letter or word stands right above or below a picture, or is cut by its frame.
static bool Touches(const VObj::CRect& word, const VObj::CRect& picture) {
    const VObj::CRect near = Widened(picture, 0, Height(word) / 8);
    return 2 * Width(Common(near, word)) > std::min(Width(word), Width(picture)) && !Common(near, word).IsEmpty() &&
           !CoversMost(picture, word);
}

VObj::CArray<VObj::CRect> FindCloseNames(const VObj::CArray<VObj::CRect>& pictures,
                                         const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    const int32_t largest = 3 * resolution / 2;
    VObj::CArray<VObj::CRect> names;
    for (const VObj::CRect& picture : pictures) {
        const auto isClose = [&](const VObj::CRect& shape) {
            return Height(shape) >= LeastLetterHeight(resolution) && Touches(shape, picture);
        };
        if (std::max(Width(picture), Height(picture)) > largest || std::ranges::none_of(shapes, isClose)) {
            continue;
        }
        VObj::CArray<VObj::CRect> beside = shapes;
        std::erase_if(beside, [&](const VObj::CRect& shape) {
            return CoversMost(picture, shape) || Common(Widened(picture, largest, largest), shape).IsEmpty();
        });
        for (const CPiece& line : JoinRows(FindSeenWords(std::move(beside), resolution))) {
            if (Touches(line.rect, picture)) {
                names.push_back(line.rect);
            }
        }
    }
    return names;
}

}  // namespace Recognition
