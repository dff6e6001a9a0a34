#include "Drawings/PicturesInLines.h"

#include <cmath>

namespace Drawings {

namespace {

constexpr double SmallestInLine = 5;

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

bool IsBeforeWord(const CPlace& drawing, const std::vector<CPlace>& words) {
    return std::ranges::any_of(
        words, [&](const CPlace& word) { return word.left > drawing.right && IsBeside(drawing, word); });
}

/// Whether a word of the same line ends not far before a drawing.
bool IsBehindWord(const CPlace& drawing, const std::vector<CPlace>& words) {
    return std::ranges::any_of(words, [&](const CPlace& word) {
        return word.right < drawing.left && drawing.left - word.right < 3 * Height(word) &&
               std::abs(drawing.top + drawing.bottom - word.top - word.bottom) < 0.8 * Height(word);
    });
}

/// Whether others stand below or above a drawing that begins a line, and most don't look like it, as a telephone, an
/// envelope and a house do before an address. The bullets of a list are alike.
bool IsIcon(const CPlace& drawing, std::span<const CPlace> first) {
    constexpr double nearly = 0.2;
    const auto isInColumn = [&](const CPlace& other) {
        return std::abs(other.left + other.right - drawing.left - drawing.right) < Width(drawing);
    };
    const auto isAlike = [&](const CPlace& other) {
        return isInColumn(other) && std::abs(Width(other) - Width(drawing)) < nearly &&
               std::abs(Height(other) - Height(drawing)) < nearly;
    };
    return 2 * std::ranges::count_if(first, isAlike) < std::ranges::count_if(first, isInColumn);
}

/// Those between the words of a line, and icons before one.
std::vector<CPlace> FindDrawingsInLines(std::span<const CDrawnShape> shapes, const std::vector<CPlace>& words) {
    std::vector<CPlace> drawings = FindSmallDrawings(shapes);
    std::erase_if(drawings, [&](const CPlace& drawing) {
        const auto isOn = [&](const CPlace& word) { return Touch(word, Widened(drawing, -1)); };
        return std::min(Width(drawing), Height(drawing)) < SmallestInLine || !IsBeforeWord(drawing, words) ||
               std::ranges::any_of(words, isOn);
    });
    std::vector<CPlace> first;
    std::ranges::copy_if(drawings, std::back_inserter(first),
                         [&](const CPlace& drawing) { return !IsBehindWord(drawing, words); });
    std::erase_if(drawings,
                  [&](const CPlace& drawing) { return !IsBehindWord(drawing, words) && !IsIcon(drawing, first); });
    return drawings;
}

}  // namespace

std::vector<CPlace> FindPicturesInLines(std::span<const CDrawnShape> shapes, const std::vector<CPlace>& words) {
    constexpr std::size_t most = 100;  // more are parts of a drawing, or of its pattern
    std::vector<CPlace> pictures;
    for (const CDrawnShape& shape : shapes) {
        if (shape.kind == CDrawnShape::EKind::Picture && FitsIntoLine(shape.place) &&
            std::min(Width(shape.place), Height(shape.place)) >= SmallestInLine) {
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
    for (const CPlace& drawing : FindDrawingsInLines(shapes, words)) {
        std::erase_if(pictures, [&](const CPlace& picture) { return Holds(drawing, picture); });  // that is its frame
        const CPlace withEdge = Widened(drawing, 0.5);                                            // which is soft
        pictures.push_back(FitsIntoLine(withEdge) ? withEdge : drawing);
    }
    return pictures;
}

}  // namespace Drawings
