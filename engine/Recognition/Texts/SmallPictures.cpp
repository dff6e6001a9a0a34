#include "Recognition/Texts/SmallPictures.h"

#include "Recognition/Texts/Bullets.h"
#include "Recognition/Texts/ShiftedMarks.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace Recognition {

namespace {

using CShapes = VObj::CArray<VObj::CRect>;

constexpr int32_t Sure = 92;

/// How much room there is at least between words, in percent of a capital's height: more than between letters, which
/// typewriters set far apart. The shapes are sorted.
int32_t MeasureBlank(const CShapes& shapes, int32_t resolution) {
    constexpr std::size_t most = 300;
    constexpr std::size_t enoughToTell = 20;
    constexpr int32_t least = 33;
    VObj::CArray<int32_t> rooms;
    for (std::size_t i = 0; i < shapes.size(); i += shapes.size() / most + 1) {
        const VObj::COptional<CPlaceInLine> place = FindPlaceInLine(shapes[i], shapes, resolution);
        if (place && Width(shapes[i]) < place->capital && place->before > 0 && place->before < place->capital) {
            rooms.push_back(place->before * 100 / place->capital);
        }
    }
    return rooms.size() < enoughToTell ? least : std::max(least, 2 * TextLayout::MedianOf(std::move(rooms)));
}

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
    return Height(sign) * 3 > 2 * capital && Height(sign) < 2 * capital && Width(sign) * 3 > capital &&
           Width(sign) * 2 < 5 * capital;
}

/// Whether it has the size of a sign, at the height of the letters behind it, and is apart from all others.
bool StandsLikeWord(const VObj::CRect& sign, int32_t capital, int32_t blank, const CShapes& shapes,
                    int32_t resolution) {
    const VObj::COptional<CPlaceInLine> place =
        HasSizeOfSign(sign, capital) ? FindPlaceInLine(sign, shapes, resolution) : std::nullopt;
    return place && HasSizeOfSign(sign, place->capital) && place->before >= place->capital &&
           place->behind * 8 > 3 * place->capital && place->behind * 100 >= blank * place->capital &&
           place->behind < 6 * place->capital && place->rise > 0 && place->rise < place->capital;
}

CShapes SortShapes(CShapes shapes, int32_t resolution) {
    std::erase_if(shapes, [=](const VObj::CRect& shape) { return Area(shape) < 4 || Height(shape) > resolution; });
    std::ranges::sort(shapes, {}, &VObj::CRect::left);
    return shapes;
}

/// Whether pictures stand above a sign or below it, as those before the lines of an address do.
bool IsInColumnOf(const CShapes& pictures, const VObj::CRect& sign) {
    return std::ranges::any_of(pictures, [&](const VObj::CRect& picture) {
        return std::abs(MiddleOf(picture).x - MiddleOf(sign).x) * 3 < Width(sign);
    });
}

/// Whether a place looks like a picture, give or take the soft edges of a scan.
bool LooksLike(PIX* picture, PIX* ink, const VObj::CRect& place) {
    constexpr float alike = 0.7f;
    float best = 0;
    for (const int32_t right : {-1, 0, 1}) {
        for (const int32_t down : {-1, 0, 1}) {
            const CPix other = Cut(ink, Moved(place, right, down));
            if (other == nullptr || pixGetWidth(other.get()) != pixGetWidth(picture) ||
                pixGetHeight(other.get()) != pixGetHeight(picture)) {
                continue;
            }
            const float both = GetBlackShare(picture) * GetBlackShare(other.get());
            pixAnd(other.get(), other.get(), picture);
            const float common = GetBlackShare(other.get());
            best = std::max(best, both > 0 ? common * common / both : 0);
        }
    }
    return best > alike;
}

