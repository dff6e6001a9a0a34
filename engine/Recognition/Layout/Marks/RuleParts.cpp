#include "Recognition/Layout/Marks/RuleParts.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

void AddDashedRules(VObj::CArray<VObj::CRect>& lines, const VObj::CArray<VObj::CRect>& dashed, int32_t thick) {
    for (VObj::CRect line : dashed) {
        for (const VObj::CRect& other : lines) {
            const bool isPart = std::min(Width(other), Height(other)) < thick && !Common(other, line).IsEmpty();
            line = isPart ? Joined(line, other) : line;
        }
        std::erase_if(lines, [&](const VObj::CRect& other) { return line.IncludesRect(other); });
        lines.push_back(line);
    }
}

VObj::CArray<VObj::CRect> FindLongRules(PIX* drawn, int32_t resolution) {
    const int32_t thickest = resolution / 15;
    const CPix thick = Checked(pixDilateBrick(nullptr, drawn, 1, 3));
    VObj::CArray<VObj::CRect> lines = FindShapes(FindBricks(thick.get(), resolution, 1).get());
    const VObj::CRect printed = Widened(BoundsOf(drawn), 0, -resolution / 8);
    std::erase_if(lines, [&](const VObj::CRect& line) {
        return Height(line) > thickest || Width(line) * 13 > pixGetWidth(drawn) * 12 || !printed.IncludesRect(line);
    });
    std::ranges::transform(lines, lines.begin(),
                           [](const VObj::CRect& line) { return Height(line) > 2 ? Widened(line, 0, -1) : line; });
    return lines;
}

/// Letters leave gaps, and a dark ground is no line.
static bool HasLineBetween(const VObj::CRect& line, const VObj::CRect& next, PIX* binary) {
    constexpr float dark = 0.6f;
    const VObj::CRect gap{line.right, std::min(line.top, next.top), next.left, std::max(line.bottom, next.bottom)};
    const int32_t thickness = std::max(Height(line), Height(next));
    if (gap.IsEmpty() || Height(gap) > 2 * thickness) {
        return false;
    }
    const CPix between = Cut(binary, gap);
    const CNumbers counts(between ? pixCountPixelsByColumn(between.get()) : nullptr);
    l_int32 empty = 0;
    return counts != nullptr && numaGetCountRelativeToZero(counts.get(), L_EQUAL_TO_ZERO, &empty) == 0 &&
           empty * 12 < Width(gap) && GetBlackShare(Cut(binary, Widened(gap, 0, 2 * thickness)).get()) < dark;
}

void JoinAcrossLetters(VObj::CArray<VObj::CRect>& lines, PIX* binary) {
    std::ranges::sort(lines, {}, &VObj::CRect::left);
    // As that of the middle one of three boxes side by side.
    const auto hasOtherBetween = [&](const VObj::CRect& line, const VObj::CRect& next) {
        const VObj::CRect gap{line.right, std::min(line.top, next.top), next.left, std::max(line.bottom, next.bottom)};
        return std::ranges::any_of(lines, [&](const VObj::CRect& other) { return !Common(gap, other).IsEmpty(); });
    };
    for (std::size_t i = 0; i < lines.size(); ++i) {
        for (std::size_t next = i + 1; next < lines.size();) {
            if (HasLineBetween(lines[i], lines[next], binary) && !hasOtherBetween(lines[i], lines[next])) {
                lines[i] = Joined(lines[i], lines[next]);
                lines.erase(lines.begin() + static_cast<std::ptrdiff_t>(next));
            } else {
                ++next;
            }
        }
    }
}

}  // namespace Recognition
