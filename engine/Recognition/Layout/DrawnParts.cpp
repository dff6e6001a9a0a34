#include "Recognition/Layout/DrawnParts.h"

#include "Recognition/Layout/Pictures.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

namespace {

bool IsSmall(const VObj::CRect& shape, int32_t resolution) {
    return std::max(Width(shape), Height(shape)) < resolution / 4;
}

/// Also those of headings, which have others as tall beside them. A box of a drawing may have, too, but holds texts.
bool IsLetterAmong(const VObj::CArray<VObj::CRect>& shapes, const VObj::CRect& shape, int32_t resolution) {
    constexpr std::ptrdiff_t fewestLetters = 3;
    if (Height(shape) < LeastLetterHeight(resolution) || IsSmall(shape, resolution)) {
        return Height(shape) >= LeastLetterHeight(resolution);
    }
    const auto isInside = [&](const VObj::CRect& other) {
        return Height(other) >= LeastLetterHeight(resolution) && other != shape && shape.IncludesRect(other);
    };
    const auto isNext = [&](const VObj::CRect& other) {
        const int32_t gap = std::max(other.left - shape.right, shape.left - other.right);
        return gap > -Width(shape) / 4 && gap * 3 < Height(shape) && Height(other) * 2 > Height(shape) &&
               Height(other) * 2 < Height(shape) * 3 && Height(Common(shape, other)) * 2 > Height(shape);
    };
    return Height(shape) < resolution && std::ranges::any_of(shapes, isNext) &&
           std::ranges::count_if(shapes, isInside) < fewestLetters;
}

/// All that is darker than the paper and larger than letters, black and white.
CPix FindLargeInk(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes) {
    const int32_t soft = page.resolution / 100;  // the edges of letters
    const int32_t smallest = page.resolution / 4;
    PIX* const gray = page.pix.gray.get();
    const CPix ink = Checked(pixThresholdToBinary(gray, MeasurePaper(gray) * 94 / 100));
    pixOr(ink.get(), ink.get(), page.pix.binary.get());
    for (const VObj::CRect& shape : shapes) {
        if (IsLetterAmong(shapes, shape, page.resolution)) {
            Fill(ink.get(), Widened(shape, soft, soft), PIX_CLR);
        }
    }
    return Checked(pixSelectBySize(ink.get(), smallest, smallest, 8, L_SELECT_IF_EITHER, L_SELECT_IF_GTE, nullptr));
}

/// What lines go around.
VObj::CArray<VObj::CRect> FindBoxes(PIX* ink, int32_t resolution) {
    VObj::CArray<VObj::CRect> boxes;
    const CPix paper = Checked(pixInvert(nullptr, ink));
    const CBoxes found(pixConnCompBB(paper.get(), 4));
    for (l_int32 i = 0; i < boxaGetCount(found.get()); ++i) {
        BOX box{};
        boxaGetBoxGeometry(found.get(), i, &box.x, &box.y, &box.w, &box.h);
        if (std::min(box.w, box.h) > resolution / 7 && box.w * 2 < pixGetWidth(ink)) {
            boxes.push_back(ToRect(box));
        }
    }
    return boxes;
}

/// Those that are neither level nor upright.
VObj::CArray<VObj::CRect> FindSlantedStrokes(PIX* ink, const VObj::CArray<VObj::CRect>& rows, int32_t resolution) {
    constexpr int32_t shortestWord = 3;
    const int32_t shortest = std::max(resolution / 8, 1);
    const CPix lines = Checked(pixOpenCompBrick(nullptr, ink, shortest, 1));
    const CPix upright = Checked(pixOpenCompBrick(nullptr, ink, 1, shortest));
    pixOr(lines.get(), lines.get(), upright.get());
    pixDilateBrick(lines.get(), lines.get(), 3, 3);
    VObj::CArray<VObj::CRect> strokes = FindShapes(Checked(pixSubtract(nullptr, ink, lines.get())).get());
    std::erase_if(strokes, [&](const VObj::CRect& stroke) {
        const auto isGround = [&](const VObj::CRect& row) { return CoversMost(row, stroke); };  // between letters
        return std::min(Width(stroke), Height(stroke)) < resolution / 50 ||
               std::max(Width(stroke), Height(stroke)) < resolution / 14 || std::ranges::any_of(rows, isGround);
    });
    VObj::CArray<VObj::CRect> letters = strokes;  // that touch a line
    std::erase_if(letters, [](const VObj::CRect& stroke) { return Width(stroke) > 2 * Height(stroke); });
    VObj::CArray<CShapeRow> words = FindRows(std::move(letters));
    std::erase_if(words,
                  [&](const CShapeRow& row) { return row.count < shortestWord || Height(row.rect) >= resolution / 4; });
    std::erase_if(strokes, [&](const VObj::CRect& stroke) {
        return std::ranges::any_of(words, [&](const CShapeRow& word) { return word.rect.IncludesRect(stroke); });
    });
    return strokes;
}

/// Whether lines stand closer together than any text fits between, as in drawings of furniture.
bool LeavesNoRoom(PIX* lines, int32_t resolution) {
    const int32_t narrow = std::max(resolution / 10, 1);
    const int32_t solid = std::max(resolution / 12, 1);
    const CPix closed = Checked(pixCloseSafeBrick(nullptr, lines, narrow, narrow));
    const CPix filled = Checked(pixOpenBrick(nullptr, closed.get(), solid, solid));
    return GetBlackShare(filled.get()) > 0.1f * GetBlackShare(closed.get());
}

/// Whether something low stands on a line as wide, as signatures do.
bool StandsOnLine(PIX* ink, int32_t resolution) {
    if (pixGetHeight(ink) * 2 > resolution || pixGetWidth(ink) < 2 * pixGetHeight(ink)) {
        return false;
    }
    const CPix lines = Checked(pixOpenBrick(nullptr, ink, pixGetWidth(ink) / 3, 1));
    const VObj::CArray<VObj::CRect> found = FindShapes(lines.get());
    return !found.empty() && std::ranges::all_of(found, [&](const VObj::CRect& line) {
        return std::abs(line.top - found.front().top) < resolution / 25;
    });
}

/// How many of some boxes touch no other.
std::ptrdiff_t CountApart(const VObj::CArray<VObj::CRect>& boxes, int32_t resolution) {
    const int32_t near = resolution / 25;
    return std::ranges::count_if(boxes, [&](const VObj::CRect& box) {
        return std::ranges::none_of(boxes, [&](const VObj::CRect& other) {
            return Common(box, other).IsEmpty() && !Common(Widened(box, near, near), other).IsEmpty();
        });
    });
}

/// Whether a dark area has other edges than level and upright ones.
bool IsRound(PIX* area) {
    constexpr int32_t shortest = 7;
    const CPix inside = Checked(pixErodeBrick(nullptr, area, 3, 3));
    const CPix edge = Checked(pixSubtract(nullptr, area, inside.get()));
    const CPix lines = Checked(pixOpenCompBrick(nullptr, edge.get(), shortest, 1));
    const CPix upright = Checked(pixOpenCompBrick(nullptr, edge.get(), 1, shortest));
    pixOr(lines.get(), lines.get(), upright.get());
    return GetBlackShare(lines.get()) < 0.8f * GetBlackShare(edge.get());
}

/// Shadows and uneven paper fade away, and are hardly darker inside their edge than outside.
bool HasClearEdge(PIX* ground, PIX* areas, const VObj::CRect& shape) {
    constexpr int32_t rim = 4;
    const VObj::CRect around = Common(Widened(shape, rim, rim), BoundsOf(ground));
    const CPix levels = Cut(ground, around);
    const CPix area = Cut(areas, around);
    const CPix inside = Checked(pixErodeBrick(nullptr, area.get(), 2 * rim + 1, 2 * rim + 1));
    pixXor(inside.get(), inside.get(), area.get());
    const CPix outside = Checked(pixDilateBrick(nullptr, area.get(), 2 * rim + 1, 2 * rim + 1));
    pixXor(outside.get(), outside.get(), area.get());
    l_float32 inner = 0;
    l_float32 outer = 0;
    return pixGetAverageMasked(levels.get(), inside.get(), 0, 0, 1, L_MEAN_ABSVAL, &inner) != 0 ||
           pixGetAverageMasked(levels.get(), outside.get(), 0, 0, 1, L_MEAN_ABSVAL, &outer) != 0 ||
           inner < 0.975f * outer;
}

/// Where things may lie. Shadows, and what lies around the sheet, reach the edge of the page.
VObj::CRect FindPrintedPart(const CStraightPage& page) {
    const int32_t edge = page.resolution / 75;
    return Widened(BoundsOf(page.pix.gray.get()), -edge, -edge);
}

/// What is darker than the paper as a whole. Photographed paper is so for other reasons.
VObj::CArray<CDrawnPart> FindAreas(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes,
                                   const VObj::CArray<VObj::CRect>& rows, PIX* ground, int32_t scale) {
    constexpr std::ptrdiff_t mostLabels = 4;
    if (MayBePhoto(page)) {
        return {};
    }
    const int32_t resolution = page.resolution;
    const VObj::CRect whole = BoundsOf(page.pix.gray.get());
    const VObj::CRect printed = FindPrintedPart(page);
    const int32_t paper = MeasurePaper(page.pix.gray.get());
    const int32_t thinnest = std::max(resolution / scale / 16, 1);
    VObj::CArray<CDrawnPart> parts;
    for (const int32_t percent : {97, 90}) {  // pale grounds, and what is darker on them
        const CPix tinted = Checked(pixThresholdToBinary(ground, paper * percent / 100));
        const CPix areas = Checked(pixOpenBrick(nullptr, tinted.get(), thinnest, thinnest));
        for (const VObj::CRect& shape : FindShapes(areas.get())) {
            const VObj::CRect place = Common(Enlarged(shape, scale), whole);
            const auto isStroke = [&](const VObj::CRect& row) { return CoversMost(row, place); };
            if (std::max(Width(place), Height(place)) < resolution / 8 || Area(place) * 2 > Area(whole) ||
                !printed.IncludesRect(place) || std::ranges::any_of(rows, isStroke) ||
                !HasClearEdge(ground, areas.get(), shape)) {
                continue;
            }
            const auto isTextInside = [&](const VObj::CRect& row) { return CoversMost(place, row); };
            const auto isLetterInside = [&](const VObj::CRect& letter) {
                return Height(letter) >= LeastLetterHeight(resolution) && IsSmall(letter, resolution) &&
                       CoversMost(place, letter);
            };
            const bool isDrawn =
                (std::ranges::count_if(rows, isTextInside) <= mostLabels && IsRound(Cut(areas.get(), shape).get())) ||
                std::ranges::none_of(shapes, isLetterInside);
            parts.push_back({place, isDrawn, true});
        }
    }
    return parts;
}

/// What the lines of one shape tell, by the boxes with texts and the slanted strokes of the page.
CDrawnPart Judge(const VObj::CRect& shape, PIX* ink, VObj::CArray<VObj::CRect> boxes,
                 const VObj::CArray<VObj::CRect>& strokes, int32_t resolution) {
    constexpr std::ptrdiff_t fewestBoxes = 3;
    std::erase_if(boxes, [&](const VObj::CRect& box) { return !shape.IncludesRect(box); });
    const std::ptrdiff_t apart = CountApart(boxes, resolution);
    int32_t slanted = 0;
    for (const VObj::CRect& stroke : strokes) {
        slanted += shape.IncludesRect(stroke) ? std::max(Width(stroke), Height(stroke)) : 0;
    }
    const bool areLinked = apart >= fewestBoxes && apart * 2 > std::ssize(boxes);
    const bool isSlanted = slanted * 8 > std::max(Width(shape), Height(shape)) && slanted * 4 > resolution;
    const auto isFull = [&] {
        return std::min(Width(shape), Height(shape)) > resolution / 4 && LeavesNoRoom(ink, resolution);
    };
    return {shape, areLinked || (!StandsOnLine(ink, resolution) && (isSlanted || isFull())), false,
            std::ssize(boxes) > fewestBoxes && apart * 2 < std::ssize(boxes)};
}

}  // namespace

