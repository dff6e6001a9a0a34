#pragma once

#include "Synthesis/LetterClasses.h"

namespace Synthesis {

/// Two letters or more, none of them small.
bool IsInCapitals(VObj::CUnicodeStringView text);

/// Whether a paragraph is of a text, a list or a table, rather than a line like those of an address.
bool IsText(const CDocumentFacts& facts, std::size_t index);

/// Whether such a paragraph follows on the page.
bool IsAboveText(const CDocumentFacts& facts, std::size_t index);

/// Lines that lead to texts in the same way, as the headings of one level do, were set alike, whatever a scan makes of
/// their few letters: those that differ take the class of most others.
void AlignLinesAboveTexts(const CDocumentFacts& facts, const CLetterClasses& classes, VObj::CArray<int32_t>& classOf);

/// Those whose strokes are thin for bold ones, but clearly thicker than those of the text below and most others.
VObj::CArray<std::size_t> FindBoldTitles(const CDocumentFacts& facts, const CLetterClasses& classes);

}  // namespace Synthesis
