#include "Recognition/Texts/TickCircles.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/ReadText.h"
#include "Recognition/Texts/WordLook.h"

#include <TextLayout/TickSigns.h>

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Recognition {

namespace {

/// How thick the line of a circle is at its sides, where letters are thickest; 0 for other shapes. It fills the
/// picture, and a disc may lie in its middle. Up to a share of the line may be lost.
double MeasureCircle(PIX* part, double mostBroken = 0.1) {
    constexpr int32_t directions = 64;
    constexpr double step = 0.5;
    const double radiusX = pixGetWidth(part) / 2.0;
    const double radiusY = pixGetHeight(part) / 2.0;
    const double radius = std::min(radiusX, radiusY);
    const auto isBlack = [&](double angle, double inwards) {
        l_uint32 pixel = 0;
        pixGetPixel(part, static_cast<l_int32>(radiusX + (radiusX - inwards) * std::cos(angle)),
                    static_cast<l_int32>(radiusY + (radiusY - inwards) * std::sin(angle)), &pixel);
        return pixel != 0;
    };
    int32_t broken = 0;
    int32_t sides = 0;
    double thickness = 0;
    for (int32_t i = 0; i < directions; ++i) {
        const double angle = 2 * std::numbers::pi * i / directions;
        double begin = step;
        while (begin * 5 < radius && !isBlack(angle, begin)) {
            begin += step;
        }
        double end = begin;
        while (end * 3 < radius && isBlack(angle, end)) {
            end += step;
        }
        if (std::abs(std::cos(angle)) > 0.8) {
            thickness += end - begin;
            ++sides;
        }
        broken += end == begin || end * 3 >= radius ? 1 : 0;
    }
    return broken <= mostBroken * directions ? thickness / sides : 0;
}

/// Scans wear off the corners of small boxes, but not so much.
bool HasEmptyCorners(PIX* part) {
    const int32_t width = pixGetWidth(part);
    const int32_t height = pixGetHeight(part);
    const int32_t size = std::min(width, height) / 7;
    return std::ranges::all_of(
        std::initializer_list<VObj::CPoint>{
            {0, 0}, {width - size, 0}, {0, height - size}, {width - size, height - size}},
        [&](const VObj::CPoint& corner) {
            return CountBlack(part, {corner.x, corner.y, corner.x + size, corner.y + size}) * 8 <= size * size;
        });
}

/// Whether a text begins close behind a sign, but not so close as the letters of one word.
bool HasTextBehind(const VObj::CRect& sign, const VObj::CArray<VObj::CRect>& shapes) {
    const VObj::CRect* next = nullptr;
    const int32_t size = Height(sign);
    for (const VObj::CRect& shape : shapes) {
        const bool isInLine = shape.top < sign.bottom - size / 4 && shape.bottom > sign.top + size / 4;
        if (isInLine && shape.left >= sign.right && Height(shape) * 5 > 2 * size &&
            (next == nullptr || shape.left < next->left)) {
            next = &shape;
        }
    }
    const int32_t room = next != nullptr ? next->left - sign.right : 0;
    return room * 5 > size && room < 2 * size && Height(*next) < 2 * size;
}

bool BeginsAnswer(const VObj::CRect& sign, const VObj::CArray<VObj::CRect>& shapes) {
    const int32_t size = Height(sign);
    const VObj::CRect around{sign.left - size / 3, sign.top, sign.left, sign.bottom};
    return std::ranges::none_of(shapes, [&](const VObj::CRect& shape) {
        return Height(shape) * 3 > size && !Common(shape, around).IsEmpty() && !shape.IncludesRect(sign);
    });
}

/// Whether a sign is an "o" in a word: as high as the small letters close to it at both sides, among higher ones. In
/// worn typewritten words it is thinner than others, and stands apart.
bool IsSmallLetterO(const VObj::CRect& sign, const VObj::CArray<VObj::CRect>& shapes) {
    const int32_t size = Height(sign);
    const int32_t uneven = size / 12 + 1;
    bool isBehindText = false;
    bool isBeforeSmallLetter = false;
    bool areOthersHigher = false;
    for (const VObj::CRect& shape : shapes) {
        const bool isOnLine = std::abs(shape.bottom - sign.bottom) <= uneven && Height(shape) * 2 > size;
        const bool isAsHigh = isOnLine && std::abs(shape.top - sign.top) <= uneven;
        const int32_t before = sign.left - shape.right;
        const int32_t behind = shape.left - sign.right;
        isBehindText |= isOnLine && before >= 0 && before < size;
        isBeforeSmallLetter |= isAsHigh && behind >= 0 && behind < size && Width(shape) + uneven < Width(sign);
        areOthersHigher |= isOnLine && std::max(before, behind) < 5 * size && sign.top - shape.top > size / 4;
    }
    return isBehindText && isBeforeSmallLetter && areOthersHigher;
}

/// Whether a disc lies inside; nothing for letters, as an "@" has one there.
VObj::COptional<bool> FindTick(PIX* part) {
    constexpr float empty = 0.1f;  // but for specks
    constexpr float filled = 0.7f;
    const int32_t size = std::max(pixGetWidth(part), pixGetHeight(part));
    const auto getInside = [&](int32_t rim) {
        return GetBlackShare(Cut(part, Widened(BoundsOf(part), -rim, -rim)).get());
    };
    const bool isTicked = getInside(size * 2 / 5) > filled;
    return isTicked || getInside(size / 4) < empty ? VObj::COptional(isTicked) : std::nullopt;
}

/// Whether no letter stands as close to it as in a word.
bool StandsAlone(const VObj::CRect& sign, const VObj::CArray<VObj::CRect>& shapes) {
    const VObj::CRect around = Widened(sign, Height(sign) / 5, 0);
    return std::ranges::none_of(shapes, [&](const VObj::CRect& shape) {
        return shape != sign && Height(shape) * 3 > Height(sign) && !Common(shape, around).IsEmpty() &&
               !shape.IncludesRect(sign);
    });
}

}  // namespace

VObj::CArray<CTickBox> FindTickCircles(PIX* ink, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    constexpr int32_t least = 16;  // smaller ones can't be told from boxes
    VObj::CArray<CTickBox> circles;
    for (const VObj::CRect& shape : shapes) {
        const auto [shorter, longer] = std::minmax({Width(shape), Height(shape)});
        if (shorter < std::max(resolution / 12, least) || longer > resolution / 4 || longer * 9 > shorter * 10) {
            continue;
        }
        const CPix part = Cut(ink, shape);
        const double line = HasEmptyCorners(part.get()) ? MeasureCircle(part.get()) : 0;
        if (line == 0 || !HasTextBehind(shape, shapes) || !BeginsAnswer(shape, shapes) ||
            IsSmallLetterO(shape, shapes)) {
            continue;
        }
        const VObj::CRect text{shape.right, shape.top, shape.right + 5 * longer, shape.bottom};
        const double stroke = MeasureStem(Cut(ink, text).get()) * Height(text) / 1000.0;
        if (line * 4 > stroke * 3) {  // a letter "O" is as thick as the others
            continue;
        }
        if (const VObj::COptional<bool> isTicked = FindTick(part.get())) {
            circles.push_back({.rect = shape, .isTicked = *isTicked, .isRound = true});
        }
    }
    return circles;
}

VObj::CArray<CTickBox> FindTickCirclesOfPage(PIX* page, int32_t resolution) {
    constexpr int32_t pale = 192;
    constexpr double mostBroken = 0.25;
    const CPix ink = Checked(pixConvertTo1(page, pale));
    const VObj::CArray<VObj::CRect> shapes = FindShapes(ink.get());
    const VObj::CArray<CTickBox> sure = FindTickCircles(ink.get(), shapes, resolution);
    VObj::CArray<CTickBox> circles = sure;
    for (const VObj::CRect& shape : shapes) {
        const auto isAsLarge = [&](const CTickBox& other) {
            const int32_t uneven = Height(other.rect) / 10 + 1;
            return std::abs(Width(shape) - Width(other.rect)) <= uneven &&
                   std::abs(Height(shape) - Height(other.rect)) <= uneven;
        };
        if (std::ranges::none_of(sure, isAsLarge) || std::ranges::find(sure, shape, &CTickBox::rect) != sure.end() ||
            !StandsAlone(shape, shapes)) {
            continue;
        }
        const CPix part = Cut(ink.get(), shape);
        const bool isRound = HasEmptyCorners(part.get()) && MeasureCircle(part.get(), mostBroken) > 0;
        const VObj::COptional<bool> isTicked = isRound ? FindTick(part.get()) : std::nullopt;
        if (isTicked) {
            circles.push_back({.rect = shape, .isTicked = *isTicked, .isRound = true});
        }
    }
    return circles;
}

void TellTickCircles(const VObj::CArray<CTickBox>& circles, TextLayout::CRecognizedText& text) {
    for (const CTickBox& circle : circles) {
        const auto isInside = [&](const TextLayout::CRecognizedChar& letter) {
            const VObj::CPoint middle = MiddleOf(letter.rect);
            return !letter.rect.IsEmpty() && circle.rect.left <= middle.x && middle.x < circle.rect.right &&
                   circle.rect.top <= middle.y && middle.y < circle.rect.bottom;
        };
        const auto first = std::ranges::find_if(text.chars, isInside);
        const auto end = std::find_if_not(first, text.chars.end(), isInside);
        if (first == end || TextLayout::IsTickSign(text.text[static_cast<std::size_t>(first - text.chars.begin())])) {
            continue;
        }
        const auto begin = static_cast<int32_t>(first - text.chars.begin());
        const char16_t sign = circle.isTicked ? TextLayout::TickedTickCircle : TextLayout::EmptyTickCircle;
        ReplaceLetters({begin, static_cast<int32_t>(end - text.chars.begin())}, {&sign, 1}, text);
        text.chars[static_cast<std::size_t>(begin)] = {circle.rect, SeenConfidence, false};
        for (const int32_t edge : {begin + 1, begin}) {
            const TextLayout::CRecognizedWord* const word = text.FindWord(begin);
            if (word != nullptr && word->begin < edge && edge < word->end) {
                DivideWord(edge, text);
            }
        }
    }
}

}  // namespace Recognition
