#pragma once

#include "Synthesis/LetterClasses.h"

namespace Synthesis {

/// Paragraphs on scans that are bold against the others of their size and face, though not against the whole document:
/// the strokes of each size are measured a little differently, but those of plain and bold letters lie apart. Lines
/// touch the cells of tables, so these are none but the names of columns.
VObj::CArray<std::size_t> FindBoldAmongAlike(const CDocumentFacts& facts, const CLetterClasses& classes);

}  // namespace Synthesis
