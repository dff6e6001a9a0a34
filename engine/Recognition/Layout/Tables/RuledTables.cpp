#include "Recognition/Layout/Tables/RuledTables.h"

#include "Recognition/Layout/Tables/TablesInRows.h"
#include "Recognition/Layout/Tables/WrittenTables.h"

#include <algorithm>
#include <span>

namespace Recognition {

namespace {

/// Each is a row of one piece with all words of the line.
using CTextLines = VObj::CArray<CRow>;
using CStrips = VObj::CArray<VObj::CInterval>;

/// How many texts of a line stand far apart.
std::size_t CountTexts(const CRow& line) {
    const CPieces& words = line.front().words;
    std::size_t count = 1;
    for (std::size_t i = 1; i < words.size(); ++i) {
        count += RoomBetween(words[i - 1], words[i]) > WideBlank ? 1 : 0;
    }
    return count;
}

/// The strips between the columns, as the fullest lines tell them: the names of sums may lie across some.
CStrips FindStripsOfFull(const CTextLines& texts) {
    std::size_t most = 0;
    for (const CRow& line : texts) {
        most = std::max(most, CountTexts(line));
    }
    CTextLines full;
    std::ranges::copy_if(texts, std::back_inserter(full),
                         [=](const CRow& line) { return CountTexts(line) * 2 > most; });
    return FindStrips(full);
}

/// Whether one of several texts between two lines is a heading, or running text. Cells are in no larger letters than
/// those beside them, and shorter.
bool HoldOtherTexts(const CTextLines& texts, const VObj::CRect& line) {
    const auto isOther = [&](const CRow& text) {
        const CRow& next = &text == &texts.back() ? texts[texts.size() - 2] : *(&text + 1);
        return CountTexts(text) == 1 &&
               (text.front().size > 1.15 * next.front().size || Width(text.front().rect) * 4 > Width(line) * 3);
    };
    return texts.size() > 1 && std::ranges::any_of(texts, isOther);
}

bool AreClose(const CRow& line, const CRow& next) {
    const auto& [smaller, larger] = std::minmax(line.front().size, next.front().size);
    return GetStep(line, next) < MostStep * larger && larger < 1.2 * smaller;
}

/// Parts of lines that stand above each other are one cell.
CWrittenRow MakeRow(std::span<const CRow> lines, const CStrips& strips) {
    CWrittenRow row;
    for (const CRow& line : lines) {
        for (const CPiece& part : DivideAtStrips(line, strips)) {
            const auto isApart = [&](const CWrittenCell& cell) { return !AreAboveEachOther(cell.rect, part.rect); };
            const auto own = std::ranges::stable_partition(row.cells, isApart);
            CWrittenCell cell;
            for (const CWrittenCell& each : own) {
                std::ranges::for_each(each.lines, [&](const CPiece& above) { cell.Add(above); });
            }
            cell.Add(part);
            row.cells.erase(own.begin(), own.end());
            row.cells.push_back(std::move(cell));
        }
    }
    std::ranges::sort(row.cells, {}, [](const CWrittenCell& cell) { return cell.rect.left; });
    return row;
}

/// Adds what stands between two lines: a row, whose cells may have several lines of text, unless several of these have
/// a text in each column. Then each is a row, but for what goes on with a cell above it.
void AddRows(std::span<const CRow> texts, const CStrips& strips, CWrittenRows& rows) {
    const auto isFull = [&](const CRow& text) { return DivideAtStrips(text, strips).size() > strips.size(); };
    const bool areRows = strips.size() > 1 && std::ranges::count_if(texts, isFull) > 1;
    double leastStep = MostStep * texts.front().front().size;
    for (std::size_t i = 1; i < texts.size(); ++i) {
        leastStep = isFull(texts[i]) ? std::min(leastStep, GetStep(texts[i - 1], texts[i])) : leastStep;
    }
    const auto goesOn = [&](const CRow& text, const CRow& next) {
        const bool isRest = next.front().rect.left >= strips.front().begin && CountTexts(next) == 1;
        return areRows && !isRest ? GetStep(text, next) < leastStep - SameLine * next.front().size
                                  : AreClose(text, next);
    };
    for (std::size_t begin = 0, end = 0; begin < texts.size(); begin = end) {
        end = begin + 1;
        while (end < texts.size() && goesOn(texts[end - 1], texts[end])) {
            ++end;
        }
        rows.push_back(MakeRow(texts.subspan(begin, end - begin), strips));
    }
}

/// Looks for tables among lines that begin and end together.
class CRuledTableFinder {
public:
    CRuledTableFinder(const CPieces& allWords, std::span<const VObj::CRect> ownLines)
        : words(allWords), lines(ownLines) {}

