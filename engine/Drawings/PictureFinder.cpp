#include "Drawings/PictureFinder.h"

#include "Drawings/DrawingParts.h"
#include "Drawings/DrawingSigns.h"
#include "Drawings/FlowCharts.h"
#include "Drawings/Headlines.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <set>
#include <span>
#include <tuple>
#include <utility>

namespace Drawings {

namespace {

using EKind = CDrawnShape::EKind;

bool HaveCommonSide(const CPlace& one, const CPlace& other) {
    const auto areSame = [](double edge, double otherEdge) { return std::abs(edge - otherEdge) < 1; };
    return (areSame(one.left, other.left) && areSame(one.right, other.right)) ||
           (areSame(one.top, other.top) && areSame(one.bottom, other.bottom));
}

/// Where so many strokes begin on one level, with little room between each and the next.
std::vector<CPlace> FindRowsOfStrokes(std::vector<CPlace> strokes, std::size_t fewest, double widestRoom) {
    std::vector<CPlace> rows;
    std::ranges::sort(strokes, {}, [](const CPlace& stroke) { return std::pair(std::round(stroke.top), stroke.left); });
    for (std::size_t begin = 0, end = 0; begin < strokes.size(); begin = end) {
        CPlace whole = strokes[begin];
        std::size_t count = 1;
        for (end = begin + 1; end < strokes.size(); ++end) {
            const CPlace& next = strokes[end];
            if (std::abs(next.top - whole.top) > 1 || next.left > whole.right + widestRoom) {
                break;
            }
            count += next.left > whole.right ? 1 : 0;  // some are drawn twice
            whole = Joined(whole, next);
        }
        if (count >= fewest) {
            rows.push_back(whole);
        }
    }
    return rows;
}

/// Colours that run into each other are drawn as many boxes, each a little smaller than the one before it and with
/// three of its sides. Behind a text they are one ground.
std::vector<CDrawnShape> JoinGradients(const std::vector<CDrawnShape>& shapes, const CPageTexts& texts) {
    constexpr std::ptrdiff_t fewest = 10;
    const auto goesOn = [](const CDrawnShape& one, const CDrawnShape& other) {
        constexpr double same = 0.1;
        const double steps[] = {one.place.left - other.place.left, one.place.top - other.place.top,
                                one.place.right - other.place.right, one.place.bottom - other.place.bottom};
        return one.kind == EKind::Area && other.kind == EKind::Area &&
               std::ranges::count_if(steps, [](double step) { return std::abs(step) < same; }) >= 3;
    };
    std::vector<CDrawnShape> joined;
    for (auto begin = shapes.begin(); begin != shapes.end();) {
        const auto last = std::adjacent_find(begin, shapes.end(), std::not_fn(goesOn));
        const auto end = last == shapes.end() ? last : last + 1;
        const CDrawnShape& largest = *std::max_element(
            begin, end, [](const auto& one, const auto& other) { return Area(one.place) < Area(other.place); });
        if (end - begin >= fewest && !texts.GetWords(largest.place).empty()) {
            joined.push_back(largest);
        } else {
            joined.insert(joined.end(), begin, end);
        }
        begin = end;
    }
    return joined;
}

class CPictureFinder {
public:
    CPictureFinder(const std::vector<CDrawnShape>& drawnShapes, const std::vector<CPlace>& words, double width,
                   double height)
        : texts(words, effort), page{0, 0, width, height} {
        const bool hasGroundInStrips = IsInStrips(drawnShapes);
        for (const CDrawnShape& shape : JoinGradients(drawnShapes, texts)) {
            if (!hasGroundInStrips || !IsStrip(shape)) {
                Add(shape);
            }
        }
        JoinDashes(shapes);
    }

    std::vector<CFoundPicture> Find() {
        JoinShapes();
        FindDrawings();
        if (const auto charts = FindPageOfFlowCharts()) {
            return {{*charts, false}};
        }
        FindBars();
        FindStrokes();
        FindLogo();
        std::ranges::copy(FindRowsOfBoxes(shapes, texts.GetWords()), std::back_inserter(pictures));
        SortGrounds();
        FindDrawnApart();
        GrowToGrounds();
        RemoveDrawingsOnText();
        AddParts(pictures, {texts, shapes, std::move(boxes), std::move(tables), effort});
        return Take();
    }

private:
    CEffort effort;
    const CPageTexts texts;
    const CPlace page;
    std::vector<CDrawnShape> shapes;
    std::vector<CDrawnShape> grounds;
    std::vector<std::size_t> groups;
    std::vector<CDrawing> pictures;
    std::vector<CPlace> flowCharts;
    /// And frames of texts.
    std::vector<CPlace> tables;
    /// With a label at most, they may be parts of a drawing beside them.
    std::vector<CPlace> boxes;
    /// Boxes that may be those of a chart: without text, or with a number at most.
    std::vector<CPlace> bars;
    std::vector<CPlace> barsWithNumbers;

