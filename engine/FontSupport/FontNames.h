#pragma once

#include <VObj/Base/Text.h>

namespace Fonts {

/// What people call the font: "ABCDEF+TimesNewRomanPS-BoldMT" of a PDF file is "Times New Roman". A name that people
/// use stands for itself.
VObj::CUnicodeString GetFamilyName(VObj::CUnicodeStringView name);
/// Whether two such names mean one font: without regard to case, spaces and the marks of makers.
bool IsSameFamily(VObj::CUnicodeStringView a, VObj::CUnicodeStringView b);
/// Whether the small letters of a PDF file's font look like low capitals, as those of "CMCSC10" and "SFCC1200".
bool HasSmallCapitals(VObj::CUnicodeStringView fontName);

}  // namespace Fonts
