#include "Recognition/Layout/Words/JoinedWords.h"

#include "Text/LineLooks.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <span>

namespace Recognition {

bool AreOnOneLine(const CPiece& word, const CPiece& next) {
    const double size = std::max(word.size, next.size);
    return std::abs(word.baseline - next.baseline) < 0.4 * size && next.rect.left > word.rect.right - size / 2;
}

namespace {

/// The narrow ones of the blanks between words that follow each other. Lines that were stretched have wider ones, and
/// those of a typewriter are as wide as its letters.
double FindUsualBlank(const CPieces& words) {
    constexpr double usual = 0.3;
    VObj::CArray<double> blanks = {usual};
    for (std::size_t i = 1; i < words.size(); ++i) {
        const double room = RoomBetween(words[i - 1], words[i]);
        const double letter = Width(words[i].rect) / (words[i].size * std::max(words[i].letterCount, 1));
        if (AreOnOneLine(words[i - 1], words[i]) && room < std::max(WideRoom, 1.1 * letter)) {
            blanks.push_back(std::max(room, usual));
        }
    }
    const auto narrow = blanks.begin() + std::ssize(blanks) / 10;
    std::ranges::nth_element(blanks, narrow);
    return *narrow;
}

/// How much room stands between the cells of lines in letters of some size at least. Their words may stand further
/// apart than others, as those of small or bold letters do: then such blanks are no more than the narrow ones, and go
/// on from these without a gap.
double FindLeastRoomOfSize(const CPieces& words, double size, double least) {
    constexpr double apart = 1.25;
    VObj::CArray<double> blanks;
    for (std::size_t i = 1; i < words.size(); ++i) {
        const double room = RoomBetween(words[i - 1], words[i]);
        if (AreOnOneLine(words[i - 1], words[i]) && std::abs(words[i].size - size) < 0.2 * size && room < WideBlank) {
            blanks.push_back(room);
        }
    }
    std::ranges::sort(blanks);
    const auto wide = std::ranges::lower_bound(blanks, least);
    double widest = least;
    auto end = wide;
    for (; end != blanks.end() && *end < apart * widest; ++end) {
        widest = *end;
    }
    return end - wide <= wide - blanks.begin() && widest < WideRoom ? 1.1 * widest : least;
}

/// Sheets may put the sign of a currency far before its number. Such lines hold cells.
bool IsCurrency(const CPiece& word) {
    return word.isLabel && word.letterCount == 1;
}

/// How much room stands between the cells of a line at least: much more than between most of its words, or than the
/// usual blank where a third of them stand far apart, which is what the letters of that size need.
double FindLeastRoom(std::span<const CPiece> words, double usual, double leastOfSize) {
    VObj::CArray<double> blanks = {usual};
    for (std::size_t i = 1; i < words.size(); ++i) {
        const double room = IsCurrency(words[i - 1]) ? WideBlank : RoomBetween(words[i - 1], words[i]);
        blanks.push_back(std::clamp(room, usual, WideBlank));
    }
    std::ranges::sort(blanks);
    return blanks[blanks.size() * 2 / 3] < WideBlank ? 1.7 * blanks[blanks.size() / 3]
                                                     : std::max(leastOfSize, 1.5 * usual);
}

using CWords = std::span<const CPiece>;

/// Whether another line leaves the blank before a word free, too, as those of columns side by side do: it ends there,
/// or begins again where the word does, or as far in as a paragraph begins.
bool SharesBlank(CWords other, CWords line, const CPiece& word) {
    constexpr double farthestIn = 2.5;
    constexpr double widestBlank = 1.5;
    const int32_t middle = ((&word - 1)->rect.right + word.rect.left) / 2;
    const auto next = std::ranges::find_if(other, [=](const CPiece& each) { return each.rect.right > middle; });
    if (next == other.end() || AreFlush(next->rect.left, word.rect.left, word.size)) {
        return true;
    }
    const bool isApart = next == other.begin() ? next->rect.left - line.front().rect.left > farthestIn * word.size
                                               : RoomBetween(*(next - 1), *next) > widestBlank;
    return isApart && next->rect.left > word.rect.left && next->rect.left - word.rect.left < farthestIn * word.size;
}

/// How many lines of a text a line stands above or below a word.
double CountLinesBetween(CWords line, const CPiece& word) {
    return std::abs(line.front().baseline - word.baseline) / (MostStep * word.size);
}

/// Whether all lines right above and below a line leave the blank before one of its words free, too.
bool IsBetweenColumns(CWords line, const CPiece& word, std::span<const CWords> lines) {
    bool isShared = false;
    for (const CWords other : lines) {
        const double lineCount = CountLinesBetween(other, word);
        if (lineCount > 0.3 && lineCount < 2) {
            isShared = SharesBlank(other, line, word);
            if (!isShared) {
                break;
            }
        }
    }
    return isShared;
}

/// Whether the text beside a label, such as a date, begins with a word: the line right above or below begins there,
/// too, and the blank before the word is the widest of its line, though hardly wider than others where that was
/// stretched.
bool BeginsBesideLabel(const CPiece& label, const CPiece& word, CWords line, std::span<const CWords> lines) {
    constexpr int32_t shortest = 6;  // others may be the numbers of items, or letters
    constexpr double leastRoom = 0.6;
    constexpr double wider = 1.1;
    const double room = RoomBetween(*(&word - 1), word);
    const auto isAsWide = [&](const CPiece& before, const CPiece& next) {
        return &next != &word && wider * RoomBetween(before, next) >= room;
    };
    const auto beginsThere = [&](CWords other) {
        const double lineCount = CountLinesBetween(other, word);
        return lineCount > 0.3 && lineCount < 1 && AreFlush(other.front().rect.left, word.rect.left, word.size);
    };
    return label.letterCount >= shortest && room > leastRoom &&
           std::ranges::adjacent_find(line, isAsWide) == line.end() && std::ranges::any_of(lines, beginsThere) &&
           IsBetweenColumns(line, word, lines);
}

/// Whether a line of contents begins with the number of its chapter, which may stand far before the name.
bool IsNumberOfChapter(const CPiece& part, const CPiece& word, CWords line) {
    constexpr std::size_t fewest = 4;  // the number, a name, the dots and that of its page
    constexpr int32_t longest = 6;
    constexpr double farthest = 4;
    return line.size() >= fewest && line[line.size() - 2].isLeader && &word == &line[1] && !word.isLeader &&
           part.letterCount <= longest && RoomBetween(part, word) < farthest;
}

/// Whether a word belongs to the part of its line before it. The sign of a currency begins one, however far its number
/// stands. Behind a sentence there may be twice as much room as between its words, unless a column ends there. Dots
/// lead to the last word of a line; where others follow, all are cells.
bool GoesOn(const CPiece& part, const CPiece& word, double least, CWords line, std::span<const CWords> lines) {
    constexpr int32_t shortestSentence = 6;  // others may be the numbers of items, or letters
    const CPiece& first = part.words.empty() ? part : part.words.front();
    const CPiece& last = part.words.empty() ? part : part.words.back();
    const bool endsSentence = last.endsSentence && part.letterCount >= shortestSentence;
    const bool isLast = &word == &line.back();
    const double room = RoomBetween(last, word);
    return word.isLeader || (last.isLeader && isLast) || IsNumberOfChapter(part, word, line) ||
           (part.words.empty() && IsCurrency(part)) ||
           (((room < least && !BeginsBesideLabel(part, word, line, lines)) ||
             (endsSentence && room < 2 * least && !IsBetweenColumns(line, word, lines))) &&
            !(IsCurrency(first) && IsCurrency(word)));
}

/// Whether the wide blanks of a line stand between cells, as no words above or below it cross most of them, or between
/// columns, as lines around it end before or begin again where it does.
bool HoldsCells(CWords line, std::span<const CWords> lines) {
    std::ptrdiff_t blankCount = 0;
    std::ptrdiff_t crossedCount = 0;
    for (std::size_t i = 1; i < line.size(); ++i) {
        const CPiece& word = line[i];
        if (RoomBetween(line[i - 1], word) < WideRoom) {
            continue;
        }
        const int32_t middle = (line[i - 1].rect.right + word.rect.left) / 2;
        const auto crosses = [=](const CPiece& each) { return each.rect.left < middle && each.rect.right > middle; };
        if (IsBetweenColumns(line, word, lines)) {
            return true;
        }
        const bool isCrossed = std::ranges::any_of(lines, [&](CWords other) {
            const double lineCount = CountLinesBetween(other, word);
            return lineCount > 0.3 && lineCount < 1 && std::ranges::any_of(other, crosses);
        });
        ++blankCount;
        crossedCount += isCrossed ? 1 : 0;
    }
    return crossedCount * 2 < blankCount;
}

/// Whether all words of a line stand further apart than usual.
bool HasWideBlanks(CWords line, double usual) {
    constexpr double wider = 1.3;
    return std::ranges::adjacent_find(line, [=](const CPiece& word, const CPiece& next) {
               return RoomBetween(word, next) < wider * usual;
           }) == line.end();
}

/// Whether a text goes on right above or below a line, with words as close as usual.
bool HasTextBeside(CWords line, double usual, std::span<const CWords> lines) {
    return std::ranges::any_of(lines, [&](CWords other) {
        const double step = std::abs(other.front().baseline - line.front().baseline);
        return step > 0.5 * line.front().size && step < MostStep * line.front().size && other.size() > 2 &&
               AreFlush(other.front().rect.left, line.front().rect.left, line.front().size) &&
               !HasWideBlanks(other, usual);
    });
}

/// Whether a line was stretched to fill its column: a long one right above or below, or a little further where its
/// words all stand wide apart, begins and ends where it does, and its words stand equally far from each other. Where
/// all letters take the same room, some blanks are wider by one or two letters. The cells of a row only stand so by
/// chance.
bool IsStretched(CWords line, double usual, std::span<const CWords> lines) {
    constexpr std::size_t fewest = 5;
    constexpr double widest = 2.5;  // behind a sentence
    const CPiece& first = line.front();
    const auto isApart = [](const CPiece& word, const CPiece& next) { return RoomBetween(word, next) > widest; };
    const bool areEven = AreEvenlyApart(line);
    const bool mayBeUneven = line.size() >= fewest && std::ranges::adjacent_find(line, isApart) == line.end();
    const bool mayBeAlone =
        HasWideBlanks(line, usual) && (!areEven || (line.size() >= fewest && HasTextBeside(line, usual, lines)));
    const double reach = mayBeAlone ? 5 * MostStep : MostStep;
    const bool fillsColumn =
        (areEven || mayBeUneven) && std::ranges::any_of(lines, [&](CWords other) {
            const double step = std::abs(other.front().baseline - first.baseline);
            return step > 0.5 * first.size && step < reach * first.size &&
                   AreFlush(other.front().rect.left, first.rect.left, first.size) &&
                   AreFlush(other.back().rect.right, line.back().rect.right, first.size) &&
                   std::accumulate(other.begin(), other.end(), 0, [](int32_t count, const CPiece& word) {
                       return count + word.letterCount;
                   }) >= LongLine;
        });
    return fillsColumn && (areEven || !HoldsCells(line, lines));
}

/// The first word of a line that was stretched to fill its column, behind other cells of its row, whose text goes on in
/// lines of its own; the end of the line if there is none.
CWords::iterator FindStretched(CWords line, double usual, std::span<const CWords> lines) {
    for (auto word = line.begin(); word != line.end(); ++word) {
        const bool canBegin = word == line.begin() || RoomBetween(*(word - 1), *word) > WideBlank;
        if (canBegin && IsStretched({word, line.end()}, usual, lines)) {
            return word;
        }
    }
    return line.end();
}

}  // namespace

bool AreEvenlyApart(std::span<const CPiece> words) {
    constexpr double even = 0.3;
    VObj::CArray<double> blanks;
    for (std::size_t i = 1; i < words.size(); ++i) {
        blanks.push_back(RoomBetween(words[i - 1], words[i]));
    }
    const auto& [least, most] = std::ranges::minmax_element(blanks);
    return blanks.size() > 1 && *most - *least < even;
}

bool AreNarrow(const CPieces& words) {
    constexpr double narrow = 28;  // a typewritten line of fifty letters
    constexpr std::size_t fewest = 40;
    if (words.size() < fewest) {
        return false;
    }
    VObj::CArray<double> sizes;
    for (const CPiece& word : words) {  // dirt and letters in pieces are many small words
        sizes.insert(sizes.end(), static_cast<std::size_t>(word.letterCount), word.size);
    }
    const auto measure = [&](int32_t VObj::CRect::*begin, int32_t VObj::CRect::*end) {
        VObj::CArray<int32_t> begins;
        VObj::CArray<int32_t> ends;
        for (const CPiece& word : words) {
            begins.push_back(word.rect.*begin);
            ends.push_back(word.rect.*end);
        }
        std::ranges::sort(begins);
        std::ranges::sort(ends);
        const std::size_t dirt = words.size() / 50;
        return ends[ends.size() - 1 - dirt] - begins[dirt];
    };
    const int32_t width = measure(&VObj::CRect::left, &VObj::CRect::right);
    const int32_t height = measure(&VObj::CRect::top, &VObj::CRect::bottom);
    const bool isHigh = 2 * height > 3 * width;  // others may be a table or two short columns
    return isHigh && width < narrow * TextLayout::MedianOf(std::move(sizes));
}

CPieces JoinWords(CPieces words) {
    std::erase_if(words, [](const CPiece& piece) { return !IsText(piece); });
    const double usual = FindUsualBlank(words);
    std::map<double, double> leastOfSizes;
    std::ranges::for_each(words, [&](const CPiece& word) { leastOfSizes.try_emplace(word.size); });
    for (auto& [size, least] : leastOfSizes) {
        least = FindLeastRoomOfSize(words, size, 1.5 * usual);
    }
    VObj::CArray<CWords> lines;
    for (auto begin = words.begin(); begin != words.end();) {
        const auto last = std::adjacent_find(
            begin, words.end(), [](const CPiece& word, const CPiece& next) { return !AreOnOneLine(word, next); });
        const auto end = last == words.end() ? last : last + 1;
        lines.emplace_back(begin, end);
        begin = end;
    }
    CPieces parts;
    for (const CWords line : lines) {
        const double typed = line.front().pitch / line.front().size;  // a blank is as wide as any letter
        const double least = FindLeastRoom(line, std::max(usual, typed), leastOfSizes.at(line.front().size));
        const auto stretched = FindStretched(line, usual, lines);
        parts.push_back(line.front());
        for (auto word = line.begin() + 1; word != line.end(); ++word) {
            if (word > stretched || (word != stretched && GoesOn(parts.back(), *word, least, line, lines))) {
                Join(parts.back(), *word);
            } else {
                parts.push_back(*word);
            }
        }
    }
    return parts;
}

VObj::CArray<CRow> FindLines(const CPieces& pieces) {
    constexpr double mostLower = 0.25;
    constexpr double mostHigher = 0.4;
    const auto isBeside = [](const CPiece& text, const CRow& line, double most) {
        return std::ranges::all_of(line, [&](const CPiece& other) {
            return (text.rect.left >= other.rect.right || text.rect.right <= other.rect.left) &&
                   std::abs(text.baseline - other.baseline) < most * std::min(text.size, other.size);
        });
    };
    VObj::CArray<CRow> lines;
    for (CRow& row : FindRowsOfTexts(pieces)) {
        const bool isLower = row.size() == 1 && !lines.empty() && isBeside(row.front(), lines.back(), mostLower);
        const bool isBelowHigher = row.size() > 1 && !lines.empty() && lines.back().size() == 1 &&
                                   isBeside(lines.back().front(), row, mostHigher);
        if (isLower || isBelowHigher) {
            CRow& line = lines.back();
            std::ranges::move(row, std::back_inserter(line));
            std::ranges::stable_sort(line, {}, [](const CPiece& piece) { return piece.rect.left; });
        } else {
            lines.push_back(std::move(row));
        }
    }
    return lines;
}

CPieces JoinRows(const CPieces& words) {
    CPieces lines;
    for (const CRow& row : FindRowsOfTexts(words)) {
        CPiece& line = lines.emplace_back(row.front());
        std::for_each(row.begin() + 1, row.end(), [&](const CPiece& word) { Join(line, word); });
        line.order = lines.size() - 1;
    }
    return lines;
}

}  // namespace Recognition
