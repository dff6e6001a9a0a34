#include "Recognition/Page/Leaders.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <cstdlib>

namespace Recognition {

namespace {

int32_t GetTolerance(int32_t letter) {
    return std::max(letter / 8, 2);
}

/// Whether a dot may be the next one: as large, as high, and close. Some between them may be too pale to be seen, or
/// run into each other.
bool GoesOn(const CLeader& leader, const VObj::CRect& dot, int32_t letter) {
    const VObj::CRect& last = leader.back();
    return std::abs(dot.bottom - last.bottom) <= GetTolerance(letter) &&
           std::abs(Height(dot) - Height(last)) <= GetTolerance(letter) && dot.left > last.right &&
           dot.left - last.left <= 2 * letter;
}

/// Whether something else stands between two dots, or right above or below, as the upper one of a colon does. The
/// shapes are sorted from left to right.
bool AreApart(const VObj::CRect& dot, const VObj::CRect& next, const VObj::CArray<VObj::CRect>& shapes,
              int32_t letter) {
    const VObj::CRect room{dot.left, next.bottom - letter, next.right, next.bottom + letter / 3};
    const int32_t top = next.top - GetTolerance(letter);
    const int32_t bottom = next.bottom + GetTolerance(letter);
    return std::any_of(std::ranges::lower_bound(shapes, room.left - 2 * letter, {}, &VObj::CRect::left),
                       std::ranges::lower_bound(shapes, room.right, {}, &VObj::CRect::left),
                       [&](const VObj::CRect& shape) {
                           return (shape.top < top || shape.bottom > bottom) && Height(shape) >= Height(next) &&
                                  !Common(shape, room).IsEmpty();
                       });
}

/// Whether many dots in succession stand equally far apart, as those of a leader do. Shorter ones than a word are read
/// well.
bool AreEven(const CLeader& dots, int32_t letter) {
    constexpr std::size_t fewest = 6;
    const int32_t shortest = 4 * letter;
    std::size_t first = 0;
    for (std::size_t i = 2; i < dots.size(); ++i) {
        const int32_t step = dots[i - 1].left - dots[i - 2].left;
        first = std::abs(dots[i].left - dots[i - 1].left - step) <= GetTolerance(letter) ? first : i - 1;
        if (i - first + 1 >= fewest && dots[i].left - dots[first].left >= shortest) {
            return true;
        }
    }
    return false;
}

}  // namespace

VObj::CArray<CLeader> FindLeaders(VObj::CArray<VObj::CRect> dots, int32_t resolution) {
    constexpr std::size_t most = 8'000;  // more are a pattern
    const int32_t letter = MeasureUsualLetters(dots, LeastLetterHeight(resolution));
    std::ranges::sort(dots, {}, &VObj::CRect::left);
    const VObj::CArray<VObj::CRect> shapes = dots;
    std::erase_if(dots, [=](const VObj::CRect& shape) {
        return std::max(Width(shape), Height(shape)) * 2 > letter || std::min(Width(shape), Height(shape)) < 2;
    });
    VObj::CArray<CLeader> leaders;
    if (dots.size() > most) {
        return leaders;
    }
    for (const VObj::CRect& dot : dots) {
        const auto leader = std::ranges::find_if(leaders, [&](const CLeader& each) {
            return GoesOn(each, dot, letter) && !AreApart(each.back(), dot, shapes, letter);
        });
        if (leader != leaders.end()) {
            leader->push_back(dot);
        } else {
            leaders.push_back({dot});
        }
    }
    std::erase_if(leaders, [=](const CLeader& leader) { return !AreEven(leader, letter); });
    return leaders;
}

void Clear(const VObj::CArray<CLeader>& leaders, PIX* page) {
    for (const CLeader& leader : leaders) {
        for (std::size_t i = 1; i < leader.size(); ++i) {  // paler ones may be between them
            Clear(page, Widened(Joined(leader[i - 1], leader[i]), 2, 2));
        }
    }
}

}  // namespace Recognition
