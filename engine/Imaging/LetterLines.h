#pragma once

#include "Imaging/Pix.h"

namespace Image {

/// The feet of a line's letters, from left to right.
using CLetterLine = VObj::CArray<VObj::CPoint>;

/// That tell how their line runs.
constexpr std::size_t FewestLetters = 5;

struct CLetterLines {
    VObj::CArray<CLetterLine> lines;
    /// Of most letters.
    int32_t height = 0;
};

/// The lines of text on a page whose lines may be bent. Those of fewer letters are left out.
CLetterLines FindLetterLines(PIX* ink, std::size_t fewestLetters);

}  // namespace Image
