#pragma once

#include "Wendeq/CharacterSet.h"

namespace Wendeq {

namespace LettersSets {
/// Blanks of every width.
constexpr CCharacterSet SpaceSeparators{u"\u0020\u00A0\u1680\u2000-\u200A\u202F\u205F\u3000"};
}  // namespace LettersSets

namespace Unicode {
/// The letters that a UTF-8 text names, separated by blanks, each as one character of the result: a
/// Latin letter by itself, a Cyrillic one after "_" ("_Е:" with its dots), others by their names,
/// such as "Alpha", "sigma1", "ar_Ye" and "memf". An unknown name is an internal error.
VOBJ_API VObj::CUnicodeString CreateSetFromNames(std::string_view names);
}  // namespace Unicode

}  // namespace Wendeq
