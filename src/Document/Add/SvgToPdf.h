#pragma once

#include <VObj/Base/Text.h>

namespace Kavari {

/// By the extension.
bool IsSvgFile(VObj::CUnicodeStringView path);
/// Makes a temporary PDF file of the drawing, which is the caller's to delete.
VObj::CUnicodeString ConvertSvgToPdf(VObj::CUnicodeStringView path);

}  // namespace Kavari
