#pragma once

#include "Recognition/Layout/Tables/WrittenRows.h"

#include <span>

namespace Recognition {

/// Whether a line lies below several texts side by side: it goes on with none of them.
bool IsBelowSeveral(const CPiece& line, const CWrittenRow& texts);

/// Whether a text has several lines, and mostly several words in each.
bool HoldsWords(const CWrittenCell& text);

/// Finds two texts side by side that have nothing to do with each other, as an address and what a letter refers to.
/// They begin with the first line. Their lines stand close together, and don't begin or end at one height, as the rows
/// of a table do, or both have headings. Answers how many lines of the page they take; 0 if there are none.
std::size_t FindTextsBeside(std::span<const CRow> lines, CWrittenRow& texts);

/// Finds the row of a table that begins with the line of that index. Some of its texts have more lines than others, but
/// all have their middles or their ends at one height, and what stands above and below is further away than their lines
/// are from each other. Answers how many lines of the page it takes; 0 if there is none.
std::size_t FindUnevenRow(std::span<const CRow> lines, std::size_t first, CWrittenRow& row);

/// How far below the nearest of some lines a row stands, in letters; there must be a line. The rows of a table all
/// stand at one height with their lines, or a little lower if the page lies askew.
double GetOffset(const VObj::CArray<double>& lines, const CRow& row);

/// Whether a column of text has nothing to do with the rows beside it: several stand beside one of its paragraphs, and
/// at other heights than its lines. The text of a cell has one row beside it.
bool StandsBesideRows(const CPieces& text, const CPieces& table);

/// Whether the lines of one column follow each other closely and evenly, while those beside them stand now at the same
/// heights and now at others. Even lines are one cell or a row each, and both have all others at one distance.
bool GoOnEvenly(const CPieces& column, const CPieces& other);

/// Whether rows of several texts stand at both sides, and those of one side between those of the other, as in two lists
/// of prices beside each other. The rows of one table go across.
bool HaveRowsByTurns(const CPieces& left, const CPieces& right);

}  // namespace Recognition
