#pragma once

#include <array>

namespace Image {

/// A projective change of points: x' = (m0 x + m1 y + m2) / (m6 x + m7 y + m8), and y' with the second row.
using CMatrix = std::array<double, 9>;
constexpr CMatrix Identity{1, 0, 0, 0, 1, 0, 0, 0, 1};

}  // namespace Image
