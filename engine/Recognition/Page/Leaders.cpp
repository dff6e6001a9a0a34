#include "Recognition/Page/Leaders.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <cstdlib>

namespace Recognition {

namespace {

/// Whether a dot is the next one: as large, as high, and as far away as those before it.
bool GoesOn(const CLeader& leader, const VObj::CRect& dot, int32_t letter) {
    const VObj::CRect& last = leader.back();
    const int32_t step = dot.left - last.left;
    const int32_t tolerance = std::max(letter / 8, 2);
    return std::abs(dot.bottom - last.bottom) <= tolerance && std::abs(Height(dot) - Height(last)) <= tolerance &&
           step > Width(last) && step <= 2 * letter &&
           (leader.size() == 1 || std::abs(step - (last.left - leader[leader.size() - 2].left)) <= tolerance);
}

}  // namespace

VObj::CArray<CLeader> FindLeaders(VObj::CArray<VObj::CRect> dots, int32_t resolution) {
    constexpr std::size_t fewest = 6;
    constexpr std::size_t most = 8'000;  // more are a pattern
    const int32_t letter = MeasureUsualLetters(dots, LeastLetterHeight(resolution));
    std::erase_if(dots, [=](const VObj::CRect& shape) {
        return std::max(Width(shape), Height(shape)) * 2 > letter || std::min(Width(shape), Height(shape)) < 2;
    });
    VObj::CArray<CLeader> leaders;
    if (dots.size() < fewest || dots.size() > most) {
        return leaders;
    }
    std::ranges::sort(dots, {}, &VObj::CRect::left);
    for (const VObj::CRect& dot : dots) {
        const auto leader =
            std::ranges::find_if(leaders, [&](const CLeader& each) { return GoesOn(each, dot, letter); });
        if (leader != leaders.end()) {
            leader->push_back(dot);
        } else {
            leaders.push_back({dot});
        }
    }
    std::erase_if(leaders, [](const CLeader& each) { return each.size() < fewest; });
    return leaders;
}

void Clear(const VObj::CArray<CLeader>& leaders, PIX* page) {
    for (const CLeader& leader : leaders) {
        for (const VObj::CRect& dot : leader) {
            Fill(page, Widened(dot, 2, 2), pixGetDepth(page) == 1 ? PIX_CLR : PIX_SET);
        }
    }
}

}  // namespace Recognition
