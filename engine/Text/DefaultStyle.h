#pragma once

#include <VObj/Base/Values.h>

namespace TextLayout {

/// The style that every document has, {104F9AAA-E4CE-4376-A4DE-5A1AD40CBFC8}. Names of styles begin with it as long as
/// nobody else has named them, then "|" and a number.
constexpr VObj::CGuid DefaultStyleId{
    {0xAA, 0x9A, 0x4F, 0x10, 0xCE, 0xE4, 0x76, 0x43, 0xA4, 0xDE, 0x5A, 0x1A, 0xD4, 0x0C, 0xBF, 0xC8}};

}  // namespace TextLayout
