#include "Recognition/Layout/Marks/SideBars.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

namespace {

/// Whether there is nothing but paper around a bar.
bool IsFree(PIX* ink, const VObj::CRect& bar, int32_t room) {
    constexpr int32_t soft = 3;
    const VObj::CRect around = Widened(bar, room, room);
    const VObj::CRect edge = Widened(bar, soft, soft);
    const VObj::CRect sides[] = {{around.left, around.top, around.right, edge.top},
                                 {around.left, edge.bottom, around.right, around.bottom},
                                 {around.left, edge.top, edge.left, edge.bottom},
                                 {edge.right, edge.top, around.right, edge.bottom}};
    return std::ranges::all_of(sides, [&](const VObj::CRect& side) {
        const CPix part = Cut(ink, side);
        return part != nullptr && GetBlackShare(part.get()) < 0.01f;
    });
}

/// Whether a bar is wider than any stroke of a letter, and higher than the line of text that begins beside it.
bool IsBeforeHeading(const VObj::CRect& bar, const VObj::CRect& letters) {
    const int32_t room = Height(bar) / 10;
    return Width(bar) * 4 > Height(letters) && letters.top > bar.top + room && letters.bottom < bar.bottom - room;
}

/// Whether lines begin beside a bar, and all of these between its ends. A single one is a heading.
bool IsBesideLines(const VObj::CRect& bar, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    constexpr int32_t fewestLetters = 3;
    const VObj::CRect beside{bar.right, bar.top, bar.right + resolution, bar.bottom};
    VObj::CArray<VObj::CRect> letters;
    std::ranges::copy_if(shapes, std::back_inserter(letters), [&](const VObj::CRect& shape) {
        return Height(shape) >= LeastLetterHeight(resolution) && !Common(shape, beside).IsEmpty();
    });
    const auto isInside = [&](const VObj::CRect& shape) { return shape.top >= bar.top && shape.bottom <= bar.bottom; };
    if (!std::ranges::all_of(letters, isInside)) {
        return false;
    }
    const auto isLine = [](const CShapeRow& row) { return row.count >= fewestLetters; };
    const VObj::CRect all = letters.empty() ? VObj::CRect() : FrameOf(letters);
    const std::ptrdiff_t lineCount = std::ranges::count_if(FindRows(std::move(letters)), isLine);
    return (lineCount > 1 && Height(bar) >= resolution / 4) || (lineCount == 1 && IsBeforeHeading(bar, all));
}

}  // namespace

VObj::CArray<VObj::CRect> FindSideBars(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes) {
    const int32_t shortest = page.resolution / 6;
    const int32_t widest = page.resolution / 5;
    const int32_t thinnest = std::max(page.resolution / 75, 1);
    PIX* const gray = page.pix.gray.get();
    const CPix ink = Checked(pixThresholdToBinary(gray, MeasurePaper(gray) * 17 / 20));
    const CPix solid = FindBricks(ink.get(), thinnest, shortest);
    VObj::CArray<VObj::CRect> bars = FindShapes(solid.get());
    std::erase_if(bars, [&](const VObj::CRect& bar) {
        return Width(bar) > widest || Height(bar) < 2 * Width(bar) || !IsFree(ink.get(), bar, page.resolution / 30) ||
               !IsBesideLines(bar, shapes, page.resolution);
    });
    return bars;
}

}  // namespace Recognition
