#include "Synthesis/BoldCells.h"

#include <TextLayout/Letters.h>

#include <cmath>

namespace Synthesis {

namespace {

struct CCell {
    std::size_t paragraph = 0;
    int32_t letterCount = 0;
    /// 0 where nobody has measured it.
    double boldness = 0;
    long row = 0;
    long column = 0;
    /// Whether it begins its row, which it may name.
    bool isFirst = false;
    bool isFigure = false;
    /// Whether it names its column.
    bool isName = false;
};
using CCells = VObj::CArray<CCell>;

/// Those of the table that begins at a paragraph; none if that isn't in one, or a file tells its letters.
CCells FindCells(const CDocumentFacts& facts, const CLetterClasses& classes, std::size_t begin) {
    CCells cells;
    double row = -HUGE_VAL;
    for (std::size_t i = begin; i < facts.paragraphs.size(); ++i) {
        const CParagraphFacts& own = facts.paragraphs[i];
        const CTextFacts& text = facts.TextOf(own);
        if (own.letters.fileSize != 0 || !IsInTable(text.place) || own.page != facts.paragraphs[begin].page) {
            break;
        }
        // The names of columns may have several lines.
        const bool isName = text.place == ETextPlace::FirstRow;
        const double baseline = own.lines.front().baseline;
        const bool isFirst = !(isName && i > begin) && std::abs(baseline - row) >= 0.5 * own.GetSize();
        row = isFirst ? baseline : row;
        cells.push_back({i, own.letters.count, classes.GetBoldnessOf(i), std::lround(row), std::lround(text.left),
                         isFirst, std::ranges::none_of(own.beginning, TextLayout::IsLetter), isName});
    }
    return cells;
}

/// The mean boldness of the cells that belong to some; 0 if fewer of them are measured.
template <class Belongs>
double FindMean(const CCells& cells, std::size_t fewest, Belongs&& belongs) {
    double sum = 0;
    std::size_t count = 0;
    for (const CCell& cell : cells) {
        if (cell.boldness > 0 && belongs(cell)) {
            sum += cell.boldness;
            ++count;
        }
    }
    return count >= fewest ? sum / static_cast<double>(count) : 0;
}

/// From where on figures are bold: in some faces they have thicker strokes than letters, and most are plain.
double FindLeastOfFigures(const CCells& cells, double usual) {
    VObj::CArray<double> all;
    for (const CCell& cell : cells) {
        if (cell.boldness > 0 && cell.isFigure) {
            all.push_back(cell.boldness);
        }
    }
    return std::clamp(TextLayout::MedianOf(std::move(all)) + 0.15, usual, usual + 0.15);
}

/// A short cell is as bold as its row is on average. Any other is as its own letters and those of its row or column say
/// together, of whichever is more like it; without any of its own, as those of its row.
bool IsBold(const CCells& cells, const CCell& own, double least, double leastOfFigures) {
    constexpr int32_t few = 4;
    constexpr int32_t most = 10;  // more letters are not measured better
    const auto isInRow = [&](const CCell& other) { return other.row == own.row && !other.isFirst; };
    const auto isInColumn = [&](const CCell& other) { return other.column == own.column; };
    const int32_t count = own.boldness > 0 ? std::min(own.letterCount, most) : 0;
    if (count < 2 * few && FindMean(cells, 3, isInRow) > leastOfFigures) {
        return true;
    }
    const double needed = own.isFigure ? leastOfFigures : least;
    const double row = FindMean(cells, 1, isInRow);
    const double column = FindMean(cells, 1, isInColumn);
    const bool isNearRow = count == 0 || std::abs(row - own.boldness) < std::abs(column - own.boldness);
    const bool isLikeRow = row > 0 && (own.isName || isNearRow);
    const double beside = own.boldness > needed ? std::max(row, column) : isLikeRow ? row : column;
    return count * own.boldness + few * beside > (count + few) * needed;
}

}  // namespace

std::map<std::size_t, bool> FindBoldCells(const CDocumentFacts& facts, const CLetterClasses& classes) {
    std::map<std::size_t, bool> found;
    for (std::size_t begin = 0; begin < facts.paragraphs.size();) {
        const CCells cells = FindCells(facts, classes, begin);
        const double least = classes.GetLeastBoldness();
        const double leastOfFigures = FindLeastOfFigures(cells, least);
        for (const CCell& cell : cells) {
            found[cell.paragraph] = IsBold(cells, cell, least, leastOfFigures);
        }
        begin += std::max<std::size_t>(cells.size(), 1);
    }
    return found;
}

}  // namespace Synthesis
