#include "Recognition/Layout/Marks/Scribbles.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <iterator>

namespace Recognition {

namespace {

/// Whether a pen went back and forth: most lines across a curve of a chart or an arrow meet it only once.
bool GoesBackAndForth(PIX* ink) {
    constexpr float fewest = 1.5f;
    const auto countStrokes = [&](int32_t right, int32_t down) {  // on such a line, on average
        const CPix moved = Checked(pixTranslate(nullptr, ink, right, down, L_BRING_IN_WHITE));
        return GetBlackShare(Checked(pixSubtract(nullptr, ink, moved.get())).get()) *
               static_cast<float>(right != 0 ? pixGetWidth(ink) : pixGetHeight(ink));
    };
    return std::max(countStrokes(1, 0), countStrokes(0, 1)) > fewest;
}

/// Whether short texts that end below each other stand on its left, as the numbers of a scale do beside a curve.
bool HasScale(const VObj::CRect& shape, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    constexpr std::ptrdiff_t fewest = 4;
    constexpr int32_t longest = 6;  // letters
    const VObj::CRect beside{shape.left - resolution / 2, shape.top - Height(shape), shape.left + resolution / 10,
                             shape.bottom + Height(shape)};
    VObj::CArray<VObj::CRect> letters = shapes;
    std::erase_if(letters, [&](const VObj::CRect& letter) {
        return Height(letter) < LeastLetterHeight(resolution) || !beside.IncludesRect(letter);
    });
    const VObj::CArray<CShapeRow> numbers = FindRows(std::move(letters));
    return std::ranges::any_of(numbers, [&](const CShapeRow& number) {
        return std::ranges::count_if(numbers, [&](const CShapeRow& other) {
                   return other.count <= longest &&
                          2 * std::abs(other.rect.right - number.rect.right) < Height(number.rect);
               }) >= fewest;
    });
}

/// Whether it only goes along its edges, as a piece of a frame.
bool IsHollow(PIX* ink) {
    const int32_t edge = pixGetHeight(ink) / 4;
    return GetBlackShare(Cut(ink, Widened(BoundsOf(ink), -edge, -edge)).get()) == 0;
}

bool IsScribble(PIX* binary, const VObj::CRect& shape, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    constexpr std::ptrdiff_t mostHidden = 3;
    if (Width(shape) < resolution / 2 || Width(shape) > 4 * resolution || Height(shape) < resolution / 8 ||
        Height(shape) > std::min(Width(shape), resolution * 4 / 5)) {
        return false;
    }
    // It may reach into the lines of text above and below it.
    const VObj::CRect middle = Widened(shape, 0, -std::min(Height(shape) / 3, resolution / 8));
    const auto isHidden = [&](const VObj::CRect& other) {
        return Height(other) > LeastLetterHeight(resolution) && other != shape && !Common(middle, other).IsEmpty();
    };
    const CPix ink = CutShape(binary, shape);
    const float black = GetBlackShare(ink.get());
    if (black > 0.2f || std::ranges::count_if(shapes, isHidden) > mostHidden) {
        return false;
    }
    const CPix lines = FindBricks(ink.get(), resolution / 5, 1);
    const CPix down = FindBricks(ink.get(), 1, resolution / 5);
    pixOr(lines.get(), lines.get(), down.get());
    return GetBlackShare(lines.get()) * 2 < black && !IsHollow(ink.get()) && GoesBackAndForth(ink.get()) &&
           !HasScale(shape, shapes, resolution);
}

/// Whether a shape that is larger than the letters of texts touches the frame of a drawing, or stands right beside it
/// on its line. So does the stroke below a signature, while lines to sign on are longer.
bool BelongsTo(const VObj::CRect& drawing, const VObj::CRect& shape, int32_t usualLetter) {
    const int32_t common = std::min(drawing.bottom, shape.bottom) - std::max(drawing.top, shape.top);
    const int32_t room = std::max(drawing.left - shape.right, shape.left - drawing.right);
    const bool isBeside = 2 * common > Height(shape) && 3 * room < Height(drawing);
    const bool isBelow = 2 * Width(shape) > Width(drawing) && 3 * Width(shape) < 4 * Width(drawing) &&
                         !Common(Widened(drawing, 0, usualLetter / 2), shape).IsEmpty();
    return Height(shape) < 2 * Height(drawing) &&
           (isBelow || (2 * Height(shape) > 3 * usualLetter && (isBeside || !Common(drawing, shape).IsEmpty())));
}

}  // namespace

VObj::CArray<VObj::CRect> FindScribbles(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes) {
    constexpr std::size_t most = 4;  // more are a text written by hand
    VObj::CArray<VObj::CRect> scribbles;
    std::ranges::copy_if(shapes, std::back_inserter(scribbles), [&](const VObj::CRect& shape) {
        return IsScribble(page.pix.binary.get(), shape, shapes, page.resolution);
    });
    return scribbles.size() <= most ? scribbles : VObj::CArray<VObj::CRect>();
}

VObj::CArray<VObj::CRect> FindLargerDrawings(const VObj::CArray<VObj::CRect>& scribbles, const CStraightPage& page,
                                             const VObj::CArray<VObj::CRect>& shapes,
                                             const VObj::CArray<VObj::CRect>& marks) {
    const int32_t usual = MeasureUsualLetters(shapes, LeastLetterHeight(page.resolution));
    VObj::CArray<VObj::CRect> drawings;
    for (const VObj::CRect& scribble : scribbles) {
        VObj::CRect whole = scribble;
        VObj::CArray<VObj::CRect> others = shapes;
        std::erase(others, scribble);
        std::ranges::copy_if(marks, std::back_inserter(others), [&](const VObj::CRect& mark) {
            return Common(mark, scribble).IsEmpty();  // else it may have texts that the scribble touches
        });
        while (std::erase_if(others, [&](const VObj::CRect& shape) {
                   const bool isPart = BelongsTo(whole, shape, usual);
                   whole = isPart ? Joined(whole, shape) : whole;
                   return isPart;
               }) > 0) {
        }
        if (whole != scribble && std::ranges::find(drawings, whole) == drawings.end()) {
            drawings.push_back(whole);
        }
    }
    return drawings;
}

}  // namespace Recognition
