#include "Recognition/Layout/Marks/EdgeShadows.h"

#include <algorithm>

namespace Recognition {

/// How dark the lines of a strip along an edge are, those farthest from the edge first.
static VObj::CArray<float> MeasureLines(const VObj::CRect& strip, PIX* gray, bool isLevel) {
    BOX box{strip.left, strip.top, Width(strip), Height(strip), 0};
    const CNumbers means(isLevel ? pixAverageByRow(gray, &box, L_BLACK_IS_MAX)
                                 : pixAverageByColumn(gray, &box, L_BLACK_IS_MAX));
    VObj::CArray<float> lines(static_cast<std::size_t>(means ? numaGetCount(means.get()) : 0));
    for (std::size_t i = 0; i < lines.size(); ++i) {
        numaGetFValue(means.get(), static_cast<l_int32>(i), &lines[i]);
    }
    const VObj::CPoint middle = MiddleOf(strip);
    if (isLevel ? middle.y * 2 < pixGetHeight(gray) : middle.x * 2 < pixGetWidth(gray)) {
        std::ranges::reverse(lines);
    }
    return lines;
}

bool IsEdgeShadow(const VObj::CRect& picture, const CStraightPage& page) {
    const VObj::CRect bounds = BoundsOf(page.pix.gray.get());
    const bool isLevel = Width(picture) > Height(picture);
    const bool isAlongEdge =
        isLevel ? Width(picture) * 10 > Width(bounds) * 7 : Height(picture) * 10 > Height(bounds) * 7;
    if (!isAlongEdge || !page.placement.IsAtEdge(picture, page.resolution / 2)) {
        return false;
    }
    const int32_t paper = page.resolution / 30;  // beside it
    const VObj::CRect strip = Common(Widened(picture, isLevel ? 0 : paper, isLevel ? paper : 0), bounds);
    const VObj::CArray<float> lines = MeasureLines(strip, page.pix.gray.get(), isLevel);
    if (lines.empty()) {
        return false;
    }
    const auto [lightest, darkest] = std::ranges::minmax(lines);
    const auto reaches = [&](float share) {
        return std::ranges::find_if(
            lines, [&, level = lightest + share * (darkest - lightest)](float line) { return line >= level; });
    };
    return (reaches(0.85f) - reaches(0.15f)) * 70 > page.resolution;
}

}  // namespace Recognition
