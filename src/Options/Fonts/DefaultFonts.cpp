/*
 * Holds fixed lists of font names and gives out the one that belongs to a filter. The lists are
 * arrays known at compile time, a table of spans puts them in the order of the filter values, and
 * the function uses the filter as an index into it. The system isn't asked about its fonts, so a
 * name in a list doesn't mean that the font is installed.
 */
#include "Options/Fonts/DefaultFonts.h"

#include <VObj/Errors/Exceptions.h>

namespace Kavari {

namespace {

using Name = VObj::CUnicodeStringView;

// The lists differ in length, from 2 names to 54, so the table below refers to them by spans,
// which carry their own size.
constexpr Name arabic[] = {u"Arial Unicode MS", u"Arabic Typesetting", u"Microsoft Uighur"};
constexpr Name armenian[] = {u"Arial Unicode MS", u"Sylfaen"};
constexpr Name chinese[] = {u"Arial Unicode MS", u"SimSun", u"NSimsun", u"PMingLiU", u"MingLiU"};
// The one list without Arial Unicode MS.
constexpr Name european[] = {u"Arial", u"Courier New", u"Times New Roman"};
constexpr Name japanese[] = {u"Arial Unicode MS", u"MS Mincho", u"MS PMincho"};
constexpr Name hebrew[] = {u"Arial Unicode MS", u"Gisha", u"Levenim"};
constexpr Name korean[] = {u"Arial Unicode MS", u"Batang", u"BatangChe"};
constexpr Name thai[] = {u"Arial Unicode MS", u"Angsana New", u"AngsanaUPC"};
// Not the sum of the lists above: Verdana is found only here, while Gisha is missing.
constexpr Name common[] = {u"Book Antiqua",
                           u"Bookman Old Style",
                           u"Century Schoolbook",
                           u"Constantia",
                           u"Courier New",
                           u"Consolas",
                           u"Garamond",
                           u"Georgia",
                           u"Palatino Linotype",
                           u"Sylfaen",
                           u"Times New Roman",
                           u"Arial",
                           u"Arial Black",
                           u"Arial Narrow",
                           u"Arial Unicode MS",
                           u"Calibri",
                           u"Corbel",
                           u"Candara",
                           u"Century Gothic",
                           u"Franklin Gothic Book",
                           u"Franklin Gothic Demi",
                           u"Franklin Gothic Demi Cond",
                           u"Franklin Gothic Heavy",
                           u"Franklin Gothic Medium",
                           u"Franklin Gothic Medium Cond",
                           u"Geneva",
                           u"Lucida Sans Unicode",
                           u"MS Reference Sans Serif",
                           u"Microsoft Sans Serif",
                           u"Segoe UI",
                           u"Tahoma",
                           u"Trebuchet MS",
                           u"Verdana",
                           u"Impact",
                           u"Comic Sans MS",
                           u"MingLiU",
                           u"SimHei",
                           u"SimSun",
                           u"MS Mincho",
                           u"MS Gothic",
                           u"Yu Gothic",
                           u"Angsana New",
                           u"AngsanaUPC",
                           u"Cordia New",
                           u"CordiaUPC",
                           u"Aharoni",
                           u"David",
                           u"Fixed Miriam Transparent",
                           u"FrankRuehl",
                           u"Batang",
                           u"Dotum",
                           u"Gungsuh",
                           u"Gulim",
                           u"Malgun Gothic"};

/// In the order of the filters.
constexpr std::span<const Name> families[] = {arabic, armenian, chinese, european, japanese,
                                              hebrew, korean,   thai,    common};

}  // namespace

// The span and the names in it stay valid for the whole run, as they refer to static arrays and
// string literals. Nothing is copied, so callers needn't keep a copy either.
std::span<const Name> GetPredefinedFontNames(TPredefinedFontFilter filter) {
    // A negative value turns into a very large one here, so the one comparison below covers both
    // ends.
    const auto index = static_cast<std::size_t>(filter);
    // With nine lists, 0 to 8 pass and 9 fails. A new filter value needs its list at the same
    // position in the table, or it fails here or gets the names of another filter.
    VObj::Verify(index < std::size(families));
    // Index 3, for example, gives the European list with its three names.
    return families[index];
}

}  // namespace Kavari
