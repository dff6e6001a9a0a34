#include "Recognition/Layout/Tables/ItemRows.h"

#include "Recognition/Layout/Words/JoinedWords.h"
#include "Text/LineLooks.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <span>

namespace Recognition {

namespace {

/// Less are texts beside each other.
constexpr std::size_t FewestNames = 3;

/// Whether a line may hold the names of columns. Of a few letters one can't see on a scan that they are no digits.
bool AreNames(const CRow& line) {
    const auto isShort = [](const CPiece& part) {
        return (part.digitCount == 0 || part.letterCount <= LongestItemNumber) && !part.isLeader &&
               part.letterCount < LongLine;
    };
    const auto hasDigits = [](const CPiece& part) { return part.digitCount > 0; };
    return line.size() + 1 >= FewestNames && std::ranges::all_of(line, isShort) &&
           std::ranges::count_if(line, hasDigits) * 2 < std::ssize(line);
}

CPiece JoinAll(std::span<const CPiece> words) {
    CPiece text = words.front();
    std::ranges::for_each(words.subspan(1), [&](const CPiece& word) { Join(text, word); });
    return text;
}

/// How many words stand before the amount at the end of a text, and before the sign of its currency; 0 without one.
std::size_t CountBeforeAmount(const CPieces& words) {
    if (words.size() < 2 || !IsNumber(words.back())) {
        return 0;
    }
    const CPiece& sign = words[words.size() - 2];
    return words.size() - (sign.letterCount == 1 && !IsNumber(sign) ? 2 : 1);
}

/// Names may stand as close to each other as words do. Where one of several words lies over two texts of an item, which
/// has one more than there are names, it is two.
void DivideNames(CRow& names, const CRow& item) {
    if (item.size() != names.size() + 1 || item.front().rect.right <= names.front().rect.left) {
        return;
    }
    for (std::size_t i = 0; i < names.size(); ++i) {
        const CPieces words = names[i].words;
        const auto next =
            std::ranges::find_if(words, [&](const CPiece& word) { return word.rect.left >= item[i].rect.right; });
        if (next != words.begin() && next != words.end() && AreAboveEachOther(names[i].rect, item[i].rect) &&
            AreAboveEachOther(names[i].rect, item[i + 1].rect) && (next - 1)->rect.right <= item[i + 1].rect.left) {
            names[i] = JoinAll({words.begin(), next});
            names.insert(names.begin() + static_cast<std::ptrdiff_t>(i) + 1, JoinAll({next, words.end()}));
            return;
        }
    }
}

/// Whether a line stands right above others as part of the same head: the names of statistics have headings.
bool IsOfHead(const CRow& line, const CRow& names) {
    return GetStep(line, names) < MostStep * names.front().size && line.size() > 1 && AreNames(line);
}

/// Reads a table line by line, from its names on.
class CItemReader {
public:
    /// A file tells which letters are digits, a scan doesn't.
    CItemReader(std::span<const CRow> rest, bool areDigitsKnown) : lines(rest), knowsDigits(areDigitsKnown) {}

    /// How many lines the table has; 0 for none.
    std::size_t Read();
    /// Whether a line, which may stand above the names, has a text in most columns, too. Then it is a row of a table,
    /// as these are.
    bool IsRow(const CRow& line) const;
    CItemTable Take() { return std::move(table); }

private:
    /// A line with the cells that it has in the columns.
    struct CLine {
        VObj::CArray<std::pair<std::size_t, CPiece>> cells;
        /// Whether it begins a row.
        bool isItem = false;
        /// What the columns take down to it.
        VObj::CArray<VObj::CInterval> columns = {};

        const CPiece& GetFirst() const { return cells.front().second; }
    };

    const std::span<const CRow> lines;
    const bool knowsDigits;
    CItemTable table;
    VObj::CArray<CLine> found;
    std::size_t itemCount = 0;

