#include "Recognition/Texts/Bullets.h"

#include "Text/LineLooks.h"

#include <algorithm>

namespace Recognition {

namespace {

/// With the pieces of one sign that lie close around one of them.
VObj::CRect JoinPieces(const VObj::CRect& piece, const VObj::CArray<VObj::CRect>& shapes) {
    const VObj::CRect around = Widened(piece, 2 * Width(piece), 2 * Height(piece));
    VObj::CRect whole = piece;
    for (auto shape = std::ranges::lower_bound(shapes, around.left, {}, &VObj::CRect::left);
         shape != shapes.end() && shape->left < around.right; ++shape) {
        whole = around.IncludesRect(*shape) ? Joined(whole, *shape) : whole;
    }
    return whole;
}

enum class ESign { Other, Filled, Ring };

/// Discs, squares and four diamonds, between which two crossing lines are white, are filled. Letters are lighter.
ESign FindKind(PIX* sign) {
    constexpr float filled = 0.7f;
    constexpr float filledInPieces = 0.35f;
    const int32_t width = pixGetWidth(sign);
    const int32_t height = pixGetHeight(sign);
    const auto isBlack = [&](int32_t x, int32_t y) {
        l_uint32 pixel = 0;
        pixGetPixel(sign, std::clamp(x, 0, width - 1), std::clamp(y, 0, height - 1), &pixel);
        return pixel != 0;
    };
    const auto [shorter, longer] = std::minmax(width, height);
    const float ink = GetBlackShare(sign);
    if (longer * 4 > shorter * 5 || ink >= filled) {
        return longer * 4 > shorter * 5 ? ESign::Other : ESign::Filled;
    }
    int32_t crossed = 0;
    for (int32_t x = 0; x < width; ++x) {
        const int32_t y = x * height / width;
        crossed += (isBlack(x, y) ? 1 : 0) + (isBlack(x, height - 1 - y) ? 1 : 0);
    }
    if (crossed * 8 < width) {
        return ink > filledInPieces ? ESign::Filled : ESign::Other;
    }
    const VObj::CRect middle{width / 3, height / 3, width - width / 3, height - height / 3};
    const bool isRound = !isBlack(0, 0) && !isBlack(width, 0) && !isBlack(0, height) && !isBlack(width, height);
    const bool isClosed = isBlack(1, height / 2) && isBlack(width - 2, height / 2) && isBlack(width / 2, 1) &&
                          isBlack(width / 2, height - 2);
    return isRound && isClosed && GetBlackShare(Cut(sign, middle).get()) == 0 ? ESign::Ring : ESign::Other;
}

/// Whether a sign stands alone before a line, above its baseline. Only rings may be a word, which has less room behind
/// it.
bool BeginsLine(const VObj::CRect& sign, ESign kind, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    const VObj::COptional<CPlaceInLine> place = FindPlaceInLine(sign, shapes, resolution);
    if (!place) {
        return false;
    }
    const auto [before, behind, capital, rise] = *place;
    return before > 3 * capital && behind * 3 > (kind == ESign::Ring ? 3 : 1) * capital && behind < 6 * capital &&
           Height(sign) * 5 > capital && Height(sign) * 5 < 6 * capital && rise * 4 > capital && rise * 3 < 2 * capital;
}

}  // namespace

VObj::COptional<CPlaceInLine> FindPlaceInLine(const VObj::CRect& sign, const VObj::CArray<VObj::CRect>& shapes,
                                              int32_t resolution) {
    constexpr std::size_t enoughToTell = 3;
    const int32_t middle = MiddleOf(sign).y;
    CPlaceInLine place;
    VObj::CArray<int32_t> heights;
    VObj::CArray<int32_t> bottoms;
    for (auto shape = std::ranges::lower_bound(shapes, sign.left - resolution, {}, &VObj::CRect::left);
         shape != shapes.end() && shape->left < sign.right + resolution; ++shape) {
        if (shape->top > middle || shape->bottom < middle || sign.IncludesRect(*shape)) {
            continue;
        }
        if (shape->left < sign.left) {
            place.before = std::min(place.before, sign.left - shape->right);
        } else {
            place.behind = std::min(place.behind, shape->left - sign.right);
            heights.push_back(Height(*shape));
            bottoms.push_back(shape->bottom);
        }
    }
    if (heights.size() < enoughToTell) {
        return std::nullopt;
    }
    std::ranges::sort(heights);
    place.capital = heights[heights.size() * 9 / 10];
    place.rise = TextLayout::MedianOf(std::move(bottoms)) - middle;
    return place;
}

VObj::CArray<VObj::CRect> FindBullets(PIX* ink, VObj::CArray<VObj::CRect> shapes, int32_t resolution) {
    const int32_t least = std::max(resolution / 60, 4);
    std::erase_if(shapes, [=](const VObj::CRect& shape) { return Area(shape) < 4 || Height(shape) > resolution; });
    std::ranges::sort(shapes, {}, &VObj::CRect::left);
    VObj::CArray<VObj::CRect> bullets;
    for (const VObj::CRect& shape : shapes) {
        const auto isPart = [&](const VObj::CRect& bullet) { return bullet.IncludesRect(shape); };
        if (std::min(Width(shape), Height(shape)) < least || Height(shape) > resolution / 6 ||
            std::ranges::any_of(bullets, isPart)) {
            continue;
        }
        const VObj::CRect sign = JoinPieces(shape, shapes);
        const ESign kind = FindKind(Cut(ink, sign).get());
        if (kind != ESign::Other && BeginsLine(sign, kind, shapes, resolution)) {
            bullets.push_back(sign);
        }
    }
    return bullets;
}

}  // namespace Recognition
