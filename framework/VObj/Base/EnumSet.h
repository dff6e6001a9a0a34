#pragma once

#include <VObj/Base/Text.h>

#include <algorithm>
#include <array>
#include <bit>
#include <concepts>
#include <initializer_list>
#include <type_traits>

namespace VObj {

/// A value's name. Several names may stand for one value; the first one is written.
template <class T>
struct CEnumName {
    T value;
    CUnicodeStringView name;
};

/// What the engine knows of an enumeration: `Count`, values running from 0 to Count - 1, and for
/// one declared with VOBJ_ENUM (Enum.h) also `TypeName` and `Names`.
template <class T>
struct EnumInfo;

template <class T>
requires requires(T value) {
    EnumInfoOf(value);
}
struct EnumInfo<T> : std::remove_pointer_t<decltype(EnumInfoOf(T{}))> {};

template <class T>
concept CountedEnum = std::is_enum_v<T> && requires {
    { EnumInfo<T>::Count } -> std::convertible_to<int>;
};

/// A set of values of an enumeration, in as many 32-bit words as its count needs. Any value that
/// has a place in those words may be a member, also one that the enumeration does not name.
template <CountedEnum T>
class CEnumSet {
public:
    /// At least one: a set over an enumeration without values has a stored form as well.
    static constexpr int WordCount = std::max(1, (EnumInfo<T>::Count + 31) / 32);
    static constexpr int Places = WordCount * 32;
    using Words = std::array<uint32_t, WordCount>;

    constexpr CEnumSet() noexcept = default;
    constexpr CEnumSet(std::initializer_list<T> members) noexcept {
        for (const T member : members) {
            Add(member);
        }
    }
    static constexpr CEnumSet FromWords(const Words& words) noexcept {
        CEnumSet result;
        result.words = words;
        return result;
    }
    /// Every value that the enumeration counts.
    static constexpr CEnumSet All() noexcept {
        CEnumSet result;
        for (int value = 0; value < EnumInfo<T>::Count; ++value) {
            result.Add(static_cast<T>(value));
        }
        return result;
    }

    constexpr bool Has(T member) const noexcept { return HasPlace(member) && (words[Word(member)] & Bit(member)) != 0; }
    constexpr CEnumSet& Add(T member) noexcept {
        if (HasPlace(member)) {
            words[Word(member)] |= Bit(member);
        }
        return *this;
    }
    constexpr CEnumSet& Remove(T member) noexcept {
        if (HasPlace(member)) {
            words[Word(member)] &= ~Bit(member);
        }
        return *this;
    }
    constexpr CEnumSet& Set(T member, bool present) noexcept { return present ? Add(member) : Remove(member); }

    constexpr bool IsEmpty() const noexcept { return *this == CEnumSet{}; }
    constexpr int Size() const noexcept {
        int size = 0;
        for (const uint32_t word : words) {
            size += std::popcount(word);
        }
        return size;
    }
    constexpr bool Includes(const CEnumSet& other) const noexcept { return (other - *this).IsEmpty(); }
    constexpr bool Intersects(const CEnumSet& other) const noexcept { return !(*this & other).IsEmpty(); }
    constexpr const Words& GetWords() const noexcept { return words; }

    /// Calls the function with each member in ascending order.
    template <class Function>
    constexpr void ForEach(Function&& function) const {
        for (int i = 0; i < WordCount; ++i) {
            for (uint32_t rest = words[static_cast<std::size_t>(i)]; rest != 0; rest &= rest - 1) {
                function(static_cast<T>(i * 32 + std::countr_zero(rest)));
            }
        }
    }

    friend constexpr CEnumSet operator|(const CEnumSet& a, const CEnumSet& b) noexcept {
        return Combine(a, b, [](uint32_t x, uint32_t y) { return x | y; });
    }
    friend constexpr CEnumSet operator&(const CEnumSet& a, const CEnumSet& b) noexcept {
        return Combine(a, b, [](uint32_t x, uint32_t y) { return x & y; });
    }
    friend constexpr CEnumSet operator-(const CEnumSet& a, const CEnumSet& b) noexcept {
        return Combine(a, b, [](uint32_t x, uint32_t y) { return x & ~y; });
    }
    friend constexpr bool operator==(const CEnumSet&, const CEnumSet&) noexcept = default;

private:
    Words words{};

    static constexpr bool HasPlace(T member) noexcept {
        const auto value = static_cast<int64_t>(member);
        return value >= 0 && value < Places;
    }
    static constexpr std::size_t Word(T member) noexcept { return static_cast<std::size_t>(member) / 32; }
    static constexpr uint32_t Bit(T member) noexcept { return 1u << (static_cast<uint32_t>(member) % 32); }
    template <class Operation>
    static constexpr CEnumSet Combine(const CEnumSet& a, const CEnumSet& b, Operation operation) noexcept {
        CEnumSet result;
        for (std::size_t i = 0; i < a.words.size(); ++i) {
            result.words[i] = operation(a.words[i], b.words[i]);
        }
        return result;
    }
};

}  // namespace VObj