    void Add(const CDrawnShape& shape);
    bool IsStrip(const CDrawnShape& shape) const;
    bool IsInStrips(const std::vector<CDrawnShape>& drawn) const;
    /// Whether the page has hardly more than a title, so that a picture that fills it is no ground of texts.
    bool MayBeCover() const {
        constexpr std::size_t longestTitle = 15;
        return texts.GetWords().size() <= longestTitle;
    }
    bool IsAsPage(const CPlace& place) const { return Area(Common(place, page)) > 0.8 * Area(page); }
    bool DecoratesPage(const CPlace& place) const;
    bool IsBehindText(const CDrawing& picture);
    bool CutsText(const CPlace& place);
    void RemoveDrawingsOnText();
    std::size_t GroupOf(std::size_t shape);
    void JoinShapes();
    static bool AreJoined(const CDrawnShape& one, const CDrawnShape& other);
    void FindDrawings();
    static bool IsFrame(const std::vector<CDrawnShape>& group, const CPlace& whole);
    void AddTouchedFrames(const std::vector<CDrawnShape>& group);
    void AddFramesSideBySide(const std::vector<CDrawnShape>& group, const CPlace& whole);
    static bool LiesAcross(const CPlace& drawn, const std::vector<CDrawnShape>& group);
    void TakeLineBetweenTexts(std::vector<CDrawnShape>& group);
    void NoteBar(const CPlace& box);
    void RemoveCells(std::size_t firstBar, const std::vector<CDrawnShape>& group, const CPlace& whole);
    bool IsLogoOfBoxes(const std::vector<CDrawnShape>& group, const CPlace& whole);
    void AddPhotos(const std::vector<CDrawnShape>& group);
    void AddDrawing(const std::vector<CDrawnShape>& group);
    std::optional<CPlace> FindPageOfFlowCharts();
    void FindBars();
    void FindStrokes();
    bool MayBeOfLogo(const CPlace& box);
    void FindLogo();
    std::vector<CDrawnShape> GetShapes(const CPlace& ground);
    bool HoldsTextBeside(const CPlace& ground, const CPlace& drawing, bool isFramed);
    bool HoldsLabels(const CPlace& frame, const std::vector<CDrawing>& inside);
    bool IsPlan(const CDrawnShape& ground, const std::vector<CDrawnShape>& drawn);
    bool HoldsMoreThanPhoto(const std::vector<CDrawnShape>& drawn);
    bool IsGroundOfChart(const CPlace& ground, const std::vector<CDrawing>& inside);
    bool IsGroundOf(const CDrawnShape& ground, const std::vector<CDrawing>& inside);
    void SortGrounds();
    bool IsDrawnApart(const CDrawnShape& ground, const std::vector<CDrawnShape>& drawn);
    bool IsNameBelowLine(const CPlace& word, const CPlace& drawing);
    std::vector<CDrawnShape> GetShapesApart(const CDrawnShape& ground);
    void FindDrawnApart();
    void GrowToGrounds();
    std::vector<CFoundPicture> Take();
};

/// Whether a picture may be a part of one that fills the page, and came in strips.
bool CPictureFinder::IsStrip(const CDrawnShape& shape) const {
    return shape.kind == EKind::Picture && Width(Common(shape.place, page)) > 0.9 * Width(page);
}

/// Whether such strips, each close to the next, cover the page. As the ground of its texts they would take along all
/// that is drawn there.
bool CPictureFinder::IsInStrips(const std::vector<CDrawnShape>& drawn) const {
    std::vector<CPlace> strips;
    for (const CDrawnShape& shape : drawn) {
        if (IsStrip(shape)) {
            strips.push_back(shape.place);
        }
    }
    std::ranges::sort(strips, {}, &CPlace::top);
    std::optional<CPlace> whole;
    const auto completesPage = [&](const CPlace& strip) {
        whole = whole && strip.top <= whole->bottom + 1 ? Joined(*whole, strip) : strip;
        return IsAsPage(*whole);
    };
    return std::ranges::any_of(strips, completesPage) && !MayBeCover();
}

void CPictureFinder::Add(const CDrawnShape& shape) {
    if (IsAsPage(shape.place) && !(shape.kind == EKind::Picture && MayBeCover())) {
        return;
    }
    if (shape.kind == EKind::Relief) {
        effort.Add(shapes.size());
        const auto isBehind = [&](const CDrawnShape& other) {
            return other.kind == EKind::Area && Holds(other.place, shape.place);
        };
        if (std::ranges::any_of(shapes, isBehind)) {
            shapes.push_back({EKind::Drawing, shape.place});
        }
        return;
    }
    const bool isSeen = shape.kind != EKind::Ground && shape.kind != EKind::Form;
    if (!isSeen || IsBox(shape)) {
        grounds.push_back(shape);
    }
    if (isSeen) {
        shapes.push_back(shape);
    }
}

/// Whether a drawing as large as its page has more words than labels: it is a border, or lies behind the text.
bool CPictureFinder::DecoratesPage(const CPlace& place) const {
    constexpr std::size_t mostLabels = 25;
    return Area(place) > 0.7 * Area(page) && texts.GetWords(place).size() > mostLabels;
}

/// Texts run over the edges of what is drawn behind them, and titles stand on bands that are hardly higher.
bool CPictureFinder::IsBehindText(const CDrawing& picture) {
    const CPlace& place = picture.place;
    effort.Add(texts.GetLines().size());
    constexpr std::ptrdiff_t mostTitles = 2;  // a row of labels has more
    const bool isBand = 2 * Width(place) > Width(page);
    const auto isTitle = [&](const CPlace& line) {
        return HoldsMiddle(place, line) && 3 * Height(line) > Height(place) && Width(line) > Height(line);
    };
    const auto titles = isBand ? std::ranges::count_if(texts.GetLines(), isTitle) : 0;
    return (titles > 0 && titles <= mostTitles) || texts.HoldText(place) || DecoratesPage(place) ||
           (!picture.isRaster &&
            std::ranges::any_of(texts.GetLines(), [&](const CPlace& line) { return texts.RunsOverEdge(line, place); }));
}

/// Whether the lines of a text run over the edge of a place.
bool CPictureFinder::CutsText(const CPlace& place) {
    constexpr std::ptrdiff_t fewest = 3;
    effort.Add(texts.GetLines().size());
    return std::ranges::count_if(texts.GetLines(), [&](const CPlace& line) {
               return Width(line) > CPageTexts::LongestLabel * Height(line) && texts.RunsOverEdge(line, place);
           }) >= fewest;
}

/// Rings that somebody drew around a part of a text, and the like. They would take drawings beside them along.
void CPictureFinder::RemoveDrawingsOnText() {
    std::erase_if(pictures, [this](const CDrawing& picture) { return !picture.isRaster && CutsText(picture.place); });
}

std::size_t CPictureFinder::GroupOf(std::size_t shape) {
    while (groups[shape] != shape) {
        shape = groups[shape] = groups[groups[shape]];
    }
    return shape;
}

bool CPictureFinder::AreJoined(const CDrawnShape& one, const CDrawnShape& other) {
    const auto isDrawn = [](const CDrawnShape& shape) { return shape.kind == EKind::Drawing; };
    if ((IsBox(one) && Holds(Widened(one.place, -1), other.place)) ||
        (IsBox(other) && Holds(Widened(other.place, -1), one.place))) {
        return false;  // that is for later
    }
    if (one.kind == EKind::Picture || other.kind == EKind::Picture) {
        // One photo may come in strips; frames and boxes beside it may be those of texts.
        return Touch(Widened(one.place, 1), other.place) &&
               (one.kind == other.kind ? HaveCommonSide(one.place, other.place) : isDrawn(one) || isDrawn(other));
    }
    return Touch(Widened(one.place, isDrawn(one) && isDrawn(other) ? PartGap : 1), other.place);
}

void CPictureFinder::JoinShapes() {
    std::ranges::sort(shapes, {}, [](const CDrawnShape& shape) { return shape.place.top; });
    groups.resize(shapes.size());
    std::iota(groups.begin(), groups.end(), 0);
    std::vector<std::size_t> open;
    for (std::size_t i = 0; i < shapes.size(); ++i) {
        std::erase_if(open,
                      [&](std::size_t other) { return shapes[other].place.bottom + PartGap < shapes[i].place.top; });
        effort.Add(open.size());
        for (const std::size_t other : open) {
            if (GroupOf(other) != GroupOf(i) && AreJoined(shapes[other], shapes[i])) {
                groups[GroupOf(other)] = GroupOf(i);
            }
        }
        open.push_back(i);
    }
}

void CPictureFinder::FindDrawings() {
    std::vector<std::vector<CDrawnShape>> members(shapes.size());
    for (std::size_t i = 0; i < shapes.size(); ++i) {
        members[GroupOf(i)].push_back(shapes[i]);
    }
    for (std::vector<CDrawnShape>& group : members) {
        if (!group.empty()) {
            TakeLineBetweenTexts(group);
            AddDrawing(group);
        }
    }
}

/// Whether there is a line at each side, and nothing else but its corners, which may be round, and its inner edge.
bool CPictureFinder::IsFrame(const std::vector<CDrawnShape>& group, const CPlace& whole) {
    const CPlace inner = Widened(whole, -PartGap);
    const auto hasLine = [&](double CPlace::*begin, double CPlace::*end, const CPlace& side) {
        return std::ranges::any_of(group, [&](const CDrawnShape& shape) {
            return shape.place.*end - shape.place.*begin > 0.8 * (whole.*end - whole.*begin) &&
                   Holds(Widened(side, 1), shape.place);
        });
    };
    const auto isCorner = [&, edge = Widened(whole, -PartGap / 2)](const CPlace& place) {
        return (place.left < edge.left || place.right > edge.right) &&
               (place.top < edge.top || place.bottom > edge.bottom) &&
               3 * std::max(Width(place), Height(place)) < std::min(Width(whole), Height(whole));
    };
    const auto isAtEdge = [&](const CDrawnShape& shape) {
        return shape.kind == EKind::Line      ? !Touch(inner, shape.place)
               : shape.kind == EKind::Drawing ? isCorner(shape.place)
                                              : IsBox(shape) && Holds(shape.place, inner);
    };
    return !IsFlat(whole) && std::ranges::all_of(group, isAtEdge) &&
           hasLine(&CPlace::left, &CPlace::right, {whole.left, whole.top, whole.right, inner.top}) &&
           hasLine(&CPlace::left, &CPlace::right, {whole.left, inner.bottom, whole.right, whole.bottom}) &&
           hasLine(&CPlace::top, &CPlace::bottom, {whole.left, whole.top, inner.left, whole.bottom}) &&
           hasLine(&CPlace::top, &CPlace::bottom, {inner.right, whole.top, whole.right, whole.bottom});
}

/// Frames that touch each other, as those of two charts do, are grounds by themselves, with the line between them
/// apart.
void CPictureFinder::AddFramesSideBySide(const std::vector<CDrawnShape>& group, const CPlace& whole) {
    constexpr double smallest = 72;
    std::vector<CPlace> sides;
    for (const CDrawnShape& shape : group) {
        if (shape.kind == EKind::Line && Height(shape.place) > 0.9 * Height(whole)) {
            sides.push_back(shape.place);
        }
    }
    std::ranges::sort(sides, {}, &CPlace::left);
    for (std::size_t i = 1; i < sides.size(); ++i) {
        const CPlace frame{i == 1 ? whole.left : sides[i - 1].right, whole.top,
                           i + 1 == sides.size() ? whole.right : sides[i].left, whole.bottom};
        std::vector<CDrawnShape> own;
        for (const CDrawnShape& shape : group) {
            if (Touch(shape.place, frame)) {
                own.push_back({shape.kind, Common(shape.place, frame)});
            }
        }
        effort.Add(group.size());
        if (std::min(Width(frame), Height(frame)) > smallest && IsFrame(own, frame)) {
            grounds.push_back({EKind::Outline, frame});
            shapes.push_back(grounds.back());
        }
    }
}

/// What touches a frame, as the ground of a title above it, is no part of that if the lines of the frame end at its
/// corners. Those of cells go on.
void CPictureFinder::AddTouchedFrames(const std::vector<CDrawnShape>& group) {
    constexpr double smallest = 72;
    constexpr double same = 2;
    std::vector<CPlace> sides;
    for (const CDrawnShape& shape : group) {
        if (shape.kind == EKind::Line && Height(shape.place) > smallest) {
            sides.push_back(shape.place);
        }
    }
    effort.Add(sides.size() * sides.size());
    for (const CPlace& left : sides) {
        for (const CPlace& right : sides) {
            if (right.left - left.right < smallest || std::abs(right.top - left.top) > same ||
                std::abs(right.bottom - left.bottom) > same) {
                continue;
            }
            const CPlace found = Joined(left, right);
            CPlace frame = found;
            std::vector<CDrawnShape> own;
            for (const CDrawnShape& shape : group) {
                const bool isPart = Holds(Widened(found, same), shape.place);
                if (isPart || Touch(Widened(found, -PartGap), shape.place)) {
                    own.push_back(shape);
                }
                frame = isPart ? Joined(frame, shape.place) : frame;
            }
            effort.Add(group.size());
            if (IsFrame(own, frame)) {
                grounds.push_back({EKind::Outline, frame});
                shapes.push_back(grounds.back());
            }
        }
    }
}

/// Whether what is drawn reaches over the edge of a box, as a car on a street does and a sign beside a text doesn't.
bool CPictureFinder::LiesAcross(const CPlace& drawn, const std::vector<CDrawnShape>& group) {
    return std::ranges::any_of(group, [&](const CDrawnShape& shape) {
        return IsBox(shape) && Touch(Widened(shape.place, -PartGap), drawn) &&
               !Holds(Widened(shape.place, PartGap), drawn) && !Holds(Widened(drawn, PartGap), shape.place);
    });
}

/// A long level line that leads away from what is drawn runs between texts beside that, as beside a logo, and an
/// upright one that is as long as most of the page beside them: it is a group of its own.
void CPictureFinder::TakeLineBetweenTexts(std::vector<CDrawnShape>& group) {
    const auto isLong = [&](const CDrawnShape& line) {
        return line.kind == EKind::Line &&
               (Width(line.place) > 2 * FlatDrawing || 2 * Height(line.place) > Height(page));
    };
    const auto longest = std::ranges::max_element(group, {}, [&](const CDrawnShape& shape) {
        return isLong(shape) ? std::max(Width(shape.place), Height(shape.place)) : 0;
    });
    if (!isLong(*longest) || group.size() == 1) {
        return;
    }
    const CPlace line = longest->place;
    std::optional<CPlace> drawn;
    for (auto shape = group.begin(); shape != group.end(); ++shape) {
        if (shape != longest) {
            drawn = drawn ? Joined(*drawn, shape->place) : shape->place;
        }
    }
    constexpr double edge = 4;  // its shadow
    const bool leadsAway = line.left > drawn->right - edge || line.right < drawn->left + edge;
    const bool runsBetweenTexts = leadsAway && Width(line) > 2 * Width(*drawn) &&
                                  !texts.GetWords({line.left, drawn->top, line.right, drawn->bottom}).empty();
    const bool runsBesideTexts = Height(line) > 4 * Height(*drawn);
    if (!IsFlat(*drawn) && (runsBetweenTexts || runsBesideTexts)) {
        group.erase(longest);
    }
    if (!IsFlat(*drawn) && runsBetweenTexts) {  // of another drawing, perhaps
        boxes.push_back(line);
    }
}

void CPictureFinder::NoteBar(const CPlace& box) {
    constexpr std::size_t longestNumber = 2;  // with its unit
    const std::size_t words = texts.GetWords(box).size();
    if (words == 0) {
        bars.push_back(box);
    }
    if (words <= longestNumber) {
        barsWithNumbers.push_back(box);
    }
}

/// Empty boxes that are as high as one with a text and stand beside it are cells of its row, and those as wide as one
/// above or below it are of its column: a ground may be drawn line by line. Thin ones that run from side to side are
/// thick lines between rows.
void CPictureFinder::RemoveCells(std::size_t firstBar, const std::vector<CDrawnShape>& group, const CPlace& whole) {
    const auto isThickLine = [&](const CPlace& bar) {
        return Height(bar) < PartGap && Width(bar) > 0.95 * Width(whole);
    };
    const auto isInLine = [&](const CPlace& bar, const CDrawnShape& other) {
        return other.kind == EKind::Area && HaveCommonSide(other.place, bar) && !Touch(Widened(other.place, -1), bar) &&
               !texts.GetWords(other.place).empty();
    };
    const auto cells =
        std::remove_if(bars.begin() + static_cast<std::ptrdiff_t>(firstBar), bars.end(), [&](const CPlace& bar) {
            effort.Add(group.size());
            return isThickLine(bar) ||
                   std::ranges::any_of(group, [&](const CDrawnShape& other) { return isInLine(bar, other); });
        });
    bars.erase(cells, bars.end());
}

/// Whether white boxes lie on a coloured one that is too small for a table, as the panes of a window.
bool CPictureFinder::IsLogoOfBoxes(const std::vector<CDrawnShape>& group, const CPlace& whole) {
    constexpr double edge = 4;
    if (group.front().kind != EKind::Area || IsFlat(whole) || !IsSmall(whole)) {
        return false;
    }
    effort.Add(grounds.size());
    return std::ranges::any_of(grounds, [inner = Widened(whole, -edge)](const CDrawnShape& ground) {
        return ground.kind == EKind::Ground && Holds(inner, ground.place);
    });
}

/// Those of a group that is no drawing itself, as what decorates a page behind its texts. Each has its frame.
void CPictureFinder::AddPhotos(const std::vector<CDrawnShape>& group) {
    constexpr double thickestFrame = 4;
    for (const CDrawnShape& shape : group) {
        if (shape.kind != EKind::Picture || IsFlat(shape.place) || !texts.GetWords(shape.place).empty()) {
            continue;
        }
        CPlace whole = shape.place;
        effort.Add(shapes.size());
        for (const CDrawnShape& frame : shapes) {
            const bool isAround = frame.kind == EKind::Outline && Holds(frame.place, shape.place) &&
                                  Holds(Widened(shape.place, thickestFrame), frame.place);
            whole = isAround ? Joined(whole, frame.place) : whole;
        }
        pictures.push_back({.place = whole, .isRaster = true});
    }
}

/// Texts have lines and coloured boxes around them, too, but nothing that is slanted or round, nor boxes without text.
void CPictureFinder::AddDrawing(const std::vector<CDrawnShape>& group) {
    constexpr std::size_t fewestBars = 3;
    CPlace whole = group.front().place;
    std::optional<CPlace> sure;
    const std::size_t firstBar = bars.size();
    bool isRaster = false;
    bool isDrawn = false;
    const auto join = [&](const CPlace& place) { sure = sure ? Joined(*sure, place) : place; };
    for (const CDrawnShape& shape : group) {
        whole = Joined(whole, shape.place);
        isRaster |= shape.kind == EKind::Picture;
        if (shape.kind == EKind::Picture || shape.kind == EKind::Drawing) {
            isDrawn = true;
            join(shape.place);
        } else if (shape.kind == EKind::Area) {
            NoteBar(shape.place);
        }
    }
    RemoveCells(firstBar, group, whole);
    if (bars.size() >= firstBar + fewestBars) {
        std::ranges::for_each(std::span(bars).subspan(firstBar), join);
    }
    constexpr std::size_t mostLabels = 60;  // a form has more, and lines that end anywhere
    const bool isFrame = IsFrame(group, whole) && !HoldTwoScales(group, effort);
    const bool isFlowChart = !isFrame && AreFlowChart(group, whole, texts, effort);
    if (isFrame) {
        sure.reset();
    } else if (isFlowChart || (texts.GetWords(whole).size() <= mostLabels && AreNoTable(group, whole, effort)) ||
               HoldScale(group, effort) ||
               ((HoldLinesOfLogo(group, whole) || IsLogoOfBoxes(group, whole)) && texts.GetWords(whole).empty())) {
        sure = whole;
    }
    constexpr std::size_t mostWords = 8;  // for a shape; a ground has more
    const bool isSign = IsSmall(whole) && texts.GetWords(whole).empty();
    const bool isMost = !sure || isSign || Area(*sure) * 3 > Area(whole) || Width(*sure) * 5 > Width(whole) * 4 ||
                        (LiesAcross(*sure, group) && texts.AreLabels(whole));
    const CPlace place = isMost ? whole : *sure;
    if (isFlowChart) {
        flowCharts.push_back(whole);
    } else if (DecoratesPage(place)) {
        AddPhotos(group);
        return;
    }
    effort.Add(isRaster ? shapes.size() : 0);
    const bool isChart = isFlowChart || (isRaster ? HaveAxes(shapes, place) : HoldTwoScales(group, effort));
    const bool cutsText = isRaster && group.size() > 1 && CutsText(place);
    // Bars among texts may be the empty cells of their table.
    if (sure && !isChart && (cutsText || texts.HoldText(isDrawn ? place : whole))) {
        // Nothing grows over the bars with headings in a page's frame.
        AddPhotos(group);
        for (const CDrawnShape& shape : group) {
            if (shape.kind == EKind::Area && !texts.GetWords(shape.place).empty()) {
                tables.push_back(shape.place);
            }
        }
    } else if (sure && (isRaster || isFlowChart || texts.GetWords(place).size() <= mostWords * group.size())) {
        pictures.push_back({.place = place, .isRaster = isRaster, .isChart = isChart});
    } else if (!sure && texts.GetWords(whole).size() > mostWords / 2) {
        tables.push_back(whole);
    } else if (!sure) {
        boxes.push_back(whole);
    }
    if (isFrame) {
        grounds.push_back({EKind::Outline, whole});
    } else {
        AddFramesSideBySide(group, whole);
        AddTouchedFrames(group);
    }
}

/// All that is drawn on a page, if there is hardly more than such charts: what stands among them belongs to them.
std::optional<CPlace> CPictureFinder::FindPageOfFlowCharts() {
    double area = 0;
    std::size_t words = 0;
    for (const CPlace& chart : flowCharts) {
        area += Area(chart);
        words += texts.GetWords(chart).size();
    }
    if (flowCharts.empty() || 2 * area < Area(page) || 4 * words < 3 * texts.GetWords().size()) {
        return std::nullopt;
    }
    CPlace whole = flowCharts.front();
    std::ranges::for_each(shapes, [&](const CDrawnShape& shape) { whole = Joined(whole, shape.place); });
    return Common(whole, page);
}

/// Bars of different lengths that stand side by side on one level, or begin below each other, are a chart. With their
/// numbers inside they stand apart from each other, only in a row or in a column, and nothing is written between them:
/// else they are cells.
void CPictureFinder::FindBars() {
    std::vector<CPlace> charts = FindBarCharts(bars, -1);
    std::ranges::copy_if(FindBarCharts(barsWithNumbers, 1), std::back_inserter(charts), [&](const CPlace& chart) {
        const std::vector<CPlace> words = texts.GetWords(chart);
        effort.Add((words.size() + 1) * barsWithNumbers.size());
        std::size_t count = 0;
        std::set<std::pair<double, double>> rows;
        std::set<std::pair<double, double>> columns;
        for (const CPlace& bar : barsWithNumbers) {
            if (HoldsMiddle(chart, bar)) {
                ++count;
                rows.emplace(std::round(bar.top), std::round(bar.bottom));
                columns.emplace(std::round(bar.left), std::round(bar.right));
            }
        }
        const bool areCells = rows.size() < count && columns.size() < count;
        return !areCells && std::ranges::all_of(words, [&](const CPlace& word) {
            return std::ranges::any_of(barsWithNumbers, [&](const CPlace& bar) { return HoldsMiddle(bar, word); });
        });
    });
    for (const CPlace& chart : charts) {
        effort.Add(pictures.size());
        const auto isKnown = [&](const CDrawing& picture) { return Holds(Widened(picture.place, 1), chart); };
        if (std::ranges::none_of(pictures, isKnown)) {
            pictures.push_back({chart});
        }
    }
}

/// Upright lines that begin on one level and stand closer together than words could are a barcode. Level ones that end
/// together, closer than lines of text, are an ornament.
void CPictureFinder::FindStrokes() {
    constexpr std::size_t fewestOfBarcode = 15;
    constexpr std::size_t fewestOfOrnament = 8;
    constexpr double lowestText = 4;
    std::vector<CPlace> upright;
    std::vector<CPlace> turned;
    for (const CDrawnShape& shape : shapes) {
        const auto& [left, top, right, bottom] = shape.place;
        if (shape.kind != EKind::Line && shape.kind != EKind::Area) {
            continue;
        }
        if (Height(shape.place) > 3 * Width(shape.place)) {
            upright.push_back(shape.place);
        } else if (shape.kind == EKind::Line) {  // areas may be those of cells
            turned.push_back({top, -right, bottom, -left});
        }
    }
    std::vector<CPlace> found = FindRowsOfStrokes(std::move(upright), fewestOfBarcode, PartGap);
    for (const auto& [left, top, right, bottom] : FindRowsOfStrokes(std::move(turned), fewestOfOrnament, lowestText)) {
        const CPlace ornament{-bottom, left, -top, right};
        if (texts.GetWords(ornament).empty()) {
            found.push_back(ornament);
        }
    }
    for (const CPlace& whole : found) {
        effort.Add(pictures.size());
        const auto isKnown = [&](const CDrawing& picture) { return Holds(picture.place, whole); };
        if (std::ranges::none_of(pictures, isKnown)) {  // else they are the pattern of a bar in a chart
            std::erase_if(pictures, [&](const CDrawing& part) { return Holds(Widened(whole, 1), part.place); });
            pictures.push_back({whole});
        }
    }
}

/// Whether a coloured box is empty, and neither the cell of a table nor a field to fill in.
bool CPictureFinder::MayBeOfLogo(const CPlace& box) {
    constexpr double largest = 100;
    const bool isField = !IsFlat(box) && Width(box) > 2 * Height(box);
    effort.Add(shapes.size());
    return std::max(Width(box), Height(box)) < largest && !isField && texts.GetWords(box).empty() &&
           std::ranges::none_of(shapes, [&](const CDrawnShape& other) {
               return IsBox(other) && Touch(Widened(box, 1), other.place) && !Holds(Widened(other.place, 1), box) &&
                      !texts.GetWords(other.place).empty();
           });
}

/// What stands above all texts is a letter's logo, though it may have nothing but boxes. They are joined later.
void CPictureFinder::FindLogo() {
    constexpr std::size_t mostParts = 100;
    if (texts.GetLines().empty()) {
        return;
    }
    const double firstText = std::ranges::min(texts.GetLines(), {}, &CPlace::bottom).bottom;
    std::vector<CPlace> parts;
    for (const CDrawnShape& shape : shapes) {
        if (shape.kind == EKind::Area && shape.place.top < firstText) {
            parts.push_back(shape.place);
        }
    }
    if (parts.size() <= mostParts) {
        std::erase_if(parts, [this](const CPlace& box) { return !MayBeOfLogo(box); });
        std::ranges::transform(parts, std::back_inserter(pictures), [](const CPlace& box) { return CDrawing{box}; });
    }
}

std::vector<CDrawnShape> CPictureFinder::GetShapes(const CPlace& ground) {
    std::vector<CDrawnShape> inside;
    effort.Add(shapes.size());
    std::ranges::copy_if(shapes, std::back_inserter(inside),
                         [&](const CDrawnShape& shape) { return Holds(ground, shape.place); });
    return inside;
}

/// Whether texts around a drawing are no labels. Several rows on one side are a table. What has a ground of its own may
/// have labels outside, beside it or in a row below: all else there is a heading or a text.
bool CPictureFinder::HoldsTextBeside(const CPlace& ground, const CPlace& drawing, bool isFramed) {
    constexpr std::ptrdiff_t fewestRows = 3;
    const CPlace above{ground.left, ground.top, ground.right, drawing.top};
    const CPlace below{ground.left, drawing.bottom, ground.right, ground.bottom};
    const CPlace left{ground.left, drawing.top, drawing.left, drawing.bottom};
    const CPlace right{drawing.right, drawing.top, ground.right, drawing.bottom};
    const std::ptrdiff_t rowsBelow = texts.CountRows(below);
    if (std::max({texts.CountRows(above), rowsBelow, texts.CountRows(left), texts.CountRows(right)}) >= fewestRows) {
        return true;
    }
    const bool hasLabels = rowsBelow > 0 || !texts.GetWords(left).empty() || !texts.GetWords(right).empty();
    return isFramed && !hasLabels && !(texts.GetWords(above).empty() && texts.GetWords(below).empty());
}

/// Whether a frame holds a drawing with its labels, which stand on two of its sides at least. Those of the box that a
/// curve is drawn in stand around that.
bool CPictureFinder::HoldsLabels(const CPlace& frame, const std::vector<CDrawing>& inside) {
    if (inside.size() == 1 && inside.front().isFramed) {
        return true;
    }
    CPlace drawn = inside.front().place;
    std::ranges::for_each(inside, [&](const CDrawing& drawing) { drawn = Joined(drawn, drawing.place); });
    const CPlace sides[] = {{frame.left, frame.top, frame.right, drawn.top},
                            {frame.left, drawn.bottom, frame.right, frame.bottom},
                            {frame.left, drawn.top, drawn.left, drawn.bottom},
                            {drawn.right, drawn.top, frame.right, drawn.bottom}};
    return std::ranges::count_if(sides, [this](const CPlace& side) { return !texts.GetWords(side).empty(); }) > 1;
}

/// Whether boxes and lines that were drawn together are no table, nor the frame of a text.
bool CPictureFinder::IsPlan(const CDrawnShape& ground, const std::vector<CDrawnShape>& drawn) {
    constexpr std::ptrdiff_t sides = 4;       // of a frame
    constexpr std::ptrdiff_t fewestRows = 3;  // of a table
    const auto isStraight = [](const CDrawnShape& shape) { return shape.kind == EKind::Line || IsBox(shape); };
    return !IsBox(ground) && std::ranges::count_if(drawn, isStraight) > sides &&
           texts.CountRows(ground.place) < fewestRows;
}

/// Whether more is drawn than a photo with its text has, as the marks of a legend. What lies on a photo belongs to
/// that.
bool CPictureFinder::HoldsMoreThanPhoto(const std::vector<CDrawnShape>& drawn) {
    constexpr std::size_t fewest = 3;
    std::vector<CDrawnShape> photos;
    std::ranges::copy_if(drawn, std::back_inserter(photos),
                         [](const CDrawnShape& shape) { return shape.kind == EKind::Picture; });
    effort.Add(drawn.size() * photos.size());
    std::size_t count = 0;
    for (auto shape = drawn.begin(); shape != drawn.end() && count < fewest; ++shape) {
        const auto liesOn = [&](const CDrawnShape& photo) { return Holds(photo.place, shape->place); };
        count += std::ranges::none_of(photos, liesOn) && texts.GetWords(shape->place).empty() ? 1 : 0;
    }
    return count >= fewest;
}

/// Whether a chart takes most of a ground. It may have long names inside, and a few lines below that tell its source.
bool CPictureFinder::IsGroundOfChart(const CPlace& ground, const std::vector<CDrawing>& inside) {
    const auto chart = std::ranges::find_if(
        inside, [&](const CDrawing& drawing) { return drawing.isChart && 2 * Area(drawing.place) > Area(ground); });
    effort.Add(texts.GetLines().size());
    return chart != inside.end() && std::ranges::count_if(texts.GetLines(), [&](const CPlace& line) {
                                        return HoldsMiddle(ground, line) && !HoldsMiddle(chart->place, line) &&
                                               Width(line) > CPageTexts::LongestLabel * Height(line);
                                    }) <= CPageTexts::MostLines;
}

/// Whether there is but one drawing, with what lies on it, and strokes that are lower than a line of text.
static bool AreParts(const std::vector<CDrawing>& drawings) {
    const CDrawing& largest =
        *std::ranges::max_element(drawings, {}, [](const CDrawing& drawing) { return Area(drawing.place); });
    return std::ranges::all_of(drawings, [&](const CDrawing& drawing) {
        return IsFlat(drawing.place) || Touch(largest.place, drawing.place);
    });
}

/// Whether something drawn is the round corner of a frame, whose sides may be dashed.
static bool IsCorner(const CPlace& drawn, const CPlace& frame) {
    const double largest = std::min(12.0, std::max(Width(frame), Height(frame)) / 5);
    const bool isAtSide = drawn.right < frame.left + largest || drawn.left > frame.right - largest;
    const bool isAtEnd = drawn.bottom < frame.top + largest || drawn.top > frame.bottom - largest;
    return isAtSide && isAtEnd;
}

/// Whether what was found on a ground is one drawing with all else that lies there. A ground may also be that of a
/// text, of a list or of several drawings, but not when there are no words at all. What has a ground of its own is a
/// drawing by itself, unless it is one small thing among others. A ground as high as the page is that of a column.
bool CPictureFinder::IsGroundOf(const CDrawnShape& ground, const std::vector<CDrawing>& inside) {
    const bool isColumn = Height(ground.place) > 0.95 * Height(page) && !texts.GetWords(ground.place).empty();
    if (inside.empty() || isColumn) {
        return false;
    }
    CPlace whole = inside.front().place;
    for (const CDrawing& picture : inside) {
        whole = Joined(whole, picture.place);
    }
    constexpr std::size_t corners = 4;
    const CPlace& frame = inside.size() == corners ? whole : ground.place;
    const auto isMark = [&](const CDrawing& drawing) {
        return texts.IsBullet(drawing.place, drawing.place) || IsCorner(drawing.place, frame);
    };
    if (std::ranges::all_of(inside, isMark)) {
        return false;
    }
    const bool isOfChart = IsGroundOfChart(ground.place, inside);
    if (!isOfChart && texts.HaveHeadline(ground.place, whole)) {
        return false;
    }
    const std::vector<CDrawnShape> drawn = GetShapes(Widened(ground.place, IsBox(ground) ? -1 : 1));
    constexpr std::size_t mostWords = 16;  // for a shape; texts in narrow columns have more, but no long lines
    if (texts.GetWords(ground.place).size() > mostWords * std::max<std::size_t>(drawn.size(), 5)) {
        return false;
    }
    if (!drawn.empty()) {
        CPlace all = drawn.front().place;
        std::ranges::for_each(drawn, [&](const CDrawnShape& shape) { all = Joined(all, shape.place); });
        if (texts.AreLabels(ground.place) && (AreNoTable(drawn, all, effort) || IsPlan(ground, drawn))) {
            whole = all;
        }
    }
    const auto framed = std::ranges::count_if(inside, &CDrawing::isFramed);
    const bool isLarge = 2 * Width(whole) > Width(ground.place) || 2 * Height(whole) > Height(ground.place);
    const auto isMain = [&](const CDrawing& drawing) {
        return drawing.isFramed && 4 * Area(drawing.place) > Area(whole);
    };
    const bool isOne = AreParts(inside) || !IsBox(ground) || (framed < 2 && std::ranges::none_of(inside, isMain));
    return ((isLarge && isOne) || (framed < 2 && texts.GetWords(ground.place).empty())) &&
           (std::ranges::none_of(inside, &CDrawing::isRaster) || HoldScale(drawn, effort) ||
            HoldsMoreThanPhoto(drawn)) &&
           (isOfChart || !texts.HoldText(ground.place)) && !texts.HaveTitle(ground.place, whole) &&
           !HoldsTextBeside(ground.place, whole, framed != 0);
}

void CPictureFinder::SortGrounds() {
    const auto asTuple = [](const CDrawnShape& ground) {
        const CPlace& place = ground.place;
        return std::tuple(Area(place), place.left, place.top, place.right, place.bottom, ground.kind);
    };
    std::ranges::sort(grounds, {}, asTuple);  // the smallest come first
    const auto [first, last] = std::ranges::unique(grounds, {}, asTuple);
    grounds.erase(first, last);
}

/// Whether what lies on a ground that one doesn't see is no table or field to fill in, though it may have nothing but
/// lines and boxes. It has labels at most.
bool CPictureFinder::IsDrawnApart(const CDrawnShape& ground, const std::vector<CDrawnShape>& drawn) {
    constexpr std::size_t fewest = 2;
    if (drawn.size() < fewest) {
        return false;
    }
    CPlace whole = drawn.front().place;
    std::ranges::for_each(drawn, [&](const CDrawnShape& shape) { whole = Joined(whole, shape.place); });
    const std::size_t words = texts.GetWords(ground.place).size();
    const bool isMost = 2 * Width(whole) > Width(ground.place) && 2 * Height(whole) > Height(ground.place);
    return !IsFrame(drawn, whole) &&
           ((words == 0 && IsSmall(whole)) ||
            (isMost && 3 * words < drawn.size() && texts.AreLabels(ground.place) && AreNoTable(drawn, whole, effort)));
}

/// Whether a word stands below a line that leads out of a drawing, as the name of who signs there and has left a stamp.
bool CPictureFinder::IsNameBelowLine(const CPlace& word, const CPlace& drawing) {
    effort.Add(shapes.size());
    return std::ranges::any_of(shapes, [&](const CDrawnShape& shape) {
        const CPlace& line = shape.place;
        return shape.kind == EKind::Line && !Holds(drawing, line) && line.left < word.left && line.right > word.right &&
               std::abs(word.top - line.bottom) < Height(word) / 2;
    });
}

/// What lies on a ground that one doesn't see, with its white parts, but for what fills it.
std::vector<CDrawnShape> CPictureFinder::GetShapesApart(const CDrawnShape& ground) {
    std::vector<CDrawnShape> drawn = GetShapes(Widened(ground.place, 1));
    if (!drawn.empty()) {
        effort.Add(grounds.size());
        std::ranges::copy_if(grounds, std::back_inserter(drawn), [&](const CDrawnShape& white) {
            return white.kind == EKind::Ground && Holds(Widened(ground.place, -1), white.place);
        });
    }
    std::erase_if(drawn, [&](const CDrawnShape& shape) { return Holds(Widened(shape.place, 1), ground.place); });
    return drawn;
}

/// Browsers draw each picture of lines and areas inside a frame of its own, which nobody sees.
void CPictureFinder::FindDrawnApart() {
    constexpr std::size_t most = 20'000'000;  // steps; a file may have such a frame around each word
    if (grounds.size() * (shapes.size() + grounds.size()) > most) {
        return;
    }
    for (const CDrawnShape& ground : grounds) {
        if (IsBox(ground) || IsFlat(ground.place) || 3 * Area(ground.place) > Area(page)) {
            continue;
        }
        const std::vector<CDrawnShape> drawn = GetShapesApart(ground);
        const auto isInside = [&](const CDrawing& picture) { return Holds(Widened(ground.place, 2), picture.place); };
        const auto isKnown = [&](const CDrawing& picture) {
            return Holds(Widened(picture.place, 1), ground.place) || (picture.isRaster && isInside(picture));
        };
        if (!IsDrawnApart(ground, drawn) || std::ranges::any_of(pictures, isKnown)) {
            continue;
        }
        CDrawing whole{.place = drawn.front().place, .isFramed = true};
        std::ranges::for_each(drawn, [&](const CDrawnShape& part) { whole.place = Joined(whole.place, part.place); });
        for (const CPlace& word : texts.GetWords(ground.place)) {
            whole.place = IsNameBelowLine(word, ground.place) ? whole.place : Joined(whole.place, word);
        }
        std::erase_if(pictures, isInside);
        pictures.push_back(whole);
    }
}

void CPictureFinder::GrowToGrounds() {
    for (const CDrawnShape& ground : grounds) {
        const auto isInside = [place = Widened(ground.place, 2)](const CDrawing& picture) {
            return Holds(place, picture.place);
        };
        effort.Add(pictures.size());
        std::vector<CDrawing> inside;
        std::ranges::copy_if(pictures, std::back_inserter(inside), isInside);
        if (!IsGroundOf(ground, inside)) {
            continue;
        }
        CDrawing joined{.place = inside.front().place,
                        .isFramed = !IsBox(ground) || HoldsLabels(ground.place, inside),
                        .isChart = IsGroundOfChart(ground.place, inside)};
        const auto join = [&](const CPlace& place) {
            const bool isBehind = Holds(place, Widened(ground.place, 1));
            if (HoldsMiddle(ground.place, place) && !isBehind) {
                joined.place = Joined(joined.place, Common(ground.place, place));
            }
        };
        effort.Add(shapes.size() + texts.GetWords().size());
        std::ranges::for_each(shapes, join, &CDrawnShape::place);
        std::ranges::for_each(texts.GetWords(), join);
        if (!joined.isChart && IsBehindText(joined)) {
            continue;  // as a bar with an icon before its heading
        }
        std::erase_if(pictures, isInside);
        std::erase_if(tables, [&](const CPlace& frame) { return Holds(Widened(joined.place, 2), frame); });
        pictures.push_back(joined);
    }
}

std::vector<CFoundPicture> CPictureFinder::Take() {
    constexpr double lowestBadge = 7;
    std::vector<CFoundPicture> found;
    for (const CDrawing& picture : pictures) {
        const CPlace whole = Common(picture.place, page);
        const CPlace place = picture.isRaster ? whole : WithoutHeadline(whole, texts, shapes, effort);
        const auto [shortest, longest] = std::minmax({Width(place), Height(place)});
        const bool isBadge = (picture.isRaster || picture.isFramed) && shortest > lowestBadge &&
                             longest > (picture.isRaster ? 2 * FlatDrawing : FlatDrawing) &&
                             longest < 15 * shortest;  // and no bar
        if ((isBadge || !IsFlat(place)) && (picture.isChart || !IsBehindText({whole, picture.isRaster}))) {
            found.push_back({place, picture.isRaster});
        }
    }
    return found;
}

}  // namespace

std::optional<std::vector<CFoundPicture>> FindPictures(const std::vector<CDrawnShape>& shapes,
                                                       const std::vector<CPlace>& words, double width, double height) {
    try {
        return CPictureFinder(shapes, words, width, height).Find();
    } catch (const CEffort::CTooLong&) {
        return std::nullopt;
    }
}

}  // namespace Drawings
