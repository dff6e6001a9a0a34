#pragma once

#include "Brisca/PdfText.h"

namespace Recognition {

/// Puts a word into a line of a file's text, before the unit at that position or at the line's end.
void InsertWord(std::size_t line, int32_t position, VObj::CUnicodeStringView letters, const VObj::CRect& rect,
                AuxInfo::CPdfBlockText& block);

/// Some files draw the signs that their font lacks: of currencies, units and comparisons. Answers what was read in the
/// place of one if it is that, maybe in brackets; else nothing, since most of what is drawn is no text.
VObj::CUnicodeString FindSign(const TextLayout::CRecognizedText& read, const VObj::CRect& place);

/// Puts it where it stands. Lines run to the right.
void InsertSign(VObj::CUnicodeStringView sign, const VObj::CRect& rect, AuxInfo::CPdfBlockText& block);

/// Puts it into the line that it stands in, or makes it a line of its own.
void InsertPicture(const VObj::CRect& rect, AuxInfo::CPdfBlockText& block);

}  // namespace Recognition
