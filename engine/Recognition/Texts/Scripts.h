#pragma once

#include <Kavari/OptionEnums.h>

/// How scripts are written. They are told by the numbers of Kavari::TTextGraphicsType.
namespace Recognition {

/// Whether its letters stand from right to left.
inline bool RunsToLeft(int32_t script) {
    using enum Kavari::TTextGraphicsType;
    const auto type = static_cast<Kavari::TTextGraphicsType>(script);
    return type == Hebrew || type == Arabic;
}

/// Whether its letters fill squares, and may run downwards.
inline bool HasSquareLetters(int32_t script) {
    using enum Kavari::TTextGraphicsType;
    const auto type = static_cast<Kavari::TTextGraphicsType>(script);
    return type == Japanese || type == Chinese || type == Korean;
}

/// Whether a point has as much room in its fonts as a figure, which looks like a blank.
inline bool HasWideMarks(int32_t script) {
    using enum Kavari::TTextGraphicsType;
    const auto type = static_cast<Kavari::TTextGraphicsType>(script);
    return type == Japanese || type == Chinese;
}

/// Whether it has letters that stand beside each other from left to right, and blanks between words.
inline bool HasLettersApart(int32_t script) {
    using enum Kavari::TTextGraphicsType;
    const auto type = static_cast<Kavari::TTextGraphicsType>(script);
    return type == Latin || type == Vietnamese || type == Cyrillic || type == Greek || type == Armenian ||
           type == Georgian;
}

}  // namespace Recognition
