#include "Drawings/Labels.h"

#include <cmath>
#include <functional>
#include <utility>

namespace Drawings {

namespace {

constexpr double MostLabel = 13;  // times the height of a line
constexpr double LongestUnit = 3;

bool HaveOneMiddle(const CPlace& one, const CPlace& other, double same) {
    return std::abs(one.left + one.right - other.left - other.right) < 2 * same;
}

/// One may not know all that belongs to a drawing yet.
bool IsInMiddle(const CPlace& title, const CPlace& drawing) {
    return HaveOneMiddle(title, drawing, Width(drawing) / 8);
}

}  // namespace

/// Whether no other drawing has a place already, stands closer to it, or right above or below it, but for small ones,
/// which may be parts of this.
bool CLabelFinder::IsNearest(const CDrawing& drawing, const CPlace& place,
                             const std::vector<CDrawing>& drawings) const {
    const auto isWithin = [&](const CPlace& other) { return other.left < place.left && place.right < other.right; };
    const auto side = [](const CPlace& other) { return std::max(Width(other), Height(other)); };
    page.effort.Add(drawings.size());
    return std::ranges::none_of(drawings, [&, room = RoomBetween(drawing.place, place)](const CDrawing& other) {
        const bool isPart = 4 * Area(other.place) <= Area(drawing.place) && 2 * side(other.place) < side(drawing.place);
        const double otherRoom = RoomBetween(other.place, place);
        const bool isOver = isWithin(other.place) && !isWithin(drawing.place) && otherRoom < 2 * room;
        return Holds(other.place, place) || (!isPart && (otherRoom < room || isOver));
    });
}

/// Labels of one drawing are hardly larger than each other. Only its title may be, in the middle above it. Where there
/// are no others, what is wide above a drawing is a heading.
bool CLabelFinder::IsLargerThanLabels(const CPageTexts::CText& text, const CPlace& drawing) const {
    double largest = 0;
    page.effort.Add(page.texts.GetTexts().size());
    for (const CPageTexts::CText& label : page.texts.GetTexts()) {
        if (Holds(drawing, label.place)) {
            largest = std::max(largest, std::min(label.lineHeight, Width(label.place)));
        }
    }
    if (largest == 0) {
        return text.place.top < drawing.top && 2 * Width(text.place) > Width(drawing);
    }
    return std::min(text.lineHeight, Width(text.place)) >
           (text.place.top < drawing.top && !IsInMiddle(text.place, drawing) ? 1.2 : 1.5) * largest;
}

/// Below the numbers of a scale stands the title of that. Any other text below a drawing that has its line for itself
/// tells what the drawing shows.
bool CLabelFinder::IsCaption(const CPageTexts::CText& text, const CPlace& drawing, const CPlace& core) const {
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

/// Whether a text stands in a row of a table: there are other rows between it and the drawing, or more than one behind
/// it above.
bool CLabelFinder::IsRowOfTable(const CPageTexts::CText& text, const CPlace& core) const {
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
bool CLabelFinder::IsHeading(const CPageTexts::CText& text, const CPlace& drawing, const CPlace& core) const {
    const CPlace& place = text.place;
    const bool isAbove = place.bottom < core.top + 1;
    const bool isBefore = place.left < drawing.left - text.lineHeight && Width(place) > LongestUnit * text.lineHeight;
    return (isAbove && (isBefore || IsLargerThanLabels(text, drawing))) ||
           ((isAbove || place.top > core.bottom - 1) &&
            std::min(std::abs(place.left - drawing.left), std::abs(place.left - core.left)) < 4);
}

/// Whether a text is one of several that stand in a row below a drawing.
bool CLabelFinder::IsInScale(const CPlace& text, const CPlace& core) const {
    constexpr std::ptrdiff_t fewest = 3;
    page.effort.Add(page.texts.GetLines().size());
    return text.top > core.bottom - 1 &&
           std::ranges::count_if(page.texts.GetLines(), [&](const CPlace& line) {
               return std::abs(line.bottom - text.bottom) < 1 && Width(line) < CPageTexts::NarrowLabel * Height(line) &&
                      line.left > core.left - Height(text) && line.right < core.right + Height(text);
           }) >= fewest;
}

/// Whether a text has one of several numbers that end below each other on the left of a drawing. They reach further up
/// and down than a curve does, and the lowest one may stand close above a name. What stands behind them in a column is
/// that of a table.
bool CLabelFinder::IsNumberOfAxis(const CPageTexts::CText& text, const CPlace& core) const {
    constexpr std::ptrdiff_t fewest = 4;
    constexpr std::ptrdiff_t fewestBeside = 2;
    const std::vector<CPlace>& lines = page.texts.GetLines();
    const auto isBetween = [&](const CPlace& line) {
        return line.left > text.place.right && line.right < core.left + 1 && line.top < core.bottom &&
               core.top < line.bottom && Height(line) < 2 * Width(line);
    };
    page.effort.Add(lines.size());
    if (std::ranges::count_if(lines, isBetween) >= fewestBeside) {
        return false;
    }
    const auto isNumber = [&](const CPlace& number) {
        if (!HoldsMiddle(text.place, number) || number.right > core.left + 1) {
            return false;
        }
        const auto isInColumn = [&](const CPlace& line) {
            return std::abs(line.right - number.right) < 1 && Width(line) < CPageTexts::NarrowLabel * Height(line);
        };
        const auto isBeside = [&](const CPlace& line) {
            return isInColumn(line) && line.top < core.bottom && core.top < line.bottom;
        };
        page.effort.Add(2 * lines.size());
        return isInColumn(number) && std::ranges::count_if(lines, isInColumn) >= fewest &&
               std::ranges::count_if(lines, isBeside) >= fewestBeside;
    };
    page.effort.Add(lines.size());
    return std::ranges::any_of(lines, isNumber);
}

/// Whether a line stands so close below a drawing, from one side of it to the other, that it names what stands there.
/// Those names may be as close to each other as words, but no text goes on below them.
bool CLabelFinder::IsNamesOfAxis(const CPageTexts::CText& text, const CPlace& core) const {
    const CPlace& place = text.place;
    const auto goesOn = [&](const CPlace& line) {
        return Width(line) > CPageTexts::LongestLabel * Height(line) && line.top > place.top + Height(place) / 2 &&
               2 * (line.top - place.bottom) < Height(place) && line.left < place.right && place.left < line.right;
    };
    page.effort.Add(page.texts.GetLines().size());
    return text.lineCount == 1 && 4 * std::abs(place.top - core.bottom) < Height(place) &&
           2 * Width(place) > Width(core) && place.left > core.left - Height(place) &&
           place.right < core.right + Height(place) && std::ranges::none_of(page.texts.GetLines(), goesOn);
}

/// Whether a text stands in the middle below a row of numbers.
bool CLabelFinder::IsTitleOfScale(const CPlace& text, const CPlace& core) const {
    return text.top > core.bottom + Height(text) && IsInMiddle(text, core) &&
           page.texts.CountRows({core.left, core.bottom - 1, core.right, text.top}) > 0;
}

/// Whether a drawing reaches up to a long text in the middle above it. What stands above that belongs to another one.
bool CLabelFinder::HasTitle(const CPlace& drawing, const CPlace& core) const {
    page.effort.Add(page.texts.GetTexts().size());
    return std::ranges::any_of(page.texts.GetTexts(), [&](const CPageTexts::CText& text) {
        return text.place.bottom < core.top + 1 && text.place.top < drawing.top + 1 && Holds(drawing, text.place) &&
               Width(text.place) > CPageTexts::NarrowLabel * text.lineHeight && IsInMiddle(text.place, drawing);
    });
}

/// Whether a text is short enough for a label, and stands close to the drawing. Titles above may be long, and the
/// numbers of a scale have many lines; both stand further away.
bool CLabelFinder::MayBeLabel(const CPageTexts::CText& text, const CPlace& drawing, const CPlace& core) const {
    const CPlace& place = text.place;
    const double height = text.lineHeight;
    if (RoomBetween(place, drawing) >= 2 * height || Holds(drawing, place)) {
        return false;  // as nearly all texts of a page
    }
    const bool isTitle = text.lineCount == 1 && place.bottom < core.top + 1 && place.left > drawing.left + height &&
                         place.right < drawing.right - height && IsInMiddle(place, drawing) && !HasTitle(drawing, core);
    const bool isBeside = place.top < drawing.bottom && drawing.top < place.bottom;
    const bool isScale = isBeside && Width(place) < CPageTexts::NarrowLabel * height;
    const bool isNumber = isBeside && 2 * Width(place) < CPageTexts::NarrowLabel * height;
    const bool isTitleAlongScale =
        isBeside && text.lineCount == 1 && height > 3 * Width(place) && RoomBetween(place, drawing) < 4 * Width(place);
    const double furthest = isNumber || IsNumberOfAxis(text, core)                             ? 2
                            : isTitle || IsTitleOfScale(place, core) || IsInScale(place, core) ? 1.5
                                                                                               : 1;
    return (text.lineCount <= CPageTexts::MostLines || isScale) &&
           (isTitle || IsNamesOfAxis(text, core) || Width(place) < MostLabel * height) &&
           RoomBetween(place, drawing) < furthest * height &&
           (isTitleAlongScale || 4 * height < std::max(Width(drawing), Height(drawing)));
}

/// A short text belongs to what it stands closest to: the drawing, or a text behind it. But titles of scales are no
/// part of a text of another size that tells what the drawing shows, nor is a title in the middle above one of what
/// begins elsewhere.
bool CLabelFinder::BelongsToText(const CPageTexts::CText& text, const CPlace& drawing, const CPlace& core) const {
    const CPlace& place = text.place;
    const double room = RoomBetween(place, drawing);
    const bool isOfScale = IsTitleOfScale(place, core);
    const bool isTitle =
        place.bottom < core.top + 1 && text.lineCount == 1 && HaveOneMiddle(place, core, text.lineHeight);
    page.effort.Add(page.texts.GetTexts().size());
    return std::ranges::any_of(page.texts.GetTexts(), [&](const CPageTexts::CText& other) {
        const bool isOfLabel =  // whose lines have two sizes
            Width(other.place) < MostLabel * other.lineHeight && other.lineHeight < 2 * text.lineHeight &&
            HaveOneMiddle(place, other.place, text.lineHeight / 2);
        const bool hasOtherSize = std::abs(other.lineHeight - text.lineHeight) > 0.1 * text.lineHeight;
        return !isOfLabel && !(isOfScale && hasOtherSize) &&
               !(isTitle && !HaveOneMiddle(place, other.place, text.lineHeight)) &&
               RoomBetween(place, other.place) < room && RoomBetween(other.place, drawing) > room + text.lineHeight / 2;
    });
}

/// Whether a line runs between a text above or below a drawing and that, as the last one of a table does.
bool CLabelFinder::IsCutOff(const CPlace& text, const CPlace& drawing) const {
    page.effort.Add(page.shapes.size());
    return std::ranges::any_of(page.shapes, [&](const CDrawnShape& shape) {
        const CPlace& line = shape.place;
        return shape.kind == CDrawnShape::EKind::Line && line.left < text.left && text.right < line.right &&
               ((text.bottom < line.top + 1 && line.bottom < drawing.top) ||
                (drawing.bottom < line.top && line.bottom < text.top + 1));
    });
}

bool CLabelFinder::IsLabel(const CPageTexts::CText& text, const CPlace& drawing, const CPlace& core) const {
    return MayBeLabel(text, drawing, core) && !IsCutOff(text.place, core) && !page.ReachesTable(drawing, text.place) &&
           (IsNumberOfAxis(text, core) ||
            (!BelongsToText(text, drawing, core) &&
             (IsNamesOfAxis(text, core) || !(IsHeading(text, drawing, core) || IsCaption(text, drawing, core) ||
                                             IsRowOfTable(text, core) || page.ReachesText(drawing, text.place)))));
}

/// Whether some short texts stand in a row right below a drawing, or below each other on its left: photos have none.
bool CLabelFinder::HasScale(const CPlace& drawing) const {
    constexpr std::ptrdiff_t fewest = 3;
    std::vector<CPlace> below;
    std::vector<CPlace> left;
    page.effort.Add(page.texts.GetLines().size());
    for (const CPlace& line : page.texts.GetLines()) {
        const double height = Height(line);
        const CPlace around = Widened(drawing, height);
        if (Width(line) < CPageTexts::NarrowLabel * height && HoldsMiddle(around, line)) {
            if (line.top > drawing.bottom - 1) {
                below.push_back(line);
            } else if (line.right < drawing.left + 1) {
                left.push_back(line);
            }
        }
    }
    const auto areInRow = [&](const std::vector<CPlace>& numbers, double CPlace::*edge) {
        page.effort.Add(numbers.size() * numbers.size());
        return std::ranges::any_of(numbers, [&](const CPlace& number) {
            return std::ranges::count_if(numbers, [&](const CPlace& other) {
                       return std::abs(other.*edge - number.*edge) < 1;
                   }) >= fewest;
        });
    };
    return areInRow(below, &CPlace::bottom) || areInRow(left, &CPlace::right);
}

/// Those next to the drawing as far as it is known. A small sign has none, and a line with marks on it has several:
/// dates, or parts of a way.
std::vector<CPageTexts::CText> CLabelFinder::FindLabels(const CDrawing& whole, const CPlace& core,
                                                        const std::vector<CDrawing>& drawings) const {
    constexpr double lowest = 48;  // with a text above or below it, as the name below a signature is
    constexpr std::size_t fewest = 3;
    const CPlace& drawing = whole.place;
    std::vector<CPageTexts::CText> labels;
    page.effort.Add(page.texts.GetTexts().size());
    std::ranges::copy_if(page.texts.GetTexts(), std::back_inserter(labels), [&](const CPageTexts::CText& text) {
        return IsLabel(text, drawing, core) &&
               (!IsNumberOfAxis(text, core) || IsNearest(whole, text.place, drawings));  // between two charts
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
    const double side = std::min(Width(drawing), Height(drawing));
    const bool hasSeveral = labels.size() >= fewest;
    page.effort.Add(page.texts.GetTexts().size());
    const bool hasNumbers = std::ranges::any_of(page.texts.GetTexts(), [&](const CPageTexts::CText& text) {
        return HoldsMiddle(Widened(drawing, 2 * text.lineHeight), text.place) && IsNumberOfAxis(text, core);
    });
    std::erase_if(labels, [&](const CPageTexts::CText& label) {  // upright ones are high, but narrow
        const double size = std::min(label.lineHeight, Width(label.place));
        const bool mayBeText = Width(label.place) > label.lineHeight;  // and no letter or arrow
        return !hasSeveral && !hasNumbers &&
               (4 * size >= side || (Height(core) < lowest && mayBeText && !isBeside(label)) ||
                (isBeside(label) && Width(label.place) > 2 * Width(core)));  // the name beside a sign
    });
    return labels;
}

/// What is whole with its labels may still have a legend beside it.
void CLabelFinder::AddTo(CDrawing& drawing, const std::vector<CDrawing>& drawings) const {
    const CPlace core = drawing.place;
    bool isChanged = !drawing.isRaster || HasScale(core);
    while (std::exchange(isChanged, false)) {
        std::vector<CPageTexts::CText> labels;
        if (!drawing.isFramed) {
            labels = FindLabels(drawing, core, drawings);
        }
        page.effort.Add(legends.GetTexts().size());
        std::ranges::copy_if(legends.GetTexts(), std::back_inserter(labels), [&](const CPageTexts::CText& legend) {
            return legends.MayBelongTo(drawing.place, legend.place) && IsNearest(drawing, legend.place, drawings);
        });
        for (const CPageTexts::CText& label : labels) {
            drawing.place = Joined(drawing.place, label.place);
            isChanged = true;
        }
    }
}

}  // namespace Drawings
