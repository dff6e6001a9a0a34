#include "Drawings/PicturesInLines.h"

#include <cmath>

namespace Drawings {

namespace {

/// Whether a word stands beside a picture that is about as high, with no more room between them than words have.
bool IsBeside(const CPlace& picture, const CPlace& word) {
    const double height = Height(word);
    const double room = std::max(word.left - picture.right, picture.left - word.right);
    return std::abs(picture.top + picture.bottom - word.top - word.bottom) < 0.8 * height &&
           Height(picture) > 0.5 * height && Height(picture) < 1.6 * height && room > -0.2 * height && room < height;
}

/// What is drawn of small things, each with all of its parts, but for those of larger ones.
std::vector<CPlace> FindSmallDrawings(std::span<const CDrawnShape> shapes) {
    constexpr std::size_t most = 300;
    const auto isDrawn = [](const CDrawnShape& shape) {
        return shape.kind == CDrawnShape::EKind::Drawing || shape.kind == CDrawnShape::EKind::Area;
    };
    std::vector<CPlace> parts;
    for (const CDrawnShape& shape : shapes) {
        if (isDrawn(shape) && FitsIntoLine(shape.place)) {
            parts.push_back(shape.place);
        }
    }
    if (parts.size() > most) {
        return {};
    }
    std::vector<CPlace> drawings;
    while (!parts.empty()) {
        CPlace whole = parts.back();
        parts.pop_back();
        for (auto part = parts.begin(); part != parts.end();) {
            if (Touch(Widened(whole, 1), *part)) {
                whole = Joined(whole, *part);
                parts.erase(part);
                part = parts.begin();
            } else {
                ++part;
            }
        }
        const auto isOfLarger = [&](const CDrawnShape& shape) {
            return (isDrawn(shape) || shape.kind == CDrawnShape::EKind::Line) &&
                   Touch(Widened(whole, 1), shape.place) && !Holds(Widened(whole, 1), shape.place) &&
                   !Holds(shape.place, whole);
        };
        if (FitsIntoLine(whole) && std::ranges::none_of(shapes, isOfLarger)) {
            drawings.push_back(whole);
        }
    }
    return drawings;
}

/// Whether a drawing stands between the words of one line. Before the first one it is a bullet.
bool IsBetweenWords(const CPlace& drawing, const std::vector<CPlace>& words) {
    const auto isBefore = [&](const CPlace& word) {
        return word.right < drawing.left && drawing.left - word.right < 3 * Height(word) &&
               std::abs(drawing.top + drawing.bottom - word.top - word.bottom) < 0.8 * Height(word);
    };
    const auto isBehind = [&](const CPlace& word) { return word.left > drawing.right && IsBeside(drawing, word); };
    return std::ranges::any_of(words, isBefore) && std::ranges::any_of(words, isBehind);
}

}  // namespace

std::vector<CPlace> FindPicturesInLines(std::span<const CDrawnShape> shapes, const std::vector<CPlace>& words) {
    constexpr double smallest = 5;
    constexpr std::size_t most = 100;  // more are parts of a drawing, or of its pattern
    std::vector<CPlace> pictures;
    for (const CDrawnShape& shape : shapes) {
        if (shape.kind == CDrawnShape::EKind::Picture && FitsIntoLine(shape.place) &&
            std::min(Width(shape.place), Height(shape.place)) >= smallest) {
            pictures.push_back(shape.place);
        }
    }
    if (pictures.size() > most) {
        return {};
    }
    const std::vector<CPlace> all = pictures;
    std::erase_if(pictures, [&](const CPlace& picture) {
        const auto touches = [&](const CPlace& other) { return Touch(Widened(picture, 1), other); };
        return std::ranges::count_if(all, touches) > 1 ||
               std::ranges::none_of(words, [&](const CPlace& word) { return IsBeside(picture, word); }) ||
               std::ranges::any_of(words, [&](const CPlace& word) { return HoldsMiddle(picture, word); });
    });
    for (const CPlace& drawing : FindSmallDrawings(shapes)) {
        const auto isOn = [&](const CPlace& word) { return Touch(word, Widened(drawing, -1)); };
        if (std::min(Width(drawing), Height(drawing)) >= smallest && IsBetweenWords(drawing, words) &&
            std::ranges::none_of(words, isOn)) {
            pictures.push_back(Widened(drawing, 0.5));  // its edge is soft
        }
    }
    return pictures;
}

}  // namespace Drawings