    /// The table that begins with a line, if one does. The line becomes the next one to begin with.
    VObj::COptional<CTableGrid> Find(std::size_t& line) const {
        VObj::CArray<CTextLines> groups;  // what stands between two lines
        CTextLines texts;
        const std::size_t first = line;
        std::size_t last = first;
        for (; last + 1 < lines.size(); ++last) {
            const CTextLines group = FindTexts(lines[last].bottom, lines[last + 1].top);
            if (group.empty() || HoldOtherTexts(group, lines[last])) {
                break;
            }
            std::ranges::copy(group, std::back_inserter(texts));
            groups.push_back(group);
        }
        line = std::max(last, first + 1);
        if (groups.size() < 2) {
            return std::nullopt;
        }
        if (CTextLines head = FindHead(lines[first], texts); !head.empty()) {
            texts.insert(texts.begin(), head.begin(), head.end());
            groups.insert(groups.begin(), std::move(head));
        }
        return MakeGrid(groups, FindStripsOfFull(texts), first, last);
    }

private:
    const CPieces& words;
    const std::span<const VObj::CRect> lines;

    /// From one height to another. Signs that reach below their line let a word seem to stand lower.
    CTextLines FindTexts(int32_t top, int32_t bottom) const {
        CPieces own;
        std::ranges::copy_if(words, std::back_inserter(own), [&](const CPiece& word) {
            const int32_t middle = MiddleOf(word.rect).x;
            return middle > lines.front().left && middle < lines.front().right && word.baseline > top &&
                   word.baseline <= bottom;
        });
        CTextLines texts;
        for (const CRow& row : FindRowsOfTexts(own)) {
            if (texts.empty() || GetStep(texts.back(), row) > 0.4 * row.front().size) {
                texts.emplace_back();
            }
            std::ranges::copy(row, std::back_inserter(texts.back()));
        }
        for (CRow& text : texts) {
            std::ranges::sort(text, {}, [](const CPiece& word) { return word.rect.left; });
            std::for_each(text.begin() + 1, text.end(), [&](const CPiece& word) { Join(text.front(), word); });
            text.resize(1);
        }
        return texts;
    }

    /// Whether a line stands in the columns of others.
    static bool StandsInColumns(const CRow& line, CTextLines others) {
        const std::size_t count = FindStripsOfFull(others).size();
        others.push_back(line);
        const CStrips strips = FindStripsOfFull(others);
        return count > 0 && strips.size() >= count &&
               (DivideAtStrips(line, strips).size() > 1 || !IsOver(line.front(), strips));
    }

    static bool IsOver(const CPiece& text, const CStrips& strips) {
        return std::ranges::any_of(strips, [&](const VObj::CInterval& strip) {
            return text.rect.left < strip.begin && text.rect.right > strip.end;
        });
    }

    /// The names of columns often stand above the first line.
    CTextLines FindHead(const VObj::CRect& line, const CTextLines& texts) const {
        constexpr double closest = 1.5;
        constexpr double highest = 8;
        const double size = texts.front().front().size;
        double mostStep = 0;
        for (std::size_t i = 1; i < texts.size(); ++i) {
            mostStep = std::max(mostStep, GetStep(texts[i - 1], texts[i]));
        }
        const CTextLines above = FindTexts(line.top - static_cast<int32_t>(highest * size), line.top);
        CTextLines head;
        for (auto text = above.rbegin(); text != above.rend(); ++text) {
            const bool isNext = head.empty() ? line.top - text->front().baseline < closest * size
                                             : GetStep(*text, head.front()) < mostStep + SameLine * size;
            if (!isNext || !StandsInColumns(*text, texts)) {
                break;
            }
            head.insert(head.begin(), *text);
        }
        const CStrips strips = FindStripsOfFull(texts);
        const auto isName = [&](const CRow& text) {  // else it is a heading
            return CountTexts(text) > 1 || text.front().rect.left >= strips.front().begin;
        };
        head.erase(head.begin(), std::ranges::find_if(head, isName));
        return head;
    }

