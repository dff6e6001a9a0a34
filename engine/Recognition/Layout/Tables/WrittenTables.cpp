#include "Recognition/Layout/Tables/WrittenTables.h"

#include "Recognition/Layout/Tables/CellWords.h"
#include "Recognition/Layout/Tables/ItemRows.h"
#include "Recognition/Layout/Tables/RuledTables.h"
#include "Recognition/Layout/Tables/WrittenRows.h"
#include "Recognition/Layout/Words/JoinedWords.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>

namespace Recognition {

namespace {

bool AreOver(const CWrittenCell& cell, const CWrittenCell& other) {
    const double least = other.lines.front().size / 2;
    return std::min(cell.rect.right, other.rect.right) - std::max(cell.rect.left, other.rect.left) > least;
}

/// Whether a cell stands over several ones of some row, as a common heading does.
bool IsOverSeveral(const CWrittenCell& cell, std::span<const CWrittenRow> rows) {
    return std::ranges::any_of(rows, [&](const CWrittenRow& row) {
        return std::ranges::count_if(row.cells, [&](const CWrittenCell& other) { return AreOver(cell, other); }) > 1;
    });
}

/// The room between neighbours in all rows. Most cells lie over none of it, which is told without going through the
/// rows of a large table for each.
class CRoomsBetweenCells {
public:
    explicit CRoomsBetweenCells(std::span<const CWrittenRow> rows) {
        for (const CWrittenRow& row : rows) {
            VObj::CArray<VObj::CRect> cells;
            std::ranges::transform(row.cells, std::back_inserter(cells), &CWrittenCell::rect);
            std::ranges::sort(cells, {}, &VObj::CRect::left);
            for (std::size_t i = 1; i < cells.size(); ++i) {
                rooms.push_back({cells[i - 1].right, cells[i].left});
            }
        }
        std::ranges::sort(rooms);
        for (std::size_t i = rooms.size(); i > 1; --i) {  // where the next one ends that begins there or behind it
            rooms[i - 2].end = std::min(rooms[i - 2].end, rooms[i - 1].end);
        }
    }
    bool AreBelow(const VObj::CRect& cell) const {
        const auto next = std::ranges::upper_bound(rooms, cell.left, {}, &VObj::CInterval::begin);
        return next != rooms.end() && next->end < cell.right;
    }

private:
    VObj::CArray<VObj::CInterval> rooms;
};

/// What the columns take, from left to right. A heading may stand at the other side of its column than what is below
/// it: places side by side are one column if no row has texts in both.
VObj::CArray<VObj::CInterval> FindColumnsOfCells(std::span<const CWrittenRow> rows) {
    const CRoomsBetweenCells rooms(rows);
    VObj::CArray<VObj::CInterval> places;
    for (const CWrittenRow& row : rows) {
        for (const CWrittenCell& cell : row.cells) {
            if (!rooms.AreBelow(cell.rect) || !IsOverSeveral(cell, rows)) {
                places.push_back({cell.rect.left, cell.rect.right});
            }
        }
    }
    std::ranges::sort(places);
    VObj::CArray<VObj::CInterval> columns;
    for (const VObj::CInterval& place : places) {
        if (!columns.empty() && place.begin < columns.back().end) {
            columns.back().end = std::max(columns.back().end, place.end);
        } else {
            columns.push_back(place);
        }
    }
    for (std::size_t i = 1; i < columns.size();) {
        const auto hasBoth = [&](const CWrittenRow& row) {
            const auto isIn = [&](const VObj::CInterval& column) {
                return std::ranges::any_of(row.cells, [&](const CWrittenCell& cell) {
                    return cell.rect.left < column.end && cell.rect.right > column.begin;
                });
            };
            return isIn(columns[i - 1]) && isIn(columns[i]);
        };
        if (std::ranges::any_of(rows, hasBoth)) {
            ++i;
        } else {
            columns[i - 1].end = columns[i].end;
            columns.erase(columns.begin() + static_cast<std::ptrdiff_t>(i));
        }
    }
    return columns;
}

std::size_t FindColumnAt(const VObj::CArray<VObj::CInterval>& columns, int32_t x) {
    const auto next = std::ranges::upper_bound(columns, x, {}, &VObj::CInterval::begin);
    return static_cast<std::size_t>(std::max<std::ptrdiff_t>(next - columns.begin(), 1) - 1);
}

VObj::CArray<VObj::CInterval> FindCellsIn(std::span<const CWrittenRow> rows, const VObj::CInterval& column) {
    VObj::CArray<VObj::CInterval> cells;
    for (const CWrittenRow& row : rows) {
        for (const CWrittenCell& cell : row.cells) {
            if (cell.rect.left >= column.begin && cell.rect.right <= column.end) {
                cells.push_back({cell.rect.left, cell.rect.right});
            }
        }
    }
    return cells;
}

/// Items of a list and notes have their marks apart, too. Those of inner lists stand further in, and other paragraphs
/// of an item stand below its text.
bool IsItem(CWrittenRow row) {
    const auto goesOn = [](const CWrittenCell& cell, const CWrittenCell& next) {  // a sentence after a wider blank
        return !IsItemMark(cell.lines.front()) && RoomBetween(cell.lines.back(), next.lines.front()) < WideBlank;
    };
    row.cells.erase(std::unique(row.cells.begin() + 1, row.cells.end(), goesOn), row.cells.end());
    if (row.cells.size() == 1) {
        return true;
    }
    const auto isItem = [&](std::size_t cell) {  // lists may stand beside each other
        return IsItemMark(row.cells[cell].lines.front()) &&
               (row.cells.size() == 2 || !IsNumber(row.cells[cell + 1].lines.front()));
    };
    bool areItems = row.cells.size() % 2 == 0;
    for (std::size_t cell = 0; areItems && cell < row.cells.size(); cell += 2) {
        areItems = isItem(cell);
    }
    return areItems;
}

/// Whether rows are the items of a list. Between "IV" and "VI", a letter alone is a number, too. On a scan, digits may
/// not look like some, or have a speck beside them. Both are hardly wider than most numbers of the list.
bool AreItems(std::span<const CWrittenRow> rows) {
    int32_t widest = 0;
    std::ptrdiff_t balance = 0;  // of numbers and what is only like them
    for (const CWrittenRow& row : rows) {
        if (row.cells.size() > 1 && IsItem(row)) {
            widest = std::max(widest, Width(row.cells.front().rect));
            ++balance;
        }
    }
    return std::ranges::all_of(rows, [&](const CWrittenRow& row) {
        const CPiece& number = row.cells.front().lines.front();
        const bool isClose = RoomBetween(number, row.cells.back().lines.front()) < WideBlank;
        return IsItem(row) ||
               (row.cells.size() == 2 && --balance >= 0 && Width(number.rect) < widest + number.size / 4 &&
                (number.letterCount == 1 || (isClose && number.letterCount <= LongestItemNumber + 1)));
    });
}

/// Dots lead to the page number of an entry in a contents. Others only go on to the next cell.
bool EndsBehindDots(const CWrittenRow& row) {
    const CPieces& words = row.cells.back().lines.back().words;
    return words.size() > 2 && words[words.size() - 2].isLeader;
}

/// Whether rows are the entries of a contents, some of which have no dots.
bool AreEntries(std::span<const CWrittenRow> rows) {
    return std::ranges::all_of(rows, [](const CWrittenRow& row) {
        const auto isNumber = [](const CWrittenCell& cell) {
            return cell.lines.size() == 1 && cell.lines.front().letterCount <= LongestItemNumber;
        };
        return EndsBehindDots(row) ||
               (row.cells.size() <= 3 && std::ranges::count_if(row.cells, isNumber) + 1 >= std::ssize(row.cells));
    });
}

/// Cells may go on below.
bool AreLinesOfText(std::span<const CWrittenRow> rows) {
    VObj::CArray<CRow> lines;
    for (const CWrittenRow& row : rows) {
        CRow& line = lines.emplace_back();
        for (const CWrittenCell& cell : row.cells) {
            if (cell.lines.size() > 1) {
                return false;
            }
            line.push_back(cell.lines.front());
        }
    }
    return AreLinesOfText(lines);
}

/// Whether nearly all names of rows begin where some others do: each kind of them stands further in, as in balances.
bool ShareTheirBegins(const VObj::CArray<VObj::CInterval>& names, double size) {
    constexpr std::ptrdiff_t fewestOthers = 2;
    const auto isKind = [&](const VObj::CInterval& name) {
        return std::ranges::count_if(names, [&](const VObj::CInterval& other) {
                   return AreFlush(name.begin, other.begin, size);
               }) > fewestOthers;
    };
    return std::ranges::count_if(names, isKind) * 5 >= std::ssize(names) * 4;
}

bool AreTable(std::span<const CWrittenRow> rows, const VObj::CArray<VObj::CInterval>& columns) {
    const auto hasSeveral = [](const CWrittenRow& row) { return row.cells.size() > 1; };
    // A cell alone is always in line with itself, as the boxes to tick behind questions of other lengths are.
    const auto hasOne = [&](const VObj::CInterval& column) { return FindCellsIn(rows, column).size() == 1; };
    const double size = rows.front().cells.front().lines.front().size;
    const auto isAligned = [&](const VObj::CInterval& column) {
        const VObj::CArray<VObj::CInterval> cells = FindCellsIn(rows, column);
        return cells.size() == 1 || AreAligned(cells, size) ||
               (&column == &columns.front() && ShareTheirBegins(cells, size));
    };
    return columns.size() > 1 && std::ranges::count_if(rows, hasSeveral) > 1 && !AreLinesOfText(rows) &&
           std::ranges::count_if(columns, hasOne) * 2 <= std::ssize(columns) && std::ranges::all_of(columns, isAligned);
}

/// Adds those of a row's cells that span several columns.
void AddSpans(const CWrittenRow& row, int32_t index, CTableGrid& grid) {
    const auto find = [&](int32_t x) {
        return static_cast<int32_t>(std::ranges::upper_bound(grid.columns, x) - grid.columns.begin()) - 1;
    };
    for (const CWrittenCell& cell : row.cells) {
        const int32_t first = find(cell.rect.left);
        const int32_t end = find(cell.rect.right - 1) + 1;
        if (end - first > 1) {
            grid.spans.push_back({first, index, end, index + 1});
        }
    }
}

CTableGrid MakeGridOfCells(std::span<const CWrittenRow> rows, const VObj::CArray<VObj::CInterval>& columns) {
    CTableGrid grid;
    grid.hasLines = false;
    const VObj::CRect frame =
        std::accumulate(rows.begin() + 1, rows.end(), rows.front().GetRect(),
                        [](const VObj::CRect& rect, const CWrittenRow& row) { return Joined(rect, row.GetRect()); });
    grid.columns.push_back(frame.left - 2);
    for (std::size_t i = 1; i < columns.size(); ++i) {
        grid.columns.push_back((columns[i - 1].end + columns[i].begin) / 2);
    }
    grid.columns.push_back(frame.right + 2);
    grid.rows.push_back(frame.top - 2);
    int32_t bottom = rows.front().GetRect().bottom;
    for (std::size_t i = 0; i < rows.size(); ++i) {
        const VObj::CRect rect = rows[i].GetRect();
        if (i > 0) {
            grid.rows.push_back((bottom + rect.top) / 2);
        }
        bottom = std::max(bottom, rect.bottom);
        AddSpans(rows[i], static_cast<int32_t>(i), grid);
    }
    grid.rows.push_back(frame.bottom + 2);
    return grid;
}

/// Adds rows to a table as long as they fit.
class CTableRows {
public:
    /// `rowAbove` stands right above them, if any does.
    CTableRows(std::span<const CWrittenRow> written, const CWrittenRow* rowAbove)
        : rows(written), above(rowAbove), columns(FindColumnsOfCells(written.first(1))), mostRoom(0.3 * GetSize(0)) {
        for (std::size_t i = 1; rows.front().cells.size() > 1 && i < rows.size() && Add(i); ++i) {
            count = rows[i].cells.size() > 1 || (i == count && GoesOnAsAbove(i)) ? i + 1 : count;
        }
    }
    std::size_t GetCount() const { return count; }

private:
    const std::span<const CWrittenRow> rows;
    const CWrittenRow* const above;
    VObj::CArray<VObj::CInterval> columns;
    /// Between two rows.
    double mostRoom = 0;
    std::size_t count = 1;

