#pragma once

#include <VObj/Base/Text.h>

/// Any text in the characters that XML and JSON can both hold. A 16-bit unit that they cannot, such
/// as a control character or half of a surrogate pair, becomes "␛" and its code, as in "␛0007"; so
/// does "␛" itself.
namespace Kavari {

VObj::CUnicodeString EscapeText(VObj::CUnicodeStringView text);
/// A "␛" without a code stands for itself.
VObj::CUnicodeString UnescapeText(VObj::CUnicodeString text);

}  // namespace Kavari
