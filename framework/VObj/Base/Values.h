#pragma once

#include <VObj/Base/Text.h>

#include <array>
#include <compare>
#include <map>
#include <optional>

/// The small values that records are made of. Each stores its fields in the order declared here.
namespace VObj {

/// Keyed collections are ordered by key, so equal maps store equal bytes.
template <class Key, class T>
using CMap = std::map<Key, T, std::less<>>;
template <class T>
using COptional = std::optional<T>;

struct CPoint {
    int32_t x = 0;
    int32_t y = 0;
    friend auto operator<=>(const CPoint&, const CPoint&) = default;
};

struct CSize {
    int32_t width = 0;
    int32_t height = 0;
    friend auto operator<=>(const CSize&, const CSize&) = default;
};

/// Covers left <= x < right and top <= y < bottom.
struct CRect {
    int32_t left = 0;
    int32_t top = 0;
    int32_t right = 0;
    int32_t bottom = 0;

    bool IsEmpty() const noexcept { return left >= right || top >= bottom; }
    bool IncludesRect(const CRect& other) const noexcept {
        return left <= other.left && top <= other.top && other.right <= right && other.bottom <= bottom;
    }
    friend auto operator<=>(const CRect&, const CRect&) = default;
};

/// Covers begin <= x < end.
struct CInterval {
    int32_t begin = 0;
    int32_t end = 0;
    friend auto operator<=>(const CInterval&, const CInterval&) = default;
};

/// Nanoseconds since 1970 UTC by the wall clock; 0 is no time.
struct VOBJ_API CTime {
    int64_t nanoseconds = 0;

    static CTime GetTickCount();
    bool IsNull() const noexcept { return nanoseconds == 0; }
    friend auto operator<=>(const CTime&, const CTime&) = default;
};

/// 16 bytes in the layout {32-bit, 16-bit, 16-bit, 8 bytes}, little-endian. All zeros is none.
struct VOBJ_API CGuid {
    std::array<uint8_t, 16> bytes{};

    /// A new random one.
    static CGuid Create();
    /// Reads the braced form, in either case; nothing for any other text.
    static std::optional<CGuid> Parse(CUnicodeStringView text);
    /// "{XXXXXXXX-XXXX-XXXX-XXXX-XXXXXXXXXXXX}" in upper case. It also names files.
    CUnicodeString UnicodeStr() const;

    bool IsNull() const noexcept { return *this == CGuid{}; }
    friend auto operator<=>(const CGuid&, const CGuid&) = default;
};

/// Numbers as text, "[10, 20]", and back; blanks may stand anywhere between them.
VOBJ_API CUnicodeString NumbersToText(std::span<const int32_t> numbers);
/// False, and nothing changed, unless the text holds exactly that many numbers.
VOBJ_API bool TextToNumbers(CUnicodeStringView text, std::span<int32_t> numbers);

}  // namespace VObj
