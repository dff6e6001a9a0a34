#pragma once

#include "Text/LineLooks.h"

#include <algorithm>

namespace Fonts {

/// The kind of face that a font has, as its name tells.
inline TextLayout::EFace FindFaceOf(VObj::CUnicodeStringView fontName) {
    using TextLayout::EFace;
    constexpr VObj::CUnicodeStringView monospaced[] = {u"courier",    u"mono",  u"consol",
                                                       u"typewriter", u"menlo", u"cmtt"};
    constexpr VObj::CUnicodeStringView sans[] = {u"sans",    u"arial",   u"helvetica", u"calibri", u"verdana",
                                                 u"tahoma",  u"gothic",  u"segoe",     u"roboto",  u"frutiger",
                                                 u"futura",  u"univers", u"simhei",    u"cordia",  u"trebuchet",
                                                 u"candara", u"corbel",  u"cmss",      u"myriad",  u"aptos"};
    const auto isIn = [fontName](VObj::CUnicodeStringView part) {
        for (std::size_t i = 0; i + part.size() <= fontName.size(); ++i) {
            if (VObj::EqualsNoCase(fontName.substr(i, part.size()), part)) {
                return true;
            }
        }
        return false;
    };
    return std::ranges::any_of(monospaced, isIn) ? EFace::Monospaced
           : std::ranges::any_of(sans, isIn)     ? EFace::Sans
                                                 : EFace::Serif;
}

}  // namespace Fonts