    CRow TakeNames();
    bool HasItem() const { return itemCount > 0; }
    VObj::COptional<std::size_t> FindColumn(const CPiece& part) const;
    CRow DivideAtAmounts(const CRow& line) const;
    bool Add(const CRow& line);
    bool MayBeSum(const CLine& line, const CPiece& name) const;
    bool IsItem(const CLine& line) const;
    double GetStepTo(std::size_t line) const {
        return found[line].GetFirst().baseline - found[line - 1].GetFirst().baseline;
    }
    bool GoesOnWithNames(const CLine& line) const;
    bool GoesOn(std::size_t item, std::size_t line) const;
    std::size_t CountLinesOfItem(std::size_t begin, std::size_t end) const;
    void MakeRows();
    bool AreItems() const;
};

/// Those of the first line. What the items are often has none.
CRow CItemReader::TakeNames() {
    constexpr std::size_t mostAbove = 4;  // other lines between the names and the first item
    CRow names = lines.front();
    const std::span next = lines.subspan(1, std::min(mostAbove, lines.size() - 1));
    const auto item = std::ranges::find_if(
        next, [&](const CRow& line) { return line.size() >= FewestNames && line.size() >= names.size(); });
    if (item != next.end()) {
        DivideNames(names, *item);
        if (item->front().rect.right <= names.front().rect.left) {
            table.columns.push_back({item->front().rect.left, item->front().rect.right});
        }
    }
    for (const CPiece& name : names) {
        table.columns.push_back({name.rect.left, name.rect.right});
    }
    return names;
}

/// Texts begin or end where their names do, or have their middles there.
VObj::COptional<std::size_t> CItemReader::FindColumn(const CPiece& part) const {
    VObj::COptional<std::size_t> best;
    int32_t least = INT32_MAX;
    for (std::size_t i = 0; i < table.columns.size(); ++i) {
        const VObj::CInterval& column = table.columns[i];
        const int32_t room = std::max({column.begin - part.rect.right, part.rect.left - column.end, 0});
        const int32_t offset =
            std::min({std::abs(column.begin - part.rect.left), std::abs(column.end - part.rect.right),
                      std::abs(column.begin + column.end - part.rect.left - part.rect.right) / 2});
        if (room < WideBlank * part.size && room * 100 + offset < least) {
            least = room * 100 + offset;
            best = i;
        }
    }
    return best;
}

/// Long texts of an item may reach as close to the amount in the next column as words do. It ends where its column
/// does.
CRow CItemReader::DivideAtAmounts(const CRow& line) const {
    if (line.size() < FewestNames) {  // a sum with its name
        return line;
    }
    CRow parts;
    for (const CPiece& part : line) {
        const std::size_t count = CountBeforeAmount(part.words);
        const auto own = std::ranges::find_if(table.columns, [&](const VObj::CInterval& column) {
            return AreFlush(column.end, part.rect.right, part.size);
        });
        const bool isOverTwo =
            own != table.columns.end() && own != table.columns.begin() && part.rect.left < (own - 1)->end;
        if (count > 0 && isOverTwo && part.words[count].rect.left >= (own - 1)->end) {
            const std::span words = part.words;
            parts.push_back(JoinAll(words.first(count)));
            parts.push_back(JoinAll(words.subspan(count)));
        } else {
            parts.push_back(part);
        }
    }
    return parts;
}

/// False where the texts of a line don't stand below the names.
bool CItemReader::Add(const CRow& line) {
    VObj::CArray<VObj::CInterval> wider = table.columns;
    CLine own;
    for (std::size_t i = line.size(); i > 0; --i) {
        const CPiece& part = line[i - 1];
        const std::size_t next = own.cells.empty() ? table.columns.size() : own.cells.front().first;
        VObj::COptional<std::size_t> column = FindColumn(part);
        if (!column && i == 1 && next > 1 && MayBeSum(own, part)) {
            column = next - 1;
        }
        if (column && *column == next && RoomBetween(part, own.cells.front().second) < 2 * WideBlank) {
            CPiece joined = part;
            Join(joined, own.cells.front().second);
            own.cells.front().second = joined;
        } else if (column && *column < next) {
            own.cells.emplace(own.cells.begin(), *column, part);
        } else {
            return false;
        }
        wider[*column] = {std::min(wider[*column].begin, part.rect.left),
                          std::max(wider[*column].end, part.rect.right)};
    }
    const auto areOver = [](const VObj::CInterval& one, const VObj::CInterval& next) { return one.end > next.begin; };
    if (std::ranges::adjacent_find(wider, areOver) == wider.end()) {
        table.columns = std::move(wider);
    } else if (own.cells.size() != 2 || !MayBeSum(own, own.GetFirst())) {
        return false;
    }
    own.isItem = found.empty() || IsItem(own);
    itemCount += own.isItem && !found.empty() ? 1 : 0;
    own.columns = table.columns;
    found.push_back(std::move(own));
    return true;
}

/// The name of a sum may stand anywhere before it, and go over several columns.
bool CItemReader::MayBeSum(const CLine& line, const CPiece& name) const {
    return HasItem() && !line.cells.empty() && line.cells.back().first + 1 == table.columns.size() &&
           name.rect.left > table.columns.front().end;
}

/// An item has a text in most columns, and what follows may only be a sum.
bool CItemReader::IsItem(const CLine& line) const {
    const std::size_t last = line.cells.back().first + 1;
    return (HasItem() && last == table.columns.size() && line.cells.size() > 1) ||
           (line.cells.size() >= FewestNames && line.cells.size() * 2 >= table.columns.size() &&
            last + 1 >= table.columns.size());
}

std::size_t CItemReader::Read() {
    constexpr double furthestItem = 5;
    constexpr double furthestLine = 3.5;
    if (!AreNames(lines.front())) {
        return 0;
    }
    const CRow names = TakeNames();
    if (names.size() < FewestNames || !Add(names)) {
        return 0;
    }
    double mostRoom = 0;
    for (std::size_t i = 1; i < lines.size(); ++i) {
        const CPiece& first = lines[i].front();
        if (lines[i].size() == 1 && first.letterCount == 1 && !FindColumn(first)) {
            continue;  // what the edge of a frame has left
        }
        const double step = first.baseline - found.back().GetFirst().baseline;
        const double furthest = HasItem() ? furthestLine : furthestItem;
        const bool isClose = step < std::max(furthest * first.size, 1.1 * mostRoom);
        if (!isClose || !Add(DivideAtAmounts(lines[i]))) {
            break;
        }
        mostRoom = std::max(mostRoom, step);
    }
    const auto last = std::ranges::find_if(found.rbegin(), found.rend(), &CLine::isItem).base() - found.begin();
    const auto count = static_cast<std::size_t>(last);
    found.resize(count + CountLinesOfItem(count, found.size()));
    table.columns = found.back().columns;
    MakeRows();
    return AreItems() ? found.size() : 0;
}

bool CItemReader::IsRow(const CRow& line) const {
    const VObj::CInterval* last = nullptr;
    return line.size() >= FewestNames && line.size() * 2 > table.columns.size() &&
           std::ranges::all_of(line, [&](const CPiece& part) {
               const auto isOver = [&](const VObj::CInterval& column) {
                   return part.rect.left < column.end && part.rect.right > column.begin;
               };
               const auto own = std::ranges::find_if(table.columns, isOver);
               const bool isAlone = own != table.columns.end() && &*own != last &&
                                    std::find_if(own + 1, table.columns.end(), isOver) == table.columns.end() &&
                                    AreAligned(part.rect, {own->begin, 0, own->end, 0}, part.size);
               last = isAlone ? &*own : last;
               return isAlone;
           });
}

/// Whether a line goes on with the names: each of its texts stands close below one. What stands in the first column
/// only heads the items.
bool CItemReader::GoesOnWithNames(const CLine& line) const {
    return line.cells.back().first > 0 && std::ranges::all_of(line.cells, [&](const auto& cell) {
               const CPiece* last = nullptr;
               for (const CLine& above : std::span(found.data(), static_cast<std::size_t>(&line - found.data()))) {
                   for (const auto& [column, part] : above.cells) {
                       last = column == cell.first ? &part : last;
                   }
               }
               return last != nullptr && cell.second.digitCount == 0 &&
                      cell.second.baseline - last->baseline < MostStep * last->size;
           });
}

/// Whether a line goes on with what an item is: it has nothing in the first column, is a note in smaller letters, or
/// stands as one of an item above does. The first item has none above, so the line must only be close. Larger letters
/// are the heading of what follows.
bool CItemReader::GoesOn(std::size_t item, std::size_t line) const {
    const CLine& own = found[line];
    const CPiece& text = own.GetFirst();
    const auto isLarger = [&](const auto& cell) { return text.size > 1.2 * cell.second.size; };
    if (std::ranges::all_of(found[item].cells, isLarger)) {
        return false;
    }
    const bool isClose = GetStepTo(line) < MostStep * text.size;
    const auto standsAsAbove = [&] {
        const auto isAlike = [&](std::size_t other) {
            return !found[other].isItem && found[other].cells.front().first == own.cells.front().first &&
                   std::abs(GetStepTo(other) - GetStepTo(line)) < 0.3 * text.size;
        };
        return std::ranges::any_of(std::views::iota(std::size_t{2}, item), isAlike);
    };
    return (found[item].cells.front().first == 0 && own.cells.front().first > 0) ||
           (own.cells.size() == 1 && text.size < 0.93 * found[item].GetFirst().size && isClose) ||
           (line + 1 == found.size() && (item < 2 ? isClose : standsAsAbove()));
}

/// How many of the lines between two rows belong to the upper one. Where one of them stands further from the next than
/// the others do, that tells it.
std::size_t CItemReader::CountLinesOfItem(std::size_t begin, std::size_t end) const {
    std::size_t count = 0;
    if (begin == 1) {
        while (begin + count < end && GoesOnWithNames(found[begin + count])) {
            ++count;
        }
        return count;
    }
    if (end < found.size()) {
        VObj::CArray<double> steps;
        for (std::size_t line = begin; line <= end; ++line) {
            steps.push_back(GetStepTo(line));
        }
        const auto widest = std::ranges::max_element(steps);
        const auto isAsWide = [&](double step) { return step + 0.3 * found[begin - 1].GetFirst().size > *widest; };
        if (std::ranges::count_if(steps, isAsWide) == 1) {
            return static_cast<std::size_t>(widest - steps.begin());
        }
    }
    while (begin + count < end && GoesOn(begin - 1, begin + count)) {
        ++count;
    }
    return count;
}

/// Numbers may stand beside the middle of several lines: none of a row is further than a line from the next one.
void CItemReader::MakeRows() {
    constexpr double leastStep = 0.7;
    std::size_t rest = 0;  // where the lines end that belong to the last item
    for (std::size_t i = 0; i < found.size(); ++i) {
        if (i >= rest && (i == 0 || GetStepTo(i) > leastStep * found[i].GetFirst().size)) {
            table.rows.emplace_back();
        }
        if (found[i].isItem) {
            const auto next = std::find_if(found.begin() + static_cast<std::ptrdiff_t>(i) + 1, found.end(),
                                           [](const CLine& line) { return line.isItem; });
            const auto end = static_cast<std::size_t>(next - found.begin());
            rest = i + 1 + (end > i + 1 ? CountLinesOfItem(i + 1, end) : 0);
        }
        VObj::CArray<CWrittenCell>& cells = table.rows.back().cells;
        for (const auto& [column, part] : found[i].cells) {
            const VObj::CInterval& place = table.columns[column];
            const auto own = std::ranges::find_if(cells, [&](const CWrittenCell& cell) {
                return cell.rect.left < place.end && cell.rect.right > place.begin;
            });
            (own != cells.end() ? *own : cells.emplace_back()).Add(part);
        }
    }
    for (CWrittenRow& row : table.rows) {
        std::ranges::sort(row.cells, {}, [](const CWrittenCell& cell) { return cell.rect.left; });
    }
}

/// One or two columns say what the items are. The others hold only a number or a word, and the last one sums: where one
/// can't see that they are numbers, most end at one place.
bool CItemReader::AreItems() const {
    constexpr int32_t longest = 14;
    constexpr std::ptrdiff_t mostTexts = 2;
    VObj::CArray<bool> areTexts(table.columns.size());
    VObj::CArray<int32_t> ends;
    bool hasNumbers = false;
    std::for_each(found.begin() + 1, found.end(), [&](const CLine& line) {
        for (const auto& [column, part] : line.cells) {
            areTexts[column] = areTexts[column] || part.letterCount > longest;
        }
        const auto& [column, sum] = line.cells.back();
        if (line.isItem && column + 1 == table.columns.size()) {
            ends.push_back(sum.rect.right);
            hasNumbers = hasNumbers || (sum.letterCount > LongestItemNumber && IsNumber(sum));
        }
    });
    const auto isAtEnd = [&, usual = ends.empty() ? 0 : TextLayout::MedianOf(ends)](int32_t end) {
        return AreFlush(end, usual, found.front().GetFirst().size);
    };
    const auto textCount = std::ranges::count(areTexts, true);
    return itemCount > (table.columns.size() > FewestNames ? 0 : 1) && !areTexts.back() && textCount <= mostTexts &&
           (hasNumbers ||
            (!knowsDigits && textCount > 0 && std::ranges::count_if(ends, isAtEnd) * 2 > std::ssize(ends)));
}

}  // namespace

VObj::CArray<CItemTable> FindItemTables(const CPieces& words) {
    constexpr std::size_t mostAbove = 6;
    constexpr std::size_t most = 1'000;  // more are no bill, and each may be read from each line on
    CPieces inLines;
    std::ranges::for_each(FindLines(words),
                          [&](const CRow& line) { std::ranges::copy(line, std::back_inserter(inLines)); });
    const VObj::CArray<CRow> lines = FindLines(JoinWords(std::move(inLines)));
    const bool areDigitsKnown = AreDigitsKnown(words);
    VObj::CArray<CItemTable> tables;
    std::size_t end = 0;  // of the last table
    for (std::size_t line = 0; line < lines.size() && lines.size() < most; ++line) {
        const std::size_t first = std::max(end, line - std::min(line, mostAbove));
        const std::span above = std::span(lines).subspan(first, line - first);
        if (!above.empty() && IsOfHead(above.back(), lines[line])) {
            continue;
        }
        CItemReader reader{std::span(lines).subspan(line), areDigitsKnown};
        const std::size_t count = reader.Read();
        if (count > 0 && std::ranges::none_of(above, [&](const CRow& other) { return reader.IsRow(other); })) {
            tables.push_back(reader.Take());
            end = line + count;
            line = end - 1;
        }
    }
    return tables;
}

}  // namespace Recognition
