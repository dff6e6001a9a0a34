#include "Drawings/DrawnLeaders.h"

#include <cmath>
#include <optional>
#include <utility>

namespace Drawings {

namespace {

std::vector<CPlace> FindRowsOfDots(const std::vector<CDrawnShape>& shapes) {
    constexpr double largestDot = 2.5;
    constexpr double widestGap = 4;
    constexpr std::size_t fewest = 8;
    std::vector<CPlace> dots;
    for (const CDrawnShape& shape : shapes) {
        if (std::max(Width(shape.place), Height(shape.place)) < largestDot &&
            shape.kind != CDrawnShape::EKind::Ground) {
            dots.push_back(shape.place);
        }
    }
    std::ranges::sort(dots, {}, [](const CPlace& dot) { return std::pair(std::round(4 * dot.top), dot.left); });
    std::vector<CPlace> rows;
    for (std::size_t begin = 0, end = 0; begin < dots.size(); begin = end) {
        CPlace row = dots[begin];
        for (end = begin + 1; end < dots.size() && std::abs(dots[end].top - row.top) < 0.5 &&
                              dots[end].left >= row.left && dots[end].left - row.right < widestGap;
             ++end) {
            row = Joined(row, dots[end]);
        }
        if (end - begin >= fewest) {
            rows.push_back(row);
        }
    }
    return rows;
}

/// Where the words end that stand behind a row, if there are some right before it, too.
std::optional<double> FindEndOfLine(const CPlace& row, const std::vector<CPlace>& words) {
    std::vector<CPlace> line;
    std::ranges::copy_if(words, std::back_inserter(line),
                         [&](const CPlace& word) { return word.top < row.top && word.bottom > row.bottom; });
    std::ranges::sort(line, {}, &CPlace::left);
    bool hasName = false;
    double end = row.right;
    for (const CPlace& word : line) {
        const double room = 1.5 * Height(word);
        hasName |= word.right < row.left + 1 && row.left - word.right < room;
        end = word.left > row.right - 1 && word.left - end < room ? word.right : end;
    }
    return hasName && end > row.right ? std::optional(end) : std::nullopt;
}

}  // namespace

std::vector<CPlace> FindDrawnLeaders(const std::vector<CDrawnShape>& shapes, const std::vector<CPlace>& words) {
    constexpr double same = 2;
    constexpr std::ptrdiff_t fewest = 2;
    const std::vector<CPlace> rows = FindRowsOfDots(shapes);
    std::vector<std::pair<CPlace, double>> found;
    for (const CPlace& row : rows) {
        // Where others follow on the line, they are to be written on.
        const auto isOfLine = [&](const CPlace& other) {
            return other.left > row.right && std::abs(other.top - row.top) < same;
        };
        const std::optional<double> end = FindEndOfLine(row, words);
        if (end && std::ranges::none_of(rows, isOfLine)) {
            found.emplace_back(row, *end);
        }
    }
    std::vector<CPlace> leaders;
    for (const auto& [row, end] : found) {
        const auto endsThere = [&, own = end](const auto& other) { return std::abs(other.second - own) < same; };
        if (std::ranges::count_if(found, endsThere) >= fewest) {
            leaders.push_back(row);
        }
    }
    return leaders;
}

}  // namespace Drawings
