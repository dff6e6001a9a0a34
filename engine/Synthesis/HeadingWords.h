#pragma once

#include <VObj/Base/Text.h>

/// What the words of a line tell of whether it is a heading.
namespace Synthesis {

/// How many parts a number has such as "2.1" or "3.4.2"; 0 for any other text.
std::size_t CountNumberParts(VObj::CUnicodeStringView text);

/// Neither a heading nor a text: a figure, what ends with a price, and "(3 marks)".
bool IsRemark(VObj::CUnicodeStringView text);

/// "Chapter 1".
bool IsChapterNumber(VObj::CUnicodeStringView text);

/// "in the" goes on in a sentence, other than "a) In the".
bool BeginsSmall(VObj::CUnicodeStringView text);

/// "Present: " and the like.
bool HasLabel(VObj::CUnicodeStringView text);

/// With a postal code or a telephone number. Dates have shorter numbers.
bool HasAddress(VObj::CUnicodeStringView text);

}  // namespace Synthesis
