#include "Recognition/Page/LetterBoxes.h"

#include "Recognition/Page/LinesOnWords.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <utility>

namespace Recognition {

namespace {

class CBoxSeeker {
public:
    CBoxSeeker(PIX* binary, int32_t resolution)
        : ink(binary), inch(resolution), thickness(std::max(resolution / 60, 3)), sides(FindSides()) {}

    /// Draws their lines on the other picture.
    VObj::CArray<CLetterBoxes> Find(PIX* lines) const;

private:
    PIX* ink;
    int32_t inch;
    int32_t thickness;
    /// Upright strokes that may stand between two boxes, from left to right.
    VObj::CArray<VObj::CRect> sides;

    VObj::CArray<VObj::CRect> FindSides() const;
    const VObj::CRect* FindNext(const VObj::CRect& side, int32_t least, int32_t most) const;
    VObj::CArray<VObj::CRect> Follow(const VObj::CRect& first) const;
    VObj::COptional<int32_t> FindEdge(int32_t left, int32_t right, int32_t y) const;
    bool IsFreeAtEdge(const VObj::CRect& box) const;
    VObj::CArray<VObj::CRect> FindLetters(const VObj::CRect& box) const;
    bool HoldsLetter(const VObj::CRect& box) const;
    VObj::CArray<VObj::CRect> FindBoxes(const VObj::CArray<VObj::CRect>& row) const;
    bool IsBeside(const VObj::CArray<VObj::CRect>& row, const CLetterBoxes& known) const;
    void DrawLines(const VObj::CRect& box, PIX* lines) const;
};

/// Taller than the strokes of printed letters. Those of a worn print are in pieces.
VObj::CArray<VObj::CRect> CBoxSeeker::FindSides() const {
    const CPix whole = Checked(pixDilateBrick(nullptr, ink, 3, 1));
    pixCloseSafeBrick(whole.get(), whole.get(), 1, inch / 20);
    VObj::CArray<VObj::CRect> found = FindShapes(FindBricks(whole.get(), 1, inch / 6).get());
    std::erase_if(
        found, [this](const VObj::CRect& side) { return Width(side) > 2 * thickness + 2 || Height(side) * 2 > inch; });
    std::ranges::sort(found, {}, &VObj::CRect::left);
    return found;
}

/// The nearest one that stands beside another, within a distance.
const VObj::CRect* CBoxSeeker::FindNext(const VObj::CRect& side, int32_t least, int32_t most) const {
    const int32_t x = MiddleOf(side).x;
    const int32_t near = Height(side) / 5;
    auto next = std::ranges::lower_bound(sides, x + least - inch / 10, {}, &VObj::CRect::left);
    for (; next != sides.end() && next->left <= x + most; ++next) {
        const int32_t distance = MiddleOf(*next).x - x;
        if (distance >= least && distance <= most && std::abs(next->top - side.top) <= near &&
            std::abs(next->bottom - side.bottom) <= near) {
            return &*next;
        }
    }
    return nullptr;
}

/// The sides of boxes that are all as wide as the first one. A worn print may have lost single ones.
VObj::CArray<VObj::CRect> CBoxSeeker::Follow(const VObj::CRect& first) const {
    VObj::CArray<VObj::CRect> row = {first};
    const VObj::CRect* next = FindNext(first, Height(first) * 2 / 5, Height(first) * 7 / 5);
    const int32_t width = next != nullptr ? MiddleOf(*next).x - MiddleOf(first).x : 0;
    const int32_t near = std::max(width / 10, 2);
    while (next != nullptr) {
        row.push_back(*next);
        next = FindNext(row.back(), width - near, width + near);
        if (next == nullptr && (next = FindNext(row.back(), 2 * width - near, 2 * width + near)) != nullptr) {
            row.push_back(Moved(row.back(), width, 0));
        }
    }
    return row;
}

/// The middle of the level line nearby that closes a box.
VObj::COptional<int32_t> CBoxSeeker::FindEdge(int32_t left, int32_t right, int32_t y) const {
    const VObj::CRect place = Common({left, y - 2 * thickness, right, y + 2 * thickness}, BoundsOf(ink));
    const CPix part = Cut(ink, place);
    if (part == nullptr) {
        return std::nullopt;
    }
    const CPix thick = Checked(pixDilateBrick(nullptr, part.get(), 1, 3));  // it may slope a little
    int32_t first = INT32_MAX;
    int32_t last = 0;
    for (int32_t row = 0; row < Height(place); ++row) {
        if (CountBlack(thick.get(), {0, row, Width(place), row + 1}) * 5 > 3 * Width(place)) {
            first = std::min(first, row);
            last = row;
        }
    }
    return first <= last ? VObj::COptional<int32_t>(place.top + (first + last) / 2) : std::nullopt;
}

/// Whether there is free paper all around what stands in a box, unlike around the letters of dense lines, whose stems
/// and feet may look like boxes.
bool CBoxSeeker::IsFreeAtEdge(const VObj::CRect& box) const {
    const VObj::CRect outer = Widened(box, -thickness, -thickness);
    const VObj::CRect inner = Widened(outer, -thickness, -thickness);
    return (CountBlack(ink, outer) - CountBlack(ink, inner)) * 12 < Area(outer) - Area(inner);
}

VObj::CArray<VObj::CRect> CBoxSeeker::FindLetters(const VObj::CRect& box) const {
    const CPix inside = Cut(ink, Widened(box, -thickness, -2 * thickness));
    VObj::CArray<VObj::CRect> letters = inside ? FindShapes(inside.get()) : VObj::CArray<VObj::CRect>();
    std::erase_if(letters, [&](const VObj::CRect& letter) { return Height(letter) * 5 < Height(box); });
    return letters;
}

/// Or nothing: no word or number, and no line.
bool CBoxSeeker::HoldsLetter(const VObj::CRect& box) const {
    const CPix inside = Cut(ink, Widened(box, -thickness, -2 * thickness));
    if (inside == nullptr || GetBlackShare(FindBricks(inside.get(), Width(box) * 3 / 4, 1).get()) > 0) {
        return false;
    }
    VObj::CArray<VObj::CRect> letters = FindLetters(box);
    std::ranges::sort(letters, {}, &VObj::CRect::left);
    return std::ranges::adjacent_find(letters, [](const VObj::CRect& letter, const VObj::CRect& next) {
               return next.left > letter.right;
           }) == letters.end();
}

/// The boxes between such sides; none if they are no boxes of letters. What somebody has written may cross the lines of
/// some.
VObj::CArray<VObj::CRect> CBoxSeeker::FindBoxes(const VObj::CArray<VObj::CRect>& row) const {
    VObj::CArray<VObj::CRect> boxes;
    std::ptrdiff_t sure = 0;
    for (std::size_t i = 1; i < row.size(); ++i) {
        VObj::CRect box{MiddleOf(row[i - 1]).x, (row[i - 1].top + row[i].top) / 2, MiddleOf(row[i]).x,
                        (row[i - 1].bottom + row[i].bottom) / 2};
        const auto top = FindEdge(box.left, box.right, box.top);
        const auto bottom = FindEdge(box.left, box.right, box.bottom);
        box.top = top.value_or(box.top);
        box.bottom = bottom.value_or(box.bottom);
        sure += top && bottom && IsFreeAtEdge(box) && HoldsLetter(box) ? 1 : 0;
        boxes.push_back(box);
    }
    return sure * 5 >= std::ssize(boxes) * 4 ? std::move(boxes) : VObj::CArray<VObj::CRect>();
}

/// Whether these would be boxes of the same size on the same level, as those for the date behind those for a number.
bool CBoxSeeker::IsBeside(const VObj::CArray<VObj::CRect>& row, const CLetterBoxes& known) const {
    const int32_t width =
        (MiddleOf(row.back()).x - MiddleOf(row.front()).x) / std::max<int32_t>(std::ssize(row) - 1, 1);
    return std::abs(row.front().top - known.rect.top) <= thickness &&
           std::abs(row.front().bottom - known.rect.bottom) <= thickness &&
           std::abs(width - Width(known.rect) / known.count) <= thickness;
}

void CBoxSeeker::DrawLines(const VObj::CRect& box, PIX* lines) const {
    const VObj::CRect outside = Widened(box, thickness, thickness);
    const VObj::CRect inside = Widened(box, -thickness, -thickness);
    Fill(lines, {outside.left, outside.top, outside.right, inside.top}, PIX_SET);
    Fill(lines, {outside.left, inside.bottom, outside.right, outside.bottom}, PIX_SET);
    Fill(lines, {outside.left, outside.top, inside.left, outside.bottom}, PIX_SET);
    Fill(lines, {inside.right, outside.top, outside.right, outside.bottom}, PIX_SET);
}

VObj::CArray<CLetterBoxes> CBoxSeeker::Find(PIX* lines) const {
    constexpr std::size_t fewest = 4;
    constexpr std::size_t fewestBeside = 2;
    VObj::CArray<CLetterBoxes> found;
    for (const VObj::CRect& side : sides) {
        if (std::ranges::any_of(found, [&](const CLetterBoxes& known) { return CoversMost(known.rect, side); })) {
            continue;
        }
        const VObj::CArray<VObj::CRect> row = Follow(side);
        const auto isBeside = [&](const CLetterBoxes& known) { return IsBeside(row, known); };
        const std::size_t least = std::ranges::any_of(found, isBeside) ? fewestBeside : fewest;
        const VObj::CArray<VObj::CRect> boxes = row.size() > least ? FindBoxes(row) : VObj::CArray<VObj::CRect>();
        if (!boxes.empty()) {
            const auto isFree = [this](const VObj::CRect& box) { return FindLetters(box).empty(); };
            std::ranges::for_each(boxes, [&](const VObj::CRect& box) { DrawLines(box, lines); });
            found.push_back({Joined(FrameOf(boxes), Joined(row.front(), row.back())),
                             static_cast<int32_t>(boxes.size()), std::ranges::all_of(boxes, isFree)});
        }
    }
    return found;
}

}  // namespace

VObj::CArray<CLetterBoxes> TakeLetterBoxes(CPagePix& pix, int32_t resolution) {
    const CPix lines = Checked(pixCreateTemplate(pix.binary.get()));
    VObj::CArray<CLetterBoxes> boxes = CBoxSeeker(pix.binary.get(), resolution).Find(lines.get());
    if (!boxes.empty()) {
        EraseLines(lines.get(), resolution, pix);
    }
    return boxes;
}

}  // namespace Recognition
