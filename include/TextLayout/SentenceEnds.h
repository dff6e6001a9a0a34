#pragma once

#include <VObj/Base/Text.h>

namespace TextLayout {

/// Whether a sentence ends with a text. Behind a closing quotation mark, it does so only if what is quoted ends, too: a
/// word in quotation marks may stand anywhere.
inline bool EndsSentence(VObj::CUnicodeStringView text) {
    constexpr VObj::CUnicodeStringView ends = u".!?:";
    constexpr VObj::CUnicodeStringView marks = u"\u201D\u00BB\"";
    const bool isQuoted = text.size() > 1 && marks.find(text.back()) != marks.npos;
    const char16_t last = text.empty() ? u'\0' : text[text.size() - (isQuoted ? 2 : 1)];
    return ends.find(last) != ends.npos || (isQuoted && last == u' ');  // which stands before French ones
}

}  // namespace TextLayout
