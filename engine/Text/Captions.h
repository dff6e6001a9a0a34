#pragma once

#include <TextLayout/IDocumentGlobalData.h>
#include <TextLayout/Letters.h>

#include <algorithm>
#include <utility>

namespace TextLayout {

/// Whether a line says what a picture or a table shows, as "Figure 3." does; "Figure 3 shows" is a sentence.
inline VObj::COptional<EStyleRole> FindCaption(VObj::CUnicodeStringView beginning) {
    constexpr std::pair<VObj::CUnicodeStringView, EStyleRole> words[] = {
        {u"figure", EStyleRole::PictureCaption},    {u"fig", EStyleRole::PictureCaption},
        {u"figura", EStyleRole::PictureCaption},    {u"abb", EStyleRole::PictureCaption},
        {u"abbildung", EStyleRole::PictureCaption}, {u"illustration", EStyleRole::PictureCaption},
        {u"table", EStyleRole::TableCaption},       {u"tab", EStyleRole::TableCaption},
        {u"tabelle", EStyleRole::TableCaption},     {u"tabla", EStyleRole::TableCaption},
        {u"tableau", EStyleRole::TableCaption},
    };
    const std::size_t blank = beginning.find(u' ');
    VObj::CUnicodeStringView word = beginning.substr(0, blank);
    if (blank == beginning.npos) {
        return std::nullopt;
    }
    word.remove_suffix(word.ends_with(u'.') ? 1 : 0);
    const auto known =
        std::ranges::find_if(words, [&](const auto& each) { return VObj::EqualsNoCase(each.first, word); });
    const VObj::CUnicodeStringView number = beginning.substr(blank + 1);
    const auto end =
        std::ranges::find_if_not(number, [](char16_t unit) { return IsDigit(unit) || unit == u'.' || unit == u'-'; });
    const bool isNumber = end != number.begin() && IsDigit(number.front());
    const bool isClosed = isNumber && (*(end - 1) == u'.' || (end != number.end() && *end == u':'));
    return known != std::end(words) && isClosed ? VObj::COptional<EStyleRole>(known->second) : std::nullopt;
}

}  // namespace TextLayout
