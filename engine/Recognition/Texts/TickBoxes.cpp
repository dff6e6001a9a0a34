#include "Recognition/Texts/TickBoxes.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/LetterPlaces.h"
#include "Recognition/Texts/TickCircles.h"

#include <TextLayout/TickSigns.h>

#include <algorithm>
#include <cstdlib>

namespace Recognition {

namespace {

constexpr char16_t FilledBox = u'\u25A0';

/// Whether there is ink along nearly all of each side of what a frame is made of, as round letters don't have it.
bool HasStraightSides(PIX* binary, const VObj::CRect& frame) {
    const auto [left, top, right, bottom] = FindInked(binary, Common(frame, BoundsOf(binary)));
    const int32_t depth = std::max((right - left) / 14, 2);
    const auto isInked = [&](const VObj::CRect& side) {
        const CPix part = Cut(binary, side);
        const bool isLevel = Width(side) > Height(side);
        const CNumbers black(isLevel ? pixCountPixelsByColumn(part.get()) : pixCountPixelsByRow(part.get(), nullptr));
        l_int32 gaps = 0;
        numaGetCountRelativeToZero(black.get(), L_EQUAL_TO_ZERO, &gaps);
        return gaps * 8 <= std::max(Width(side), Height(side));
    };
    return right - left > 2 * depth && bottom - top > 2 * depth && isInked({left, top, right, top + depth}) &&
           isInked({left, bottom - depth, right, bottom}) && isInked({left, top, left + depth, bottom}) &&
           isInked({right - depth, top, right, bottom});
}

/// The frame of what has such lines. Those of a large "O" lie inside of it on all sides, those of a box only where a
/// tick reaches beyond it.
VObj::CRect FindOutline(PIX* binary, const VObj::CRect& lines, int32_t resolution) {
    const int32_t near = resolution / 50;
    const VObj::CRect whole = FindInked(binary, Common(Widened(lines, near, near), BoundsOf(binary)));
    const bool isBeyond =
        whole.left < lines.left && whole.top < lines.top && whole.right > lines.right && whole.bottom > lines.bottom;
    return isBeyond ? whole : lines;
}

/// Whether a corner is empty, as with a bold "o", whose lines are shorter than its sides.
bool IsRound(PIX* binary, const VObj::CRect& lines, int32_t resolution, bool isWorn) {
    const VObj::CRect frame = isWorn ? FindOutline(binary, lines, resolution) : lines;
    const int32_t beyond = resolution / 100;
    const VObj::CRect outer = Widened(frame, beyond, beyond);
    const int32_t worn = isWorn ? std::max(std::min(Width(frame), Height(frame)) / 10, 2) : 2;
    const VObj::CRect inner = Widened(frame, -worn, -worn);
    const VObj::CRect corners[] = {{outer.left, outer.top, inner.left, inner.top},
                                   {inner.right, outer.top, outer.right, inner.top},
                                   {outer.left, inner.bottom, inner.left, outer.bottom},
                                   {inner.right, inner.bottom, outer.right, outer.bottom}};
    const auto isEmpty = [&](const VObj::CRect& corner) {
        return CountBlack(binary, corner) < 3;  // where the thinnest lines meet there are three
    };
    return std::ranges::any_of(corners, isEmpty) && !(isWorn && HasStraightSides(binary, outer));
}

bool IsFilledSquare(PIX* part, int32_t resolution) {
    constexpr float filled = 0.88f;
    constexpr float filledInside = 0.99f;  // bold letters have a gap there
    const auto [shorter, longer] = std::minmax({pixGetWidth(part), pixGetHeight(part)});
    const VObj::CRect inside = Widened(BoundsOf(part), -shorter / 8, -shorter / 8);
    return shorter > resolution / 9 && longer < resolution / 3 && longer * 5 < shorter * 6 &&
           GetBlackShare(part) > filled && GetBlackShare(Cut(part, inside).get()) > filledInside;
}

/// Filled squares that are as large as the frames of others are answers to the same questions.
void TakeFilledForTicked(VObj::CArray<CTickBox>& boxes) {
    for (CTickBox& box : boxes) {
        const auto isFrameLikeIt = [&](const CTickBox& other) {
            const auto [smaller, larger] = std::minmax({Height(box.rect), Height(other.rect)});
            return !other.isFilled && larger * 4 < smaller * 5;
        };
        box.isTicked |= box.isFilled && std::ranges::any_of(boxes, isFrameLikeIt);
    }
    std::ranges::for_each(boxes, [](CTickBox& box) { box.isFilled &= !box.isTicked; });
}

/// What lies within the sides of a frame, however thick these are on a scan with few pixels. Some boxes have a shadow,
/// which makes two of them still thicker.
VObj::CRect GetRoom(PIX* part, const VObj::CRect& frame) {
    constexpr float solid = 0.8f;
    const VObj::CRect usual = Widened(frame, -Width(frame) / 4, -Height(frame) / 4);
    VObj::CRect room = usual;
    const auto isSolid = [&](const VObj::CRect& side) { return GetBlackShare(Cut(part, side).get()) > solid; };
    while ((room.right - usual.left) * 2 > Width(usual) &&
           isSolid({room.right - 1, usual.top, room.right, usual.bottom - Height(usual) / 5})) {
        --room.right;
    }
    while ((room.bottom - usual.top) * 2 > Height(usual) &&
           isSolid({usual.left, room.bottom - 1, room.right, room.bottom})) {
        --room.bottom;
    }
    return room;
}

/// Nothing when it touches the frame, or fills all of it.
VObj::CRect FindInside(const VObj::CRect& frame, const VObj::CArray<VObj::CRect>& shapes) {
    const VObj::CRect inner = Widened(frame, -Width(frame) / 20, -Height(frame) / 20);
    VObj::CRect whole;
    for (const VObj::CRect& shape : shapes) {
        if (inner.IncludesRect(shape)) {
            whole = whole.IsEmpty() ? shape : Joined(whole, shape);
        }
    }
    return whole;
}

/// Boxes right below each other, whose sides touch, as the places of each; any other shape as it is. Letters have
/// thicker lines.
VObj::CArray<VObj::CRect> DivideColumn(PIX* ink, const VObj::CRect& shape, int32_t resolution) {
    constexpr float mostInk = 0.4f;
    const int32_t width = Width(shape);
    const int32_t count = (Height(shape) + width / 2) / width;
    if (count < 2 || width < resolution / 12 || width > resolution / 3 ||
        GetBlackShare(Cut(ink, shape).get()) > mostInk) {
        return {shape};
    }
    VObj::CArray<VObj::CRect> places{shape};
    for (int32_t i = 1; i < count; ++i) {
        const int32_t middle = shape.top + Height(shape) * i / count;
        const VObj::CRect stripe{shape.left, middle - width / 6, shape.right, middle + width / 6};
        const CPix sides = FindBricks(Cut(ink, stripe).get(), width * 3 / 4, 1);
        const VObj::CRect touching = FindInked(sides.get(), BoundsOf(sides.get()));
        if (touching.IsEmpty()) {
            return {shape};
        }
        const int32_t cut = stripe.top + MiddleOf(touching).y;
        places.back().bottom = cut + 1;  // they may share one thin line
        places.push_back({shape.left, cut, shape.right, shape.bottom});
    }
    for (VObj::CRect& place : places) {  // the side of another that stands a little to the left reaches beyond it
        const CPix sides = FindBricks(Cut(ink, place).get(), 1, Height(place) * 2 / 3);
        const VObj::CRect own = FindInked(sides.get(), BoundsOf(sides.get()));
        if (own.IsEmpty()) {
            return {shape};
        }
        place = {place.left + own.left, place.top, place.left + own.right, place.bottom};
    }
    return places;
}

}  // namespace

VObj::CArray<VObj::CRect> FindCheckmarkFrames(PIX* binary, int32_t resolution, bool areWorn) {
    const int32_t least = resolution / 12;
    // What was written into a frame has no such lines.
    const CPix lines = FindBricks(binary, least, 1);
    const CPix down = FindBricks(binary, 1, least);
    pixOr(lines.get(), lines.get(), down.get());
    VObj::CArray<VObj::CRect> frames = FindShapes(lines.get());
    std::erase_if(frames, [&](const VObj::CRect& frame) {
        const auto [shorter, longer] = std::minmax({Width(frame), Height(frame)});
        if (shorter < least || longer > resolution / 3 || longer * 5 > shorter * 6) {
            return true;
        }
        const int32_t rim = shorter / 5;
        const auto isOpen = [&](const VObj::CRect& side) {
            const CPix part = Cut(lines.get(), side);
            const bool isDown = Height(side) > Width(side);
            const CNumbers black(isDown ? pixCountPixelsByRow(part.get(), nullptr)
                                        : pixCountPixelsByColumn(part.get()));
            l_int32 gaps = 0;
            numaGetCountRelativeToZero(black.get(), L_EQUAL_TO_ZERO, &gaps);
            return gaps * 20 > longer;
        };
        const auto [left, top, right, bottom] = frame;
        const CPix inside = Cut(lines.get(), Widened(frame, -rim, -rim));
        const bool hasOpenSide = isOpen({left, top, right, top + rim}) || isOpen({left, bottom - rim, right, bottom}) ||
                                 isOpen({left, top, left + rim, bottom}) || isOpen({right - rim, top, right, bottom});
        // On a page that lies a little askew a thin side is cut into lines that are too short.
        const bool isOfPieces =
            hasOpenSide && areWorn && HasStraightSides(binary, Widened(frame, resolution / 100, resolution / 100));
        return IsRound(binary, frame, resolution, areWorn) || (hasOpenSide && !isOfPieces) ||
               GetBlackShare(inside.get()) > 0.5f;
    });
    return frames;
}

VObj::CArray<CTickBox> FindTickBoxes(PIX* ink, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    constexpr float leastInk = 0.04f;
    VObj::CArray<VObj::CRect> places;
    for (const VObj::CRect& shape : shapes) {
        std::ranges::copy(DivideColumn(ink, shape, resolution), std::back_inserter(places));
    }
    VObj::CArray<CTickBox> boxes;
    for (const VObj::CRect& place : places) {
        const auto [shorter, longer] = std::minmax({Width(place), Height(place)});
        if (shorter < resolution / 12 || longer > resolution / 2) {  // a tick may reach beyond its box
            continue;
        }
        const CPix part = Cut(ink, place);
        if (IsFilledSquare(part.get(), resolution)) {
            boxes.push_back({.rect = place, .isFilled = true});
            continue;
        }
        for (const VObj::CRect& frame : FindCheckmarkFrames(part.get(), resolution, true)) {
            const CPix inside = Cut(part.get(), GetRoom(part.get(), frame));
            const VObj::CRect box = Moved(frame, place.left, place.top);
            boxes.push_back(
                {.rect = box, .isTicked = GetBlackShare(inside.get()) > leastInk, .inside = FindInside(box, shapes)});
        }
    }
    TakeFilledForTicked(boxes);
    std::ranges::move(FindTickCircles(ink, shapes, resolution), std::back_inserter(boxes));
    return boxes;
}

void RemoveFrame(const CTickBox& box, PIX* page) {
    const int32_t uneven = std::max(Height(box.rect) / 10, 3);
    const auto [left, top, right, bottom] = Widened(box.rect, uneven, uneven);
    const VObj::CRect inside = Widened(box.inside, 1, 1);
    for (const VObj::CRect& side :
         {VObj::CRect{left, top, right, inside.top}, VObj::CRect{left, top, inside.left, bottom},
          VObj::CRect{inside.right, top, right, bottom}, VObj::CRect{left, inside.bottom, right, bottom}}) {
        Clear(page, side);
    }
}

void ShowAsCrosses(const VObj::CArray<CTickBox>& boxes, PIX* ink, PIX* page) {
    for (const CTickBox& box : boxes) {
        const int32_t size = std::min(Width(box.rect), Height(box.rect));
        const VObj::CRect around = Common(Widened(box.rect, size / 2, size / 2), BoundsOf(ink));
        const CPix all = Cut(ink, around);
        const CPix own = Checked(pixCreateTemplate(all.get()));
        Fill(own.get(), Moved(box.rect, -around.left, -around.top), PIX_SET);
        const CPix tick = Checked(pixSeedfillBinary(nullptr, own.get(), all.get(), 8));
        pixOr(own.get(), own.get(), tick.get());
        pixDilateBrick(own.get(), own.get(), 5, 5);
        pixSetMaskedGeneral(page, own.get(), 255, around.left, around.top);
    }
    for (const CTickBox& box : boxes) {
        const int32_t size = std::min(Width(box.rect), Height(box.rect));
        const VObj::CPoint middle = MiddleOf(box.rect);
        const int32_t reach = size * 9 / 20;
        const int32_t thickness = std::max(size / 14, 1);
        for (int32_t y = -reach; y <= reach; ++y) {
            for (int32_t x = -reach; x <= reach; ++x) {
                if (std::abs(std::abs(x) - std::abs(y)) <= thickness) {
                    pixSetPixel(page, middle.x + x, middle.y + y, 0);
                    pixSetPixel(ink, middle.x + x, middle.y + y, 1);  // a thin frame lies around it
                }
            }
        }
    }
}

CReadLetter GetLetter(const CTickBox& box) {
    using namespace TextLayout;
    const char16_t sign = box.isRound    ? (box.isTicked ? TickedTickCircle : EmptyTickCircle)
                          : box.isFilled ? FilledBox
                          : box.isTicked ? TickedTickBox
                                         : EmptyTickBox;
    return MakeSeenLetter({&sign, 1}, box.rect);
}

VObj::COptional<CReadLetter> TakeUnreadBox(CReadWord& word, const VObj::CArray<CTickBox>& boxes) {
    for (const CTickBox& box : boxes) {
        const VObj::CRect rest{box.rect.right, word.rect.top, word.rect.right, word.rect.bottom};
        if (Common(box.rect, word.rect).IsEmpty() || box.rect.left > word.rect.left || rest.IsEmpty()) {
            continue;
        }
        const VObj::CArray<VObj::CRect> shapes = FindLetterShapes(word.ink, rest);
        const bool isApart = !shapes.empty() && (shapes.front().left - box.rect.right) * 3 > Height(box.rect);
        if (isApart && shapes.size() > 1 && (word.isKnown || shapes.size() >= word.letters.size())) {
            word.rect.left = shapes.front().left;
            return GetLetter(box);
        }
    }
    return std::nullopt;
}

/// One may be read as two letters.
void RestoreBoxes(CReadWord& word, const VObj::CArray<CTickBox>& boxes) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    for (const CTickBox& box : boxes) {
        const VObj::CRect place = Widened(box.rect, 2, 2);
        const auto isCross = [&](const CReadLetter& letter) {
            VObj::CRect rest = letter.found.rect;
            if (Common(place, rest).IsEmpty()) {
                return false;
            }
            if (MiddleOf(rest).x < MiddleOf(place).x) {
                rest.right = place.left;
            } else {
                rest.left = place.right;
            }
            const CPix other = Cut(word.ink, rest);
            return other == nullptr || GetBlackShare(other.get()) == 0;
        };
        const auto cross = std::ranges::find_if(letters, isCross);
        if (cross != letters.end()) {
            *cross = GetLetter(box);
            letters.erase(std::remove_if(cross + 1, letters.end(), isCross), letters.end());
        }
    }
}

bool IsBox(const CReadLetter& letter) {
    return letter.text.size() == 1 && (letter.text.front() == FilledBox || TextLayout::IsTickSign(letter.text.front()));
}

}  // namespace Recognition