VObj::CArray<VObj::CRect> FindLetterRows(const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    VObj::CArray<VObj::CRect> letters;
    std::ranges::copy_if(shapes, std::back_inserter(letters),
                         [&](const VObj::CRect& shape) { return IsLetterAmong(shapes, shape, resolution); });
    VObj::CArray<VObj::CRect> rows;
    std::ranges::transform(FindRows(std::move(letters)), std::back_inserter(rows), &CShapeRow::rect);
    return rows;
}

VObj::CArray<CDrawnPart> FindDrawnParts(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes,
                                        const VObj::CArray<VObj::CRect>& rows, PIX* ground, int32_t scale) {
    const int32_t resolution = page.resolution;
    VObj::CArray<CDrawnPart> parts = FindAreas(page, shapes, rows, ground, scale);
    const CPix ink = FindLargeInk(page, shapes);
    VObj::CArray<VObj::CRect> boxes = FindBoxes(ink.get(), resolution);
    std::ranges::transform(parts, std::back_inserter(boxes), &CDrawnPart::place);
    std::erase_if(boxes, [&](const VObj::CRect& box) {
        return std::ranges::none_of(
            rows, [&](const VObj::CRect& row) { return CoversMost(box, row) && Height(box) * 2 > Height(row) * 3; });
    });
    // Tinted grounds, stains and what shows through the paper are pale.
    const CPix clear = Checked(pixAnd(nullptr, ink.get(), page.pix.binary.get()));
    const VObj::CArray<VObj::CRect> strokes = FindSlantedStrokes(clear.get(), rows, resolution);
    const VObj::CArray<VObj::CRect> scribbles = FindScribbles(page, shapes);
    const VObj::CRect printed = FindPrintedPart(page);
    for (const VObj::CRect& shape : FindShapes(ink.get())) {
        const auto isScribble = [&](const VObj::CRect& scribble) {
            return CoversMost(scribble, shape) && Area(shape) * 10 < Area(scribble) * 11;
        };
        if (Area(shape) * 2 < Area(BoundsOf(ink.get())) && printed.IncludesRect(shape)) {
            parts.push_back(Judge(shape, Cut(clear.get(), shape).get(), boxes, strokes, resolution));
            parts.back().isDrawn &= std::ranges::none_of(scribbles, isScribble);
        }
    }
    return parts;
}

}  // namespace Recognition