    double GetSize(std::size_t row) const { return rows[row].cells.front().lines.front().size; }
    double GetRoomAbove(std::size_t row) const { return rows[row].GetRect().top - rows[row - 1].GetRect().bottom; }

    bool Add(std::size_t row) {
        if (BeginsAnother(row)) {
            return false;
        }
        const double room = GetRoomAbove(row);
        const double next = row + 1 < rows.size() ? GetRoomAbove(row + 1) : 0;
        const bool isClose = room <= std::max(mostRoom, next) + 0.1 * GetSize(row);
        if (rows[row].cells.size() == 1) {  // it doesn't only stand below the table
            return IsAsLargeAsAbove(row) &&
                   (((isClose || IsHeading(row)) && Widen(row)) || (IsHeading(row) && IsFlushWithNext(row)));
        }
        mostRoom = std::max(mostRoom, room);
        // A column of names often has no head, and there is more room below the others' heads.
        const bool isBelowHead = ((row == 1 || (row == 2 && rows[1].cells.size() == 1)) &&
                                  rows[row].cells.size() == rows[0].cells.size() + 1) ||
                                 (row == 1 && IsFlushWithHead());
        return Widen(row) || ((isBelowHead || (isClose && !IsBelowHeadings(row))) && FindAnew(row));
    }

