#include "Drawings/DrawingParts.h"

#include "Drawings/Labels.h"

#include <cmath>
#include <utility>

namespace Drawings {

namespace {

class CPartFinder {
public:
    CPartFinder(std::vector<CDrawing>& pageDrawings, CDrawnPage drawnPage)
        : drawings(pageDrawings), page(std::move(drawnPage)), legends(page), labels(page, legends) {}

    void Find() {
        AddGrids();
        TakeLegendsFromTables();
        JoinParts();
        const std::vector<CDrawing> withoutLabels = drawings;
        std::ranges::for_each(drawings, [this](CDrawing& drawing) { labels.AddTo(drawing, drawings); });
        JoinOverlapping();
        AddCutBoxes();
        GrowToFrames();
        AddCutLabels();
        TakeBackTexts(withoutLabels);
    }

private:
    std::vector<CDrawing>& drawings;
    CDrawnPage page;
    const CLegends legends;
    const CLabelFinder labels;

    void TakeLegendsFromTables();
    bool AreOne(const CDrawing& one, const CDrawing& other);
    std::vector<CPlace> FindGrid(const CPlace& drawing, double CPlace::*begin, double CPlace::*end);
    void AddGrid(CDrawing& drawing, const std::vector<CPlace>& grid);
    void AddGrids();
    bool IsAlong(const CPlace& line, const CPlace& drawing);
    void JoinParts();
    void JoinDrawings();
    void JoinOverlapping();
    void AddCutBoxes();
    void GrowToFrames();
    void AddCutLabels();
    void TakeBackTexts(const std::vector<CDrawing>& withoutLabels);
};

/// Many have a frame.
void CPartFinder::TakeLegendsFromTables() {
    const auto framed = std::ranges::partition(page.tables, [this](const CPlace& box) { return !legends.AreAll(box); });
    page.boxes.insert(page.boxes.end(), framed.begin(), framed.end());
    page.tables.erase(framed.begin(), framed.end());
}

/// Whether two of them are parts of one drawing: they overlap, or stand near each other with no text between them. The
/// larger a drawing is, the further its parts lie apart, small ones most of all, as the moon from a house, and legends;
/// unless one knows how far.
bool CPartFinder::AreOne(const CDrawing& one, const CDrawing& other) {
    const auto side = [](const CDrawing& drawing) { return std::min(Width(drawing.place), Height(drawing.place)); };
    const double room = RoomBetween(one.place, other.place);
    const bool isOver = room == 0 && !(one.isRaster && other.isRaster);
    const double larger = std::max(side(one), side(other));
    const double known = std::max(one.room, other.room);
    const auto& [part, drawing] = std::minmax(
        one.place, other.place, [](const CPlace& first, const CPlace& second) { return Area(first) < Area(second); });
    const double most =
        8 * Area(part) < Area(drawing) ? std::min(5 * PartGap, larger / 3) : std::min(3 * PartGap, larger / 4);
    const double near = std::max({known, most, std::min(larger, FlatDrawing)});
    const bool areInColumn = known == 0 && !IsFlat(one.place) && !IsFlat(other.place) &&
                             std::abs(one.place.left - other.place.left) < 1 &&
                             std::abs(one.place.right - other.place.right) < 1;  // each beside a text of its own
    constexpr double picture = 72;                                               // large enough to be one by itself
    const bool areInRow = std::min(side(one), side(other)) > picture && std::abs(one.place.top - other.place.top) < 1 &&
                          std::abs(one.place.bottom - other.place.bottom) < 1 &&
                          std::abs(Width(one.place) - Width(other.place)) < 2;  // each above a text of its own
    const bool isInChart =
        (one.isChart && Holds(one.place, other.place)) || (other.isChart && Holds(other.place, one.place));
    const bool isLegend = room >= near && room < larger && legends.AreAll(part) && legends.MayBelongTo(drawing, part);
    const bool isNear =
        ((isLegend && !(one.isFramed && other.isFramed)) || (room < near && !one.isFramed && !other.isFramed)) &&
        !areInColumn && !areInRow && !one.isRaster && !other.isRaster;
    return (isOver || (isNear && !page.texts.IsBullet(part, drawing))) && !page.ReachesTable(drawing, part) &&
           (isOver || !page.ReachesText(drawing, part)) &&
           (isInChart || !page.texts.HoldText(Joined(one.place, other.place)));
}

/// Whether a line runs along one side of a drawing, as a floor below it or its measure does, with no text between. What
/// lies in a line of text is a dash, or a part of a letter.
bool CPartFinder::IsAlong(const CPlace& line, const CPlace& drawing) {
    const CPlace whole = Joined(line, drawing);
    const double longest = RoomBetween(line, drawing) < PartGap ? 2 : 1.1;
    const bool isLevel = Width(line) > Height(line);
    const bool isWithin = Width(whole) < (isLevel ? longest : 1.01) * Width(drawing) ||
                          Height(whole) < (isLevel ? 1.01 : longest) * Height(drawing);
    const auto isAcross = [&](const CPlace& text) { return HoldsMiddle(text, line) && !Touch(text, drawing); };
    return isWithin && page.texts.GetWords(whole).size() == page.texts.GetWords(drawing).size() &&
           std::ranges::none_of(page.texts.GetLines(), isAcross);
}

/// Also boxes with a label at most. What lies on a drawing is a part of no other.
void CPartFinder::JoinParts() {
    JoinDrawings();
    for (std::size_t count = 0; count != page.boxes.size();) {
        count = page.boxes.size();
        page.effort.Add(page.boxes.size() * drawings.size());
        std::erase_if(page.boxes, [&](const CPlace& box) {
            const auto liesOn = [&](const CDrawing& each) { return Holds(each.place, box); };
            if (std::ranges::any_of(drawings, liesOn)) {
                return true;
            }
            const auto drawing = std::ranges::find_if(drawings, [&](const CDrawing& each) {
                return AreOne(each, {box}) && (!IsFlat(box) || IsAlong(box, each.place)) &&
                       (Area(box) < Area(each.place) || page.texts.GetWords(box).empty());
            });
            if (drawing != drawings.end()) {
                drawing->place = Joined(drawing->place, box);
            }
            return drawing != drawings.end();
        });
    }
    JoinDrawings();
}

void CPartFinder::JoinDrawings() {
    constexpr std::size_t most = 1000;
    for (std::size_t count = 0; count != drawings.size() && drawings.size() < most;) {
        count = drawings.size();
        page.effort.Add(count * count);
        for (std::size_t i = 0; i < drawings.size(); ++i) {
            CDrawing& whole = drawings[i];
            const auto others = drawings.begin() + static_cast<std::ptrdiff_t>(i) + 1;
            const auto parts = std::remove_if(others, drawings.end(), [&](const CDrawing& other) {
                const bool isPart = AreOne(whole, other);
                if (isPart) {
                    whole = {Joined(whole.place, other.place), whole.isRaster || other.isRaster,
                             whole.isFramed || other.isFramed, whole.isChart || other.isChart,
                             std::max(whole.room, other.room)};
                }
                return isPart;
            });
            drawings.erase(parts, drawings.end());
        }
    }
}

/// Their labels may lie on each other, or reach near a small part.
void CPartFinder::JoinOverlapping() {
    constexpr std::size_t most = 1000;
    for (std::size_t i = 0; i < drawings.size() && drawings.size() < most; ++i) {
        page.effort.Add(drawings.size());
        const auto isOver = [&](const CDrawing& other) {
            const bool isSmall = 8 * Area(other.place) < Area(drawings[i].place);
            return &other != &drawings[i] && !other.isRaster && !drawings[i].isRaster &&
                   (Touch(Widened(drawings[i].place, -1), other.place) || (isSmall && AreOne(drawings[i], other)));
        };
        const auto other = std::ranges::find_if(drawings, isOver);
        if (other != drawings.end()) {
            drawings[i].place = Joined(drawings[i].place, other->place);
            labels.AddTo(drawings[i], drawings);
            drawings.erase(other);
            i = SIZE_MAX;  // it may lie on others now
        }
    }
}

/// A drawing that has taken names along has their frame, too.
void CPartFinder::AddCutBoxes() {
    page.effort.Add(page.boxes.size() * drawings.size());
    for (CDrawing& drawing : drawings) {
        for (const CPlace& box : page.boxes) {
            if (!drawing.isRaster && HoldsMiddle(drawing.place, box) && 4 * Area(box) < Area(drawing.place) &&
                !page.ReachesText(drawing.place, box)) {
                drawing.place = Joined(drawing.place, box);
            }
        }
    }
}

/// A drawing that fills most of a frame has all of it, if what is written there lies on the drawing, or is cut by it.
void CPartFinder::GrowToFrames() {
    for (CDrawing& drawing : drawings) {
        for (const CPlace& frame : page.tables) {
            const auto isOnDrawing = [&](const CPlace& word) { return Touch(word, drawing.place); };
            if (!drawing.isRaster && Holds(Widened(frame, 1), drawing.place) &&
                4 * Area(drawing.place) > 3 * Area(frame) &&
                std::ranges::all_of(page.texts.GetWords(frame), isOnDrawing)) {
                drawing.place = Joined(drawing.place, frame);
            }
        }
    }
}

/// A label that ends right beside a drawing is not cut. What goes on further is a text that the drawing lies behind, or
/// that begins with it, as with a number in a circle.
void CPartFinder::AddCutLabels() {
    for (CDrawing& drawing : drawings) {
        page.effort.Add(page.texts.GetLines().size());
        const CPlace inner = Widened(drawing.place, -1);
        for (const CPlace& line : page.texts.GetLines()) {
            const double middle = (line.top + line.bottom) / 2;
            const bool isCut = Touch(inner, line) && inner.top < middle && middle < inner.bottom;
            if (!drawing.isRaster && isCut && Height(line) < CPageTexts::LargestLabel &&
                Width(line) < 3 * Width(inner) && !page.texts.RunsOverEdge(line, inner) &&
                !page.ReachesTable(drawing.place, line) && !page.ReachesText(drawing.place, line)) {
                drawing.place = Joined(drawing.place, line);
            }
        }
    }
}

/// Where the labels of a drawing turn out to be a text beside it, that has none, rather than being lost as a whole. What
/// has words of its own may be cells.
void CPartFinder::TakeBackTexts(const std::vector<CDrawing>& withoutLabels) {
    const auto isDrawn = [this](const CDrawing& drawing) { return drawing.isChart || !page.IsBehindText(drawing); };
    const auto onTexts = std::ranges::stable_partition(drawings, isDrawn);
    std::vector<CDrawing> own;
    page.effort.Add(onTexts.size() * withoutLabels.size());
    std::ranges::copy_if(withoutLabels, std::back_inserter(own), [&](const CDrawing& part) {
        return page.texts.GetWords(part.place).empty() &&
               std::ranges::any_of(onTexts, [&](const CDrawing& whole) { return Holds(whole.place, part.place); });
    });
    drawings.erase(onTexts.begin(), onTexts.end());
    std::ranges::move(own, std::back_inserter(drawings));
}

/// Lines as long as each other that reach from one side of the drawing to the other at least. It lies on some of them,
/// not only between them: else they are those of a table above it, rules below headings, or frames side by side.
std::vector<CPlace> CPartFinder::FindGrid(const CPlace& drawing, double CPlace::*begin, double CPlace::*end) {
    constexpr std::ptrdiff_t fewest = 3;
    std::vector<CPlace> across;
    page.effort.Add(page.shapes.size());
    for (const CDrawnShape& shape : page.shapes) {
        const CPlace& line = shape.place;
        if (shape.kind == CDrawnShape::EKind::Line && line.*begin < drawing.*begin + 1 &&
            line.*end > drawing.*end - 1 && line.*end - line.*begin < 1.5 * (drawing.*end - drawing.*begin)) {
            across.push_back(line);
        }
    }
    page.effort.Add(across.size() * across.size());
    std::vector<CPlace> grid;
    std::ranges::copy_if(across, std::back_inserter(grid), [&](const CPlace& line) {
        std::vector<CPlace> alike;
        std::ranges::copy_if(across, std::back_inserter(alike), [&](const CPlace& other) {
            return std::abs(line.*begin - other.*begin) < 1 && std::abs(line.*end - other.*end) < 1;
        });
        const bool isUpright = begin == &CPlace::top;  // as few lines between texts are
        const auto countIn = [&](const CPlace& place) {
            return std::ranges::count_if(alike, [&](const CPlace& other) { return Touch(other, place); });
        };
        return std::ssize(alike) >= fewest && countIn(drawing) > (isUpright ? 0 : 1) &&
               countIn(Widened(drawing, -2)) > 0;
    });
    return grid;
}

/// A grid belongs to what is drawn on it, unless there are rows of a table.
void CPartFinder::AddGrid(CDrawing& drawing, const std::vector<CPlace>& grid) {
    constexpr double widest = 72;             // between two lines
    constexpr std::ptrdiff_t fewestRows = 3;  // of a table
    CPlace whole = drawing.place;
    for (bool isChanged = !drawing.isRaster; std::exchange(isChanged, false);) {
        for (const CPlace& line : grid) {
            if (!Holds(whole, line) && RoomBetween(whole, line) < widest) {
                whole = Joined(whole, line);
                isChanged = true;
            }
        }
    }
    if (page.texts.AreLabels(whole) && page.texts.CountRows(whole) < fewestRows) {
        drawing.place = whole;
    }
}

void CPartFinder::AddGrids() {
    for (CDrawing& drawing : drawings) {
        AddGrid(drawing, FindGrid(drawing.place, &CPlace::left, &CPlace::right));
        AddGrid(drawing, FindGrid(drawing.place, &CPlace::top, &CPlace::bottom));
    }
}

}  // namespace

void AddParts(std::vector<CDrawing>& drawings, CDrawnPage page) {
    CPartFinder(drawings, std::move(page)).Find();
}

}  // namespace Drawings
