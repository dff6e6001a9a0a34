#include "Recognition/Layout/Words/SeenWords.h"

#include "Recognition/Layout/Words/SeenLines.h"
#include "Recognition/Page/Leaders.h"
#include "Recognition/Page/Shapes.h"
#include "Text/LineLooks.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace Recognition {

namespace {

using CLetters = VObj::CArray<VObj::CRect>;

/// Whether a small thing stands in the middle of a line's height, as bullets and dashes do.
bool LooksLikeBullet(const VObj::CRect& mark, const CSeenLine& line) {
    const double middle = (mark.top + mark.bottom) / 2.0;
    const int32_t larger = std::max(Width(mark), Height(mark));
    const double largest = Height(mark) * 8 < Width(mark) ? 1.2 : 0.7;  // the longest dash is as wide as its size
    return middle > line.baseline - 0.6 * line.size && middle < line.baseline - 0.1 * line.size &&
           Height(mark) < 0.4 * line.size && larger < largest * line.size && larger > 0.12 * line.size &&
           Height(mark) * 2 < Width(mark) * 3;
}

/// The line that a small thing begins, which stands alone before it.
const CSeenLine* FindLineBehind(const VObj::CRect& mark, const VObj::CArray<CSeenLine>& lines) {
    const CSeenLine* nearest = nullptr;
    for (const CSeenLine& line : lines) {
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
void AddBullets(CLetters marks, VObj::CArray<CSeenLine>& lines) {
    const auto free =
        std::ranges::partition(marks, [&](const VObj::CRect& mark) { return FindLineBehind(mark, lines) != nullptr; });
    const std::span beforeLines(marks.begin(), free.begin());
    const VObj::CArray<CSeenLine> texts = lines;
    for (const VObj::CRect& mark : beforeLines) {
        const CSeenLine& line = *FindLineBehind(mark, texts);
        const auto isBefore = [&](const CSeenLine& other) {
            return &other != &line && std::abs(other.baseline - line.baseline) < 0.3 * line.size &&
                   other.letters.front().left < mark.left && mark.left - other.letters.back().right < 2 * line.size;
        };
        if (std::ranges::none_of(texts, isBefore) && CountAlike(mark, beforeLines) > CountAlike(mark, free)) {
            CSeenLine bullet({mark});
            bullet.size = line.size;
            bullet.baseline = line.baseline;
            bullet.isBullet = true;
            lines.push_back(std::move(bullet));
        }
    }
}

/// The line of three points alone that begins with one, as "..." where something is left out: they are alike, stand
/// evenly, and have nothing else around them. Nothing if there is none. The marks are sorted from left to right.
VObj::COptional<CLetters> FindThreePoints(const VObj::CRect& first, const CLetters& marks, double size) {
    const auto room = static_cast<int32_t>(size);
    const VObj::CRect around = Widened({first.left, first.top, first.left + room, first.bottom}, room, room / 4);
    CLetters points;
    std::copy_if(std::ranges::lower_bound(marks, around.left - room, {}, &VObj::CRect::left),
                 std::ranges::upper_bound(marks, around.right, {}, &VObj::CRect::left), std::back_inserter(points),
                 [&](const VObj::CRect& mark) { return !Common(mark, around).IsEmpty(); });
    if (points.size() != 3 || points.front() != first || CountAlike(first, points) != 3 ||
        std::max(Width(first), Height(first)) * 5 > size || std::min(Width(first), Height(first)) < 2) {
        return std::nullopt;
    }
    const int32_t step = points[1].left - first.left;
    const int32_t uneven = std::abs(points[2].left - points[1].left - step);
    const int32_t lower =
        std::max(std::abs(points[1].bottom - first.bottom), std::abs(points[2].bottom - first.bottom));
    return std::max(uneven, lower) * 8 <= size ? VObj::COptional<CLetters>(points) : std::nullopt;
}

/// Gives lines that only have three points the size of the line above or below them, which begins where they do.
void AddLinesOfPoints(CLetters& marks, VObj::CArray<CSeenLine>& lines) {
    std::ranges::sort(marks, {}, &VObj::CRect::left);
    for (std::size_t i = 0; i < lines.size(); ++i) {  // the next ones may follow those that were added
        const CSeenLine line = lines[i];
        const VObj::CRect begin = line.letters.front();
        const auto near = static_cast<int32_t>(line.size / 3);
        const auto isFirst = [&](const VObj::CRect& mark) {
            const double apart = std::abs(mark.bottom - line.baseline) / line.size;
            return apart > 0.8 && apart < 2 && std::abs(mark.left - begin.left) <= near;
        };
        for (auto mark = marks.begin(); mark != marks.end();) {
            const VObj::COptional<CLetters> points =
                isFirst(*mark) ? FindThreePoints(*mark, marks, line.size) : std::nullopt;
            if (!points) {
                ++mark;
                continue;
            }
            CSeenLine added(*points);
            added.size = line.size;
            added.baseline = mark->bottom;
            lines.push_back(std::move(added));
            std::erase_if(marks,
                          [&](const VObj::CRect& each) { return std::ranges::find(*points, each) != points->end(); });
            mark = marks.begin();
        }
    }
}

/// How far an opening quote stands from the next letter at most.
constexpr double Close = 0.15;

/// Whether a small thing may be the raised number of a note, which stands by itself before the first line of that.
bool IsNoteNumber(const VObj::CRect& number, const CSeenLine& line) {
    constexpr std::size_t fewest = 12;
    const int32_t room = line.letters.front().left - number.right;
    return line.letters.size() >= fewest && room > 0 && room < 1.3 * line.size && Height(number) > 0.3 * line.size &&
           2 * Width(number) < 5 * Height(number) && number.bottom < line.baseline - 0.2 * line.size &&
           number.bottom > line.baseline - 0.8 * line.size;
}

/// A mark with those right above and below it: thin figures may have fallen into pieces.
VObj::CRect JoinPieces(VObj::CRect mark, const CLetters& marks) {
    const VObj::CRect around = Widened(mark, 0, 2);
    for (const VObj::CRect& other : marks) {
        if (!Common(around, other).IsEmpty()) {
            mark = Joined(mark, other);
        }
    }
    return mark;
}

/// Whether another point of the same size stands right above or below one.
bool IsOfColon(const VObj::CRect& mark, const CLetters& marks) {
    return std::ranges::any_of(marks, [&](const VObj::CRect& other) {
        const int32_t apart = std::abs(other.top - mark.top);
        return std::abs(MiddleOf(other).x - MiddleOf(mark).x) * 2 <= Width(mark) && apart > Height(mark) &&
               apart < 5 * Height(mark) && CountAlike(mark, {&other, 1}) > 0;
    });
}

/// Whether a mark is a dash or a colon between two words, which stand equally far from it, or a stroke of "=", which
/// has more room before it where a sentence seems to end: "Greg.  = JD".
bool IsBetweenWords(const VObj::CRect& mark, const CLetters& marks, double size, int32_t roomBefore,
                    int32_t roomBehind) {
    constexpr double farthest = 1.5;
    const bool isDash = Width(mark) * 2 > Height(mark) * 3 && Width(mark) > 0.2 * size;
    if (isDash && IsOfColon(mark, marks)) {
        return std::max(roomBefore, roomBehind) < farthest * size;
    }
    return roomBefore < farthest * size && std::abs(roomBefore - roomBehind) < 0.3 * size &&
           (isDash || (roomBefore < WideRoom * size && IsOfColon(mark, marks)));
}

/// Gives a point, a comma or a hyphen to the line that it stands in, so that no room seems to be there. Signs of
/// degrees and opening quotes may stand far behind the letter before them, but are close to the next one.
bool AddMark(const VObj::CRect& mark, const CLetters& marks, VObj::CArray<CSeenLine>& lines) {
    constexpr int32_t far = INT32_MAX / 2;
    const int32_t middle = (mark.top + mark.bottom) / 2;
    CSeenLine* before = nullptr;  // the line of the nearest letter at each side
    CSeenLine* behind = nullptr;
    int32_t roomBefore = far;
    int32_t roomBehind = far;
    for (CSeenLine& line : lines) {
        if (middle < line.baseline - line.size || middle > line.baseline + line.size / 4 ||
            Height(mark) > 0.6 * line.size) {
            continue;
        }
        const auto next = std::ranges::upper_bound(line.letters, mark.left, {}, &VObj::CRect::left);
        const int32_t ownBefore = next != line.letters.begin() ? mark.left - (next - 1)->right : far;
        const int32_t ownBehind = next != line.letters.end() ? next->left - mark.right : far;
        before = ownBefore < roomBefore ? &line : before;
        behind = ownBehind < roomBehind ? &line : behind;
        roomBefore = std::min(roomBefore, ownBefore);
        roomBehind = std::min(roomBehind, ownBehind);
    }
    const bool isBehind = before != nullptr && (roomBefore < std::max(before->size / 2, 2 * before->pitch) ||
                                                IsBetweenWords(mark, marks, before->size, roomBefore, roomBehind));
    const bool mayBeOfNote = behind != nullptr && roomBefore == far && roomBehind < 2 * behind->size;
    const bool isBefore = behind != nullptr && (roomBehind < Close * behind->size ||
                                                (mayBeOfNote && IsNoteNumber(JoinPieces(mark, marks), *behind)));
    CSeenLine* const own = isBefore && (!isBehind || roomBehind < roomBefore) ? behind : isBehind ? before : nullptr;
    if (own != nullptr) {
        own->letters.insert(std::ranges::upper_bound(own->letters, mark.left, {}, &VObj::CRect::left), mark);
    }
    return own != nullptr;
}

/// What stands among larger letters are marks, too, and the dots above them.
CLetters TakeMarks(VObj::CArray<CSeenLine>& lines) {
    const auto isAmongLarger = [&](const CSeenLine& line) {
        const VObj::CRect frame = FrameOf(line.letters);
        return std::ranges::any_of(lines, [&](const CSeenLine& other) {
            return IsNoteNumber(frame, other) ||
                   (other.size > 1.2 * line.size && line.letters.size() <= 2 * other.letters.size() &&
                    line.baseline > other.baseline - 0.8 * other.size &&
                    line.baseline < other.baseline + other.size / 3 &&
                    other.letters.front().left < line.letters.back().right + Close * other.size &&
                    other.letters.back().right + other.size > line.letters.front().left);
        });
    };
    CLetters marks;
    VObj::CArray<CSeenLine> others;
    for (const CSeenLine& line : lines) {
        if (isAmongLarger(line)) {
            std::ranges::copy(line.letters, std::back_inserter(marks));
        } else {
            others.push_back(line);
        }
    }
    lines = std::move(others);
    return marks;
}

/// Asterisks in the place of a number stand above their line and are lower than its letters. What stands beside them
/// tells where it is.
void PlaceSigns(VObj::CArray<CSeenLine>& lines) {
    constexpr std::size_t most = 5;
    const VObj::CArray<CSeenLine> texts = lines;
    for (CSeenLine& line : lines) {
        if (line.letters.size() > most || line.isBullet) {
            continue;
        }
        const CSeenLine* nearest = nullptr;
        int32_t least = INT32_MAX;
        for (const CSeenLine& other : texts) {
            const int32_t room = std::max(other.letters.front().left - line.letters.back().right,
                                          line.letters.front().left - other.letters.back().right);
            const double above = (other.baseline - line.baseline) / other.size;
            if (room > 0 && room < least && above > 0.2 && above < 0.6 && other.size < 2 * line.size &&
                line.size + above * other.size < 1.1 * other.size) {
                nearest = &other;
                least = room;
            }
        }
        if (nearest != nullptr) {
            line.size = nearest->size;
            line.baseline = nearest->baseline;
        }
    }
}

/// A digit takes the same room as any other, however narrow it is: a "1" alone seems to stand far from its neighbours.
void WidenOne(CPiece& word) {
    const auto missing = static_cast<int32_t>(0.5 * word.size) - Width(word.rect);
    if (word.letterCount == 1 && !word.beginsItem && missing > 0) {
        word.rect = Widened(word.rect, missing / 2, 0);
    }
}

/// Also a comma.
bool IsPoint(const VObj::CRect& mark, const CSeenLine& line) {
    return std::max(Width(mark), Height(mark)) < 0.25 * line.size && mark.top > line.baseline - 0.25 * line.size;
}

/// Whether the first word of a line has but a few letters between points, as the number of a heading does: "3.2.1".
bool IsNumberWithPoints(const CPiece& word, const CSeenLine& line) {
    constexpr std::ptrdiff_t fewest = 2;
    const std::span letters(line.letters.data(), static_cast<std::size_t>(word.letterCount));
    const auto isPoint = [&](const VObj::CRect& letter) { return IsPoint(letter, line); };
    const std::ptrdiff_t points = std::ranges::count_if(letters, isPoint);
    return points >= fewest && word.letterCount - points <= points + 2 && !isPoint(letters.front()) &&
           std::ranges::adjacent_find(letters, [&](const VObj::CRect& one, const VObj::CRect& next) {
               return isPoint(one) && isPoint(next);
           }) == letters.end();
}

/// Whether a point ends a word, which a narrow "1" leaves far behind it.
bool IsPointBehind(const VObj::CRect& mark, int32_t end, const CSeenLine& line) {
    return mark.left - end < 0.5 * line.size && IsPoint(mark, line);
}

/// Their frames reach to the middle of the room between letters, as those of files do.
void AddWords(const CSeenLine& line, CPieces& words) {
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
        const int32_t missing =
            (line.pitch > 0 ? std::max(static_cast<int32_t>(line.pitch) - Width(letter), 0) : room) / 2;
        if (letter.left - end > 0.18 * line.size + room && MiddleOf(letter).x - middle > 1.4 * line.pitch &&
            !IsPointBehind(letter, end, line)) {
            CPiece& word = words.emplace_back();
            word.size = line.size;
            word.baseline = line.baseline;
            word.pitch = line.pitch;
            word.order = words.size() - 1;
            word.rect = {letter.left - missing, static_cast<int32_t>(word.baseline - 0.75 * word.size), letter.right,
                         static_cast<int32_t>(word.baseline + 0.25 * word.size)};
            end = letter.right;
        }
        const bool isOfColon = letter.left < end;
        end = std::max(end, letter.right);
        middle = MiddleOf(letter).x;
        words.back().rect.right = std::max(words.back().rect.right, letter.right + missing);
        // Dots and accents may stand higher than capitals.
        words.back().rect.top = std::min(words.back().rect.top, letter.top);
        ++words.back().letterCount;
        words.back().endsSentence =
            IsPoint(letter, line) && !isOfColon && letter.bottom < line.baseline + 0.1 * line.size;
        words.back().beginsItem = line.isBullet || (words.back().letterCount == 1 && &letter == &line.letters.front() &&
                                                    LooksLikeBullet(letter, line));
    }
    if (words.size() > first) {
        words[first].beginsItem = words[first].beginsItem || IsNumberWithPoints(words[first], line);
    }
    std::for_each(words.begin() + static_cast<std::ptrdiff_t>(first), words.end(), WidenOne);
}

/// The points that lead from a word to what ends its line are a word of their own. None lead over an upright line.
void AddLeaders(const VObj::CArray<CLeader>& leaders, const CLetters& uprightLines, CPieces& words) {
    const CPieces others = words;
    for (const CLeader& leader : leaders) {
        const int32_t left = leader.front().left;
        const auto isBeyondLine = [&](const CPiece& word) {
            return std::ranges::any_of(uprightLines, [&](const VObj::CRect& line) {
                return line.left > word.rect.right && line.right < left && line.top < word.rect.top &&
                       line.bottom > word.rect.bottom;
            });
        };
        const CPiece* before = nullptr;
        for (const CPiece& word : others) {
            if (std::abs(word.baseline - leader.front().bottom) < 0.35 * word.size &&
                word.rect.right <= left + word.size / 2 && !isBeyondLine(word) &&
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
    VObj::CArray<VObj::CRect> leaderFrames;
    std::ranges::transform(leaders, std::back_inserter(leaderFrames),
                           [](const CLeader& dots) { return FrameOf(dots); });
    std::erase_if(shapes, [&](const VObj::CRect& shape) {
        return std::ranges::any_of(leaderFrames, [&](const VObj::CRect& frame) { return frame.IncludesRect(shape); });
    });
    const int32_t usual = MeasureUsualLetters(shapes, LeastLetterHeight(resolution));
    const auto small =
        std::ranges::stable_partition(shapes, [=](const VObj::CRect& shape) { return Height(shape) * 2 > usual; });
    VObj::CArray<CSeenLine> lines = FindSeenLines({shapes.begin(), small.begin()}, uprightLines);
    CLetters marks = TakeMarks(lines);
    std::ranges::copy(small, std::back_inserter(marks));
    const auto isSmallThing = [](const CSeenLine& line) { return line.letters.size() == 1; };
    for (const CSeenLine& line : lines) {
        if (isSmallThing(line) && FindLineBehind(line.letters.front(), lines) != nullptr) {
            marks.push_back(line.letters.front());
        }
    }
    if (marks.size() > MostSeenLines) {
        return {};
    }
    std::erase_if(lines, [&](const CSeenLine& line) {
        return isSmallThing(line) && std::ranges::find(marks, line.letters.front()) != marks.end();
    });
    const CLetters all = marks;
    while (std::erase_if(marks, [&](const VObj::CRect& mark) { return AddMark(mark, all, lines); }) > 0) {
        // half of a double quote is close to a letter, and the other to it
    }
    AddLinesOfPoints(marks, lines);
    AddBullets(std::move(marks), lines);
    PlaceSigns(lines);
    CPieces words;
    std::ranges::for_each(lines, [&](const CSeenLine& line) { AddWords(line, words); });
    AddLeaders(leaders, uprightLines, words);
    return words;
}

}  // namespace Recognition
