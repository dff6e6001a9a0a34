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
    return pictures;
}

}  // namespace Drawings
