#pragma once

#include <Kavari/Color.h>

#include <VObj/Base/Enum.h>
#include <VObj/Base/Rational.h>
#include <VObj/Base/Values.h>

/// How single values are written as text, in settings and in option files alike. A text that is no
/// such value reads as nothing.
namespace Kavari {

template <class T>
struct TValueText;

template <class T>
struct TNumberText {
    static VObj::CUnicodeString Write(const T& value) { return VObj::UnicodeStr(static_cast<int64_t>(value)); }
    static std::optional<T> Read(VObj::CUnicodeStringView text) { return VObj::Value<T>(text); }
};

template <>
struct TValueText<int32_t> : TNumberText<int32_t> {
    static constexpr VObj::CUnicodeStringView TypeName = u"int";
};
template <>
struct TValueText<uint32_t> : TNumberText<uint32_t> {
    static constexpr VObj::CUnicodeStringView TypeName = u"unsigned int";
};
template <>
struct TValueText<uint16_t> : TNumberText<uint16_t> {
    static constexpr VObj::CUnicodeStringView TypeName = u"unsigned short";
};

template <>
struct TValueText<uint8_t> {
    static constexpr VObj::CUnicodeStringView TypeName = u"unsigned char";
    static VObj::CUnicodeString Write(uint8_t value) { return TValueText<uint16_t>::Write(value); }
    static std::optional<uint8_t> Read(VObj::CUnicodeStringView text) {
        const auto read = TValueText<uint16_t>::Read(text);
        return read && *read <= UINT8_MAX ? std::optional(static_cast<uint8_t>(*read)) : std::nullopt;
    }
};

template <>
struct TValueText<CColor> {
    static constexpr VObj::CUnicodeStringView TypeName = u"unsigned long";
    static VObj::CUnicodeString Write(CColor value) { return TValueText<uint32_t>::Write(value.value); }
    static std::optional<CColor> Read(VObj::CUnicodeStringView text) {
        const auto read = TValueText<uint32_t>::Read(text);
        return read ? std::optional(CColor{*read}) : std::nullopt;
    }
};

template <>
struct TValueText<bool> {
    static constexpr VObj::CUnicodeStringView TypeName = u"bool";
    static VObj::CUnicodeString Write(bool value) { return VObj::UnicodeStr(value); }
    static std::optional<bool> Read(VObj::CUnicodeStringView text) { return VObj::Value<bool>(text); }
};

template <>
struct TValueText<VObj::CUnicodeString> {
    static constexpr VObj::CUnicodeStringView TypeName = u"CUnicodeString";
    static VObj::CUnicodeString Write(const VObj::CUnicodeString& value) { return value; }
    static std::optional<VObj::CUnicodeString> Read(VObj::CUnicodeStringView text) {
        return VObj::CUnicodeString(text);
    }
};

/// A character is written as its code, of at least two digits, and read as that or as itself.
template <>
struct TValueText<char16_t> {
    static constexpr VObj::CUnicodeStringView TypeName = u"wchar_t";
    static VObj::CUnicodeString Write(char16_t value) {
        return (value < 10 ? u"0" : u"") + VObj::UnicodeStr(int32_t{value});
    }
    static std::optional<char16_t> Read(VObj::CUnicodeStringView text) {
        if (text.size() == 1) {
            return text.front();
        }
        const auto code = VObj::Value<uint16_t>(text);
        return code ? std::optional(static_cast<char16_t>(*code)) : std::nullopt;
    }
};

/// As in "3/4".
template <>
struct TValueText<VObj::rational> {
    static VObj::CUnicodeString Write(const VObj::rational& value) {
        return VObj::UnicodeStr(value.Numerator()) + u"/" + VObj::UnicodeStr(value.Denominator());
    }
    static std::optional<VObj::rational> Read(VObj::CUnicodeStringView text) {
        const std::size_t bar = std::min(text.find(u'/'), text.size());
        const auto numerator = VObj::Value<int32_t>(text.substr(0, bar));
        const auto denominator = VObj::Value<int32_t>(text.substr(std::min(bar + 1, text.size())));
        return numerator && denominator && *denominator > 0 ? std::optional(VObj::rational(*numerator, *denominator))
                                                            : std::nullopt;
    }
};

/// Records of plain 32-bit numbers.
template <class T>
struct TNumbersText {
    using Numbers = std::array<int32_t, sizeof(T) / sizeof(int32_t)>;
    static VObj::CUnicodeString Write(const T& value) { return VObj::NumbersToText(std::bit_cast<Numbers>(value)); }
    static std::optional<T> Read(VObj::CUnicodeStringView text) {
        Numbers numbers{};
        return VObj::TextToNumbers(text, numbers) ? std::optional(std::bit_cast<T>(numbers)) : std::nullopt;
    }
};

template <>
struct TValueText<VObj::CSize> : TNumbersText<VObj::CSize> {
    static constexpr VObj::CUnicodeStringView TypeName = u"CSize";
};
template <>
struct TValueText<VObj::CPoint> : TNumbersText<VObj::CPoint> {
    static constexpr VObj::CUnicodeStringView TypeName = u"CPoint";
};
template <>
struct TValueText<VObj::CRect> : TNumbersText<VObj::CRect> {
    static constexpr VObj::CUnicodeStringView TypeName = u"CRect";
};
template <>
struct TValueText<VObj::CInterval> : TNumbersText<VObj::CInterval> {
    static constexpr VObj::CUnicodeStringView TypeName = u"CInterval";
};

/// By name; a value without one is written as the empty text.
template <VObj::NamedEnum T>
struct TValueText<T> {
    static constexpr VObj::CUnicodeStringView TypeName = VObj::EnumInfo<T>::TypeName;
    static VObj::CUnicodeString Write(T value) { return VObj::CUnicodeString(VObj::EnumValueToName(value)); }
    static std::optional<T> Read(VObj::CUnicodeStringView text) { return VObj::EnumNameToValue<T>(text); }
};

}  // namespace Kavari
