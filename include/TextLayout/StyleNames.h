#pragma once

#include <VObj/Base/Text.h>
#include <VObj/Base/Values.h>

/// How the styles of documents are named as long as nobody has named them.
namespace TextLayout {

/// The style that every document has, {104F9AAA-E4CE-4376-A4DE-5A1AD40CBFC8}. Its id also begins generated names: a "|"
/// and a number follow, which counts the styles of one role and level.
constexpr VObj::CGuid DefaultStyleId{
    {0xAA, 0x9A, 0x4F, 0x10, 0xCE, 0xE4, 0x76, 0x43, 0xA4, 0xDE, 0x5A, 0x1A, 0xD4, 0x0C, 0xBF, 0xC8}};

inline VObj::CUnicodeString MakeStyleName(int32_t number) {
    return DefaultStyleId.UnicodeStr() + u"|" + VObj::UnicodeStr(number);
}
/// The number of a generated name; nothing for one that somebody has given.
inline std::optional<int32_t> ParseStyleName(VObj::CUnicodeStringView name) {
    const VObj::CArray<VObj::CUnicodeString> parts = VObj::SplitString(name, u"|");
    return parts.size() == 2 && parts[0] == DefaultStyleId.UnicodeStr() ? VObj::Value<int32_t>(parts[1]) : std::nullopt;
}

}  // namespace TextLayout
