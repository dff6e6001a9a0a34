#include "Recognition/Layout/SeenWords.h"

#include "Recognition/Page/Leaders.h"
#include "Recognition/Page/Shapes.h"
#include "Text/LineLooks.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <span>

namespace Recognition {

namespace {

using CLetters = VObj::CArray<VObj::CRect>;

/// How many lines a page has at most, and how many points, commas and accents. More are a pattern.
constexpr std::size_t Most = 20'000;

int32_t MiddleAcross(const VObj::CRect& letter) {
    return (letter.left + letter.right) / 2;
}

/// Whether a line is drawn between two things side by side.
bool AreDivided(const VObj::CRect& one, const VObj::CRect& next, const VObj::CArray<VObj::CRect>& uprightLines) {
    const int32_t middle = (next.top + next.bottom) / 2;
    return std::ranges::any_of(uprightLines, [&](const VObj::CRect& line) {
        return line.top < middle && line.bottom > middle && line.left > MiddleAcross(one) &&
               line.right < MiddleAcross(next);
    });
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
        if (lines.size() > Most) {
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
    return FindValue(standing, 0.4, &VObj::CRect::bottom);
}

struct CLine {
    CLetters letters;
    double size = 0;
    int32_t baseline = 0;
    /// How much room each letter takes if all take the same, as those of a typewriter or a till do; 0 if not.
    double pitch = 0;
    /// Whether all letters have one height: these may be capitals, digits or small ones.
    bool isEven = false;
    /// Whether it is only the bullet before a line.
    bool isBullet = false;

    /// The tall ones are as high as capitals, of which a short line may have only the first.
    explicit CLine(CLetters own) : letters(std::move(own)) {
        constexpr std::size_t shortest = 11;
        const VObj::CRect& first = letters.front();
        int32_t tall = FindValue(letters, 0.9, Height);
        if (letters.size() > 1 && letters.size() < shortest && Height(first) * 2 < tall * 3 &&
            std::abs(first.bottom - letters[1].bottom) * 8 < tall) {
            tall = std::max(tall, Height(first));
        }
        baseline = FindBaseline(letters);
        isEven = tall * 4 <= FindValue(letters, 0.5, Height) * 5;
        const int32_t rare = isEven ? FindRareTall() : 0;
        isEven = isEven && rare == 0;
        size = std::max(tall, rare) / Capital;
    }
    static constexpr double Capital = 0.73;
    static constexpr double Small = 0.54;

private:
    /// How high the capitals are among small letters, which may be few in a long line; 0 if there are none. Brackets
    /// are as high, but reach below the line.
    int32_t FindRareTall() const {
        constexpr std::size_t fewest = 3;
        const double small = FindValue(letters, 0.5, Height);
        CLetters tall;
        std::ranges::copy_if(letters, std::back_inserter(tall), [&](const VObj::CRect& letter) {
            const double share = Height(letter) / small;
            return std::abs(letter.bottom - baseline) < 0.1 * small && share > 1.25 && share < 1.7;
        });
        return tall.size() < fewest ? 0 : FindValue(tall, 0.5, Height);
    }
};

/// Whether each letter takes the same room.
bool HavePitch(const CLetters& letters, double pitch) {
    std::size_t count = 1;
    for (std::size_t i = 1; i < letters.size(); ++i) {
        const double steps = (MiddleAcross(letters[i]) - MiddleAcross(letters[i - 1])) / pitch;
        count += steps > 0.8 && std::abs(steps - std::round(steps)) < 0.2 ? 1 : 0;
    }
    return count * 10 >= letters.size() * 9;
}

/// Of a few letters one can't tell whether they have the same room. They do if those of the next long line have.
void FindPitches(VObj::CArray<CLine>& lines) {
    constexpr std::size_t many = 12;
    VObj::CArray<const CLine*> longLines;
    for (CLine& line : lines) {
        if (line.letters.size() >= many) {
            VObj::CArray<double> steps;
            for (std::size_t i = 1; i < line.letters.size(); ++i) {
                steps.push_back(MiddleAcross(line.letters[i]) - MiddleAcross(line.letters[i - 1]));
            }
            const double step = TextLayout::MedianOf(std::move(steps));
            line.pitch = step > 0 && HavePitch(line.letters, step) ? step : 0;
            longLines.push_back(&line);
        }
    }
    if (std::ranges::all_of(longLines, [](const CLine* line) { return line->pitch == 0; })) {
        return;
    }
    for (CLine& line : lines) {
        if (line.letters.size() < many) {
            const CLine& next = **std::ranges::min_element(
                longLines, {}, [&](const CLine* other) { return std::abs(other->baseline - line.baseline); });
            line.pitch = next.pitch > 0 && HavePitch(line.letters, next.pitch) ? next.pitch : 0;
        }
    }
}

/// Where all letters of a line have one height, they are of the kind that fits the usual size better.
void CorrectSizes(VObj::CArray<CLine>& lines) {
    VObj::CArray<double> sizes;
    for (const CLine& line : lines) {
        sizes.insert(sizes.end(), line.isEven ? 0 : line.letters.size(), line.size);
    }
    if (sizes.empty()) {
        return;
    }
    const double usual = TextLayout::MedianOf(std::move(sizes));
    for (CLine& line : lines) {
        const double other = line.size * CLine::Capital / CLine::Small;
        if (line.isEven && std::abs(other - usual) < std::abs(line.size - usual)) {
            line.size = other;
        }
    }
}

/// Whether all letters of a line may be digits that reach below it, as a "3" and a "5" do in some fonts.
bool AreOldFigures(const CLine& line, const CLine& neighbour) {
    const double lower = line.baseline - neighbour.baseline;
    return lower > 0 && lower < 0.25 * neighbour.size &&
           FindValue(line.letters, 0, &VObj::CRect::top) > neighbour.baseline - CLine::Small * neighbour.size;
}

/// Whether a sign stands raised right behind larger letters, as that of a square does.
bool IsRaised(const CLine& sign, const CLine& letters) {
    const double raised = letters.baseline - sign.baseline;
    const int32_t room = sign.letters.front().left - letters.letters.back().right;
    return letters.size > 1.2 * sign.size && raised > 0.15 * letters.size && raised < 0.8 * letters.size &&
           std::abs(room) < 0.3 * letters.size;
}

/// Of a few letters one can't tell how large they are and where their line lies. They stand on that of their
/// neighbours.
void FollowNeighbours(VObj::CArray<CLine>& lines) {
    constexpr std::size_t few = 4;
    const VObj::CArray<CLine> all = lines;
    for (CLine& line : lines) {
        const auto isBehind = [&](const CLine& other) { return IsRaised(line, other); };
        if (line.letters.size() > few || std::ranges::any_of(all, isBehind)) {
            continue;
        }
        const CLine* nearest = nullptr;
        const auto distanceTo = [&](const CLine& other) {
            return std::max(other.letters.front().left - line.letters.back().right,
                            line.letters.front().left - other.letters.back().right);
        };
        const bool isApart = std::ranges::none_of(all, [&](const CLine& other) {
            return distanceTo(other) < 0 && std::abs(other.baseline - line.baseline) < 0.5 * other.size &&
                   other.letters.size() > line.letters.size();
        });
        for (const CLine& other : all) {
            const bool isNeighbour = other.letters.size() > few &&
                                     (std::abs(other.baseline - line.baseline) < 0.15 * other.size ||
                                      (isApart && AreOldFigures(line, other))) &&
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

/// The heights of letters are whole pixels. Lines that only one of these tells apart have the size of most letters.
void JoinSizes(VObj::CArray<CLine>& lines) {
    constexpr double pixel = 1.1 / CLine::Capital;
    std::map<double, std::size_t> counts;
    for (const CLine& line : lines) {
        counts[line.size] += line.letters.size();
    }
    for (CLine& line : lines) {
        const auto most =
            std::max_element(counts.lower_bound(line.size - pixel), counts.upper_bound(line.size + pixel),
                             [](const auto& one, const auto& other) { return one.second < other.second; });
        line.size = most->first;
    }
}

/// Whether a small thing stands in the middle of a line's height, as bullets and dashes do.
bool LooksLikeBullet(const VObj::CRect& mark, const CLine& line) {
    const double middle = (mark.top + mark.bottom) / 2.0;
    const int32_t larger = std::max(Width(mark), Height(mark));
    return middle > line.baseline - 0.6 * line.size && middle < line.baseline - 0.1 * line.size &&
           Height(mark) < 0.4 * line.size && larger < 0.7 * line.size && larger > 0.12 * line.size &&
           Height(mark) * 2 < Width(mark) * 3;
}

/// The line that a small thing begins, which stands alone before it.
const CLine* FindLineBehind(const VObj::CRect& mark, const VObj::CArray<CLine>& lines) {
    const CLine* nearest = nullptr;
    for (const CLine& line : lines) {
        const double room = line.letters.front().left - mark.right;
        const bool isBefore = line.letters.size() > 1 && room > 0.2 * line.size && room < 4 * line.size;
        if (isBefore && LooksLikeBullet(mark, line) &&
            (nearest == nullptr || line.letters.front().left < nearest->letters.front().left)) {
            nearest = &line;
        }
    }
    return nearest;
}

/// How many have about the same size.
std::ptrdiff_t CountAlike(const VObj::CRect& mark, std::span<const VObj::CRect> others) {
    return std::ranges::count_if(others, [&](const VObj::CRect& other) {
        return std::abs(Width(other) - Width(mark)) * 4 <= Width(mark) &&
               std::abs(Height(other) - Height(mark)) * 4 <= Height(mark);
    });
}

/// Where as many specks of the same size lie elsewhere, those before lines are dirt, too.
void AddBullets(CLetters marks, VObj::CArray<CLine>& lines) {
    const auto free =
        std::ranges::partition(marks, [&](const VObj::CRect& mark) { return FindLineBehind(mark, lines) != nullptr; });
    const std::span beforeLines(marks.begin(), free.begin());
    const VObj::CArray<CLine> texts = lines;
    for (const VObj::CRect& mark : beforeLines) {
        const CLine& line = *FindLineBehind(mark, texts);
        const auto isBefore = [&](const CLine& other) {
            return &other != &line && std::abs(other.baseline - line.baseline) < 0.3 * line.size &&
                   other.letters.front().left < mark.left && mark.left - other.letters.back().right < 2 * line.size;
        };
        if (std::ranges::none_of(texts, isBefore) && CountAlike(mark, beforeLines) > CountAlike(mark, free)) {
            CLine bullet({mark});
            bullet.size = line.size;
            bullet.baseline = line.baseline;
            bullet.isBullet = true;
            lines.push_back(std::move(bullet));
        }
    }
}

/// How far an opening quote stands from the next letter at most.
constexpr double Close = 0.15;

/// Gives a point, a comma or a hyphen to the line that it stands in, so that no room seems to be there. Signs of
/// degrees and opening quotes may stand far behind the letter before them, but are close to the next one.
bool AddMark(const VObj::CRect& mark, VObj::CArray<CLine>& lines) {
    const int32_t middle = (mark.top + mark.bottom) / 2;
    for (CLine& line : lines) {
        if (middle < line.baseline - line.size || middle > line.baseline + line.size / 4 ||
            Height(mark) > 0.6 * line.size) {
            continue;
        }
        const auto next = std::ranges::upper_bound(line.letters, mark.left, {}, &VObj::CRect::left);
        const bool isBehind =
            next != line.letters.begin() && mark.left - (next - 1)->right < std::max(line.size / 2, 2 * line.pitch);
        if (isBehind || (next != line.letters.end() && next->left - mark.right < Close * line.size)) {
            line.letters.insert(next, mark);
            return true;
        }
    }
    return false;
}

/// What stands among larger letters are marks, too, and the dots above them.
CLetters TakeMarks(VObj::CArray<CLine>& lines) {
    const auto isAmongLarger = [&](const CLine& line) {
        return std::ranges::any_of(lines, [&](const CLine& other) {
            return other.size > 1.2 * line.size && line.baseline > other.baseline - 0.8 * other.size &&
                   line.baseline < other.baseline + other.size / 3 &&
                   other.letters.front().left < line.letters.back().right + Close * other.size &&
                   other.letters.back().right + other.size > line.letters.front().left;
        });
    };
    CLetters marks;
    VObj::CArray<CLine> others;
    for (const CLine& line : lines) {
        if (isAmongLarger(line)) {
            std::ranges::copy(line.letters, std::back_inserter(marks));
        } else {
            others.push_back(line);
        }
    }
    lines = std::move(others);
    return marks;
}

/// A digit takes the same room as any other, however narrow it is: a "1" alone seems to stand far from its neighbours.
void WidenOne(CPiece& word) {
    const auto missing = static_cast<int32_t>(0.5 * word.size) - Width(word.rect);
    if (word.letterCount == 1 && !word.beginsItem && missing > 0) {
        word.rect = Widened(word.rect, missing / 2, 0);
    }
}

/// Whether a point ends a word, which a narrow "1" leaves far behind it.
bool IsPointBehind(const VObj::CRect& mark, int32_t end, const CLine& line) {
    return mark.left - end < 0.5 * line.size && std::max(Width(mark), Height(mark)) < 0.25 * line.size &&
           mark.top > line.baseline - 0.25 * line.size;
}

/// Their frames reach to the middle of the room between letters, as those of files do.
void AddWords(const CLine& line, CPieces& words) {
    const std::size_t first = words.size();
    VObj::CArray<int32_t> rooms = {0};
    for (std::size_t i = 1; i < line.letters.size(); ++i) {
        rooms.push_back(std::max(line.letters[i].left - line.letters[i - 1].right, 0));
    }
    // Spaced letters stand apart, but not as far as the numbers of narrow columns do.
    const int32_t room = std::min(TextLayout::MedianOf(std::move(rooms)), static_cast<int32_t>(0.5 * line.size));
    int32_t end = INT32_MIN / 2;
    int32_t middle = INT32_MIN / 2;
    for (const VObj::CRect& letter : line.letters) {
        // Round narrow letters of a typewriter there is much room.
        const int32_t missing = std::max(static_cast<int32_t>(line.pitch) - Width(letter), room) / 2;
        if (letter.left - end > 0.18 * line.size + room && MiddleAcross(letter) - middle > 1.4 * line.pitch &&
            !IsPointBehind(letter, end, line)) {
            CPiece& word = words.emplace_back();
            word.size = line.size;
            word.baseline = line.baseline;
            word.order = words.size() - 1;
            word.rect = {letter.left - missing, static_cast<int32_t>(word.baseline - 0.75 * word.size), letter.right,
                         static_cast<int32_t>(word.baseline + 0.25 * word.size)};
            end = letter.right;
        }
        end = std::max(end, letter.right);
        middle = MiddleAcross(letter);
        words.back().rect.right = std::max(words.back().rect.right, letter.right + missing);
        // Dots and accents may stand higher than capitals.
        words.back().rect.top = std::min(words.back().rect.top, letter.top);
        ++words.back().letterCount;
        words.back().beginsItem = line.isBullet || (words.back().letterCount == 1 && &letter == &line.letters.front() &&
                                                    LooksLikeBullet(letter, line));
    }
    std::for_each(words.begin() + static_cast<std::ptrdiff_t>(first), words.end(), WidenOne);
}

/// The points that lead from a word to what ends its line are a word of their own.
void AddLeaders(const VObj::CArray<CLeader>& leaders, CPieces& words) {
    const CPieces others = words;
    for (const CLeader& leader : leaders) {
        const int32_t left = leader.front().left;
        const CPiece* before = nullptr;
        for (const CPiece& word : others) {
            if (std::abs(word.baseline - leader.front().bottom) < 0.35 * word.size &&
                word.rect.right <= left + word.size / 2 &&
                (before == nullptr || word.rect.right > before->rect.right)) {
                before = &word;
            }
        }
        if (before != nullptr) {
            CPiece& word = words.emplace_back();
            word.size = before->size;
            word.baseline = before->baseline;
            word.rect = {left, before->rect.top, leader.back().right, before->rect.bottom};
            word.letterCount = static_cast<int32_t>(leader.size());
            word.isLeader = true;
        }
    }
}

/// What goes round letters is none, as the outline of a drawing.
void RemoveFrames(CLetters& shapes) {
    constexpr std::ptrdiff_t most = 3;
    const int32_t usual = MeasureUsualLetters(shapes, 1);
    CLetters all = shapes;
    std::ranges::sort(all, {}, &VObj::CRect::left);
    std::erase_if(shapes, [&](const VObj::CRect& shape) {
        const auto isInside = [&](const VObj::CRect& other) { return shape.IncludesRect(other); };
        return std::min(Width(shape), Height(shape)) >= 3 * usual &&
               std::count_if(std::ranges::lower_bound(all, shape.left, {}, &VObj::CRect::left),
                             std::ranges::lower_bound(all, shape.right, {}, &VObj::CRect::left), isInside) > most;
    });
}

/// Lines with their sizes, from above to below.
VObj::CArray<CLine> MeasureLines(CLetters letters, const VObj::CArray<VObj::CRect>& uprightLines) {
    VObj::CArray<CLine> lines;
    for (CLetters& line : FindLines(std::move(letters), uprightLines)) {
        lines.emplace_back(std::move(line));
    }
    FindPitches(lines);
    CorrectSizes(lines);
    FollowNeighbours(lines);
    JoinSizes(lines);
    std::ranges::sort(lines, {}, &CLine::baseline);
    return lines;
}

/// The first words behind upright lines.
void MarkBehindLines(const VObj::CArray<VObj::CRect>& uprightLines, CPieces& words) {
    for (CPiece& word : uprightLines.empty() ? std::span<CPiece>() : std::span(words)) {
        const CPiece* before = nullptr;
        for (const CPiece& other : words) {
            const int32_t middle = (other.rect.top + other.rect.bottom) / 2;
            const bool isBefore =
                other.rect.left < word.rect.left && middle > word.rect.top && middle < word.rect.bottom;
            before = isBefore && (before == nullptr || other.rect.left > before->rect.left) ? &other : before;
        }
        word.isBehindRule = before != nullptr && AreDivided(before->rect, word.rect, uprightLines);
    }
}

}  // namespace

CPieces FindSeenWords(VObj::CArray<VObj::CRect> shapes, int32_t resolution,
                      const VObj::CArray<VObj::CRect>& uprightLines) {
    const VObj::CArray<CLeader> leaders = FindLeaders(shapes, resolution);
    // Edges of paper and what is left of lines are thinner than any letter.
    constexpr int32_t thinnest = 15;
    std::erase_if(shapes, [=](const VObj::CRect& shape) {
        return Height(shape) > resolution || Width(shape) > resolution * 3 / 2 || Area(shape) < resolution / 30 ||
               Height(shape) > thinnest * Width(shape);
    });
    RemoveFrames(shapes);
    std::erase_if(shapes, [&](const VObj::CRect& shape) {
        return std::ranges::any_of(leaders, [&](const CLeader& leader) { return FrameOf(leader).IncludesRect(shape); });
    });
    const int32_t usual = MeasureUsualLetters(shapes, LeastLetterHeight(resolution));
    const auto small =
        std::ranges::stable_partition(shapes, [=](const VObj::CRect& shape) { return Height(shape) * 2 > usual; });
    VObj::CArray<CLine> lines = MeasureLines({shapes.begin(), small.begin()}, uprightLines);
    CLetters marks = TakeMarks(lines);
    std::ranges::copy(small, std::back_inserter(marks));
    const auto isSmallThing = [](const CLine& line) { return line.letters.size() == 1; };
    for (const CLine& line : lines) {
        if (isSmallThing(line) && FindLineBehind(line.letters.front(), lines) != nullptr) {
            marks.push_back(line.letters.front());
        }
    }
    if (marks.size() > Most) {
        return {};
    }
    std::erase_if(lines, [&](const CLine& line) {
        return isSmallThing(line) && std::ranges::find(marks, line.letters.front()) != marks.end();
    });
    while (std::erase_if(marks, [&](const VObj::CRect& mark) { return AddMark(mark, lines); }) > 0) {
        // half of a double quote is close to a letter, and the other to it
    }
    AddBullets(std::move(marks), lines);
    CPieces words;
    std::ranges::for_each(lines, [&](const CLine& line) { AddWords(line, words); });
    AddLeaders(leaders, words);
    MarkBehindLines(uprightLines, words);
    return words;
}

}  // namespace Recognition
