/*
 * Picks out the shapes on a page that are arrows or right-pointing triangles, and gives each as a
 * letter with its rectangle. Both searches first drop specks and shapes taller than the
 * resolution, then try the size, which costs little, and only then cut out a shape and measure its
 * outline. What passes must also stand among other shapes as a letter of a line does, which both
 * ask of the same helper with their own limit of height.
 */
#include "Recognition/Texts/Arrows.h"

#include "Recognition/Page/Shapes.h"
#include "Text/LineLooks.h"

#include <algorithm>

namespace Recognition {

namespace {

/// Whether a sign is a thin shaft at half its height with a head at its right end.
bool PointsRight(PIX* sign) {
    const int32_t width = pixGetWidth(sign);
    const int32_t height = pixGetHeight(sign);
    VObj::CArray<VObj::CInterval> columns;  // from the top of their ink to its end
    for (int32_t x = 0; x < width; ++x) {
        const VObj::CRect ink = FindInked(sign, {x, 0, x + 1, height});
        columns.push_back({ink.top, ink.bottom});
    }
    const auto getLength = [](const VObj::CInterval& column) { return column.end - column.begin; };
    const auto isThin = [&](const VObj::CInterval& column) { return getLength(column) * 5 <= 2 * height; };
    // Aside is a thin column whose middle is over a sixth of the height from the sign's: at height
    // 30, ink from 2 to 6 is, from 13 to 17 is not.
    const auto isAside = [&](const VObj::CInterval& column) {
        return isThin(column) && std::abs(column.begin + column.end - height) * 3 > height;
    };
    const auto widest = std::ranges::max_element(columns, {}, getLength);
    // The head runs from the first column that is not thin to the right edge, the tip from the
    // first thin one after the widest. With 40 columns and a head of 15, the widest may lie up to
    // 6 behind the shaft, and the tip takes 3 to 12.
    const auto shaftEnd = std::ranges::find_if_not(columns, isThin);
    const auto tip = std::find_if(widest, columns.end(), isThin);
    const std::ptrdiff_t head = columns.end() - shaftEnd;
    const std::ptrdiff_t tipLength = columns.end() - tip;
    // A round letter that touches a dash is as wide in its middle, and has no tip.
    return std::ranges::none_of(columns, isAside) && getLength(*widest) * 5 >= 4 * height && head * 5 <= 3 * width &&
           (widest - shaftEnd) * 5 <= 2 * head && tipLength * 5 >= head && tipLength * 10 <= 3 * width;
}

/// Whether letters stand at both sides of a sign or at one, and it is so much lower than capitals, in percent, above
/// their baseline.
bool StandsInLine(const VObj::CRect& sign, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution,
                  int32_t highest) {
    constexpr std::size_t fewest = 3;
    // A strip one pixel high through the sign's middle, so that only shapes which cross that
    // height count as neighbours.
    const VObj::CRect around{sign.left - resolution, MiddleOf(sign).y, sign.right + resolution, MiddleOf(sign).y + 1};
    VObj::CArray<int32_t> heights;
    VObj::CArray<int32_t> bottoms;
    for (const VObj::CRect& shape : shapes) {
        if (shape != sign && !Common(around, shape).IsEmpty()) {
            heights.push_back(Height(shape));
            bottoms.push_back(shape.bottom);
        }
    }
    if (heights.size() < fewest) {
        return false;
    }
    std::ranges::sort(heights);
    // The upper quartile, so that small letters do not lower the measure: of 8 sorted heights it
    // is the seventh.
    const int32_t capital = heights[heights.size() * 3 / 4];
    const int32_t rise = TextLayout::MedianOf(std::move(bottoms)) - MiddleOf(sign).y;
    return Height(sign) * 100 < highest * capital && rise > 0 && rise < capital;
}

}  // namespace

VObj::CArray<CReadLetter> FindArrows(PIX* ink, VObj::CArray<VObj::CRect> shapes, int32_t resolution) {
    constexpr int32_t least = 8;
    constexpr int32_t highest = 90;
    std::erase_if(shapes, [=](const VObj::CRect& shape) { return Area(shape) < 4 || Height(shape) > resolution; });
    VObj::CArray<CReadLetter> arrows;
    for (const VObj::CRect& shape : shapes) {
        const int32_t height = Height(shape);
        if (height < least || Width(shape) < height || Width(shape) > 4 * height || Width(shape) * 3 > resolution) {
            continue;
        }
        // Only a head at the right is known to the test, so a left arrow is found by its mirror
        // image.
        const CPix sign = Cut(ink, shape);
        const bool pointsRight = PointsRight(sign.get());
        if (!pointsRight && !PointsRight(Checked(pixFlipLR(nullptr, sign.get())).get())) {
            continue;
        }
        if (StandsInLine(shape, shapes, resolution, highest)) {
            arrows.push_back(MakeSeenLetter(pointsRight ? u"\u2192" : u"\u2190", shape));
        }
    }
    return arrows;
}

bool IsTriangle(PIX* sign) {
    constexpr int32_t least = 8;
    const int32_t width = pixGetWidth(sign);
    const int32_t height = pixGetHeight(sign);
    if (std::min(width, height) < least) {
        return false;
    }
    int32_t wrong = 0;
    for (int32_t y = 0; y < height && wrong * 10 <= height; ++y) {
        const VObj::CRect ink = FindInked(sign, {0, y, width, y + 1});
        // Where the row of an ideal triangle ends: at 20 by 20, row 0 ends at 1 and row 10 at 19.
        // Only the outer ends of the ink are compared, so a hollow triangle passes like a filled
        // one.
        const int32_t end = width - width * std::abs(2 * y + 1 - height) / height;
        wrong += ink.IsEmpty() || ink.left * 6 > width || std::abs(ink.right - end) * 4 > width ? 1 : 0;
    }
    // A tenth of the rows may be wrong, which is none below a height of 10.
    return wrong * 10 <= height;
}

/// Whether the middle of a triangle on a grey page is dark, too.
static bool IsDarkInside(PIX* page, const VObj::CRect& triangle) {
    constexpr l_uint32 dark = 128;
    l_uint32 light = 0;
    pixGetPixel(page, triangle.left + Width(triangle) * 2 / 5, MiddleOf(triangle).y, &light);
    return light < dark;
}

VObj::CArray<CReadLetter> FindTriangles(PIX* page, PIX* pale, int32_t resolution) {
    constexpr std::size_t most = 20'000;  // more are a pattern
    constexpr int32_t highest = 130;
    VObj::CArray<VObj::CRect> shapes = FindShapes(pale);
    std::erase_if(shapes, [=](const VObj::CRect& shape) { return Area(shape) < 4 || Height(shape) > resolution; });
    VObj::CArray<CReadLetter> triangles;
    for (const VObj::CRect& shape : shapes) {
        // At a resolution of 300, the sides measure 12 to 50 pixels.
        const auto [smaller, larger] = std::minmax({Width(shape), Height(shape)});
        if (shapes.size() > most || smaller * 25 < resolution || larger * 6 > resolution || larger * 3 > smaller * 5) {
            continue;
        }
        const CPix sign = Cut(pale, shape);
        if (IsTriangle(sign.get()) && StandsInLine(shape, shapes, resolution, highest)) {
            // The shape comes from the pale picture but its filling from the page, so both must
            // share their coordinates.
            triangles.push_back(MakeSeenLetter(IsDarkInside(page, shape) ? u"\u25B6" : u"\u25B7", shape));
        }
    }
    return triangles;
}

}  // namespace Recognition