/// Where else on a page something looks like a picture. The shapes are sorted.
CShapes FindAlike(PIX* pale, const CShapes& shapes, const VObj::CRect& picture) {
    CShapes alike;
    const auto first = std::ranges::find_if(shapes, [&](const VObj::CRect& shape) {
        return picture.IncludesRect(shape) && Area(shape) * 8 > Area(picture);
    });
    if (first == shapes.end()) {
        return alike;
    }
    const int32_t near = Height(picture) / 8 + 1;
    const CPix look = Cut(pale, picture);
    for (const VObj::CRect& shape : shapes) {
        const VObj::CRect place = Moved(picture, shape.left - first->left, shape.top - first->top);
        const auto isOver = [&](const VObj::CRect& other) { return !Common(place, other).IsEmpty(); };
        const auto reachesOut = [&](const VObj::CRect& other) {
            return isOver(other) && !Widened(place, near, near).IncludesRect(other);
        };
        if (std::abs(Width(shape) - Width(*first)) <= near && std::abs(Height(shape) - Height(*first)) <= near &&
            !isOver(picture) && std::ranges::none_of(alike, isOver) && LooksLike(look.get(), pale, place) &&
            std::ranges::none_of(shapes, reachesOut)) {
            alike.push_back(place);
        }
    }
    return alike;
}

/// What looks like one of the pictures is one, too, whatever stands beside it. But what mostly stands within words is
/// a letter, or what a worn print has left of it. The shapes are sorted.
void AddAlike(PIX* pale, const CShapes& shapes, int32_t blank, int32_t resolution, CShapes& pictures) {
    const auto isInWord = [&](const VObj::CRect& sign) {
        const int32_t near = Height(sign) / 8 + 1;
        const VObj::COptional<CPlaceInLine> place = FindPlaceInLine(Widened(sign, near, near), shapes, resolution);
        return place && (std::min(place->before, place->behind) + near) * 100 < blank * place->capital;
    };
    const CShapes known = std::exchange(pictures, {});
    for (const VObj::CRect& picture : known) {
        const CShapes alike = FindAlike(pale, shapes, picture);
        if (std::ranges::count_if(alike, isInWord) * 2 <= std::ssize(alike)) {
            pictures.push_back(picture);
            std::ranges::copy_if(alike, std::back_inserter(pictures), [&](const VObj::CRect& place) {
                const auto isOver = [&](const VObj::CRect& other) { return !Common(place, other).IsEmpty(); };
                return std::ranges::none_of(known, isOver) && std::ranges::none_of(pictures, isOver);
            });
        }
    }
}

/// What is too pale for ink belongs to them, too, as the waves that a telephone sends out: left behind, it would be
/// read. But no letters do. The shapes are those of ink.
void AddPaleParts(PIX* pale, const CShapes& shapes, int32_t resolution, CShapes& pictures) {
    if (pictures.empty()) {
        return;
    }
    const CShapes all = SortShapes(FindShapes(pale), resolution);
    for (VObj::CRect& picture : pictures) {
        const VObj::CRect whole = JoinSign(picture, all, Height(picture), Height(picture) / 6 + 1);
        const auto isTaken = [&](const VObj::CRect& shape) {
            return !Common(whole, shape).IsEmpty() && Common(picture, shape).IsEmpty();
        };
        picture = std::ranges::none_of(shapes, isTaken) ? whole : picture;
    }
}

/// Places that are dark all over, longer than dashes and thicker than most lines.
CShapes FindBars(PIX* pale, int32_t resolution) {
    CShapes bars = FindShapes(FindBricks(pale, resolution / 4, std::max(resolution / 75, 2)).get());
    std::erase_if(bars, [](const VObj::CRect& bar) { return Width(bar) < 4 * Height(bar); });
    return bars;
}

}  // namespace

