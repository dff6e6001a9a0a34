#pragma once

#include <VObj/Base/Text.h>

namespace Wendeq {

/// A set of characters, written as a text in which "a-z" stands for all from a to z; "-" itself
/// stands first. A set needs no construction and may be asked before `main` runs.
class CCharacterSet {
public:
    constexpr CCharacterSet(const char16_t* characters, const char16_t* moreCharacters = u"") noexcept
        : first(characters), second(moreCharacters) {}

    constexpr bool Has(char16_t c) const noexcept {
        return HasRange([&](char16_t begin, char16_t end) { return begin <= c && c <= end; });
    }
    VObj::CUnicodeString GetCharacters() const {
        VObj::CUnicodeString characters;
        HasRange([&](int32_t begin, int32_t end) {
            for (int32_t c = begin; c <= end; ++c) {
                characters += static_cast<char16_t>(c);
            }
            return false;
        });
        return characters;
    }

private:
    VObj::CUnicodeStringView first;
    VObj::CUnicodeStringView second;

    /// Asks for one range after another until the answer is true.
    template <class Predicate>
    constexpr bool HasRange(Predicate&& predicate) const {
        for (VObj::CUnicodeStringView list : {first, second}) {
            while (!list.empty()) {
                const bool isRange = list.size() > 2 && list[1] == u'-';
                if (predicate(list[0], isRange ? list[2] : list[0])) {
                    return true;
                }
                list.remove_prefix(isRange ? 3 : 1);
            }
        }
        return false;
    }
};

}  // namespace Wendeq
