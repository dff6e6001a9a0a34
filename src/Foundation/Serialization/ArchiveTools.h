#pragma once

#include <VObj/Archive/Archive.h>

/// What every stored format uses on top of the archive's own encodings.
namespace Kavari {

/// A text as an 8-bit string in UTF-8.
void SerializeUtf8String(VObj::CArchive& archive, VObj::CUnicodeString& text);

}  // namespace Kavari
