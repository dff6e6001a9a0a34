#include "Recognition/Layout/Tables/TableGrid.h"

#include "Recognition/Page/Pix.h"

#include <algorithm>

namespace Recognition {

VObj::CArray<VObj::CRect> CTableGrid::GetCells() const {
    VObj::CArray<VObj::CRect> cells = spans;
    for (int32_t row = 0; row + 1 < std::ssize(rows); ++row) {
        for (int32_t column = 0; column + 1 < std::ssize(columns); ++column) {
            const VObj::CRect cell{column, row, column + 1, row + 1};
            if (std::ranges::none_of(spans, [&](const VObj::CRect& span) { return span.IncludesRect(cell); })) {
                cells.push_back(cell);
            }
        }
    }
    return cells;
}

VObj::CRect CTableGrid::GetPlace(const VObj::CRect& cell) const {
    const auto at = [](const VObj::CArray<int32_t>& lines, int32_t index) {
        return lines[static_cast<std::size_t>(index)];
    };
    return {at(columns, cell.left), at(rows, cell.top), at(columns, cell.right), at(rows, cell.bottom)};
}

VObj::CArray<int32_t> FindGaps(VObj::CArray<VObj::CInterval> spans, int32_t least) {
    std::ranges::sort(spans);
    VObj::CArray<int32_t> middles;
    int32_t end = spans.empty() ? 0 : spans.front().end;
    for (const VObj::CInterval& span : spans) {
        if (span.begin - end >= least) {
            middles.push_back((end + span.begin) / 2);
        }
        end = std::max(end, span.end);
    }
    return middles;
}

void DivideRows(CTableGrid& grid, const VObj::CArray<VObj::CRect>& places) {
    VObj::CArray<int32_t> rows = grid.rows;
    for (std::size_t i = 1; i < grid.rows.size(); ++i) {
        VObj::CArray<VObj::CInterval> lines;
        for (const VObj::CRect& place : places) {
            const int32_t middle = (place.top + place.bottom) / 2;
            if (middle > grid.rows[i - 1] && middle < grid.rows[i]) {
                lines.push_back({place.top, place.bottom});
            }
        }
        std::ranges::copy(FindGaps(std::move(lines), 2), std::back_inserter(rows));
    }
    grid.hasLines = grid.hasLines && rows.size() == grid.rows.size();  // or some, which are looked for
    std::ranges::sort(rows);
    const auto find = [&](int32_t row) {
        return static_cast<int32_t>(std::ranges::find(rows, grid.rows[static_cast<std::size_t>(row)]) - rows.begin());
    };
    VObj::CArray<VObj::CRect> spans;
    for (const VObj::CRect& span : grid.spans) {
        if (Height(span) > 1) {
            spans.push_back({span.left, find(span.top), span.right, find(span.bottom)});
            continue;
        }
        for (int32_t row = find(span.top); row < find(span.bottom); ++row) {
            spans.push_back({span.left, row, span.right, row + 1});
        }
    }
    grid.rows = std::move(rows);
    grid.spans = std::move(spans);
}

}  // namespace Recognition
