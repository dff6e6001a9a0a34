#include "Synthesis/BoldCells.h"

#include <TextLayout/Letters.h>

#include <cmath>

namespace Synthesis {

namespace {

struct CCell {
    std::size_t paragraph = 0;
    int32_t letterCount = 0;
    double size = 0;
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
    double bottom = 0;
    for (std::size_t i = begin; i < facts.paragraphs.size(); ++i) {
        const CParagraphFacts& own = facts.paragraphs[i];
        const CTextFacts& text = facts.TextOf(own);
        const bool isName = text.place == ETextPlace::FirstRow;
        const bool isNextRow = i > begin && own.GetTop() > bottom && std::lround(text.left) <= cells.front().column;
        const bool isNextTable = isName && i > begin && (!cells.back().isName || isNextRow);
        bottom = std::max(bottom, own.GetBottom());
        if (own.letters.fileSize != 0 || !IsInTable(text.place) || own.page != facts.paragraphs[begin].page ||
            isNextTable) {
            break;
        }
        // The names of columns may have several lines, and signs such as "-" stand higher than the row's figures.
        const double baseline = own.lines.front().baseline;
        const bool isBehindLast = i > begin && text.left > facts.TextOf(facts.paragraphs[i - 1]).left;
        const bool isFirst = !(isName && i > begin) && !(own.letters.count == 0 && isBehindLast) &&
                             std::abs(baseline - row) >= 0.5 * own.GetSize();
        row = isFirst ? baseline : row;
        cells.push_back({i, own.letters.count, own.GetSize(), classes.GetBoldnessOf(i), std::lround(row),
                         std::lround(text.left), isFirst, std::ranges::none_of(own.beginning, TextLayout::IsLetter),
                         isName});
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

/// The boldness that half of the cells that belong to some don't exceed; 0 if fewer of them are measured.
template <class Belongs>
double FindMiddle(const CCells& cells, std::size_t fewest, Belongs&& belongs) {
    VObj::CArray<double> all;
    for (const CCell& cell : cells) {
        if (cell.boldness > 0 && belongs(cell)) {
            all.push_back(cell.boldness);
        }
    }
    return all.size() >= fewest ? TextLayout::MedianOf(std::move(all)) : 0;
}

/// That which a share of the cells below the names of columns don't exceed; 0 if few of them are measured.
double FindBelowNames(const CCells& cells, std::size_t fewest, double share) {
    VObj::CArray<double> all;
    for (const CCell& cell : cells) {
        if (cell.boldness > 0 && !cell.isName) {
            all.push_back(cell.boldness);
        }
    }
    std::ranges::sort(all);
    return all.size() >= fewest ? all[static_cast<std::size_t>(share * static_cast<double>(all.size() - 1))] : 0;
}

/// From where on cells are bold: sooner than elsewhere in the document where most are thinner.
double FindLeast(const CCells& cells, double usual) {
    constexpr double bolder = 0.28;
    constexpr double lowest = 1.3;
    const double most = FindBelowNames(cells, 4, 0.4);
    return most == 0 ? usual : std::clamp(most + bolder, std::min(lowest, usual), usual);
}

/// From where on figures are bold: in some faces they have thicker strokes than letters, and most are plain.
double FindLeastOfFigures(const CCells& cells, double usual) {
    VObj::CArray<double> all;
    for (const CCell& cell : cells) {
        if (cell.boldness > 0 && cell.isFigure) {
            all.push_back(cell.boldness);
        }
    }
    return all.size() < 4 ? usual : std::clamp(TextLayout::MedianOf(std::move(all)) + 0.15, usual, usual + 0.15);
}

/// Whether none of the figures is between plain and bold, so that they tell it as surely as letters.
bool AreFiguresSure(const CCells& cells, double least) {
    constexpr double near = 0.05;
    constexpr std::ptrdiff_t enough = 3;
    const auto isFigure = [](const CCell& cell) { return cell.isFigure && cell.boldness > 0; };
    const auto isPlain = [&](const CCell& cell) { return isFigure(cell) && cell.boldness < least; };
    const auto isUnsure = [&](const CCell& cell) { return isFigure(cell) && std::abs(cell.boldness - least) < near; };
    return std::ranges::count_if(cells, isPlain) >= enough && std::ranges::none_of(cells, isUnsure);
}

/// From where on the names of columns are bold: nearer to all of them than to the cells below, if all are bolder and of
/// about one size. Where they are much bolder, a few cells or none say enough.
double FindLeastOfNames(const CCells& cells, double usual) {
    constexpr std::size_t enough = 3;
    constexpr double hardlyBold = 1.12;
    const double surelyBold = std::max(1.29, usual - 0.2);
    const auto isName = [](const CCell& cell) { return cell.isName && !cell.isFigure && cell.boldness > 0; };
    const double names = FindMean(cells, enough, isName);
    const double below =
        names > surelyBold ? std::max(FindBelowNames(cells, 1, 0.5), 1.0) : FindBelowNames(cells, 7, 0.5);
    const auto isLikeHead = [&](const CCell& cell) {
        return cell.boldness > below + 0.05 && std::abs(cell.size / cells.front().size - 1) < 0.3;
    };
    const bool areBolder =
        below > 0 && names > std::max(hardlyBold, below + 0.15) &&
        std::ranges::all_of(cells, [&](const CCell& cell) { return !isName(cell) || isLikeHead(cell); });
    return areBolder ? std::min((names + below) / 2, usual) : usual;
}

/// Whether figures stand behind a longer name that surely is plain, as most are then.
bool HasPlainName(const CCells& cells, const CCell& own, double least) {
    constexpr int32_t enough = 8;
    return std::ranges::any_of(cells, [&](const CCell& other) {
        return other.row == own.row && other.isFirst && !other.isFigure && other.letterCount >= enough &&
               other.boldness > 0 && other.boldness < least - 0.2;
    });
}

/// A short cell is as bold as its row is on average, unless it surely isn't, and figures among others are as those of
/// their row or column. Names of columns that hardly differ look alike, and no short cell alone is bold in its row and
/// its column: a line touches it. Any other is as its own letters and those of its row or column say together, of
/// whichever is more like it; without any of its own, as those of its row, or figures as most of the table. What stands
/// alone in its row is often a heading.
bool IsBold(const CCells& cells, const CCell& own, double least, double leastOfFigures) {
    constexpr int32_t few = 4;
    constexpr int32_t most = 10;  // more letters are not measured better
    constexpr std::size_t enough = 3;
    constexpr double sure = 0.1;
    constexpr double verySure = 0.4;
    const auto isInRow = [&](const CCell& other) { return other.row == own.row && !other.isFirst; };
    const auto isInColumn = [&](const CCell& other) { return other.column == own.column; };
    const int32_t count = own.boldness > 0 ? std::min(own.letterCount, most) : 0;
    const double ofRow = FindMean(cells, enough, isInRow);
    // One bold text in a row doesn't make its figures bold.
    const double plain = leastOfFigures - 2 * sure;
    const bool isClearlyPlain = count > 0 && (own.boldness < leastOfFigures - verySure ||
                                              (own.boldness < plain && FindMiddle(cells, enough, isInRow) < plain));
    if (count < 2 * few && ofRow > leastOfFigures && !isClearlyPlain) {
        return true;
    }
    if (own.isFigure && !own.isFirst && count > 0 && ofRow > 0) {
        const auto isFigureInColumn = [&](const CCell& other) { return other.isFigure && isInColumn(other); };
        const bool isLikeColumn = FindMean(cells, enough, isFigureInColumn) > leastOfFigures;
        const bool isLikeRow = std::ranges::all_of(cells, [&](const CCell& other) {
            return !isInRow(other) || other.boldness == 0 || other.boldness > leastOfFigures;
        });
        return own.boldness > leastOfFigures + (isLikeColumn || isLikeRow ? 0 : verySure);
    }
    const double needed = own.isFigure ? leastOfFigures : least;
    if (own.isName && ofRow > 0 && std::abs(own.boldness - ofRow) < 2 * sure) {
        return ofRow > needed;
    }
    const auto isBesideInColumn = [&](const CCell& other) { return isInColumn(other) && &other != &own; };
    if (count < 2 * few && !own.isFirst && !own.isName && ofRow > 0 && FindMean(cells, 1, isBesideInColumn) < needed) {
        return false;
    }
    const double row = FindMean(cells, 1, isInRow);
    if (own.isFigure && !own.isName && count == 0 && row == 0) {
        // Where most are too short, those that were measured may be nothing but the sums.
        const auto isLikeOwn = [](const CCell& other) { return other.isFigure && !other.isName; };
        const std::ptrdiff_t unmeasured =
            std::ranges::count_if(cells, [&](const CCell& other) { return isLikeOwn(other) && other.boldness == 0; });
        return FindMean(cells, std::max(enough, static_cast<std::size_t>(unmeasured)), isLikeOwn) > needed;
    }
    const double column = FindMean(cells, 1, isInColumn);
    if (own.isFirst && row == 0 && count > few && own.boldness > needed + sure) {
        return true;
    }
    const bool isNearRow = count == 0 || std::abs(row - own.boldness) < std::abs(column - own.boldness);
    const bool isLikeRow = row > 0 && (own.isName || isNearRow);
    const double beside = own.boldness > needed ? std::max(row, column) : isLikeRow ? row : column;
    return count * own.boldness + few * beside > (count + few) * needed;
}

/// Whether a cell and the name or the figure beside it are both thicker than plain ones, as in "Net pay 1,570.39": that
/// hardly happens by chance.
bool AreBoldTogether(const CCells& cells, const CCell& own, double usual) {
    const double least = std::max(1.35, usual - 0.15);
    const auto isThick = [=](const CCell& cell) {
        constexpr int32_t enough = 5;
        return cell.letterCount >= enough && cell.boldness > least;
    };
    const auto isBeside = [&](const CCell& other) {
        return std::abs(&other - &own) == 1 && other.row == own.row && other.isFigure != own.isFigure;
    };
    return isThick(own) &&
           std::ranges::any_of(cells, [&](const CCell& other) { return isBeside(other) && isThick(other); });
}

/// Words that are too short to tell their weight, such as those to choose from, look as most of the same ones below
/// each other.
void AlignRepeated(const CDocumentFacts& facts, const CCells& cells, std::map<std::size_t, bool>& isBold) {
    std::map<std::pair<long, VObj::CUnicodeStringView>, VObj::CArray<std::size_t>> columns;
    for (const CCell& cell : cells) {
        if (!cell.isFigure && cell.boldness == 0) {
            columns[{cell.column, facts.paragraphs[cell.paragraph].beginning}].push_back(cell.paragraph);
        }
    }
    for (const auto& [words, same] : columns) {
        const std::ptrdiff_t count = std::ranges::count_if(same, [&](std::size_t each) { return isBold[each]; });
        if (2 * count != std::ssize(same)) {
            std::ranges::for_each(same, [&](std::size_t each) { isBold[each] = 2 * count > std::ssize(same); });
        }
    }
}

}  // namespace

std::map<std::size_t, bool> FindBoldCells(const CDocumentFacts& facts, const CLetterClasses& classes) {
    std::map<std::size_t, bool> found;
    for (std::size_t begin = 0; begin < facts.paragraphs.size();) {
        const CCells cells = FindCells(facts, classes, begin);
        const double usual = classes.GetLeastBoldness();
        const double least = classes.AreTyped() ? usual : FindLeast(cells, usual);
        const double leastOfFigures = FindLeastOfFigures(cells, least);
        const bool areSure = AreFiguresSure(cells, least);
        const double leastOfNames = FindLeastOfNames(cells, usual);
        for (const CCell& cell : cells) {
            const double leastOfOwn = cell.isName ? leastOfNames : least;
            const double more = cell.isFigure && HasPlainName(cells, cell, least) ? 0.2 : 0;
            const double ofFigures = cell.isFigure && areSure ? least : leastOfFigures;
            found[cell.paragraph] =
                AreBoldTogether(cells, cell, usual) || IsBold(cells, cell, leastOfOwn, ofFigures + more);
        }
        AlignRepeated(facts, cells, found);
        begin += std::max<std::size_t>(cells.size(), 1);
    }
    return found;
}

}  // namespace Synthesis
