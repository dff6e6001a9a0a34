#pragma once

#include "Synthesis/LetterClasses.h"

#include <TextLayout/IDocumentGlobalData.h>

namespace Synthesis {

/// Marks the lines of a page that list chapters and where they begin: five or more with dots that lead to a number, and
/// what stands between them.
void MarkContents(const CDocumentFacts& facts, const CPageFacts& page, std::vector<char>& isContents);

/// The number or mark that a paragraph begins with as notes do, with a word behind it; empty for none.
VObj::CUnicodeString GetNoteSign(VObj::CUnicodeStringView beginning);
/// Adds the signs by which a paragraph refers to notes.
void FindNoteSigns(const TextLayout::CParagraph& paragraph, std::set<VObj::CUnicodeString>& signs);

/// The footnotes of a page, each with its paragraphs in reading order: small letters that begin with a sign, with no
/// ordinary text below. Only paragraphs that are marked can belong to one.
VObj::CArray<VObj::CArray<std::size_t>> FindFootnotes(const CDocumentFacts& facts, const CPageFacts& page,
                                                      const CLetterClasses& classes,
                                                      const std::vector<char>& canBeFootnote);

}  // namespace Synthesis
