#include "Recognition/Layout/Tables.h"

#include "Recognition/Page/EvenColors.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <set>

namespace Recognition {

namespace {

enum class EWay { Across, Down };

/// What is long and thin, with what the scanner left out of it.
CPix FindLinePixels(PIX* region, EWay way) {
    const bool isDown = way == EWay::Down;
    const int32_t length = std::max(40, (isDown ? pixGetHeight(region) : pixGetWidth(region)) / 3);
    const CPix closed = Checked(pixCloseSafeBrick(nullptr, region, isDown ? 3 : 9, isDown ? 9 : 3));
    return Checked(pixOpenCompBrick(nullptr, closed.get(), isDown ? 1 : length, isDown ? length : 1));
}

/// The middles of the lines that cross at least a third of the region. Thin ones that aren't quite straight have only
/// parts beside each other.
VObj::CArray<int32_t> FindLines(PIX* lines, EWay way) {
    const bool isDown = way == EWay::Down;
    const int32_t length = std::max(40, (isDown ? pixGetHeight(lines) : pixGetWidth(lines)) / 3);
    const CPix thicker = Checked(pixDilateBrick(nullptr, lines, isDown ? 3 : 1, isDown ? 1 : 3));
    const CNumbers black(isDown ? pixCountPixelsByColumn(thicker.get()) : pixCountPixelsByRow(thicker.get(), nullptr));
    VObj::CArray<int32_t> middles;
    int32_t begin = -1;
    for (l_int32 i = 0; black != nullptr && i <= numaGetCount(black.get()); ++i) {
        l_float32 count = 0;
        const bool isLine =
            i < numaGetCount(black.get()) && numaGetFValue(black.get(), i, &count) == 0 && count >= length;
        if (isLine && begin < 0) {
            begin = i;
        } else if (!isLine && begin >= 0) {
            middles.push_back((begin + i) / 2);
            begin = -1;
        }
    }
    return middles;
}

/// The middles of the gaps that no span crosses.
VObj::CArray<int32_t> FindGaps(VObj::CArray<VObj::CInterval> spans, int32_t least) {
    std::ranges::sort(spans);
    VObj::CArray<int32_t> middles;
    int32_t end = spans.empty() ? 0 : spans.front().end;
    for (const VObj::CInterval& span : spans) {
        if (span.begin - end >= least) {
            middles.push_back((end + span.begin) / 2);
        }
        end = std::max(end, span.end);
    }
    return middles;
}

/// How many rows or columns of a strip have something black.
int32_t CountCrossed(PIX* strip, bool isDown) {
    const CNumbers black(isDown ? pixCountPixelsByRow(strip, nullptr) : pixCountPixelsByColumn(strip));
    int32_t crossed = 0;
    for (l_int32 i = 0; black != nullptr && i < numaGetCount(black.get()); ++i) {
        l_float32 count = 0;
        crossed += numaGetFValue(black.get(), i, &count) == 0 && count > 0;
    }
    return crossed;
}

/// Whether a line is drawn along one side of a cell.
bool HasLine(PIX* lines, const VObj::CRect& side) {
    constexpr int32_t tolerance = 6;  // lines are never quite straight
    const bool isDown = Height(side) > Width(side);
    const CPix strip = Cut(lines, Widened(side, isDown ? tolerance : 0, isDown ? 0 : tolerance));
    return strip != nullptr && CountCrossed(strip.get(), isDown) * 2 > std::max(Width(side), Height(side));
}

/// Lines are dark all along or pale all along. The edges of letters below each other only look like one.
bool IsEven(PIX* ink, const VObj::CRect& line) {
    const CPix strip = Cut(ink, Widened(line, 2, 0));
    const int32_t crossed = strip != nullptr ? CountCrossed(strip.get(), true) : 0;
    return crossed * 5 < Height(line) || crossed * 20 > Height(line) * 19;
}

/// What is written in a place; empty without anything.
VObj::CRect FindText(PIX* text, const VObj::CRect& place) {
    const CPix part = Cut(text, place);
    BOX* found = nullptr;
    if (part == nullptr || pixClipToForeground(part.get(), nullptr, &found) != 0 || found == nullptr) {
        return {};
    }
    const VObj::CRect rect = ToRect(*found);
    boxDestroy(&found);
    return Moved(rect, std::max(place.left, 0), std::max(place.top, 0));
}

/// Whether the texts of a single row of cells all begin next to the lines at their left, as on a form. In diagrams they
/// stand in the middle.
bool AreFields(const CTableGrid& grid, PIX* text, int32_t resolution) {
    constexpr std::size_t fewest = 3;
    if (grid.columns.size() <= fewest || grid.rows.back() - grid.rows.front() >= resolution / 2) {
        return false;
    }
    const int32_t edge = resolution / 40;
    int32_t least = INT32_MAX;
    int32_t most = 0;
    int32_t mostBehind = 0;
    for (std::size_t i = 1; i < grid.columns.size(); ++i) {
        const VObj::CRect cell{grid.columns[i - 1], grid.rows.front(), grid.columns[i], grid.rows.back()};
        const VObj::CRect found = FindText(text, Widened(cell, -edge, -edge));
        if (found.IsEmpty()) {
            return false;
        }
        least = std::min(least, found.left - cell.left);
        most = std::max(most, found.left - cell.left);
        mostBehind = std::max(mostBehind, cell.right - found.right);
    }
    return most < resolution / 6 && most - least < edge && mostBehind > 2 * most;
}

/// Joins the cells between which no line is drawn, unless they have texts that stand apart.
class CSpanFinder {
public:
    CSpanFinder(const CTableGrid& tableGrid, PIX* drawnLines, PIX* writtenText, int32_t leastGap)
        : grid(tableGrid), lines(drawnLines), text(writtenText), gap(leastGap) {}