    /// Whether a text alone goes on with the last row, as one did with the row before that: it has nothing in the first
    /// column, or that one stood closer to what is above it than to what is below.
    bool GoesOnAsAbove(std::size_t text) const {
        const auto findRowBefore = [&](std::size_t row) {
            do {
                --row;
            } while (row > 0 && rows[row].cells.size() == 1);
            return row;
        };
        const std::size_t last = findRowBefore(text);
        const std::size_t other = last > 0 ? findRowBefore(last) + text - last : last;
        if (other >= last) {
            return false;
        }
        const double size = GetSize(text);
        const int32_t left = rows[text].GetRect().left;
        return (left > rows[last].cells.front().rect.right || GetRoomAbove(last) > GetRoomAbove(other) + 0.3 * size) &&
               AreFlush(rows[other].GetRect().left, left, size) &&
               std::abs(GetRoomAbove(other) - GetRoomAbove(text)) < 0.3 * size;
    }

    /// Whether all cells below the head begin or end where some of that do, as a balance that is carried over does,
    /// whose name goes over several columns.
    bool IsFlushWithHead() const {
        return std::ranges::all_of(rows[1].cells, [&](const CWrittenCell& cell) {
            return std::ranges::any_of(rows[0].cells, [&](const CWrittenCell& name) {
                return AreFlush(cell.rect.left, name.rect.left, GetSize(0)) ||
                       AreFlush(cell.rect.right, name.rect.right, GetSize(0));
            });
        });
    }

