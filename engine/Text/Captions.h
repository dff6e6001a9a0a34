#pragma once

#include <TextLayout/IDocumentGlobalData.h>
#include <TextLayout/Letters.h>

#include <algorithm>

namespace TextLayout {

/// Whether a line says what a picture or a table shows, as "Figure 3." and "Figure SA3." do; "Figure 3 shows" is a
/// sentence.
inline VObj::COptional<EStyleRole> FindCaption(VObj::CUnicodeStringView beginning) {
    constexpr VObj::CUnicodeStringView pictures[] = {
        u"abb",    u"abbildung", u"afbeelding",  u"bild",         u"fig",    u"figur", u"figura",
        u"figure", u"figuur",    u"ilustración", u"illustration", u"kuva",   u"obr",   u"obrázek",
        u"rys",    u"rysunek",   u"slika",       u"Рис",          u"Рисунок"};
    constexpr VObj::CUnicodeStringView tables[] = {u"tab",     u"tabel",    u"tabela", u"tabell",  u"tabella",
                                                   u"tabelle", u"tabla",    u"table",  u"tableau", u"tablica",
                                                   u"tabulka", u"taulukko", u"Табл",   u"Таблица"};
    const std::size_t blank = beginning.find(u' ');
    VObj::CUnicodeStringView word = beginning.substr(0, blank);
    if (blank == beginning.npos) {
        return std::nullopt;
    }
    word.remove_suffix(word.ends_with(u'.') ? 1 : 0);
    const auto isWord = [&](VObj::CUnicodeStringView each) { return VObj::EqualsNoCase(each, word); };
    const bool isPicture = std::ranges::any_of(pictures, isWord);
    if (!isPicture && std::ranges::none_of(tables, isWord)) {
        return std::nullopt;
    }
    VObj::CUnicodeStringView number = beginning.substr(blank + 1);
    constexpr std::size_t longestChapter = 2;
    const std::size_t chapter = number.find_first_not_of(u"ABCDEFGHIJKLMNOPQRSTUVWXYZ");
    number.remove_prefix(chapter <= longestChapter ? chapter : 0);
    const auto end =
        std::ranges::find_if_not(number, [](char16_t unit) { return IsDigit(unit) || unit == u'.' || unit == u'-'; });
    const bool isNumber = end != number.begin() && IsDigit(number.front());
    const bool isClosed = isNumber && (*(end - 1) == u'.' || (end != number.end() && (*end == u':' || *end == u'—')));
    return isClosed ? VObj::COptional(isPicture ? EStyleRole::PictureCaption : EStyleRole::TableCaption) : std::nullopt;
}

}  // namespace TextLayout
