#include "Recognition/Texts/Bullets.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/Arrows.h"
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

/// The nearest pixel of the sign tells for places beyond its edges.
bool IsBlackNear(PIX* sign, int32_t x, int32_t y) {
    l_uint32 pixel = 0;
    pixGetPixel(sign, std::clamp(x, 0, pixGetWidth(sign) - 1), std::clamp(y, 0, pixGetHeight(sign) - 1), &pixel);
    return pixel != 0;
}

/// Of tiny ones, only the middle is sure to be white.
bool IsRing(PIX* sign) {
    constexpr int32_t tiny = 12;
    const int32_t width = pixGetWidth(sign);
    const int32_t height = pixGetHeight(sign);
    const auto isBlack = [&](int32_t x, int32_t y) { return IsBlackNear(sign, x, y); };
    const VObj::CRect middle =
        std::max(width, height) < tiny
            ? VObj::CRect{(width - 1) / 2, (height - 1) / 2, width / 2 + 1, height / 2 + 1}
            : VObj::CRect{width * 2 / 5, height * 2 / 5, width - width * 2 / 5, height - height * 2 / 5};
    const bool isRound = !isBlack(0, 0) && !isBlack(width, 0) && !isBlack(0, height) && !isBlack(width, height);
    const bool isClosed = isBlack(1, height / 2) && isBlack(width - 2, height / 2) && isBlack(width / 2, 1) &&
                          isBlack(width / 2, height - 2);
    return isRound && isClosed && GetBlackShare(Cut(sign, middle).get()) == 0;
}

/// Whether a piece is none of four diamonds.
bool IsWhole(PIX* piece) {
    constexpr float solid = 0.88f;
    return IsTriangle(piece) || IsRing(piece) || GetBlackShare(piece) > solid;
}

/// Discs, squares, triangles and four diamonds, between which two crossing lines are white, are filled. Letters are
/// lighter.
ESign FindKind(PIX* sign) {
    constexpr float filled = 0.7f;
    constexpr float filledInPieces = 0.35f;
    const int32_t width = pixGetWidth(sign);
    const int32_t height = pixGetHeight(sign);
    const auto [shorter, longer] = std::minmax(width, height);
    const float ink = GetBlackShare(sign);
    if (IsTriangle(sign)) {
        return ESign::Filled;
    }
    if (longer * 4 > shorter * 5) {
        return ESign::Other;
    }
    if (IsRing(sign)) {
        return ESign::Ring;
    }
    if (ink >= filled) {
        return ESign::Filled;
    }
    int32_t crossed = 0;
    for (int32_t x = 0; x < width; ++x) {
        const int32_t y = x * height / width;
        crossed += (IsBlackNear(sign, x, y) ? 1 : 0) + (IsBlackNear(sign, x, height - 1 - y) ? 1 : 0);
    }
    return crossed * 8 < width && ink > filledInPieces ? ESign::Filled : ESign::Other;
}

/// Whether another point of the same size stands right above or below one, no higher than a capital.
bool IsOfColon(const VObj::CRect& point, const VObj::CArray<VObj::CRect>& shapes, int32_t capital) {
    const int32_t uneven = Width(point) / 4 + 1;
    return std::any_of(
        std::ranges::lower_bound(shapes, point.left - uneven, {}, &VObj::CRect::left),
        std::ranges::upper_bound(shapes, point.left + uneven, {}, &VObj::CRect::left), [&](const VObj::CRect& other) {
            return (other.top >= point.bottom || other.bottom <= point.top) &&
                   std::abs(other.top - point.top) < capital && std::abs(Width(other) - Width(point)) <= uneven &&
                   std::abs(Height(other) - Height(point)) <= uneven;
        });
}

/// Whether a sign stands alone before a line, above its baseline. Only rings may be a word, which has less room behind
/// it, but stands on the baseline.
bool BeginsLine(const VObj::CRect& sign, ESign kind, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    const VObj::COptional<CPlaceInLine> place = FindPlaceInLine(sign, shapes, resolution);
    if (!place) {
        return false;
    }
    const auto [before, behind, capital, rise] = *place;
    const bool isFloatingRing = kind == ESign::Ring && (2 * rise - Height(sign)) * 4 > capital;
    const int32_t closest = isFloatingRing ? 3 : kind == ESign::Ring ? 12 : 4;  // in twelfths of a capital
    return before > 3 * capital && behind * 12 > closest * capital && behind < 6 * capital &&
           Height(sign) * 5 > capital && Height(sign) * 5 < 6 * capital && rise * 4 > capital &&
           rise * 3 < 2 * capital && !IsOfColon(sign, shapes, capital);
}

/// Whether a dash stands alone before a line, further from it than that of a typewritten "-v" does. Scans leave so
/// little of thin ones that the engine does not see them.
bool IsDashOfItem(const VObj::CRect& sign, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    const int32_t width = Width(sign);
    if (width * 40 < resolution || width * 4 > resolution || width < 3 * Height(sign)) {
        return false;
    }
    const VObj::COptional<CPlaceInLine> place = FindPlaceInLine(sign, shapes, resolution);
    if (!place) {
        return false;
    }
    const auto [before, behind, capital, rise] = *place;
    return before > 3 * capital && behind * 2 > capital && behind < 6 * capital && Height(sign) * 5 < capital &&
           width * 5 > 2 * capital && width * 3 < 5 * capital && rise * 5 > capital && rise * 5 < 3 * capital;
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

VObj::CArray<CSeenBullet> FindBullets(PIX* ink, VObj::CArray<VObj::CRect> shapes, int32_t resolution) {
    const int32_t least = std::max(resolution / 60, 4);
    std::erase_if(shapes, [=](const VObj::CRect& shape) { return Area(shape) < 4 || Height(shape) > resolution; });
    std::ranges::sort(shapes, {}, &VObj::CRect::left);
    VObj::CArray<CSeenBullet> bullets;
    for (const VObj::CRect& shape : shapes) {
        const auto isPart = [&](const CSeenBullet& bullet) { return bullet.rect.IncludesRect(shape); };
        if (IsDashOfItem(shape, shapes, resolution)) {
            bullets.push_back({shape});
            continue;
        }
        if (std::min(Width(shape), Height(shape)) < least || Height(shape) > resolution / 6 ||
            std::ranges::any_of(bullets, isPart)) {
            continue;
        }
        const VObj::CRect sign = IsWhole(Cut(ink, shape).get()) ? shape : JoinPieces(shape, shapes);
        const ESign kind = FindKind(Cut(ink, sign).get());
        if (kind != ESign::Other && BeginsLine(sign, kind, shapes, resolution)) {
            bullets.push_back({sign, kind == ESign::Ring});
        }
    }
    return bullets;
}

VObj::CArray<CSeenBullet> FindPaleBullets(PIX* ink, PIX* pale, int32_t resolution) {
    constexpr std::size_t most = 20'000;  // more are a pattern
    VObj::CArray<VObj::CRect> shapes = FindShapes(pale);
    if (shapes.size() > most) {
        return {};
    }
    VObj::CArray<CSeenBullet> bullets = FindBullets(pale, std::move(shapes), resolution);
    std::erase_if(bullets, [&](const CSeenBullet& bullet) {
        const bool isInk = CountBlack(ink, bullet.rect) * 2 > CountBlack(pale, bullet.rect);
        return isInk && !(bullet.isRing && !IsRing(Cut(ink, FindInked(ink, bullet.rect)).get()));
    });
    return bullets;
}

}  // namespace Recognition