    /// Whether the first row has larger letters: these are headings of parts beside each other, one of which is a
    /// table.
    bool IsBelowHeadings(std::size_t row) const { return row == 1 && GetSize(0) > 1.15 * GetSize(row); }

    /// With more room above it than other rows have, a row begins another table if it repeats the first one's head, or
    /// is a heading like the one above that.
    bool BeginsAnother(std::size_t row) const {
        const CWrittenRow& head = rows[row].cells.size() > 1 || above == nullptr ? rows.front() : *above;
        constexpr double otherSize = 0.13;  // capitals of some fonts are lower than other high letters
        const double size = GetSize(row);
        const auto isAlike = [&](const CWrittenCell& cell, const CWrittenCell& other) {
            const bool isFirst = &cell == &rows[row].cells.front();
            return AreFlush(cell.rect.left, other.rect.left, size) &&
                   (isFirst || AreFlush(cell.rect.right, other.rect.right, size)) &&
                   std::abs(cell.lines.front().size - other.lines.front().size) < otherSize * size;
        };
        return row > 1 && GetRoomAbove(row) > mostRoom + 0.3 * size &&
               std::ranges::equal(rows[row].cells, head.cells, isAlike);
    }

    /// Scanned words without high letters seem smaller, so that any cell of the row above may show it. A heading with a
    /// single high letter still has a higher one, and may itself seem smaller above other rows.
    bool IsAsLargeAsAbove(std::size_t row) const {
        const double otherSize = IsHeading(row) ? 0.13 : 0.08;
        const auto heightOf = [](const CPiece& line) { return line.baseline - line.rect.top; };
        const CPiece& own = rows[row].cells.front().lines.front();
        return std::ranges::any_of(rows[row - 1].cells, [&](const CWrittenCell& cell) {
            const CPiece& other = cell.lines.front();
            return std::abs(other.size - own.size) < otherSize * own.size && heightOf(own) < 1.15 * heightOf(other);
        });
    }

    bool IsFlushWithNext(std::size_t row) const {
        return AreFlush(rows[row].GetRect().left, rows[row + 1].GetRect().left, GetSize(row));
    }

    /// A text alone may head the rows below it, whose names may stand further in, or another heading that does. There
    /// may be a line's room above it. It has two lines at most: more are a text.
    bool IsHeading(std::size_t row) const {
        constexpr double mostIndent = 3;
        constexpr double emptyLine = 1.5;
        constexpr std::size_t mostLines = 2;
        if (row + 1 == rows.size() || rows[row].cells.front().lines.size() > mostLines) {
            return false;
        }
        const int32_t indent = rows[row + 1].GetRect().left - rows[row].cells.front().lines.back().rect.left;
        if (rows[row + 1].cells.size() == 1 && (indent < GetSize(row) || !IsHeading(row + 1))) {
            return false;
        }
        return (IsFlushWithNext(row) || (indent > 0 && indent < mostIndent * GetSize(row))) &&
               GetRoomAbove(row) < GetRoomAbove(row + 1) + emptyLine * GetSize(row);
    }

