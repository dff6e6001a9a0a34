#include "Recognition/Layout/Tables/WrittenRows.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace Recognition {

namespace {

/// Whether a line goes on with the text of a cell.
bool GoesOn(const CWrittenCell& cell, const CPiece& line) {
    const CPiece& last = cell.lines.back();
    const double step = line.baseline - last.baseline;
    const double size = std::max(line.size, last.size);
    return step > 0.5 * size && step < MostStep * size && AreAboveEachOther(line.rect, cell.rect) &&
           std::abs(line.size - last.size) < 0.2 * size;
}

/// The text that begins with the first of some lines.
CWrittenCell FindText(std::span<const CPiece> lines) {
    CWrittenCell text;
    for (auto line = lines.begin(); line != lines.end() && (text.lines.empty() || GoesOn(text, *line)); ++line) {
        text.Add(*line);
    }
    return text;
}

/// Whether a row goes on with a line beside it. A text with more lines than others may have these beside its middle.
bool StandsBeside(std::span<const CPiece> lines, const VObj::CRect& rect) {
    const CPiece& line = lines.front();
    if (line.rect.left < rect.right || line.rect.top >= rect.bottom - line.size / 4) {
        return false;
    }
    const auto isAtMiddle = [&](const VObj::CRect& text) {
        return std::abs(text.top + text.bottom - rect.top - rect.bottom) < 0.4 * line.size;
    };
    return line.rect.bottom > rect.top + line.size / 4 || isAtMiddle(FindText(lines).rect);
}

/// The row that begins with the first of some lines, whose other texts may begin higher.
VObj::CRect FindRow(std::span<const CPiece> lines) {
    CWrittenCell text = FindText(lines);
    VObj::CRect row = text.rect;
    for (lines = lines.subspan(text.lines.size()); !lines.empty() && StandsBeside(lines, row);
         lines = lines.subspan(text.lines.size())) {
        text = FindText(lines);
        row = Joined(row, text.rect);
    }
    return row;
}

/// Whether a line begins below the cells before the last one.
bool ReachesBack(const CWrittenRow& row, const CPiece& line) {
    return row.cells.size() > 1 && line.rect.left < row.cells[row.cells.size() - 2].rect.right;
}

/// Whether a line is the first cell of a row whose numbers, or dashes in their places, were written before it.
bool IsBeforeNumbers(const CPiece& line, const CWrittenRow& row) {
    const CWrittenCell& first = row.cells.front();
    return std::abs(first.lines.front().baseline - line.baseline) < SameLine * line.size &&
           line.rect.right < first.rect.left && std::ranges::all_of(row.cells, [](const CWrittenCell& cell) {
               return cell.lines.front().letterCount <= 1 || IsNumber(cell.lines.front());
           });
}

/// Whether what begins with some lines may be the row below.
bool IsNextBelow(std::span<const CPiece> lines, const VObj::CRect& rect) {
    const double size = lines.front().size;
    const auto isClose = [&](int32_t top) { return top - rect.bottom < 2.2 * size; };
    const int32_t top = lines.front().rect.top;
    return top - rect.bottom > -0.3 * size && (isClose(top) || isClose(FindRow(lines).top));
}

/// Rows that are written one after the other.
class CRowsOfCells {
public:
    /// Adds the first of the lines that follow.
    void Add(std::span<const CPiece> lines) {
        const CPiece& line = lines.front();
        if (groups.empty()) {
            groups.emplace_back().emplace_back().cells.emplace_back().Add(line);
            return;
        }
        if (IsBesideNote(line)) {
            const CWrittenCell note = groups.back().back().cells.front();
            groups.back().pop_back();
            DivideFirstCell(line);
            std::ranges::for_each(note.lines,
                                  [&](const CPiece& each) { groups.back().back().cells.front().Add(each); });
            groups.back().back().cells.emplace_back().Add(line);
            return;
        }
        CWrittenRow& row = groups.back().back();
        if (StandsBeside(lines, row.GetRect()) || IsBesideLastLine(line) || EndsWithHead(lines)) {
            DivideFirstCell(line);
            groups.back().back().cells.emplace_back().Add(line);
        } else if (IsBeforeNumbers(line, row)) {
            row.cells.emplace(row.cells.begin())->Add(line);
        } else if (GoesOn(row.cells.back(), line) && !ReachesBack(row, line)) {
            row.cells.back().Add(line);
        } else {
            if (!IsNextBelow(lines, row.GetRect())) {
                DivideRow(lines);
            }
            groups.back().emplace_back().cells.emplace_back().Add(line);
        }
    }
    VObj::CArray<CWrittenRows> Take() { return std::move(groups); }

private:
    VObj::CArray<CWrittenRows> groups;

