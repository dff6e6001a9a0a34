/*
 * Judges fonts by their names alone, for when the letters themselves are not looked at. The lists
 * hold parts of names that HasPart finds anywhere and in either case, so a short entry can also
 * match inside a longer, unrelated word. FindFaceOf sorts a name into one of three faces,
 * IsKnownForSerifs narrows its answer, and GetUsualFont turns a face into a common font.
 */
#pragma once

#include "Text/LineLooks.h"

#include <Fonts/IFontServices.h>

#include <algorithm>

namespace Fonts {

/// Without regard to case.
inline bool HasPart(VObj::CUnicodeStringView name, VObj::CUnicodeStringView part) {
    // The sum on the left keeps a part longer than the name from wrapping an unsigned difference.
    // An empty part is found in every name.
    for (std::size_t i = 0; i + part.size() <= name.size(); ++i) {
        if (VObj::EqualsNoCase(name.substr(i, part.size()), part)) {
            return true;
        }
    }
    return false;
}

/// The kind of face that a font has, as its name tells.
inline TextLayout::EFace FindFaceOf(VObj::CUnicodeStringView fontName) {
    using TextLayout::EFace;
    // This list is asked before the others, so "DejaVu Sans Mono" is Monospaced although it also
    // contains "sans".
    constexpr VObj::CUnicodeStringView monospaced[] = {
        u"courier",       u"mono",         u"consol", u"typewriter", u"menlo", u"cmtt", u"nimbus mon",
        u"letter gothic", u"lettergothic", u"sftt",   u"sfit",       u"sfst",  u"ocr"};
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
        u"signika",   u"titillium",  u"tw cen",      u"urbanist", u"varela",        u"yahei",     u"sfss",
        u"sfsx",      u"sfsi",       u"sfso"};
    const auto isIn = [fontName](VObj::CUnicodeStringView part) { return HasPart(fontName, part); };
    // "Roboto Slab" has serifs although "roboto" is listed above, whereas the "serif" in "MS Sans
    // Serif" does not count because of the "sans".
    const bool hasSerifs = isIn(u"slab") || (isIn(u"serif") && !isIn(u"sans"));  // as a sister of others has
    // A name that no list knows ends up as Serif, so that answer alone does not prove serifs.
    return std::ranges::any_of(monospaced, isIn)           ? EFace::Monospaced
           : !hasSerifs && std::ranges::any_of(sans, isIn) ? EFace::Sans
                                                           : EFace::Serif;
}

/// Whether a font's name is one of those that everybody knows to have serifs. Of others it takes a look at their
/// letters.
inline bool IsKnownForSerifs(VObj::CUnicodeStringView fontName) {
    // The parts may be ambiguous, since the face is checked as well: "Century Gothic" contains
    // "century" but is Sans, and so is refused. "Roboto Slab" is Serif but matches nothing here,
    // so the answer is false as well.
    constexpr VObj::CUnicodeStringView known[] = {u"times",     u"serif",   u"georgia",    u"garamond",   u"cambria",
                                                  u"palatino",  u"bookman", u"schoolbook", u"minion",     u"caslon",
                                                  u"bodoni",    u"baskerv", u"utopia",     u"constantia", u"charter",
                                                  u"nimbusrom", u"lmroman", u"antiqua",    u"sabon",      u"century"};
    return FindFaceOf(fontName) == TextLayout::EFace::Serif &&
           std::ranges::any_of(known, [=](auto part) { return HasPart(fontName, part); });
}

/// Whether its letters look written by hand, as its name tells.
inline bool IsScript(VObj::CUnicodeStringView fontName) {
    // This is independent of the face: "Segoe Script" is Sans for FindFaceOf and still a script
    // here.
    constexpr VObj::CUnicodeStringView script[] = {
        u"script",         u"brush",        u"pbsi",         u"pzcmi",        u"handwrit",  u"chancery",
        u"corsiva",        u"vibes",        u"caveat",       u"allura",       u"cookie",    u"courgette",
        u"satisfy",        u"pacifico",     u"parisienne",   u"sacramento",   u"tangerine", u"yellowtail",
        u"zapfino",        u"roundhand",    u"bradley hand", u"patrick hand", u"ink free",  u"indie flower",
        u"homemade apple", u"shadows into", u"kalam",        u"mistral",      u"vivaldi",   u"signature"};
    return std::ranges::any_of(script, [=](auto part) { return HasPart(fontName, part); });
}

/// The font that nearly everybody has for such a face.
constexpr VObj::CUnicodeStringView GetUsualFont(TextLayout::EFace face) {
    // Any face other than Serif and Sans gets the monospaced font.
    return face == TextLayout::EFace::Serif  ? u"Times New Roman"
           : face == TextLayout::EFace::Sans ? u"Arial"
                                             : u"Courier New";
}

/// Names of fonts; nothing if all are meant.
using CFontNames = VObj::COptional<VObj::CArray<VObj::CUnicodeString>>;

/// Without a factory nobody has allowed any.
inline CFontNames GetAllowedFonts(const VObj::CPtr<IFontFactory>& fonts) {
    // The empty array means that no font is allowed. An empty optional would mean the opposite,
    // that all are.
    return fonts != nullptr ? fonts->GetFamilies() : VObj::CArray<VObj::CUnicodeString>();
}

}  // namespace Fonts
