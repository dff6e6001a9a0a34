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

/// A font with the width that its letters need to take the place of another one's, per cent.
struct CStretchedFont {
    VObj::CUnicodeStringView name;
    int32_t width = 100;
    int32_t boldWidth = 100;
};

/// The same for formats that can stretch letters, which leaves more fonts to choose from. Without a name where
/// `GetCommonFont` has none.
CStretchedFont GetStretchedFont(VObj::CUnicodeStringView name);

}  // namespace OcrExport
