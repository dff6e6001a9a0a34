#include "Recognition/Layout/SeenTables.h"

#include "Recognition/Layout/WrittenTables.h"
#include "Text/LineLooks.h"

#include <algorithm>
#include <cmath>

namespace Recognition {

namespace {

/// Whether a line goes on with a cell of the row above it: it stands alone, begins where that does, and closer to it
/// than to what follows, or has nothing in the first column.
CWrittenCell* FindContinued(const CPieces& line, CWrittenRow& row, const CPiece* next) {
    const CPiece& text = line.front();
    if (line.size() > 1 || row.cells.size() < 2) {
        return nullptr;
    }
    const auto cell = std::ranges::find_if(row.cells, [&](const CWrittenCell& each) {
        return std::abs(each.rect.left - text.rect.left) < 0.3 * text.size;
    });
    if (cell == row.cells.end() || text.rect.left >= cell->rect.right ||
        std::abs(text.size - cell->lines.back().size) > 0.2 * text.size) {
        return nullptr;
    }
    const double step = text.baseline - cell->lines.back().baseline;
    const bool isClose = step < 1.7 * text.size;
    const bool isCloser = next == nullptr || next->baseline - text.baseline > step + 0.15 * text.size;
    return isClose && (cell != row.cells.begin() || isCloser) ? &*cell : nullptr;
}

/// Holes and specks: a single shape with nothing above and below it.
void RemoveSpecks(VObj::CArray<CPieces>& lines) {
    const VObj::CArray<CPieces> all = lines;
    const auto isAlone = [&](const CPiece& part) {
        const auto isOver = [&](const CPiece& other) {
            return other.baseline != part.baseline && other.rect.left < part.rect.right &&
                   other.rect.right > part.rect.left;
        };
        return part.letterCount == 1 &&
               std::ranges::none_of(all, [&](const CPieces& line) { return std::ranges::any_of(line, isOver); });
    };
    std::ranges::for_each(lines, [&](CPieces& line) { std::erase_if(line, isAlone); });
    std::erase_if(lines, [](const CPieces& line) { return line.empty(); });
}

/// Joins parts between which there is little more room than between words, where words of other lines stand across it.
void JoinAcross(VObj::CArray<CPieces>& lines) {
    constexpr double mostRoom = 1.2;
    VObj::CArray<CPieces> all = lines;
    std::erase_if(all, [](const CPieces& line) { return line.size() < 2; });
    const auto isCrossed = [&](int32_t x) {
        const auto hasWordAt = [=](const CPieces& line) {
            return std::ranges::any_of(line, [=](const CPiece& part) {
                const auto isAt = [=](const CPiece& word) { return word.rect.left < x && word.rect.right > x; };
                return part.words.empty() ? isAt(part) : std::ranges::any_of(part.words, isAt);
            });
        };
        const std::ptrdiff_t count = std::ranges::count_if(all, hasWordAt);
        return count > 1 && count * 5 > std::ssize(all);
    };
    for (CPieces& line : lines) {
        for (std::size_t i = 1; i < line.size();) {
            if (RoomBetween(line[i - 1], line[i]) < mostRoom &&
                isCrossed((line[i - 1].rect.right + line[i].rect.left) / 2)) {
                Join(line[i - 1], line[i]);
                line.erase(line.begin() + static_cast<std::ptrdiff_t>(i));
            } else {
                ++i;
            }
        }
    }
}

/// Lines that stand close enough to each other to be rows of one table.
VObj::CArray<VObj::CArray<CPieces>> FindGroups(const CPieces& parts) {
    VObj::CArray<VObj::CArray<CPieces>> groups;
    const CPiece* last = nullptr;
    for (const CPiece& part : parts) {
        if (last == nullptr || !AreOnOneLine(*last, part)) {
            const double step = last != nullptr ? (part.baseline - last->baseline) / part.size : 0;
            if (last == nullptr || step > 3.2 || (step > 2 && std::abs(part.size - last->size) > 0.2 * part.size)) {
                groups.emplace_back();
            }
            groups.back().emplace_back();
        }
        groups.back().back().push_back(part);
        last = &part;
    }
    return groups;
}

CWrittenRows MakeRows(VObj::CArray<CPieces> lines) {
    RemoveSpecks(lines);
    JoinAcross(lines);
    CWrittenRows rows;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const CPieces& line = lines[i];
        const CPiece* const next = i + 1 < lines.size() ? &lines[i + 1].front() : nullptr;
        if (CWrittenCell* const cell = rows.empty() ? nullptr : FindContinued(line, rows.back(), next)) {
            cell->Add(line.front());
            continue;
        }
        CWrittenRow& row = rows.emplace_back();
        std::ranges::for_each(line, [&](const CPiece& part) { row.cells.emplace_back().Add(part); });
    }
    return rows;
}

/// Whether texts end together and don't begin so, as numbers do.
bool AreNumbers(const CPieces& cells) {
    const auto countAlike = [&](int32_t VObj::CRect::*edge) {
        VObj::CArray<int32_t> places;
        std::ranges::transform(cells, std::back_inserter(places), [=](const CPiece& cell) { return cell.rect.*edge; });
        const int32_t usual = TextLayout::MedianOf(std::move(places));
        return std::ranges::count_if(
            cells, [=](const CPiece& cell) { return std::abs(cell.rect.*edge - usual) < 0.25 * cell.size; });
    };
    return cells.size() > 1 && countAlike(&VObj::CRect::right) * 10 > std::ssize(cells) * 7 &&
           countAlike(&VObj::CRect::left) < countAlike(&VObj::CRect::right);
}

/// Whether a column has only a few short lines, as the references of a letter with their labels, or the parts of its
/// foot.
bool IsShort(const CPieces& cells) {
    constexpr int32_t longest = 30;
    constexpr std::size_t mostLines = 5;
    return cells.size() > 1 && cells.size() <= mostLines && std::ranges::all_of(cells, [&](const CPiece& cell) {
               return cell.letterCount <= longest &&
                      std::abs(cell.rect.left - cells.front().rect.left) < 0.25 * cell.size;
           });
}

/// Texts side by side are no table, nor are specks beside a text: there is a column of numbers, or there are only a
/// few short lines, and no column without words.
bool IsSure(const CTableGrid& grid, const CPieces& parts) {
    constexpr std::size_t fewestColumns = 3;
    bool hasNumbers = false;
    bool areShort = true;
    for (std::size_t column = 0; column + 1 < grid.columns.size(); ++column) {
        CPieces cells = parts;
        std::erase_if(cells, [&](const CPiece& part) {
            return part.baseline < grid.rows.front() || part.baseline > grid.rows.back() ||
                   part.rect.left < grid.columns[column] || part.rect.right > grid.columns[column + 1];
        });
        if (std::ranges::none_of(cells, [](const CPiece& cell) { return cell.letterCount > 1; })) {
            return false;
        }
        hasNumbers = hasNumbers || (column > 0 && AreNumbers(cells));
        areShort = areShort && IsShort(cells);
    }
    return (hasNumbers || areShort) && grid.columns.size() > fewestColumns;
}

}  // namespace

VObj::CArray<CTableGrid> FindSeenTables(const CPieces& parts, int32_t resolution) {
    VObj::CArray<CTableGrid> tables;
    for (VObj::CArray<CPieces>& lines : FindGroups(parts)) {
        const CWrittenRows rows = MakeRows(std::move(lines));
        const auto first = std::ranges::find_if(rows, [](const CWrittenRow& row) { return row.cells.size() >= 3; });
        AddTables({first, rows.end()}, tables);
    }
    std::erase_if(tables, [&](const CTableGrid& grid) { return !IsSure(grid, parts); });
    const int32_t margin = resolution / 30;  // letters that touch the edge of a cell are misread
    for (CTableGrid& grid : tables) {
        grid.columns.front() -= margin;
        grid.columns.back() += margin;
        grid.rows.front() -= margin;
        grid.rows.back() += margin;
    }
    return tables;
}

}  // namespace Recognition
