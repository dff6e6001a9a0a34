#pragma once

#include <Kavari/Layout/ITableBlock.h>

#include <VObj/Archive/Archive.h>

#include <array>

/// The grid of a table as plain numbers. What holds for columns and rows alike is written once, for an axis:
/// separators on the X axis are the vertical ones, which divide columns, and those on the Y axis divide rows.
namespace Kavari {

enum class EAxis { X, Y };
constexpr EAxis Axes[] = {EAxis::X, EAxis::Y};

constexpr EAxis Across(EAxis axis) {
    return axis == EAxis::X ? EAxis::Y : EAxis::X;
}
/// Where a rectangle begins on the axis: `rect.*BeginOn(axis)`.
constexpr int32_t GridRect::*BeginOn(EAxis axis) {
    return axis == EAxis::X ? &GridRect::left : &GridRect::top;
}
constexpr int32_t GridRect::*EndOn(EAxis axis) {
    return axis == EAxis::X ? &GridRect::right : &GridRect::bottom;
}
constexpr VObj::CInterval SpanOn(EAxis axis, const GridRect& rect) {
    return {rect.*BeginOn(axis), rect.*EndOn(axis)};
}
constexpr GridPosition PositionOn(EAxis axis, int32_t along, int32_t across) {
    return axis == EAxis::X ? GridPosition{along, across} : GridPosition{across, along};
}
constexpr int32_t GetLength(const VObj::CInterval& span) {
    return span.end - span.begin;
}

/// The order of cells.
constexpr bool IsBefore(const GridRect& a, const GridRect& b) {
    return a.top < b.top || (a.top == b.top && a.left < b.left);
}

/// The cells and borders in a rectangle of a grid. Stored as the cells' rectangles with their count, and the kinds of
/// the segments of the vertical and then the horizontal separators, as int32.
struct CTableGridPart {
    /// Isn't stored.
    GridRect rect;
    VObj::CArray<GridRect> cells;
    /// By axis: the segments of each separator from the first edge of the rectangle to the last.
    std::array<VObj::CArray<int32_t>, 2> segments;

    void Serialize(VObj::CArchive& archive);
    /// The segments of one of the separators.
    std::span<const int32_t> GetSegments(EAxis axis, int32_t separator) const;
    /// Whether the cells stand in order and cover every place once, and borders are just where cells meet and along the
    /// edges.
    bool IsWhole() const;
};

}  // namespace Kavari
