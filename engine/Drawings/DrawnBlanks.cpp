#include "Drawings/DrawnBlanks.h"

#include <cmath>
#include <optional>

namespace Drawings {

namespace {

/// Of the line of text that has words right before and behind a drawn line, and none above it.
std::optional<CPlace> FindLineAround(const CPlace& drawn, const std::vector<CPlace>& words) {
    constexpr double near = 1.5;  // in heights of a word
    std::optional<CPlace> before;
    std::optional<CPlace> behind;
    for (const CPlace& word : words) {
        const double height = Height(word);
        if (drawn.top < word.top + height / 2 || drawn.bottom > word.bottom + height / 5) {
            continue;
        }
        if (word.right < drawn.left + 1) {
            before = drawn.left - word.right < near * height ? word : before;
        } else if (word.left > drawn.right - 1) {
            behind = word.left - drawn.right < near * height ? word : behind;
        } else {
            return std::nullopt;
        }
    }
    return before && behind ? std::optional(Joined(*before, *behind)) : std::nullopt;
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
    if (lines.size() * words.size() > mostSteps) {
        return blanks;
    }
    for (const CPlace& drawn : lines) {
        const std::optional<CPlace> line = FindLineAround(drawn, words);
        if (line && IsInParagraph(drawn, *line, words)) {
            blanks.push_back({drawn.left, line->top, drawn.right, line->bottom});
        }
    }
    return blanks;
}

}  // namespace Drawings
