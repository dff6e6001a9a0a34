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

constexpr CStandIn StandIns[] = {{u"Cabin", u"Calibri", 102},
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

}  // namespace

void UseOfficeFont(TextLayout::CCharParams& letters, const Fonts::CFontNames& allowed) {
    constexpr int32_t halfPoint = 10;
    letters.size = allowed ? (letters.size + halfPoint / 2) / halfPoint * halfPoint : letters.size;
    const auto begins = [&](VObj::CUnicodeStringView beginning) { return letters.fontName.starts_with(beginning); };
    if (letters.fontName.empty() || !allowed || std::ranges::find(*allowed, letters.fontName) != allowed->end() ||
        FindOfficeFont(letters.fontName) != nullptr) {
        return;
    }
    const auto* const own = std::ranges::find_if(StandIns, begins, &CStandIn::beginning);
    if (own != std::end(StandIns)) {
        letters.fontName = own->name;
        letters.size = own->size == 100 ? letters.size : letters.size * own->size / 100 / halfPoint * halfPoint;
        return;
    }
    letters.fontName = Fonts::GetUsualFont(Fonts::FindFaceOf(letters.fontName));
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
