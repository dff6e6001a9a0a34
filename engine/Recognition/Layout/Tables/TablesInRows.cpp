#include "Recognition/Layout/Tables/TablesInRows.h"

#include <algorithm>
#include <array>
#include <functional>

namespace Recognition {

namespace {

/// The blank between two words of these lines, in parts of their size.
double FindUsualBlank(std::span<const CRow> rows) {
    VObj::CArray<double> blanks;
    for (const CRow& row : rows) {
        for (const CPiece& piece : row) {
            for (std::size_t i = 1; i < piece.words.size(); ++i) {
                blanks.push_back((piece.words[i].rect.left - piece.words[i - 1].rect.right) / piece.size);
            }
        }
    }
    constexpr double usual = 0.28;
    std::ranges::sort(blanks);
    return blanks.size() < 3 ? usual : std::clamp(blanks[blanks.size() / 4], usual, 0.7);
}

/// The strips between columns, which are wider than the blanks between words. A heading over several columns may cross
/// some.
VObj::CArray<VObj::CInterval> FindStrips(std::span<const CRow> rows) {
    const VObj::CRect frame = GetFrame(rows);
    VObj::CArray<std::size_t> covered(static_cast<std::size_t>(Width(frame)) + 1);
    int32_t next = 0;
    const double halfBlank = 0.54 * FindUsualBlank(rows);
    const auto cover = [&](const CPiece& word) {
        const auto blank = static_cast<int32_t>(halfBlank * word.size);
        const int32_t end = std::min(word.rect.right + blank, frame.right);
        for (next = std::max(next, word.rect.left - blank); next < end; ++next) {
            ++covered[static_cast<std::size_t>(next - frame.left)];
        }
    };
    for (const CRow& row : rows) {
        next = frame.left;
        for (const CPiece& piece : row) {
            if (piece.words.empty()) {
                cover(piece);
            } else {
                std::ranges::for_each(piece.words, cover);
            }
        }
    }
    const std::size_t mostCrossing = rows.size() / 5;
    // Many lines prove even narrow ones.
    const auto least = static_cast<int32_t>((rows.size() < 5 ? 0.3 : 0.1) * rows.front().front().size);
    VObj::CArray<VObj::CInterval> strips;
    int32_t begin = 0;
    for (int32_t x = 0; x < Width(frame); ++x) {
        if (covered[static_cast<std::size_t>(x)] > mostCrossing) {
            if (x - begin >= least && begin > 0) {
                strips.push_back({frame.left + begin, frame.left + x});
            }
            begin = x + 1;
        }
    }
    return strips;
}

/// The texts at both sides of such strips. Those of neighbouring cells may stand as close as words do, but not quite.
CRow DivideAtStrips(const CRow& row, const VObj::CArray<VObj::CInterval>& strips) {
    CRow cells;
    for (const CPiece& piece : row) {
        cells.push_back(piece.words.empty() ? piece : piece.words.front());
        for (std::size_t i = 1; i < piece.words.size(); ++i) {
            const VObj::CRect& before = piece.words[i - 1].rect;
            const VObj::CRect& word = piece.words[i].rect;
            const bool isNewCell = word.left - before.right > 0.35 * piece.size &&
                                   std::ranges::any_of(strips, [&](const VObj::CInterval& strip) {
                                       return strip.begin < word.left && before.right < strip.end;
                                   });
            if (isNewCell) {
                cells.push_back(piece.words[i]);
            } else {
                Join(cells.back(), piece.words[i]);
            }
        }
    }
    return cells;
}

bool AreAlike(VObj::CArray<int32_t> edges, double size) {
    std::ranges::sort(edges);
    const auto isUsual = [&](int32_t edge) { return AreFlush(edge, edges[edges.size() / 2], size); };
    return edges.size() > 1 && std::ranges::count_if(edges, isUsual) * 10 > 7 * std::ssize(edges);
}

/// The line between two columns. Where texts begin or end together it has the same distance from all of them.
int32_t ChooseLine(std::span<const CRow> rows, const VObj::CInterval& column, const VObj::CInterval& strip,
                   const VObj::CInterval& next) {
    VObj::CArray<int32_t> ends;
    VObj::CArray<int32_t> begins;
    for (const CRow& row : rows) {
        for (const CPiece& piece : row) {
            if (piece.rect.right > column.begin && piece.rect.right <= strip.end) {
                ends.push_back(piece.rect.right);
            }
            if (piece.rect.left >= strip.begin && piece.rect.left < next.end) {
                begins.push_back(piece.rect.left);
            }
        }
    }
    const double size = rows.front().front().size;
    const bool endTogether = AreAlike(std::move(ends), size);
    const bool beginTogether = AreAlike(std::move(begins), size);
    const auto margin = std::min(static_cast<int32_t>(0.3 * size), (strip.end - strip.begin) / 2);
    return endTogether == beginTogether ? (strip.begin + strip.end) / 2
           : endTogether                ? strip.begin + margin
                                        : strip.end - margin;
}

/// The texts that begin in a column.
VObj::CArray<VObj::CInterval> FindTextsIn(std::span<const CRow> rows, const VObj::CInterval& column) {
    VObj::CArray<VObj::CInterval> texts;
    for (const CRow& row : rows) {
        for (const CPiece& piece : row) {
            if (piece.rect.left >= column.begin && piece.rect.left < column.end) {
                texts.push_back({piece.rect.left, piece.rect.right});
            }
        }
    }
    return texts;
}

/// The lines between the columns, and those at both ends.
VObj::CArray<int32_t> FindColumns(std::span<const CRow> rows, const VObj::CArray<VObj::CInterval>& strips) {
    const VObj::CRect frame = GetFrame(rows);
    VObj::CArray<int32_t> columns = {frame.left - 2};
    for (std::size_t i = 0; i < strips.size(); ++i) {
        const int32_t begin = i > 0 ? strips[i - 1].end : frame.left;
        const int32_t end = i + 1 < strips.size() ? strips[i + 1].begin : frame.right;
        columns.push_back(ChooseLine(rows, {begin, strips[i].begin}, strips[i], {strips[i].end, end}));
    }
    columns.push_back(frame.right + 2);
    return columns;
}

int32_t ColumnOf(const CTableGrid& grid, int32_t x) {
    return static_cast<int32_t>(std::ranges::upper_bound(grid.columns, x) - grid.columns.begin()) - 1;
}

/// Adds a row for each line, and the cells that span several columns.
void AddRowsOfCells(std::span<const CRow> rows, CTableGrid& grid) {
    for (std::size_t i = 0; i < rows.size(); ++i) {
        const VObj::CRect frame = GetFrame(rows[i]);
        grid.rows.push_back(i == 0 ? frame.top - 2 : (GetFrame(rows[i - 1]).bottom + frame.top) / 2);
        const auto index = static_cast<int32_t>(i);
        for (const CPiece& piece : rows[i]) {
            const int32_t first = ColumnOf(grid, piece.rect.left);
            const int32_t last = ColumnOf(grid, piece.rect.right - 1);
            const bool isFree = grid.spans.empty() || grid.spans.back().top < index || grid.spans.back().right <= first;
            if (last > first && isFree) {
                grid.spans.push_back({first, index, last + 1, index + 1});
            }
        }
    }
    grid.rows.push_back(GetFrame(rows).bottom + 2);
}

/// None when the texts stand in no rows and columns, but anywhere, as on a map.
VObj::COptional<CTableGrid> MakeGrid(std::span<const CRow> rows, const VObj::CArray<VObj::CInterval>& strips) {
    CTableGrid grid;
    grid.hasLines = false;
    grid.columns = FindColumns(rows, strips);
    std::size_t aligned = 0;
    for (std::size_t i = 1; i < grid.columns.size(); ++i) {
        const VObj::CArray<VObj::CInterval> texts = FindTextsIn(rows, {grid.columns[i - 1], grid.columns[i]});
        aligned += AreAligned(texts, rows.front().front().size) ? 1 : 0;
    }
    const auto isFull = [](const CRow& row) { return row.size() >= 3; };
    if (aligned * 2 < grid.columns.size() - 1 || std::ranges::count_if(rows, isFull) < 2) {
        return std::nullopt;
    }
    AddRowsOfCells(rows, grid);
    return grid;
}

/// Lines of a form are no rows of a table.
bool IsToFillIn(const CRow& row) {
    return std::ranges::any_of(row, &CPiece::isToFillIn);
}

/// Adds rows as long as there is free room between their columns.
void AddRows(const VObj::CArray<CRow>& rows, CFoundTable& table) {
    for (; table.end < rows.size(); ++table.end) {
        const CRow& row = rows[table.end];
        auto strips = FindStrips(std::span(rows).subspan(table.begin, table.end + 1 - table.begin));
        const CRow cells = DivideAtStrips(row, strips);
        // A sum may stand close to its name.
        const bool isRow = row.size() > 1 || (cells.size() == 2 && IsNumber(cells.back()));
        if (!isRow || IsToFillIn(row) || GetStep(rows[table.end - 1], row) > 3.2 * row.front().size ||
            strips.size() < 2 || (cells.size() < 3 && strips.size() < table.strips.size())) {
            return;
        }
        table.strips = std::move(strips);
    }
}

/// Dots lead to the numbers of a contents or an index, not from cell to cell. Its first entries may have none.
bool MayBeCells(std::span<const CRow> rows, const CRow* next) {
    const auto hasLeader = [](const CRow& row) { return std::ranges::any_of(row, &CPiece::isLeader); };
    return !AreLinesOfText(rows) && std::ranges::none_of(rows, hasLeader) && (next == nullptr || !hasLeader(*next));
}

/// How many columns of a table make an entry of a list that goes on in the next ones; 0 for a table.
std::size_t GetEntryWidth(const CFoundTable& table) {
    enum class EKind { Words, Both, Numbers };
    const std::size_t count = table.grid.columns.size() - 1;
    VObj::CArray<std::array<std::size_t, 3>> counts(count);
    for (const CRow& row : table.cells) {
        for (const CPiece& piece : row) {
            const EKind kind = piece.digitCount == 0 ? EKind::Words : IsNumber(piece) ? EKind::Numbers : EKind::Both;
            ++counts[static_cast<std::size_t>(ColumnOf(table.grid, piece.rect.left))][static_cast<std::size_t>(kind)];
        }
    }
    const auto kindOf = [&](std::size_t column) {
        return static_cast<EKind>(std::ranges::max_element(counts[column]) - counts[column].begin());
    };
    constexpr std::size_t manyRows = 16;  // two teams and their goals may stand in some
    for (std::size_t width = 1; width * 2 <= count; ++width) {
        bool isRepeated = count % width == 0 && kindOf(0) != EKind::Numbers && kindOf(width - 1) != EKind::Words &&
                          (count / width > 2 || table.cells.size() >= manyRows);
        for (std::size_t i = width; i < count; ++i) {
            isRepeated = isRepeated && kindOf(i) == kindOf(i - width);
        }
        if (isRepeated) {
            return width;
        }
    }
    return 0;
}

/// Lists beside each other have the marks of their items in columns of their own. An item may go on below its text.
bool AreLists(const CFoundTable& table) {
    return table.grid.columns.size() % 2 == 1 && std::ranges::all_of(table.cells, [&](const CRow& row) {
               for (std::size_t i = 0; i < row.size(); ++i) {
                   const int32_t column = ColumnOf(table.grid, row[i].rect.left);
                   if (column % 2 == 1) {
                       continue;
                   }
                   const bool hasText = i + 1 < row.size() && ColumnOf(table.grid, row[i + 1].rect.left) == column + 1;
                   const bool isShort = hasText && row[i + 1].letterCount <= LongestItemNumber;  // as in a table
                   if (!hasText || !IsItemMark(row[i]) || IsNumber(row[i + 1]) || !(row[i].beginsItem || !isShort)) {
                       return false;
                   }
               }
               return true;
           });
}

/// Columns of a page have several long lines, and each is written as a whole.
bool AreTexts(const CFoundTable& table) {
    constexpr std::size_t fewestLines = 5;  // the notes at a page's end have less
    std::ptrdiff_t balance = 0;             // of long lines and others
    for (const CRow& row : table.cells) {
        for (const CPiece& piece : row) {
            balance += piece.letterCount >= LongLine ? 1 : -1;
        }
    }
    return table.cells.size() >= fewestLines && balance >= 0 && IsWrittenInColumns(table);
}

/// Whether rows are rather texts side by side, each with larger letters above smaller ones: one text is written
/// after the other.
bool AreTiles(std::span<const CRow> rows) {
    return std::ranges::adjacent_find(rows, [](const CRow& above, const CRow& row) {
               return above.front().size > 1.1 * row.front().size &&
                      !AreWrittenApart(GetWrittenPart(above), GetWrittenPart(row));
           }) != rows.end();
}

}  // namespace

bool IsWrittenInColumns(const CFoundTable& table) {
    VObj::CArray<CWrittenPart> columns(table.grid.columns.size() - 1);
    for (const CRow& row : table.cells) {
        for (std::size_t i = 0; i < row.size(); ++i) {
            const bool isMark = i + 1 < row.size() && IsItemMark(row[i]) && !IsNumber(row[i + 1]) &&
                                RoomBetween(row[i], row[i + 1]) < 2 * WideBlank;
            const CPiece& text = row[isMark ? i + 1 : i];  // the mark of an item is written with its text
            columns[static_cast<std::size_t>(ColumnOf(table.grid, text.rect.left))].Add(row[i]);
        }
    }
    return std::ranges::adjacent_find(columns, std::not_fn(AreWrittenApart)) == columns.end();
}

bool HasColumnOfNumbers(const CFoundTable& table) {
    enum class EKind { Empty, Numbers, Others };
    VObj::CArray<EKind> columns(table.grid.columns.size() - 1);
    for (const CRow& row : std::span(table.cells).subspan(1)) {
        for (const CPiece& cell : row) {
            EKind& column = columns[static_cast<std::size_t>(ColumnOf(table.grid, cell.rect.left))];
            column = IsNumber(cell) && column != EKind::Others ? EKind::Numbers : EKind::Others;
        }
    }
    return std::ranges::find(columns, EKind::Numbers) != columns.end();
}

VObj::COptional<CFoundTable> FindTable(const VObj::CArray<CRow>& rows, std::size_t from) {
    for (std::size_t begin = from; begin < rows.size(); ++begin) {
        // Where columns stand close together, only several rows show them.
        const std::size_t proving = rows[begin].size() < 3 ? 3 : 1;
        if (rows[begin].size() < 2 || begin + proving > rows.size() || IsToFillIn(rows[begin])) {
            continue;
        }
        CFoundTable table{begin, begin + 1, FindStrips(std::span(rows).subspan(begin, proving))};
        if (table.strips.size() < 2 || DivideAtStrips(rows[begin], table.strips).size() < 3) {
            continue;
        }
        AddRows(rows, table);
        const std::span own = std::span(rows).subspan(table.begin, table.end - table.begin);
        if (MayBeCells(own, table.end < rows.size() ? &rows[table.end] : nullptr)) {
            std::ranges::transform(own, std::back_inserter(table.cells),
                                   [&](const CRow& row) { return DivideAtStrips(row, table.strips); });
            if (auto grid = MakeGrid(table.cells, table.strips)) {
                table.grid = std::move(*grid);
                if (!AreTiles(table.cells) && !AreTexts(table) && !AreLists(table)) {
                    return table;
                }
            }
        }
        begin = table.end - 1;
    }
    return std::nullopt;
}

bool IsList(const CFoundTable& table) {
    return GetEntryWidth(table) > 0;
}

CPieces GetEntries(const CFoundTable& table) {
    const std::size_t width = GetEntryWidth(table);
    CPieces entries;
    for (const CRow& row : table.cells) {
        std::size_t last = SIZE_MAX;
        for (const CPiece& piece : row) {
            const std::size_t entry = static_cast<std::size_t>(ColumnOf(table.grid, piece.rect.left)) / width;
            if (entry == last) {
                Join(entries.back(), piece);
            } else {
                entries.push_back(piece);
            }
            last = entry;
        }
    }
    return entries;
}

}  // namespace Recognition
