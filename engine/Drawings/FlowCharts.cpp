#include "Drawings/FlowCharts.h"

namespace Drawings {

using EKind = CDrawnShape::EKind;

/// Each once, though its ground and its frame may be drawn.
static std::vector<CPlace> FindBoxesWithTexts(const std::vector<CDrawnShape>& shapes, const CPageTexts& texts) {
    constexpr double smallest = 14;
    std::vector<CPlace> boxes;
    for (const auto& [kind, place, isCircle] : shapes) {
        if (kind == EKind::Line || kind == EKind::Picture || std::min(Width(place), Height(place)) < smallest ||
            texts.GetWords(place).empty()) {
            continue;
        }
        const auto same = std::ranges::find_if(
            boxes, [&](const CPlace& other) { return HoldsMiddle(other, place) && HoldsMiddle(place, other); });
        if (same == boxes.end()) {
            boxes.push_back(place);
        } else {
            *same = Joined(*same, place);
        }
    }
    const std::vector<CPlace> found = boxes;
    std::erase_if(boxes, [&](const CPlace& box) {  // a bent line may lead around some of them
        return std::ranges::count_if(found, [&](const CPlace& other) { return HoldsMiddle(box, other); }) > 2;
    });
    return boxes;
}

bool AreFlowChart(const std::vector<CDrawnShape>& shapes, const CPlace& whole, const CPageTexts& texts,
                  CEffort& effort) {
    constexpr std::size_t fewest = 4;
    constexpr double near = 3;
    const std::vector<CPlace> boxes = FindBoxesWithTexts(shapes, texts);
    if (boxes.size() < fewest) {
        return false;
    }
    effort.Add(boxes.size() * (boxes.size() + shapes.size()));
    const auto isInBox = [&](const CPlace& place) {
        return std::ranges::any_of(boxes, [&](const CPlace& box) { return Holds(Widened(box, 1), place); });
    };
    std::vector<CPlace> links;
    for (const CDrawnShape& shape : shapes) {
        if (!isInBox(shape.place) && texts.GetWords(shape.place).empty()) {
            links.push_back(shape.place);
        }
    }
    const auto isLinked = [&](const CPlace& box) {
        return std::ranges::any_of(links, [&](const CPlace& link) { return Touch(Widened(box, near), link); });
    };
    const auto isCell = [&](const CPlace& box) {
        constexpr double gap = 4;  // the paper may show between rows of cells
        return std::ranges::any_of(boxes, [&](const CPlace& other) {
            const bool isBelow = other.top > (box.top + box.bottom) / 2 && other.top < box.bottom + gap;
            const bool isBehind = other.left > (box.left + box.right) / 2 && other.left < box.right + 1;
            return (isBelow && other.left < box.right && box.left < other.right) ||
                   (isBehind && other.top < box.bottom && box.top < other.bottom);
        });
    };
    const std::vector<CPlace> words = texts.GetWords(whole);
    const auto isWrittenInBox = [&](const CPlace& word) {
        return std::ranges::any_of(boxes, [&](const CPlace& box) { return HoldsMiddle(box, word); });
    };
    return 4 * std::ranges::count_if(boxes, isLinked) >= 3 * std::ssize(boxes) &&
           4 * std::ranges::count_if(boxes, isCell) <= std::ssize(boxes) &&
           5 * std::ranges::count_if(words, isWrittenInBox) >= 4 * std::ssize(words);
}

}  // namespace Drawings
