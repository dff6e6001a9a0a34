#pragma once

#include "Text/LineLooks.h"

#include <Fonts/IFontServices.h>
#include <TextLayout/Paragraph.h>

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

/// Sets letters in their own font where it is allowed or office programs have it; otherwise in the one of theirs that
/// is most like it, about as large as they were. Programs would take any for a name that they don't know.
inline void UseOfficeFont(TextLayout::CCharParams& letters, const CFontNames& allowed) {
    constexpr VObj::CUnicodeStringView known[] = {
        u"Aptos",   u"Arial",       u"Bahnschrift",       u"Book Antiqua", u"Bookman",  u"Calibri",
        u"Cambria", u"Candara",     u"Century",           u"Comic Sans",   u"Consolas", u"Constantia",
        u"Corbel",  u"Courier New", u"Franklin",          u"Garamond",     u"Georgia",  u"Gill Sans MT",
        u"Impact",  u"Lucida",      u"Palatino Linotype", u"Segoe",        u"Sylfaen",  u"Symbol",
        u"Tahoma",  u"Times New",   u"Trebuchet",         u"Verdana",      u"Webdings", u"Wingdings"};
    struct CStandIn {
        /// How the names of the fonts begin that it stands in for.
        VObj::CUnicodeStringView beginning;
        VObj::CUnicodeStringView name;
        /// Its size against theirs, per cent, so that neither usual nor bold lines become longer.
        int32_t size = 100;
    };
    constexpr CStandIn standIns[] = {{u"Cabin", u"Calibri", 102},
                                     {u"C059", u"Century Schoolbook"},
                                     {u"Caladea", u"Cambria"},
                                     {u"Carlito", u"Calibri"},
                                     {u"Charis", u"Times New Roman", 110},
                                     {u"Charter", u"Cambria"},
                                     {u"Comic Neue", u"Calibri", 103},
                                     {u"DejaVu Sans Condensed", u"Arial"},
                                     {u"DejaVu Sans Mono", u"Courier New"},
                                     {u"DejaVu Sans", u"Verdana"},
                                     {u"DejaVu Serif", u"Georgia", 108},
                                     {u"EB Garamond", u"Times New Roman", 92},
                                     {u"Gelasio", u"Georgia"},
                                     {u"Lato", u"Calibri", 105},
                                     {u"Lin Biolinum", u"Calibri"},
                                     {u"Linux Biolinum", u"Calibri"},
                                     {u"Noto Sans Mono", u"Courier New"},
                                     {u"Noto Sans", u"Arial", 105},
                                     {u"Noto Serif", u"Cambria", 113},
                                     {u"Open Sans", u"Arial", 105},
                                     {u"P052", u"Palatino Linotype"},
                                     {u"Palatino", u"Palatino Linotype"},
                                     {u"Roboto Condensed", u"Arial Narrow"},
                                     {u"URW Bookman", u"Bookman Old Style"},
                                     {u"URW Gothic", u"Century Gothic"},
                                     {u"URW Palladio", u"Palatino Linotype"},
                                     {u"Vollkorn", u"Cambria", 104}};
    const auto begins = [&](VObj::CUnicodeStringView beginning) { return letters.fontName.starts_with(beginning); };
    if (letters.fontName.empty() || !allowed || std::ranges::find(*allowed, letters.fontName) != allowed->end() ||
        std::ranges::any_of(known, begins)) {
        return;
    }
    const auto* const own = std::ranges::find_if(standIns, begins, &CStandIn::beginning);
    if (own != std::end(standIns)) {
        constexpr int32_t halfPoint = 10;
        letters.fontName = own->name;
        letters.size = own->size == 100 ? letters.size : letters.size * own->size / 100 / halfPoint * halfPoint;
        return;
    }
    const TextLayout::EFace face = FindFaceOf(letters.fontName);
    letters.fontName = face == TextLayout::EFace::Serif  ? u"Times New Roman"
                       : face == TextLayout::EFace::Sans ? u"Arial"
                                                         : u"Courier New";
}

}  // namespace Fonts
