#pragma once

#include <VObj/Base/Text.h>

namespace Wendeq {

/// A set of characters, written as a text in which "a-z" stands for all from a to z; "-" itself
/// stands first. A set needs no construction and may be asked before `main` runs.
class CCharacterSet {
public:
    constexpr CCharacterSet(const char16_t* characters, const char16_t* moreCharacters = u"") noexcept
        : first(characters), second(moreCharacters) {}

    constexpr bool Has(char16_t c) const noexcept { return IsListed(first, c) || IsListed(second, c); }

private:
    VObj::CUnicodeStringView first;
    VObj::CUnicodeStringView second;

    static constexpr bool IsListed(VObj::CUnicodeStringView list, char16_t c) noexcept {
        while (!list.empty()) {
            const bool isRange = list.size() > 2 && list[1] == u'-';
            const char16_t last = isRange ? list[2] : list[0];
            if (list[0] <= c && c <= last) {
                return true;
            }
            list.remove_prefix(isRange ? 3 : 1);
        }
        return false;
    }
};

}  // namespace Wendeq