CShapes FindSmallPictures(PIX* page, PIX* pale, CShapes shapes, int32_t resolution, const CMeasurePicture& measure) {
    constexpr std::size_t most = 8'000;  // more are a pattern
    shapes = SortShapes(std::move(shapes), resolution);
    const int32_t blank = MeasureBlank(shapes, resolution);
    constexpr int32_t likely = 70;
    CShapes pictures;
    CShapes unsure;
    VObj::CRect last;
    for (const VObj::CRect& shape : shapes) {
        if (shapes.size() > most || Height(shape) < resolution / 40 || last.IncludesRect(shape)) {
            continue;
        }
        const VObj::COptional<CPlaceInLine> first = FindPlaceInLine(shape, shapes, resolution);
        if (!first || first->before < first->capital || first->capital * 25 < resolution) {  // that are dots
            continue;
        }
        // Words are no closer to each other than the waves that some telephones send out.
        for (const int32_t close : {first->capital / 3, first->capital / 6 + 1}) {
            last = JoinSign(shape, shapes, first->capital, close);
            const int32_t confidence = StandsLikeWord(last, first->capital, blank, shapes, resolution)
                                           ? measure(DrawAlone(last, first->capital / 4, page, pale).get())
                                           : 0;
            if (confidence >= likely) {
                (confidence >= Sure ? pictures : unsure).push_back(last);
            }
            if (confidence >= Sure) {
                break;
            }
        }
    }
    const CShapes sure = pictures;
    for (const VObj::CRect& sign : unsure) {
        const auto isOver = [&](const VObj::CRect& picture) { return !Common(picture, sign).IsEmpty(); };
        if (IsInColumnOf(sure, sign) && std::ranges::none_of(pictures, isOver)) {
            pictures.push_back(sign);
        }
    }
    AddAlike(pale, shapes, blank, resolution, pictures);
    AddPaleParts(pale, shapes, resolution, pictures);
    return pictures;
}

CShapes FindLonePictures(PIX* page, PIX* pale, CShapes shapes, int32_t resolution, const CMeasurePicture& measure) {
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
            !HasSizeOfSign(sign, Height(sign)) || measure(DrawAlone(sign, Height(sign) / 4, page, pale).get()) < Sure) {
            return {};
        }
        pictures.push_back(sign);
        std::erase_if(shapes, [&](const VObj::CRect& shape) { return sign.IncludesRect(shape); });
    }
    std::ranges::sort(pictures, {}, &VObj::CRect::top);
    return shapes.empty() ? pictures : CShapes();
}

CShapes FindBarsInLines(PIX* pale, CShapes shapes, int32_t resolution) {
    CShapes bars = FindBars(pale, resolution);
    if (bars.empty()) {
        return bars;
    }
    shapes = SortShapes(std::move(shapes), resolution);
    std::erase_if(bars, [&](VObj::CRect& bar) {
        const VObj::COptional<CPlaceInLine> place = FindPlaceInLine(Widened(bar, 2, 2), shapes, resolution);
        if (!place) {
            return true;
        }
        const auto [before, behind, capital, rise] = *place;
        const bool isThick = Height(bar) * 6 > capital && Height(bar) * 3 < 2 * capital;
        const bool isApart = before > 2 * capital && behind * 3 > capital && behind < 3 * capital;
        bar.bottom = MiddleOf(bar).y + rise;
        return !isThick || !isApart || Width(bar) < 2 * capital || rise * 5 < capital || rise * 3 > 2 * capital;
    });
    return bars;
}

VObj::COptional<VObj::CRect> FindLoneBar(PIX* pale, int32_t resolution) {
    const CShapes bars = FindBars(pale, resolution);
    if (bars.size() != 1 || Height(bars.front()) * 40 < resolution) {
        return std::nullopt;
    }
    const VObj::CRect& bar = bars.front();
    const VObj::CRect around = Widened(bar, Height(bar) / 2, Height(bar) / 2);
    const VObj::CRect ink = FindInked(pale, BoundsOf(pale));
    return around.IncludesRect(ink) && BoundsOf(pale).IncludesRect(around) ? VObj::COptional(bar) : std::nullopt;
}

}  // namespace Recognition
