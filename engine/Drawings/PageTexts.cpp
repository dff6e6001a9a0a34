#include "Drawings/PageTexts.h"

#include <cmath>
#include <numeric>

namespace Drawings {

namespace {

/// Whether a word runs upwards or downwards, as at the axis of a chart. Single letters are as narrow.
bool IsUpright(const CPlace& word) {
    return Height(word) > 2 * Width(word);
}

/// Whether two lines run upwards or downwards. Those of two charts side by side are no text.
bool AreUprightLines(const CPlace& one, const CPlace& other) {
    constexpr double longest = 5;  // times its width, a single letter
    return Height(one) > longest * Width(one) && Height(other) > longest * Width(other);
}

/// How large the letters are, whichever way they run.
double GetSize(const CPageTexts::CText& text) {
    return std::min(text.lineHeight, Width(text.place));
}

/// Words beside each other. The numbers of an axis are in no line with its title.
std::vector<CPlace> FindLines(std::vector<CPlace> words, CEffort& effort) {
    std::ranges::sort(words, {}, [](const CPlace& word) { return word.left; });
    std::vector<CPlace> lines;
    std::vector<std::size_t> open;  // those that may go on
    for (const CPlace& word : words) {
        effort.Add(open.size());
        std::erase_if(open, [&](std::size_t line) { return word.left - lines[line].right >= Height(lines[line]); });
        const auto line = std::ranges::find_if(open, [&](std::size_t index) {
            const CPlace& each = lines[index];
            const double common = std::min(each.bottom, word.bottom) - std::max(each.top, word.top);
            const double height = std::min(Height(each), Height(word));
            const bool isAtAxis =
                std::max(Height(each), Height(word)) > 2 * height && (IsUpright(each) || IsUpright(word));
            const double room = AreUprightLines(each, word) ? std::min(Width(each), Width(word)) : height;
            return common * 2 > height && word.left - each.right < room && !isAtAxis;
        });
        if (line != open.end()) {
            lines[*line] = Joined(lines[*line], word);
        } else {
            open.push_back(lines.size());
            lines.push_back(word);
        }
    }
    return lines;
}

using CText = CPageTexts::CText;

/// Lines of one text begin, end or have their middle below each other. The number of a scale below a heading does not.
bool AreAligned(const CPlace& one, const CPlace& other) {
    const double left = other.left - one.left;
    const double right = other.right - one.right;
    return std::min({std::abs(left), std::abs(right), std::abs(left + right) / 2}) < Height(one);
}

/// A line that stands further below a text than the lines of that below each other begins another one.
std::vector<CText> FindTexts(std::vector<CPlace> lines, CEffort& effort) {
    std::ranges::sort(lines, {}, [](const CPlace& line) { return line.top; });
    std::vector<CText> texts;
    std::vector<std::size_t> open;  // those that may go on
    for (const CPlace& line : lines) {
        const double height = Height(line);
        effort.Add(open.size());
        std::erase_if(open,
                      [&](std::size_t text) { return line.top - texts[text].place.bottom >= texts[text].lineHeight; });
        const auto text = std::ranges::find_if(open, [&](std::size_t index) {
            const CText& each = texts[index];
            const double furthest = each.lineCount > 1 ? each.room + height / 5 : height / 2;
            return line.top - each.place.bottom < std::min(furthest, height / 2) &&
                   line.top > each.place.bottom - height / 2 && line.left < each.place.right &&
                   each.place.left < line.right && AreAligned(line, each.place) &&
                   std::abs(height - each.lineHeight) < 0.3 * height;
        });
        if (text != open.end()) {
            CText& own = texts[*text];
            own = {Joined(own.place, line), height, own.lineCount + 1, line.top - own.place.bottom};
        } else {
            open.push_back(texts.size());
            texts.push_back({line, height});
        }
    }
    return texts;
}

}  // namespace

CPageTexts::CPageTexts(const std::vector<CPlace>& pageWords, CEffort& pageEffort)
    : words(pageWords),
      effort(pageEffort),
      lines(FindLines(words, effort)),
      texts(FindTexts(lines, effort)),
      fromTop(words.size()) {
    std::iota(fromTop.begin(), fromTop.end(), 0);
    std::ranges::sort(fromTop, {}, [this](std::size_t word) { return GetMiddle(word); });
}

std::vector<CPlace> CPageTexts::GetWords(const CPlace& place) const {
    const auto middleOf = [this](std::size_t word) { return GetMiddle(word); };
    const auto begin = std::ranges::lower_bound(fromTop, place.top, {}, middleOf);
    const auto end = std::ranges::upper_bound(begin, fromTop.end(), place.bottom, {}, middleOf);
    effort.Add(static_cast<std::size_t>(end - begin));
    std::vector<std::size_t> found;
    std::copy_if(begin, end, std::back_inserter(found),
                 [&](std::size_t word) { return HoldsMiddle(place, words[word]); });
    std::ranges::sort(found);
    std::vector<CPlace> inside;
    std::ranges::transform(found, std::back_inserter(inside), [this](std::size_t word) { return words[word]; });
    return inside;
}

bool CPageTexts::HoldText(const CPlace& place) const {
    const std::vector<CPlace> inside = FindLines(GetWords(place), effort);
    effort.Add(3 * inside.size() * inside.size());
    return AreLong(inside) || AreRows(inside);
}

/// The two lines of a chart's title are long, too, but stand in the middle: they neither begin nor end together.
bool CPageTexts::AreLong(const std::vector<CPlace>& inside) {
    const auto isLong = [](const CPlace& line, double times) {
        return Width(line) >= times * LongestLabel * Height(line);
    };
    const auto isNext = [&](const CPlace& line, const CPlace& next) {
        const bool isLast = isLong(line, 1.5) && std::abs(next.left - line.left) < 1;
        return (isLong(next, 1) || isLast) && next.top > line.top && next.top - line.bottom < Height(line) &&
               next.left < line.right && line.left < next.right &&
               std::abs(Height(next) - Height(line)) < 0.2 * Height(line);
    };
    const auto areCentred = [](const CPlace& line, const CPlace& next) {
        const double left = next.left - line.left;
        const double right = line.right - next.right;
        const double least = Height(line) / 8;
        return std::abs(left) > least && std::abs(right) > least && std::abs(left - right) < least;
    };
    return std::ranges::any_of(inside, [&](const CPlace& line) {
        return isLong(line, 1) && std::ranges::any_of(inside, [&](const CPlace& next) {
                   const double shift = std::min(std::abs(next.left - line.left), std::abs(next.right - line.right));
                   return isNext(line, next) &&
                          ((4 * shift < Height(line) && !areCentred(line, next)) ||
                           std::ranges::any_of(inside, [&](const CPlace& third) { return isNext(next, third); }));
               });
    });
}

/// Whether nearly all stand in rows of several texts, close below each other. Those of charts stand further apart.
bool CPageTexts::AreRows(const std::vector<CPlace>& inside) {
    constexpr std::ptrdiff_t fewestTexts = 4;
    constexpr double fewestRows = 3;
    constexpr double mostRoom = 3;  // from one row to the next, times the height of a line
    double rows = 0;
    std::size_t inRows = 0;
    for (const CPlace& text : inside) {
        const double height = Height(text);
        const auto count = std::ranges::count_if(inside, [&](const CPlace& other) {
            return 2 * (std::abs(other.top - text.top) + std::abs(other.bottom - text.bottom)) < height;
        });
        const auto isNext = [&](const CPlace& other) {
            const double way = std::abs(other.top - text.top);
            return 2 * way > height && way < mostRoom * height && other.left < text.right && text.left < other.right;
        };
        if (count >= fewestTexts && std::ranges::any_of(inside, isNext)) {
            rows += 1.0 / static_cast<double>(count);
            ++inRows;
        }
    }
    return rows >= fewestRows && inRows * 5 >= inside.size() * 4;
}

bool CPageTexts::AreLabels(const CPlace& place) const {
    effort.Add(texts.size());
    return std::ranges::none_of(texts, [&](const CText& text) {
        return HoldsMiddle(place, text.place) &&
               ((text.lineCount > MostLines && Width(text.place) > NarrowLabel * text.lineHeight) ||
                Width(text.place) > LongestLabel * text.lineHeight);
    });
}

bool CPageTexts::HaveTitle(const CPlace& place, const CPlace& drawing) const {
    const double side = std::min(Width(drawing), Height(drawing));
    effort.Add(texts.size());
    return std::ranges::any_of(texts, [&](const CText& text) {
        return HoldsMiddle(place, text.place) && !Touch(drawing, text.place) && 3 * GetSize(text) > side;
    });
}

bool CPageTexts::HaveHeadline(const CPlace& place, const CPlace& drawing) const {
    effort.Add(texts.size());
    return std::ranges::any_of(texts, [&](const CText& text) {
        return HoldsMiddle(place, text.place) && !Touch(drawing, text.place) && GetSize(text) > LargestLabel &&
               text.place.bottom > drawing.top;
    });
}

bool CPageTexts::IsBullet(const CPlace& mark, const CPlace& drawing) const {
    constexpr double largest = 6;
    if (std::max(Width(mark), Height(mark)) >= largest) {
        return false;
    }
    effort.Add(lines.size());
    return std::ranges::any_of(lines, [&](const CPlace& line) {
        const double room = line.left - mark.right;
        return room > 0 && room < 2 * Height(line) && line.top < mark.top && mark.bottom < line.bottom &&
               !Touch(drawing, line);
    });
}

bool CPageTexts::RunsOver(const CPlace& line, double edge) const {
    const double height = Height(line);
    if (line.left > edge - height || line.right < edge + height) {
        return false;
    }
    double before = line.left;
    double behind = line.right;
    for (const CPlace& word : GetWords(line)) {
        before = word.left < edge ? std::max(before, word.right) : before;
        behind = word.right > edge ? std::min(behind, word.left) : behind;
    }
    return 2 * (behind - before) < height;
}

bool CPageTexts::RunsOverEdge(const CPlace& line, const CPlace& drawing) const {
    const double middle = (line.top + line.bottom) / 2;
    return middle > drawing.top && middle < drawing.bottom &&
           (RunsOver(line, drawing.left) || RunsOver(line, drawing.right));
}

std::ptrdiff_t CPageTexts::CountRows(const CPlace& place) const {
    std::vector<CPlace> side = FindLines(GetWords(place), effort);
    std::erase_if(side, IsUpright);
    effort.Add(side.size() * side.size());
    return std::ranges::count_if(side, [&](const CPlace& text) {
        const auto hasNeighbour = [&](auto isOnSide) {
            return std::ranges::any_of(side, [&](const CPlace& other) {
                const double shift = std::abs(other.top - text.top) + std::abs(other.bottom - text.bottom);
                return 2 * shift < Height(text) && isOnSide(other);
            });
        };
        return hasNeighbour([&](const CPlace& other) { return other.left > text.right; }) &&
               !hasNeighbour([&](const CPlace& other) { return other.right < text.left; });
    });
}

}  // namespace Drawings
