#pragma once

#include "Recognition/Layout/Tables/WrittenRows.h"

#include <span>

namespace Recognition {

/// Whether a line lies below several texts side by side: it goes on with none of them.
bool IsBelowSeveral(const CPiece& line, const CWrittenRow& texts);

/// Whether a text has several lines, and mostly several words in each.
bool HoldsWords(const CWrittenCell& text);

/// Finds two texts side by side that have nothing to do with each other, as an address and what a letter refers to.
/// They begin with the line of that index. Their lines stand close together, and don't begin or end at one height, as
/// the rows of a table do. Answers how many lines of the page they take; 0 if there are none.
std::size_t FindTextsBeside(std::span<const CRow> lines, std::size_t first, CWrittenRow& texts);

/// Finds the row of a table that begins with the line of that index. Some of its texts have more lines than others, but
/// all have their middles or their ends at one height, and what stands above and below is further away than their lines
/// are from each other, or beyond a rule, a line that is drawn. Answers how many lines of the page it takes; 0 if there
/// is none.
std::size_t FindUnevenRow(std::span<const CRow> lines, std::size_t first, const CPieces& rules, CWrittenRow& row);

}  // namespace Recognition
