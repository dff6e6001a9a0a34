#pragma once

#include "FontSupport/FontFaces.h"

#include <TextLayout/Paragraph.h>

namespace OcrExport {

/// Sets letters in their own font where it is allowed or office programs have it; otherwise in the one of theirs that
/// is most like it, about as large as they were: sizes are whole and half points there. Programs would take any font
/// for a name that they don't know.
void UseOfficeFont(TextLayout::CCharParams& letters, const Fonts::CFontNames& allowed);

/// What programs should take that lack the font: one that everybody has and that is about as wide. By themselves they
/// would take a much wider one, and texts would need more pages. Empty where theirs is as wide. Where many have a font
/// that was made to take its place, the name itself comes first, before a semicolon.
VObj::CUnicodeStringView GetCommonFont(VObj::CUnicodeStringView name);

/// The same for formats that name it beside the font itself.
VObj::CUnicodeStringView GetFontInstead(VObj::CUnicodeStringView name);

/// For narrow fonts without serifs, how wide the letters of Arial have to be to take their place, per cent; else 0.
/// Where a format can say so, this is better than a font that is narrow but has serifs.
int32_t GetShareOfArial(VObj::CUnicodeStringView name, bool isBold = false);

}  // namespace OcrExport
