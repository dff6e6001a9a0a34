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
    /// Whether it is as high as the signs of sums and integrals, or brackets around fractions.
    bool IsHighSign(const VObj::CRect& shape) const {
        return Height(shape) * 10 > 28 * usual && Width(shape) * 3 < Height(shape) * 4 &&
               Width(shape) * 12 > Height(shape);  // else it is a line
    }
    VObj::CInterval FindColumn(const VObj::CRect& sign) const;
    VObj::CRect FindLine(const VObj::CRect& sign, VObj::CInterval column) const;
    int32_t FindNumber(const VObj::CRect& line, VObj::CInterval column) const;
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
        std::max(Width(FrameOf(above)), Width(FrameOf(below))) < Width(stroke) - usual) {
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
               (IsStroke(shape) && std::abs(MiddleOf(shape).y - middle) <= std::max(usual / 8, 1));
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

/// All that stands beside a sign in its column, with what belongs to its fractions and sums, above and below them.
VObj::CRect CFormulaFinder::FindLine(const VObj::CRect& sign, VObj::CInterval column) const {
    const int32_t close = usual * 5 / 4;
    VObj::CRect line = Widened(sign, 0, std::max((usual - Height(sign)) / 2, 0));
    for (VObj::CRect last; last != line;) {
        last = line;
        for (const VObj::CRect& shape : FindIn({column.begin, last.top, column.end, last.bottom})) {
            const int32_t common = std::min(shape.bottom, last.bottom) - std::max(shape.top, last.top);
            if (common * 3 > std::min(Height(shape), Height(last))) {
                line = Joined(line, shape);
                if (IsFractionBar(shape) || IsHighSign(shape)) {
                    const CShapes parts = FindIn(Widened(shape, 0, close));
                    line = std::accumulate(parts.begin(), parts.end(), line, Joined);
                }
            }
        }
    }
    return line;
}

/// Where the number of a line begins, which stands in brackets at the right edge of the column, far behind all else;
/// the line's end without one.
int32_t CFormulaFinder::FindNumber(const VObj::CRect& line, VObj::CInterval column) const {
    const int32_t widest = 12 * usual;
    CShapes inside = FindIn(line);
    std::ranges::sort(inside, {}, &VObj::CRect::left);
    const auto isBracket = [this](const VObj::CRect& shape) {
        return Height(shape) > 2 * Width(shape) && Height(shape) * 2 > 3 * usual && Height(shape) < 4 * usual;
    };
    int32_t end = inside.front().right;
    for (const VObj::CRect& shape : inside) {
        if (shape.left > end + 3 * usual && column.end - shape.left < widest && column.end - line.right < usual &&
            isBracket(shape) && isBracket(inside.back())) {
            return shape.left;
        }
        end = std::max(end, shape.right);
    }
    return line.right;
}

/// The formula of a sign, if it stands alone: between others, the lines of a text reach to an edge of their column.
VObj::COptional<CSeenFormula> CFormulaFinder::FindFormula(const VObj::CRect& sign) const {
    const VObj::CInterval column = FindColumn(sign);
    const VObj::CRect line = FindLine(sign, column);
    const int32_t number = FindNumber(line, column);
    const CShapes inside = FindIn({line.left, line.top, number, line.bottom});
    const int32_t end = std::ranges::max(inside, {}, &VObj::CRect::right).right;
    const auto isRule = [this](const VObj::CRect& shape) {  // of a table or a chart
        return IsStroke(shape) && Width(shape) > 6 * usual && !IsFractionBar(shape);
    };
    const auto isAround = [&](const VObj::CRect& frame) { return frame.IncludesRect(line); };
    if (line.left < column.begin + usual || end > column.end - usual || std::ranges::any_of(inside, isRule) ||
        std::ranges::any_of(frames, isAround)) {
        return std::nullopt;
    }
    const auto isHigh = [this](const VObj::CRect& shape) { return IsFractionBar(shape) || IsHighSign(shape); };
    return CSeenFormula{Widened(line, usual / 4, usual / 8), std::ranges::any_of(inside, isHigh), number < line.right};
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
