#include "Library/LanguageIdSet.h"

#include <VObj/Errors/Exceptions.h>
#include <Wendeq/Languages.h>
#include <Wendeq/Letters.h>

#include <algorithm>

namespace Kavari {

namespace {

bool IsSpace(char16_t c) {
    return (c >= u'\t' && c <= u'\r') || Wendeq::LettersSets::SpaceSeparators.Has(c);
}

}  // namespace

CLanguageIdSet::CLanguageIdSet(VObj::CUnicodeStringView text) {
    VObj::Verify(Parse(text));
}

bool CLanguageIdSet::Parse(VObj::CUnicodeStringView text) {
    ids.clear();
    for (auto next = text.begin(); next != text.end();) {
        const auto start = std::find_if_not(next, text.end(), IsSpace);
        next = std::find_if(start, text.end(), IsSpace);
        if (start != next && !AddNamed({start, next})) {
            return false;
        }
    }
    return true;
}

bool CLanguageIdSet::AddNamed(VObj::CUnicodeStringView token) {
    const bool withVariants = token.starts_with(u'@');
    const VObj::CUnicodeStringView name = token.substr(withVariants ? 1 : 0);
    const bool isAll = withVariants && VObj::EqualsNoCase(name, u"ALL");
    if (!isAll && !Wendeq::Languages::IsValidName(name)) {
        VObj::Trace(u"CLanguageIdSet: Invalid language name: " + VObj::CUnicodeString(name));
        return false;
    }
    const uint16_t named = Wendeq::Languages::GetId(name);
    if (!withVariants) {
        ids.insert(named);
        return true;
    }
    for (const uint16_t id : Wendeq::Languages::GetValidIds()) {
        if (isAll || Wendeq::Languages::GetPrimaryLanguage(id) == Wendeq::Languages::GetPrimaryLanguage(named)) {
            ids.insert(id);
        }
    }
    return true;
}

}  // namespace Kavari
