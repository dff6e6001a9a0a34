#include "Drawings/DrawingParts.h"

#include <cmath>
#include <functional>
#include <utility>

namespace Drawings {

namespace {

constexpr double MostLabel = 13;  // times the height of a line

bool HaveOneMiddle(const CPlace& one, const CPlace& other, double same) {
    return std::abs(one.left + one.right - other.left - other.right) < 2 * same;
}

/// One may not know all that belongs to a drawing yet.
bool IsInMiddle(const CPlace& title, const CPlace& drawing) {
    return HaveOneMiddle(title, drawing, Width(drawing) / 8);
}

class CPartFinder {
public:
    CPartFinder(std::vector<CDrawing>& pageDrawings, CDrawnPage drawnPage)
        : drawings(pageDrawings), page(std::move(drawnPage)) {}

    void Find() {
        AddGrids();
        FindLegends();
        const auto framed =
            std::ranges::partition(page.tables, [this](const CPlace& table) { return !HoldsLegend(table); });
        page.boxes.insert(page.boxes.end(), framed.begin(), framed.end());
        page.tables.erase(framed.begin(), framed.end());
        JoinParts();
        std::ranges::for_each(drawings, [this](CDrawing& drawing) { AddLabels(drawing); });
        JoinOverlapping();
    }

private:
    std::vector<CDrawing>& drawings;
    CDrawnPage page;
    std::vector<CPageTexts::CText> legends;

