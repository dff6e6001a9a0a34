#include "Recognition/Layout/Tables/DrawnGrids.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

namespace {

struct CCell {
    /// Counted in columns and rows.
    VObj::CRect span;
    /// Of its texts; 0 without any.
    int32_t textHeight = 0;
    /// Its text is wider than a sign or a point.
    bool isWord = false;
    /// Holds something larger than letters.
    bool isDrawn = false;
    /// As the heads of many tables.
    bool isDark = false;
};

/// Of two lines that are drawn close together the grid has one; the other lies inside the cell, and letters may touch
/// it.
void ClearSecondLines(PIX* cell, int32_t resolution) {
    const int32_t apart = resolution / 20;
    const CPix lines = FindBricks(cell, std::max(pixGetWidth(cell) / 4, resolution / 4), 1);
    for (const VObj::CRect& line : FindShapes(lines.get())) {
        if (line.bottom <= apart || line.top >= pixGetHeight(cell) - apart) {
            Fill(cell, Widened(line, 1, 1), PIX_CLR);
        }
    }
}

CCell LookInto(const CTableGrid& grid, const VObj::CRect& span, PIX* binary, int32_t resolution) {
    const int32_t line = std::max(resolution / 40, 2);
    CCell cell{span};
    const CPix inside = Cut(binary, Widened(grid.GetPlace(span), -line, -line));
    if (inside == nullptr) {
        return cell;
    }
    cell.isDark = GetBlackShare(inside.get()) > 0.5f;
    ClearSecondLines(inside.get(), resolution);
    VObj::CRect text;
    bool hasThinLine = false;
    for (const VObj::CRect& shape : FindShapes(inside.get())) {
        const bool isThin = std::min(Width(shape), Height(shape)) <= line;
        const bool joinsBoxes = isThin && shape.top == 0 && Height(shape) > 4 * Width(shape);
        // Letters may touch each other, as those of "www" do.
        if (joinsBoxes || Height(shape) >= resolution / 4 ||
            Width(shape) >= std::max(resolution / 4, 5 * Height(shape))) {
            hasThinLine = hasThinLine || isThin;
            cell.isDrawn = cell.isDrawn || (!cell.isDark && !isThin);
        } else if (Height(shape) >= LeastLetterHeight(resolution)) {
            text = text.IsEmpty() ? shape : Joined(text, shape);
        }
    }
    // Beside a text, thin lines divide the fields of this row alone, or are there to write on.
    cell.isDrawn = cell.isDrawn || (!cell.isDark && hasThinLine && text.IsEmpty());
    cell.textHeight = Height(text);
    cell.isWord = Width(text) > 2 * Height(text);
    return cell;
}

VObj::CArray<CCell> FindCells(const CTableGrid& grid, PIX* binary, int32_t resolution) {
    VObj::CArray<CCell> cells;
    std::ranges::transform(grid.GetCells(), std::back_inserter(cells),
                           [&](const VObj::CRect& span) { return LookInto(grid, span, binary, resolution); });
    return cells;
}

/// Whether most of some cells hold a text.
template <class TChosen>
bool AreWritten(const VObj::CArray<CCell>& cells, TChosen isChosen) {
    std::ptrdiff_t chosen = 0;
    std::ptrdiff_t written = 0;
    for (const CCell& cell : cells) {
        if (isChosen(cell)) {
            ++chosen;
            written += cell.isDark || (cell.textHeight > 0 && !cell.isDrawn) ? 1 : 0;
        }
    }
    return written * 10 >= chosen * 7;
}

/// Where there are few words, the first row or column of a table tells what belongs into the others.
bool HasNeitherWordsNorHead(const VObj::CArray<CCell>& cells) {
    const auto isWritten = [](const CCell& cell) { return cell.textHeight > 0; };
    return std::ranges::count_if(cells, &CCell::isWord) * 2 < std::ranges::count_if(cells, isWritten) &&
           !AreWritten(cells, [](const CCell& cell) { return cell.span.top == 0; }) &&
           !AreWritten(cells, [](const CCell& cell) { return cell.span.left == 0 && cell.span.top > 0; });
}

}  // namespace

bool IsGraphPaper(const CTableGrid& grid, int32_t resolution) {
    constexpr std::size_t mostOfTable = 50;
    const auto count = static_cast<int32_t>(grid.columns.size());
    return grid.columns.size() > mostOfTable && Width(grid.GetRect()) * 8 < count * resolution;
}

bool IsDrawnGrid(const CTableGrid& grid, PIX* binary, int32_t resolution) {
    const VObj::CArray<CCell> cells = FindCells(grid, binary, resolution);
    const bool holdsMoreThanLetters = std::ranges::count_if(cells, &CCell::isDrawn) * 8 > std::ssize(cells);
    return holdsMoreThanLetters || HasNeitherWordsNorHead(cells);
}

}  // namespace Recognition
