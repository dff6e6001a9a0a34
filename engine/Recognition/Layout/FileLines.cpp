#include "Recognition/Layout/FileLines.h"

#include <cmath>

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
    piece.order = std::min(piece.order, next.order);
}

namespace {

/// A frame is higher than its font's size, and the line lies a third of that below its middle.
CPiece MakePiece(const CFileItem& item) {
    constexpr double usualFrame = 1.117;
    CPiece piece;
    piece.size = item.size > 0 ? item.size : Height(item.rect) / usualFrame;
    piece.baseline = (item.rect.top + item.rect.bottom) / 2.0 + 0.35 * piece.size;
    piece.rect = {item.rect.left, static_cast<int32_t>(piece.baseline - 0.75 * piece.size), item.rect.right,
                  static_cast<int32_t>(piece.baseline + 0.25 * piece.size)};
    piece.letterCount = item.letterCount;
    piece.beginsItem = item.isMarker;
    piece.digitCount = item.digitCount;
    piece.isLabel = item.isLabel;
    piece.isLeader = item.isLeader;
    return piece;
}

/// Letters may be raised or lowered beside larger ones.
bool AreInLine(const CPiece& one, const CPiece& other, double gap) {
    const auto& [small, large] =
        std::minmax(one, other, [](const CPiece& a, const CPiece& b) { return a.size < b.size; });
    const double raised = large.baseline - small.baseline;
    return std::abs(raised) < SameLine * large.size || (large.size > 1.2 * small.size && gap < 0.4 * large.size &&
                                                        raised > -0.4 * large.size && raised < 0.65 * large.size);
}

/// Where the lines of a column begin, close behind those of another.
struct CGutter {
    int32_t x = 0;
    double top = 0;
    double bottom = 0;

    bool Divides(const CPiece& word, const CPiece& next) const {
        return next.baseline >= top && next.baseline <= bottom && word.rect.right < x - next.size / 2 &&
               next.rect.left > x - next.size / 4;
    }
};

/// Words that follow wide room, and the first ones of lines.
struct CBegin {
    const CPiece* word = nullptr;
    std::size_t wordsBefore = 0;
};

/// Adds what begins together, line below line, unless a text runs across it. What stands before must be lines, too:
/// markers, labels and times belong to what follows them.
void AddGutters(VObj::CArray<CBegin> begins, const VObj::CArray<CPieces>& lines, VObj::CArray<CGutter>& gutters) {
    constexpr std::ptrdiff_t fewest = 3;
    constexpr std::size_t line = 3;
    std::ranges::sort(begins, {}, [](const CBegin& begin) { return begin.word->baseline; });
    const auto isCut = [&](const CBegin& above, const CBegin& below) {
        const int32_t x = below.word->rect.left;
        const auto runsAcross = [&](const CPiece& word) {
            return word.baseline > above.word->baseline && word.baseline < below.word->baseline &&
                   word.rect.left < x - word.size / 4 && word.rect.right > x - word.size / 2;
        };
        return below.word->baseline - above.word->baseline > 4 * below.word->size ||
               std::ranges::any_of(lines, [&](const CPieces& each) { return std::ranges::any_of(each, runsAcross); });
    };
    for (auto first = begins.begin(); first != begins.end();) {
        const auto last = std::adjacent_find(first, begins.end(), isCut);
        const auto end = last == begins.end() ? last : last + 1;
        const auto inLines = std::count_if(first, end, [](const CBegin& begin) { return begin.wordsBefore > 0; });
        const auto behindLines = std::count_if(first, end, [](const CBegin& each) { return each.wordsBefore >= line; });
        if (end - first >= fewest && behindLines * 2 > inLines) {
            gutters.push_back({first->word->rect.left, first->word->baseline, (end - 1)->word->baseline});
        }
        first = end;
    }
}

VObj::CArray<CGutter> FindGutters(const VObj::CArray<CPieces>& lines) {
    VObj::CArray<CBegin> begins;
    for (const CPieces& line : lines) {
        for (std::size_t i = 0, before = 0; i < line.size(); ++i, ++before) {
            if (i == 0 || RoomBetween(line[i - 1], line[i]) >= WideRoom) {
                begins.push_back({&line[i], before});
                before = 0;
            }
        }
    }
    const auto leftOf = [](const CBegin& begin) { return begin.word->rect.left; };
    std::ranges::sort(begins, {}, leftOf);
    VObj::CArray<CGutter> gutters;
    for (auto first = begins.begin(); first != begins.end();) {
        const double most = leftOf(*first) + first->word->size / 4;
        const auto end = std::find_if(first, begins.end(), [&](const CBegin& each) { return leftOf(each) > most; });
        AddGutters({first, end}, lines, gutters);
        first = end;
    }
    return gutters;
}

/// The words of a line that stand close together. In the head of a table there may be hardly more room between the
/// cells than between words, but still much more of it.
void AddPieces(const CPieces& words, const VObj::CArray<CGutter>& gutters, CPieces& pieces) {
    constexpr double wide = 0.9;
    int32_t wideCount = 0;
    double widest = 0;
    double narrowest = 100;
    for (std::size_t i = 1; i < words.size(); ++i) {
        const double gap = RoomBetween(words[i - 1], words[i]);
        if (gap < wide) {
            widest = std::max(widest, gap);
        } else {
            ++wideCount;
            narrowest = std::min(narrowest, gap);
        }
    }
    const bool isHead = wideCount > 1 && narrowest > (widest > 0 ? 2.2 * widest : 1.2);
    pieces.push_back(words.front());
    for (std::size_t i = 1; i < words.size(); ++i) {
        const auto divides = [&](const CGutter& gutter) { return gutter.Divides(words[i - 1], words[i]); };
        if ((isHead && RoomBetween(words[i - 1], words[i]) >= wide) || std::ranges::any_of(gutters, divides)) {
            pieces.push_back(words[i]);
        } else {
            Join(pieces.back(), words[i]);
        }
    }
}

}  // namespace

CPieces MakePieces(const VObj::CArray<CFileItem>& items) {
    CPieces pieces;
    for (std::size_t i = 0; i < items.size(); ++i) {
        if (items[i].kind == CFileItem::EKind::Word) {
            pieces.push_back(MakePiece(items[i]));
            pieces.back().order = i;
        } else {
            CPiece& thing = pieces.emplace_back();
            thing.rect = items[i].rect;
            thing.thing = i;
            thing.isRule = items[i].kind == CFileItem::EKind::Rule;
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
            const CPiece& last = line.back();
            const double gap = word.rect.left - last.rect.right;
            const double size = std::max(last.size, word.size);
            const double most = line.size() == 1 && last.beginsItem ? 3 : 1.5;
            if (gap > -0.5 * size && gap < most * size && AreInLine(last, word, gap) &&
                (best == nullptr || last.rect.right > best->back().rect.right)) {
                best = &line;
            }
        }
        if (best != nullptr) {
            best->push_back(word);
        } else {
            lines.push_back({word});
        }
    }
    const VObj::CArray<CGutter> gutters = FindGutters(lines);
    std::ranges::for_each(lines, [&](const CPieces& line) { AddPieces(line, gutters, joined); });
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

VObj::CRect GetFrame(std::span<const CRow> rows) {
    VObj::CRect frame = rows.front().front().rect;
    for (const CRow& row : rows) {
        for (const CPiece& piece : row) {
            frame = Joined(frame, piece.rect);
        }
    }
    return frame;
}

}  // namespace Recognition
