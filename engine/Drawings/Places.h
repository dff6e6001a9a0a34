#pragma once

#include <algorithm>
#include <cstddef>

/// How places on a page lie to each other, in points.
namespace Drawings {

/// In points, from the upper left corner of the page as it is shown.
struct CPlace {
    double left = 0;
    double top = 0;
    double right = 0;
    double bottom = 0;
};
inline CPlace Joined(const CPlace& one, const CPlace& other) {
    return {std::min(one.left, other.left), std::min(one.top, other.top), std::max(one.right, other.right),
            std::max(one.bottom, other.bottom)};
}

/// A thing on a page that is no text.
struct CDrawnShape {
    enum class EKind {
        Picture,  ///< Made of pixels.
        Drawing,  ///< Has curves, slanted lines or bends: a part of a chart, an arrow, a logo.
        Area,     ///< A coloured box: a bar of a chart, but also the ground of a text or a cell.
        Line,     ///< Level or upright: an axis, but also a rule or an edge of a table.
        Outline,  ///< That of a box.
        Ground,   ///< Nothing one sees, but what is drawn together lies inside: a white box, a clip.
        Form,     ///< The same for what was drawn by itself before it came onto the page.
        Relief,   ///< A white drawing: one sees it where something coloured lies behind it.
    };
    EKind kind = EKind::Drawing;
    CPlace place;
    /// A round line with nothing inside that belongs to it.
    bool isCircle = false;
};

inline double Width(const CPlace& place) {
    return place.right - place.left;
}
inline double Height(const CPlace& place) {
    return place.bottom - place.top;
}
inline double Area(const CPlace& place) {
    return std::max(0.0, Width(place)) * std::max(0.0, Height(place));
}
inline CPlace Widened(const CPlace& place, double by) {
    return {place.left - by, place.top - by, place.right + by, place.bottom + by};
}
inline CPlace Common(const CPlace& one, const CPlace& other) {
    return {std::max(one.left, other.left), std::max(one.top, other.top), std::min(one.right, other.right),
            std::min(one.bottom, other.bottom)};
}
inline bool Touch(const CPlace& one, const CPlace& other) {
    return one.left <= other.right && other.left <= one.right && one.top <= other.bottom && other.top <= one.bottom;
}
inline bool Holds(const CPlace& outer, const CPlace& inner) {
    return outer.left <= inner.left && inner.right <= outer.right && outer.top <= inner.top &&
           inner.bottom <= outer.bottom;
}
inline bool HoldsMiddle(const CPlace& outer, const CPlace& inner) {
    const double x = (inner.left + inner.right) / 2;
    const double y = (inner.top + inner.bottom) / 2;
    return outer.left <= x && x <= outer.right && outer.top <= y && y <= outer.bottom;
}
inline double RoomBetween(const CPlace& one, const CPlace& other) {
    const double across = std::max(one.left - other.right, other.left - one.right);
    const double down = std::max(one.top - other.bottom, other.top - one.bottom);
    return std::max({across, down, 0.0});
}

inline bool IsBox(const CDrawnShape& shape) {
    return shape.kind == CDrawnShape::EKind::Outline || shape.kind == CDrawnShape::EKind::Area;
}

/// Counts the steps of all that grows with the square of what a page holds, and throws when a page takes too long.
class CEffort {
public:
    void Add(std::size_t more) {
        constexpr std::size_t most = 100'000'000;  // part of a second
        steps += more;
        if (steps > most) {
            throw CTooLong();
        }
    }
    struct CTooLong {};

private:
    std::size_t steps = 0;
};

}  // namespace Drawings
