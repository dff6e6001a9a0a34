#include "Recognition/Layout/Words/TurnedLines.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <functional>

namespace Recognition {

namespace {

using CLetters = VObj::CArray<VObj::CRect>;

/// Letters below each other, each with no more room above it than words have between them.
VObj::CArray<CLetters> FindColumns(CLetters letters) {
    VObj::CArray<CLetters> columns;
    VObj::CArray<CLetters> open;
    std::ranges::sort(letters, {}, &VObj::CRect::top);
    for (const VObj::CRect& letter : letters) {
        const auto isAbove = [&](const CLetters& column) {
            const VObj::CRect& last = column.back();
            const int32_t common = std::min(last.right, letter.right) - std::max(last.left, letter.left);
            return common * 2 > std::min(Width(last), Width(letter)) &&
                   letter.top - last.bottom < std::max(Width(last), Width(letter));
        };
        const auto isOver = [&](const CLetters& column) {
            return letter.top - column.back().bottom > 2 * std::max(Width(column.back()), Height(column.back()));
        };
        const auto over = std::ranges::stable_partition(open, std::not_fn(isOver));
        std::ranges::move(over, std::back_inserter(columns));
        open.erase(over.begin(), over.end());
        const auto own = std::ranges::find_if(open, isAbove);
        if (own == open.end()) {
            open.push_back({letter});
        } else {
            own->push_back(letter);
        }
    }
    std::ranges::move(open, std::back_inserter(columns));
    return columns;
}

/// Letters of one line stand much closer to each other than those of lines below each other, but for the blanks between
/// words. Numbers of two figures each have as many of these, but none beside another, and all figures are as tall.
bool AreClose(const CLetters& column) {
    constexpr std::size_t fewest = 5;
    constexpr std::size_t severalNumbers = 8;
    const auto isClose = [](const VObj::CRect& letter, const VObj::CRect& next) {
        return (next.top - letter.bottom) * 3 <= std::max(Width(letter), Width(next));
    };
    std::size_t count = 0;
    const auto [shortest, tallest] =
        std::ranges::minmax(column, {}, [](const VObj::CRect& each) { return Width(each); });
    bool areNumbers = column.size() >= severalNumbers && 4 * Width(shortest) >= 3 * Width(tallest);
    for (std::size_t i = 1; i < column.size(); ++i) {
        const bool isOneNumber = isClose(column[i - 1], column[i]);
        count += isOneNumber ? 1 : 0;
        areNumbers = areNumbers && (isOneNumber || i == 1 || isClose(column[i - 2], column[i - 1]));
    }
    return column.size() >= fewest && (areNumbers ? count * 2 : count * 4 / 3) >= column.size() - 1;
}

/// Whether there are no letters beside it, as in lines that run from left to right. Those of a text close to it are
/// further away than words are from each other.
bool StandsAlone(const CLetters& column, const CLetters& letters) {
    const VObj::CRect line = FrameOf(column);
    const VObj::CRect around = Widened(line, Width(line) / 4, 0);
    const auto isInside = [&](const VObj::CRect& letter) { return CoversMost(line, letter); };
    const auto isBeside = [&](const VObj::CRect& letter) {
        return !isInside(letter) && !Common(around, letter).IsEmpty();
    };
    return std::ranges::none_of(letters, isBeside) &&
           std::ranges::count_if(letters, isInside) * 4 <= std::ssize(column) * 5;
}

/// Lines beside each other are one text.
void JoinTexts(VObj::CArray<VObj::CRect>& lines) {
    std::ranges::sort(lines, {}, &VObj::CRect::left);
    for (std::size_t i = 1; i < lines.size();) {
        VObj::CRect& text = lines[i - 1];
        const VObj::CRect& line = lines[i];
        if (line.left - text.right < Width(line) && line.top < text.bottom && text.top < line.bottom) {
            text = Joined(text, line);
            lines.erase(lines.begin() + static_cast<std::ptrdiff_t>(i));
        } else {
            ++i;
        }
    }
}

}  // namespace

VObj::CArray<VObj::CRect> TakeTurnedLines(CLetters& letters, int32_t resolution) {
    CLetters large = letters;
    std::erase_if(large, [=](const VObj::CRect& letter) {
        return std::max(Width(letter), Height(letter)) < LeastLetterHeight(resolution) ||
               Width(letter) > resolution / 2;
    });
    VObj::CArray<VObj::CRect> lines;
    for (const CLetters& column : FindColumns(large)) {
        if (AreClose(column) && StandsAlone(column, large)) {
            lines.push_back(FrameOf(column));
        }
    }
    std::erase_if(letters, [&](const VObj::CRect& letter) {
        return std::ranges::any_of(lines, [&](const VObj::CRect& line) {
            return CoversMost(Widened(line, Width(line) / 4, Width(line) / 4), letter);
        });
    });
    JoinTexts(lines);
    return lines;
}

}  // namespace Recognition
