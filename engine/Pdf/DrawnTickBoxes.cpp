#include "Pdf/DrawnTickBoxes.h"

#include <algorithm>
#include <string_view>

namespace PdfService {

namespace {

bool IsSmallSquare(const CDrawnShape& shape) {
    constexpr double least = 5;
    constexpr double most = 20;
    const auto [shorter, longer] = std::minmax({Width(shape.place), Height(shape.place)});
    return shape.kind == CDrawnShape::EKind::Outline && shorter >= least && longer <= most && longer < 1.2 * shorter;
}

/// Each once, though programs may draw its ground and its frame.
std::vector<CPlace> FindSquares(const std::vector<CDrawnShape>& shapes) {
    constexpr std::size_t most = 300;  // more are a pattern
    std::vector<CPlace> squares;
    for (const CDrawnShape& shape : shapes) {
        const auto isSame = [&](const CPlace& other) {
            return HoldsMiddle(other, shape.place) && HoldsMiddle(shape.place, other);
        };
        if (IsSmallSquare(shape) && std::ranges::none_of(squares, isSame)) {
            squares.push_back(shape.place);
        }
        if (squares.size() > most) {
            return {};
        }
    }
    return squares;
}

/// Whether a text of about its height begins or ends close to it.
bool IsBesideText(const CPlace& box, const std::vector<CSeenLetter>& letters) {
    const double middle = (box.top + box.bottom) / 2;
    return std::ranges::any_of(letters, [&](const CSeenLetter& letter) {
        const CPlace& place = letter.place;
        const double room = std::max(place.left - box.right, box.left - place.right);
        return place.top < middle && middle < place.bottom && room > 0 && room < 1.5 * Width(box) &&
               Height(box) < 1.7 * Height(place) && Height(place) < 2.5 * Height(box);
    });
}

/// Places for one letter each, as forms have for numbers, and the cells of a crossword.
bool IsInRow(const CPlace& box, const std::vector<CPlace>& squares) {
    return std::ranges::any_of(squares, [&](const CPlace& other) {
        const double apart = std::max(other.left - box.right, box.left - other.right);
        const bool isOnLine = other.top < box.bottom && box.top < other.bottom;
        return &other != &box && isOnLine && apart < Width(box) / 4;
    });
}

bool IsTickSign(char32_t code) {
    constexpr std::u32string_view signs = U"xX\u00D7\u2713\u2714\u2715\u2716\u2717\u2718";
    return signs.find(code) != std::u32string_view::npos;
}

enum class EContent { Nothing, Filling, Tick, Text };

EContent FindContent(const CPlace& box, const std::vector<CDrawnShape>& shapes,
                     const std::vector<CSeenLetter>& letters) {
    EContent content = EContent::Nothing;
    for (const CSeenLetter& letter : letters) {
        if (HoldsMiddle(box, letter.place) && letter.code != U' ') {
            content = IsTickSign(letter.code) && content == EContent::Nothing ? EContent::Tick : EContent::Text;
        }
    }
    for (const auto& [kind, place] : shapes) {
        using enum CDrawnShape::EKind;
        const bool isInside = HoldsMiddle(box, place) && Width(place) < 2 * Width(box) &&
                              std::max(Width(place), Height(place)) > Width(box) / 4;
        if (isInside && (kind == Drawing || kind == Line)) {
            content = std::max(content, EContent::Tick);
        } else if (isInside && kind == Area) {
            content = std::max(content, EContent::Filling);
        }
    }
    return content;
}

}  // namespace

std::vector<CTickBox> FindDrawnTickBoxes(const std::vector<CDrawnShape>& shapes,
                                         const std::vector<CSeenLetter>& letters) {
    const std::vector<CPlace> squares = FindSquares(shapes);
    std::vector<CTickBox> boxes;
    std::vector<EContent> contents;
    for (const CPlace& square : squares) {
        const EContent content = IsBesideText(square, letters) && !IsInRow(square, squares)
                                     ? FindContent(square, shapes, letters)
                                     : EContent::Text;
        if (content != EContent::Text) {
            boxes.push_back({square, content == EContent::Tick});
            contents.push_back(content);
        }
    }
    // A colour that all of them have says nothing.
    const bool areFilled = std::ranges::any_of(contents, [](EContent each) { return each == EContent::Nothing; });
    for (std::size_t i = 0; i < boxes.size(); ++i) {
        boxes[i].isTicked |= areFilled && contents[i] == EContent::Filling;
    }
    return boxes;
}

}  // namespace PdfService
