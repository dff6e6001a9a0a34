#include "Recognition/Layout/Pictures/DrawnLines.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <utility>

namespace Recognition {

namespace {

class CLineFinder {
public:
    CLineFinder(CPix pageInk, const VObj::CArray<VObj::CRect>& letterRows, int32_t pageResolution)
        : ink(std::move(pageInk)), rows(letterRows), resolution(pageResolution) {}

    CDrawnLines Find() {
        TakeThickFrames();
        TakeSolid();
        FindFrames();
        FindLines(true);
        FindLines(false);
        FindStrokes();
        return std::move(found);
    }

private:
    /// A part of the paper with lines around it.
    struct CHole {
        VObj::CRect place;
        /// Of its frame.
        float share = 0;
    };

    const CPix ink;
    const VObj::CArray<VObj::CRect>& rows;
    const int32_t resolution;
    CDrawnLines found;

    int32_t FromPoints(double points) const { return std::max(static_cast<int32_t>(points * resolution / 72), 1); }
    void TakeThickFrames();
    void TakeSolid();
    VObj::CArray<CHole> FindHoles() const;
    void FindFrames();
    void FindLines(bool areLevel);
    void FindStrokes();
};

/// Whether there is ink from one end of a line to the other, but for a few specks that are missing.
bool IsWhole(PIX* line) {
    const bool isLevel = pixGetWidth(line) > pixGetHeight(line);
    const CNumbers counts(isLevel ? pixCountPixelsByColumn(line) : pixCountPixelsByRow(line, nullptr));
    l_int32 empty = 0;
    return counts != nullptr && numaGetCountRelativeToZero(counts.get(), L_EQUAL_TO_ZERO, &empty) == 0 &&
           empty * 10 < numaGetCount(counts.get());
}

/// Nothing of a frame lies away from its edges, however thick its lines are. These would else be solid, or in pieces.
void CLineFinder::TakeThickFrames() {
    const int32_t thinnest = FromPoints(2);
    const int32_t thickest = FromPoints(9);
    const CPix thick = FindBricks(ink.get(), thinnest, thinnest);
    for (const VObj::CRect& frame : FindShapes(thick.get())) {
        const VObj::CRect inside = Widened(frame, -thickest, -thickest);
        const VObj::CRect sides[] = {{frame.left, frame.top, frame.right, inside.top},
                                     {frame.left, inside.bottom, frame.right, frame.bottom},
                                     {frame.left, frame.top, inside.left, frame.bottom},
                                     {inside.right, frame.top, frame.right, frame.bottom}};
        const auto isLine = [&](const VObj::CRect& side) { return IsWhole(Cut(thick.get(), side).get()); };
        if (std::min(Width(inside), Height(inside)) > thickest && GetBlackShare(Cut(thick.get(), inside).get()) == 0 &&
            std::ranges::all_of(sides, isLine)) {
            found.frames.push_back(frame);
            std::ranges::for_each(sides, [this](const VObj::CRect& side) { Fill(ink.get(), side, PIX_CLR); });
        }
    }
}

void CLineFinder::TakeSolid() {
    constexpr double thinnest = 4;
    const int32_t side = FromPoints(thinnest);
    const CPix solid = FindBricks(ink.get(), side, side);
    for (const VObj::CRect& shape : FindShapes(solid.get())) {
        const bool isBox = GetBlackShare(Cut(solid.get(), shape).get()) > 0.9f;
        (isBox ? found.marks : found.strokes).push_back(shape);
    }
    pixDilateBrick(solid.get(), solid.get(), 3, 3);
    pixSubtract(ink.get(), ink.get(), solid.get());
}

VObj::CArray<CLineFinder::CHole> CLineFinder::FindHoles() const {
    const int32_t gap = FromPoints(2) | 1;  // pale lines have some
    const CPix closed = Checked(pixCloseSafeBrick(nullptr, ink.get(), gap, gap));
    const CPix paper = Checked(pixInvert(nullptr, closed.get()));
    PIXA* parts = nullptr;
    const CBoxes boxes(pixConnComp(paper.get(), &parts, 4));
    VObj::CArray<CHole> holes;
    for (l_int32 i = 0; i < boxaGetCount(boxes.get()); ++i) {
        BOX box{};
        boxaGetBoxGeometry(boxes.get(), i, &box.x, &box.y, &box.w, &box.h);
        if (std::min(box.w, box.h) > FromPoints(5) && box.h * 2 < pixGetHeight(ink.get())) {
            const CPix part(pixaGetPix(parts, i, L_CLONE));
            const CPix inside = Checked(pixHolesByFilling(part.get(), 4));  // as a chart within its frame
            holes.push_back({ToRect(box), GetBlackShare(part.get()) + GetBlackShare(inside.get())});
        }
    }
    pixaDestroy(&parts);
    return holes;
}

/// The cells of a table share their edges.
void CLineFinder::FindFrames() {
    const int32_t edge = FromPoints(1);
    const int32_t thickest = FromPoints(4);
    const VObj::CArray<CHole> holes = FindHoles();
    for (const CHole& hole : holes) {
        const auto isBeside = [around = Widened(hole.place, thickest, thickest), &hole](const CHole& other) {
            return Common(other.place, hole.place).IsEmpty() && !Common(around, other.place).IsEmpty();
        };
        const VObj::CRect frame = Widened(hole.place, edge, edge);
        if (hole.share < 0.88f) {
            found.strokes.push_back(frame);
        } else if (std::ranges::none_of(holes, isBeside)) {
            found.frames.push_back(frame);
        }
    }
}

/// Long ones come first, which curves may touch.
void CLineFinder::FindLines(bool areLevel) {
    constexpr std::pair<double, double> lengths[] = {{30, 4}, {3.5, 2.5}};  // at least, and how thick they may be
    // They may slope a little.
    const CPix thick = Checked(pixDilateBrick(nullptr, ink.get(), areLevel ? 1 : 3, areLevel ? 3 : 1));
    for (const auto& [shortest, thickest] : lengths) {
        const int32_t length = FromPoints(shortest);
        const CPix lines = FindBricks(thick.get(), areLevel ? length : 1, areLevel ? 1 : length);
        for (const VObj::CRect& line : FindShapes(lines.get())) {
            const VObj::CRect place = areLevel ? Widened(line, 0, -1) : Widened(line, -1, 0);
            if (place.IsEmpty()) {  // what an uneven line leaves beside it
                continue;
            }
            if ((areLevel ? Height(place) : Width(place)) <= FromPoints(thickest) + 2) {
                found.lines.push_back(place);
                Fill(thick.get(), line, PIX_CLR);
            } else if (shortest == lengths[1].first) {
                found.strokes.push_back(place);
            }
        }
    }
}

/// What is left without level and upright lines, and lies not only beside a part of one, where that is thicker.
void CLineFinder::FindStrokes() {
    const int32_t shortest = std::max(resolution / 8, 1);
    const CPix lines = FindBricks(ink.get(), shortest, 1);
    const CPix upright = FindBricks(ink.get(), 1, shortest);
    pixOr(lines.get(), lines.get(), upright.get());
    pixDilateBrick(lines.get(), lines.get(), 3, 3);
    VObj::CArray<VObj::CRect> strokes = FindShapes(Checked(pixSubtract(nullptr, ink.get(), lines.get())).get());
    std::erase_if(strokes, [&](const VObj::CRect& stroke) {
        const auto isGround = [&](const VObj::CRect& row) { return CoversMost(row, stroke); };  // between letters
        const auto isEdge = [&, edge = FromPoints(1)](const VObj::CRect& line) {
            return Widened(line, edge, edge).IncludesRect(stroke);
        };
        const auto [thickness, length] = std::minmax({Width(stroke), Height(stroke)});
        const bool isEndOfLine = thickness <= FromPoints(2) && length <= FromPoints(6);
        return thickness < resolution / 50 || length < resolution / 14 || isEndOfLine ||
               std::ranges::any_of(rows, isGround) || std::ranges::any_of(found.lines, isEdge);
    });
    std::ranges::copy(strokes, std::back_inserter(found.strokes));
}

}  // namespace

CDrawnLines FindDrawnLines(CPix ink, const VObj::CArray<VObj::CRect>& rows, int32_t resolution) {
    return CLineFinder(std::move(ink), rows, resolution).Find();
}

}  // namespace Recognition
