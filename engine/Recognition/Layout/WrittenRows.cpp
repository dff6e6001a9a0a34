#include "Recognition/Layout/WrittenRows.h"

#include <algorithm>
#include <cmath>

namespace Recognition {

namespace {

/// Whether a line goes on with the text of a cell.
bool GoesOn(const CWrittenCell& cell, const CPiece& line) {
    const CPiece& last = cell.lines.back();
    const double step = line.baseline - last.baseline;
    const double size = std::max(line.size, last.size);
    return step > 0.5 * size && step < MostStep * size && line.rect.left < cell.rect.right &&
           line.rect.right > cell.rect.left && std::abs(line.size - last.size) < 0.2 * size;
}

bool StandsBeside(const CPiece& line, const VObj::CRect& rect) {
    return line.rect.left >= rect.right && line.rect.top < rect.bottom - line.size / 4 &&
           line.rect.bottom > rect.top + line.size / 4;
}

/// Whether a line begins below the cells before the last one.
bool ReachesBack(const CWrittenRow& row, const CPiece& line) {
    return row.cells.size() > 1 && line.rect.left < row.cells[row.cells.size() - 2].rect.right;
}

/// Whether a line may begin the row below.
bool IsNextBelow(const CPiece& line, const VObj::CRect& rect) {
    const double room = line.rect.top - rect.bottom;
    return room > -0.3 * line.size && room < 2.2 * line.size;
}

/// Rows that are written one after the other.
class CRowsOfCells {
public:
    void Add(const CPiece& line) {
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
        if (StandsBeside(line, row.GetRect()) || IsBesideLastLine(line)) {
            DivideFirstCell(line);
            groups.back().back().cells.emplace_back().Add(line);
        } else if (GoesOn(row.cells.back(), line) && !ReachesBack(row, line)) {
            row.cells.back().Add(line);
        } else {
            if (!IsNextBelow(line, row.GetRect())) {
                DivideRow(line);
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
    void DivideRow(const CPiece& line) {
        CWrittenRow& row = groups.back().back();
        for (auto cell = row.cells.begin() + 1; cell != row.cells.end(); ++cell) {
            CWrittenRow rest{{cell, row.cells.end()}};
            if (line.rect.left >= (cell - 1)->rect.right && IsNextBelow(line, rest.GetRect())) {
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
    std::ranges::for_each(lines, [&](const CPiece& line) { rows.Add(line); });
    return rows.Take();
}

}  // namespace Recognition
