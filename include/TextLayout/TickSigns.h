#pragma once

namespace TextLayout {

/// What forms have to tick. These circles are as large as letters, and no bullets.
inline constexpr char16_t EmptyTickBox = u'\u2610';
inline constexpr char16_t TickedTickBox = u'\u2612';
inline constexpr char16_t EmptyTickCircle = u'\u25EF';
inline constexpr char16_t TickedTickCircle = u'\u25C9';

constexpr bool IsTickSign(char16_t unit) {
    return (unit >= EmptyTickBox && unit <= TickedTickBox) || unit == EmptyTickCircle || unit == TickedTickCircle;
}

}  // namespace TextLayout
