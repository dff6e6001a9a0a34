#include "Recognition/Layout/Pictures/Formulas.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <iterator>
#include <numeric>

namespace Recognition {

namespace {

using CShapes = VObj::CArray<VObj::CRect>;

/// Sizes are told in parts of the height that most letters of the page have.
class CFormulaFinder {
public:
    CFormulaFinder(CShapes pageShapes, int32_t letterHeight) : shapes(std::move(pageShapes)), usual(letterHeight) {
        std::erase_if(shapes, [this](const VObj::CRect& shape) {
            const bool isSpeck = std::max(Width(shape), Height(shape)) * 8 < usual;
            const bool isHigh = Height(shape) > 20 * usual;
            if (isHigh && Height(shape) < 100 * usual) {  // else it goes round the whole page
                frames.push_back(shape);
            }
            return isSpeck || isHigh;
        });
        std::ranges::sort(shapes, {}, &VObj::CRect::top);
        for (const VObj::CRect& shape : shapes) {
            tallest = std::max(tallest, Height(shape));
        }
    }

    VObj::CArray<CSeenFormula> Find() const;

private:
    CShapes shapes;
    /// Of tables and charts.
    CShapes frames;
    const int32_t usual;
    int32_t tallest = 0;

    CShapes FindIn(const VObj::CRect& place) const;
    bool IsStroke(const VObj::CRect& shape) const {
        return Height(shape) * 3 < usual && Width(shape) > 3 * Height(shape) && Width(shape) * 2 > usual;
    }
    bool MayBeLetter(const VObj::CRect& shape) const { return Height(shape) * 2 > usual; }
    VObj::CRect FindEqualSign(const VObj::CRect& stroke) const;
    bool IsFractionBar(const VObj::CRect& stroke) const;
    /// Whether it is as high as the signs of integrals, or brackets around fractions and several lines.
    bool IsHighSign(const VObj::CRect& shape) const {
        return Height(shape) * 10 > 28 * usual && Width(shape) * 3 < Height(shape) * 4 &&
               (Width(shape) * 12 > Height(shape) || Width(shape) * 3 > usual);  // else it is a line
    }
    VObj::CRect FindFraction(const VObj::CRect& bar) const;
    VObj::CRect FindLimit(const VObj::CRect& sign, const VObj::CRect& room) const;
    VObj::CRect FindSum(const VObj::CRect& sign) const;
    VObj::CInterval FindColumn(const VObj::CRect& sign) const;
    VObj::CRect FindLine(const VObj::CRect& sign, VObj::CInterval column) const;
    VObj::CRect FindNumber(const VObj::CRect& line, VObj::CInterval column) const;
    bool HasWords(const CShapes& line) const;
    bool IsInParagraph(const VObj::CRect& line) const;
    VObj::COptional<CSeenFormula> FindFormula(const VObj::CRect& sign) const;
};

/// All that meets a place.
CShapes CFormulaFinder::FindIn(const VObj::CRect& place) const {
    CShapes found;
    const auto first = std::ranges::lower_bound(shapes, place.top - tallest, {}, &VObj::CRect::top);
    const auto last = std::ranges::lower_bound(first, shapes.end(), place.bottom, {}, &VObj::CRect::top);
    std::copy_if(first, last, std::back_inserter(found),
                 [&](const VObj::CRect& shape) { return !Common(shape, place).IsEmpty(); });
    return found;
}

/// That whose upper stroke is given, with letters or a fraction behind it; empty if it is none.
VObj::CRect CFormulaFinder::FindEqualSign(const VObj::CRect& stroke) const {
    if (!IsStroke(stroke) || Width(stroke) > 3 * usual) {
        return {};
    }
    const int32_t close = std::max(usual / 8, 2);
    const CShapes others = FindIn({stroke.left, stroke.bottom + 1, stroke.right, stroke.bottom + usual * 3 / 4});
    if (others.size() != 1 || !IsStroke(others.front()) || std::abs(others.front().left - stroke.left) > close ||
        std::abs(others.front().right - stroke.right) > close) {
        return {};
    }
    const VObj::CRect sign = Joined(stroke, others.front());
    const CShapes behind = FindIn({sign.right + 1, sign.top, sign.right + 3 * usual, sign.bottom});
    const auto isPart = [this](const VObj::CRect& shape) { return MayBeLetter(shape) || IsStroke(shape); };
    return std::ranges::any_of(behind, isPart) ? sign : VObj::CRect();
}

/// Whether one part stands close above a stroke and one below it, of which the wider one is as long, and something at
/// its level beside it. Lines below words, and those of tables and sums, have nothing there, or are longer.
bool CFormulaFinder::IsFractionBar(const VObj::CRect& stroke) const {
    if (!IsStroke(stroke) || Width(stroke) > 40 * usual) {
        return false;
    }
    const int32_t close = usual * 5 / 4;
    const CShapes above = FindIn({stroke.left, stroke.top - close, stroke.right, stroke.top});
    const CShapes below = FindIn({stroke.left, stroke.bottom, stroke.right, stroke.bottom + close});
    const auto isPart = [&](const CShapes& part) {
        return std::ranges::any_of(part, [this](const VObj::CRect& shape) { return MayBeLetter(shape); }) &&
               Widened(stroke, usual / 3, 6 * usual).IncludesRect(FrameOf(part));
    };
    if (!isPart(above) || !isPart(below) ||
        std::max(Width(FrameOf(above)), Width(FrameOf(below))) <
            std::min(Width(stroke) - usual, Width(stroke) * 3 / 4)) {
        return false;
    }
    const int32_t middle = MiddleOf(stroke).y;
    const CShapes beside = FindIn({stroke.left - 2 * usual, middle - usual, stroke.right + 2 * usual, middle + usual});
    return std::ranges::any_of(beside, [&](const VObj::CRect& shape) {
        if (shape.left < stroke.right && shape.right > stroke.left) {
            return false;
        }
        const VObj::CRect equal = FindEqualSign(shape);
        const VObj::CRect sign = equal.IsEmpty() ? shape : equal;
        const int32_t depth = (middle - sign.top) * 100 / std::max(Height(sign), 1);
        return (depth > 25 && depth < 75 && (!equal.IsEmpty() || MayBeLetter(sign))) ||
               (IsStroke(shape) && std::abs(MiddleOf(shape).y - middle) <= usual / 6 + 1);
    });
}

/// From one edge of the sign's column to the other: no text above or below crosses the room beside it.
VObj::CInterval CFormulaFinder::FindColumn(const VObj::CRect& sign) const {
    const int32_t gutter = 2 * usual;
    CShapes around = FindIn({INT32_MIN / 2, sign.top - 20 * usual, INT32_MAX / 2, sign.bottom + 20 * usual});
    std::ranges::sort(around, {}, &VObj::CRect::left);
    VObj::CInterval column{INT32_MIN / 2, INT32_MIN / 2};
    for (const VObj::CRect& shape : around) {
        if (shape.left > column.end + gutter) {
            if (column.end > sign.left) {
                break;
            }
            column = {shape.left, shape.right};
        }
        column.end = std::max(column.end, shape.right);
    }
    return column;
}

/// What stands above and below its bar, with the powers there.
VObj::CRect CFormulaFinder::FindFraction(const VObj::CRect& bar) const {
    const VObj::CRect parts = FrameOf(FindIn(Widened(bar, 0, usual * 5 / 4)));
    return FrameOf(FindIn({bar.left, parts.top - usual / 4, bar.right, parts.bottom}));
}

/// The small text right above or below the sign of a sum; empty if there is none, or a line of text that goes on.
VObj::CRect CFormulaFinder::FindLimit(const VObj::CRect& sign, const VObj::CRect& room) const {
    const auto isLarge = [&](const VObj::CRect& shape) {
        return Height(shape) * 2 > Height(sign) || Width(shape) > Width(sign);
    };
    const CShapes parts = FindIn(room);
    if (parts.empty() || std::ranges::any_of(parts, isLarge)) {
        return {};
    }
    VObj::CRect limit = FrameOf(parts);
    for (VObj::CRect last; last != limit;) {
        last = limit;
        for (const VObj::CRect& shape : FindIn(Widened(limit, usual, 0))) {
            const int32_t common = std::min(shape.bottom, last.bottom) - std::max(shape.top, last.top);
            limit = common * 2 > Height(shape) && !isLarge(shape) ? Joined(limit, shape) : limit;
        }
    }
    const bool isInMiddle = std::abs(MiddleOf(limit).x - MiddleOf(sign).x) < usual;
    return isInMiddle && Width(limit) < 2 * Width(sign) + usual && Height(limit) < 2 * usual ? limit : VObj::CRect();
}

/// The sign of a sum with its limits; empty if it is none.
VObj::CRect CFormulaFinder::FindSum(const VObj::CRect& sign) const {
    if (Height(sign) < 2 * usual || Width(sign) * 2 < Height(sign) || Width(sign) * 3 > Height(sign) * 4) {
        return {};
    }
    VObj::CRect sum = sign;
    for (const VObj::CRect& room : {VObj::CRect{sign.left, sign.top - usual, sign.right, sign.top},
                                    VObj::CRect{sign.left, sign.bottom, sign.right, sign.bottom + usual}}) {
        const VObj::CRect limit = FindLimit(sign, room);
        sum = limit.IsEmpty() ? sum : Joined(sum, limit);
    }
    return sum == sign ? VObj::CRect() : sum;
}

/// All that stands beside a sign in its column, with what belongs to its fractions and sums, above and below them.
VObj::CRect CFormulaFinder::FindLine(const VObj::CRect& sign, VObj::CInterval column) const {
    VObj::CRect line = Widened(sign, 0, std::max((usual - Height(sign)) / 2, 0));
    for (VObj::CRect last; last != line;) {
        last = line;
        for (const VObj::CRect& shape : FindIn({column.begin, last.top, column.end, last.bottom})) {
            const int32_t common = std::min(shape.bottom, last.bottom) - std::max(shape.top, last.top);
            if (common * 3 > std::min(Height(shape), Height(last))) {
                line = Joined(line, shape);
                if (IsFractionBar(shape)) {
                    line = Joined(line, FindFraction(shape));
                } else if (const VObj::CRect sum = FindSum(shape); !sum.IsEmpty()) {
                    line = Joined(line, sum);
                }
            }
        }
    }
    return line;
}

/// The number of a line, which stands in brackets at the right edge of the column, far behind all else at its height;
/// empty without one.
VObj::CRect CFormulaFinder::FindNumber(const VObj::CRect& line, VObj::CInterval column) const {
    const int32_t widest = 12 * usual;
    const auto isBracket = [this](const VObj::CRect& shape) {
        return Height(shape) > 2 * Width(shape) && Height(shape) * 2 > 3 * usual && Height(shape) < 4 * usual;
    };
    const CShapes inside = FindIn(line);
    const VObj::CRect last = std::ranges::max(inside, {}, &VObj::CRect::right);
    if (column.end - last.right >= usual || !isBracket(last)) {
        return {};
    }
    CShapes beside = FindIn({line.left, last.top, line.right, last.bottom});
    std::ranges::sort(beside, {}, &VObj::CRect::left);
    int32_t end = beside.front().right;
    for (const VObj::CRect& shape : beside) {
        if (shape.left > end + 3 * usual && column.end - shape.left < widest && isBracket(shape)) {
            return {shape.left, std::min(shape.top, last.top), last.right, std::max(shape.bottom, last.bottom)};
        }
        end = std::max(end, shape.right);
    }
    return {};
}

/// Whether more letters stand close beside each other than in "sin" or "max".
bool CFormulaFinder::HasWords(const CShapes& line) const {
    constexpr int32_t longest = 5;
    constexpr std::size_t most = 150;
    CShapes letters = line;
    std::erase_if(letters,
                  [this](const VObj::CRect& shape) { return !MayBeLetter(shape) || Height(shape) > 2 * usual; });
    std::ranges::sort(letters, {}, &VObj::CRect::left);
    VObj::CArray<int32_t> counts(letters.size(), 1);  // of those before each in its word
    for (std::size_t i = 0; i < letters.size() && letters.size() <= most; ++i) {
        for (std::size_t before = 0; before < i; ++before) {
            const VObj::CRect& last = letters[before];
            const int32_t gap = letters[i].left - last.right;
            const int32_t common = std::min(letters[i].bottom, last.bottom) - std::max(letters[i].top, last.top);
            if (common * 3 > 2 * std::min(Height(letters[i]), Height(last)) && gap * 3 < usual && gap * 4 > -usual) {
                counts[i] = std::max(counts[i], counts[before] + 1);
            }
        }
    }
    return letters.size() > most || std::ranges::any_of(counts, [](int32_t count) { return count > longest; });
}

/// Whether the line above or below begins and ends where this one does, as in a text that is set in from both edges.
bool CFormulaFinder::IsInParagraph(const VObj::CRect& line) const {
    const auto hasSameEdges = [&](int32_t top, int32_t bottom) {
        const CShapes beside = FindIn({INT32_MIN / 2, top, INT32_MAX / 2, bottom});
        const VObj::CRect frame = beside.empty() ? VObj::CRect() : FrameOf(beside);
        return std::max(std::abs(frame.left - line.left), std::abs(frame.right - line.right)) < usual;
    };
    return hasSameEdges(line.top - 2 * usual, line.top) || hasSameEdges(line.bottom, line.bottom + 2 * usual);
}

/// The formula of a sign, if it stands alone: between others, the lines of a text reach to an edge of their column.
VObj::COptional<CSeenFormula> CFormulaFinder::FindFormula(const VObj::CRect& sign) const {
    const VObj::CInterval column = FindColumn(sign);
    const VObj::CRect line = FindLine(sign, column);
    const VObj::CRect number = FindNumber(line, column);
    CShapes inside = FindIn(line);
    std::erase_if(inside, [&](const VObj::CRect& shape) { return CoversMost(number, shape); });
    const int32_t end = std::ranges::max(inside, {}, &VObj::CRect::right).right;
    const bool hasSum =
        std::ranges::any_of(inside, [this](const VObj::CRect& shape) { return !FindSum(shape).IsEmpty(); });
    const bool isHigh = hasSum || std::ranges::any_of(inside, [this](const VObj::CRect& shape) {
                            return IsFractionBar(shape) || IsHighSign(shape);
                        });
    const bool reachesEdge = line.left < column.begin + usual || end > column.end - usual;
    const auto isRule = [this](const VObj::CRect& shape) {  // of a table or a chart
        return IsStroke(shape) && Width(shape) > 6 * usual && !IsFractionBar(shape);
    };
    const auto isAround = [&](const VObj::CRect& frame) { return frame.IncludesRect(line); };
    const bool isText = reachesEdge ? !hasSum || HasWords(inside) : IsInParagraph(line) && HasWords(inside);
    if (isText || std::ranges::any_of(inside, isRule) || std::ranges::any_of(frames, isAround)) {
        return std::nullopt;
    }
    return CSeenFormula{Widened(line, usual / 4, usual / 8), isHigh, !number.IsEmpty()};
}

VObj::CArray<CSeenFormula> CFormulaFinder::Find() const {
    VObj::CArray<CSeenFormula> formulas;
    for (const VObj::CRect& shape : shapes) {
        const VObj::CRect sign = IsFractionBar(shape) ? shape : FindEqualSign(shape);
        const auto isOver = [&](const CSeenFormula& formula) { return CoversMost(formula.rect, sign); };
        if (sign.IsEmpty() || std::ranges::any_of(formulas, isOver)) {
            continue;
        }
        if (const VObj::COptional<CSeenFormula> formula = FindFormula(sign)) {
            formulas.push_back(*formula);
        }
    }
    return formulas;
}

}  // namespace

VObj::CArray<CSeenFormula> FindFormulas(VObj::CArray<VObj::CRect> shapes, int32_t resolution) {
    constexpr std::size_t most = 20'000;  // more are a map or a pattern
    const int32_t usual = shapes.size() <= most ? MeasureUsualLetters(shapes, LeastLetterHeight(resolution)) : 0;
    return usual > 0 ? CFormulaFinder(std::move(shapes), usual).Find() : VObj::CArray<CSeenFormula>();
}

}  // namespace Recognition
