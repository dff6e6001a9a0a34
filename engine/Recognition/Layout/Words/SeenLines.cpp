#include "Recognition/Layout/Words/SeenLines.h"

#include "Text/LineLooks.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <span>

namespace Recognition {

namespace {

using CLetters = VObj::CArray<VObj::CRect>;

/// Whether a line is drawn between two things side by side.
bool AreDivided(const VObj::CRect& one, const VObj::CRect& next, const VObj::CArray<VObj::CRect>& uprightLines) {
    const int32_t middle = MiddleOf(next).y;
    return std::ranges::any_of(uprightLines, [&](const VObj::CRect& line) {
        return line.top < middle && line.bottom > middle && line.left > MiddleOf(one).x &&
               line.right < MiddleOf(next).x;
    });
}

/// How high letters are, in parts of their size.
constexpr double Capital = 0.73;
constexpr double Small = 0.54;

/// The first letter of a chapter may reach down beside several lines, and belongs to the upper one. The letters go from
/// left to right.
void ShortenInitials(CLetters& letters, int32_t tallest) {
    for (VObj::CRect& letter : letters) {
        const int32_t height = Height(letter);
        if (height * 5 < tallest * 2) {
            continue;
        }
        VObj::CRect upper;
        VObj::CRect lower;
        for (auto next = std::ranges::upper_bound(letters, letter.right - height / 8, {}, &VObj::CRect::left);
             next != letters.end() && next->left < letter.right + height / 2; ++next) {
            if (Height(*next) * 8 > height && Height(*next) * 5 < height * 3 && next->top > letter.top - height / 5 &&
                next->bottom < letter.bottom + height / 5) {
                upper = upper.IsEmpty() || next->bottom < upper.bottom ? *next : upper;
                lower = lower.IsEmpty() || next->top > lower.top ? *next : lower;
            }
        }
        letter.bottom = lower.top > upper.bottom ? upper.bottom : letter.bottom;
    }
}

/// Letters at the same height, from left to right, with little room between them.
VObj::CArray<CLetters> FindLines(CLetters letters, const VObj::CArray<VObj::CRect>& uprightLines) {
    struct COpenLine {
        CLetters letters;
        /// The last one that is no comma or the like.
        VObj::CRect last;
    };
    int32_t tallest = 0;
    for (const VObj::CRect& letter : letters) {
        tallest = std::max(tallest, Height(letter));
    }
    std::ranges::sort(letters, {}, &VObj::CRect::left);
    ShortenInitials(letters, tallest);
    VObj::CArray<COpenLine> lines;
    VObj::CArray<std::size_t> open;
    for (const VObj::CRect& letter : letters) {
        std::erase_if(open,
                      [&](std::size_t line) { return letter.left - lines[line].letters.back().right >= 2 * tallest; });
        COpenLine* own = nullptr;
        int32_t widest = 0;
        for (const std::size_t index : open) {
            COpenLine& line = lines[index];
            const int32_t common = std::min(line.last.bottom, letter.bottom) - std::max(line.last.top, letter.top);
            const int32_t larger = std::max(Height(line.last), Height(letter));
            if (common * 2 > std::min(Height(line.last), Height(letter)) && common > widest &&
                letter.left - line.letters.back().right < 2 * larger &&
                !AreDivided(line.letters.back(), letter, uprightLines)) {
                own = &line;
                widest = common;
            }
        }
        if (own == nullptr) {
            open.push_back(lines.size());
            lines.push_back({{letter}, letter});
        } else {
            own->letters.push_back(letter);
            own->last = Height(letter) * 5 > Height(own->last) * 3 ? letter : own->last;
        }
        if (lines.size() > MostSeenLines) {
            return {};
        }
    }
    VObj::CArray<CLetters> found;
    std::ranges::transform(lines, std::back_inserter(found), &COpenLine::letters);
    return found;
}

template <class Projection>
int32_t FindValue(const CLetters& letters, double share, Projection projection) {
    VObj::CArray<int32_t> values;
    std::ranges::transform(letters, std::back_inserter(values), projection);
    const auto value = values.begin() + static_cast<std::ptrdiff_t>(share * static_cast<double>(values.size() - 1));
    std::ranges::nth_element(values, value);
    return *value;
}

/// Most letters stand on the line, but a sign of degrees hangs beside the upper half of a digit, and so does the first
/// ring of a "%" beside its stroke.
int32_t FindBaseline(const CLetters& letters) {
    const auto stands = [](const VObj::CRect& letter, const VObj::CRect& beside) {
        return Height(letter) * 5 > Height(beside) * 3 || beside.bottom - letter.bottom < Height(beside) * 2 / 5;
    };
    const auto first = letters.begin() + (letters.size() > 1 && !stands(letters[0], letters[1]) ? 1 : 0);
    CLetters standing = {*first};
    std::copy_if(first + 1, letters.end(), std::back_inserter(standing),
                 [&](const VObj::CRect& letter) { return stands(letter, standing.back()); });
    return FindValue(standing, 0.5, &VObj::CRect::bottom);
}

/// How high the capitals are among small letters, which may be few in a long line; 0 if there are none. Brackets are as
/// high, but reach below the line.
int32_t FindRareTall(const CLetters& letters, int32_t baseline) {
    constexpr std::size_t fewest = 3;
    const double small = FindValue(letters, 0.5, Height);
    CLetters tall;
    std::ranges::copy_if(letters, std::back_inserter(tall), [&](const VObj::CRect& letter) {
        const double share = Height(letter) / small;
        return std::abs(letter.bottom - baseline) < 0.1 * small && share > 1.25 && share < 1.7;
    });
    return tall.size() < fewest ? 0 : FindValue(tall, 0.5, Height);
}

}  // namespace

/// The tall ones are as high as capitals, of which a short line may have only the first.
CSeenLine::CSeenLine(VObj::CArray<VObj::CRect> own) : letters(std::move(own)) {
    constexpr std::size_t shortest = 11;
    const VObj::CRect& first = letters.front();
    int32_t tall = FindValue(letters, 0.9, Height);
    if (letters.size() > 1 && letters.size() < shortest && Height(first) * 2 < tall * 3 &&
        std::abs(first.bottom - letters[1].bottom) * 8 < tall) {
        tall = std::max(tall, Height(first));
    }
    baseline = FindBaseline(letters);
    isEven = tall * 4 <= FindValue(letters, 0.5, Height) * 5;
    const int32_t rare = isEven ? FindRareTall(letters, baseline) : 0;
    isEven = isEven && rare == 0;
    size = std::max(tall, rare) / Capital;
}

namespace {

/// Whether each letter takes the same room.
bool HavePitch(const CLetters& letters, double pitch) {
    std::size_t count = 1;
    for (std::size_t i = 1; i < letters.size(); ++i) {
        const double steps = (MiddleOf(letters[i]).x - MiddleOf(letters[i - 1]).x) / pitch;
        count += steps > 0.8 && std::abs(steps - std::round(steps)) < 0.2 ? 1 : 0;
    }
    return count * 10 >= letters.size() * 9;
}

/// What the steps of a whole line tell is more exact than one of them.
double MeasurePitch(const CLetters& letters, double step) {
    double count = 0;
    for (std::size_t i = 1; i < letters.size(); ++i) {
        count += std::round((MiddleOf(letters[i]).x - MiddleOf(letters[i - 1]).x) / step);
    }
    return (MiddleOf(letters.back()).x - MiddleOf(letters.front()).x) / count;
}

/// Of a few letters one can't tell whether they have the same room. They do if those of the next long line have.
void FindPitches(VObj::CArray<CSeenLine>& lines) {
    constexpr std::size_t many = 12;
    VObj::CArray<const CSeenLine*> longLines;
    for (CSeenLine& line : lines) {
        if (line.letters.size() >= many) {
            VObj::CArray<double> steps;
            for (std::size_t i = 1; i < line.letters.size(); ++i) {
                steps.push_back(MiddleOf(line.letters[i]).x - MiddleOf(line.letters[i - 1]).x);
            }
            const double step = TextLayout::MedianOf(std::move(steps));
            line.pitch = step > 0 && HavePitch(line.letters, step) ? MeasurePitch(line.letters, step) : 0;
            longLines.push_back(&line);
        }
    }
    if (std::ranges::all_of(longLines, [](const CSeenLine* line) { return line->pitch == 0; })) {
        return;
    }
    for (CSeenLine& line : lines) {
        if (line.letters.size() < many) {
            const CSeenLine& next = **std::ranges::min_element(
                longLines, {}, [&](const CSeenLine* other) { return std::abs(other->baseline - line.baseline); });
            line.pitch = next.pitch > 0 && HavePitch(line.letters, next.pitch) ? next.pitch : 0;
        }
    }
}

/// Where all letters of a line have one height, they are of the kind that fits the usual size better.
void CorrectSizes(VObj::CArray<CSeenLine>& lines) {
    VObj::CArray<double> sizes;
    for (const CSeenLine& line : lines) {
        sizes.insert(sizes.end(), line.isEven ? 0 : line.letters.size(), line.size);
    }
    if (sizes.empty()) {
        return;
    }
    const double usual = TextLayout::MedianOf(std::move(sizes));
    for (CSeenLine& line : lines) {
        const double other = line.size * Capital / Small;
        if (line.isEven && std::abs(other - usual) < std::abs(line.size - usual)) {
            line.size = other;
        }
    }
}

/// Whether all letters of a line may be digits that reach below it, as a "3" and a "5" do in some fonts.
bool AreOldFigures(const CSeenLine& line, const CSeenLine& neighbour) {
    const double lower = line.baseline - neighbour.baseline;
    return lower > 0 && lower < 0.25 * neighbour.size &&
           FindValue(line.letters, 0, &VObj::CRect::top) > neighbour.baseline - Small * neighbour.size;
}

/// Whether a sign alone reaches from the height of capitals to below the line, as a dagger in the place of a number
/// does.
bool ReachesBelow(const CSeenLine& sign, const CSeenLine& neighbour) {
    const double lower = sign.baseline - neighbour.baseline;
    const double height = neighbour.baseline - sign.letters.front().top;
    return sign.letters.size() == 1 && lower > 0 && lower < 0.25 * neighbour.size && height > 0.6 * neighbour.size &&
           height < 0.85 * neighbour.size;
}

/// Whether a sign stands raised right behind larger letters, as that of a square does.
bool IsRaised(const CSeenLine& sign, const CSeenLine& letters) {
    const double raised = letters.baseline - sign.baseline;
    const int32_t room = sign.letters.front().left - letters.letters.back().right;
    return letters.size > 1.2 * sign.size && raised > 0.15 * letters.size && raised < 0.8 * letters.size &&
           std::abs(room) < 0.3 * letters.size;
}

/// Of a few letters one can't tell how large they are and where their line lies. They stand on that of their
/// neighbours.
void FollowNeighbours(VObj::CArray<CSeenLine>& lines) {
    constexpr std::size_t few = 4;
    const VObj::CArray<CSeenLine> all = lines;
    for (CSeenLine& line : lines) {
        const auto isBehind = [&](const CSeenLine& other) { return IsRaised(line, other); };
        if (line.letters.size() > few || std::ranges::any_of(all, isBehind)) {
            continue;
        }
        const CSeenLine* nearest = nullptr;
        const auto distanceTo = [&](const CSeenLine& other) {
            return std::max(other.letters.front().left - line.letters.back().right,
                            line.letters.front().left - other.letters.back().right);
        };
        const bool isApart = std::ranges::none_of(all, [&](const CSeenLine& other) {
            return distanceTo(other) < 0 && std::abs(other.baseline - line.baseline) < 0.5 * other.size &&
                   other.letters.size() > line.letters.size();
        });
        for (const CSeenLine& other : all) {
            const bool isNeighbour = other.letters.size() > few &&
                                     (std::abs(other.baseline - line.baseline) < 0.15 * other.size ||
                                      (isApart && (AreOldFigures(line, other) || ReachesBelow(line, other)))) &&
                                     std::abs(other.size - line.size) < 0.4 * other.size;
            if (isNeighbour && (nearest == nullptr || distanceTo(other) < distanceTo(*nearest))) {
                nearest = &other;
            }
        }
        if (nearest != nullptr) {
            line.size = nearest->size;
            line.baseline = nearest->baseline;
        }
    }
}

/// Whether a few letters stand within the height of a line, and closer to its letters than words do to each other.
bool StandAmong(const CSeenLine& few, const CSeenLine& line) {
    constexpr double close = 0.25;
    const auto isWithin = [&](const VObj::CRect& letter) {
        return letter.top > line.baseline - 0.9 * line.size && letter.bottom < line.baseline + 0.4 * line.size;
    };
    const auto isClose = [&](const VObj::CRect& letter) {
        const auto next = std::ranges::upper_bound(line.letters, letter.left, {}, &VObj::CRect::left);
        return (next != line.letters.begin() && letter.left - (next - 1)->right < close * line.size) ||
               (next != line.letters.end() && next->left - letter.right < close * line.size);
    };
    return std::ranges::all_of(few.letters, isWithin) && (isClose(few.letters.front()) || isClose(few.letters.back()));
}

/// Digits and letters whose feet are broken off seem to stand higher than their line, and so are apart from it, as are
/// lowered ones.
void JoinBroken(VObj::CArray<CSeenLine>& lines) {
    constexpr std::size_t few = 4;
    constexpr std::size_t many = 12;
    const auto scraps =
        std::ranges::stable_partition(lines, [](const CSeenLine& line) { return line.letters.size() > few; });
    const std::span others(lines.begin(), scraps.begin());
    VObj::CArray<CSeenLine> apart;
    for (const CSeenLine& scrap : scraps) {
        const auto own = std::ranges::find_if(others, [&](const CSeenLine& line) {
            return line.letters.size() >= many && std::abs(line.baseline - scrap.baseline) < line.size &&
                   StandAmong(scrap, line);
        });
        if (own != others.end()) {
            std::ranges::copy(scrap.letters, std::back_inserter(own->letters));
            std::ranges::sort(own->letters, {}, &VObj::CRect::left);
        } else {
            apart.push_back(scrap);
        }
    }
    lines.erase(scraps.begin(), scraps.end());
    std::ranges::move(apart, std::back_inserter(lines));
}

/// The heights of letters are whole pixels. Lines that only one of these tells apart have the size of most letters.
void JoinSizes(VObj::CArray<CSeenLine>& lines) {
    constexpr double pixel = 1.1 / Capital;
    std::map<double, std::size_t> counts;
    for (const CSeenLine& line : lines) {
        counts[line.size] += line.letters.size();
    }
    for (CSeenLine& line : lines) {
        const auto most =
            std::max_element(counts.lower_bound(line.size - pixel), counts.upper_bound(line.size + pixel),
                             [](const auto& one, const auto& other) { return one.second < other.second; });
        line.size = most->first;
    }
}

}  // namespace

VObj::CArray<CSeenLine> FindSeenLines(VObj::CArray<VObj::CRect> letters,
                                      const VObj::CArray<VObj::CRect>& uprightLines) {
    VObj::CArray<CSeenLine> lines;
    for (VObj::CArray<VObj::CRect>& line : FindLines(std::move(letters), uprightLines)) {
        lines.emplace_back(std::move(line));
    }
    FindPitches(lines);
    CorrectSizes(lines);
    FollowNeighbours(lines);
    JoinSizes(lines);
    JoinBroken(lines);
    std::ranges::sort(lines, {}, &CSeenLine::baseline);
    return lines;
}

}  // namespace Recognition
