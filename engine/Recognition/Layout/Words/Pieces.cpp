#include "Recognition/Layout/Words/Pieces.h"

#include <cmath>
#include <numeric>

namespace Recognition {

void Join(CPiece& piece, const CPiece& next) {
    const auto wordsOf = [](const CPiece& own) { return own.words.empty() ? CPieces{own} : own.words; };
    CPieces words = wordsOf(piece);
    std::ranges::copy(wordsOf(next), std::back_inserter(words));
    if (next.size * Width(next.rect) > piece.size * Width(piece.rect)) {
        piece.size = next.size;
        piece.baseline = next.baseline;
    }
    piece.words = std::move(words);
    piece.rect = Joined(piece.rect, next.rect);
    piece.letterCount += next.letterCount;
    piece.digitCount += next.digitCount;
    piece.isLabel = piece.isLabel || next.isLabel;
    piece.isLeader = piece.isLeader || next.isLeader;
    piece.endsInDots = next.endsInDots;
    piece.isToFillIn = piece.isToFillIn || next.isToFillIn;
    piece.order = std::min(piece.order, next.order);
}

bool BeginWithMark(const CPieces& words) {
    constexpr double markRoom = 0.4;
    return words.size() > 1 && words.front().letterCount <= LongestItemNumber &&
           RoomBetween(words[0], words[1]) > markRoom;
}

bool AreDigitsKnown(const CPieces& words) {
    return std::ranges::any_of(
        words, [](const CPiece& word) { return word.digitCount > 0 && word.letterCount > LongestItemNumber; });
}

/// Whether texts begin at a few places, as names below headings do.
static bool AreIndented(const VObj::CArray<VObj::CInterval>& texts, double size) {
    constexpr int32_t mostLevels = 3;
    constexpr std::ptrdiff_t fewest = 3;  // at each
    VObj::CArray<int32_t> edges;
    std::ranges::transform(texts, std::back_inserter(edges), &VObj::CInterval::begin);
    std::ranges::sort(edges);
    int32_t levels = 0;
    for (auto edge = edges.begin(); edge != edges.end();) {
        const auto next = std::upper_bound(edge, edges.end(), *edge + 0.4 * size);
        if (next - edge < fewest) {
            return false;
        }
        edge = next;
        ++levels;
    }
    return levels <= mostLevels;
}

bool AreAligned(const VObj::CArray<VObj::CInterval>& texts, double size) {
    const auto areTogether = [&](auto edgeOf) {
        VObj::CArray<int32_t> edges;
        std::ranges::transform(texts, std::back_inserter(edges), edgeOf);
        std::ranges::sort(edges);
        std::ptrdiff_t most = 0;
        for (auto edge = edges.begin(); edge != edges.end(); ++edge) {
            most = std::max(most, std::upper_bound(edge, edges.end(), *edge + 0.4 * size) - edge);
        }
        return most > 1 && most * 2 >= std::ssize(edges);
    };
    return areTogether(&VObj::CInterval::begin) || areTogether(&VObj::CInterval::end) ||
           areTogether([](const VObj::CInterval& text) { return (text.begin + text.end) / 2; }) ||
           AreIndented(texts, size);
}

namespace {

/// A frame is higher than its font's size, and the line lies a third of that below its middle.
CPiece MakePiece(const CPageItem& item) {
    constexpr double usualFrame = 1.117;
    CPiece piece;
    piece.size = item.size > 0 ? item.size : Height(item.rect) / usualFrame;
    piece.baseline = (item.rect.top + item.rect.bottom) / 2.0 + 0.35 * piece.size;
    piece.rect = {item.rect.left, static_cast<int32_t>(piece.baseline - 0.75 * piece.size), item.rect.right,
                  static_cast<int32_t>(piece.baseline + 0.25 * piece.size)};
    piece.pitch = item.pitch;
    piece.letterCount = item.letterCount;
    piece.beginsItem = item.beginsItem;
    piece.digitCount = item.digitCount;
    piece.isLabel = item.isLabel;
    piece.isLeader = item.isLeader;
    piece.endsInDots = item.endsInDots;
    piece.goesOn = item.goesOn;
    piece.endsSentence = item.endsSentence;
    return piece;
}

/// Letters may be raised or lowered beside larger ones.
bool AreOnOneHeight(const CPiece& one, const CPiece& other, double gap) {
    const auto& [small, large] =
        std::minmax(one, other, [](const CPiece& a, const CPiece& b) { return a.size < b.size; });
    const double raised = large.baseline - small.baseline;
    return std::abs(raised) < SameLine * large.size || (large.size > 1.15 * small.size && gap < 0.4 * large.size &&
                                                        raised > -0.4 * large.size && raised < 0.65 * large.size);
}

/// How far from a line's words the next one is written. The mark of an item that runs to the left stands behind
/// its last word, but is written before the first.
std::size_t GetDistance(const CPiece& first, const CPiece& last, const CPiece& next) {
    const auto distanceTo = [&](const CPiece& word) {
        return std::max(word.order, next.order) - std::min(word.order, next.order);
    };
    return std::min(distanceTo(first), distanceTo(last));
}

/// Whether two words of a line stand in columns beside each other: others were written between them. Where
/// these are few, it may only be a formula. Some programs write all bullets of a list before its texts.
bool AreInColumns(const CPiece& first, const CPiece& word, const CPiece& next) {
    constexpr std::size_t few = 8;
    if (first.order == word.order && IsBehindBullet(word, next)) {
        return false;
    }
    const std::size_t distance = GetDistance(first, word, next);
    return next.isBeyondColumn || (distance > 1 && RoomBetween(word, next) > (distance > few ? 0.5 : 0.9));
}

/// Whether a word goes on with a line. What is written next may stand a little higher or lower, and what follows that
/// is on the line again.
bool IsOnLine(const CPieces& line, const CPiece& word) {
    constexpr std::ptrdiff_t mostRaised = 3;
    constexpr double furthest = 0.4;
    const CPiece& last = line.back();
    const double gap = word.rect.left - last.rect.right;
    const double size = std::max(last.size, word.size);
    // It may also stand further off, as behind a mark or where a line was stretched.
    const bool isNext = GetDistance(line.front(), last, word) == 1;
    if (gap <= -0.5 * size || gap >= (isNext ? 4 : 1.5) * size) {
        return false;
    }
    const double furthestOff = gap < 0.05 * size ? 0.5 : furthest;  // within a word
    const bool isClose =
        isNext && gap < furthest * size && std::abs(last.baseline - word.baseline) < furthestOff * size;
    const auto isLevel = [&](const CPiece& each) {  // but for an initial, which stands beside several lines
        return std::abs(each.baseline - word.baseline) < SameLine * word.size && each.size < 2 * word.size;
    };
    // A small mark is written before its text. Small texts beside a title are lines of their own.
    const auto& [small, large] =
        std::minmax(last, word, [](const CPiece& a, const CPiece& b) { return a.size < b.size; });
    const bool isMark = isNext && small.order < large.order && small.letterCount <= LongestItemNumber;
    return isClose || AreOnOneHeight(last, word, isMark ? 0 : gap) ||
           std::any_of(line.end() - std::min(std::ssize(line), mostRaised), line.end(), isLevel);
}

/// The words of a line that stand close together.
void AddPieces(const CPieces& words, CPieces& pieces) {
    pieces.push_back(words.front());
    for (std::size_t i = 1, first = 0; i < words.size(); ++i) {
        if (AreInColumns(words[first], words[i - 1], words[i])) {
            pieces.push_back(words[i]);
            first = i;
        } else {
            Join(pieces.back(), words[i]);
        }
    }
}

}  // namespace

CPieces MakePieces(const VObj::CArray<CPageItem>& items) {
    CPieces pieces;
    for (std::size_t i = 0; i < items.size(); ++i) {
        if (items[i].kind == CPageItem::EKind::Word) {
            pieces.push_back(MakePiece(items[i]));
            pieces.back().order = i;
        } else {
            CPiece& thing = pieces.emplace_back();
            thing.rect = items[i].rect;
            thing.thing = i;
            thing.isRule = items[i].kind == CPageItem::EKind::Rule;
        }
    }
    return pieces;
}

CPieces JoinLines(const CPieces& pieces) {
    CPieces words = pieces;
    const auto things = std::ranges::stable_partition(words, IsText);
    CPieces joined(things.begin(), things.end());
    words.erase(things.begin(), things.end());
    std::ranges::stable_sort(words, {}, [](const CPiece& word) { return word.rect.left; });
    VObj::CArray<CPieces> lines;
    for (const CPiece& word : words) {
        CPieces* best = nullptr;
        for (CPieces& line : lines) {
            if (IsOnLine(line, word) && (best == nullptr || line.back().rect.right > best->back().rect.right)) {
                best = &line;
            }
        }
        if (best != nullptr) {
            best->push_back(word);
        } else {
            lines.push_back({word});
        }
    }
    std::ranges::for_each(lines, [&](const CPieces& line) { AddPieces(line, joined); });
    return joined;
}

VObj::CArray<CRow> FindRowsOfTexts(const CPieces& pieces) {
    CPieces texts;
    std::ranges::copy_if(pieces, std::back_inserter(texts), IsText);
    std::ranges::stable_sort(texts, {}, &CPiece::baseline);
    VObj::CArray<CRow> rows;
    for (const CPiece& piece : texts) {
        if (rows.empty() ||
            piece.baseline - rows.back().front().baseline > SameLine * std::max(piece.size, rows.back().front().size)) {
            rows.emplace_back();
        }
        rows.back().push_back(piece);
    }
    for (CRow& row : rows) {
        std::ranges::stable_sort(row, {}, [](const CPiece& piece) { return piece.rect.left; });
    }
    return rows;
}

/// Whether all parts of all rows stand apart and begin where those above them do, which blanks in a text never bring
/// about.
static bool AreColumns(std::span<const CRow> rows) {
    constexpr std::size_t fewest = 3;
    constexpr double apart = 1.5;
    const CRow& first = rows.front();
    return rows.size() >= fewest && first.size() > 1 && std::ranges::all_of(rows, [&](const CRow& row) {
               const auto areClose = [](const CPiece& part, const CPiece& next) {
                   return RoomBetween(part, next) < apart;
               };
               return std::ranges::adjacent_find(row, areClose) == row.end() &&
                      std::ranges::equal(row, first, [](const CPiece& part, const CPiece& other) {
                          return AreFlush(part.rect.left, other.rect.left, other.size);
                      });
           });
}

bool AreLinesOfText(std::span<const CRow> rows) {
    constexpr double least = 0.75;
    constexpr double widest = 2.5;  // where a few letters are faded
    const double most = Width(GetFrame(rows));
    const auto isApart = [](const CPiece& text, const CPiece& next) { return RoomBetween(text, next) > widest; };
    const auto isLine = [&](const CRow& row) {
        const int32_t filled = std::accumulate(row.begin(), row.end(), 0,
                                               [](int32_t sum, const CPiece& text) { return sum + Width(text.rect); });
        return filled > least * most && std::ranges::adjacent_find(row, isApart) == row.end();
    };
    return std::ranges::count_if(rows, isLine) * 2 > std::ssize(rows) && !AreColumns(rows);
}

VObj::CRect GetFrame(const CPieces& pieces) {
    return std::accumulate(pieces.begin(), pieces.end(), pieces.front().rect,
                           [](const VObj::CRect& frame, const CPiece& piece) { return Joined(frame, piece.rect); });
}

VObj::CRect GetFrame(std::span<const CRow> rows) {
    return std::accumulate(rows.begin(), rows.end(), GetFrame(rows.front()),
                           [](const VObj::CRect& frame, const CRow& row) { return Joined(frame, GetFrame(row)); });
}

}  // namespace Recognition
