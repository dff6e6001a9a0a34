#pragma once

#include <VObj/Base/Api.h>

#include <concepts>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

/// Text is held in 16-bit units; files and file names are UTF-8. Any sequence of 16-bit units, also
/// one with unpaired surrogates, survives the way to UTF-8 and back.
namespace VObj {

using CUnicodeString = std::u16string;
using CUnicodeStringView = std::u16string_view;
using CString = std::string;
template <class T>
using CArray = std::vector<T>;

VOBJ_API CString ToUtf8(CUnicodeStringView text);
/// Bytes that are no UTF-8 become U+FFFD.
VOBJ_API CUnicodeString FromUtf8(std::string_view bytes);
/// Nothing when the bytes are no UTF-8.
VOBJ_API std::optional<CUnicodeString> TryFromUtf8(std::string_view bytes);

/// Code pages by their numbers: 1200 and 1201 UTF-16 little- and big-endian, 65001 UTF-8, 0 the
/// system's own, which is UTF-8. Nothing when the code page is unknown or cannot hold the text.
VOBJ_API std::optional<CString> ToCodePage(CUnicodeStringView text, uint32_t codePage);
VOBJ_API std::optional<CUnicodeString> FromCodePage(std::string_view bytes, uint32_t codePage);

/// Decimal digits; a bool is "true" or "false".
template <std::integral T>
CUnicodeString UnicodeStr(T value) {
    if constexpr (std::same_as<T, bool>) {
        return value ? u"true" : u"false";
    } else {
        return FromUtf8(std::to_string(value));
    }
}
/// The shortest text that reads back as the same number.
VOBJ_API CUnicodeString UnicodeStr(double value);

/// Reads the whole text as one value; nothing when it is none or out of range.
template <class T>
std::optional<T> Value(CUnicodeStringView text);
template <>
VOBJ_API std::optional<int32_t> Value(CUnicodeStringView text);
template <>
VOBJ_API std::optional<int64_t> Value(CUnicodeStringView text);
template <>
VOBJ_API std::optional<uint32_t> Value(CUnicodeStringView text);
template <>
VOBJ_API std::optional<uint16_t> Value(CUnicodeStringView text);
template <>
VOBJ_API std::optional<double> Value(CUnicodeStringView text);
/// "true", "false", "1" and "0", in any case.
template <>
VOBJ_API std::optional<bool> Value(CUnicodeStringView text);

enum class EEmptyParts { Drop, Keep };
VOBJ_API CArray<CUnicodeString> SplitString(CUnicodeStringView text, CUnicodeStringView separator,
                                            EEmptyParts emptyParts = EEmptyParts::Drop);
/// The texts of the items with the separator between them.
template <class Items, class GetText = std::identity>
CUnicodeString JoinStrings(const Items& items, CUnicodeStringView separator, GetText getText = {}) {
    CUnicodeString text;
    bool isFirst = true;
    for (const auto& item : items) {
        text.append(std::exchange(isFirst, false) ? CUnicodeStringView() : separator).append(getText(item));
    }
    return text;
}

/// The characters that Unicode counts as white space.
constexpr CUnicodeStringView WhiteSpace =
    u"\t\n\v\f\r \u0085\u00A0\u1680\u2000\u2001\u2002\u2003\u2004\u2005\u2006\u2007\u2008\u2009\u200A\u2028\u2029"
    u"\u202F\u205F\u3000";
/// The text without the white space at its ends.
VOBJ_API CUnicodeStringView Trim(CUnicodeStringView text);

/// Compares Latin letters without regard to case.
VOBJ_API bool EqualsNoCase(CUnicodeStringView a, CUnicodeStringView b);

/// The text with its places "%0", "%1" and "%2" filled in.
VOBJ_API CUnicodeString SubstParam(CUnicodeStringView text, std::span<const CUnicodeString> parameters);

}  // namespace VObj