    bool ReachesTable(const CPlace& drawing, const CPlace& more);
    bool AreOne(const CDrawing& one, const CDrawing& other);
    bool HoldsLegend(const CPlace& box);
    std::vector<CPlace> FindGrid(const CPlace& drawing, double CPlace::*begin, double CPlace::*end);
    void AddGrid(CDrawing& drawing, const std::vector<CPlace>& grid);
    void AddGrids();
    bool IsAlong(const CPlace& line, const CPlace& drawing);
    void JoinParts();
    void JoinDrawings();
    void JoinOverlapping();
    bool IsPartOfLarger(const CDrawnShape& shape);
    void FindLegends();
    bool IsLegend(const CPlace& legend, const CPlace& drawing);
    bool IsNearest(const CDrawing& drawing, const CPlace& place);
    bool IsLargerThanLabels(const CPageTexts::CText& text, const CPlace& core);
    bool IsCaption(const CPageTexts::CText& text, const CPlace& drawing, const CPlace& core);
    bool ReachesText(const CPlace& drawing, const CPlace& more);
    bool IsRowOfTable(const CPageTexts::CText& text, const CPlace& core);
    bool IsHeading(const CPageTexts::CText& text, const CPlace& drawing, const CPlace& core);
    bool IsTitleOfScale(const CPlace& text, const CPlace& core);
    bool MayBeLabel(const CPageTexts::CText& text, const CPlace& drawing, const CPlace& core);
    bool IsLabel(const CPageTexts::CText& text, const CPlace& drawing, const CPlace& core);
    bool HasScale(const CPlace& drawing);
    void AddLabels(CDrawing& drawing);
};

/// Whether a drawing would get into a table beside it if it took this, too.
bool CPartFinder::ReachesTable(const CPlace& drawing, const CPlace& more) {
    page.effort.Add(page.tables.size());
    return std::ranges::any_of(page.tables, [&, whole = Widened(Joined(drawing, more), -1)](const CPlace& table) {
        return Touch(table, whole) && !Touch(table, Widened(drawing, -1));
    });
}

/// Whether there are the marks of a legend, each with its name, and no other words.
bool CPartFinder::HoldsLegend(const CPlace& box) {
    constexpr std::ptrdiff_t fewest = 2;
    const std::vector<CPlace> words = page.texts.GetWords(box);
    page.effort.Add(legends.size() * words.size());
    const auto count =
        std::ranges::count_if(legends, [&](const CPageTexts::CText& legend) { return HoldsMiddle(box, legend.place); });
    const auto isOther = [&](const CPlace& word) {
        return std::ranges::none_of(legends,
                                    [&](const CPageTexts::CText& legend) { return HoldsMiddle(legend.place, word); });
    };
    return count >= fewest && page.texts.CountRows(box) < 2 && 4 * std::ranges::count_if(words, isOther) < count;
}

/// Whether two of them are parts of one drawing: they overlap, or stand near each other with no text between them. The
/// larger a drawing is, the further its parts lie apart, small ones most of all, as the moon from a house; unless one
/// knows how far.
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
    const bool isLegend = (IsLegend(part, drawing) && HoldsLegend(part));
    const double near = isLegend ? larger : std::max({known, most, std::min(larger, FlatDrawing)});
    const bool areInColumn = known == 0 && !IsFlat(one.place) && !IsFlat(other.place) &&
                             std::abs(one.place.left - other.place.left) < 1 &&
                             std::abs(one.place.right - other.place.right) < 1;  // each beside a text of its own
    const bool isNear =
        room < near && !areInColumn && !one.isRaster && !other.isRaster && !one.isFramed && !other.isFramed;
    return (isOver || isNear) && !ReachesTable(drawing, part) && (isOver || !ReachesText(drawing, part)) &&
           !page.texts.HaveLongLines(Joined(one.place, other.place));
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

/// Also boxes with a label at most.
void CPartFinder::JoinParts() {
    JoinDrawings();
    for (std::size_t count = 0; count != page.boxes.size();) {
        count = page.boxes.size();
        page.effort.Add(page.boxes.size() * drawings.size());
        std::erase_if(page.boxes, [&](const CPlace& box) {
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
                             whole.isFramed || other.isFramed, std::max(whole.room, other.room)};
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
            AddLabels(drawings[i]);
            drawings.erase(other);
            i = SIZE_MAX;  // it may lie on others now
        }
    }
}

/// Whether a shape reaches the edge of one that is drawn around it, as the spoke of a wheel does.
bool CPartFinder::IsPartOfLarger(const CDrawnShape& shape) {
    page.effort.Add(page.shapes.size());
    return std::ranges::any_of(page.shapes, [&](const CDrawnShape& other) {
        return other.kind == CDrawnShape::EKind::Drawing && Holds(Widened(other.place, 1), shape.place) &&
               !Holds(Widened(other.place, -1), shape.place) && Area(other.place) > 4 * Area(shape.place);
    });
}

/// Small marks with a name on their right. Bullets of lists are smaller.
void CPartFinder::FindLegends() {
    constexpr double smallest = 4.5;
    constexpr double largest = 30;
    for (const CDrawnShape& shape : page.shapes) {
        const double size = std::max(Width(shape.place), Height(shape.place));
        if (size < smallest || size > largest || shape.kind == CDrawnShape::EKind::Outline) {
            continue;
        }
        page.effort.Add(page.texts.GetLines().size());
        const auto name = std::ranges::find_if(page.texts.GetLines(), [&](const CPlace& line) {
            const double room = line.left - shape.place.right;
            return room > 0 && room < Height(line) && Height(shape.place) < 1.5 * Height(line) &&
                   line.top < shape.place.bottom && shape.place.top < line.bottom &&
                   Width(line) < CPageTexts::LongestLabel * Height(line);
        });
        if (name != page.texts.GetLines().end() && !IsPartOfLarger(shape)) {
            legends.push_back({Joined(shape.place, *name)});
        }
    }
}

/// Names of what is drawn stand beside it or below each other within its height, or in a row within its width; the
/// larger it is, the further away.
bool CPartFinder::IsLegend(const CPlace& legend, const CPlace& drawing) {
    const double furthest = std::max(45.0, std::min(Width(drawing), Height(drawing)));
    const CPlace whole = Joined(legend, drawing);
    return !Holds(drawing, legend) && !IsFlat(drawing) && RoomBetween(legend, drawing) < furthest &&
           (Height(whole) < Height(drawing) + 1 || Width(whole) < Width(drawing) + 1) &&
           !ReachesTable(drawing, legend) && !page.texts.HaveLongLines(whole);
}

/// Whether no other drawing stands closer to a place, but for small ones, which may be parts of this.
bool CPartFinder::IsNearest(const CDrawing& drawing, const CPlace& place) {
    page.effort.Add(drawings.size());
    return std::ranges::none_of(drawings, [&, room = RoomBetween(drawing.place, place)](const CDrawing& other) {
        return 4 * Area(other.place) > Area(drawing.place) && RoomBetween(other.place, place) < room;
    });
}

/// Labels of one drawing are hardly larger than each other. Only its title may be, in the middle above it.
bool CPartFinder::IsLargerThanLabels(const CPageTexts::CText& text, const CPlace& core) {
    double largest = 0;
    page.effort.Add(page.texts.GetTexts().size());
    for (const CPageTexts::CText& label : page.texts.GetTexts()) {
        if (Holds(core, label.place)) {
            largest = std::max(largest, std::min(label.lineHeight, Width(label.place)));
        }
    }
    return largest > 0 && std::min(text.lineHeight, Width(text.place)) >
                              (text.place.top < core.top && !IsInMiddle(text.place, core) ? 1.2 : 1.5) * largest;
}

/// Below the numbers of a scale stands the title of that. Any other text below a drawing that has its line for itself
/// tells what the drawing shows.
bool CPartFinder::IsCaption(const CPageTexts::CText& text, const CPlace& drawing, const CPlace& core) {
    if (text.place.top < core.bottom - 1 || Width(text.place) < CPageTexts::NarrowLabel * text.lineHeight) {
        return false;
    }
    std::vector<CPlace> lines;
    page.effort.Add(page.texts.GetLines().size());
    std::ranges::copy_if(page.texts.GetLines(), std::back_inserter(lines), [&](const CPlace& line) {
        return line.top > core.bottom - 1 && line.top < text.place.bottom && line.left < core.right &&
               core.left < line.right;
    });
    page.effort.Add(lines.size() * lines.size());
    const auto isAlone = [&](const CPlace& line) {
        return std::ranges::count_if(
                   lines, [&](const CPlace& other) { return other.top < line.bottom && line.top < other.bottom; }) == 1;
    };
    const auto alone = std::ranges::count_if(lines, isAlone);
    return alone > 1 || alone == std::ssize(lines) || (isAlone(text.place) && IsLargerThanLabels(text, drawing));
}

/// Whether a drawing would get over a line that is too long for a label.
bool CPartFinder::ReachesText(const CPlace& drawing, const CPlace& more) {
    page.effort.Add(page.texts.GetLines().size());
    return std::ranges::any_of(page.texts.GetLines(), [&, whole = Joined(drawing, more)](const CPlace& line) {
        return Width(line) > CPageTexts::LongestLabel * Height(line) && !Holds(more, line) &&
               Touch(line, Widened(whole, -1)) && !Touch(line, Widened(drawing, -1));
    });
}

/// Whether a text stands in a row of a table: there are other rows between it and the drawing, or more than one behind
/// it above.
bool CPartFinder::IsRowOfTable(const CPageTexts::CText& text, const CPlace& core) {
    const CPlace& place = text.place;
    const auto countRows = [&](double top, double bottom) {
        return page.texts.CountRows({core.left, top, core.right, bottom});
    };
    if (place.top < core.bottom - 1 && place.bottom > core.top + 1) {
        return false;
    }
    const bool isAbove = place.bottom < core.top + 1;
    return countRows(place.top - 1, place.bottom + 1) > 0 &&
           (isAbove ? countRows(place.top - 4 * text.lineHeight, place.top) > 1
                    : countRows(core.bottom, place.top) > 0);
}

/// One that begins where the drawing does is its heading, or tells what it shows; so does one above it that begins
/// further left, unless that is as short as the unit of a scale.
bool CPartFinder::IsHeading(const CPageTexts::CText& text, const CPlace& drawing, const CPlace& core) {
    const CPlace& place = text.place;
    const bool isAbove = place.bottom < core.top + 1;
    const bool isBefore =
        place.left < drawing.left - text.lineHeight && Width(place) > CPageTexts::NarrowLabel * text.lineHeight;
    return (isAbove && (isBefore || IsLargerThanLabels(text, drawing))) ||
           ((isAbove || place.top > core.bottom - 1) &&
            std::min(std::abs(place.left - drawing.left), std::abs(place.left - core.left)) < 4);
}

/// Whether a text stands in the middle below a row of numbers.
bool CPartFinder::IsTitleOfScale(const CPlace& text, const CPlace& core) {
    return text.top > core.bottom + Height(text) && IsInMiddle(text, core) &&
           page.texts.CountRows({core.left, core.bottom - 1, core.right, text.top}) > 0;
}

/// Whether a text is short enough for a label, and stands close to the drawing. Titles above may be long, and the
/// numbers of a scale have many lines; both stand further away.
bool CPartFinder::MayBeLabel(const CPageTexts::CText& text, const CPlace& drawing, const CPlace& core) {
    const CPlace& place = text.place;
    const double height = text.lineHeight;
    const bool isTitle = text.lineCount == 1 && place.bottom < core.top + 1 && place.left > drawing.left + height &&
                         place.right < drawing.right - height && IsInMiddle(place, drawing);
    const bool isBeside = place.top < drawing.bottom && drawing.top < place.bottom;
    const bool isScale = isBeside && Width(place) < CPageTexts::NarrowLabel * height;
    const bool isNumber = isBeside && 2 * Width(place) < CPageTexts::NarrowLabel * height;
    const bool isOfScale = IsTitleOfScale(place, core);
    const double furthest = isNumber ? 2 : isTitle || isOfScale ? 1.5 : 1;
    return (text.lineCount <= CPageTexts::MostLines || isScale) && (isTitle || Width(place) < MostLabel * height) &&
           RoomBetween(place, drawing) < furthest * height && 4 * height < std::max(Width(drawing), Height(drawing)) &&
           !Holds(drawing, place);
}

/// A short text belongs to what it stands closest to: the drawing, or a text behind it. But the title of a scale, in
/// the middle below its numbers, is no part of a larger text that tells what the drawing shows.
bool CPartFinder::IsLabel(const CPageTexts::CText& text, const CPlace& drawing, const CPlace& core) {
    if (!MayBeLabel(text, drawing, core)) {
        return false;  // as nearly all texts of a page, so the rest may take longer
    }
    const CPlace& place = text.place;
    const double room = RoomBetween(place, drawing);
    const bool isOfScale = IsTitleOfScale(place, core);
    page.effort.Add(page.texts.GetTexts().size());
    return !ReachesTable(drawing, place) && !IsHeading(text, drawing, core) && !IsCaption(text, drawing, core) &&
           !IsRowOfTable(text, core) && !ReachesText(drawing, place) &&
           std::ranges::none_of(page.texts.GetTexts(), [&](const CPageTexts::CText& other) {
               const bool isOfLabel =  // whose lines have two sizes
                   Width(other.place) < MostLabel * other.lineHeight &&
                   HaveOneMiddle(place, other.place, text.lineHeight / 2);
               const bool isOther = std::abs(other.lineHeight - text.lineHeight) > 0.1 * text.lineHeight;
               return !isOfLabel && !(isOfScale && isOther) && RoomBetween(place, other.place) < room &&
                      RoomBetween(other.place, drawing) > room + text.lineHeight / 2;
           });
}

/// Whether some short texts stand in a row right below a drawing, or below each other on its left: photos have none.
bool CPartFinder::HasScale(const CPlace& drawing) {
    constexpr std::ptrdiff_t fewest = 3;
    std::vector<CPlace> below;
    std::vector<CPlace> left;
    page.effort.Add(page.texts.GetLines().size());
    for (const CPlace& line : page.texts.GetLines()) {
        const double height = Height(line);
        if (Width(line) < CPageTexts::NarrowLabel * height) {
            const double x = (line.left + line.right) / 2;
            const double y = (line.top + line.bottom) / 2;
            if (std::abs(line.top - drawing.bottom) < height && drawing.left - height < x &&
                x < drawing.right + height) {
                below.push_back(line);
            }
            if (std::abs(line.right - drawing.left) < height && drawing.top - height < y &&
                y < drawing.bottom + height) {
                left.push_back(line);
            }
        }
    }
    const auto areInRow = [&](const std::vector<CPlace>& numbers, double CPlace::*edge) {
        return std::ranges::any_of(numbers, [&](const CPlace& number) {
            return std::ranges::count_if(numbers, [&](const CPlace& other) {
                       return std::abs(other.*edge - number.*edge) < 1;
                   }) >= fewest;
        });
    };
    return areInRow(below, &CPlace::bottom) || areInRow(left, &CPlace::right);
}

/// A small sign has none, and a line with marks on it has several: dates, or parts of a way. What is whole with its
/// labels may still have a legend beside it.
void CPartFinder::AddLabels(CDrawing& drawing) {
    constexpr double lowest = 48;  // with a text above or below it, as the name below a signature is
    constexpr std::size_t fewest = 3;
    const CPlace core = drawing.place;
    bool isChanged = !drawing.isRaster || HasScale(core);
    while (std::exchange(isChanged, false)) {
        page.effort.Add(page.texts.GetTexts().size() + legends.size());
        std::vector<CPageTexts::CText> labels;
        std::ranges::copy_if(page.texts.GetTexts(), std::back_inserter(labels), [&](const CPageTexts::CText& text) {
            return !drawing.isFramed && IsLabel(text, drawing.place, core);
        });
        const auto isBeside = [&](const CPageTexts::CText& label) {
            return label.place.top < core.bottom && core.top < label.place.bottom &&
                   (label.place.left < core.left || core.right < label.place.right);
        };
        if (std::ranges::any_of(labels, isBeside)) {
            std::erase_if(labels, std::not_fn(isBeside));  // then one knows where headings begin
        }
        // What stands behind a row of numbers is a title of these, or tells what the drawing shows.
        std::erase_if(labels, [&, known = labels](const CPageTexts::CText& label) {
            return std::ranges::any_of(known, [&](const CPageTexts::CText& other) {
                return Width(other.place) < CPageTexts::NarrowLabel * other.lineHeight &&
                       label.place.top > other.place.bottom && other.place.top > core.bottom - 1;
            });
        });
        const double side = std::min(Width(drawing.place), Height(drawing.place));
        const bool hasSeveral = labels.size() >= fewest;
        std::erase_if(labels, [&](const CPageTexts::CText& label) {  // upright ones are high, but narrow
            const double size = std::min(label.lineHeight, Width(label.place));
            return !hasSeveral && (4 * size >= side || (Height(core) < lowest && !isBeside(label)));
        });
        std::ranges::copy_if(legends, std::back_inserter(labels), [&](const CPageTexts::CText& legend) {
            return IsLegend(legend.place, drawing.place) && IsNearest(drawing, legend.place);
        });
        for (const CPageTexts::CText& label : labels) {
            drawing.place = Joined(drawing.place, label.place);
            isChanged = true;
        }
    }
}

/// Lines as long as each other that reach from one side of the drawing to the other at least. It lies on some of them:
/// else they are those of a table above it, or rules below headings.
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
        return std::ssize(alike) >= fewest &&
               std::ranges::count_if(alike, [&](const CPlace& other) { return Touch(other, drawing); }) > 1;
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
