/*
 * Answers lookups of code pages from one constant table of numbers and names, which each function
 * walks from the front. A name leads to its number, a number is checked by looking for its row,
 * and the list of numbers is copied out afresh for the caller. The table is fixed at compile time,
 * so calls share no state that changes.
 */
#include "Wendeq/CodePages.h"

#include <algorithm>

namespace Wendeq::CodePages {

namespace {

struct CCodePage {
    uint32_t id;
    VObj::CUnicodeStringView name;
};

// Names and numbers each have to stay unique, since a search stops at the first match. No row may
// use 0, which GetId returns for an unknown name.
constexpr CCodePage All[] = {
    {1252, u"Latin"},        {1250, u"EasternEuropean"},
    {1251, u"Cyrillic"},     {1253, u"Greek"},
    {1254, u"Turkish"},      {1255, u"Hebrew"},
    {1256, u"Arabic"},       {1257, u"Baltic"},
    {1258, u"Vietnamese"},   {874, u"Thai"},
    {932, u"Japanese"},      {936, u"ChineseSimplified"},
    {949, u"Korean"},        {950, u"ChineseTraditional"},
    {1361, u"KoreanJohab"},  {437, u"DosUnitedStates"},
    {737, u"DosGreek"},      {775, u"DosBaltic"},
    {850, u"DosLatin"},      {852, u"DosEasternEuropean"},
    {855, u"DosCyrillic"},   {857, u"DosTurkish"},
    {860, u"DosPortuguese"}, {861, u"DosIcelandic"},
    {862, u"DosHebrew"},     {863, u"DosCanadianFrench"},
    {865, u"DosNordic"},     {866, u"DosRussian"},
    {10000, u"MacLatin"},    {20127, u"Ascii"},
    {20866, u"Koi8Russian"}, {21866, u"Koi8Ukrainian"},
    {28591, u"IsoLatin1"},   {28592, u"IsoLatin2"},
    {28593, u"IsoLatin3"},   {28594, u"IsoLatin4"},
    {28595, u"IsoCyrillic"}, {28596, u"IsoArabic"},
    {28597, u"IsoGreek"},    {28598, u"IsoHebrew"},
    {28599, u"IsoLatin5"},   {28603, u"IsoLatin7"},
    {28605, u"IsoLatin9"},   {51932, u"EucJapanese"},
    {51949, u"EucKorean"},   {54936, u"ChineseNational"},
    {1200, u"Utf16"},        {1201, u"Utf16BigEndian"},
    {65001, u"Utf8"},
};

}  // namespace

uint32_t GetId(VObj::CUnicodeStringView name) {
    const auto* const found = std::ranges::find(All, name, &CCodePage::name);
    return found != std::end(All) ? found->id : 0;
}

bool IsValidId(uint32_t id) {
    return std::ranges::find(All, id, &CCodePage::id) != std::end(All);
}

// The numbers come in the order of the table, not sorted: 1252, 1250, 1251 and so on.
VObj::CArray<uint32_t> GetValidIds() {
    VObj::CArray<uint32_t> ids;
    for (const CCodePage& codePage : All) {
        ids.push_back(codePage.id);
    }
    return ids;
}

}  // namespace Wendeq::CodePages
