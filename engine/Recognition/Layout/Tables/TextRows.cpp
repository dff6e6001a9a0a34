#include "Recognition/Layout/Tables/TextRows.h"

#include "Recognition/Layout/Tables/CellWords.h"
#include "Recognition/Layout/Words/JoinedWords.h"
#include "Text/LineLooks.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <numeric>
#include <span>

namespace Recognition {

namespace {

CPieces FindTextsIn(const CPieces& words, const VObj::CRect& place) {
    CPieces texts;
    std::ranges::copy_if(words, std::back_inserter(texts),
                         [&](const CPiece& word) { return IsText(word) && CoversMost(place, word.rect); });
    return texts;
}

/// The lines of a table with the texts of their cells. Where words stand no further apart than these, other lines tell
/// which are cells.
VObj::CArray<CRow> FindLinesOfCells(const CPieces& words) {
    CWrittenRows rows;
    for (const CRow& line : FindRowsOfTexts(JoinWords(words))) {
        CWrittenRow& row = rows.emplace_back();
        std::ranges::for_each(line, [&](const CPiece& text) { row.cells.emplace_back().Add(text); });
    }
    DivideWords(rows, AreDigitsKnown(words));
    VObj::CArray<CRow> lines;
    for (const CWrittenRow& row : rows) {
        CRow& line = lines.emplace_back();
        std::ranges::transform(row.cells, std::back_inserter(line),
                               [](const CWrittenCell& cell) { return cell.lines.front(); });
    }
    return lines;
}

/// What some lines have in a place, where their texts may go over its edges.
VObj::CArray<CRow> FindPartsIn(const VObj::CArray<CRow>& lines, const VObj::CRect& place) {
    VObj::CArray<CRow> parts;
    for (const CRow& line : lines) {
        CRow part;
        for (const CPiece& text : line) {
            const CPieces words = FindTextsIn(text.words.empty() ? CPieces{text} : text.words, place);
            if (!words.empty()) {
                part.push_back(words.front());
                std::for_each(words.begin() + 1, words.end(), [&](const CPiece& word) { Join(part.back(), word); });
            }
        }
        if (!part.empty()) {
            parts.push_back(std::move(part));
        }
    }
    return parts;
}

/// Whether some words of a line stand further from each other than those of a text.
bool HasWordsApart(const CPiece& line) {
    return std::ranges::adjacent_find(line.words, [](const CPiece& one, const CPiece& other) {
               return RoomBetween(one, other) > WideBlank;
           }) != line.words.end();
}

/// A sign may stand apart from its number, as a minus does.
bool IsOneWord(const CPiece& line) {
    return line.words.size() < 2 || (line.words.size() == 2 && line.words.front().letterCount < 2);
}

/// A cell between two lines, with its lines of text.
struct CTextsOfCell {
    /// How long its lines may be.
    int32_t width = 0;
    CPieces lines;

