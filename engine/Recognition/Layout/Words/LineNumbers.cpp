#include "Recognition/Layout/Words/LineNumbers.h"

#include "Recognition/Layout/Words/SeenLines.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace Recognition {

namespace {

using CLetters = VObj::CArray<VObj::CRect>;

constexpr std::size_t LongestNumber = 3;
constexpr std::ptrdiff_t FewestNumbers = 3;

/// The first letters of a line, or its last ones, if they are as few as a number's digits, stand close together, and
/// apart from the text beside them.
VObj::COptional<VObj::CRect> FindNumber(const CSeenLine& line, bool isLast) {
    constexpr double apart = 0.6;
    constexpr double close = 0.3;
    const std::size_t count = line.letters.size();
    const auto at = [&](std::size_t i) -> const VObj::CRect& { return line.letters[isLast ? count - 1 - i : i]; };
    VObj::CRect number = at(0);
    for (std::size_t i = 1; i < count; ++i) {
        const int32_t room = isLast ? number.left - at(i).right : at(i).left - number.right;
        if (room > apart * line.size) {
            return number;
        }
        if (room > close * line.size || i == LongestNumber) {
            return std::nullopt;
        }
        number = Joined(number, at(i));
    }
    return number;
}

/// Whether numbers, sorted from above to below, stand as far from each other as the lines that they count, or several
/// times as far where some are missing. Those of single lines have to be many: a few stand evenly by chance.
bool StandEvenly(const CLetters& numbers) {
    constexpr double uneven = 0.35;
    constexpr double closest = 1.8;
    constexpr double severalLines = 4;
    constexpr std::size_t many = 8;
    const int32_t size = Height(numbers.front());
    VObj::CArray<int32_t> steps;
    for (std::size_t i = 1; i < numbers.size(); ++i) {
        steps.push_back(MiddleOf(numbers[i]).y - MiddleOf(numbers[i - 1]).y);
    }
    const int32_t least = std::ranges::min(steps);
    if (least < closest * size || (least < severalLines * size && numbers.size() < many)) {
        return false;
    }
    VObj::CArray<int32_t> single = steps;
    std::erase_if(single, [=](int32_t step) { return step * 4 > least * 5; });
    const double usual = std::accumulate(single.begin(), single.end(), 0.0) / static_cast<double>(single.size());
    return std::ranges::all_of(
        steps, [=](int32_t step) { return std::abs(step - usual * std::round(step / usual)) < uneven * size; });
}

/// Whether nothing else stands in their column, or beyond it.
bool StandOutside(const CLetters& numbers, const CLetters& letters, bool isLast) {
    VObj::CRect column = FrameOf(numbers);
    (isLast ? column.right : column.left) = isLast ? INT32_MAX : INT32_MIN;
    return std::ranges::all_of(letters, [&](const VObj::CRect& letter) {
        return Common(column, letter).IsEmpty() ||
               std::ranges::any_of(numbers, [&](const VObj::CRect& number) { return CoversMost(number, letter); });
    });
}

/// Whether enough of them are smaller than the digits of a line of running text right beside them would be.
bool StandBesideText(const CLetters& numbers, const VObj::CArray<CSeenLine>& lines) {
    constexpr std::size_t fullLine = 25;
    constexpr double tallest = 0.62;  // digits of the text's own size have 0.73
    const auto hasText = [&](const VObj::CRect& number) {
        return std::ranges::any_of(lines, [&](const CSeenLine& line) {
            const int32_t y = MiddleOf(number).y;
            return line.letters.size() >= fullLine && y < line.baseline && y > line.baseline - line.size &&
                   Height(number) < tallest * line.size;
        });
    };
    return std::ranges::count_if(numbers, hasText) * 4 >= std::max(std::ssize(numbers), 4 * FewestNumbers);
}

/// Those that begin or end at one place.
CLetters FindColumn(const CLetters& numbers, const VObj::CRect& first, bool areFlushRight) {
    const auto endOf = [=](const VObj::CRect& number) { return areFlushRight ? number.right : number.left; };
    CLetters column;
    std::ranges::copy_if(numbers, std::back_inserter(column), [&](const VObj::CRect& number) {
        return std::abs(endOf(number) - endOf(first)) * 3 <= Height(first) &&
               std::abs(Height(number) - Height(first)) * 3 <= Height(first);
    });
    std::ranges::sort(column, {}, &VObj::CRect::top);
    return column;
}

/// The column that counts lines at one side of the page; none if there is no such.
CLetters FindColumnOfNumbers(const CLetters& numbers, const VObj::CArray<CSeenLine>& lines, const CLetters& letters,
                             bool isLast) {
    for (const VObj::CRect& first : numbers) {
        for (const bool areFlushRight : {false, true}) {
            CLetters column = FindColumn(numbers, first, areFlushRight);
            if (std::ssize(column) >= FewestNumbers && column.front() == first && StandBesideText(column, lines) &&
                StandEvenly(column) && StandOutside(column, letters, isLast)) {
                return column;
            }
        }
    }
    return {};
}

}  // namespace

VObj::CArray<VObj::CRect> TakeLineNumbers(CLetters& letters, int32_t resolution,
                                          const std::function<bool(const VObj::CArray<VObj::CRect>&)>& areNumbers) {
    constexpr std::size_t most = 500;  // more are no lines of a text
    CLetters large = letters;
    std::erase_if(large, [=](const VObj::CRect& letter) { return Height(letter) < LeastLetterHeight(resolution); });
    const VObj::CArray<CSeenLine> lines = FindSeenLines(large, {});
    CLetters found;
    for (const bool isLast : {false, true}) {
        CLetters numbers;
        for (const CSeenLine& line : lines) {
            if (const VObj::COptional<VObj::CRect> number = FindNumber(line, isLast)) {
                numbers.push_back(*number);
            }
        }
        const CLetters column =
            numbers.size() <= most ? FindColumnOfNumbers(numbers, lines, large, isLast) : CLetters();
        if (!column.empty() && areNumbers(column)) {
            found.insert(found.end(), column.begin(), column.end());
        }
    }
    std::erase_if(letters, [&](const VObj::CRect& letter) {  // they may be underlined
        return std::ranges::any_of(found, [&](const VObj::CRect& number) {
            return CoversMost(Widened(number, Height(number) / 2, Height(number) / 2), letter);
        });
    });
    return found;
}

}  // namespace Recognition