    /// False where a cell of the row lies in no column or in several, or shares its own.
    bool Widen(std::size_t row) {
        VObj::CArray<VObj::CInterval> wider = columns;
        const VObj::CInterval* last = nullptr;
        for (const CWrittenCell& cell : rows[row].cells) {
            const VObj::CRect& place = cell.rect;
            const auto isOver = [&](const VObj::CInterval& column) {
                return place.left < column.end && place.right > column.begin;
            };
            const auto own = std::ranges::find_if(wider, isOver);
            const bool isShared = own != wider.end() && &*own == last;
            if (own == wider.end() || isShared || std::find_if(own + 1, wider.end(), isOver) != wider.end()) {
                return false;
            }
            *own = {std::min(own->begin, place.left), std::max(own->end, place.right)};
            last = &*own;
        }
        columns = std::move(wider);
        return true;
    }

    /// Only the first rows may show that others are headings over several columns.
    bool FindAnew(std::size_t last) {
        constexpr std::size_t mostRows = 40;
        const std::span all = rows.first(last + 1);
        if (last > mostRows) {
            return false;
        }
        columns = FindColumnsOfCells(all);
        return std::ranges::all_of(all, [&](const CWrittenRow& row) {
            return std::ranges::adjacent_find(row.cells, [&](const CWrittenCell& cell, const CWrittenCell& next) {
                       return FindColumnAt(columns, cell.rect.left) == FindColumnAt(columns, next.rect.left);
                   }) == row.cells.end();
        });
    }
};

/// The last rows may be the first of the sums that follow a table: they begin where these do, and not where most of its
/// rows do. Its head may have nothing above the first column.
std::size_t CountWithoutSums(std::span<const CWrittenRow> rows, std::size_t count) {
    const auto beginTogether = [](const CWrittenRow& row, const CWrittenRow& other) {
        return AreFlush(row.GetRect().left, other.GetRect().left, row.cells.front().lines.front().size);
    };
    const std::span all = rows.first(count);
    const auto isSum = [&](std::size_t last) {
        const auto isLikeLast = [&](const CWrittenRow& row) { return beginTogether(row, rows[last]); };
        return isLikeLast(rows[last + 1]) &&
               std::ranges::none_of(all.first(std::min<std::size_t>(last, 2)), isLikeLast) &&
               std::ranges::count_if(all, isLikeLast) * 2 <= std::ssize(all);
    };
    while (count > 1 && count < rows.size() && isSum(count - 1)) {
        --count;
    }
    return count;
}

/// Whether a row only names some columns of the table right below it, as the signs above a timetable do. A name begins
/// or ends where the cell below it does, or stands above its middle and is no wider: others are headings.
bool NamesSomeColumns(const CWrittenRow& row, std::span<const CWrittenRow> table) {
    const CWrittenRow& first = table.front();
    const double size = first.cells.front().lines.front().size;
    const int32_t room = table[1].GetRect().top - first.GetRect().bottom;
    const auto namesColumn = [&](const CWrittenCell& name) {
        const auto isOver = [&](const CWrittenCell& cell) { return AreAboveEachOther(name.rect, cell.rect); };
        const auto cell = std::ranges::find_if(first.cells, isOver);
        if (cell == first.cells.end() || std::any_of(cell + 1, first.cells.end(), isOver)) {
            return false;
        }
        const bool isAtMiddle =
            Width(name.rect) < Width(cell->rect) &&
            AreFlush((name.rect.left + name.rect.right) / 2, (cell->rect.left + cell->rect.right) / 2, size);
        return (isAtMiddle || AreFlush(name.rect.left, cell->rect.left, size) ||
                AreFlush(name.rect.right, cell->rect.right, size)) &&
               std::abs(name.lines.front().size - size) < 0.2 * size;
    };
    return row.cells.size() < first.cells.size() && row.cells.back().rect.left > first.cells.front().rect.right &&
           first.GetRect().top - row.GetRect().bottom < room + 0.5 * size &&
           std::ranges::all_of(row.cells, namesColumn);
}

/// Whether the first row is no cells, but a heading of two words, or of its number and words: these stand hardly
/// further apart than those of a text, and the second one not where the cells below do. So may the title behind the
/// number of a table, which has no cell below it.
bool IsHeadingOfWords(std::span<const CWrittenRow> rows) {
    constexpr double widestBehindNumber = 1.5;
    if (rows.size() < 2 || rows[0].cells.size() != 2 || rows[1].cells.size() < 2) {
        return false;
    }
    const CPiece& first = rows[0].cells[0].lines.back();
    const CWrittenCell& word = rows[0].cells[1];
    const auto isBelow = [&](const CWrittenCell& cell) { return AreAboveEachOther(cell.rect, word.rect); };
    const bool mayBeNumber = IsItemMark(first) || std::ranges::none_of(rows[1].cells, isBelow);
    return RoomBetween(first, word.lines.front()) < (mayBeNumber ? widestBehindNumber : WideRoom) &&
           std::ranges::none_of(rows[1].cells, [&](const CWrittenCell& cell) {
               return AreFlush(word.rect.left, cell.rect.left, word.lines.front().size) ||
                      AreFlush(word.rect.right, cell.rect.right, word.lines.front().size);
           });
}

/// Whether rows are lines in the midst of a text whose words tabs have set apart, one below the other by chance: they
/// fill their place, and so do the lines right above and below, which stand no further away.
bool AreWithinText(std::span<const CWrittenRow> rows, std::size_t begin, std::size_t end) {
    constexpr double least = 0.75;
    constexpr double farther = 1.15;
    if (begin == 0 || end == rows.size()) {
        return false;
    }
    const std::span own = rows.subspan(begin, end - begin);
    int32_t left = own.front().GetRect().left;
    int32_t right = own.front().GetRect().right;
    for (const CWrittenRow& row : own) {
        left = std::min(left, row.GetRect().left);
        right = std::max(right, row.GetRect().right);
    }
    const auto isFull = [&](const CWrittenRow& row, const CPiece& (*getLine)(const CWrittenCell&)) {
        return std::accumulate(row.cells.begin(), row.cells.end(), 0, [&](int32_t sum, const CWrittenCell& cell) {
                   return sum + Width(getLine(cell).rect);
               }) > least * (right - left);
    };
    const auto getFirst = [](const CWrittenCell& cell) -> const CPiece& { return cell.lines.front(); };
    const auto getLast = [](const CWrittenCell& cell) -> const CPiece& { return cell.lines.back(); };
    const auto isLine = [&](const CWrittenRow& row) {
        return isFull(row, getFirst) &&
               std::ranges::all_of(row.cells, [](const CWrittenCell& cell) { return cell.lines.size() == 1; });
    };
    const auto getStep = [&](std::size_t row) {
        return getFirst(rows[row].cells.front()).baseline - getLast(rows[row - 1].cells.front()).baseline;
    };
    return std::ranges::all_of(own, isLine) && isFull(rows[begin - 1], getLast) && isFull(rows[end], getFirst) &&
           std::max(getStep(begin), getStep(end)) < farther * getStep(begin + 1);
}

/// The tables among rows that follow each other.
void AddTables(std::span<const CWrittenRow> rows, VObj::CArray<CTableGrid>& tables) {
    const bool hasEntries = std::ranges::any_of(rows, EndsBehindDots);
    std::size_t end = 0;  // of the last table
    for (std::size_t begin = 0, next = 0; begin < rows.size(); begin = next) {
        const std::span rest = rows.subspan(begin);
        const CTableRows found(rest, begin > 0 ? &rows[begin - 1] : nullptr);
        next = begin + 1;
        if (IsHeadingOfWords(rest)) {
            continue;
        }
        const std::span own = rest.first(CountWithoutSums(rest, found.GetCount()));
        if (AreItems(own) || (own.size() > 1 && AreWithinText(rows, begin, begin + own.size()))) {
            // nor is a part of them a table
            next = begin + own.size();
        } else if (AreTable(own, FindColumnsOfCells(own)) && !(hasEntries && AreEntries(own))) {
            const auto reachesNames = [&](const CTableGrid& other) {
                return other.rows.back() > rows[begin - 1].GetRect().top &&
                       AreAboveEachOther(other.GetRect(), own.front().GetRect());
            };
            const bool hasNames = begin > end && NamesSomeColumns(rows[begin - 1], own);
            const std::size_t headCount = hasNames && std::ranges::none_of(tables, reachesNames) ? 1 : 0;
            const std::span table = rows.subspan(begin - headCount, own.size() + headCount);
            tables.push_back(MakeGridOfCells(table, FindColumnsOfCells(table)));
            next = end = begin + own.size();
        }
    }
}

/// Signs of currencies may be pictures, and items have photos.
bool IsInRow(const VObj::CRect& thing, const CTableGrid& grid) {
    const auto row = std::ranges::upper_bound(grid.rows, MiddleOf(thing).y);
    return row != grid.rows.begin() && row != grid.rows.end() &&
           CoversMost({grid.columns.front(), *(row - 1), grid.columns.back(), *row}, thing);
}

/// Lines that follow each other without a neighbour are rows of their own where each begins like the names of other
/// rows, and not like the one above. Several words that nearly fill their column go on in the next line.
void DivideNames(CWrittenRows& rows) {
    int32_t end = 0;  // of their column
    for (const CWrittenRow& row : rows) {
        end = row.cells.size() > 1 ? std::max(end, row.cells.front().rect.right) : end;
    }
    CWrittenRows divided;
    for (const CWrittenRow& row : rows) {
        const auto isName = [&](const CPiece& line) {
            return std::ranges::any_of(rows, [&](const CWrittenRow& other) {
                return &other != &row && AreFlush(other.cells.front().rect.left, line.rect.left, line.size);
            });
        };
        const CPieces& lines = row.cells.front().lines;
        const auto goesOn = [=](const CPiece& line, const CPiece& next) {
            const bool isLong = line.words.size() > 1 && 3 * Width(line.rect) > 2 * (end - line.rect.left);
            return AreFlush(line.rect.left, next.rect.left, line.size) || (isLong && next.rect.right <= end);
        };
        if (row.cells.size() > 1 || lines.size() < 2 || std::ranges::adjacent_find(lines, goesOn) != lines.end() ||
            !std::ranges::all_of(lines, isName)) {
            divided.push_back(row);
            continue;
        }
        for (const CPiece& line : lines) {
            divided.emplace_back().cells.emplace_back().Add(line);
        }
    }
    rows = std::move(divided);
}

/// Some programs write several rows column by column, as if each was a cell with several lines. Several columns of
/// numbers right beside each other show it, where no cell has a line at another height. In a directory there are names
/// between them. A scan doesn't tell which words are numbers: more columns of lone words show it there, but below the
/// head, whose names may have several lines.
void DivideLinesOfNumbers(CWrittenRows& rows, bool areDigitsKnown) {
    const int32_t fewestColumns = areDigitsKnown ? 3 : 4;
    CWrittenRows divided;
    for (const CWrittenRow& row : rows) {
        const CPieces& lines =
            std::ranges::max_element(row.cells, {}, [](const CWrittenCell& cell) { return cell.lines.size(); })->lines;
        const auto findLine = [&](const CPiece& line) {
            return std::ranges::find_if(lines, [&](const CPiece& other) {
                return std::abs(other.baseline - line.baseline) < SameLine * line.size;
            });
        };
        const auto isNumber = [&](const CPiece& line) {
            return areDigitsKnown ? IsNumber(line) : line.words.size() < 2 && &row != &rows.front();
        };
        const auto areNumbers = [&](const CWrittenCell& cell, bool) {
            return cell.lines.size() == lines.size() && std::ranges::all_of(cell.lines, isNumber);
        };
        const auto areLevel = [&](const CWrittenCell& cell) {
            return std::ranges::all_of(cell.lines, [&](const CPiece& line) { return findLine(line) != lines.end(); });
        };
        const bool areRows =
            lines.size() > 1 && std::ranges::all_of(row.cells, areLevel) &&
            std::search_n(row.cells.begin(), row.cells.end(), fewestColumns, true, areNumbers) != row.cells.end();
        if (!areRows) {
            divided.push_back(row);
            continue;
        }
        const auto first = static_cast<std::ptrdiff_t>(divided.size());
        divided.resize(divided.size() + lines.size());
        for (const CWrittenCell& cell : row.cells) {
            for (const CPiece& line : cell.lines) {
                divided[static_cast<std::size_t>(first + (findLine(line) - lines.begin()))].cells.emplace_back().Add(
                    line);
            }
        }
    }
    rows = std::move(divided);
}

/// Some programs write the numbers of a row in any order.
void SortNumbersOfRows(CPieces& words) {
    for (auto begin = words.begin(); begin != words.end();) {
        const auto end = std::find_if(begin, words.end(), [&](const CPiece& word) {
            return std::abs(word.baseline - begin->baseline) > SameLine * std::min(word.size, begin->size);
        });
        if (std::count_if(begin, end, IsNumber) > 1) {
            std::stable_sort(begin, end, [](const CPiece& a, const CPiece& b) { return a.rect.left < b.rect.left; });
        }
        begin = end;
    }
}

VObj::CArray<CTableGrid> FindTables(const CPieces& words) {
    const bool areDigitsKnown = AreDigitsKnown(words);
    VObj::CArray<CTableGrid> tables;
    for (CWrittenRows& rows : FindWrittenRows(JoinWords(words))) {
        DivideLinesOfNumbers(rows, areDigitsKnown);
        DivideNames(rows);
        DivideWords(rows, areDigitsKnown);
        JoinWords(rows);
        AddTables(rows, tables);
    }
    return tables;
}

/// Whether the order of the words tells a table as a whole. Where items have several lines, it tells these.
bool HasAllRows(const CTableGrid& table, const CTableGrid& items) {
    const auto reachesOver = [](const VObj::CArray<int32_t>& lines, const VObj::CArray<int32_t>& others) {
        return lines.front() < others[1] && lines.back() > *(others.end() - 2);
    };
    const auto isBetweenItems = [&](int32_t line) { return line > items.rows.front() && line < items.rows.back(); };
    return reachesOver(table.columns, items.columns) && reachesOver(table.rows, items.rows) &&
           std::ranges::count_if(table.rows, isBetweenItems) + 2 <= std::ssize(items.rows);
}

/// Lines below each other may touch.
bool IsIn(const VObj::CArray<CTableGrid>& tables, const CPiece& piece) {
    return std::ranges::any_of(tables,
                               [&](const CTableGrid& table) { return CoversMost(table.GetRect(), piece.rect); });
}

/// Right becomes left.
void Mirror(VObj::CRect& rect) {
    rect = {-rect.right, rect.top, -rect.left, rect.bottom};
}
void Mirror(CTableGrid& grid) {
    std::ranges::reverse(grid.columns);
    std::ranges::transform(grid.columns, grid.columns.begin(), std::negate());
    const auto count = static_cast<int32_t>(grid.columns.size()) - 1;
    for (VObj::CRect& span : grid.spans) {
        span = {count - span.right, span.top, count - span.left, span.bottom};
    }
}

/// Whether names and values stand as in a table, but each value on a line of its own length, or in a box apart from the
/// next one, as on forms. These lines belong to their texts.
bool IsFilledForm(const CTableGrid& table, const CPieces& pieces) {
    const VObj::CRect place = table.GetRect();
    const int32_t height = Height(place) / static_cast<int32_t>(table.rows.size() - 1);
    VObj::CArray<VObj::CRect> lines;
    for (const CPiece& piece : pieces) {
        const VObj::CRect& line = piece.rect;
        if (piece.isRule && Width(line) > Height(line) && line.top > place.top &&
            line.top < place.bottom + height / 3 && line.left > place.left + height && line.left < place.right) {
            lines.push_back(line);
        }
    }
    if (table.columns.size() != 3 || lines.size() < 2) {
        return false;
    }
    std::ranges::sort(lines, {}, &VObj::CRect::top);
    const auto areApart = [&](const VObj::CRect& above, const VObj::CRect& below) {
        const int32_t distance = below.top - above.bottom;
        return distance * 5 > height && distance * 5 < 3 * height;
    };
    const auto [shortest, longest] = std::ranges::minmax(lines, {}, &VObj::CRect::right);
    return longest.right - shortest.right > 3 * height || std::ranges::adjacent_find(lines, areApart) != lines.end();
}

}  // namespace

VObj::CArray<CTableGrid> TakeWrittenTables(CPieces& pieces, bool isRightToLeft) {
    CPieces words = pieces;
    if (isRightToLeft) {
        std::ranges::for_each(words, [](CPiece& word) { Mirror(word.rect); });
    }
    SortNumbersOfRows(words);
    VObj::CArray<CTableGrid> tables = FindTables(words);
    VObj::CArray<CTableGrid> items;
    for (const CItemTable& found : FindItemTables(words)) {
        const CTableGrid grid = MakeGridOfCells(found.rows, found.columns);
        if (std::ranges::none_of(tables, [&](const CTableGrid& table) { return HasAllRows(table, grid); })) {
            items.push_back(grid);
        }
    }
    if (!items.empty()) {  // what stands beside and below them may be other tables
        std::erase_if(words, [&](const CPiece& word) { return IsIn(items, word); });
        tables = FindTables(words);
        std::ranges::move(items, std::back_inserter(tables));
    }
    if (isRightToLeft) {
        std::ranges::for_each(tables, [](CTableGrid& grid) { Mirror(grid); });
    }
    std::erase_if(tables, [&](const CTableGrid& grid) {
        return IsFilledForm(grid, pieces) || std::ranges::any_of(pieces, [&](const CPiece& piece) {
                   return !IsText(piece) && !piece.isRule && !Common(piece.rect, grid.GetRect()).IsEmpty() &&
                          !IsInRow(piece.rect, grid);
               });
    });
    EndAtRules(pieces, tables);
    std::erase_if(pieces, [&](const CPiece& piece) { return IsIn(tables, piece); });
    return tables;
}

}  // namespace Recognition
