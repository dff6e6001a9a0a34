#include "Recognition/Layout/Marks/DotPatterns.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <iterator>

namespace Recognition {

/// Whether there is more in the middle of a shape than the strokes of a letter, as in discs, squares and triangles.
static bool IsSolid(PIX* shape) {
    return GetBlackShare(FindBricks(shape, 2 * pixGetWidth(shape) / 5, 2 * pixGetHeight(shape) / 5).get()) > 0;
}

VObj::CArray<VObj::CRect> FindDotPatterns(PIX* binary, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    constexpr std::ptrdiff_t fewest = 9;
    constexpr int32_t fewestRows = 3;
    VObj::CArray<VObj::CRect> dots;
    std::ranges::copy_if(shapes, std::back_inserter(dots), [&](const VObj::CRect& shape) {
        const auto [smaller, larger] = std::minmax({Width(shape), Height(shape)});
        return 50 * smaller >= resolution && 8 * larger <= resolution && larger * 5 <= smaller * 6 &&
               IsSolid(Cut(binary, shape).get());
    });
    if (std::ssize(dots) < fewest) {
        return {};
    }
    const CPix places = Checked(pixCreateTemplate(binary));
    for (const VObj::CRect& dot : dots) {
        Fill(places.get(), Widened(dot, 2 * Width(dot) / 3, 2 * Height(dot) / 3), PIX_SET);
    }
    VObj::CArray<VObj::CRect> patterns = FindShapes(places.get());
    std::erase_if(patterns, [&](const VObj::CRect& pattern) {
        const auto isInside = [&](const VObj::CRect& shape) { return CoversMost(pattern, shape); };
        const int32_t least = fewestRows * resolution / 50;
        if (std::min(Width(pattern), Height(pattern)) < least) {
            return true;
        }
        const auto isPart = [&](const VObj::CRect& dot) {
            return isInside(dot) && 2 * std::min(Width(pattern), Height(pattern)) > 3 * fewestRows * Height(dot);
        };
        const std::ptrdiff_t count = std::ranges::count_if(dots, isPart);
        return count < fewest || std::ranges::count_if(shapes, isInside) > count + count / 8;
    });
    return patterns;
}

}  // namespace Recognition
