#include "OcrExport/Page/OfficeFonts.h"

namespace OcrExport {

namespace {

struct COfficeFont {
    /// How its name begins.
    VObj::CUnicodeStringView beginning;
    /// What `GetCommonFont` answers.
    VObj::CUnicodeStringView common = {};
    CStretchedFont stretched = {};
};

/// Those that office programs have.
constexpr COfficeFont OfficeFonts[] = {{u"Aptos", u"Arial"},
                                       {u"Arial Narrow", u"Arial Narrow;Times New Roman", {u"Arial", 82, 82}},
                                       {u"Arial Unicode", u"Arial"},
                                       {u"Arial"},
                                       {u"Bahnschrift", u"Arial"},
                                       {u"Book Antiqua", u"Times New Roman"},
                                       {u"Bookman", u"DejaVu Serif", {u"DejaVu Serif", 97, 93}},
                                       {u"Calibri", u"Calibri;Times New Roman", {u"Arial", 92, 86}},
                                       {u"Cambria Math"},
                                       {u"Cambria", u"Cambria;Times New Roman"},
                                       {u"Candara", u"Arial"},
                                       {u"Century Gothic"},
                                       {u"Century", u"Times New Roman"},
                                       {u"Comic Sans"},
                                       {u"Consolas"},
                                       {u"Constantia", u"Times New Roman"},
                                       {u"Corbel", u"Arial"},
                                       {u"Courier New"},
                                       {u"Franklin", u"Arial"},
                                       {u"Garamond", u"Times New Roman"},
                                       {u"Georgia", u"Times New Roman"},
                                       {u"Gill Sans MT", u"Arial"},
                                       {u"Impact"},
                                       {u"Lucida"},
                                       {u"Monotype Corsiva", u"Times New Roman"},
                                       {u"Palatino Linotype", u"Times New Roman"},
                                       {u"Segoe UI", u"Arial"},
                                       {u"Segoe"},
                                       {u"Sylfaen", u"Times New Roman"},
                                       {u"Symbol"},
                                       {u"Tahoma", u"Arial"},
                                       {u"Times New"},
                                       {u"Trebuchet", u"Arial"},
                                       {u"Verdana"},
                                       {u"Webdings"},
                                       {u"Wingdings"}};

const COfficeFont* FindOfficeFont(VObj::CUnicodeStringView name) {
    const auto* const found =
        std::ranges::find_if(OfficeFonts, [&](const COfficeFont& font) { return name.starts_with(font.beginning); });
    return found != std::end(OfficeFonts) ? found : nullptr;
}

/// One of theirs that is much like others.
struct CStandIn {
    /// How the names of the fonts begin that it stands in for.
    VObj::CUnicodeStringView beginning;
    VObj::CUnicodeStringView name;
    /// Its size against theirs, per cent, so that neither usual nor bold lines become longer.
    int32_t size = 100;
};

constexpr CStandIn StandIns[] = {{u"Alegreya Sans", u"Calibri", 93},
                                 {u"Alegreya", u"Times New Roman", 97},
                                 {u"Arial Rounded", u"Arial"},
                                 {u"Barlow Condensed", u"Arial Narrow", 92},
                                 {u"Barlow", u"Arial", 94},
                                 {u"Bitter", u"Times New Roman", 108},
                                 {u"Cabin", u"Calibri", 102},
                                 {u"C059", u"Century Schoolbook"},
                                 {u"Caladea", u"Cambria"},
                                 {u"Carlito", u"Calibri"},
                                 {u"Charis", u"Times New Roman", 110},
                                 {u"Charter", u"Cambria"},
                                 {u"Comic Neue", u"Calibri", 103},
                                 {u"Cormorant", u"Times New Roman", 92},
                                 {u"Crimson", u"Times New Roman", 97},
                                 {u"DejaVu Sans Condensed", u"Arial"},
                                 {u"DejaVu Sans Mono", u"Courier New"},
                                 {u"DejaVu Sans", u"Verdana"},
                                 {u"DejaVu Serif", u"Georgia", 108},
                                 {u"EB Garamond", u"Times New Roman", 92},
                                 {u"Gelasio", u"Georgia"},
                                 {u"Gotham Narrow", u"Arial"},  // narrow only beside its sisters
                                 {u"Lato", u"Calibri", 105},
                                 {u"Libre Baskerville", u"Times New Roman", 115},
                                 {u"Lin Biolinum", u"Calibri"},
                                 {u"Linux Biolinum", u"Calibri"},
                                 {u"Lora", u"Times New Roman", 110},
                                 {u"Merriweather Sans", u"Arial", 105},
                                 {u"Merriweather", u"Times New Roman", 114},
                                 {u"Montserrat", u"Arial", 105},
                                 {u"Myriad", u"Arial", 94},
                                 {u"Noto Sans Mono", u"Courier New"},
                                 {u"Noto Sans", u"Arial", 105},
                                 {u"Noto Serif", u"Cambria", 113},
                                 {u"Open Sans", u"Arial", 105},
                                 {u"Oswald", u"Arial Narrow"},
                                 {u"P052", u"Palatino Linotype"},
                                 {u"PT Sans Narrow", u"Arial Narrow"},
                                 {u"PT Sans", u"Arial", 93},
                                 {u"PT Serif", u"Times New Roman", 110},
                                 {u"Palatino", u"Palatino Linotype"},
                                 {u"Playfair", u"Times New Roman", 106},
                                 {u"Poppins", u"Arial", 105},
                                 {u"Roboto Slab", u"Times New Roman", 110},
                                 {u"Source Sans", u"Arial", 92},
                                 {u"Source Serif", u"Times New Roman", 110},
                                 {u"Titillium", u"Arial", 92},
                                 {u"URW Bookman", u"Bookman Old Style"},
                                 {u"URW Gothic", u"Century Gothic"},
                                 {u"URW Palladio", u"Palatino Linotype"},
                                 {u"Vollkorn", u"Cambria", 104}};

/// In fonts that are as narrow as one of theirs.
constexpr VObj::CUnicodeStringView NarrowWords[] = {u" Narrow", u" Cond", u" Cn"};

constexpr int32_t HalfPoint = 10;

/// By a share in per cent. Larger letters must not need more room than the page has.
int32_t Resize(int32_t size, int32_t share) {
    return (size * share / 100 + (share < 100 ? HalfPoint / 2 : 0)) / HalfPoint * HalfPoint;
}

/// Takes the usual font of a kind of face. Letters that look written by hand are lower than others and lean, also in a
/// font that programs take for one that they lack.
void UseUsualFont(TextLayout::CCharParams& letters) {
    constexpr int32_t sizeOfScript = 85;
    if (Fonts::IsScript(letters.fontName)) {
        letters.fontName = u"Monotype Corsiva";
        letters.isItalic = true;
        letters.size = Resize(letters.size, sizeOfScript);
        return;
    }
    const TextLayout::EFace face = Fonts::FindFaceOf(letters.fontName);
    const bool isNarrow =
        std::ranges::any_of(NarrowWords, [&](auto word) { return Fonts::HasPart(letters.fontName, word); });
    letters.fontName = isNarrow && face == TextLayout::EFace::Sans ? u"Arial Narrow" : Fonts::GetUsualFont(face);
}

}  // namespace

void UseOfficeFont(TextLayout::CCharParams& letters, const Fonts::CFontNames& allowed) {
    letters.size = allowed ? (letters.size + HalfPoint / 2) / HalfPoint * HalfPoint : letters.size;
    const auto begins = [&](VObj::CUnicodeStringView beginning) { return letters.fontName.starts_with(beginning); };
    const auto* const own = std::ranges::find_if(StandIns, begins, &CStandIn::beginning);
    const bool hasOwn = own != std::end(StandIns);
    // A sister of one of theirs has a longer name.
    const COfficeFont* const office = FindOfficeFont(letters.fontName);
    const bool isOffice = office != nullptr && !(hasOwn && own->beginning.size() > office->beginning.size());
    if (letters.fontName.empty() || !allowed || isOffice ||
        std::ranges::find(*allowed, letters.fontName) != allowed->end()) {
        return;
    }
    if (hasOwn) {
        letters.fontName = own->name;
        letters.size = own->size == 100 ? letters.size : Resize(letters.size, own->size);
        return;
    }
    UseUsualFont(letters);
}

VObj::CUnicodeStringView GetCommonFont(VObj::CUnicodeStringView name) {
    const COfficeFont* const font = FindOfficeFont(name);
    return font != nullptr ? font->common : VObj::CUnicodeStringView();
}

VObj::CUnicodeStringView GetFontInstead(VObj::CUnicodeStringView name) {
    const VObj::CUnicodeStringView common = GetCommonFont(name);
    return common.substr(common.find(u';') + 1);
}

CStretchedFont GetStretchedFont(VObj::CUnicodeStringView name) {
    const COfficeFont* const font = FindOfficeFont(name);
    return font != nullptr && !font->stretched.name.empty() ? font->stretched : CStretchedFont{GetCommonFont(name)};
}

}  // namespace OcrExport