    /// Whether each line is a text of its own: most are a single word, or stand apart, as no text that goes on does.
    bool HasEntries() const {
        constexpr std::ptrdiff_t fewest = 5;
        const auto areClose = [](const CPiece& line) { return !IsOneWord(line) && !HasWordsApart(line); };
        return std::ssize(lines) >= fewest && std::ranges::count_if(lines, areClose) * 5 <= std::ssize(lines);
    }
};

/// Whether a line only holds small figures beside the letters of another.
bool IsRaised(const CPiece& line, const CPieces& lines) {
    return std::ranges::any_of(lines, [&](const CPiece& other) {
        return other.size > 1.2 * line.size && line.baseline > other.rect.top && line.baseline < other.rect.bottom;
    });
}

/// What the texts of a column take, between which no lines are drawn.
int32_t MeasureTexts(const CPieces& words, const CTableGrid& grid, const VObj::CRect& cell) {
    const CPieces texts = FindTextsIn(words, {cell.left, grid.rows.front(), cell.right, grid.rows.back()});
    return texts.empty() ? Width(cell) : Width(GetFrame(texts));
}

/// Those that reach beyond their row tell nothing of it.
VObj::CArray<CTextsOfCell> FindCells(const CPieces& words, const CTableGrid& grid, std::size_t row) {
    VObj::CArray<CTextsOfCell> cells;
    const auto index = static_cast<int32_t>(row);
    for (int32_t column = 0; column + 1 < std::ssize(grid.columns);) {
        const auto span = std::ranges::find_if(grid.spans, [&](const VObj::CRect& each) {
            return each.IncludesRect({column, index, column + 1, index + 1});
        });
        const int32_t next = span == grid.spans.end() ? column + 1 : span->right;
        if (span != grid.spans.end() && Height(*span) > 1) {
            column = next;
            continue;
        }
        CTextsOfCell& cell = cells.emplace_back();
        const VObj::CRect place = grid.GetPlace({column, index, next, index + 1});
        cell.width = grid.hasLines ? Width(place) : MeasureTexts(words, grid, place);
        cell.lines = JoinRows(FindTextsIn(words, place));
        std::erase_if(cell.lines, [lines = cell.lines](const CPiece& line) { return IsRaised(line, lines); });
        column = next;
    }
    return cells;
}

/// Whether a line only ends because the next word had no room in its cell. Numbers side by side are no text, and names
/// stand further in than the heading of the next ones.
bool GoesOn(const CPiece& line, const CPiece& next, int32_t width) {
    const CPiece& word = next.words.empty() ? next : next.words.front();
    const bool isOfNumbers = line.words.size() > 1 ? line.digitCount > line.letterCount / 2 || HasWordsApart(line)
                                                   : line.digitCount > 0 && IsNumber(line) && IsNumber(word);
    const bool isFurtherOut = next.rect.left < line.rect.left && !AreAligned(line.rect, next.rect, line.size);
    return !isOfNumbers && !line.isLeader && !line.endsInDots && !isFurtherOut &&
           next.baseline - line.baseline < MostStep * std::max(line.size, next.size) &&
           Width(line.rect) + Width(word.rect) + line.size > width;
}

/// Whether all texts end above a height, or begin below it. Where most other cells have numbers beside a line, it
/// begins a text. Those beside the middle of texts show that as well, if there are others above them in the row so far.
bool DividesTexts(const VObj::CArray<CTextsOfCell>& cells, bool areDigitsKnown, int32_t top, int32_t y) {
    const std::ptrdiff_t writtenCount =
        std::ranges::count_if(cells, [](const CTextsOfCell& cell) { return !cell.lines.empty(); });
    const auto findNext = [=](const CTextsOfCell& cell) {
        return std::ranges::find_if(cell.lines, [=](const CPiece& line) { return line.baseline > y; });
    };
    const auto isNumber = [=](const CPiece& line) {  // or a dash in its place; on a scan, any word alone may be one
        return line.letterCount == 1 || (line.digitCount > 0 ? IsNumber(line) : !areDigitsKnown && IsOneWord(line));
    };
    return std::ranges::none_of(cells, [&](const CTextsOfCell& cell) {
        const auto next = findNext(cell);
        if (next == cell.lines.begin() || next == cell.lines.end() || cell.HasEntries() ||
            !GoesOn(*(next - 1), *next, cell.width)) {
            return false;
        }
        const auto hasNone = [&](const CTextsOfCell& other) {  // in the row so far
            return &other == &cell || std::ranges::none_of(other.lines, [=](const CPiece& line) {
                return line.baseline > top && line.baseline < y;
            });
        };
        if (areDigitsKnown && next->goesOn && std::ranges::all_of(cells, hasNone)) {
            return true;  // the numbers of a name stand beside its last line
        }
        const auto hasNumber = [&](const CTextsOfCell& other, double farthest) {
            const auto own = findNext(other);
            return &other != &cell && own != other.lines.end() && (other.HasEntries() || isNumber(*own)) &&
                   std::abs(own->baseline - next->baseline) < farthest * own->size;
        };
        constexpr double halfLine = 0.7;
        const bool areBelowOthers = std::ranges::any_of(cells, [&](const CTextsOfCell& other) {
            const auto own = findNext(other);
            return own != other.lines.begin() && (own - 1)->baseline > top && hasNumber(other, halfLine);
        });
        const auto isBeside = [&](const CTextsOfCell& other) {
            return hasNumber(other, areBelowOthers ? halfLine : 2 * SameLine);
        };
        return std::ranges::count_if(cells, isBeside) * 2 < writtenCount - 1;
    });
}

/// Whether many cells have the same lines: texts that go on in some of them would end at other heights. A few cells may
/// have as many by chance, unless most have lines that end where the next word had room.
bool HaveSameLines(const VObj::CArray<CTextsOfCell>& cells) {
    constexpr std::ptrdiff_t many = 5;
    constexpr std::ptrdiff_t fewest = 3;
    const auto isWritten = [](const CTextsOfCell& cell) { return !cell.lines.empty(); };
    const auto first = std::ranges::find_if(cells, isWritten);
    const auto areLevel = [](const CPiece& line, const CPiece& other) {
        return std::abs(line.baseline - other.baseline) < 2 * SameLine * line.size;
    };
    const auto hasEnds = [&](const CTextsOfCell& cell) {
        return std::ranges::adjacent_find(cell.lines, [&](const CPiece& line, const CPiece& next) {
                   return !GoesOn(line, next, cell.width);
               }) != cell.lines.end();
    };
    const std::ptrdiff_t count = std::ranges::count_if(cells, isWritten);
    return (count >= many || (count >= fewest && std::ssize(first->lines) >= fewest &&
                              std::ranges::count_if(cells, hasEnds) * 2 > count)) &&
           std::all_of(first, cells.end(), [&](const CTextsOfCell& cell) {
               return !isWritten(cell) || std::ranges::equal(cell.lines, first->lines, areLevel);
           });
}

/// Less are texts beside each other.
constexpr std::size_t FewestColumns = 3;

/// Whether a line of a cell stands further from the one above than those of a text do, or has none above it.
bool BeginsText(const CPieces& lines, CPieces::const_iterator line) {
    constexpr double wider = 1.3;
    if (line == lines.begin()) {
        return true;
    }
    const double step = line->baseline - (line - 1)->baseline;
    return step > MostStep * std::max(line->size, (line - 1)->size) ||
           std::ranges::adjacent_find(lines, [=](const CPiece& one, const CPiece& next) {
               return next.baseline > one.baseline && wider * (next.baseline - one.baseline) < step;
           }) != lines.end();
}

/// Whether the lines of a cell are several words below each other.
bool AreLoneWords(const CPieces& lines) {
    constexpr std::size_t fewest = 3;
    return lines.size() >= fewest &&
           std::ranges::all_of(lines, [](const CPiece& line) { return line.words.size() < 2; });
}

/// Whether a name stands below a height, with a text beside it that begins there: a list of names and their meanings
/// has no lines between its rows. They may stand as close to each other as the lines of a text if each name is a word.
bool BeginsEntry(const CTextsOfCell& names, const CTextsOfCell& texts, int32_t y) {
    const auto isBelow = [=](const CPiece& line) { return line.baseline > y; };
    const auto name = std::ranges::find_if(names.lines, isBelow);
    const auto text = std::ranges::find_if(texts.lines, isBelow);
    if (name == names.lines.end() || text == texts.lines.end()) {
        return false;
    }
    const int32_t middle = MiddleOf(name->rect).y;  // a "p" alone seems to stand on another line
    if (middle <= text->rect.top || middle >= text->baseline) {
        return false;
    }
    return BeginsText(texts.lines, text) ||
           (AreLoneWords(names.lines) && !(name != names.lines.begin() && GoesOn(*(name - 1), *name, names.width) &&
                                           GoesOn(*(text - 1), *text, texts.width)));
}

/// What the letters of each row take, from above to below.
VObj::CArray<VObj::CRect> FindTextRows(const VObj::CArray<CTextsOfCell>& cells, bool areDigitsKnown) {
    CPieces lines;
    for (const CTextsOfCell& cell : cells) {
        std::ranges::copy(cell.lines, std::back_inserter(lines));
    }
    std::ranges::sort(lines, {}, &CPiece::baseline);
    const bool areAllRows = HaveSameLines(cells);
    const auto beginsRow = [&](int32_t top, int32_t y) {
        return cells.size() < FewestColumns ? cells.size() > 1 && BeginsEntry(cells[0], cells[1], y)
                                            : areAllRows || DividesTexts(cells, areDigitsKnown, top, y);
    };
    VObj::CArray<VObj::CRect> rows;
    for (const CPiece& line : lines) {
        const auto top = static_cast<int32_t>(line.baseline - 0.75 * line.size);  // below raised figures
        const VObj::CRect letters{line.rect.left, top, line.rect.right, static_cast<int32_t>(line.baseline)};
        if (rows.empty() ||
            (letters.top >= rows.back().bottom && beginsRow(rows.back().top, (letters.top + rows.back().bottom) / 2))) {
            rows.push_back(letters);
        } else {
            rows.back() = Joined(rows.back(), letters);
        }
    }
    for (std::size_t i = 1; i < rows.size(); ++i) {  // letters may reach below their line, as those of "gypsy" do
        const int32_t room = rows[i].top - rows[i - 1].bottom;
        rows[i - 1].bottom += std::clamp(room - 2, 0, room / 2);  // which still divides them
    }
    return rows;
}

/// What stands between two lines of a table, with the rows that its texts make.
struct CBand {
    VObj::CArray<CTextsOfCell> cells;
    VObj::CArray<VObj::CRect> rows;
    bool isScanned = false;

