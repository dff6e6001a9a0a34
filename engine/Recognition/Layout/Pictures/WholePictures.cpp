#include "Recognition/Layout/Pictures/WholePictures.h"

#include "Recognition/Layout/Words/JoinedWords.h"
#include "Recognition/Layout/Words/SeenWords.h"
#include "Recognition/Page/CleanPage.h"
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

void AddPaleParts(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes,
                  VObj::CArray<VObj::CRect>& pictures) {
    constexpr int32_t scale = 4;
    constexpr int32_t smallest = 2;  // less is grain
    constexpr int32_t edge = 3;      // of letters
    const int32_t gap = page.resolution / scale / 15 | 1;
    const CPix levels(pictures.empty() ? nullptr : pixScaleAreaMap(page.pix.gray.get(), 1.0f / scale, 1.0f / scale));
    if (levels == nullptr) {
        return;
    }
    const auto isInPicture = [&](const VObj::CRect& shape) {
        return std::ranges::any_of(pictures, [&](const VObj::CRect& picture) { return CoversMost(picture, shape); });
    };
    VObj::CArray<VObj::CRect> texts = shapes;
    std::erase_if(texts, isInPicture);
    const CPix pale = Checked(pixThresholdToBinary(levels.get(), MeasurePaper(levels.get()) * 19 / 20));
    for (const VObj::CRect& text : texts) {
        Fill(pale.get(), Reduced(Widened(text, edge, edge), scale), PIX_CLR);
    }
    const CPix parts =
        Checked(pixSelectBySize(pale.get(), smallest, smallest, 8, L_SELECT_IF_BOTH, L_SELECT_IF_GT, nullptr));
    const VObj::CArray<VObj::CRect> areas =
        FindShapes(Checked(pixCloseSafeBrick(nullptr, parts.get(), gap, gap)).get());
    for (VObj::CRect& picture : pictures) {
        VObj::CRect whole = picture;
        for (const VObj::CRect& area : areas) {
            const VObj::CRect place = Common(Enlarged(area, scale), BoundsOf(page.pix.gray.get()));
            whole = Common(picture, place).IsEmpty() ? whole : Joined(whole, place);
        }
        const auto isBeside = [&](const VObj::CRect& text) {
            return !Common(whole, text).IsEmpty() && Common(picture, text).IsEmpty();
        };
        if (Area(whole) < 2 * Area(picture) && std::ranges::none_of(texts, isBeside)) {
            picture = whole;
        }
    }
}

}  // namespace Recognition
