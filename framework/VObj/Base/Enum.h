#pragma once

#include <VObj/Base/EnumSet.h>

#include <algorithm>

/// Enumerations whose values have names in settings and option files, each written once:
///
///     VOBJ_ENUM(TExportPageOrientation, 4, Portrait, Landscape, Auto, MostFrequent);
///     VOBJ_ENUM(TTextType, 13, Normal, Typewriter, Fax, Matrix, Index = 5, Ocr_A);
///
/// The number is the count of values, named or not; the list is that of the enumerators, in the
/// order in which the names are listed. An enumerator that repeats a value is a second name, which
/// is read but never written. Names that are no identifiers are given apart:
///
///     enum class TDetectionMode : int32_t { Normal, Fast, Thorough };
///     VOBJ_ENUM_NAMES(TDetectionMode, 3, "Normal, Fast, Thorough ");
namespace VObj {

namespace Detail {

/// Reads one enumerator, as in " Index = 5", off the front of the list. What it cannot read does
/// not compile.
template <class T>
consteval CEnumName<T> TakeEnumerator(CUnicodeStringView& list, int32_t following) {
    CUnicodeStringView name = list.substr(0, list.find(u','));
    list.remove_prefix(std::min(name.size() + 1, list.size()));
    name.remove_prefix(name.find_first_not_of(u' '));
    int32_t value = following;
    if (const std::size_t assigned = name.find(u" = "); assigned != CUnicodeStringView::npos) {
        value = 0;
        for (const char16_t digit : name.substr(assigned + 3)) {
            value = digit >= u'0' && digit <= u'9' ? value * 10 + (digit - u'0') : throw "not a plain number";
        }
        name = name.substr(0, assigned);
    }
    return {static_cast<T>(value), name};
}

template <class T, int ValueCount, std::size_t NameCount>
consteval std::array<CEnumName<T>, NameCount> ParseEnumerators(CUnicodeStringView list) {
    std::array<CEnumName<T>, NameCount> names{};
    int32_t following = 0;
    for (CEnumName<T>& name : names) {
        name = TakeEnumerator<T>(list, following);
        following = static_cast<int32_t>(name.value) + 1;
        if (following > ValueCount) {
            throw "a value beyond the count";
        }
    }
    return names;
}

consteval std::size_t CountEnumerators(CUnicodeStringView list) {
    return list.empty() ? 0 : static_cast<std::size_t>(std::ranges::count(list, u',')) + 1;
}

/// The names are read from the list only where they are used.
template <class T, class EnumText>
struct TNamedEnumInfo : EnumText {
    static constexpr auto Names =
        ParseEnumerators<T, EnumText::Count, CountEnumerators(EnumText::Enumerators)>(EnumText::Enumerators);
};

/// A name may end in a blank, which is written but need not be read.
constexpr CUnicodeStringView WithoutLastBlank(CUnicodeStringView name) {
    return name.substr(0, name.size() - (name.ends_with(u' ') ? 1 : 0));
}

}  // namespace Detail

template <class T>
concept NamedEnum = CountedEnum<T> && requires {
    EnumInfo<T>::Names;
};

/// The value's first name; empty when it has none.
template <NamedEnum T>
constexpr CUnicodeStringView EnumValueToName(T value) {
    const auto& names = EnumInfo<T>::Names;
    const auto found = std::ranges::find(names, value, &CEnumName<T>::value);
    return found != names.end() ? found->name : CUnicodeStringView();
}

/// The value that one of its names, in any case, stands for.
template <NamedEnum T>
std::optional<T> EnumNameToValue(CUnicodeStringView name) {
    for (const CEnumName<T>& entry : EnumInfo<T>::Names) {
        if (EqualsNoCase(Detail::WithoutLastBlank(entry.name), Detail::WithoutLastBlank(name))) {
            return entry.value;
        }
    }
    return std::nullopt;
}

/// Every value that has a name.
template <NamedEnum T>
constexpr CEnumSet<T> NamedValues() {
    CEnumSet<T> values;
    for (const CEnumName<T>& entry : EnumInfo<T>::Names) {
        values.Add(entry.value);
    }
    return values;
}

}  // namespace VObj

#define VOBJ_ENUM(Type, ValueCount, ...)       \
    enum class Type : int32_t { __VA_ARGS__ }; \
    VOBJ_ENUM_NAMES(Type, ValueCount, #__VA_ARGS__)

#define VOBJ_ENUM_NAMES(Type, ValueCount, List)                                  \
    struct Type##Text {                                                          \
        static constexpr int Count = ValueCount;                                 \
        static constexpr VObj::CUnicodeStringView TypeName = u"" #Type;          \
        static constexpr VObj::CUnicodeStringView Enumerators = u"" List;        \
    };                                                                           \
    constexpr VObj::Detail::TNamedEnumInfo<Type, Type##Text>* EnumInfoOf(Type) { \
        return nullptr;                                                          \
    }                                                                            \
    static_assert(true)
