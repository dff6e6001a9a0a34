#pragma once

#include <qpdf/QPDFPageObjectHelper.hh>

#include <cstdint>
#include <map>
#include <string>

namespace PdfService {

/// Fonts name their glyphs, as "T_h" or "minus", and have a table of what each stands for. Some programs leave all but
/// one letter of "Th" out of the table, or a whole sign, or put the small letter there that was typed where a capital
/// is seen. Then these names tell more, or the widths of glyphs where there are none.

/// What a font calls the glyphs of its codes. Of those that it leaves to a usual encoding, only capitals matter.
std::map<int64_t, std::string> ReadGlyphNames(QPDFObjectHandle font);

/// Whether that is so in a font that a page uses.
bool NameMoreThanTables(QPDFPageObjectHelper page);
/// Completes the tables of the fonts, which must belong to this page alone.
void CompleteTables(QPDFPageObjectHelper page);

}  // namespace PdfService
