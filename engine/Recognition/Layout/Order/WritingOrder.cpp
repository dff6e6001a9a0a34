#include "Recognition/Layout/Order/WritingOrder.h"

#include "Recognition/Layout/Order/Columns.h"
#include "Recognition/Layout/Order/RunningText.h"
#include "Recognition/Layout/Order/TextsBeside.h"
#include "Recognition/Layout/Tables/RuledTables.h"
#include "Recognition/Layout/Tables/WrittenRows.h"
#include "Recognition/Layout/Words/JoinedWords.h"
#include "Text/LineLooks.h"

#include <algorithm>
#include <cmath>

namespace Recognition {

namespace {

const CRow& FindNearest(const VObj::CArray<CRow>& lines, const CRow& row) {
    return *std::ranges::min_element(lines, {}, [&](const CRow& line) { return std::abs(GetStep(line, row)); });
}

/// Whether a line stands beside the middle of two others, as a number does whose name has two lines. These are closer
/// to each other than to those above and below them.
bool IsAtMiddleOfTwo(const CRow& line, const VObj::CArray<CRow>& others) {
    const auto below =
        std::ranges::find_if(others, [&](const CRow& other) { return other.front().baseline > line.front().baseline; });
    if (below == others.begin() || below == others.end()) {
        return false;
    }
    const double size = line.front().size;
    const double step = GetStep(*(below - 1), *below);
    const double apart = step + 0.15 * size;
    return step < MostStep * size && std::abs(GetStep(*(below - 1), line) - step / 2) < 1.5 * SameLine * size &&
           (below - 1 == others.begin() || GetStep(*(below - 2), *(below - 1)) > apart) &&
           (below + 1 == others.end() || GetStep(*below, *(below + 1)) > apart);
}

/// Whether texts side by side have nothing to do with each other: of the lines that stand beside others, many do so at
/// a height of their own. Those of a table's rows stand at one height, or all a little lower at one side if the page
/// lies askew.
bool StandApart(const CColumns& columns) {
    constexpr std::size_t fewest = 3;
    constexpr double beside = 0.75;
    VObj::CArray<CRow> fewer = FindRowsOfTexts(columns.left);
    VObj::CArray<CRow> more = FindRowsOfTexts(columns.right);
    if (fewer.size() > more.size()) {
        std::swap(fewer, more);
    }
    VObj::CArray<double> offsets;
    for (const CRow& line : fewer) {
        const CRow& nearest = FindNearest(more, line);
        const double offset = GetStep(nearest, line) / line.front().size;
        if (std::abs(offset) < beside && !IsAtMiddleOfTwo(line, more) && !IsAtMiddleOfTwo(nearest, fewer)) {
            offsets.push_back(offset);
        }
    }
    if (offsets.size() < fewest) {
        return false;
    }
    const double usual = std::clamp(TextLayout::MedianOf(offsets), -2 * SameLine, 2 * SameLine);
    const auto isOther = [=](double offset) { return std::abs(offset - usual) > 1.5 * SameLine; };
    return std::ranges::count_if(offsets, isOther) * 5 >= std::ssize(offsets) * 2;
}

/// The cell that a part of a line may go on with: it stands in line with that, in letters of the same size, close
/// below.
CWrittenCell* FindCell(CWrittenRow& row, const CPiece& part) {
    const auto cell = std::ranges::find_if(row.cells, [&](const CWrittenCell& each) {
        const CPiece& last = each.lines.back();
        return AreAligned(each.rect, part.rect, part.size) &&
               std::abs(part.size - last.size) < 0.2 * std::max(part.size, last.size) &&
               part.baseline - last.baseline < MostStep * part.size;
    });
    return cell != row.cells.end() ? &*cell : nullptr;
}

/// Whether more room than that follows before the next row. Until then lines have nothing in the first column: they go
/// on with the cells beside it.
bool StandsApartFromNext(std::span<const CRow> lines, const CWrittenRow& row, double room) {
    const int32_t end = row.cells.front().rect.right;
    std::size_t next = 1;
    while (next < lines.size() && lines[next].front().rect.left >= end &&
           GetStep(lines[next - 1], lines[next]) <= room) {
        ++next;
    }
    return next == lines.size() || GetStep(lines[next - 1], lines[next]) > room;
}

/// Whether a line goes on with all cells of the row above it: these have several words each, and end because the next
/// one had no room in their column. It stands closer to them than they do to the line before and what follows.
bool AreAllBroken(const CWrittenRow& row, std::span<const CRow> lines, const CRow* before) {
    const CRow& line = lines.front();
    if (line.size() != row.cells.size()) {
        return false;
    }
    int32_t end = 0;  // of the last column
    for (const CRow& other : lines) {
        const bool isInColumn = AreFlush(other.back().rect.left, line.back().rect.left, line.back().size);
        end = isInColumn ? std::max(end, other.back().rect.right) : end;
    }
    for (std::size_t i = 0; i < line.size(); ++i) {
        const CPiece& last = row.cells[i].lines.back();
        const bool isLast = i + 1 == line.size();
        const int32_t next = isLast ? std::max(end, last.rect.right) : row.cells[i + 1].rect.left;
        const double room = isLast ? 0 : WideRoom * last.size;
        if (last.words.size() < 2 || !IsBroken(last, line[i], static_cast<int32_t>(next - room))) {
            return false;
        }
    }
    const CPieces& first = row.cells.front().lines;
    const double apart = line.front().baseline - first.back().baseline + 0.15 * line.front().size;
    return (before == nullptr || first.front().baseline - before->front().baseline > apart) &&
           (lines.size() == 1 || GetStep(line, lines[1]) > apart);
}

/// Whether a line goes on with the names of all columns but the first: the line below it has a text in that, too, and
/// no other row of the table stands above them.
bool GoesOnWithNames(CWrittenRow& row, std::span<const CRow> lines, const CRow* before) {
    const CRow& line = lines.front();
    if (lines.size() < 2 || line.size() != row.cells.size() || lines[1].size() != line.size() + 1 ||
        (before != nullptr && before->size() > 1) || lines[1].front().rect.right > row.GetRect().left) {
        return false;
    }
    for (std::size_t i = 0; i < line.size(); ++i) {
        const VObj::CRect name = Joined(row.cells[i].rect, line[i].rect);
        if (FindCell(row, line[i]) != &row.cells[i] || !AreAboveEachOther(name, lines[1][i + 1].rect)) {
            return false;
        }
    }
    return true;
}

/// Whether a line goes on with some cells of the row above it: it stands closer to them than to what follows and than
/// they do to the row before, or has nothing in the first column.
bool GoesOn(CWrittenRow& row, std::span<const CRow> lines, const CRow* before) {
    const CRow& line = lines.front();
    const CWrittenCell* const first = FindCell(row, line.front());
    if (line.size() >= row.cells.size() || !std::ranges::all_of(line, [&](const CPiece& part) {
            return FindCell(row, part) != nullptr && !IsBelowSeveral(part, row);
        })) {
        return false;
    }
    const double size = line.front().size;
    const double step = line.front().baseline - first->lines.back().baseline;
    const double apart = step + 0.15 * size;
    const bool isRow = before != nullptr && before->size() > 1 &&
                       row.cells.front().lines.front().baseline - before->front().baseline < apart;
    return (!isRow && StandsApartFromNext(lines, row, apart)) || (line.size() == 1 && first != &row.cells.front());
}

/// Whether a part of a line may be the number of an item.
bool IsShort(const CPieces& part) {
    return part.size() == 1 && part.front().letterCount <= LongestItemNumber;
}

/// Parts of a line aren't written as one, but for an item with its mark, and for stretched lines in a column of text.
void AddWords(const CWrittenRow& row, bool isRunning, CPieces& words) {
    const std::size_t apart = isRunning ? 1 : 2;
    bool isMark = false;
    for (const CWrittenCell& cell : row.cells) {
        for (const CPiece& part : cell.lines) {
            const CPieces own = part.words.empty() ? CPieces{part} : part.words;
            std::size_t order = words.empty() ? 0 : words.back().order + (isMark ? 1 : apart);
            for (const CPiece& word : own) {
                words.push_back(word);
                words.back().order = order++;
                words.back().isBeyondColumn = part.isBeyondColumn && &word == &own.front();
            }
            isMark = !isMark && IsShort(own);
        }
    }
}

/// Whether most gaps of a line go on in another one, as those between the columns of a table do.
bool ShareGaps(const CRow& line, const CRow& other) {
    constexpr double leastRoom = 0.3;
    std::size_t count = 0;
    for (std::size_t i = 1; i < line.size(); ++i) {
        const auto isShared = [&](const CPiece& part, const CPiece& next) {
            return std::min(line[i].rect.left, next.rect.left) - std::max(line[i - 1].rect.right, part.rect.right) >
                   leastRoom * line[i].size;
        };
        count += std::ranges::adjacent_find(other, isShared) != other.end() ? 1 : 0;
    }
    return count * 2 >= line.size();
}

/// Whether a column ends before a part of a line, or begins with it: a long text stands before it, and the lines right
/// above or below end or begin there, too.
bool IsBeyondColumn(const CPiece& before, const CPiece& part, const VObj::CArray<CRow>& lines, std::size_t own) {
    constexpr std::size_t fewest = 3;
    const auto countLines = [&](auto isAtEdge) {
        const auto isNext = [&](std::size_t line, std::size_t last) {
            return std::abs(GetStep(lines[last], lines[line])) < MostStep * part.size &&
                   std::ranges::any_of(lines[line], isAtEdge);
        };
        std::size_t begin = own;
        std::size_t end = own + 1;
        while (begin > 0 && own - begin < fewest && isNext(begin - 1, begin)) {
            --begin;
        }
        while (end < lines.size() && end - own <= fewest && isNext(end, end - 1)) {
            ++end;
        }
        return end - begin - 1;
    };
    const auto begins = [&](const CPiece& other) { return AreFlush(other.rect.left, part.rect.left, part.size); };
    const auto ends = [&](const CPiece& other) { return AreFlush(other.rect.right, before.rect.right, part.size); };
    return before.letterCount >= LongLine && (countLines(begins) >= fewest || countLines(ends) >= fewest);
}

/// Boxes to tick stand apart in their line. Where nothing above or below it has the same gaps, it's no row of a table,
/// but may be one of two texts side by side.
void JoinLoneLines(VObj::CArray<CRow>& lines) {
    constexpr double widest = 1.5;
    const auto isApart = [](const CPiece& part, const CPiece& next) { return RoomBetween(part, next) > widest; };
    const VObj::CArray<CRow> all = lines;
    for (std::size_t i = 0; i < all.size(); ++i) {
        const CRow& line = all[i];
        const bool isRow =
            (i > 0 && ShareGaps(line, all[i - 1])) || (i + 1 < all.size() && ShareGaps(line, all[i + 1]));
        if (isRow || std::ranges::adjacent_find(line, isApart) != line.end()) {
            continue;
        }
        lines[i] = {line.front()};
        for (const CPiece& part : std::span(line).subspan(1)) {
            if (IsBeyondColumn(lines[i].back(), part, all, i)) {
                lines[i].push_back(part);
                lines[i].back().isBeyondColumn = true;
            } else {
                Join(lines[i].back(), part);
            }
        }
    }
}

/// The level lines of a page, and the places between them that only hold the rows of tables.
struct CRuledPage {
    CPieces rules;
    VObj::CArray<VObj::CRect> tables;

