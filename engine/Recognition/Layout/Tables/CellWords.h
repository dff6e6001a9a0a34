#pragma once

#include "Recognition/Layout/Tables/WrittenRows.h"

/// Which words of a row are one cell. Their line tells that mostly; where it doesn't, the rows beside it do.
namespace Recognition {

/// Numbers of neighbouring cells may stand as close as words do: each becomes a cell if it is one in other rows. A scan
/// doesn't tell which words are numbers.
void DivideWords(CWrittenRows& rows, bool areDigitsKnown);

/// Small letters may have words as far from each other as cells: these become one where no other row has two.
void JoinWords(CWrittenRows& rows);

}  // namespace Recognition
