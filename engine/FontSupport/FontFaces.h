#pragma once

#include "Text/LineLooks.h"

#include <algorithm>

namespace Fonts {

/// The kind of face that a font has, as its name tells.
inline TextLayout::EFace FindFaceOf(VObj::CUnicodeStringView fontName) {
    using TextLayout::EFace;
    constexpr VObj::CUnicodeStringView monospaced[] = {u"courier", u"mono", u"consol",    u"typewriter",
                                                       u"menlo",   u"cmtt", u"nimbus mon"};
    constexpr VObj::CUnicodeStringView sans[] = {
        u"sans",      u"arial",   u"helvetica", u"calibri", u"verdana", u"tahoma", u"gothic",
        u"segoe",     u"roboto",  u"frutiger",  u"futura",  u"univers", u"simhei", u"cordia",
        u"trebuchet", u"candara", u"corbel",    u"cmss",    u"myriad",  u"aptos",  u"nimbus san"};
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

/// The font itself, or a usual one in the place of those that only typesetting programs have: "CMR10" and the like, of
/// capitals and a size, "LM Roman 10" and "Nimbus Rom No 9L". Word processors would take any.
inline VObj::CUnicodeString GetOfficeFont(const VObj::CUnicodeString& name) {
    const std::size_t size = std::min(name.find_first_not_of(u"ABCDEFGHIJKLMNOPQRSTUVWXYZ"), name.size());
    const bool isKindWithSize =
        size > 1 && size < name.size() && name.find_first_not_of(u"0123456789", size) == name.npos;
    if (!isKindWithSize && !name.starts_with(u"LM ") && !name.starts_with(u"Nimbus")) {
        return name;
    }
    const TextLayout::EFace face = FindFaceOf(name);
    return face == TextLayout::EFace::Serif  ? u"Times New Roman"
           : face == TextLayout::EFace::Sans ? u"Arial"
                                             : u"Courier New";
}

}  // namespace Fonts