    bool IsInTable(const VObj::CRect& place) const {
        return std::ranges::any_of(tables, [&](const VObj::CRect& table) { return CoversMost(table, place); });
    }
};

/// Row below row, and cell beside cell with all its lines.
void AddRows(const CPieces& parts, const CRuledPage& page, bool isRunning, CPieces& words) {
    VObj::CArray<CRow> lines = FindLines(parts);
    JoinLoneLines(lines);
    CWrittenRow row;
    const CRow* before = nullptr;  // the line above the row
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const CRow& line = lines[i];
        const std::span rest = std::span(lines).subspan(i);
        if (row.cells.size() > 1 && (AreAllBroken(row, rest, before) || GoesOnWithNames(row, rest, before))) {
            for (std::size_t cell = 0; cell < line.size(); ++cell) {
                row.cells[cell].Add(line[cell]);
            }
            continue;
        }
        if (!row.cells.empty() && GoesOn(row, rest, before)) {
            std::ranges::for_each(line, [&](const CPiece& part) { FindCell(row, part)->Add(part); });
            continue;
        }
        AddWords(row, isRunning, words);
        row.cells.clear();
        before = i == 0 ? nullptr : &lines[i - 1];
        std::size_t count = FindUnevenRow(lines, i, page.rules, row);
        if (count == 0 && !page.IsInTable(GetFrame(line))) {
            count = FindTextsBeside(lines, i, row);
        }
        if (count > 0) {
            i += count - 1;
            continue;
        }
        row.cells.clear();
        std::ranges::for_each(line, [&](const CPiece& part) { row.cells.emplace_back().Add(part); });
    }
    AddWords(row, isRunning, words);
}

/// Line by line, from left to right.
CPieces InRows(const CPieces& words) {
    CPieces inRows;
    std::ranges::for_each(FindLines(words),
                          [&](const CRow& row) { std::ranges::copy(row, std::back_inserter(inRows)); });
    return inRows;
}

/// Whether lines are drawn between the rows of a column: each goes over several texts that stand side by side.
bool HasRuledRows(const CPieces& column) {
    constexpr std::ptrdiff_t fewest = 3;
    const VObj::CArray<CRow> rows = FindRowsOfTexts(column);
    return std::ranges::count_if(column, [&](const CPiece& line) {
               return line.isRule && std::ranges::any_of(rows, [&](const CRow& row) {
                          return row.size() > 1 && row.front().rect.right > line.rect.left &&
                                 row.back().rect.left < line.rect.right;
                      });
           }) >= fewest;
}

void RemoveLines(CColumns& columns) {
    for (CPieces* const column : {&columns.above, &columns.left, &columns.right, &columns.below}) {
        std::erase_if(*column, [](const CPiece& piece) { return !IsText(piece); });
    }
}

/// How far the words of a line stand apart is only told by those of its own column. Columns end at lines that are drawn
/// across them.
void AddInOrder(const CPieces& own, const CRuledPage& page, bool isRunning, CPieces& words) {
    constexpr std::size_t most = 2'000;  // more are a map
    const auto areApart = [&](CColumns columns) {
        if (HasRuledRows(columns.left) && HasRuledRows(columns.right)) {  // two tables
            return true;
        }
        RemoveLines(columns);
        if (page.IsInTable(Joined(GetFrame(columns.left), GetFrame(columns.right)))) {
            return StandApart(columns);
        }
        return (IsRunningText(columns.left) && IsRunningText(columns.right)) || StandApart(columns) ||
               HaveTitles(columns.left, columns.right);
    };
    const CPieces parts = JoinWords(InRows(own));
    CPieces all = parts;
    std::ranges::copy(page.rules, std::back_inserter(all));
    VObj::COptional<CColumns> columns = parts.size() > most ? std::nullopt : FindColumns(all, areApart);
    if (!columns) {
        AddRows(parts, page, isRunning, words);
        return;
    }
    RemoveLines(*columns);
    for (const CPieces* const column : {&columns->above, &columns->left, &columns->right, &columns->below}) {
        const bool isBeside = column == &columns->left || column == &columns->right;
        CPieces inColumn;
        for (const CPiece& part : *column) {
            AddWords(part, inColumn);
        }
        AddInOrder(inColumn, page, isBeside && IsRunningText(*column), words);
    }
}

/// Of a few letters before a text one can't see whether they are digits. They mostly are.
void TakeForNumbers(CPieces& words) {
    constexpr double wideBlank = 0.4;
    for (std::size_t i = 0; i + 1 < words.size(); ++i) {
        const bool isFirst = i == 0 || !AreOnOneLine(words[i - 1], words[i]) || words[i].order > words[i - 1].order + 1;
        if (isFirst && IsShort({words[i]}) && AreOnOneLine(words[i], words[i + 1]) &&
            RoomBetween(words[i], words[i + 1]) > wideBlank) {
            words[i].digitCount = words[i].letterCount;
        }
    }
}

}  // namespace

void PutInWritingOrder(CPieces& words, const CPieces& lines) {
    const CPieces own = std::move(words);
    words.clear();
    CPieces all = own;
    std::ranges::copy(lines, std::back_inserter(all));
    AddInOrder(own, {lines, FindPlacesBelowHeads(all)}, false, words);
    TakeForNumbers(words);
}

}  // namespace Recognition
