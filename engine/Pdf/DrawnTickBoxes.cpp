#include "Pdf/DrawnTickBoxes.h"

#include <algorithm>
#include <cmath>
#include <string_view>

namespace PdfService {

namespace {

using EKind = CDrawnShape::EKind;

constexpr double Smallest = 5;
constexpr double Largest = 20;
constexpr std::size_t MostSquares = 300;  // more are a pattern

bool IsSmallSquare(const CPlace& place) {
    const auto [shorter, longer] = std::minmax({Width(place), Height(place)});
    return shorter >= Smallest && longer <= Largest && longer < 1.2 * shorter;
}

/// Some programs draw each side of a box by itself.
std::vector<CDrawnShape> FindSquaresOfLines(const std::vector<CDrawnShape>& shapes) {
    std::vector<CPlace> level;
    std::vector<CPlace> upright;
    for (const CDrawnShape& shape : shapes) {
        const CPlace& place = shape.place;
        const double length = std::max(Width(place), Height(place));
        if (shape.kind == EKind::Line && length >= Smallest && length <= Largest) {
            (Width(place) > Height(place) ? level : upright).push_back(place);
        }
    }
    std::vector<CDrawnShape> squares;
    if (std::max(level.size(), upright.size()) > 2 * MostSquares) {
        return squares;
    }
    for (const CPlace& top : level) {
        for (const CPlace& bottom : level) {
            const CPlace whole = Joined(top, bottom);
            const auto isSide = [&](double CPlace::*side) {
                return std::ranges::any_of(upright, [&](const CPlace& line) {
                    return std::abs(line.*side - whole.*side) < 1 && std::abs(line.top - whole.top) < 1 &&
                           std::abs(line.bottom - whole.bottom) < 1;
                });
            };
            if (top.top < bottom.top && std::abs(top.left - bottom.left) < 1 && IsSmallSquare(whole) &&
                isSide(&CPlace::left) && isSide(&CPlace::right)) {
                squares.push_back({EKind::Outline, whole});
            }
        }
    }
    return squares;
}

/// And circles. Each once, though programs may draw its ground and its frame.
std::vector<CDrawnShape> FindSquares(const std::vector<CDrawnShape>& shapes) {
    std::vector<CDrawnShape> found = FindSquaresOfLines(shapes);
    for (const CDrawnShape& shape : shapes) {
        if ((shape.kind == EKind::Outline || shape.isCircle) && IsSmallSquare(shape.place)) {
            found.push_back(shape);
        }
    }
    std::vector<CDrawnShape> squares;
    for (const CDrawnShape& shape : found) {
        const auto isSame = [&](const CDrawnShape& other) {
            return HoldsMiddle(other.place, shape.place) && HoldsMiddle(shape.place, other.place);
        };
        if (std::ranges::none_of(squares, isSame)) {
            squares.push_back(shape);
        }
        if (squares.size() > MostSquares) {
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

/// Whether another one nearly touches it, in its line or anywhere.
bool HasNeighbour(const CDrawnShape& box, const std::vector<CDrawnShape>& squares, bool isInLine) {
    return std::ranges::any_of(squares, [&](const CDrawnShape& other) {
        const bool isOnLine = other.place.top < box.place.bottom && box.place.top < other.place.bottom;
        return &other != &box && (isOnLine || !isInLine) && RoomBetween(box.place, other.place) < Width(box.place) / 4;
    });
}

bool IsInLineOf(const CPlace& box, const CSeenLetter& letter) {
    const double middle = (box.top + box.bottom) / 2;
    return letter.code != U' ' && letter.place.top < middle && middle < letter.place.bottom;
}

/// Whether it is one of several answers to a question that stands before them, as in the rows of a table.
bool IsAnswerInRow(const CDrawnShape& box, const std::vector<CDrawnShape>& squares,
                   const std::vector<CSeenLetter>& letters) {
    const CPlace& own = box.place;
    const auto isAnother = [&](const CDrawnShape& other) {
        return &other != &box && other.isCircle == box.isCircle && std::abs(other.place.top - own.top) < 1 &&
               std::abs(other.place.bottom - own.bottom) < 1;
    };
    const auto isOfQuestion = [&](const CSeenLetter& letter) {
        return letter.place.right < own.left && IsInLineOf(own, letter);
    };
    return std::ranges::any_of(squares, isAnother) && std::ranges::any_of(letters, isOfQuestion) &&
           !HasNeighbour(box, squares, false);
}

/// Whether it is one of a column, each for what stands in its line, as in the rows of a table. Circles there may be
/// points on a line of time.
bool IsInColumn(const CDrawnShape& box, const std::vector<CDrawnShape>& squares,
                const std::vector<CSeenLetter>& letters) {
    const CPlace& own = box.place;
    const auto isAnother = [&](const CDrawnShape& other) {
        return &other != &box && !other.isCircle && std::abs(other.place.left - own.left) < 1 &&
               std::abs(other.place.right - own.right) < 1;
    };
    const auto isOfLine = [&](const CSeenLetter& letter) {
        return !HoldsMiddle(own, letter.place) && Height(letter.place) < 2.5 * Height(own) && IsInLineOf(own, letter);
    };
    return !box.isCircle && std::ranges::any_of(squares, isAnother) && std::ranges::any_of(letters, isOfLine) &&
           !HasNeighbour(box, squares, false);
}

/// Those in rows are places for one letter each, as forms have for numbers, or the cells of a crossword.
bool IsForTicks(const CDrawnShape& box, const std::vector<CDrawnShape>& squares,
                const std::vector<CSeenLetter>& letters) {
    return (IsBesideText(box.place, letters) && !HasNeighbour(box, squares, true)) ||
           IsAnswerInRow(box, squares, letters) || IsInColumn(box, squares, letters);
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
    const CPlace inner = Widened(box, -1);  // its sides may be lines
    for (const auto& [kind, place, isCircle] : shapes) {
        using enum CDrawnShape::EKind;
        const bool isInside = HoldsMiddle(inner, place) && Width(place) < 2 * Width(box) && !isCircle &&
                              std::max(Width(place), Height(place)) > Width(box) / 4;
        if (isInside && (kind == Drawing || kind == Line)) {
            content = std::max(content, EContent::Tick);
        } else if (isInside && kind == Area) {
            content = std::max(content, EContent::Filling);
        } else if (isInside && kind == Picture) {
            content = EContent::Text;  // the box is the frame of a small picture
        }
    }
    return content;
}

}  // namespace

std::vector<CTickBox> FindDrawnTickBoxes(const std::vector<CDrawnShape>& shapes,
                                         const std::vector<CSeenLetter>& letters) {
    const std::vector<CDrawnShape> squares = FindSquares(shapes);
    std::vector<CTickBox> boxes;
    std::vector<EContent> contents;
    for (const CDrawnShape& square : squares) {
        const EContent content =
            IsForTicks(square, squares, letters) ? FindContent(square.place, shapes, letters) : EContent::Text;
        if (content != EContent::Text) {
            boxes.push_back({square.place, content == EContent::Tick, square.isCircle});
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
