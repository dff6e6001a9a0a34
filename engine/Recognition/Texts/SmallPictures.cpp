#include "Recognition/Texts/SmallPictures.h"

#include "Recognition/Texts/Bullets.h"
#include "Recognition/Texts/ShiftedMarks.h"

#include <algorithm>

namespace Recognition {

namespace {

using CShapes = VObj::CArray<VObj::CRect>;

/// With all that is so close to it. The shapes are sorted from left to right.
VObj::CRect JoinSign(VObj::CRect sign, const CShapes& shapes, int32_t capital, int32_t close) {
    const int32_t widest = 3 * capital;
    for (VObj::CRect before; before != sign && Width(sign) < widest;) {
        before = sign;
        const VObj::CRect around = Widened(sign, close, capital / 6 + 1);
        for (auto shape = std::ranges::lower_bound(shapes, sign.left - widest, {}, &VObj::CRect::left);
             shape != shapes.end() && shape->left < around.right; ++shape) {
            sign = Common(around, *shape).IsEmpty() ? sign : Joined(sign, *shape);
        }
    }
    return sign;
}

/// Letters of such a size, and what is wider, are no single signs.
bool HasSizeOfSign(const VObj::CRect& sign, int32_t capital) {
    return Height(sign) * 10 > 7 * capital && Height(sign) < 2 * capital && Width(sign) * 3 > capital &&
           Width(sign) * 2 < 5 * capital;
}

/// Whether it has the size of a sign, at the height of the letters behind it, and is apart from all others.
bool StandsLikeWord(const VObj::CRect& sign, int32_t capital, const CShapes& shapes, int32_t resolution) {
    const VObj::COptional<CPlaceInLine> place =
        HasSizeOfSign(sign, capital) ? FindPlaceInLine(sign, shapes, resolution) : std::nullopt;
    return place && HasSizeOfSign(sign, place->capital) && place->before >= place->capital &&
           place->behind * 5 > 2 * place->capital && place->behind < 6 * place->capital && place->rise > 0 &&
           place->rise < place->capital;
}

CShapes SortShapes(CShapes shapes, int32_t resolution) {
    std::erase_if(shapes, [=](const VObj::CRect& shape) { return Area(shape) < 4 || Height(shape) > resolution; });
    std::ranges::sort(shapes, {}, &VObj::CRect::left);
    return shapes;
}

}  // namespace

CShapes FindSmallPictures(PIX* page, PIX* pale, CShapes shapes, int32_t resolution, const CIsPicture& isPicture) {
    constexpr std::size_t most = 8'000;  // more are a pattern
    shapes = SortShapes(std::move(shapes), resolution);
    CShapes pictures;
    VObj::CRect last;
    for (const VObj::CRect& shape : shapes) {
        if (shapes.size() > most || Height(shape) < resolution / 40 || last.IncludesRect(shape)) {
            continue;
        }
        const VObj::COptional<CPlaceInLine> first = FindPlaceInLine(shape, shapes, resolution);
        if (!first || first->before < first->capital) {
            continue;
        }
        // Words are no closer to each other than the waves that some telephones send out.
        for (const int32_t close : {first->capital / 3, first->capital / 6 + 1}) {
            last = JoinSign(shape, shapes, first->capital, close);
            if (StandsLikeWord(last, first->capital, shapes, resolution)) {
                if (isPicture(DrawAlone(last, first->capital / 4, page, pale).get())) {
                    pictures.push_back(last);
                }
                break;
            }
        }
    }
    return pictures;
}

CShapes FindLonePictures(PIX* page, PIX* pale, CShapes shapes, int32_t resolution, const CIsPicture& isPicture) {
    constexpr std::size_t most = 200;
    shapes = SortShapes(std::move(shapes), resolution);
    CShapes pictures;
    while (!shapes.empty() && shapes.size() < most) {
        const VObj::CRect highest =
            std::ranges::max(shapes, {}, [](const VObj::CRect& shape) { return Height(shape); });
        const VObj::CRect sign = JoinSign(highest, shapes, Height(highest), Height(highest) / 6 + 1);
        const bool isAlone = std::ranges::none_of(
            pictures, [&](const VObj::CRect& other) { return other.top < sign.bottom && sign.top < other.bottom; });
        if (!isAlone || Height(sign) < resolution / 20 || Height(sign) > resolution / 4 ||
            !HasSizeOfSign(sign, Height(sign)) || !isPicture(DrawAlone(sign, Height(sign) / 4, page, pale).get())) {
            return {};
        }
        pictures.push_back(sign);
        std::erase_if(shapes, [&](const VObj::CRect& shape) { return sign.IncludesRect(shape); });
    }
    std::ranges::sort(pictures, {}, &VObj::CRect::top);
    return shapes.empty() ? pictures : CShapes();
}

}  // namespace Recognition