    /// Whether the last row is only a note in smaller letters below the one above, as a line beside that shows.
    bool IsBesideNote(const CPiece& line) const {
        const CWrittenRows& rows = groups.back();
        if (rows.size() < 2 || rows.back().cells.size() > 1 || rows[rows.size() - 2].cells.size() > 1) {
            return false;
        }
        const CWrittenCell& note = rows.back().cells.front();
        const CWrittenCell& cell = rows[rows.size() - 2].cells.front();
        return note.lines.size() == 1 && note.lines.front().size < cell.lines.back().size &&
               std::abs(cell.lines.back().baseline - line.baseline) < SameLine * line.size &&
               line.rect.left >= std::max(cell.rect.right, note.rect.right);
    }

    /// A line may stand beside the last one of the row's only cell, where others above are wider.
    bool IsBesideLastLine(const CPiece& line) const {
        const CWrittenRow& row = groups.back().back();
        const CPiece& last = row.cells.back().lines.back();
        return row.cells.size() == 1 && std::abs(last.baseline - line.baseline) < SameLine * line.size &&
               line.rect.left >= last.rect.right;
    }

    /// Whether the first row goes on with a text that begins higher, as the names of columns do that end at one height.
    /// One of many lines may also end a little lower.
    bool EndsWithHead(std::span<const CPiece> lines) const {
        constexpr std::size_t manyLines = 4;
        const VObj::CRect row = groups.back().back().GetRect();
        const CWrittenCell text = FindText(lines);
        const double tolerated = text.lines.size() < manyLines ? 0.2 : 0.7;
        return groups.back().size() == 1 && text.rect.left >= row.right &&
               std::abs(text.rect.bottom - row.bottom) < tolerated * lines.front().size;
    }

    /// Where only the last line of a row's first cell has a neighbour, the others are rows of their own.
    void DivideFirstCell(const CPiece& neighbour) {
        CWrittenRow& row = groups.back().back();
        CPieces lines = row.cells.front().lines;
        if (row.cells.size() > 1 || lines.size() < 2 ||
            std::abs(lines.back().baseline - neighbour.baseline) > SameLine * neighbour.size) {
            return;
        }
        row.cells.clear();
        for (const CPiece& line : lines) {
            if (&line == &lines.back()) {
                groups.back().emplace_back();
            }
            CWrittenRow& last = groups.back().back();
            (last.cells.empty() ? last.cells.emplace_back() : last.cells.back()).Add(line);
        }
    }

    /// A line that is no part of the last row begins a new group. But where it stands below the row's last cells and
    /// beside the others, these are a text beside rows.
    void DivideRow(std::span<const CPiece> lines) {
        CWrittenRow& row = groups.back().back();
        for (auto cell = row.cells.begin() + 1; cell != row.cells.end(); ++cell) {
            CWrittenRow rest{{cell, row.cells.end()}};
            if (lines.front().rect.left >= (cell - 1)->rect.right && IsNextBelow(lines, rest.GetRect())) {
                row.cells.erase(cell, row.cells.end());
                groups.push_back({std::move(rest)});
                return;
            }
        }
        groups.emplace_back();
    }
};

}  // namespace

VObj::CArray<CWrittenRows> FindWrittenRows(const CPieces& lines) {
    CRowsOfCells rows;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        rows.Add(std::span(lines).subspan(i));
    }
    return rows.Take();
}

}  // namespace Recognition
