#pragma once

#include "Text/LineLooks.h"

#include <Fonts/IFontServices.h>

#include <algorithm>

namespace Fonts {

/// The kind of face that a font has, as its name tells.
inline TextLayout::EFace FindFaceOf(VObj::CUnicodeStringView fontName) {
    using TextLayout::EFace;
    constexpr VObj::CUnicodeStringView monospaced[] = {u"courier",    u"mono",          u"consol",
                                                       u"typewriter", u"menlo",         u"cmtt",
                                                       u"nimbus mon", u"letter gothic", u"lettergothic"};
    constexpr VObj::CUnicodeStringView sans[] = {
        u"sans",      u"arial",      u"helvetica",   u"calibri",  u"verdana",       u"tahoma",    u"gothic",
        u"segoe",     u"roboto",     u"frutiger",    u"futura",   u"univers",       u"simhei",    u"cordia",
        u"trebuchet", u"candara",    u"corbel",      u"cmss",     u"myriad",        u"aptos",     u"nimbus san",
        u"lato",      u"carlito",    u"inter",       u"poppins",  u"nunito",        u"ubuntu",    u"montserrat",
        u"raleway",   u"rubik",      u"oswald",      u"barlow",   u"avenir",        u"franklin",  u"akzidenz",
        u"andika",    u"archivo",    u"bahnschrift", u"biolinum", u"cabin",         u"cantarell", u"comic",
        u"dosis",     u"eurostile",  u"figtree",     u"geneva",   u"gotham",        u"grotes",    u"heebo",
        u"impact",    u"interstate", u"karla",       u"lexend",   u"lucida grande", u"manrope",   u"meiryo",
        u"mulish",    u"optima",     u"outfit",      u"overpass", u"oxygen",        u"proxima",   u"quicksand",
        u"signika",   u"titillium",  u"tw cen",      u"urbanist", u"varela",        u"yahei"};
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

/// Names of fonts; nothing if all are meant.
using CFontNames = VObj::COptional<VObj::CArray<VObj::CUnicodeString>>;

/// Without a factory nobody has allowed any.
inline CFontNames GetAllowedFonts(const VObj::CPtr<IFontFactory>& fonts) {
    return fonts != nullptr ? fonts->GetFamilies() : VObj::CArray<VObj::CUnicodeString>();
}

/// The font itself where it is allowed or office programs have it; otherwise the one of theirs that is most like it.
/// They would take any for a name that they don't know.
inline VObj::CUnicodeString GetOfficeFont(const VObj::CUnicodeString& name, const CFontNames& allowed) {
    constexpr VObj::CUnicodeStringView known[] = {
        u"Aptos",   u"Arial",       u"Bahnschrift",       u"Book Antiqua", u"Bookman",  u"Calibri",
        u"Cambria", u"Candara",     u"Century",           u"Comic Sans",   u"Consolas", u"Constantia",
        u"Corbel",  u"Courier New", u"Franklin",          u"Garamond",     u"Georgia",  u"Gill Sans MT",
        u"Impact",  u"Lucida",      u"Palatino Linotype", u"Segoe",        u"Sylfaen",  u"Symbol",
        u"Tahoma",  u"Times New",   u"Trebuchet",         u"Verdana",      u"Webdings", u"Wingdings"};
    /// By how the names of others begin.
    constexpr std::pair<VObj::CUnicodeStringView, VObj::CUnicodeStringView> standIns[] = {
        {u"Caladea", u"Cambria"},
        {u"Carlito", u"Calibri"},
        {u"Charter", u"Cambria"},
        {u"DejaVu Serif", u"Cambria"},
        {u"Gelasio", u"Georgia"},
        {u"Lato", u"Calibri"},
        {u"Noto Serif", u"Cambria"},
        {u"Palatino", u"Palatino Linotype"},
        {u"URW Palladio", u"Palatino Linotype"}};
    const auto begins = [&](VObj::CUnicodeStringView beginning) { return name.starts_with(beginning); };
    if (name.empty() || !allowed || std::ranges::find(*allowed, name) != allowed->end() ||
        std::ranges::any_of(known, begins)) {
        return name;
    }
    const auto* const own = std::ranges::find_if(standIns, begins, [](const auto& pair) { return pair.first; });
    if (own != std::end(standIns)) {
        return VObj::CUnicodeString(own->second);
    }
    const TextLayout::EFace face = FindFaceOf(name);
    return face == TextLayout::EFace::Serif  ? u"Times New Roman"
           : face == TextLayout::EFace::Sans ? u"Arial"
                                             : u"Courier New";
}

}  // namespace Fonts
