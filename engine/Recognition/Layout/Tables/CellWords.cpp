#include "Recognition/Layout/Tables/CellWords.h"

#include <algorithm>
#include <span>

namespace Recognition {

namespace {

/// How many rows above and below tell of a row.
constexpr std::size_t NearRows = 12;

/// Whether a row has two cells where a text could be divided before one of its words. Names with a colon end anywhere.
bool HasTwoCells(const CWrittenRow& row, const CPieces& words, std::size_t index) {
    const CPiece& last = words[index - 1];
    const CPiece& next = words[index];
    const auto areInMiddle = [](const VObj::CRect& cell, const CPiece& word) {
        return AreFlush(MiddleOf(cell).x, MiddleOf(word.rect).x, word.size);
    };
    const auto endsThere = [&](const CWrittenCell& cell) {
        const bool isName = last.isLabel && AreFlush(cell.rect.left, words.front().rect.left, last.size);
        return (isName || AreFlush(cell.rect.right, last.rect.right, last.size) || areInMiddle(cell.rect, last)) &&
               cell.rect.right <= next.rect.left;
    };
    const auto cell = std::ranges::find_if(row.cells, endsThere);
    if (cell == row.cells.end() || cell + 1 == row.cells.end()) {
        return false;
    }
    const VObj::CRect& other = (cell + 1)->rect;
    return other.left >= last.rect.right &&
           (AreFlush(other.left, next.rect.left, next.size) || areInMiddle(other, next) ||
            std::any_of(words.begin() + static_cast<std::ptrdiff_t>(index), words.end(),
                        [&](const CPiece& word) { return AreFlush(other.right, word.rect.right, word.size); }));
}

/// Whether a row has a text that goes on over the room between two words.
bool GoesOver(const CWrittenRow& row, const CPiece& word, const CPiece& next) {
    return std::ranges::any_of(row.cells, [&](const CWrittenCell& cell) {
        return cell.rect.left < word.rect.right && cell.rect.right > next.rect.left;
    });
}

/// The parts of a text that are cells in most of the near rows.
CPieces FindParts(const CPiece& text, std::span<const CWrittenRow> near, bool areDigitsKnown) {
    constexpr std::ptrdiff_t fewest = 3;
    CPieces parts = {text.words.front()};
    for (std::size_t i = 1; i < text.words.size(); ++i) {
        const CPiece& last = text.words[i - 1];
        const CPiece& next = text.words[i];
        const auto hasTwo = [&](const CWrittenRow& row) { return HasTwoCells(row, text.words, i); };
        const auto goesOver = [&](const CWrittenRow& row) { return GoesOver(row, last, next); };
        const auto count = std::ranges::count_if(near, hasTwo);
        if ((!areDigitsKnown || last.isLabel || IsNumber(last) || IsNumber(next)) && count >= fewest &&
            count > std::ranges::count_if(near, goesOver)) {
            parts.push_back(next);
        } else {
            Join(parts.back(), next);
        }
    }
    return parts;
}

/// The words of small letters may stand as far from each other as cells do. Where one cell of a row beside theirs goes
/// over them, and no cell of others stands where the second one does, they are one, too.
void JoinWordsOf(CWrittenRows& rows, std::size_t index) {
    CWrittenRow& row = rows[index];
    const CWrittenRow& other = rows[index - 1];
    for (std::size_t i = 1; i < row.cells.size();) {
        const CWrittenCell& next = row.cells[i];
        CWrittenCell& cell = row.cells[i - 1];
        const auto isOverBoth = [&](const CWrittenCell& each) {
            return each.rect.left <= cell.rect.left + cell.lines.front().size && each.rect.right > next.rect.left;
        };
        const bool haveNumber = IsNumber(cell.lines.back()) || IsNumber(next.lines.front());
        const auto hasCellThere = [&](const CWrittenRow& each) {
            return &each != &row && std::ranges::any_of(each.cells, [&](const CWrittenCell& own) {
                return AreFlush(own.rect.left, next.rect.left, next.lines.front().size) ||
                       (haveNumber && own.rect.left > cell.rect.right &&
                        AreFlush(own.rect.right, next.rect.right, next.lines.front().size));
            });
        };
        if (cell.lines.size() == 1 && RoomBetween(cell.lines.front(), next.lines.front()) < WideRoom &&
            std::ranges::any_of(other.cells, isOverBoth) && std::ranges::none_of(rows, hasCellThere)) {
            Join(cell.lines.front(), next.lines.front());
            cell.lines.insert(cell.lines.end(), next.lines.begin() + 1, next.lines.end());
            cell.rect = Joined(cell.rect, next.rect);
            row.cells.erase(row.cells.begin() + static_cast<std::ptrdiff_t>(i));
        } else {
            ++i;
        }
    }
}

}  // namespace

void DivideWords(CWrittenRows& rows, bool areDigitsKnown) {
    for (std::size_t index = 0; index < rows.size(); ++index) {
        const std::size_t first = index - std::min(index, NearRows);
        const std::span near = std::span(rows).subspan(first, std::min(index + NearRows + 1, rows.size()) - first);
        VObj::CArray<CWrittenCell> cells;
        for (const CWrittenCell& cell : rows[index].cells) {
            if (cell.lines.size() > 1 || cell.lines.front().words.empty()) {
                cells.push_back(cell);
                continue;
            }
            for (const CPiece& part : FindParts(cell.lines.front(), near, areDigitsKnown)) {
                cells.emplace_back().Add(part);
            }
        }
        rows[index].cells = std::move(cells);
    }
}

void JoinWords(CWrittenRows& rows) {
    for (std::size_t i = 1; i < rows.size(); ++i) {
        JoinWordsOf(rows, i);
    }
}

}  // namespace Recognition
