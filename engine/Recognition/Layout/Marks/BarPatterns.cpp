#include "Recognition/Layout/Marks/BarPatterns.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

VObj::CArray<VObj::CRect> FindBarPatterns(PIX* binary, int32_t resolution) {
    constexpr std::size_t fewest = 16;
    const int32_t lowest = resolution / 8;
    const int32_t widestGap = resolution / 15;
    const CPix bars = FindBricks(binary, 1, lowest);
    const CPix joined = Checked(pixCloseSafeBrick(nullptr, bars.get(), widestGap | 1, 1));
    VObj::CArray<VObj::CRect> patterns = FindShapes(FindBricks(joined.get(), resolution / 2, lowest / 2).get());
    std::erase_if(patterns, [&](const VObj::CRect& pattern) {
        const int32_t middle = MiddleOf(pattern).y;
        const CPix row = Cut(bars.get(), {pattern.left, middle, pattern.right, middle + 1});
        return FindShapes(row.get()).size() < fewest;
    });
    return patterns;
}

}  // namespace Recognition
