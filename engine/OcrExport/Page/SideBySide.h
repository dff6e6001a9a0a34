#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// Short texts that stand side by side where the page has no columns become the cells of a table without lines: below
/// each other they would push all that follows down, and maybe onto the next page. So do those in many columns, as in
/// the head of a table. Lines between them are borders of the cells, and so are those of boxes to
/// fill in, which stay beside their names when somebody types.
void PutSideBySideIntoCells(CPage& page, Kavari::CBlockColor ofDoubts);

/// Of texts that are short wherever they stand.
inline constexpr std::size_t MostShortLines = 4;

/// The same with texts alone that have so few lines; nothing where they don't stand side by side, each in its own
/// place.
VObj::COptional<CBlock> MakeTableOfTexts(const VObj::CArray<const CBlock*>& texts, Kavari::CBlockColor ofDoubts,
                                         std::size_t mostLines = MostShortLines);

}  // namespace OcrExport
