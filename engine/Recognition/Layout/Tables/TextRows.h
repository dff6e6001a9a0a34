#pragma once

#include "Recognition/Layout/Tables/TableGrid.h"
#include "Recognition/Layout/Words/Pieces.h"

namespace Recognition {

/// Removes lines between columns that are none, but strokes of letters above each other: most rows have a word that
/// goes over them. The words are those of a file, and may be all of the page.
void DropLinesOfLetters(const CPieces& words, CTableGrid& grid);

/// Removes rows and columns in which no text has room: they lie between the grounds of cells. The words are those of a
/// file, and may be all of the page.
void DropGapsBetweenCells(const CPieces& words, CTableGrid& grid);

/// Divides what stands between two lines of a drawn table where its texts are several rows or columns. The words may be
/// all of the page. Of several rows, the first ones are its head.
void DivideAsTexts(const CPieces& words, CTableGrid& grid, std::size_t headCount = 1);

/// Joins the words of a line that stand no further apart than any do in a text.
CRow JoinCloseWords(const CRow& line);

/// Makes one cell of those that a text goes over: the line between them is one of other rows. The words are those of a
/// file, and may be all of the page.
void JoinCellsOfTexts(const CPieces& words, CTableGrid& grid);

}  // namespace Recognition
