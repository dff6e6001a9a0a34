#pragma once

#include <VObj/Base/Text.h>

/// What the words of a line tell of whether it is a heading.
namespace Synthesis {

/// How many parts a number has such as "2.1" or "3.4.2"; 0 for any other text.
std::size_t CountNumberParts(VObj::CUnicodeStringView text);

/// "1,204" or "92 %", as on tiles. A year may be a heading.
bool IsFigure(VObj::CUnicodeStringView text);

/// As totals do. Without a sign it may be a version or a paragraph's number; those of dishes stand behind a gap.
bool EndsWithPrice(VObj::CUnicodeStringView text);

/// "Chapter 1".
bool IsChapterNumber(VObj::CUnicodeStringView text);

/// "in the" goes on in a sentence, other than "a) In the".
bool BeginsSmall(VObj::CUnicodeStringView text);

/// "Present: " and the like.
bool HasLabel(VObj::CUnicodeStringView text);

/// With a postal code or a telephone number. Dates have shorter numbers.
bool HasAddress(VObj::CUnicodeStringView text);

}  // namespace Synthesis
