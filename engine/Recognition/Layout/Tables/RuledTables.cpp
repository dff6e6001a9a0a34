#include "Recognition/Layout/Tables/RuledTables.h"

#include "Recognition/Layout/Tables/TextRows.h"
#include "Recognition/Layout/Words/JoinedWords.h"

#include <algorithm>
#include <ranges>

namespace Recognition {

namespace {

/// Level lines at one height.
struct CRuleAcross {
    int32_t y = 0;
    VObj::CArray<VObj::CInterval> parts;

    /// Whether it goes from one side of a place to the other, maybe in parts, and not much further.
    bool IsAsWideAs(const VObj::CInterval& place) const {
        const int32_t width = place.end - place.begin;
        VObj::CInterval all = parts.front();
        int32_t drawn = 0;
        for (const VObj::CInterval& part : parts) {
            all = {std::min(all.begin, part.begin), std::max(all.end, part.end)};
            drawn += part.end - part.begin;
        }
        return (all.begin - place.begin) * 30 < width && (place.end - all.end) * 30 < width && drawn * 10 > width * 9 &&
               (all.end - all.begin) * 2 < width * 3;
    }
    const VObj::CInterval* FindPart(int32_t x) const {
        const auto part =
            std::ranges::find_if(parts, [=](const VObj::CInterval& each) { return each.begin < x && each.end > x; });
        return part == parts.end() ? nullptr : &*part;
    }
};
using CRulesAcross = VObj::CArray<CRuleAcross>;

/// From above to below. Double lines are one.
CRulesAcross FindRulesAcross(const CPieces& pieces) {
    constexpr int32_t closest = 8;
    CPieces lines;
    std::ranges::copy_if(pieces, std::back_inserter(lines),
                         [](const CPiece& piece) { return piece.isRule && Width(piece.rect) > Height(piece.rect); });
    const auto heightOf = [](const CPiece& line) { return MiddleOf(line.rect).y; };
    std::ranges::sort(lines, {}, heightOf);
    CRulesAcross rules;
    for (const CPiece& line : lines) {
        if (rules.empty() || heightOf(line) - rules.back().y > closest) {
            rules.push_back({heightOf(line), {}});
        }
        rules.back().parts.push_back({line.rect.left, line.rect.right});
    }
    return rules;
}

/// The words of each line in some place.
VObj::CArray<CRow> FindWordsIn(const CPieces& pieces, const VObj::CRect& place) {
    CPieces words;
    std::ranges::copy_if(pieces, std::back_inserter(words), [&](const CPiece& piece) {
        const VObj::CPoint middle = MiddleOf(piece.rect);
        return IsText(piece) && middle.x > place.left && middle.x < place.right && middle.y > place.top &&
               middle.y < place.bottom;
    });
    return FindRowsOfTexts(words);
}
VObj::CArray<CRow> FindLinesIn(const CPieces& pieces, const VObj::CRect& place) {
    VObj::CArray<CRow> lines = FindWordsIn(pieces, place);
    std::ranges::transform(lines, lines.begin(), [](const CRow& line) { return JoinWords(line); });
    return lines;
}

std::ptrdiff_t FindColumnOver(const CTableGrid& grid, int32_t x) {
    return std::ranges::upper_bound(grid.columns.begin() + 1, grid.columns.end() - 1, x) - grid.columns.begin() - 1;
}

/// How the texts of a line stand to the columns of a table. Headings, and names in its head, may go over several. A
/// cell may have a wide blank.
enum class EFit { Row, Heading, None };
EFit FindFit(const CRow& line, const CTableGrid& grid, bool isHead) {
    std::ptrdiff_t last = -1;
    int32_t cellCount = 0;
    bool isOver = false;
    for (auto text = line.begin(); text != line.end(); ++text) {
        const auto edge = static_cast<int32_t>(0.3 * text->size);
        const std::ptrdiff_t first = FindColumnOver(grid, text->rect.left + edge);
        if (first == last && RoomBetween(*(text - 1), *text) > WideBlank) {
            return EFit::None;
        }
        cellCount += first == last ? 0 : 1;
        last = FindColumnOver(grid, text->rect.right - edge);
        isOver = isOver || (first != last && (first == 0 || (!isHead && line.size() > 1)));
    }
    return isOver ? EFit::None : cellCount > 1 ? EFit::Row : EFit::Heading;
}

/// Takes in what stands beside a table and between its lines: another column, or the rest of the outer one, into which
/// most of these texts reach.
void Widen(const VObj::CArray<CRow>& lines, bool isLeft, CTableGrid& grid) {
    const int32_t edge = isLeft ? grid.columns.front() : grid.columns.back();
    int32_t end = edge;
    int32_t balance = 0;
    for (const CRow& line : lines) {
        const VObj::CRect& text = isLeft ? line.front().rect : line.back().rect;
        if (isLeft ? text.left < edge : text.right > edge) {
            end = isLeft ? std::min(end, text.left - 2) : std::max(end, text.right + 2);
            balance += (isLeft ? text.right <= edge : text.left >= edge) ? 1 : -1;
        }
    }
    if (balance > 0) {
        grid.columns.insert(isLeft ? grid.columns.begin() : grid.columns.end(), end);
    } else {
        (isLeft ? grid.columns.front() : grid.columns.back()) = end;
    }
}
void WidenTo(const VObj::CArray<CRow>& lines, CTableGrid& grid) {
    Widen(lines, true, grid);
    Widen(lines, false, grid);
}

/// What stands between lines that are as wide as a table, as long as it goes on there.
class CRuledPlace {
public:
    /// The heights of the lines, or else the table's own edges.
    VObj::CArray<int32_t> rows;
    /// How far the lines go.
    VObj::CInterval across;
    /// The table, with the columns that it has there.
    CTableGrid grid;

