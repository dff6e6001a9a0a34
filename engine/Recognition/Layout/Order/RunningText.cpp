#include "Recognition/Layout/Order/RunningText.h"

#include "Recognition/Layout/Order/TextsBeside.h"
#include "Recognition/Layout/Words/JoinedWords.h"
#include "Text/LineLooks.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace Recognition {

bool IsBroken(const CPiece& line, const CPiece& next, int32_t end) {
    constexpr double narrowBlank = 0.2;
    const CPiece& word = next.words.empty() ? next : next.words.front();
    const double step = next.baseline - line.baseline;
    return step > 0.5 * line.size && step < MostStep * line.size && std::abs(next.size - line.size) < 0.2 * line.size &&
           AreFlush(line.rect.left, next.rect.left, line.size) &&
           line.rect.right + Width(word.rect) + narrowBlank * line.size > end;
}

namespace {

bool IsLong(const CPiece& line) {
    return line.letterCount >= LongLine;
}

/// Whether most lines stand by themselves, as the rows of many tables. Those of a text have one close above or below.
bool AreFarApart(const VObj::CArray<CRow>& lines) {
    const auto isFar = [&](std::size_t i) {
        return i == 0 || i == lines.size() || GetStep(lines[i - 1], lines[i]) > MostStep * lines[i].front().size;
    };
    std::size_t count = 0;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        count += isFar(i) && isFar(i + 1) ? 1 : 0;
    }
    return count * 2 > lines.size();
}

/// Whether the words of two lines stand below each other, as those of a table's rows do, and none of a text.
bool AreOfTable(const CRow& line, const CRow& next) {
    constexpr std::size_t fewest = 4;
    CPieces words;
    CPieces below;
    std::ranges::for_each(line, [&](const CPiece& part) { AddWords(part, words); });
    std::ranges::for_each(next, [&](const CPiece& part) { AddWords(part, below); });
    const auto isAligned = [&](const CPiece& word) {
        return std::ranges::any_of(
            below, [&](const CPiece& other) { return AreAligned(word.rect, other.rect, 0.3 * word.size); });
    };
    return std::min(words.size(), below.size()) >= fewest &&
           std::ranges::count_if(words, isAligned) * 5 >= std::ssize(words) * 4;
}

/// Whether most lines are rows of a table. Where one can't see that they are numbers, these look like stretched lines.
bool AreRowsOfTable(const VObj::CArray<CRow>& lines) {
    std::size_t count = 0;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const bool isBelow = i > 0 && AreOfTable(lines[i], lines[i - 1]);
        count += isBelow || (i + 1 < lines.size() && AreOfTable(lines[i], lines[i + 1])) ? 1 : 0;
    }
    return count * 2 > lines.size();
}

/// The text of an item. Other lines stay as they are.
CPiece WithoutMark(CPiece line) {
    if (BeginWithMark(line.words)) {
        line.words.erase(line.words.begin());
        line.rect.left = line.words.front().rect.left;
    }
    return line;
}

/// Whether a line was stretched to fill its column.
bool IsStretched(const CRow& line) {
    CPieces words;
    std::ranges::for_each(line, [&](const CPiece& part) { AddWords(part, words); });
    return AreEvenlyApart(words);
}

}  // namespace

void AddWords(const CPiece& part, CPieces& words) {
    if (part.words.empty()) {
        words.push_back(part);
    }
    std::ranges::copy(part.words, std::back_inserter(words));
}

bool IsRunningText(const CPieces& parts) {
    constexpr std::ptrdiff_t fewest = 3;
    constexpr double widestBlank = 1.5;
    const VObj::CArray<CRow> rows = FindRowsOfTexts(parts);
    const bool hasNumbers = std::ranges::any_of(parts, [](const CPiece& part) { return part.digitCount > 0; });
    if (AreFarApart(rows) || (!hasNumbers && AreRowsOfTable(rows))) {
        return false;
    }
    CPieces lines;
    for (const CRow& row : rows) {
        const bool isOne = IsStretched(row);
        for (const CPiece& part : row) {
            if (&part == &row.front() || (!isOne && RoomBetween(*(&part - 1), part) > widestBlank)) {
                lines.push_back(part);
            } else {
                Join(lines.back(), part);
            }
        }
    }
    const std::ptrdiff_t longCount = std::ranges::count_if(lines, IsLong);
    if (longCount < fewest) {
        return false;
    }
    VObj::CArray<int32_t> ends;  // of the columns
    for (const CPiece& line : lines) {
        ends.push_back(line.rect.right);
        for (const CPiece& other : lines) {
            ends.back() =
                AreAboveEachOther(line.rect, other.rect) ? std::max(ends.back(), other.rect.right) : ends.back();
        }
    }
    const auto isRest = [&](const CPiece& line) {
        return std::ranges::any_of(lines, [&](const CPiece& other) {
            return IsLong(other) && IsBroken(other, line, ends[static_cast<std::size_t>(&other - lines.data())]);
        });
    };
    const std::ptrdiff_t restCount =
        std::ranges::count_if(lines, [&](const CPiece& line) { return !IsLong(line) && isRest(line); });
    return (longCount + restCount) * 5 >= std::ssize(lines) * 3;
}

