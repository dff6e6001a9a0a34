#pragma once

#include <cstdint>
#include <span>

namespace Kavari {

/// Tells what flags of one kind mean in another.
struct CFlagTranslationTable {
    struct CPair {
        uint32_t sourceMask;
        uint32_t targetBits;
    };

    std::span<const CPair> pairs;
    /// Source flags that count when they are not set.
    uint32_t inverted = 0;

    /// The target bits of all pairs of which any source flag counts.
    constexpr uint32_t Translate(uint32_t flags) const noexcept {
        uint32_t translated = 0;
        for (const auto& [sourceMask, targetBits] : pairs) {
            translated |= ((flags ^ inverted) & sourceMask) != 0 ? targetBits : 0;
        }
        return translated;
    }
};

}  // namespace Kavari