    CRuledPlace(const CPieces& words, const CRulesAcross& rules, const CTableGrid& table)
        : across{table.columns.front(), table.columns.back()}, grid(table), pieces(words) {
        const VObj::CInterval own = across;
        for (const CRuleAcross& rule : rules) {
            if (rule.IsAsWideAs(own)) {
                heights.push_back(rule.y);
                for (const VObj::CInterval& part : rule.parts) {
                    across = {std::min(across.begin, part.begin), std::max(across.end, part.end)};
                }
            }
        }
        WidenTo(FindWordsIn(pieces, {across.begin, grid.rows.front(), across.end, grid.rows.back()}), grid);
        const auto first = std::ranges::lower_bound(heights, (grid.rows[0] + grid.rows[1]) / 2);
        const auto end = std::ranges::lower_bound(heights, (*(grid.rows.end() - 2) + grid.rows.back()) / 2);
        rows.assign(first, end);
        AddAbove(static_cast<std::size_t>(first - heights.begin()));
        AddBelow(static_cast<std::size_t>(end - heights.begin()));
    }

private:
    const CPieces& pieces;
    VObj::CArray<int32_t> heights;

    VObj::CArray<CRow> FindLines(int32_t top, int32_t bottom) const {
        return FindLinesIn(pieces, {across.begin, top, across.end, bottom});
    }
    /// Whether nothing stands between two heights, or rows of the table with some headings.
    bool HasRows(int32_t top, int32_t bottom, bool isHead) const {
        const VObj::CRect place{across.begin, top, across.end, bottom};
        const auto isThing = [&](const CPiece& piece) {
            return !IsText(piece) && !piece.isRule && !Common(piece.rect, place).IsEmpty();
        };
        if (std::ranges::any_of(pieces, isThing)) {
            return false;
        }
        const VObj::CArray<CRow> lines = FindLinesIn(pieces, place);
        std::ptrdiff_t rowCount = 0;
        std::ptrdiff_t otherCount = 0;
        for (const CRow& line : lines) {
            const EFit fit = FindFit(line, grid, isHead);
            rowCount += fit == EFit::Row ? 1 : 0;
            otherCount += fit == EFit::None ? 1 : 0;
        }
        return lines.empty() || (rowCount > 0 && rowCount >= (isHead ? 1 : 3) * otherCount);
    }
    /// Whether the last row goes on below the others, in one of its cells.
    bool HasRestOfRow(int32_t bottom) const {
        const VObj::CArray<CRow> lines = FindLines(grid.rows.back(), bottom);
        return lines.size() == 1 && lines[0].size() == 1 &&
               lines[0][0].rect.top - grid.rows.back() < lines[0][0].size / 2 &&
               FindColumnOver(grid, lines[0][0].rect.left) == FindColumnOver(grid, lines[0][0].rect.right);
    }
    /// Whether a line is drawn below a head, and at most a heading stands between it and the table.
    bool IsBelowHead(std::size_t rule) const {
        constexpr std::size_t mostLines = 2;
        return rule > 0 && FindLines(heights[rule], grid.rows.front()).size() <= mostLines &&
               !FindLines(heights[rule - 1], heights[rule]).empty() && HasRows(heights[rule - 1], heights[rule], true);
    }
    void AddAbove(std::size_t next) {
        int32_t top = grid.rows.front();
        for (;
             next > 0 && (HasRows(heights[next - 1], top, true) || (top == grid.rows.front() && IsBelowHead(next - 1)));
             --next) {
            top = heights[next - 1];
            rows.insert(rows.begin(), top);
        }
        if (rows.empty() || rows.front() > top) {
            rows.insert(rows.begin(), top);
        }
    }
    void AddBelow(std::size_t next) {
        int32_t bottom = grid.rows.back();
        for (; next < heights.size() &&
               (HasRows(bottom, heights[next], false) || (bottom == grid.rows.back() && HasRestOfRow(heights[next])));
             ++next) {
            bottom = heights[next];
            rows.push_back(bottom);
        }
        if (rows.back() < bottom) {
            rows.push_back(bottom);
        }
    }
};

/// Moves a line between the texts of two columns to where it cuts as few others above and below them as possible.
void MoveBetweenTexts(const VObj::CArray<CRow>& rows, const VObj::CRect& known, int32_t& column) {
    VObj::CInterval room{known.left, known.right};
    VObj::CArray<VObj::CInterval> others;
    for (const CRow& texts : rows) {
        for (const auto& [left, top, right, bottom] : texts | std::views::transform(&CPiece::rect)) {
            if (!CoversMost(known, {left, top, right, bottom})) {
                if (texts.size() > 1) {
                    others.push_back({left, right});
                }
            } else if (right <= column) {
                room.begin = std::max(room.begin, right);
            } else if (left >= column) {
                room.end = std::min(room.end, left);
            }
        }
    }
    VObj::CArray<int32_t> begins;
    VObj::CArray<int32_t> ends;
    std::ranges::transform(others, std::back_inserter(begins), &VObj::CInterval::begin);
    std::ranges::transform(others, std::back_inserter(ends), &VObj::CInterval::end);
    std::ranges::sort(begins);
    std::ranges::sort(ends);
    const auto countCut = [&](int32_t x) {
        const auto begun = std::ranges::lower_bound(begins, x) - begins.begin();
        return begun - (std::ranges::upper_bound(ends, x) - ends.begin());
    };
    int32_t best = column;
    for (const VObj::CInterval& text : others) {
        for (const int32_t x : {text.begin, text.end}) {
            const auto isBetter =
                std::pair(countCut(x), std::abs(x - column)) < std::pair(countCut(best), std::abs(best - column));
            best = isBetter && x > room.begin && x < room.end ? x : best;
        }
    }
    column = best;
}

/// Divides a head where shorter lines are drawn below the names of several columns. Answers how many rows it has then.
std::size_t DivideHeadAtRules(const CPieces& pieces, const CRulesAcross& rules, CTableGrid& grid) {
    const VObj::CRect head{grid.columns.front(), grid.rows[0], grid.columns.back(), grid.rows[1]};
    CRulesAcross own;
    for (const CRuleAcross& rule : rules) {
        const int32_t top = own.empty() ? head.top : own.back().y;
        if (rule.y > head.top && rule.y < head.bottom &&
            !FindLinesIn(pieces, {head.left, top, head.right, rule.y}).empty() &&
            !FindLinesIn(pieces, {head.left, rule.y, head.right, head.bottom}).empty()) {
            own.push_back(rule);
        }
    }
    std::ranges::transform(own, std::inserter(grid.rows, grid.rows.begin() + 1), &CRuleAcross::y);
    const auto middleOf = [&](std::size_t column) { return (grid.columns[column] + grid.columns[column + 1]) / 2; };
    for (std::size_t column = 0; column + 1 < grid.columns.size(); ++column) {
        for (std::size_t top = 0, row = 0; row <= own.size(); ++row) {
            const VObj::CInterval* const below = row < own.size() ? own[row].FindPart(middleOf(column)) : nullptr;
            if (row < own.size() && below == nullptr) {
                continue;
            }
            std::size_t end = column + 1;
            while (below != nullptr && end + 1 < grid.columns.size() && middleOf(end) < below->end) {
                ++end;
            }
            VObj::CRect cell{static_cast<int32_t>(column), static_cast<int32_t>(top), static_cast<int32_t>(end),
                             static_cast<int32_t>(row) + 1};
            const auto hasSeveral = [](const CRow& line) { return line.size() > 1; };
            if (std::ranges::any_of(FindLinesIn(pieces, grid.GetPlace(cell)), hasSeveral)) {
                cell.right = cell.left + 1;
            }
            const auto isOver = [&](const VObj::CRect& span) { return !Common(span, cell).IsEmpty(); };
            if (Width(cell) * Height(cell) > 1 && std::ranges::none_of(grid.spans, isOver)) {
                grid.spans.push_back(cell);
            }
            top = row + 1;
        }
    }
    return own.size() + 1;
}

/// A word that reaches far into the next cell.
VObj::COptional<VObj::CRect> FindCutWord(const CPieces& pieces, const CTableGrid& grid) {
    const VObj::CArray<VObj::CRect> cells = grid.GetCells();
    for (const CPiece& word : pieces) {
        const auto edge = static_cast<int32_t>(word.size);
        const auto isCut = [&](const VObj::CRect& cell) {
            const VObj::CRect place = grid.GetPlace(cell);
            return CoversMost(place, word.rect) &&
                   (word.rect.left < place.left - edge || word.rect.right > place.right + edge);
        };
        if (IsText(word) && std::ranges::any_of(cells, isCut)) {
            return word.rect;
        }
    }
    return std::nullopt;
}

/// The table with all that stands between its lines, if that is more than is known of it.
VObj::COptional<CTableGrid> FillBetweenRules(const CPieces& pieces, const CRulesAcross& rules,
                                             const CTableGrid& table) {
    const CRuledPlace place(pieces, rules, table);
    CTableGrid grid{place.grid.columns, {place.rows.front()}, {}};
    grid.hasLines = false;
    const VObj::CArray<CRow> lines =
        FindWordsIn(pieces, {place.across.begin, place.rows.front(), place.across.end, place.rows.back()});
    const auto isKnown = [known = table.GetRect()](const CPiece& text) { return CoversMost(known, text.rect); };
    if (std::ranges::all_of(lines, [&](const CRow& line) { return std::ranges::all_of(line, isKnown); })) {
        return std::nullopt;
    }
    for (const int32_t row : place.rows) {
        if (!FindLinesIn(pieces, {place.across.begin, grid.rows.back(), place.across.end, row}).empty()) {
            grid.rows.push_back(row);
        }
    }
    VObj::CArray<CRow> texts;
    std::ranges::transform(lines, std::back_inserter(texts), JoinCloseWords);
    for (std::size_t column = 1; column + 1 < grid.columns.size(); ++column) {
        MoveBetweenTexts(texts, table.GetRect(), grid.columns[column]);
    }
    WidenTo(lines, grid);
    const std::size_t headCount = grid.rows.size() > 2 ? DivideHeadAtRules(pieces, rules, grid) : 0;
    DivideAsTexts(pieces, grid, headCount);
    JoinCellsOfTexts(pieces, grid);
    return grid;
}

/// The same, but it ends before words that its columns would cut, as those of addresses above it.
VObj::COptional<CTableGrid> FillWithoutCuts(const CPieces& pieces, CRulesAcross rules, const CTableGrid& table) {
    const VObj::CRect known = table.GetRect();
    while (true) {
        VObj::COptional<CTableGrid> filled = FillBetweenRules(pieces, rules, table);
        const VObj::COptional<VObj::CRect> word = filled ? FindCutWord(pieces, *filled) : std::nullopt;
        if (!word) {
            return filled;
        }
        const auto isBehind = [&, y = MiddleOf(*word).y](const CRuleAcross& rule) {
            return (y < known.top && rule.y < y) || (y > known.bottom && rule.y > y);
        };
        if (std::erase_if(rules, isBehind) == 0) {
            return std::nullopt;
        }
    }
}

/// Whether a table has most of the lines between rows that are known of a part of it. Some of these may divide cells,
/// but where the texts between lines don't tell its rows, it would be less than the part is.
bool HasRowsOf(const CTableGrid& table, const CTableGrid& part) {
    const auto isInside = [&](int32_t row) { return row > part.rows.front() && row < part.rows.back(); };
    return std::ranges::count_if(table.rows, isInside) * 3 >= (std::ssize(part.rows) - 2) * 2;
}

/// Leaves out the lines of tables above and below that are as large and have as many columns: these are no parts.
CRulesAcross FindRulesBetween(CRulesAcross rules, const VObj::CArray<CTableGrid>& tables, const CTableGrid& table) {
    const VObj::CRect place = table.GetRect();
    for (const CTableGrid& other : tables) {
        const VObj::CRect next = other.GetRect();
        if (other.columns.size() == table.columns.size() && 2 * other.rows.size() > table.rows.size() &&
            AreAboveEachOther(place, next)) {
            std::erase_if(rules, [&](const CRuleAcross& rule) {
                return (next.top >= place.bottom && rule.y > next.top) ||
                       (next.bottom <= place.top && rule.y < next.bottom);
            });
        }
    }
    return rules;
}

/// Leaves out a note right below the last line across, which seems to go on with a text of the last row.
void EndAtRule(const CPieces& pieces, const CRulesAcross& rules, CTableGrid& table) {
    const VObj::CRect row{table.columns.front(), *(table.rows.end() - 2), table.columns.back(), table.rows.back()};
    for (const CRuleAcross& rule : rules) {
        if (rule.y <= row.top || rule.y >= row.bottom || !rule.IsAsWideAs({row.left, row.right})) {
            continue;
        }
        const VObj::CArray<CRow> above = FindLinesIn(pieces, {row.left, row.top, row.right, rule.y});
        const VObj::CArray<CRow> below = FindLinesIn(pieces, {row.left, rule.y, row.right, row.bottom});
        const auto isNote = [&](const CRow& line) { return line.size() == 1 && line[0].rect.left < table.columns[1]; };
        if (!above.empty() && above.front().size() > 1 && !below.empty() && std::ranges::all_of(below, isNote)) {
            table.rows.back() = rule.y;
            return;
        }
    }
}

}  // namespace

void FillBetweenRules(const CPieces& pieces, VObj::CArray<CTableGrid>& tables) {
    constexpr std::size_t fewestColumns = 3;
    const CRulesAcross rules = FindRulesAcross(pieces);
    std::ranges::sort(tables, std::greater(), [](const CTableGrid& table) { return table.rows.size(); });
    for (std::size_t i = 0; i < tables.size(); ++i) {
        if (tables[i].columns.size() <= fewestColumns) {
            continue;
        }
        VObj::COptional<CTableGrid> filled =
            FillWithoutCuts(pieces, FindRulesBetween(rules, tables, tables[i]), tables[i]);
        if (!filled) {
            continue;
        }
        const auto next = tables.begin() + static_cast<std::ptrdiff_t>(i) + 1;
        const auto isApart = [&](const CTableGrid& other) {
            return Common(filled->GetRect(), other.GetRect()).IsEmpty();
        };
        const auto isPart = [&](const CTableGrid& other) {
            return CoversMost(filled->GetRect(), other.GetRect()) && HasRowsOf(*filled, other);
        };
        if (HasRowsOf(*filled, tables[i]) && std::all_of(tables.begin(), next - 1, isApart) &&
            std::all_of(next, tables.end(), [&](const CTableGrid& other) { return isApart(other) || isPart(other); })) {
            tables.erase(std::remove_if(next, tables.end(), isPart), tables.end());
            tables[i] = std::move(*filled);
        }
    }
}

void EndAtRules(const CPieces& pieces, VObj::CArray<CTableGrid>& tables) {
    const CRulesAcross rules = FindRulesAcross(pieces);
    std::ranges::for_each(tables, [&](CTableGrid& table) { EndAtRule(pieces, rules, table); });
}

VObj::CArray<VObj::CRect> FindPlacesBelowHeads(const CPieces& pieces) {
    constexpr std::size_t mostLines = 3;
    const CRulesAcross rules = FindRulesAcross(pieces);
    VObj::CArray<VObj::CRect> places;
    for (std::size_t i = 2; i < rules.size(); ++i) {
        const VObj::CInterval across{std::ranges::min(rules[i].parts, {}, &VObj::CInterval::begin).begin,
                                     std::ranges::max(rules[i].parts, {}, &VObj::CInterval::end).end};
        if (!rules[i - 2].IsAsWideAs(across) || !rules[i - 1].IsAsWideAs(across)) {
            continue;
        }
        const VObj::CRect place{across.begin, rules[i - 1].y, across.end, rules[i].y};
        const VObj::CArray<CRow> head = FindLinesIn(pieces, {across.begin, rules[i - 2].y, across.end, place.top});
        const VObj::CArray<CRow> rows = FindLinesIn(pieces, place);
        const auto hasSeveral = [](const CRow& line) { return line.size() > 1; };
        if (head.size() <= mostLines && std::ranges::any_of(head, hasSeveral) && !rows.empty() &&
            !AreLinesOfText(rows)) {
            places.push_back(place);
        }
    }
    return places;
}

}  // namespace Recognition