namespace {

/// How large the letters of a column's headings are at least: larger than those of the text below them.
double FindSizeOfHeadings(const CPieces& column) {
    constexpr double larger = 1.1;
    VObj::CArray<double> sizes;
    std::ranges::transform(column, std::back_inserter(sizes), &CPiece::size);
    return larger * TextLayout::MedianOf(std::move(sizes));
}

/// Whether each line goes on with the one above it, which is long and ends because the next word had no room, or begins
/// an item.
bool AreSentences(const CPieces& lines) {
    const int32_t end = GetFrame(lines).right;
    return std::ranges::adjacent_find(lines, [=](const CPiece& line, const CPiece& next) {
               return !BeginWithMark(next.words) && (!IsLong(line) || !IsBroken(WithoutMark(line), next, end));
           }) == lines.end();
}

/// Whether a line begins below a heading, or a little further in, as the items of lists do.
bool BeginsBelow(const CPiece& title, const CPiece& line) {
    constexpr double farthestIn = 2.5;
    return AreFlush(line.rect.left, title.rect.left, line.size) ||
           (line.rect.left > title.rect.left && line.rect.left - title.rect.left < farthestIn * line.size);
}

/// Removes what follows the end of the other column further below: it belongs to neither, or to both.
void RemoveRest(CPieces& column, const CPieces& other) {
    const double end = std::ranges::max(other, {}, &CPiece::baseline).baseline;
    std::ranges::stable_sort(column, {}, &CPiece::baseline);
    const auto isRest = [=](const CPiece& line, const CPiece& next) {
        return next.baseline > end + SameLine * next.size && next.baseline - line.baseline > MostStep * next.size;
    };
    const auto last = std::ranges::adjacent_find(column, isRest);
    column.erase(last == column.end() ? last : last + 1, column.end());
}

/// Whether a column begins with a heading, or with several side by side, and holds words below each, which begin where
/// that does. The heads of most tables are as large as their cells; then it is one paragraph, as tables have more than
/// one row.
bool HasTitles(const CPieces& column) {
    constexpr std::size_t fewest = 3;
    constexpr double farthest = 2.5;
    const VObj::CArray<CRow> rows = FindRowsOfTexts(column);
    const auto isBullet = [](const CPiece& part) { return part.beginsItem && part.words.empty(); };
    if (rows.size() < fewest || std::ranges::any_of(rows[0], isBullet) ||
        GetStep(rows[0], rows[1]) > farthest * rows[0].front().size) {
        return false;
    }
    const CRow& titles = rows.front();
    VObj::CArray<CPieces> texts(titles.size());
    for (const CRow& row : std::span(rows).subspan(1)) {
        for (const CPiece& part : row) {
            const auto next = std::ranges::find_if(
                titles, [&](const CPiece& title) { return title.rect.left > part.rect.left + part.size; });
            CPieces& text = texts[static_cast<std::size_t>(std::max<std::ptrdiff_t>(next - titles.begin() - 1, 0))];
            if (!text.empty() && AreOnOneLine(text.back(), part)) {  // behind the mark of an item
                Join(text.back(), part);
            } else {
                text.push_back(part);
            }
        }
    }
    CPieces lines;
    std::ptrdiff_t flushCount = 0;
    for (std::size_t i = 0; i < texts.size(); ++i) {
        std::ranges::copy(texts[i], std::back_inserter(lines));
        flushCount += std::ranges::count_if(texts[i], [&](const CPiece& line) { return BeginsBelow(titles[i], line); });
    }
    const double size = FindSizeOfHeadings(lines);
    // Letters of a few words tell their size badly: lines as large as the titles are none below each other.
    const auto isLarger = [&](const CPiece& title) {
        const auto isAsLarge = [&](const CPiece& line) { return line.size > 0.95 * title.size; };
        return title.size > size && std::ranges::count_if(lines, isAsLarge) * 4 < std::ssize(lines);
    };
    const auto holdsWords = [](const CPieces& text) { return text.size() == 1 || HoldsWords({text, {}}); };
    return flushCount * 4 >= std::ssize(lines) * 3 && std::ranges::all_of(texts, holdsWords) &&
           (std::ranges::all_of(titles, isLarger) || std::ranges::all_of(texts, AreSentences));
}

}  // namespace

bool HaveTitles(CPieces left, CPieces right) {
    const auto findFirst = [](const CPieces& column) { return std::ranges::min(column, {}, &CPiece::baseline); };
    const CPiece title = std::ranges::max(findFirst(left), findFirst(right), {}, &CPiece::baseline);
    const double top = title.baseline - SameLine * title.size;
    const auto isAbove = [=](const CPiece& part) { return part.baseline < top; };
    std::erase_if(left, isAbove);
    std::erase_if(right, isAbove);
    if (left.empty() || right.empty()) {
        return false;
    }
    RemoveRest(left, right);
    RemoveRest(right, left);
    return HasTitles(left) && HasTitles(right) &&
           std::abs(findFirst(left).baseline - findFirst(right).baseline) < SameLine * title.size;
}

}  // namespace Recognition