    CBand(const CPieces& words, const CTableGrid& grid, std::size_t row, bool areDigitsKnown)
        : cells(FindCells(words, grid, row)), rows(FindTextRows(cells, areDigitsKnown)), isScanned(!areDigitsKnown) {}

    std::size_t CountTexts(const VObj::CRect& row) const {
        const auto hasText = [&](const CTextsOfCell& cell) {
            return std::ranges::any_of(cell.lines, [&](const CPiece& line) {
                return line.baseline > row.top && line.baseline <= row.bottom + 1;
            });
        };
        return static_cast<std::size_t>(std::ranges::count_if(cells, hasText));
    }
    /// Whether several rows have a text in each cell that isn't empty. Of many cells, half is enough in more rows on a
    /// scan, but the forms that files are have such cells, too.
    bool HasSeveral() const {
        if (cells.size() < FewestColumns) {
            return HasEntries();
        }
        constexpr std::ptrdiff_t fewestRows = 2;
        constexpr std::size_t manyCells = 5;
        const auto isWritten = [](const CTextsOfCell& cell) { return !cell.lines.empty(); };
        const auto written = static_cast<std::size_t>(std::ranges::count_if(cells, isWritten));
        const auto isFull = [&](const VObj::CRect& row) { return CountTexts(row) == written; };
        const auto isHalfFull = [&](const VObj::CRect& row) { return CountTexts(row) * 2 >= written; };
        return (written >= FewestColumns && std::ranges::count_if(rows, isFull) >= fewestRows) ||
               (isScanned && written >= manyCells && std::ranges::count_if(rows, isHalfFull) >= 2 * fewestRows);
    }

private:
    /// Whether two columns have several names with a text beside each: none of the names stands apart from the others
    /// without one.
    bool HasEntries() const {
        if (rows.size() < 2 || CountTexts(rows.front()) < 2) {  // a value may stand beside the end of its name
            return false;
        }
        const CPieces& names = cells.front().lines;
        const bool areLoneWords = AreLoneWords(names);
        for (auto name = names.begin(); name != names.end(); ++name) {
            const auto isAfter = [=](const VObj::CRect& row) { return row.top > name->baseline; };
            const int32_t top = (std::ranges::find_if(rows, isAfter) - 1)->top;
            if ((areLoneWords || BeginsText(names, name)) && name != names.begin() && (name - 1)->baseline > top) {
                return false;
            }
        }
        return true;
    }
};

/// The rows of texts between each two lines of a table below its head. Where some show that several stand there, others
/// may only have a heading above the last one.
VObj::CArray<VObj::CRect> FindRowsBetweenLines(const CPieces& words, const CTableGrid& grid, std::size_t headCount) {
    const bool areDigitsKnown = AreDigitsKnown(words);
    VObj::CArray<CBand> bands;
    for (std::size_t row = headCount; row + 1 < grid.rows.size(); ++row) {
        bands.emplace_back(words, grid, row, areDigitsKnown);
    }
    if (headCount == 1) {
        const CBand first(words, grid, 0, areDigitsKnown);  // it may be no head
        const auto isAlike = [&](const CBand& band) {
            return band.rows.size() > 1 && band.rows.size() == first.rows.size() && HaveSameLines(band.cells);
        };
        if (HaveSameLines(first.cells) && std::ranges::any_of(bands, isAlike)) {
            bands.insert(bands.begin(), first);
        }
    }
    std::erase_if(bands, [](const CBand& band) { return band.cells.size() < FewestColumns && !band.HasSeveral(); });
    VObj::CArray<VObj::CRect> rows;
    if (std::ranges::any_of(bands, &CBand::HasSeveral)) {
        for (const CBand& band : bands) {
            if (band.HasSeveral() ||
                (!band.rows.empty() && band.CountTexts(band.rows.back()) * 2 >= band.cells.size())) {
                std::ranges::copy(band.rows, std::back_inserter(rows));
            }
        }
    }
    return rows;
}

/// How many rows have room for a line at some place.
struct CRoomCounts {
    int32_t free = 0;
    /// Those of them that have texts at both sides.
    int32_t divided = 0;
};
/// How these change from place to place.
using CRooms = std::map<int32_t, CRoomCounts>;

/// Adds the rooms beside and between the texts that a row has in a column, and between numbers that stand as close as
/// words do. There is none behind the bullet of an item. Answers whether the row has any texts there.
bool AddRooms(const VObj::CInterval& column, const CRow& row, CRooms& rooms) {
    constexpr double closestNumbers = 0.3;
    const auto add = [&](int32_t begin, int32_t end, bool isBetween) {
        begin = std::min(begin, end);
        rooms[begin].free += 1;
        rooms[end].free -= 1;
        rooms[begin].divided += isBetween ? 1 : 0;
        rooms[end].divided -= isBetween ? 1 : 0;
    };
    const CPiece* last = nullptr;
    bool isSecond = false;
    for (const CPiece& text : row) {
        const std::span words = text.words.empty() ? std::span(&text, 1) : std::span(text.words);
        for (const CPiece& word : words) {
            const int32_t middle = MiddleOf(word.rect).x;
            if (middle <= column.begin || middle >= column.end) {
                continue;
            }
            if (last == nullptr) {
                add(column.begin, word.rect.left, false);
            } else if (isSecond && IsBehindBullet(*last, word)) {
                // one text
            } else if (&word == &words.front() ||
                       (IsNumber(*last) && IsNumber(word) && RoomBetween(*last, word) > closestNumbers)) {
                add(last->rect.right, word.rect.left, true);
            }
            isSecond = last == nullptr;
            last = &word;
        }
    }
    if (last != nullptr) {
        add(last->rect.right, std::max(column.end, last->rect.right), false);
    }
    return last != nullptr;
}

/// Where most rows of a column have room for a line between their texts: few lines are drawn between groups of columns
/// only. The texts of some rows may go over it. A column between two lines has several texts, but most rows may have
/// none there.
VObj::CArray<int32_t> FindColumnsIn(const VObj::CInterval& column, const VObj::CArray<CRow>& rows, int32_t fewest) {
    CRooms rooms;
    const auto rowCount = static_cast<int32_t>(
        std::ranges::count_if(rows, [&](const CRow& row) { return AddRooms(column, row, rooms); }));
    VObj::CArray<int32_t> lines;
    CRoomCounts counts;
    int32_t most = 0;
    int32_t line = 0;
    VObj::COptional<int32_t> leastBehind;  // what is free in the column behind the last line
    const auto addLine = [&] {
        if (most > 0 && (rowCount - most) * 5 <= rowCount) {
            lines.push_back(line);
        }
        most = 0;
    };
    for (auto room = rooms.begin(); room != rooms.end(); ++room) {
        counts.free += room->second.free;
        counts.divided += room->second.divided;
        if (counts.divided < std::max(fewest, rowCount / 2)) {
            addLine();
            leastBehind.reset();
            continue;
        }
        if (leastBehind && counts.free < *leastBehind + fewest) {
            leastBehind = std::min(*leastBehind, counts.free);
            continue;
        }
        leastBehind.reset();
        if (counts.free > most) {
            most = counts.free;
            line = (room->first + std::next(room)->first) / 2;
        } else if (counts.free <= most - fewest) {
            addLine();
            leastBehind = counts.free;
        }
    }
    return lines;
}

/// The rows without a text that goes over a line between columns: titles and notes tell nothing of these.
VObj::CArray<CRow> FindRowsOfColumns(const VObj::CArray<CRow>& rows, const VObj::CArray<int32_t>& columns) {
    VObj::CArray<CRow> divided = rows;
    std::erase_if(divided, [&](const CRow& row) {
        return std::ranges::any_of(row, [&](const CPiece& text) {
            const auto edge = static_cast<int32_t>(text.size);
            const auto line = std::ranges::upper_bound(columns, text.rect.left + edge);
            return line != columns.end() && *line < text.rect.right - edge;
        });
    });
    return divided;
}

void DivideColumn(CTableGrid& grid, std::size_t column, const VObj::CArray<int32_t>& lines) {
    const auto added = static_cast<int32_t>(lines.size());
    for (VObj::CRect& span : grid.spans) {
        span.left += span.left > static_cast<int32_t>(column) ? added : 0;
        span.right += span.right > static_cast<int32_t>(column) ? added : 0;
    }
    grid.columns.insert(grid.columns.begin() + static_cast<std::ptrdiff_t>(column) + 1, lines.begin(), lines.end());
}

/// Adds a cell over all columns that a text reaches into, with those of the same row that it goes over, unless others
/// are there.
void AddSpan(const VObj::CRect& text, double size, int32_t row, CTableGrid& grid) {
    const auto find = [&](int32_t x) {
        return static_cast<int32_t>(std::ranges::upper_bound(grid.columns, x) - grid.columns.begin()) - 1;
    };
    const auto nearly = static_cast<int32_t>(0.3 * size);
    VObj::CRect span{find(text.left + nearly), row, find(text.right - nearly) + 1, row + 1};
    if (Width(span) <= 1 || span.left < 0 || span.right >= std::ssize(grid.columns)) {
        return;
    }
    const auto isOver = [own = span](const VObj::CRect& other) { return !Common(other, own).IsEmpty(); };
    const auto others = std::ranges::stable_partition(grid.spans, std::not_fn(isOver));
    if (std::ranges::all_of(others, [](const VObj::CRect& other) { return Height(other) == 1; })) {
        span = std::accumulate(others.begin(), others.end(), span, Joined);
        grid.spans.erase(others.begin(), others.end());
        grid.spans.push_back(span);
    }
}

/// Adds the cells whose texts go over several parts of a column that was divided. In a head, a text alone is the name
/// of them all.
void AddSpans(const VObj::CArray<CRow>& lines, const VObj::CInterval& column, int32_t headCount, CTableGrid& grid) {
    const auto isPart = [&](int32_t line) { return line > column.begin && line < column.end; };
    for (int32_t row = 0; std::ranges::any_of(grid.columns, isPart) && row + 1 < std::ssize(grid.rows); ++row) {
        const VObj::CRect place{column.begin, grid.rows[static_cast<std::size_t>(row)], column.end,
                                grid.rows[static_cast<std::size_t>(row) + 1]};
        const VObj::CArray<CRow> parts = FindPartsIn(lines, place);
        CPieces texts;
        std::ranges::for_each(parts, [&](const CRow& part) { std::ranges::copy(part, std::back_inserter(texts)); });
        const bool isNameOfAll = row < headCount && texts.size() == parts.size();
        for (const CPiece& text : texts) {
            AddSpan(isNameOfAll ? place : text.rect, text.size, row, grid);
        }
    }
}

/// Whether a text stands over several ones of the line below it, between which a line of the table runs.
bool IsNameOfSeveral(const CPiece& name, const CRow& below, const CTableGrid& grid) {
    return std::ranges::any_of(grid.columns, [&](int32_t line) {
        const auto isLeft = [&](const CPiece& text) {
            return text.rect.right <= line && text.rect.right > name.rect.left;
        };
        const auto isRight = [&](const CPiece& text) {
            return text.rect.left >= line && text.rect.left < name.rect.right;
        };
        return std::ranges::any_of(below, isLeft) && std::ranges::any_of(below, isRight);
    });
}

/// Divides the first row below names that stand over several columns. Answers whether it has any.
bool DivideHead(const CPieces& words, CTableGrid& grid) {
    const VObj::CRect head{grid.columns.front(), grid.rows[0], grid.columns.back(), grid.rows[1]};
    VObj::CArray<CRow> lines = FindRowsOfTexts(FindTextsIn(words, head));
    std::ranges::transform(lines, lines.begin(), [](const CRow& line) { return JoinWords(line); });
    const auto below = std::ranges::adjacent_find(lines, [&](const CRow& line, const CRow& next) {
        return std::ranges::any_of(line, [&](const CPiece& text) { return IsNameOfSeveral(text, next, grid); });
    });
    if (below == lines.end()) {
        return false;
    }
    const int32_t line = (GetFrame(*below).bottom + GetFrame(*(below + 1)).top) / 2;
    DivideRows(grid, {{0, grid.rows[0], 1, line - 1}, {0, line + 1, 1, grid.rows[1]}});
    std::erase_if(grid.spans, [&](const VObj::CRect& span) {
        const auto isInside = [&](const CPiece& text) {
            const int32_t middle = MiddleOf(text.rect).x;
            return middle > grid.columns[static_cast<std::size_t>(span.left)] &&
                   middle < grid.columns[static_cast<std::size_t>(span.right)];
        };
        return span.top == 1 && span.bottom == 2 && std::ranges::count_if(*(below + 1), isInside) > 1;
    });
    return true;
}

/// Adds the cells of a divided head: names that stand over several columns, and others that go on in its second row.
void AddCellsOfHead(const CPieces& words, CTableGrid& grid) {
    const VObj::CRect first{grid.columns.front(), grid.rows[0], grid.columns.back(), grid.rows[1]};
    for (const CPiece& name : JoinWords(FindTextsIn(words, first))) {
        AddSpan(name.rect, name.size, 0, grid);
    }
    for (int32_t column = 0; column + 1 < std::ssize(grid.columns); ++column) {
        const VObj::CRect cell{column, 0, column + 1, 2};
        if (std::ranges::none_of(grid.spans, [&](const VObj::CRect& span) { return !Common(span, cell).IsEmpty(); })) {
            grid.spans.push_back(cell);
        }
    }
}

/// How many rows the head of a table has: where names in the first one stand over several columns, the others go on
/// beside the names of these.
std::size_t CountRowsOfHead(const CTableGrid& grid) {
    int32_t count = 0;
    bool hasNameOfSeveral = false;
    for (const VObj::CRect& span : grid.spans) {
        if (span.top == 0 && Height(span) > 1) {
            count = count == 0 ? span.bottom : std::min(count, span.bottom);
        }
        hasNameOfSeveral = hasNameOfSeveral || (span.bottom == 1 && span.right - span.left > 1);
    }
    return hasNameOfSeveral ? static_cast<std::size_t>(std::max(count, 1)) : 1;
}

/// Whether most rows have a word that goes over a line between columns, and hardly any has texts at both sides.
bool IsCrossedByWords(const CPieces& words, const CTableGrid& grid, std::size_t column) {
    const int32_t line = grid.columns[column];
    std::size_t crossed = 0;
    std::size_t divided = 0;
    for (std::size_t row = 1; row < grid.rows.size(); ++row) {
        const VObj::CRect place{grid.columns[column - 1], grid.rows[row - 1], grid.columns[column + 1], grid.rows[row]};
        const CPieces texts = FindTextsIn(words, place);
        const auto isLeft = [=](const CPiece& word) { return word.rect.right <= line; };
        const auto isRight = [=](const CPiece& word) { return word.rect.left >= line; };
        const auto isOver = [&](const CPiece& word) { return !isLeft(word) && !isRight(word); };
        crossed += std::ranges::any_of(texts, isOver) ? 1 : 0;
        divided += std::ranges::any_of(texts, isLeft) && std::ranges::any_of(texts, isRight) ? 1 : 0;
    }
    return crossed * 2 >= grid.rows.size() - 1 && divided * 4 <= crossed;
}

/// Both columns beside a line become one, with the cells that go over it, or over the same rows on both sides.
void JoinColumns(CTableGrid& grid, std::size_t column) {
    const auto line = static_cast<int32_t>(column);
    grid.columns.erase(grid.columns.begin() + line);
    VObj::CArray<VObj::CRect> spans;
    for (VObj::CRect span : grid.spans) {
        if (span.left == line) {
            continue;  // it belongs to the one before the line
        }
        if (span.right == line) {
            const auto next = std::ranges::find_if(grid.spans, [&](const VObj::CRect& other) {
                return other.left == line && other.top == span.top && other.bottom == span.bottom;
            });
            span.right = next != grid.spans.end() ? next->right : span.left;
        }
        span.right -= span.right > line ? 1 : 0;
        span.left -= span.left > line ? 1 : 0;
        if (Width(span) > 1 || (Width(span) == 1 && Height(span) > 1)) {
            spans.push_back(span);
        }
    }
    grid.spans = std::move(spans);
}

/// Makes one line of two that lie closer than this if no word stands between them.
void JoinCloseLines(VObj::CArray<int32_t>& lines, VObj::CArray<VObj::CRect>& spans, double closest,
                    const VObj::CArray<int32_t>& words, int32_t VObj::CRect::*begin, int32_t VObj::CRect::*end) {
    constexpr std::size_t fewest = 3;
    for (std::size_t i = lines.size() - 1; i > 0 && lines.size() > fewest; --i) {
        const auto isBetween = [&](int32_t word) { return word > lines[i - 1] && word < lines[i]; };
        if (lines[i] - lines[i - 1] >= closest || std::ranges::any_of(words, isBetween)) {
            continue;
        }
        const bool isLast = i + 1 == lines.size();
        lines[i - 1] = i == 1 ? lines[0] : isLast ? lines[i] : (lines[i - 1] + lines[i]) / 2;
        lines.erase(lines.begin() + static_cast<std::ptrdiff_t>(i));
        for (VObj::CRect& span : spans) {
            span.*begin -= span.*begin >= static_cast<int32_t>(i) ? 1 : 0;
            span.*end -= span.*end >= static_cast<int32_t>(i) ? 1 : 0;
        }
    }
}

}  // namespace

void DropGapsBetweenCells(const CPieces& words, CTableGrid& grid) {
    const CPieces inside = FindTextsIn(words, grid.GetRect());
    if (inside.empty()) {
        return;
    }
    VObj::CArray<double> sizes;
    VObj::CArray<int32_t> heights;
    VObj::CArray<int32_t> places;
    for (const CPiece& word : inside) {
        sizes.push_back(word.size);
        heights.push_back(MiddleOf(word.rect).y);
        places.push_back(MiddleOf(word.rect).x);
    }
    const double size = TextLayout::MedianOf(std::move(sizes));
    JoinCloseLines(grid.rows, grid.spans, size, heights, &VObj::CRect::top, &VObj::CRect::bottom);
    JoinCloseLines(grid.columns, grid.spans, size / 2, places, &VObj::CRect::left, &VObj::CRect::right);
    std::erase_if(grid.spans, [](const VObj::CRect& span) { return Area(span) <= 1; });
}

void DropLinesOfLetters(const CPieces& words, CTableGrid& grid) {
    for (std::size_t column = grid.columns.size() - 2; column > 0; --column) {
        if (IsCrossedByWords(words, grid, column)) {
            JoinColumns(grid, column);
        }
    }
}

void DivideAsTexts(const CPieces& words, CTableGrid& grid, std::size_t headCount) {
    headCount = headCount == 1 ? CountRowsOfHead(grid) : headCount;
    const VObj::CArray<int32_t> drawn = grid.columns;
    const CPieces inside = FindTextsIn(words, grid.GetRect());
    const VObj::CArray<CRow> lines = FindLinesOfCells(inside);
    const VObj::CArray<CRow> rowsOfColumns = FindRowsOfColumns(lines, drawn);
    const int32_t fewest = drawn.size() > 2 ? 5 : 3;  // a table with lines across only has columns
    for (std::size_t column = drawn.size() - 1; column > 0; --column) {
        DivideColumn(grid, column - 1, FindColumnsIn({drawn[column - 1], drawn[column]}, rowsOfColumns, fewest));
    }
    const bool hasHead = grid.rows.size() > headCount + 1;
    const bool hasNamesOfSeveral = hasHead && headCount == 1 && DivideHead(inside, grid);
    const std::size_t first = (hasHead ? headCount : 0) + (hasNamesOfSeveral ? 1 : 0);
    const VObj::CArray<VObj::CRect> rows = FindRowsBetweenLines(inside, grid, first);
    const int32_t below = rows.empty() ? grid.rows[first] : rows.front().bottom;
    DivideRows(grid, rows);
    const auto nameCount = static_cast<int32_t>(std::ranges::upper_bound(grid.rows, below) - grid.rows.begin()) - 1;
    for (std::size_t column = 1; column < drawn.size(); ++column) {
        AddSpans(lines, {drawn[column - 1], drawn[column]}, nameCount, grid);
    }
    if (hasNamesOfSeveral) {
        AddCellsOfHead(inside, grid);
    }
    grid.hasLines = grid.hasLines && grid.columns.size() == drawn.size();  // or some, which are looked for
}

CRow JoinCloseWords(const CRow& line) {
    constexpr double usualBlank = 0.35;
    CRow texts;
    for (const CPiece& word : line) {
        if (!texts.empty() && RoomBetween(texts.back(), word) < usualBlank) {
            Join(texts.back(), word);
        } else {
            texts.push_back(word);
        }
    }
    return texts;
}

void JoinCellsOfTexts(const CPieces& words, CTableGrid& grid) {
    for (std::size_t row = 0; row + 1 < grid.rows.size(); ++row) {
        const VObj::CRect place{grid.columns.front(), grid.rows[row], grid.columns.back(), grid.rows[row + 1]};
        VObj::CArray<CRow> lines = FindRowsOfTexts(FindTextsIn(words, place));
        std::ranges::transform(lines, lines.begin(), JoinCloseWords);
        for (const CRow& line : lines) {
            for (const CPiece& text : line) {
                const auto isNameOfOthers = [&](const CRow& other) { return IsNameOfSeveral(text, other, grid); };
                if (std::ranges::none_of(lines, isNameOfOthers)) {
                    AddSpan(text.rect, text.size, static_cast<int32_t>(row), grid);
                }
            }
        }
    }
}

}  // namespace Recognition