    VObj::CArray<VObj::CRect> Find() {
        const auto columnCount = static_cast<int32_t>(grid.columns.size()) - 1;
        const auto rowCount = static_cast<int32_t>(grid.rows.size()) - 1;
        for (int32_t row = 0; row < rowCount; ++row) {
            for (int32_t column = 0; column < columnCount; ++column) {
                VObj::CRect cell{column, row, column + 1, row + 1};
                if (IsTaken(cell)) {
                    continue;
                }
                while (cell.right < columnCount && IsOpen(cell, cell.right, EWay::Down)) {
                    ++cell.right;
                }
                while (cell.bottom < rowCount && IsOpen(cell, cell.bottom, EWay::Across)) {
                    ++cell.bottom;
                }
                if (cell.right - cell.left > 1 || cell.bottom - cell.top > 1) {
                    spans.push_back(cell);
                }
            }
        }
        return std::move(spans);
    }

private:
    const CTableGrid& grid;
    PIX* const lines;
    PIX* const text;
    const int32_t gap;
    VObj::CArray<VObj::CRect> spans;

    int32_t X(int32_t line) const { return grid.columns[static_cast<std::size_t>(line)]; }
    int32_t Y(int32_t line) const { return grid.rows[static_cast<std::size_t>(line)]; }
    bool IsTaken(const VObj::CRect& cell) const {
        return std::ranges::any_of(spans, [&](const VObj::CRect& span) { return !Common(span, cell).IsEmpty(); });
    }
    /// Whether a column ends there though no line tells it, as in the dark head of a table.
    bool AreApart(const VObj::CRect& cell, int32_t line) const {
        const int32_t top = Y(cell.top) + gap / 4;
        const int32_t bottom = Y(cell.bottom) - gap / 4;
        const VObj::CRect left = FindText(text, {X(line - 1), top, X(line), bottom});
        const VObj::CRect right = FindText(text, {X(line), top, X(line + 1), bottom});
        return !left.IsEmpty() && !right.IsEmpty() && right.left - left.right >= gap;
    }
    /// Whether a row ends there though the scan has lost its pale line: its text stands further from the next one than
    /// the lines of one text do.
    bool AreRowsApart(const VObj::CRect& cell, int32_t line) const {
        const int32_t edge = gap / 4;
        const int32_t left = X(cell.left) + edge;
        const int32_t right = X(cell.right) - edge;
        const VObj::CRect above = FindText(text, {left, Y(line - 1) + edge, right, Y(line) - edge});
        const VObj::CRect below = FindText(text, {left, Y(line) + edge, right, Y(line + 1) - edge});
        return !above.IsEmpty() && !below.IsEmpty() &&
               below.top - above.bottom > std::max(gap, std::min(Height(above), Height(below)));
    }
    /// Whether the cell can grow over the line at its end: the other side is free, and like it from piece to piece.
    bool IsOpen(const VObj::CRect& cell, int32_t line, EWay way) const {
        if (way == EWay::Down) {
            return !IsTaken({line, cell.top, line + 1, cell.bottom}) &&
                   !HasLine(lines, {X(line), Y(cell.top), X(line), Y(cell.bottom)}) && !AreApart(cell, line);
        }
        for (int32_t column = cell.left; column < cell.right; ++column) {
            if (HasLine(lines, {X(column), Y(line), X(column + 1), Y(line)}) ||
                (column > cell.left && HasLine(lines, {X(column), Y(line), X(column), Y(line + 1)}))) {
                return false;
            }
        }
        return !IsTaken({cell.left, line, cell.right, line + 1}) && !AreRowsApart(cell, line);
    }
};

/// The lines between two edges, with the edges.
VObj::CArray<int32_t> Framed(VObj::CArray<int32_t> lines, int32_t length, int32_t least) {
    std::erase_if(lines, [=](int32_t line) { return line < least || line > length - least; });
    lines.insert(lines.begin(), 0);
    lines.push_back(length);
    return lines;
}

void Move(CTableGrid& grid, int32_t x, int32_t y) {
    std::ranges::for_each(grid.columns, [=](int32_t& line) { line += x; });
    std::ranges::for_each(grid.rows, [=](int32_t& line) { line += y; });
}

/// Of double lines one is enough: there is no cell between them.
void DropSecondLines(VObj::CArray<int32_t>& lines, int32_t nearest) {
    const auto second = std::ranges::unique(lines, [=](int32_t a, int32_t b) { return b - a < nearest; });
    lines.erase(second.begin(), second.end());
}

/// Where lines go on beyond the last one that crosses them, there are cells, too.
void AddOpenSides(VObj::CArray<int32_t>& lines, const VObj::CInterval& ends, int32_t least) {
    if (lines.front() - ends.begin > least) {
        lines.insert(lines.begin(), ends.begin);
    }
    if (ends.end - lines.back() > least) {
        lines.push_back(ends.end);
    }
}

/// Where it is drawn, and from where to where.
struct CShortLine {
    int32_t place = 0;
    VObj::CInterval ends;
};

/// Adds the lines that run from one edge over another to a third.
void AddShortLines(VObj::CArray<int32_t>& lines, const VObj::CArray<int32_t>& edges,
                   const VObj::CArray<CShortLine>& drawn, int32_t nearest) {
    const auto hasEdge = [&](int32_t begin, int32_t end) {
        return std::ranges::any_of(edges, [=](int32_t edge) { return edge > begin && edge < end; });
    };
    for (const auto& [place, ends] : drawn) {
        const bool isNew = std::ranges::none_of(lines, [=](int32_t line) { return std::abs(line - place) < nearest; });
        if (isNew && hasEdge(ends.begin - nearest, ends.begin + nearest) &&
            hasEdge(ends.begin + nearest, ends.end - nearest) && hasEdge(ends.end - nearest, ends.end + nearest)) {
            lines.push_back(place);
        }
    }
    std::ranges::sort(lines);
}

/// Some rows have columns of their own.
void AddShortLinesDown(CTableGrid& grid, PIX* linesDown, PIX* ink, int32_t nearest) {
    VObj::CArray<CShortLine> lines;
    for (const VObj::CRect& line : FindShapes(linesDown)) {
        if (Width(line) < nearest && IsEven(ink, line)) {
            lines.push_back({(line.left + line.right) / 2, {line.top, line.bottom}});
        }
    }
    AddShortLines(grid.columns, grid.rows, lines, nearest);
}

/// A head may stand over several columns that have heads of their own.
void AddShortLinesAcross(CTableGrid& grid, PIX* linesAcross, int32_t nearest) {
    VObj::CArray<CShortLine> lines;
    for (const VObj::CRect& line : FindShapes(linesAcross)) {
        if (Height(line) < nearest) {
            lines.push_back({(line.top + line.bottom) / 2, {line.left, line.right}});
        }
    }
    AddShortLines(grid.rows, grid.columns, lines, nearest);
}

/// Of pale lines the scan leaves pieces, thinner than letters.
CPix WithoutLines(PIX* region, PIX* across, PIX* down) {
    constexpr int32_t thickest = 3;
    const CPix text = Checked(pixSubtract(nullptr, region, across));
    pixSubtract(text.get(), text.get(), down);
    return Checked(pixSelectBySize(text.get(), thickest, thickest, 8, L_SELECT_IF_BOTH, L_SELECT_IF_GT, nullptr));
}

VObj::CArray<VObj::CRect> FindWords(PIX* text) {
    const int32_t letter = std::max(MeasureLetters(FindShapes(text)), 4);
    const CPix joined = Checked(pixCloseSafeBrick(nullptr, text, letter * 3 / 2, letter / 2));
    VObj::CArray<VObj::CRect> words = FindShapes(joined.get());
    std::erase_if(words, [=](const VObj::CRect& word) { return Height(word) < letter / 2; });
    return words;
}

/// Divides the rows that have several lines of text, but no cells that reach over several rows. The words are those of
/// the grid's region.
void DivideRows(CTableGrid& grid, const VObj::CArray<VObj::CRect>& words) {
    VObj::CArray<int32_t> rows = grid.rows;
    for (std::size_t i = 1; i < grid.rows.size(); ++i) {
        VObj::CArray<VObj::CInterval> lines;
        for (const VObj::CRect& word : words) {
            const int32_t middle = (word.top + word.bottom) / 2;
            if (middle > grid.rows[i - 1] && middle < grid.rows[i]) {
                lines.push_back({word.top, word.bottom});
            }
        }
        std::ranges::copy(FindGaps(std::move(lines), 2), std::back_inserter(rows));
    }
    std::ranges::sort(rows);
    const auto find = [&](int32_t row) {
        return static_cast<int32_t>(std::ranges::find(rows, grid.rows[static_cast<std::size_t>(row)]) - rows.begin());
    };
    VObj::CArray<VObj::CRect> spans;
    for (const VObj::CRect& span : grid.spans) {
        if (Height(span) > 1) {
            spans.push_back({span.left, find(span.top), span.right, find(span.bottom)});
            continue;
        }
        for (int32_t row = find(span.top); row < find(span.bottom); ++row) {
            spans.push_back({span.left, row, span.right, row + 1});
        }
    }
    grid.rows = std::move(rows);
    grid.spans = std::move(spans);
}

/// What stands in a row of a grid: the gap between the first word and the last one.
VObj::CInterval FindGap(const VObj::CArray<VObj::CRect>& words, const VObj::CRect& row) {
    VObj::CInterval gap{INT32_MAX, 0};
    for (const VObj::CRect& word : words) {
        const VObj::CPoint middle{(word.left + word.right) / 2, (word.top + word.bottom) / 2};
        if (middle.x > row.left && middle.x < row.right && middle.y > row.top && middle.y < row.bottom) {
            gap = {std::min(gap.begin, word.right), std::max(gap.end, word.left)};
        }
    }
    return gap;
}

/// In how many rows there are words on both sides of a line, up to the lines next to it.
std::ptrdiff_t CountDivided(const CTableGrid& grid, const VObj::CArray<VObj::CRect>& words, std::size_t column) {
    std::ptrdiff_t count = 0;
    for (std::size_t i = 1; i < grid.rows.size(); ++i) {
        const VObj::CInterval gap =
            FindGap(words, {grid.columns[column - 1], grid.rows[i - 1], grid.columns[column + 1], grid.rows[i]});
        count += gap.begin < grid.columns[column] && grid.columns[column] < gap.end ? 1 : 0;
    }
    return count;
}

/// Heads often stand at the left of their columns, and figures at the right. So two columns that have nothing in the
/// same row are one.
void JoinColumns(CTableGrid& grid, const VObj::CArray<VObj::CRect>& words) {
    for (std::size_t column = grid.columns.size() - 2; column > 0; --column) {
        if (CountDivided(grid, words, column) == 0) {
            grid.columns.erase(grid.columns.begin() + static_cast<std::ptrdiff_t>(column));
        }
    }
}

/// Whether most lines of text reach over several columns. Otherwise they are those of longer cells.
bool AreRows(const CTableGrid& lines, const VObj::CArray<VObj::CRect>& words) {
    std::ptrdiff_t most = 0;
    for (std::size_t column = 1; column + 1 < lines.columns.size(); ++column) {
        most = std::max(most, CountDivided(lines, words, column));
    }
    return most * 2 >= std::ssize(lines.rows);
}

/// What is long and thin on a page of half the size, also where it is lighter than any ink.
CPix FindRules(PIX* gray, PIX* ink, int32_t resolution) {
    constexpr int32_t ground = 200;
    constexpr int32_t faintest = 12;
    constexpr int32_t thickest = 7;
    constexpr int32_t leastInch = 50;
    constexpr int32_t leastLetter = 4;
    // Many files tell a wrong resolution, at which the strokes of letters would be lines.
    const int32_t inch = std::max({resolution, leastInch, 12 * MeasureUsualLetters(FindShapes(ink), leastLetter)});
    // Darker than both sides, as tinted bars are not.
    const CPix even = EvenGround(gray, ground, inch);
    const CPix contrast = Checked(pixCloseGray(even.get(), thickest, thickest));
    pixSubtractGray(contrast.get(), contrast.get(), even.get());
    const CPix rules = Checked(pixThresholdToBinary(contrast.get(), faintest));
    pixInvert(rules.get(), rules.get());
    pixOr(rules.get(), rules.get(), ink);
    // The soft edges of letters would join to lines. What is thinner than a letter is a piece of one.
    const CPix thick = Checked(pixSelectBySize(ink, 3, 3, 8, L_SELECT_IF_BOTH, L_SELECT_IF_GT, nullptr));
    const CPix letters =
        Checked(pixSelectBySize(thick.get(), inch / 2, inch / 2, 8, L_SELECT_IF_BOTH, L_SELECT_IF_LT, nullptr));
    const auto withoutLetters = [&](int32_t width) {
        const CPix wider = Checked(pixDilateBrick(nullptr, letters.get(), width, 3));
        return Checked(pixSubtract(nullptr, rules.get(), wider.get()));
    };
    CPix across = withoutLetters(3);
    const CPix down = withoutLetters(1);  // may stand close to the letters of narrow cells
    // Grain and what shows through the paper would be many short lines.
    const CPix areas = Checked(pixCloseSafeBrick(nullptr, across.get(), 5, 5));
    pixOpenBrick(areas.get(), areas.get(), inch / 25, inch / 25);
    pixDilateBrick(areas.get(), areas.get(), 5, 5);
    pixSubtract(across.get(), across.get(), areas.get());
    pixSubtract(down.get(), down.get(), areas.get());
    pixCloseSafeBrick(across.get(), across.get(), 5, 3);
    pixCloseSafeBrick(down.get(), down.get(), 3, 5);
    pixOpenBrick(across.get(), across.get(), inch / 5, 1);
    pixOpenBrick(down.get(), down.get(), 1, inch / 5);
    pixOr(across.get(), across.get(), down.get());
    return across;
}

CPix AddRules(const CPagePix& page, int32_t resolution) {
    CPix all = Checked(pixCopy(nullptr, page.binary.get()));
    const CPix gray(pixScaleAreaMap2(page.gray.get()));
    const CPix ink(pixReduceRankBinary2(page.binary.get(), 1, nullptr));
    if (gray != nullptr && ink != nullptr) {  // too small a page has none
        const CPix rules = FindRules(gray.get(), ink.get(), resolution / 2);
        pixOr(all.get(), all.get(), Checked(pixExpandReplicate(rules.get(), 2)).get());
    }
    return all;
}

/// Whether most of what is black there has the size of letters, apart from lines. Drawings, photos and the covers of
/// books may pass for tables.
bool HoldsLetters(PIX* binary, const VObj::CRect& table, int32_t resolution) {
    const CPix ink = Cut(binary, table);
    if (ink == nullptr) {
        return false;
    }
    const CPix across = FindLinePixels(ink.get(), EWay::Across);
    const CPix down = FindLinePixels(ink.get(), EWay::Down);
    pixSubtract(ink.get(), ink.get(), across.get());
    pixSubtract(ink.get(), ink.get(), down.get());
    const int32_t tallest = resolution / 2;
    const CPix letters =
        Checked(pixSelectBySize(ink.get(), tallest, tallest, 8, L_SELECT_IF_BOTH, L_SELECT_IF_LT, nullptr));
    return GetBlackShare(letters.get()) * 2 > GetBlackShare(ink.get());
}

}  // namespace

VObj::CArray<CTableGrid> FindLinedTables(const CPagePix& page, int32_t resolution,
                                         const Lorvane::CTableAnalysisParams& params) {
    const CPix withRules = AddRules(page, resolution);
    PIX* const binary = withRules.get();
    const int32_t shortest = resolution / 7;  // beside a single line of text
    const int32_t shortestAcross = resolution * 2 / 5;
    const CPix lines = Checked(pixOpenCompBrick(nullptr, binary, shortestAcross, 1));
    const CPix down = Checked(pixOpenCompBrick(nullptr, binary, 1, shortest));
    pixOr(lines.get(), lines.get(), down.get());
    const CPix joined = Checked(pixCloseSafeBrick(nullptr, lines.get(), 5, 5));
    // Dark cells are drawn a little apart from the rows below.
    const CPix together = Checked(pixCloseSafeBrick(nullptr, joined.get(), 1, resolution / 20));
    VObj::CArray<CTableGrid> tables;
    constexpr int32_t margin = 4;
    VObj::CArray<VObj::CRect> shapes = FindShapes(together.get());
    std::erase_if(shapes, [=](const VObj::CRect& shape) {
        return Width(shape) < resolution / 2 || Height(shape) < resolution / 5;
    });
    const auto isEdgeOfPaper = [&](const VObj::CRect& shape) {
        const int32_t edge = resolution / 5;
        return Widened(shape, edge, edge).IncludesRect(BoundsOf(binary)) &&
               std::ranges::any_of(
                   shapes, [&](const VObj::CRect& other) { return other != shape && shape.IncludesRect(other); });
    };
    for (const VObj::CRect& shape : shapes) {
        if (isEdgeOfPaper(shape)) {  // the shadow round a copy
            continue;
        }
        const VObj::CRect place = Common(Widened(shape, margin, margin), BoundsOf(binary));
        const CPix drawn = Cut(joined.get(), place);
        // Tints and other lines may break them.
        const CPix linesAcross = Checked(pixOpenCompBrick(nullptr, drawn.get(), shortestAcross, 1));
        const CPix linesDown = Checked(pixOpenCompBrick(nullptr, drawn.get(), 1, shortest));
        CTableGrid grid{FindLines(linesDown.get(), EWay::Down), FindLines(linesAcross.get(), EWay::Across), {}};
        AddShortLinesDown(grid, linesDown.get(), Cut(page.binary.get(), place).get(), resolution / 20);
        DropSecondLines(grid.columns, resolution / 20);
        DropSecondLines(grid.rows, resolution / 20);
        // Less is a frame, a line between columns, the edges of a book.
        if (grid.columns.size() < 3 || grid.rows.size() < 2) {
            continue;
        }
        const CPix region = Cut(binary, place);
        const CPix text = WithoutLines(region.get(), linesAcross.get(), linesDown.get());
        if (grid.rows.size() == 2 && !AreFields(grid, text.get(), resolution)) {
            continue;
        }
        if (!HoldsLetters(binary, Moved(grid.GetRect(), place.left, place.top), resolution) ||
            CountLetters(region.get(), resolution) < static_cast<int32_t>(grid.columns.size())) {
            grid.isEmpty = true;
            Move(grid, place.left, place.top);
            tables.push_back(std::move(grid));
            continue;
        }
        AddShortLinesAcross(grid, linesAcross.get(), resolution / 20);
        AddOpenSides(grid.columns, {margin, Width(place) - margin}, resolution / 5);
        AddOpenSides(grid.rows, {margin, Height(place) - margin}, resolution / 5);
        grid.spans = CSpanFinder(grid, drawn.get(), text.get(), resolution / 12).Find();
        if (params.singleLineTables) {
            DivideRows(grid, FindWords(text.get()));
        }
        Move(grid, place.left, place.top);
        tables.push_back(std::move(grid));
    }
    return tables;
}

void DivideAsWritten(CTableGrid& grid, const VObj::CArray<VObj::CRect>& words) {
    const auto find = [](const VObj::CArray<int32_t>& lines, int32_t begin, int32_t end) {
        return static_cast<int32_t>(std::ranges::upper_bound(lines, (begin + end) / 2) - lines.begin()) - 1;
    };
    VObj::CArray<VObj::CRect> rows;
    std::set<int32_t> written;
    int32_t lastRow = 0;
    int32_t lastColumn = 0;
    for (const VObj::CRect& word : words) {
        int32_t row = find(grid.rows, word.top, word.bottom);
        int32_t column = find(grid.columns, word.left, word.right);
        for (const VObj::CRect& span : grid.spans) {
            if (span.IncludesRect({column, row, column + 1, row + 1})) {
                row = span.top;
                column = span.left;
                break;
            }
        }
        if (rows.empty() || row != lastRow || (column != lastColumn && written.contains(column))) {
            rows.push_back(word);
            written.clear();
        }
        rows.back() = Joined(rows.back(), word);
        written.insert(column);
        lastRow = row;
        lastColumn = column;
    }
    DivideRows(grid, rows);
}

CTableGrid FindGrid(PIX* binary, const VObj::CRect& table, int32_t resolution,
                    const Lorvane::CTableAnalysisParams& params) {
    const VObj::CRect place = Common(table, BoundsOf(binary));
    const CPix region = Cut(binary, place);
    if (region == nullptr) {
        return {{table.left, table.right}, {table.top, table.bottom}, {}};
    }
    const CPix across = FindLinePixels(region.get(), EWay::Across);
    const CPix down = FindLinePixels(region.get(), EWay::Down);
    const int32_t least = std::max(resolution / 30, 2);
    CTableGrid grid{Framed(FindLines(down.get(), EWay::Down), Width(place), least),
                    Framed(FindLines(across.get(), EWay::Across), Height(place), least),
                    {}};
    const CPix text = WithoutLines(region.get(), across.get(), down.get());
    const bool isLined = grid.columns.size() > 2 && grid.rows.size() > 2;
    grid.hasLines = grid.columns.size() > 2 || grid.rows.size() > 2;
    if (isLined || params.splitBySeparators) {
        const CPix drawn = Checked(pixOr(nullptr, across.get(), down.get()));
        grid.spans = CSpanFinder(grid, drawn.get(), text.get(), resolution / 12).Find();
        if (params.singleLineTables) {
            DivideRows(grid, FindWords(text.get()));
        }
    } else {
        const VObj::CArray<VObj::CRect> words = FindWords(text.get());
        const bool areColumnsDrawn = grid.columns.size() > 2;
        if (!areColumnsDrawn) {
            VObj::CArray<VObj::CInterval> columns;
            std::ranges::transform(words, std::back_inserter(columns), [](const VObj::CRect& word) {
                return VObj::CInterval{word.left, word.right};
            });
            grid.columns = Framed(FindGaps(std::move(columns), resolution / 12), Width(place), least);
        }
        CTableGrid divided = grid;
        DivideRows(divided, words);
        if (grid.rows.size() == 2 || AreRows(divided, words)) {
            grid = std::move(divided);
        }
        if (!areColumnsDrawn) {
            JoinColumns(grid, words);
        }
    }
    Move(grid, place.left, place.top);
    if (!isLined) {
        // Without lines a table ends with its letters, and those that touch the edge of a cell are misread.
        grid.columns.front() -= least;
        grid.columns.back() += least;
        grid.rows.front() -= least;
        grid.rows.back() += least;
    }
    return grid;
}

}  // namespace Recognition
