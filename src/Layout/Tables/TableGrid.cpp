/*
 * Stores a rectangle of a grid as numbers and tests whether they make a valid one. The rectangle
 * itself has to be set before loading, since the sizes of the segment arrays follow from it.
 * IsWhole first lets FindOwners write each cell's number on its places, then compares the numbers
 * on both sides of each inner separator with the stored segment kinds.
 */
#include "Layout/Tables/TableGrid.h"

#include <algorithm>

namespace Kavari {

namespace {

/// The number of the cell at each place of a rectangle, row by row; nothing unless every place has just one.
VObj::CArray<int32_t> FindOwners(const GridRect& rect, const VObj::CArray<GridRect>& cells) {
    const auto width = static_cast<std::size_t>(rect.right - rect.left);
    VObj::CArray<int32_t> owners(width * static_cast<std::size_t>(rect.bottom - rect.top), -1);
    int32_t number = 0;
    for (const GridRect& cell : cells) {
        // Keeps the writes below within owners.
        if (cell.IsEmpty() || !rect.IncludesRect(cell)) {
            return {};
        }
        for (int32_t y = cell.top; y < cell.bottom; ++y) {
            const std::size_t row = width * static_cast<std::size_t>(y - rect.top);
            const auto places = std::span(owners).subspan(row + static_cast<std::size_t>(cell.left - rect.left),
                                                          static_cast<std::size_t>(cell.right - cell.left));
            if (std::ranges::any_of(places, [](int32_t owner) { return owner >= 0; })) {
                return {};
            }
            std::ranges::fill(places, number);
        }
        ++number;
    }
    // A place left at -1 is a gap. An empty rectangle gives an empty array too, so IsWhole refuses
    // it.
    return std::ranges::find(owners, -1) == owners.end() ? owners : VObj::CArray<int32_t>();
}

}  // namespace

void CTableGridPart::Serialize(VObj::CArchive& archive) {
    archive.Serialize(cells);
    if (archive.IsLoading()) {
        const int64_t columns = GetLength(SpanOn(EAxis::X, rect));
        const int64_t rows = GetLength(SpanOn(EAxis::Y, rect));
        // Worked out in 64 bits and checked before the arrays grow. For 2 columns by 3 rows it is
        // 3 * 3 + 4 * 2 = 17.
        archive.CheckCount((columns + 1) * rows + (rows + 1) * columns, sizeof(int32_t));
        segments[0].resize(static_cast<std::size_t>((columns + 1) * rows));
        segments[1].resize(static_cast<std::size_t>((rows + 1) * columns));
    }
    for (auto& kinds : segments) {
        for (int32_t& kind : kinds) {
            archive.Serialize(kind);
        }
    }
}

std::span<const int32_t> CTableGridPart::GetSegments(EAxis axis, int32_t separator) const {
    const auto length = static_cast<std::size_t>(GetLength(SpanOn(Across(axis), rect)));
    // Separators are numbered as in the grid, not from the rectangle: if it begins at column 4 and
    // has 3 rows, separator 5 has place 1 and segments 3 to 5.
    const auto place = static_cast<std::size_t>(separator - rect.*BeginOn(axis));
    return std::span(segments[static_cast<std::size_t>(axis)]).subspan(place * length, length);
}

bool CTableGridPart::IsWhole() const {
    const auto isMisplaced = [](const GridRect& a, const GridRect& b) { return !IsBefore(a, b); };
    const VObj::CArray<int32_t> owners = FindOwners(rect, cells);
    if (owners.empty() || std::ranges::adjacent_find(cells, isMisplaced) != cells.end()) {
        return false;
    }
    const auto ownerAt = [&](GridPosition place) {
        const int32_t row = (place.y - rect.top) * (rect.right - rect.left);
        return owners[static_cast<std::size_t>(row + place.x - rect.left)];
    };
    for (const EAxis axis : Axes) {
        const VObj::CInterval separators = SpanOn(axis, rect);
        for (int32_t separator = separators.begin; separator <= separators.end; ++separator) {
            const bool isEdge = separator == separators.begin || separator == separators.end;
            int32_t across = rect.*BeginOn(Across(axis));
            for (const int32_t kind : GetSegments(axis, separator)) {
                // The edge test comes first, as ownerAt would look outside the rectangle there.
                const bool isBorder = isEdge || ownerAt(PositionOn(axis, separator - 1, across)) !=
                                                    ownerAt(PositionOn(axis, separator, across));
                // Fails both ways: for a border inside a cell and for a missing one between two
                // cells.
                if (isBorder != (kind != SegmentType::None)) {
                    return false;
                }
                ++across;
            }
        }
    }
    return true;
}

}  // namespace Kavari
