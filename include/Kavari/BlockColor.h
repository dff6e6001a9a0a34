#pragma once

#include <VObj/Archive/Archive.h>

namespace Kavari {

/// The colour of a block, of a page's ground or of a fill. All that is asked of a colour follows from its value: red in
/// the lowest byte, then green, then blue.
struct CBlockColor {
    uint32_t value = 0;

    static constexpr CBlockColor FromChannels(uint8_t red, uint8_t green, uint8_t blue) {
        return {red | uint32_t{green} << 8 | uint32_t{blue} << 16};
    }
    static constexpr CBlockColor FromGray(uint8_t level) { return FromChannels(level, level, level); }

    constexpr uint8_t Red() const { return value & 0xFF; }
    constexpr uint8_t Green() const { return value >> 8 & 0xFF; }
    constexpr uint8_t Blue() const { return value >> 16 & 0xFF; }
    constexpr uint8_t Luminance() const {
        return static_cast<uint8_t>((9798 * Red() + 19235 * Green() + 3735 * Blue() + 16384) >> 15);
    }
    constexpr uint8_t Darkness() const { return 255 - Luminance(); }
    constexpr bool IsLight() const { return Darkness() < 127; }
    constexpr bool IsGray() const { return Red() == Green() && Green() == Blue(); }

    /// The value alone.
    void Serialize(VObj::CArchive& archive) { archive.Serialize(value); }
    friend constexpr auto operator<=>(CBlockColor, CBlockColor) = default;
};

constexpr CBlockColor BlackColor{0x000000};
constexpr CBlockColor WhiteColor{0xFFFFFF};
/// Stands for no colour.
constexpr CBlockColor NoColor{0xFEFFFFFF};

}  // namespace Kavari
