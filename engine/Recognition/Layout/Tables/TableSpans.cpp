#include "Recognition/Layout/Tables/TableSpans.h"

#include "Recognition/Layout/Tables/TableLines.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

namespace {

/// Joins the cells between which no line is drawn, unless they have texts that stand apart.
class CSpanFinder {
public:
    CSpanFinder(const CTableGrid& tableGrid, PIX* drawnLines, PIX* writtenText, int32_t leastGap)
        : grid(tableGrid), lines(drawnLines), text(writtenText), gap(leastGap) {}

    VObj::CArray<VObj::CRect> Find() {
        const auto columnCount = static_cast<int32_t>(grid.columns.size()) - 1;
        const auto rowCount = static_cast<int32_t>(grid.rows.size()) - 1;
        int32_t linedCount = 0;
        for (int32_t row = 0; row < rowCount; ++row) {
            linedCount += HasLineDown(row) ? 1 : 0;
        }
        areRowsLined = linedCount * 2 >= rowCount;
        for (int32_t row = 0; row < rowCount; ++row) {
            for (int32_t column = 0; column < columnCount; ++column) {
                VObj::CRect cell{column, row, column + 1, row + 1};
                if (IsTaken(cell)) {
                    continue;
                }
                while (cell.right < columnCount && IsOpen(cell, cell.right, EWay::Down)) {
                    ++cell.right;
                }
                while (cell.bottom < rowCount && IsOpen(cell, cell.bottom, EWay::Across)) {
                    ++cell.bottom;
                }
                if (HasTextInEachRow(cell)) {
                    for (int32_t each = cell.top; each < cell.bottom; ++each) {
                        spans.push_back({cell.left, each, cell.right, each + 1});
                    }
                } else {
                    spans.push_back(cell);
                }
            }
        }
        std::erase_if(spans, [](const VObj::CRect& span) { return Area(span) == 1; });
        return std::move(spans);
    }

private:
    const CTableGrid& grid;
    PIX* const lines;
    PIX* const text;
    const int32_t gap;
    /// Whether most rows have lines between their cells. Where they don't, an empty cell is one, too, but for high
    /// rows: these may hold a chart.
    bool areRowsLined = true;
    VObj::CArray<VObj::CRect> spans;

    int32_t X(int32_t line) const { return grid.columns[static_cast<std::size_t>(line)]; }
    int32_t Y(int32_t line) const { return grid.rows[static_cast<std::size_t>(line)]; }
    bool IsTaken(const VObj::CRect& cell) const {
        return std::ranges::any_of(spans, [&](const VObj::CRect& span) { return !Common(span, cell).IsEmpty(); });
    }
    bool HasLineDown(int32_t row) const {
        for (int32_t line = 1; line + 1 < static_cast<int32_t>(grid.columns.size()); ++line) {
            if (HasLine(lines, {X(line), Y(row), X(line), Y(row + 1)})) {
                return true;
            }
        }
        return false;
    }
    int32_t MeasureLetters(const VObj::CRect& place) const {
        const CPix part = Cut(text, place);
        return part ? Recognition::MeasureLetters(FindShapes(part.get())) : 0;
    }
    struct CTextsBeside {
        VObj::CRect left;
        VObj::CRect right;

