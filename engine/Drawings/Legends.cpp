#include "Drawings/Legends.h"

namespace Drawings {

/// Whether a shape is drawn together with others that make it much larger, as the spoke of a wheel is. What lies inside
/// a larger one without touching its edge is no part of it.
bool CLegends::IsPartOfLarger(const CDrawnShape& shape) const {
    page.effort.Add(page.shapes.size());
    return std::ranges::any_of(page.shapes, [&](const CDrawnShape& other) {
        return other.kind == CDrawnShape::EKind::Drawing && Touch(other.place, shape.place) &&
               !Holds(Widened(other.place, -1), shape.place) &&
               Area(Joined(other.place, shape.place)) > 4 * Area(shape.place);
    });
}

/// Where a line begins beside a shape: the grain of that may look like a word.
double CLegends::GetBegin(const CPlace& line, const CPlace& shape) const {
    if (line.left >= shape.right || !HoldsMiddle(Widened(shape, 1), {line.left, line.top, shape.right, line.bottom})) {
        return line.left;
    }
    double begin = line.right;
    for (const CPlace& word : page.texts.GetWords(line)) {
        begin = HoldsMiddle(shape, word) ? begin : std::min(begin, word.left);
    }
    return begin;
}

/// Bullets of lists are smaller. A line that stands for a curve is level, and longer than the minus of a number.
CLegends::CLegends(const CDrawnPage& drawnPage) : page(drawnPage) {
    constexpr double smallest = 4.5;
    constexpr double largest = 45;
    for (const CDrawnShape& shape : page.shapes) {
        const double size = std::max(Width(shape.place), Height(shape.place));
        if (size < smallest || size > largest || shape.kind == CDrawnShape::EKind::Outline) {
            continue;
        }
        page.effort.Add(page.texts.GetLines().size());
        const auto name = std::ranges::find_if(page.texts.GetLines(), [&](const CPlace& line) {
            const double room = GetBegin(line, shape.place) - shape.place.right;
            const bool isOther = shape.kind == CDrawnShape::EKind::Line && Width(shape.place) < Height(line);
            return !isOther && room > 0 && room < Height(line) && Height(shape.place) < 1.5 * Height(line) &&
                   line.top < shape.place.bottom && shape.place.top < line.bottom &&
                   Width(line) < CPageTexts::LongestLabel * Height(line);
        });
        if (name != page.texts.GetLines().end() && !IsPartOfLarger(shape)) {
            legends.push_back({Joined(shape.place, *name)});
        }
    }
}

bool CLegends::AreAll(const CPlace& box) const {
    constexpr std::ptrdiff_t fewest = 2;
    page.effort.Add(legends.size());
    const auto count =
        std::ranges::count_if(legends, [&](const CPageTexts::CText& legend) { return HoldsMiddle(box, legend.place); });
    if (count < fewest) {
        return false;  // as nearly all boxes
    }
    const std::vector<CPlace> words = page.texts.GetWords(box);
    page.effort.Add(legends.size() * words.size());
    const auto isOther = [&](const CPlace& word) {
        return std::ranges::none_of(legends, [&](const CPageTexts::CText& legend) {
            return HoldsMiddle({legend.place.left, box.top, legend.place.right, box.bottom}, word);
        });
    };
    return page.texts.CountRows(box) < 2 && 4 * std::ranges::count_if(words, isOther) < count;
}

/// Whether a legend lies close to one side of a drawing, and nothing tells that it is a text by itself. What is too
/// large or long for a label is the name beside a logo, and a sign that is as small as one stands before a heading.
bool CLegends::MayBelongTo(const CPlace& drawing, const CPlace& legend) const {
    const double furthest = std::max(45.0, std::min(Width(drawing), Height(drawing)));
    const CPlace whole = Joined(legend, drawing);
    return !Holds(drawing, legend) && !IsFlat(drawing) && !IsSmall(drawing) &&
           RoomBetween(legend, drawing) < furthest &&
           (Height(whole) < Height(drawing) + 1 || Width(whole) < Width(drawing) + 1) &&
           Width(legend) < 2 * Width(drawing) && !page.texts.HaveTitle(legend, drawing) &&
           !page.ReachesTable(drawing, legend) && !page.ReachesText(drawing, legend) && !page.texts.HoldText(whole);
}

}  // namespace Drawings
