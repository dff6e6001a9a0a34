#pragma once

#include "Recognition/Layout/Words/Pieces.h"

#include <span>

namespace Recognition {

/// Whether two words or lines that follow each other stand on one line.
bool AreOnOneLine(const CPiece& word, const CPiece& next);

/// Whether several words of a line all stand equally far from each other.
bool AreEvenlyApart(std::span<const CPiece> words);

/// Puts words together that follow each other on a line, but for those that have much room between them.
CPieces JoinWords(CPieces words);

/// What stands side by side, from left to right. Old figures reach below their line on a scan, and signs above, so that
/// one of several texts may seem to stand a little lower or higher than the others.
VObj::CArray<CRow> FindLines(const CPieces& pieces);

/// Makes one line of all words that stand side by side.
CPieces JoinRows(const CPieces& words);

/// Whether there is no room for two texts beside each other, as on what a till prints.
bool AreNarrow(const CPieces& words);

}  // namespace Recognition
