#include "Recognition/Layout/Order/TextsBeside.h"

#include "Recognition/Layout/Words/JoinedWords.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <ranges>

namespace Recognition {

bool IsBelowSeveral(const CPiece& line, const CWrittenRow& texts) {
    return std::ranges::count_if(texts.cells,
                                 [&](const CWrittenCell& text) { return AreAboveEachOther(line.rect, text.rect); }) > 1;
}

bool HoldsWords(const CWrittenCell& text) {
    constexpr std::size_t shortLine = 8;
    const std::size_t count = FindRowsOfTexts(text.lines).size();
    std::size_t letterCount = 0;
    std::size_t wordCount = 0;
    for (const CPiece& line : text.lines) {
        letterCount += static_cast<std::size_t>(line.letterCount);
        wordCount += std::max<std::size_t>(line.words.size(), 1);
    }
    return count > 1 && letterCount >= shortLine * count && wordCount * 2 >= count * 3;
}

namespace {

/// Whether a line goes on with two texts side by side, or begins one of them. Adds it then. One may have names and
/// their values, as what a letter refers to.
bool AddLine(const CRow& line, bool hasValues, CWrittenRow& texts) {
    CWrittenRow all;  // with their last lines only, as the texts may be long
    for (const CWrittenCell& text : texts.cells) {
        all.cells.push_back({{text.lines.back()}, text.rect});
    }
    VObj::CArray<std::size_t> textOfPart;
    for (const CPiece& part : line) {
        if (IsBelowSeveral(part, all)) {
            return false;
        }
        auto text = std::ranges::find_if(
            all.cells, [&](const CWrittenCell& each) { return AreAboveEachOther(part.rect, each.rect); });
        const bool isNew = text == all.cells.end();
        if (isNew && all.cells.size() < 2) {
            textOfPart.push_back(all.cells.size());
            all.cells.emplace_back().Add(part);
            continue;
        }
        if (isNew) {
            text = all.cells.end() - 1;
            if (!hasValues || part.rect.left < text->rect.right || !AreOnOneLine(text->lines.back(), part)) {
                return false;
            }
        }
        // Headings of both may stand further from what follows, and lines of small letters as far apart as those
        // beside.
        const double largest = std::ranges::max(line, {}, &CPiece::size).size;
        const double size = texts.cells.size() == 2 ? std::max(largest, text->lines.back().size) : part.size;
        if (part.baseline - text->lines.back().baseline > MostStep * size) {
            return false;
        }
        textOfPart.push_back(static_cast<std::size_t>(text - all.cells.begin()));
        text->Add(part);
    }
    texts.cells.resize(all.cells.size());
    for (std::size_t i = 0; i < line.size(); ++i) {
        texts.cells[textOfPart[i]].Add(line[i]);
    }
    return true;
}

/// Whether each line of one text stands a little lower beside those of the other than the line above it does. Those of
/// a table's rows don't.
bool DriftApart(const CWrittenCell& one, const CWrittenCell& other) {
    constexpr std::size_t fewest = 3;
    const VObj::CArray<CRow> lines = FindRowsOfTexts(one.lines);
    const VObj::CArray<CRow> others = FindRowsOfTexts(other.lines);
    const std::size_t count = std::min(lines.size(), others.size());
    if (count < fewest) {
        return false;
    }
    const double size = lines.front().front().size;
    double least = std::numeric_limits<double>::max();
    double most = std::numeric_limits<double>::lowest();
    for (std::size_t i = 1; i < count; ++i) {
        const double drift = (GetStep(others[i - 1], others[i]) - GetStep(lines[i - 1], lines[i])) / size;
        least = std::min(least, drift);
        most = std::max(most, drift);
    }
    const double all = (GetStep(others[0], others[count - 1]) - GetStep(lines[0], lines[count - 1])) / size;
    constexpr double pixel = 0.05;
    return (all > 0 ? least > -pixel : most < pixel) && most - least < 2 * SameLine && std::abs(all) > 1.5 * SameLine;
}

/// Whether the second text, and what stands above and below it in its column, has several gaps beside lines that follow
/// each other in the first one: these are names, some of which have no value.
bool AreValuesWithGaps(const CWrittenRow& texts, std::span<const CRow> lines, std::size_t first) {
    constexpr std::size_t mostAbove = 20;
    constexpr std::size_t mostBelow = 500;  // more are no page's
    constexpr int32_t fewest = 2;
    const auto goesOn = [&](std::size_t line) {
        return GetStep(lines[line - 1], lines[line]) < MostStep * lines[line].front().size;
    };
    std::size_t line = first;
    while (line > 0 && line + mostAbove > first && goesOn(line)) {
        --line;
    }
    int32_t gapCount = 0;
    VObj::COptional<std::size_t> value;  // where the last one stands
    const std::size_t end = std::min(lines.size(), first + mostBelow);
    for (; line < end && (line <= first || goesOn(line)); ++line) {
        const CPiece& part = lines[line].back();
        if (lines[line].size() == 2 && AreFlush(part.rect.left, texts.cells[1].rect.left, part.size)) {
            gapCount += value && line > *value + 1 ? 1 : 0;
            value = line;
        }
        if (gapCount == fewest) {
            return true;
        }
    }
    return false;
}

/// One of them may have values behind its names.
std::size_t FindTwoTexts(std::span<const CRow> all, std::size_t first, bool hasValues, CWrittenRow& texts) {
    constexpr std::size_t mostAbove = 4;  // the other text
    constexpr std::size_t most = 500;     // more are no page's, and are looked at again from each line on
    const std::span lines = all.subspan(first, std::min(all.size() - first, most));
    texts.cells.clear();
    std::size_t count = 0;
    bool hasOdd = false;
    while (count < lines.size() && (texts.cells.size() == 2 || count < mostAbove) &&
           AddLine(lines[count], hasValues, texts)) {
        hasOdd = hasOdd || lines[count].size() == 1;
        ++count;
    }
    std::ranges::sort(texts.cells, {}, [](const CWrittenCell& text) { return text.rect.left; });
    return texts.cells.size() == 2 && std::ranges::all_of(texts.cells, HoldsWords) &&
                   ((!hasValues && hasOdd && !AreValuesWithGaps(texts, all, first)) ||
                    DriftApart(texts.cells[0], texts.cells[1]))
               ? count
               : 0;
}

/// How far a line stands from the text above or below it, in letters.
double GetStepTo(const CWrittenCell& cell, const CPiece& line) {
    const bool isBelow = line.baseline > cell.lines.back().baseline;
    return (isBelow ? line.baseline - cell.lines.back().baseline : cell.lines.front().baseline - line.baseline) /
           line.size;
}

/// The step from line to line of the row's texts, which is the same in all; 0 if it isn't, or each has a single line.
double FindStep(const CWrittenRow& row) {
    double least = MostStep;
    double most = 0;
    for (const CWrittenCell& cell : row.cells) {
        for (std::size_t i = 1; i < cell.lines.size(); ++i) {
            const double step = (cell.lines[i].baseline - cell.lines[i - 1].baseline) / cell.lines[i].size;
            least = std::min(least, step);
            most = std::max(most, step);
        }
    }
    return most - least < SameLine ? most : 0;
}

/// Whether all texts of a row have their middles at one height, and not all as many lines. Heads may end at one height
/// instead: what stands above the first one is a heading.
bool AreUneven(const CWrittenRow& row) {
    const auto lineCount = [](const CWrittenCell& cell) { return cell.lines.size(); };
    const auto [shortest, longest] = std::ranges::minmax_element(row.cells, {}, lineCount);
    const auto isLevel = [&, size = longest->lines.front().size](auto heightOf) {
        const auto [highest, lowest] = std::ranges::minmax_element(row.cells, {}, heightOf);
        return heightOf(*lowest) - heightOf(*highest) < 1.5 * SameLine * size;
    };
    const auto endOf = [](const CWrittenCell& cell) { return cell.lines.back().baseline; };
    const auto middleOf = [=](const CWrittenCell& cell) { return (cell.lines.front().baseline + endOf(cell)) / 2; };
    const auto first = std::ranges::min_element(row.cells, {}, [](const CWrittenCell& cell) { return cell.rect.left; });
    return lineCount(*shortest) < lineCount(*longest) &&
           (isLevel(middleOf) || (lineCount(*first) == 1 && isLevel(endOf)));
}

/// Whether rules go from the first texts of two lines to the last ones, between them. Letters that touch one break it.
bool AreRuledApart(const CRow& line, const CRow& next, const CPieces& rules) {
    const VObj::CRect texts = Joined(GetFrame(line), GetFrame(next));
    VObj::CInterval ruled{INT32_MAX, INT32_MIN};
    for (const CPiece& rule : rules) {
        const int32_t y = MiddleOf(rule.rect).y;
        if (y > line.front().baseline && y < next.front().baseline && AreAboveEachOther(rule.rect, texts)) {
            ruled = {std::min(ruled.begin, rule.rect.left), std::max(ruled.end, rule.rect.right)};
        }
    }
    return ruled.begin < std::min(line.front().rect.right, next.front().rect.right) &&
           ruled.end > std::max(line.back().rect.left, next.back().rect.left);
}

}  // namespace

std::size_t FindUnevenRow(std::span<const CRow> lines, std::size_t first, const CPieces& rules, CWrittenRow& row) {
    constexpr std::size_t most = 20;
    constexpr double apart = 0.15;
    const auto isRuled = [&](std::size_t line) {
        return line > 0 && line < lines.size() && AreRuledApart(lines[line - 1], lines[line], rules);
    };
    const auto standApart = [&](std::span<const CRow> others, double step) {
        return std::ranges::none_of(std::views::join(others), [&](const CPiece& part) {
            return std::ranges::any_of(row.cells, [&](const CWrittenCell& cell) {
                return AreAboveEachOther(part.rect, cell.rect) && GetStepTo(cell, part) < step + apart;
            });
        });
    };
    const std::span above = lines.subspan(first - std::min(first, most), std::min(first, most));
    const std::span rest = lines.subspan(first, std::min(lines.size() - first, 2 * most));
    row.cells.clear();
    for (std::size_t count = 1; count <= std::min(rest.size(), most); ++count) {
        if (count > 1 && isRuled(first + count - 1)) {
            return 0;
        }
        for (const CPiece& part : rest[count - 1]) {
            const auto cell = std::ranges::find_if(
                row.cells, [&](const CWrittenCell& each) { return AreAboveEachOther(part.rect, each.rect); });
            if (cell == row.cells.end()) {
                row.cells.emplace_back().Add(part);
            } else if (IsBelowSeveral(part, row) || GetStepTo(*cell, part) > MostStep) {
                return 0;
            } else {
                cell->Add(part);
            }
        }
        const double step = FindStep(row);
        if (step > 0 && AreUneven(row) && (isRuled(first) || standApart(above, step)) &&
            (isRuled(first + count) || standApart(rest.subspan(count), step))) {
            std::ranges::sort(row.cells, {}, [](const CWrittenCell& cell) { return cell.rect.left; });
            return count;
        }
    }
    return 0;
}

std::size_t FindTextsBeside(std::span<const CRow> lines, std::size_t first, CWrittenRow& texts) {
    const std::size_t count = FindTwoTexts(lines, first, false, texts);
    return count > 0 ? count : FindTwoTexts(lines, first, true, texts);
}

}  // namespace Recognition
