#pragma once

#include "Recognition/Texts/PageItem.h"

#include <algorithm>
#include <cstdlib>
#include <span>

/// The words of a page, put together into lines. A file tells them, or one sees them on a scan.
namespace Recognition {

/// A part of a line whose words stand close together, or a thing.
struct CPiece {
    /// From the tops of capitals to below the line.
    VObj::CRect rect;
    /// Its words, from left to right.
    VObj::CArray<CPiece> words = {};
    /// How far a label reaches to the left of it, which stands in the free room before its column.
    int32_t labelWidth = 0;
    double size = 0;
    double baseline = 0;
    /// How much room each letter takes if all take the same, as those of a typewriter do; 0 if not.
    double pitch = 0;
    int32_t letterCount = 0;
    bool beginsItem = false;
    int32_t digitCount = 0;
    bool isLabel = false;
    bool isLeader = false;
    bool endsInDots = false;
    bool goesOn = false;
    bool endsSentence = false;
    /// Whether a line to write on stands behind it, and it reaches to the end of that; or whether it is such a line.
    bool isToFillIn = false;
    /// Where its first word stands among all, in the order in which they are written.
    std::size_t order = 0;
    /// Whether a text begins with it that stands beyond the column of the words before it in its line.
    bool isBeyondColumn = false;
    /// None for a text.
    VObj::COptional<std::size_t> thing;
    bool isRule = false;
};
inline bool IsText(const CPiece& piece) {
    return !piece.thing;
}
/// Most of its letters are digits.
inline bool IsNumber(const CPiece& piece) {
    return piece.digitCount * 2 >= piece.letterCount;
}
/// How many digits the number of an item has at most.
constexpr int32_t LongestItemNumber = 3;
/// Whether an item of a list may begin with it.
inline bool IsItemMark(const CPiece& word) {
    return word.beginsItem || (word.digitCount == word.letterCount && word.letterCount <= LongestItemNumber);
}
using CPieces = VObj::CArray<CPiece>;
/// Whether words that are only seen may begin with the number or the mark of an item, which stands apart.
bool BeginWithMark(const CPieces& words);

/// Whether a file tells which letters are digits. On a scan only the numbers of items are taken for some.
bool AreDigitsKnown(const CPieces& words);

void Join(CPiece& piece, const CPiece& next);

/// What is written of some texts.
struct CWrittenPart {
    std::size_t first = SIZE_MAX;
    std::size_t last = 0;

    void Add(const CPiece& piece) {
        if (IsText(piece)) {
            first = std::min(first, piece.order);
            last = std::max(last, piece.order);
        }
    }
};
/// Whether one is written after the other, and not a little of each by turns.
inline bool AreWrittenApart(const CWrittenPart& one, const CWrittenPart& other) {
    return one.last < other.first || other.last < one.first || one.first == SIZE_MAX || other.first == SIZE_MAX;
}

template <class Range>
CWrittenPart GetWrittenPart(const Range& pieces) {
    CWrittenPart part;
    std::ranges::for_each(pieces, [&](const CPiece& piece) { part.Add(piece); });
    return part;
}

/// In parts of the size of their letters.
inline double RoomBetween(const CPiece& word, const CPiece& next) {
    return (next.rect.left - word.rect.right) / std::max(word.size, next.size);
}
/// Whether a word stands behind the bullet of its item.
inline bool IsBehindBullet(const CPiece& bullet, const CPiece& word) {
    constexpr double most = 3;
    return bullet.beginsItem && bullet.letterCount == 1 && RoomBetween(bullet, word) < most;
}
/// Columns of a page may stand as close as this, which is also the room between some words.
constexpr double WideRoom = 0.7;
/// Where more room than this lies between many words of a line, it holds cells.
constexpr double WideBlank = 1;
/// How far apart the baselines of one line lie at most, in parts of the letters' size.
constexpr double SameLine = 0.12;
/// How far apart the baselines of a text's lines lie at most, in the same parts.
constexpr double MostStep = 1.7;
/// How many letters a line of running text has at least. Cells are mostly shorter.
constexpr int32_t LongLine = 20;
/// Whether texts that begin or end there do so together.
inline bool AreFlush(int32_t edge, int32_t other, double size) {
    return std::abs(edge - other) < 0.3 * size;
}

/// Whether two texts below each other begin, end or have their middles together.
inline bool AreAligned(const VObj::CRect& rect, const VObj::CRect& other, double size) {
    return AreFlush(rect.left, other.left, size) || AreFlush(rect.right, other.right, size) ||
           AreFlush(MiddleOf(rect).x, MiddleOf(other).x, size);
}
/// Whether most texts of a column do so.
bool AreAligned(const VObj::CArray<VObj::CInterval>& texts, double size);

/// Whether one of two places stands above the other, if only in part.
inline bool AreAboveEachOther(const VObj::CRect& one, const VObj::CRect& other) {
    return one.left < other.right && other.left < one.right;
}

/// One for each item.
CPieces MakePieces(const VObj::CArray<CPageItem>& items);
/// Puts words together. Lines are divided where columns of a page stand side by side, and where there is much room.
CPieces JoinLines(const CPieces& words);

/// Pieces on one line, from left to right.
using CRow = VObj::CArray<CPiece>;

VObj::CArray<CRow> FindRowsOfTexts(const CPieces& pieces);

/// Whether most of some rows are lines of a text, which fill their place but for blanks. Cells leave more of it free.
bool AreLinesOfText(std::span<const CRow> rows);

inline double GetStep(const CRow& above, const CRow& row) {
    return row.front().baseline - above.front().baseline;
}
/// What some pieces take, or some rows; there must be one.
VObj::CRect GetFrame(const CPieces& pieces);
VObj::CRect GetFrame(std::span<const CRow> rows);

}  // namespace Recognition