    /// There are only several rows between two lines where a head names the columns. Otherwise the lines are those
    /// below headings.
    VObj::COptional<CTableGrid> MakeGrid(const VObj::CArray<CTextLines>& groups, const CStrips& strips,
                                         std::size_t first, std::size_t last) const {
        constexpr std::size_t fewestNames = 3;
        CWrittenRows rows;
        for (const CTextLines& group : strips.empty() ? VObj::CArray<CTextLines>() : groups) {
            AddRows(group, strips, rows);
        }
        if (rows.empty() || (rows.size() > groups.size() && rows.front().cells.size() < fewestNames)) {
            return std::nullopt;
        }
        VObj::COptional<CTableGrid> grid = MakeTable(rows);
        if (!grid) {
            return std::nullopt;
        }
        const auto baselineOf = [&](std::size_t row) { return rows[row].cells.front().lines.front().baseline; };
        for (std::size_t i = 1; i < rows.size(); ++i) {
            for (const VObj::CRect& line : lines) {
                const int32_t y = MiddleOf(line).y;
                grid->rows[i] = y > baselineOf(i - 1) && y < baselineOf(i) ? y : grid->rows[i];
            }
        }
        const VObj::CRect drawn{lines[first].left, MiddleOf(lines[first]).y, lines[last].right,
                                MiddleOf(lines[last]).y};
        const VObj::CRect texts = grid->GetRect();
        const auto room = static_cast<int32_t>(0.3 * rows.front().cells.front().lines.front().size);
        // Letters that touch the edge of a cell are misread.
        grid->columns.front() = std::min(drawn.left, texts.left - room);
        grid->columns.back() = std::max(drawn.right, texts.right + room);
        grid->rows.front() = texts.top < drawn.top ? texts.top - room : drawn.top;
        grid->rows.back() = texts.bottom > drawn.bottom ? texts.bottom + room : drawn.bottom;
        return grid;
    }
};

}  // namespace

VObj::CArray<CTableGrid> FindRuledTables(const CPieces& words, const CLinedTables& drawn, int32_t resolution) {
    const int32_t near = resolution / 15;
    VObj::CArray<VObj::CRect> lines = drawn.linesAcross;
    std::ranges::sort(lines, {}, &VObj::CRect::top);
    VObj::CArray<VObj::CArray<VObj::CRect>> stacks;
    for (const VObj::CRect& line : lines) {
        const auto own = std::ranges::find_if(stacks, [&](const VObj::CArray<VObj::CRect>& stack) {
            return std::abs(stack.back().left - line.left) < near && std::abs(stack.back().right - line.right) < near;
        });
        if (own == stacks.end()) {
            stacks.push_back({line});
        } else if (line.top - own->back().bottom > near) {  // else both are one
            own->push_back(line);
        }
    }
    VObj::CArray<CTableGrid> tables;
    for (const VObj::CArray<VObj::CRect>& stack : stacks) {
        const CRuledTableFinder finder(words, stack);
        for (std::size_t line = 0; line + 2 < stack.size();) {
            if (VObj::COptional<CTableGrid> table = finder.Find(line)) {
                tables.push_back(std::move(*table));
            }
        }
    }
    std::erase_if(tables, [&](const CTableGrid& table) {  // lines tell such columns better
        return std::ranges::any_of(drawn.linesDown, [&](const VObj::CRect& line) {
            const VObj::CRect common = Common(table.GetRect(), line);
            return Width(common) > 0 && Height(common) > near;
        });
    });
    return tables;
}

}  // namespace Recognition
