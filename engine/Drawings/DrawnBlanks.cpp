#include "Drawings/DrawnBlanks.h"

#include <cmath>
#include <optional>

namespace Drawings {

namespace {

/// The words of a line of text that stand right before and behind a drawn line.
struct CNeighbours {
    std::optional<CPlace> before;
    std::optional<CPlace> behind;
};

/// None if a word stands on the drawn line.
CNeighbours FindNeighbours(const CPlace& drawn, const std::vector<CPlace>& words) {
    constexpr double near = 1.5;  // in heights of a word
    CNeighbours found;
    for (const CPlace& word : words) {
        const double height = Height(word);
        const double depth = drawn.bottom - word.bottom;
        if (drawn.top < word.top + height / 2 || depth > height / 2) {
            continue;
        }
        const bool isBefore = word.right < drawn.left + 1;
        if (!isBefore && word.left <= drawn.right - 1) {
            return {};
        }
        const double distance = isBefore ? drawn.left - word.right : word.left - drawn.right;
        if (depth > height / 5 || distance > near * height) {  // what is filled in may stand higher, but no neighbour
            continue;
        }
        if (isBefore && (!found.before || word.right > found.before->right)) {
            found.before = word;
        } else if (!isBefore && (!found.behind || word.left < found.behind->left)) {
            found.behind = word;
        }
    }
    return found;
}

/// Whether a drawn line stands among words as one of them, and is no part of a table. Longer ones at the end of a text
/// are lines of the page.
bool IsWord(const CPlace& drawn, const CNeighbours& texts, const std::vector<CDrawnShape>& shapes) {
    constexpr double longestAtEnd = 36;
    constexpr double widestGap = 0.5;  // in heights of a word
    const bool isBehind = texts.before && drawn.left - texts.before->right < widestGap * Height(*texts.before);
    const bool isBefore = texts.behind && texts.behind->left - drawn.right < widestGap * Height(*texts.behind);
    const auto goesOn = [&, around = Widened(drawn, 1)](const CDrawnShape& shape) {
        return shape.kind == CDrawnShape::EKind::Line && Touch(shape.place, around) && !Holds(around, shape.place);
    };
    return (Width(drawn) > longestAtEnd ? isBehind && isBefore : isBehind || isBefore) &&
           std::ranges::none_of(shapes, goesOn);
}

/// Whether the text's next line, or the one before, goes on above or below the place. In forms there is room, or
/// something else to fill in.
bool IsInParagraph(const CPlace& drawn, const CPlace& line, const std::vector<CPlace>& words) {
    constexpr double closest = 0.7;  // in heights of the line
    constexpr double farthest = 1.7;
    constexpr double enough = 0.6;
    double above = 0;
    double below = 0;
    for (const CPlace& word : words) {
        const double away = (word.top + word.bottom - line.top - line.bottom) / 2 / Height(line);
        const double common = std::min(word.right, drawn.right) - std::max(word.left, drawn.left);
        if (common > 0 && std::abs(away) > closest && std::abs(away) < farthest) {
            (away < 0 ? above : below) += common;
        }
    }
    return std::max(above, below) > enough * Width(drawn);
}

}  // namespace

std::vector<CPlace> FindDrawnBlanks(const std::vector<CDrawnShape>& shapes, const std::vector<CPlace>& words) {
    constexpr double shortest = 12;
    constexpr double thickest = 1.5;
    constexpr std::size_t mostSteps = 50'000'000;  // part of a second
    std::vector<CPlace> lines;
    for (const CDrawnShape& shape : shapes) {
        if (shape.kind == CDrawnShape::EKind::Line && Width(shape.place) > shortest && Height(shape.place) < thickest) {
            lines.push_back(shape.place);
        }
    }
    std::vector<CPlace> blanks;
    if (lines.size() * (words.size() + shapes.size()) > mostSteps) {
        return blanks;
    }
    for (const CPlace& drawn : lines) {
        const CNeighbours texts = FindNeighbours(drawn, words);
        const auto& [before, behind] = texts;
        if (before || behind) {
            const CPlace line = before && behind ? Joined(*before, *behind) : before ? *before : *behind;
            if ((before && behind && IsInParagraph(drawn, line, words)) || IsWord(drawn, texts, shapes)) {
                blanks.push_back({drawn.left, line.top, drawn.right, line.bottom});
            }
        }
    }
    return blanks;
}

}  // namespace Drawings
