#include "Recognition/Layout/Order/TypedTexts.h"

#include <algorithm>
#include <cmath>

namespace Recognition {

namespace {

/// Whether most letters of a page are those of a typewriter.
bool IsTyped(const CPieces& pieces) {
    int32_t typed = 0;
    int32_t all = 0;
    for (const CPiece& piece : pieces) {
        typed += piece.pitch > 0 ? piece.letterCount : 0;
        all += piece.letterCount;
    }
    return 3 * typed > 2 * all;
}

/// Whether so many letters fit between the beginnings of two words.
bool AreOnGrid(const CPiece& one, const CPiece& other) {
    constexpr double most = 0.2;
    const double places = (other.rect.left - one.rect.left) / one.pitch;
    return std::abs(one.pitch - other.pitch) < 0.05 * one.pitch && std::abs(places - std::round(places)) < most;
}

/// Whether all words of a line, and nothing else, were typed. Other fonts may have their words a little higher or
/// lower, so that these seem to stand in a line of their own.
bool IsTypedLine(const CRow& line, const CPieces& pieces) {
    const VObj::CRect place = GetFrame(line);
    return std::ranges::all_of(line,
                               [&](const CPiece& word) { return word.pitch > 0 && AreOnGrid(line.front(), word); }) &&
           std::ranges::none_of(pieces, [&](const CPiece& piece) {
               return IsText(piece) && piece.pitch == 0 && CoversMost(place, piece.rect);
           });
}

/// Whether there are several blanks between its words.
bool HasColumns(const CRow& line) {
    constexpr double fewest = 2.5;
    return std::ranges::adjacent_find(line, [](const CPiece& word, const CPiece& next) {
               return next.rect.left - word.rect.right > fewest * word.pitch;
           }) != line.end();
}

}  // namespace

VObj::CArray<VObj::CRect> TakeTypedTexts(CPieces& pieces) {
    constexpr double mostStep = 3;  // from line to line, in letters, whose sizes some files don't tell
    VObj::CArray<VObj::CRect> texts;
    if (IsTyped(pieces)) {
        return texts;
    }
    const VObj::CArray<CRow> rows = FindRowsOfTexts(pieces);
    for (auto begin = rows.begin(); begin != rows.end();) {
        auto end = begin + 1;
        if (IsTypedLine(*begin, pieces)) {
            end = std::adjacent_find(begin, rows.end(), [&](const CRow& line, const CRow& next) {
                return !IsTypedLine(next, pieces) || !AreOnGrid(line.front(), next.front()) ||
                       GetStep(line, next) > mostStep * line.front().pitch;
            });
            end = end == rows.end() ? end : end + 1;
            if (std::any_of(begin, end, HasColumns)) {
                texts.push_back(GetFrame(std::span(begin, end)));
            }
        }
        begin = end;
    }
    std::erase_if(pieces, [&](const CPiece& piece) {  // the strokes of letters may look like lines
        return (IsText(piece) || piece.isRule) &&
               std::ranges::any_of(texts, [&](const VObj::CRect& text) { return CoversMost(text, piece.rect); });
    });
    return texts;
}

}  // namespace Recognition