        bool AreBoth() const { return !left.IsEmpty() && !right.IsEmpty(); }
        int32_t GetRoom() const { return right.left - left.right; }
    };
    /// What stands in the columns next to a line of the grid.
    CTextsBeside FindTextsBeside(const VObj::CRect& cell, int32_t line) const {
        const int32_t top = Y(cell.top) + gap / 4;
        const int32_t bottom = Y(cell.bottom) - gap / 4;
        return {FindInked(text, {X(line - 1), top, X(line), bottom}),
                FindInked(text, {X(line), top, X(line + 1), bottom})};
    }
    /// Whether the texts of a row leave room at each line of the grid, though few of these are drawn there. Words of
    /// texts that go over several columns would do so by chance only.
    bool HasTextInEachColumn(int32_t row) const {
        constexpr int32_t fewest = 3;
        int32_t count = 0;
        for (int32_t line = 1; line + 1 < static_cast<int32_t>(grid.columns.size()); ++line) {
            const CTextsBeside texts = FindTextsBeside({line, row, line + 1, row + 1}, line);
            if (!texts.AreBoth() || texts.GetRoom() < gap / 2) {
                return false;
            }
            count += HasLine(lines, {X(line), Y(row), X(line), Y(row + 1)}) ? 0 : 1;
        }
        return count >= fewest;
    }
    /// Whether a text of a row goes over a line of the grid, as titles do.
    bool HasTextOverLine(int32_t row) const {
        for (int32_t line = 1; line + 1 < static_cast<int32_t>(grid.columns.size()); ++line) {
            const CTextsBeside texts = FindTextsBeside({line, row, line + 1, row + 1}, line);
            if (texts.AreBoth() && texts.GetRoom() < gap / 2) {
                return true;
            }
        }
        return false;
    }
    /// Whether a column ends there though no line tells it, as in the dark head of a table. Where a row has lines
    /// between other cells, there must be more room than a typewriter leaves between words. Between those of a large
    /// title there is less than its letters are high.
    bool AreApart(const VObj::CRect& cell, int32_t line) const {
        const CTextsBeside texts = FindTextsBeside(cell, line);
        const bool isLined = HasLineDown(cell.top);
        if (!texts.AreBoth()) {
            return !isLined && !areRowsLined && Y(cell.bottom) - Y(cell.top) < 4 * gap && !HasTextOverLine(cell.top);
        }
        return texts.GetRoom() >= std::max(isLined ? 2 * gap : gap, MeasureLetters(Joined(texts.left, texts.right))) ||
               HasTextInEachColumn(cell.top);
    }
    /// Whether a line is drawn between two columns of a cell's rows. What begins lower, within a word, is the stroke of
    /// a letter that meets the line below, as that of a "q" may.
    bool HasLineBetween(const VObj::CRect& cell, int32_t line) const {
        const int32_t top = Y(cell.top) + gap / 4;
        const int32_t bottom = Y(cell.bottom);
        if (!HasLine(lines, {X(line), Y(cell.top), X(line), bottom})) {
            return false;
        }
        const CTextsBeside texts = FindTextsBeside(cell, line);
        return HasLine(lines, {X(line), top, X(line), top + (bottom - top) / 5}) || !texts.AreBoth() ||
               texts.GetRoom() >= gap;
    }
    /// Whether a row ends there though the scan has lost its pale line: its text stands further from the next one than
    /// the lines of one text do, or each in the middle of its row.
    bool AreRowsApart(const VObj::CRect& cell, int32_t line) const {
        const int32_t edge = gap / 4;
        const int32_t left = X(cell.left) + edge;
        const int32_t right = X(cell.right) - edge;
        const VObj::CRect above = FindInked(text, {left, Y(line - 1) + edge, right, Y(line) - edge});
        const VObj::CRect below = FindInked(text, {left, Y(line) + edge, right, Y(line + 1) - edge});
        const auto isAtMiddle = [&](const VObj::CRect& found, int32_t row) {
            return std::abs(found.top + found.bottom - Y(row) - Y(row + 1)) < gap / 2;
        };
        const bool areAtMiddle = isAtMiddle(above, line - 1) && isAtMiddle(below, line);
        return !above.IsEmpty() && !below.IsEmpty() &&
               below.top - above.bottom > (areAtMiddle ? gap : std::max(gap, std::min(Height(above), Height(below))));
    }
    /// Whether a high cell is several, as the names of rows are that stand beside the lines of a table: each has a text
    /// of its own, and most of these are short. The lines of one text stand anywhere, and fill it.
    bool HasTextInEachRow(const VObj::CRect& cell) const {
        constexpr int32_t fewest = 3;
        const int32_t rowCount = Height(cell);
        if (rowCount < fewest) {
            return false;
        }
        const int32_t edge = gap / 4;
        const int32_t left = X(cell.left) + edge;
        const int32_t right = X(cell.right) - edge;
        int32_t shortCount = 0;
        int32_t crossed = 0;
        for (int32_t row = cell.top; row < cell.bottom; ++row) {
            const VObj::CRect found = FindInked(text, {left, Y(row) + edge, right, Y(row + 1) - edge});
            if (found.IsEmpty()) {
                return false;
            }
            shortCount += 4 * Width(found) < 3 * (right - left) ? 1 : 0;
            crossed += row > cell.top && !FindInked(text, {left, Y(row) - 1, right, Y(row) + 1}).IsEmpty() ? 1 : 0;
        }
        return shortCount * 2 > rowCount && crossed * 4 <= rowCount;
    }
    /// Whether only the row above a line has a line at the cell's side, and the text below runs on over that: it stands
    /// in a wider cell. Or there is none: below a box to fill in and its name there may be nothing.
    bool IsAboveOther(const VObj::CRect& cell, int32_t line) const {
        const auto hasSide = [&](int32_t side, int32_t row) {
            return HasLine(lines, {X(side), Y(row), X(side), Y(row + 1)});
        };
        const auto ends = [&](int32_t side) { return hasSide(side, line - 1) && !hasSide(side, line); };
        const auto isCrossed = [&](int32_t side) {
            if (side == 0 || side + 1 == static_cast<int32_t>(grid.columns.size())) {
                return false;
            }
            const CTextsBeside texts = FindTextsBeside({side, line, side + 1, line + 1}, side);
            return texts.AreBoth() && texts.GetRoom() < gap / 4;
        };
        const bool endsAtLeft = ends(cell.left);
        const bool endsAtRight = ends(cell.right);
        return (endsAtLeft && isCrossed(cell.left)) || (endsAtRight && isCrossed(cell.right)) ||
               ((endsAtLeft || endsAtRight) &&
                FindInked(text, {X(cell.left) + gap / 4, Y(line) + gap / 4, X(cell.right) - gap / 4,
                                 Y(line + 1) - gap / 4})
                    .IsEmpty());
    }
    /// Whether the cell can grow over the line at its end: the other side is free, and like it from piece to piece.
    bool IsOpen(const VObj::CRect& cell, int32_t line, EWay way) const {
        if (way == EWay::Down) {
            return !IsTaken({line, cell.top, line + 1, cell.bottom}) && !HasLineBetween(cell, line) &&
                   !AreApart(cell, line);
        }
        for (int32_t column = cell.left; column < cell.right; ++column) {
            if (HasLine(lines, {X(column), Y(line), X(column + 1), Y(line)}) ||
                (column > cell.left && HasLine(lines, {X(column), Y(line), X(column), Y(line + 1)}))) {
                return false;
            }
        }
        return !IsTaken({cell.left, line, cell.right, line + 1}) && !AreRowsApart(cell, line) &&
               !IsAboveOther(cell, line);
    }
};

}  // namespace

VObj::CArray<VObj::CRect> FindSpans(const CTableGrid& grid, PIX* lines, PIX* text, int32_t gap) {
    return CSpanFinder(grid, lines, text, gap).Find();
}

}  // namespace Recognition
