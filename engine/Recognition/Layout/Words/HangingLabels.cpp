#include "Recognition/Layout/Words/HangingLabels.h"

#include <algorithm>
#include <span>

namespace Recognition {

namespace {

/// Where the text beside a word's column ends in the next line below it, if free room lies between them.
VObj::COptional<int32_t> FindEndBeside(const CRow& row, const CPiece& first) {
    const auto begin = std::ranges::find_if(
        row, [&](const CPiece& word) { return AreFlush(word.rect.left, first.rect.left, first.size); });
    if (begin == row.begin() || begin == row.end() || RoomBetween(*(begin - 1), *begin) < WideRoom) {
        return std::nullopt;
    }
    return (begin - 1)->rect.right;
}

/// Where the free room begins that the lines right below a word have before its column. The text beside it is
/// stretched: else one can't tell where it ends in the line with the label.
VObj::COptional<int32_t> FindFreeRoom(std::span<const CRow> below, const CPiece& first) {
    constexpr std::size_t fewest = 2;
    VObj::CArray<int32_t> ends;
    double baseline = first.baseline;
    for (const CRow& row : below) {
        const double step = (row.front().baseline - baseline) / first.size;
        if (step > MostStep || ends.size() == fewest) {
            break;
        }
        if (const VObj::COptional<int32_t> end = FindEndBeside(row, first); end && step > 0.5) {
            ends.push_back(*end);
            baseline = row.front().baseline;
        }
    }
    return ends.size() == fewest && AreFlush(ends[0], ends[1], first.size)
               ? VObj::COptional<int32_t>(std::max(ends[0], ends[1]))
               : std::nullopt;
}

/// What stands in that room before a word, right behind the text beside it. The lines of that may end a little further
/// on than the one with the label.
CPiece FindLabel(const CPiece& first, int32_t begin, const VObj::CArray<VObj::CRect>& letters) {
    constexpr double close = 0.35;
    CPiece label;
    int32_t end = INT32_MIN / 2;
    for (const VObj::CRect& letter : letters) {
        const VObj::CPoint middle = MiddleOf(letter);
        if (middle.y <= first.rect.top || middle.y >= first.rect.bottom || middle.x >= first.rect.left) {
            continue;
        }
        if (middle.x < begin - 0.1 * first.size) {
            end = std::max(end, letter.right);
        } else {
            label.rect = label.letterCount > 0 ? Joined(label.rect, letter) : letter;
            ++label.letterCount;
        }
    }
    return label.rect.left - end < close * first.size ? label : CPiece{};
}

void HangLabel(const CPiece& label, const CPiece& first, CPieces& words) {
    const auto isCovered = [&](const CPiece& word) {
        return word.rect != first.rect && word.baseline == first.baseline && MiddleOf(word.rect).x > label.rect.left &&
               word.rect.left < first.rect.left;
    };
    std::erase_if(words, isCovered);
    for (CPiece& word : words) {
        if (word.rect == first.rect) {
            word.labelWidth = first.rect.left - label.rect.left;
        } else if (word.baseline == first.baseline && word.rect.left < label.rect.left &&
                   word.rect.right > label.rect.left) {
            word.rect.right = label.rect.left;
            word.letterCount = std::max(word.letterCount - label.letterCount, 1);
        }
    }
}

}  // namespace

void HangLabels(CPieces& words, const VObj::CArray<VObj::CRect>& letters) {
    const VObj::CArray<CRow> rows = FindRowsOfTexts(words);
    for (std::size_t i = 0; i < rows.size(); ++i) {
        for (std::size_t next = 1; next < rows[i].size(); ++next) {
            const CPiece& first = rows[i][next];
            if (RoomBetween(rows[i][next - 1], first) >= WideRoom) {
                continue;
            }
            const VObj::COptional<int32_t> begin = FindFreeRoom(std::span(rows).subspan(i + 1), first);
            if (const CPiece label = begin ? FindLabel(first, *begin, letters) : CPiece{}; label.letterCount > 0) {
                HangLabel(label, first, words);
            }
        }
    }
}

}  // namespace Recognition
