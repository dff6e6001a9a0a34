#include "Recognition/Page/SquareCodes.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace Recognition {

namespace {

struct CVector {
    double x = 0;
    double y = 0;
};

CVector operator+(CVector a, CVector b) {
    return {a.x + b.x, a.y + b.y};
}

CVector operator-(CVector a, CVector b) {
    return {a.x - b.x, a.y - b.y};
}

/// A square of three by three modules in a ring of one, with one between them.
struct CCorner {
    CVector middle;
    double module = 0;
};

bool IsBlack(PIX* binary, VObj::CPoint at) {
    return GET_DATA_BIT(GetRow(binary, at.y), at.x) != 0;
}

/// How far black, white and black reach from a point in some direction. The last ones are 0 where one of them reaches
/// further than the longest.
std::array<int32_t, 3> MeasureFrom(PIX* binary, VObj::CPoint at, VObj::CPoint step, int32_t longest) {
    std::array<int32_t, 3> lengths{};
    const VObj::CSize size{pixGetWidth(binary), pixGetHeight(binary)};
    for (std::size_t i = 0; i < lengths.size(); ++i) {
        while (at.x >= 0 && at.y >= 0 && at.x < size.width && at.y < size.height &&
               IsBlack(binary, at) == (i % 2 == 0)) {
            if (++lengths[i] > longest) {
                return {lengths.front(), 0, 0};
            }
            at = {at.x + step.x, at.y + step.y};
        }
    }
    return lengths;
}

/// Where such a corner is cut through a point of its square: its middle, from that point, and its module. Ink that has
/// spread makes black wider and white narrower, but not both of them together.
VObj::COptional<std::pair<double, double>> CutCorner(PIX* binary, VObj::CPoint at, VObj::CPoint step, int32_t longest) {
    const std::array<int32_t, 3> back = MeasureFrom(binary, at, {-step.x, -step.y}, longest);
    const std::array<int32_t, 3> forth = MeasureFrom(binary, at, step, longest);
    const int32_t square = back[0] + forth[0] - 1;
    const double module = (back[2] + back[1] + square + forth[1] + forth[2]) / 7.0;
    const auto isAbout = [&](int32_t length, double modules) { return std::abs(length - modules * module) < module; };
    const auto isSide = [&](const std::array<int32_t, 3>& side) {
        return side[1] > 0 && side[2] > 0 && 2 * side[2] < square + 2 && isAbout(side[1] + side[2], 2) &&
               isAbout(side[1] + square, 4);
    };
    if (!isSide(back) || !isSide(forth)) {
        return std::nullopt;
    }
    return std::pair((forth[0] - back[0]) / 2.0, module);
}

void AddCorner(PIX* binary, const VObj::CPoint& at, int32_t length, VObj::CArray<CCorner>& corners) {
    const int32_t longest = 2 * length;
    const auto across = CutCorner(binary, at, {1, 0}, longest);
    const auto down = across ? CutCorner(binary, at, {0, 1}, longest) : std::nullopt;
    constexpr double smallest = 1.9;  // grains look like such corners
    if (!down || std::min(across->second, down->second) < smallest ||
        std::abs(across->second - down->second) > 0.25 * down->second) {
        return;
    }
    const CCorner corner{{at.x + across->first + 0.5, at.y + down->first + 0.5}, (across->second + down->second) / 2};
    const auto isSame = [&](const CCorner& other) {
        const CVector way = corner.middle - other.middle;
        return std::hypot(way.x, way.y) < 3 * corner.module;
    };
    if (std::ranges::none_of(corners, isSame)) {
        corners.push_back(corner);
    }
}

VObj::CArray<CCorner> FindCorners(PIX* binary) {
    constexpr int32_t step = 3;
    constexpr int32_t shortest = 4;  // of a square
    constexpr std::size_t most = 300;
    VObj::CArray<CCorner> corners;
    const int32_t width = pixGetWidth(binary);
    for (int32_t y = 0; y < pixGetHeight(binary) && corners.size() < most; y += step) {
        const l_uint32* const row = GetRow(binary, y);
        for (int32_t x = 0; x < width;) {
            if (x % 32 == 0 && row[x / 32] == 0) {  // as most of a page is
                x += 32;
                continue;
            }
            const int32_t begin = x;
            while (x < width && GET_DATA_BIT(row, x) != 0) {
                ++x;
            }
            if (x - begin >= shortest) {
                AddCorner(binary, {(begin + x) / 2, y}, x - begin, corners);
            }
            x += x == begin ? 1 : 0;
        }
    }
    return corners;
}

/// Whether the ring of a corner is black all around, and white inside, in a code whose sides run in some direction.
/// Where lines of a table cross beside its numbers, a cut through them may look like one through a corner.
bool HasRing(PIX* binary, const CCorner& corner, CVector side) {
    constexpr int32_t ring = 3;
    constexpr double most = 0.72;  // worn print may have lost some of it
    const double module = corner.module / std::hypot(side.x, side.y);
    const VObj::CRect page = BoundsOf(binary);
    int32_t count = 0;
    int32_t right = 0;
    for (int32_t row = -ring; row <= ring; ++row) {
        for (int32_t column = -ring; column <= ring; ++column) {
            const VObj::CPoint at{
                static_cast<int32_t>(std::floor(corner.middle.x + module * (column * side.x - row * side.y))),
                static_cast<int32_t>(std::floor(corner.middle.y + module * (column * side.y + row * side.x)))};
            const bool isBlack =
                at.x >= 0 && at.y >= 0 && at.x < page.right && at.y < page.bottom && IsBlack(binary, at);
            ++count;
            right += isBlack == (std::max(std::abs(row), std::abs(column)) != ring - 1) ? 1 : 0;
        }
    }
    return right > most * count;
}

/// The code whose three corners go round a fourth one that has none.
VObj::COptional<VObj::CRect> FindCode(PIX* binary, const VObj::CArray<CCorner>& corners, const CCorner& middle,
                                      const CCorner& end) {
    constexpr double fewest = 13;  // between two corners
    constexpr double most = 175;
    const CVector side = end.middle - middle.middle;
    const double length = std::hypot(side.x, side.y);
    const auto isAlike = [&](const CCorner& other) {
        return std::abs(other.module - middle.module) < 0.25 * middle.module;
    };
    if (!isAlike(end) || length < fewest * middle.module || length > most * middle.module) {
        return std::nullopt;
    }
    const CVector third{middle.middle.x - side.y, middle.middle.y + side.x};
    const bool isThere = std::ranges::any_of(corners, [&](const CCorner& other) {
        const CVector off = other.middle - third;
        return isAlike(other) && std::hypot(off.x, off.y) < 0.1 * length && HasRing(binary, other, side);
    });
    if (!isThere || !HasRing(binary, middle, side) || !HasRing(binary, end, side)) {
        return std::nullopt;
    }
    const CVector points[] = {middle.middle, end.middle, third, third + side};
    const auto [left, right] = std::ranges::minmax(points, {}, &CVector::x);
    const auto [top, bottom] = std::ranges::minmax(points, {}, &CVector::y);
    const double beyond = 4 * middle.module;
    return VObj::CRect{static_cast<int32_t>(left.x - beyond), static_cast<int32_t>(top.y - beyond),
                       static_cast<int32_t>(right.x + beyond), static_cast<int32_t>(bottom.y + beyond)};
}

enum class ESide { Solid, Dashed, Other };

/// How a shape looks along one of its sides, which is as thick as the squares of a code may be.
ESide LookAtSide(PIX* shape, const VObj::CRect& side) {
    constexpr int32_t fewestDashes = 4;
    const bool isLevel = Width(side) > Height(side);
    const CPix strip = Cut(shape, side);
    const CNumbers counts(isLevel ? pixCountPixelsByColumn(strip.get()) : pixCountPixelsByRow(strip.get(), nullptr));
    int32_t black = 0;
    int32_t dashes = 0;
    bool isInDash = false;
    for (int32_t i = 0; i < numaGetCount(counts.get()); ++i) {
        l_int32 count = 0;
        numaGetIValue(counts.get(), i, &count);
        dashes += count > 0 && !isInDash ? 1 : 0;
        isInDash = count > 0;
        black += isInDash ? 1 : 0;
    }
    const int32_t length = std::max(Width(side), Height(side));
    return dashes <= 2 && black * 20 > length * 19                                       ? ESide::Solid
           : dashes >= fewestDashes && black * 10 > length * 3 && black * 4 < length * 3 ? ESide::Dashed
                                                                                         : ESide::Other;
}

/// Whether two sides that meet are solid and the others dashed.
bool HasSidesOfCode(PIX* binary, const VObj::CRect& place) {
    constexpr int32_t smallest = 24;
    const auto [smaller, larger] = std::minmax({Width(place), Height(place)});
    if (smaller < smallest || larger > 5 * smaller) {
        return false;
    }
    const CPix shape = Cut(binary, place);
    const float share = GetBlackShare(shape.get());
    if (share < 0.35f || share > 0.75f) {
        return false;
    }
    const int32_t thickness = std::max(smaller / 25, 2);
    const VObj::CRect whole = BoundsOf(shape.get());
    const std::array<ESide, 4> sides{LookAtSide(shape.get(), {0, 0, whole.right, thickness}),
                                     LookAtSide(shape.get(), {whole.right - thickness, 0, whole.right, whole.bottom}),
                                     LookAtSide(shape.get(), {0, whole.bottom - thickness, whole.right, whole.bottom}),
                                     LookAtSide(shape.get(), {0, 0, thickness, whole.bottom})};
    const auto isCorner = [&](std::size_t first) {
        return sides[first] == ESide::Solid && sides[(first + 1) % 4] == ESide::Solid &&
               sides[(first + 2) % 4] == ESide::Dashed && sides[(first + 3) % 4] == ESide::Dashed;
    };
    return isCorner(0) || isCorner(1) || isCorner(2) || isCorner(3);
}

/// Whether a place has no more corners than a code, but for one or two that chance makes. The grain of a tint is full
/// of them.
bool HasCornersOfOne(const VObj::CArray<CCorner>& corners, const VObj::CRect& code) {
    constexpr std::ptrdiff_t most = 5;
    return std::ranges::count_if(corners, [&](const CCorner& corner) {
               return corner.middle.x > code.left && corner.middle.x < code.right && corner.middle.y > code.top &&
                      corner.middle.y < code.bottom;
           }) <= most;
}

}  // namespace

VObj::CArray<VObj::CRect> FindSquareCodes(PIX* binary) {
    const VObj::CArray<CCorner> corners = FindCorners(binary);
    VObj::CArray<VObj::CRect> found = FindShapes(binary);
    std::erase_if(found, [binary](const VObj::CRect& shape) { return !HasSidesOfCode(binary, shape); });
    for (const CCorner& middle : corners) {
        for (const CCorner& end : corners) {
            if (const auto code = FindCode(binary, corners, middle, end); code && HasCornersOfOne(corners, *code)) {
                const CPix ink = Cut(binary, *code);
                const float share = ink != nullptr ? GetBlackShare(ink.get()) : 0;
                if (share > 0.25f && share < 0.75f) {
                    found.push_back(Common(*code, BoundsOf(binary)));
                }
            }
        }
    }
    // Corners of several codes beside each other may seem to be those of a larger one.
    std::ranges::sort(found, {}, Area);
    VObj::CArray<VObj::CRect> codes;
    for (const VObj::CRect& code : found) {
        if (std::ranges::none_of(codes, [&](const VObj::CRect& other) { return !Common(code, other).IsEmpty(); })) {
            codes.push_back(code);
        }
    }
    return codes;
}

}  // namespace Recognition
