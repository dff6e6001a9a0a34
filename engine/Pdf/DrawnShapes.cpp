#include "Pdf/DrawnShapes.h"

#include "Pdf/PageBox.h"

#include <cmath>
#include <numbers>

namespace PdfService {

bool CPathReader::Add(const std::string& name, const std::array<double, 6>& numbers, const QPDFMatrix& matrix) {
    const auto point = [&](std::size_t index) {
        CPoint onPage;
        matrix.transform(numbers[index], numbers[index + 1], onPage.x, onPage.y);
        return onPage;
    };
    if (name == "m") {
        Begin(point(0));
    } else if (name == "l") {
        GoTo(point(0), false);
    } else if (name == "c") {
        Curve(point(0), point(2), point(4));
    } else if (name == "v") {
        Curve(parts.empty() ? point(0) : parts.back().last, point(0), point(2));
    } else if (name == "y") {
        Curve(point(0), point(2), point(2));
    } else if (name == "h") {
        Close();
    } else if (name == "re") {
        const auto [x, y, width, height, none, neither] = numbers;
        const auto corner = [&](double right, double up) {
            CPoint onPage;
            matrix.transform(x + right * width, y + up * height, onPage.x, onPage.y);
            return onPage;
        };
        Begin(corner(0, 0));
        GoTo(corner(1, 0), false);
        GoTo(corner(1, 1), false);
        GoTo(corner(0, 1), false);
        GoTo(corner(0, 0), false);
    } else {
        return false;
    }
    return true;
}

void CPathReader::Close() {
    if (!parts.empty()) {
        GoTo(parts.back().first, false);
    }
}

void CPathReader::Begin(CPoint point) {
    constexpr std::size_t most = 100'000;
    if (!parts.empty() && !parts.back().isDrawn) {
        parts.pop_back();  // a path that went nowhere
    }
    if (parts.size() == most) {
        return GoTo(point, true);
    }
    const CSide x{point.x, 0};
    const CSide y{point.y, 0};
    parts.push_back({point, point, x, y, x, y});
}

void CPathReader::GoTo(CPoint point, bool isCurve) {
    constexpr double exact = 0.1;
    if (parts.empty()) {
        Begin(point);
    }
    CPart& part = parts.back();
    part.isDrawn = true;
    part.length += std::hypot(point.x - part.last.x, point.y - part.last.y);
    part.area += (part.last.x - part.first.x) * (point.y - part.first.y) -
                 (point.x - part.first.x) * (part.last.y - part.first.y);
    const double across = std::abs(point.x - part.last.x);
    const double up = std::abs(point.y - part.last.y);
    const bool isLevel = !isCurve && up < exact;
    const bool isUpright = !isCurve && across < exact;
    if (!isLevel && !isUpright) {
        part.longestSlant = isCurve ? INFINITY : std::max(part.longestSlant, std::hypot(across, up));
    }
    const auto reach = [](CSide& side, double place, double way, double length) {
        if ((place - side.place) * way > exact) {
            side = {place, length};
        } else if (std::abs(place - side.place) <= exact) {
            side.length += length;
        }
    };
    reach(part.left, point.x, -1, isUpright ? up : 0);
    reach(part.right, point.x, 1, isUpright ? up : 0);
    reach(part.bottom, point.y, -1, isLevel ? across : 0);
    reach(part.top, point.y, 1, isLevel ? across : 0);
    part.last = point;
}

/// Its bends lie between its ends.
void CPathReader::Curve(CPoint first, CPoint second, CPoint end) {
    const CPoint begin = parts.empty() ? first : parts.back().last;
    for (const double way : {0.25, 0.5, 0.75, 1.0}) {
        const double rest = 1 - way;
        const auto mix = [&](double CPoint::*axis) {
            return rest * rest * rest * begin.*axis + 3 * rest * rest * way * first.*axis +
                   3 * rest * way * way * second.*axis + way * way * way * end.*axis;
        };
        GoTo({mix(&CPoint::x), mix(&CPoint::y)}, true);
    }
}

CBox CPathReader::GetBounds() const {
    CBox bounds{INFINITY, INFINITY, -INFINITY, -INFINITY};
    for (const CPart& part : parts) {
        bounds = {std::min(bounds.llx, part.left.place), std::min(bounds.lly, part.bottom.place),
                  std::max(bounds.urx, part.right.place), std::max(bounds.ury, part.top.place)};
    }
    return bounds;
}

bool CPathReader::IsBox() const {
    if (parts.size() != 1 || parts.front().longestSlant != 0 ||
        Describe(parts.front(), {.isFilled = true}).kind != CDrawnShape::EKind::Area) {
        return false;
    }
    const CPart& part = parts.front();
    const auto isWhole = [](const CSide& side, double length) {
        return side.length == 0 || side.length > length - 1;  // the last side may be left out
    };
    const double width = part.right.place - part.left.place;
    const double height = part.top.place - part.bottom.place;
    return isWhole(part.left, height) && isWhole(part.right, height) && isWhole(part.bottom, width) &&
           isWhole(part.top, width);
}

std::vector<CPathReader::CSeen> CPathReader::Paint(const CPaint& paint) const {
    std::vector<CSeen> seen;
    for (const CPart& part : parts) {
        CSeen own = Describe(part, paint);
        if (!paint.isWhite || own.kind == CDrawnShape::EKind::Ground) {
            own.isCircle = IsCircle(part, paint.isFilled);
            seen.push_back(own);
        } else if (own.kind == CDrawnShape::EKind::Drawing) {
            seen.push_back({CDrawnShape::EKind::Relief, own.place});
        }
    }
    return seen;
}

/// Nothing else goes round so much with a line so short.
bool CPathReader::IsRound(const CPart& part) {
    constexpr double least = 0.96;  // an octagon has 0.95
    const double rest = std::hypot(part.last.x - part.first.x, part.last.y - part.first.y);
    const double length = part.length + rest;
    return rest * 10 < length && 2 * std::numbers::pi * std::abs(part.area) > least * length * length;
}

/// Some programs draw its line as what lies between two of them.
bool CPathReader::IsCircle(const CPart& part, bool isFilled) const {
    constexpr std::size_t mostParts = 4;
    const auto isOther = [&](const CPart& other) {
        const auto isSame = [](double one, double another) { return std::abs(one - another) < 0.5; };
        return &other != &part && IsRound(other) &&
               isSame(other.left.place + other.right.place, part.left.place + part.right.place) &&
               isSame(other.top.place + other.bottom.place, part.top.place + part.bottom.place);
    };
    return IsRound(part) && (!isFilled || (parts.size() <= mostParts && std::ranges::any_of(parts, isOther)));
}

/// A box may have round corners; an area below a curve is straight at three sides only.
CPathReader::CSeen CPathReader::Describe(const CPart& part, const CPaint& paint) {
    using enum CDrawnShape::EKind;
    constexpr double thickestLine = 2.5;
    constexpr double thinnestLine = 0.2;  // the width 0 stands for it
    const double edge = paint.isStroked ? std::max(paint.lineWidth, thinnestLine) / 2 : 0;
    const CBox place{part.left.place - edge, part.bottom.place - edge, part.right.place + edge, part.top.place + edge};
    const double width = part.right.place - part.left.place;
    const double height = part.top.place - part.bottom.place;
    const bool isBox = width > height ? std::min(part.top.length, part.bottom.length) * 2 > width
                                      : std::min(part.left.length, part.right.length) * 2 > height;
    if (part.longestSlant > 0 && std::max(width, height) < thickestLine) {
        return {Drawing, place};  // a dot
    }
    if (std::min(place.urx - place.llx, place.ury - place.lly) < thickestLine) {
        return {Line, place};
    }
    // Two sides of a field that seems to lie deeper than the page: slanted only where they meet the others.
    constexpr double thickestEdge = 4;
    const bool isBevel = part.longestSlant > 0 && part.longestSlant < thickestEdge &&
                         std::max(part.top.length, part.bottom.length) > width - 1 &&
                         std::max(part.left.length, part.right.length) > height - 1;
    if (isBevel) {
        return {paint.isWhite ? Ground : Outline, place};
    }
    const bool isThickLine = std::min(width, height) < thickestLine;
    if (isBox || isThickLine) {
        return {paint.isWhite ? Ground : paint.isFilled || isThickLine ? Area : Outline, place};
    }
    return {Drawing, place};  // also a line with bends, as those between the boxes of a chart
}

}  // namespace PdfService
