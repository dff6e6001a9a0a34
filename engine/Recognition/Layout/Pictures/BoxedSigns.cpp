#include "Recognition/Layout/Pictures/BoxedSigns.h"

#include "Recognition/Layout/Pictures/DrawnAreas.h"
#include "Recognition/Page/CleanPage.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <iterator>

namespace Recognition {

/// Whether a box is as dark along each of its sides as inside, as blurred words of a heading aren't.
static bool IsFilledAtSides(PIX* dark, int32_t rim) {
    constexpr float least = 0.7f;  // corners may be round
    const VObj::CRect box = BoundsOf(dark);
    const VObj::CRect sides[]{{0, 0, box.right, rim},
                              {0, box.bottom - rim, box.right, box.bottom},
                              {0, 0, rim, box.bottom},
                              {box.right - rim, 0, box.right, box.bottom}};
    return std::ranges::all_of(sides,
                               [=](const VObj::CRect& side) { return GetBlackShare(Cut(dark, side).get()) > least; });
}

/// Whether some shapes on a coloured box are as light as the paper, and none of them is a field to write in.
static bool HasLightLetters(const CStraightPage& page, const VObj::CRect& box, int32_t paper) {
    constexpr int32_t leastContrast = 40;
    constexpr std::ptrdiff_t fewest = 2;
    constexpr std::ptrdiff_t mostSpecks = 8;  // for each letter: coarse grain has more
    const int32_t rim = page.resolution / 50;
    const CPix inside = Cut(page.pix.gray.get(), Widened(box, -rim, -rim));
    l_uint32 color = 255;
    if (inside == nullptr || pixGetRankValue(inside.get(), 1, 0.4f, &color) != 0 ||
        paper - static_cast<int32_t>(color) < leastContrast) {
        return false;
    }
    const CPix light = Checked(pixThresholdToBinary(inside.get(), (paper + static_cast<int32_t>(color)) / 2));
    if (!IsFilledAtSides(light.get(), std::max(rim / 2, 1))) {
        return false;
    }
    pixInvert(light.get(), light.get());
    VObj::CArray<VObj::CRect> letters = FindShapes(light.get());
    const std::ptrdiff_t all = std::ssize(letters);
    const VObj::CRect whole = BoundsOf(light.get());
    std::erase_if(letters, [&](const VObj::CRect& shape) {
        const bool isCut = shape.top == whole.top || shape.bottom == whole.bottom;
        return Height(shape) < LeastLetterHeight(page.resolution) || shape.left == whole.left ||
               shape.right == whole.right || (isCut && Width(shape) > Height(shape));  // paper beside an uneven edge
    });
    const auto isField = [&](const VObj::CRect& shape) {
        return 2 * Width(shape) > Width(box) && GetBlackShare(Cut(light.get(), shape).get()) > 0.8f;
    };
    return std::ssize(letters) >= fewest && all < mostSpecks * std::ssize(letters) &&
           std::ranges::none_of(letters, isField);
}

VObj::CArray<VObj::CRect> FindBoxedSigns(const CStraightPage& page, const VObj::CArray<VObj::CRect>& grounds) {
    const int32_t smallest = page.resolution / 5;
    const int32_t largest = page.resolution * 3 / 2;
    const int32_t near = page.resolution / 15;
    const int32_t paper = MeasurePaper(page.pix.gray.get());
    VObj::CArray<VObj::CRect> signs;
    std::ranges::copy_if(grounds, std::back_inserter(signs), [&](const VObj::CRect& box) {
        const auto isBeside = [&](const VObj::CRect& other) {  // as the cells of a table
            return !CoversMost(box, other) && !Common(Widened(box, near, near), other).IsEmpty();
        };
        return std::min(Width(box), Height(box)) >= smallest && std::max(Width(box), Height(box)) <= largest &&
               std::ranges::none_of(grounds, isBeside) && !IsMarkedField(page, box) &&
               HasLightLetters(page, box, paper);
    });
    return signs;
}

}  // namespace Recognition
