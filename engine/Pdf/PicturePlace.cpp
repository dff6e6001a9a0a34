#include "Pdf/PicturePlace.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace PdfService {

/// How a picture is turned and mirrored that the matrix puts on a page, itself turned by some quarters to be shown. As
/// cameras count, from 1 to 8; 0 when it is neither upright nor on its side.
static int32_t FindOrientation(const QPDFMatrix& m, int32_t turns) {
    const double determinant = m.a * m.d - m.b * m.c;
    const double across = std::hypot(m.a, m.b);
    const double up = std::hypot(m.c, m.d);
    // Where the page's right and lower sides, as shown, lie in the picture.
    constexpr std::array<std::array<int32_t, 2>, 4> directions{{{1, 0}, {0, 1}, {-1, 0}, {0, -1}}};
    const auto toPicture = [&](std::array<int32_t, 2> side) {
        const double x = (m.d * side[0] - m.c * side[1]) / determinant * across;
        const double y = -(m.a * side[1] - m.b * side[0]) / determinant * up;
        return std::array{static_cast<int32_t>(std::lround(x)), static_cast<int32_t>(std::lround(y))};
    };
    const auto right = toPicture(directions[static_cast<std::size_t>(turns)]);
    const auto down = toPicture(directions[static_cast<std::size_t>((turns + 3) % 4)]);
    constexpr std::array<std::array<int32_t, 4>, 8> orientations{{{1, 0, 0, 1},
                                                                  {-1, 0, 0, 1},
                                                                  {-1, 0, 0, -1},
                                                                  {1, 0, 0, -1},
                                                                  {0, 1, 1, 0},
                                                                  {0, -1, 1, 0},
                                                                  {0, -1, -1, 0},
                                                                  {0, 1, -1, 0}}};
    const auto found = std::ranges::find(orientations, std::array{right[0], right[1], down[0], down[1]});
    return found != orientations.end() ? static_cast<int32_t>(found - orientations.begin()) + 1 : 0;
}

std::optional<CPagePicture> FindPicturePlace(QPDFObjectHandle image, const QPDFMatrix& m, const CBox& box,
                                             int32_t turns) {
    const double columns = image.getDict().getKey("/Width").getNumericValue();
    const double rows = image.getDict().getKey("/Height").getNumericValue();
    const double determinant = m.a * m.d - m.b * m.c;
    const double across = std::hypot(m.a, m.b);
    const double up = std::hypot(m.c, m.d);
    const bool isUpright = std::abs(m.b) < 0.001 * across && std::abs(m.c) < 0.001 * up;
    const bool isOnItsSide = std::abs(m.a) < 0.001 * across && std::abs(m.d) < 0.001 * up;
    if (!(columns >= 1 && rows >= 1) || determinant == 0 || (!isUpright && !isOnItsSide)) {
        return std::nullopt;
    }
    // From the page to the picture's pixels, whose rows count from above.
    const auto toPixels = [&](double x, double y) {
        x -= m.e;
        y -= m.f;
        return std::array{std::clamp(columns * (m.d * x - m.c * y) / determinant, 0.0, columns),
                          std::clamp(rows * (1 - (m.a * y - m.b * x) / determinant), 0.0, rows)};
    };
    const auto first = toPixels(box.llx, box.lly);
    const auto second = toPixels(box.urx, box.ury);
    const int32_t orientation = FindOrientation(m, turns);
    if (orientation == 0) {
        return std::nullopt;
    }
    return CPagePicture{.image = image,
                        .exifOrientation = orientation,
                        .left = std::min(first[0], second[0]),
                        .top = std::min(first[1], second[1]),
                        .right = std::max(first[0], second[0]),
                        .bottom = std::max(first[1], second[1]),
                        .horizontalResolution = 72 * columns / across,
                        .verticalResolution = 72 * rows / up};
}

}  // namespace PdfService
