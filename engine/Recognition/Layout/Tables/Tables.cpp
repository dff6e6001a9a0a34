#include "Recognition/Layout/Tables/Tables.h"

#include "Recognition/Layout/Tables/CellGrounds.h"
#include "Recognition/Layout/Tables/DrawnGrids.h"
#include "Recognition/Layout/Tables/TableLines.h"
#include "Recognition/Layout/Tables/TableSpans.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

namespace {

/// Whether the texts of a single row of cells all begin next to the lines at their left, as on a form. In diagrams they
/// stand in the middle, as they may in a table where there are no diagrams; there, some cells may be empty, too.
bool AreFields(const CTableGrid& grid, PIX* text, int32_t resolution, bool hasDrawings) {
    if (grid.rows.back() - grid.rows.front() >= resolution) {
        return false;
    }
    const int32_t edge = resolution / 40;
    int32_t least = INT32_MAX;
    int32_t most = 0;
    int32_t mostBehind = 0;
    for (std::size_t i = 1; i < grid.columns.size(); ++i) {
        const VObj::CRect cell{grid.columns[i - 1], grid.rows.front(), grid.columns[i], grid.rows.back()};
        const VObj::CRect found = FindInked(text, Widened(cell, -edge, -edge));
        if (found.IsEmpty()) {
            if (hasDrawings) {
                return false;
            }
            continue;
        }
        least = std::min(least, found.left - cell.left);
        most = std::max(most, found.left - cell.left);
        mostBehind = std::max(mostBehind, cell.right - found.right);
    }
    return !hasDrawings || (most < resolution / 6 && most - least < edge && mostBehind > 2 * most);
}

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

/// Of those the longest is kept: beside the line between the parts of a form, places to fill in begin and end.
void DropShorterLines(VObj::CArray<int32_t>& lines, PIX* drawn, EWay way, int32_t nearest) {
    const auto measure = [&](int32_t line) {
        constexpr int32_t beside = 2;
        const VObj::CRect all = BoundsOf(drawn);
        return CountBlack(drawn, Common(way == EWay::Down ? VObj::CRect{line - beside, 0, line + beside, all.bottom}
                                                          : VObj::CRect{0, line - beside, all.right, line + beside},
                                        all));
    };
    for (std::size_t i = 1; i < lines.size();) {
        if (lines[i] - lines[i - 1] < nearest) {
            const bool isFirstLonger = measure(lines[i - 1]) >= measure(lines[i]);
            lines.erase(lines.begin() + static_cast<std::ptrdiff_t>(isFirstLonger ? i : i - 1));
        } else {
            ++i;
        }
    }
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

/// Whether most lines between columns run from one height to another.
bool GoOn(const VObj::CArray<int32_t>& columns, PIX* down, const VObj::CInterval& heights) {
    const auto goesOn = [&](int32_t x) { return HasLine(down, {x, heights.begin, x, heights.end}); };
    return std::ranges::count_if(columns, goesOn) * 2 > std::ssize(columns);
}

/// Whether several lines run from one side to the other.
bool HasLinesAcross(const VObj::CArray<int32_t>& rows, PIX* across) {
    constexpr std::ptrdiff_t fewest = 3;
    return std::ranges::count_if(rows, [=](int32_t row) {
               return HasLine(across, {0, row, pixGetWidth(across), row});
           }) >= fewest;
}

/// Whether texts stand in more columns than lines divide, as the highest row tells: then their places tell the table.
/// Where many rows stand between two lines, these show the columns between the lines as well.
bool HasOpenColumns(const CTableGrid& grid, PIX* text, int32_t resolution) {
    VObj::CInterval highest;
    for (std::size_t i = 1; i < grid.rows.size(); ++i) {
        const VObj::CInterval row{grid.rows[i - 1], grid.rows[i]};
        highest = row.end - row.begin > highest.end - highest.begin ? row : highest;
    }
    const CPix row = Cut(text, {0, highest.begin, pixGetWidth(text), highest.end});
    const VObj::CArray<VObj::CRect> letters = FindShapes(row.get());
    constexpr int32_t manyLetters = 16;  // with the room between rows
    if (highest.end - highest.begin > manyLetters * MeasureLetters(letters)) {
        return false;
    }
    VObj::CArray<int32_t> sides = grid.columns;
    sides.push_back(pixGetWidth(text));
    int32_t left = 0;
    return std::ranges::any_of(sides, [&](int32_t right) {
        VObj::CArray<VObj::CInterval> spans;
        for (const VObj::CRect& letter : letters) {
            if (letter.left >= left && letter.right <= right) {
                spans.push_back({letter.left, letter.right});
            }
        }
        left = right;
        return !FindGaps(std::move(spans), resolution / 8).empty();
    });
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

VObj::CArray<CShortLine> FindShortLinesDown(PIX* linesDown, PIX* ink, int32_t thickest) {
    VObj::CArray<CShortLine> lines;
    for (const VObj::CRect& line : FindShapes(linesDown)) {
        if (Width(line) < thickest && IsEvenLine(ink, line)) {
            lines.push_back({(line.left + line.right) / 2, {line.top, line.bottom}});
        }
    }
    return lines;
}

/// Adds the lines between the cells of a single row: they begin and end at the lines above and below it.
void AddLinesOfRows(VObj::CArray<int32_t>& columns, const VObj::CArray<CShortLine>& drawn, PIX* linesAcross,
                    int32_t nearest) {
    constexpr int32_t tolerance = 4;
    for (const auto& [place, ends] : drawn) {
        const auto meetsLine = [&, x = place](int32_t y) {
            const VObj::CRect end{x - tolerance, y - tolerance, x + tolerance, y + tolerance};
            return !FindInked(linesAcross, end).IsEmpty();
        };
        const bool isNew =
            std::ranges::none_of(columns, [&, x = place](int32_t line) { return std::abs(line - x) < nearest; });
        if (isNew && meetsLine(ends.begin) && meetsLine(ends.end)) {
            columns.push_back(place);
        }
    }
    std::ranges::sort(columns);
}

/// Lines of one row that the texts of others go over would cut these. Where a file tells the words, those from one of
/// some rows to another stay.
void DropCrossedLines(VObj::CArray<CShortLine>& lines, const VObj::CArray<VObj::CRect>& words,
                      const VObj::CArray<int32_t>& rows, int32_t nearest) {
    const auto isAtRow = [&](int32_t y) {
        return std::ranges::any_of(rows, [=](int32_t row) { return std::abs(row - y) < nearest; });
    };
    std::erase_if(lines, [&](const CShortLine& line) {
        return !(isAtRow(line.ends.begin) && isAtRow(line.ends.end)) &&
               std::ranges::any_of(
                   words, [&](const VObj::CRect& word) { return word.left < line.place && word.right > line.place; });
    });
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

/// Where lines between columns begin below the top of their row, the names of several columns stand above them.
void AddRowsOfNames(CTableGrid& grid, PIX* linesDown, int32_t nearest) {
    constexpr std::ptrdiff_t fewest = 2;
    VObj::CArray<int32_t> begins;
    for (const VObj::CRect& line : FindShapes(linesDown)) {
        const auto isNear = [&](int32_t row) { return std::abs(line.top - row) < 2 * nearest; };  // no text fits there
        const auto next = std::ranges::upper_bound(grid.rows, line.top);
        if (Width(line) < nearest && next != grid.rows.begin() && next != grid.rows.end() &&
            line.bottom > *next - nearest && std::ranges::none_of(grid.rows, isNear)) {
            begins.push_back(line.top);
        }
    }
    std::ranges::sort(begins);
    for (auto begin = begins.begin(); begin != begins.end();) {
        const auto end = std::ranges::upper_bound(begins, *begin + nearest / 2);
        if (end - begin >= fewest) {
            grid.rows.push_back(*begin);
        }
        begin = end;
    }
    std::ranges::sort(grid.rows);
}

/// Adds the pieces that a scan has left of lines between rows, which elsewhere would be too short for any.
void AddPieces(const CTableGrid& grid, PIX* ink, int32_t resolution, PIX* drawn) {
    constexpr int32_t tolerance = 3;
    const CPix pieces = FindBricks(ink, resolution / 7, 1);
    for (const int32_t row : grid.rows) {
        const VObj::CRect line = Common({0, row - tolerance, pixGetWidth(ink), row + tolerance + 1}, BoundsOf(ink));
        pixRasterop(drawn, line.left, line.top, Width(line), Height(line), PIX_SRC | PIX_DST, pieces.get(), line.left,
                    line.top);
    }
}

/// Of pale lines the scan leaves pieces, thinner than letters.
CPix WithoutLines(PIX* region, PIX* across, PIX* down) {
    constexpr int32_t thickest = 3;
    const CPix text = Checked(pixSubtract(nullptr, region, across));
    pixSubtract(text.get(), text.get(), down);
    return Checked(pixSelectBySize(text.get(), thickest, thickest, 8, L_SELECT_IF_BOTH, L_SELECT_IF_GT, nullptr));
}

/// Removes the lines that are drawn below words and go no further than these: several in a row of cells would seem to
/// divide it.
void RemoveUnderlines(PIX* text, int32_t resolution, PIX* drawn) {
    const int32_t near = resolution / 12;
    for (const VObj::CRect& line : FindShapes(drawn)) {
        const CPix above =
            Height(line) < near / 2 ? Cut(text, {line.left, line.top - near, line.right, line.top}) : CPix();
        if (above == nullptr) {
            continue;
        }
        VObj::CArray<VObj::CInterval> spans{{0, 1}, {Width(line) - 1, Width(line)}};
        for (const VObj::CRect& letter : FindShapes(above.get())) {
            spans.push_back({letter.left, letter.right});
        }
        if (FindGaps(std::move(spans), near).empty()) {
            Fill(drawn, line, PIX_CLR);
        }
    }
}

VObj::CArray<VObj::CRect> FindWords(PIX* text) {
    const int32_t letter = std::max(MeasureLetters(FindShapes(text)), 4);
    const CPix joined = Checked(pixCloseSafeBrick(nullptr, text, letter * 3 / 2, letter / 2));
    VObj::CArray<VObj::CRect> words = FindShapes(joined.get());
    std::erase_if(words, [=](const VObj::CRect& word) { return Height(word) < letter / 2; });
    return words;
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
void JoinHeadsWithColumns(CTableGrid& grid, const VObj::CArray<VObj::CRect>& words) {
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

/// Adds the lines between columns that are drawn in the head only: no text below crosses them, and there are some at
/// both sides.
void AddLinesOfHead(CTableGrid& grid, const VObj::CArray<CShortLine>& drawn, const VObj::CArray<VObj::CRect>& words,
                    int32_t nearest) {
    constexpr std::ptrdiff_t fewest = 3;
    for (const auto& [place, ends] : drawn) {
        const auto isNear = [&](int32_t line) { return std::abs(line - place) < nearest; };
        const auto isCrossed = [&](const VObj::CRect& word) {
            return word.left < place && word.right > place && word.top > ends.end - nearest;
        };
        const auto row = std::ranges::lower_bound(grid.rows, ends.begin - nearest);
        const bool divides = row != grid.rows.end() && row + 1 != grid.rows.end() && *(row + 1) < ends.end + nearest;
        if (!divides || std::ranges::any_of(grid.columns, isNear) || std::ranges::any_of(words, isCrossed)) {
            continue;
        }
        CTableGrid divided = grid;
        const auto column = divided.columns.insert(std::ranges::upper_bound(divided.columns, place), place);
        const auto index = static_cast<std::size_t>(column - divided.columns.begin());
        CTableGrid lines = divided;
        DivideRows(lines, words);  // there may be no others below the head
        if (index > 0 && index + 1 < divided.columns.size() && CountDivided(lines, words, index) >= fewest) {
            grid = std::move(divided);
            grid.hasLines = false;  // the other rows may have some, which are looked for
        }
    }
}

/// Lines between texts have to be as far from the edge of their table as this.
int32_t GetMargin(int32_t resolution) {
    return std::max(resolution / 30, 2);
}

/// Divides a table where its words leave room, unless lines do so.
void DivideByWords(CTableGrid& grid, const VObj::CArray<VObj::CRect>& words, int32_t width, int32_t resolution) {
    const bool areColumnsDrawn = grid.columns.size() > 2;
    if (!areColumnsDrawn) {
        VObj::CArray<VObj::CInterval> columns;
        std::ranges::transform(words, std::back_inserter(columns), [](const VObj::CRect& word) {
            return VObj::CInterval{word.left, word.right};
        });
        grid.columns = Framed(FindGaps(std::move(columns), resolution / 12), width, GetMargin(resolution));
    }
    CTableGrid divided = grid;
    DivideRows(divided, words);
    if (grid.rows.size() == 2 || AreRows(divided, words)) {
        grid = std::move(divided);
    }
    if (!areColumnsDrawn) {
        JoinHeadsWithColumns(grid, words);
    }
}

/// Pale lines may be broken at the same height, so that one table seems to be two: the second begins where the first
/// ends, and has the same sides.
void JoinPartsOfTables(VObj::CArray<VObj::CRect>& places, int32_t nearest) {
    std::ranges::sort(places, {}, &VObj::CRect::top);
    for (auto place = places.begin(); place != places.end(); ++place) {
        const auto goesOn = [&](const VObj::CRect& next) {
            return std::abs(next.top - place->bottom) < nearest && std::abs(next.left - place->left) < nearest &&
                   std::abs(next.right - place->right) < nearest;
        };
        for (auto next = std::find_if(place + 1, places.end(), goesOn); next != places.end();
             next = std::find_if(place + 1, places.end(), goesOn)) {
            *place = Joined(*place, *next);
            places.erase(next);
        }
    }
}

/// Where the lines of a page meet, they may be those of a table.
class CLinedTableFinder {
public:
    CLinedTableFinder(const CStraightPage& searchedPage, const VObj::CArray<VObj::CRect>& photos,
                      const Lorvane::CTableAnalysisParams& parameters, bool mayHaveDrawings)
        : page(searchedPage.pix),
          darkGrounds(searchedPage.invertedZones),
          resolution(searchedPage.resolution),
          params(parameters),
          hasDrawings(mayHaveDrawings),
          grounds(FindLinesOfGrounds(searchedPage)),
          binary(Checked(pixOr(nullptr, AddFaintLines(page, resolution).get(), grounds.between.get()))),
          lines(FindAllLines(photos)) {}

    CLinedTables Find() {
        const VObj::CArray<VObj::CRect> places = FindPlaces();
        for (VObj::CRect place : places) {
            constexpr int32_t margin = 4;
            const VObj::CRect ground{place.left, place.bottom, place.right, FindEndOfGround(place)};
            const auto isOver = [&](const VObj::CRect& other) { return !Common(other, ground).IsEmpty(); };
            if (std::ranges::none_of(places, isOver)) {  // it may be the head of another table
                place.bottom = ground.bottom;
            }
            AddTable(Common(Widened(place, margin, margin), BoundsOf(binary.get())), margin);
        }
        found.boxes = FindBoxesInRows();
        if (!hasDrawings) {
            found.loneBoxes = FindLoneBoxes();
        }
        return std::move(found);
    }

private:
    const CPagePix& page;
    const VObj::CArray<VObj::CRect>& darkGrounds;
    const int32_t resolution;
    const Lorvane::CTableAnalysisParams& params;
    const bool hasDrawings;
    const CLinesOfGrounds grounds;
    /// With all lines.
    const CPix binary;
    const CPix lines;
    CLinedTables found;

    /// Those that slope a little go from one row of pixels to the next.
    CPix FindLinesAcross(PIX* drawn) const {
        const CPix thick = Checked(pixDilateBrick(nullptr, drawn, 1, 3));
        CPix across = FindBricks(thick.get(), resolution * 2 / 5, 1);
        pixAnd(across.get(), across.get(), drawn);
        return across;
    }
    /// They may stand beside a single line of text.
    CPix FindLinesDown(PIX* drawn) const { return FindBricks(drawn, 1, resolution / 7); }
    CPix FindAllLines(const VObj::CArray<VObj::CRect>& photos) const {
        const int32_t edge = resolution / 75;
        for (PIX* const drawn : {binary.get(), grounds.edges.get()}) {
            std::ranges::for_each(photos,
                                  [=](const VObj::CRect& photo) { Fill(drawn, Widened(photo, edge, edge), PIX_CLR); });
        }
        const CPix all = FindLinesAcross(binary.get());
        pixOr(all.get(), all.get(), FindLinesDown(binary.get()).get());
        return Checked(pixCloseSafeBrick(nullptr, all.get(), 5, 5));
    }

    /// Whether lines only run along the sides of the page, as where a scanner has seen more than the paper. The boxes
    /// and tables between them have lines of their own.
    bool IsRim(const VObj::CRect& place, PIX* drawn) const {
        const VObj::CRect sheet = BoundsOf(drawn);
        const VObj::CRect inside = Widened(sheet, -Width(sheet) / 8, -Height(sheet) / 8);
        return 2 * Width(place) > Width(sheet) && 2 * Height(place) > Height(sheet) &&
               FindInked(CutShape(drawn, place).get(), Moved(inside, -place.left, -place.top)).IsEmpty();
    }

    VObj::CArray<VObj::CRect> FindPlaces() const {
        // Dark cells are drawn a little apart from the rows below.
        const CPix together = Checked(pixCloseSafeBrick(nullptr, lines.get(), 1, resolution / 20));
        VObj::CArray<VObj::CRect> places = FindShapes(together.get());
        std::erase_if(places, [&](const VObj::CRect& place) {
            return Width(place) < resolution / 2 || Height(place) < resolution / 5 || IsRim(place, together.get());
        });
        JoinPartsOfTables(places, resolution / 20);
        return places;
    }

    /// How light most of a place is.
    int32_t MeasureGround(const VObj::CRect& place) const {
        l_uint32 usual = 255;
        pixGetRankValue(Cut(page.gray.get(), place).get(), 1, 0.5f, &usual);
        return static_cast<int32_t>(usual);
    }

    /// Where a ground ends that follows the last line of a table, as wide as this and one text high: it has the sums.
    int32_t FindEndOfGround(const VObj::CRect& place) const {
        const int32_t tolerance = resolution / 20;
        const VObj::CRect below = Common({place.left - tolerance, place.bottom + resolution / 10,
                                          place.right + tolerance, place.bottom + resolution / 4},
                                         BoundsOf(binary.get()));
        const CPix edges = below.IsEmpty() ? CPix() : FindLinesAcross(Cut(grounds.edges.get(), below).get());
        const auto measure = [&](int32_t top, int32_t bottom) {
            return MeasureGround({place.left, top, place.right, bottom});
        };
        for (const VObj::CRect& edge : edges != nullptr ? FindShapes(edges.get()) : VObj::CArray<VObj::CRect>()) {
            constexpr int32_t faintest = 8;
            const int32_t end = below.top + edge.bottom;
            if (5 * Width(edge) > 4 * Width(place) && Width(edge) < Width(below) &&
                measure(place.bottom + 2, end - 4) + faintest < measure(end + 2, end + tolerance)) {
                return end;
            }
        }
        return place.bottom;
    }

    /// Whether short lines in a place divide bars of a chart: each bar elsewhere, into parts with tints of their own.
    /// Boxes to fill in are as light as the paper, or all have one tint.
    bool DivideBars(const VObj::CArray<CShortLine>& drawn, const VObj::CRect& place) const {
        constexpr std::size_t fewest = 3;
        constexpr int32_t faintest = 12;
        const int32_t paper = MeasureGround(BoundsOf(binary.get()));
        VObj::CArray<int32_t> ends;
        for (const CShortLine& line : drawn) {
            const int32_t near = resolution / 50;
            const int32_t far = resolution / 10;
            const VObj::CRect at =
                Moved({line.place, line.ends.begin + near, line.place, line.ends.end - near}, place.left, place.top);
            const int32_t left = MeasureGround({at.left - far, at.top, at.left - near, at.bottom});
            const int32_t right = MeasureGround({at.right + near, at.top, at.right + far, at.bottom});
            if (std::max(left, right) + faintest < paper && std::abs(left - right) > faintest) {
                ends.push_back(line.place);
            }
        }
        std::ranges::sort(ends);
        DropSecondLines(ends, resolution / 20);  // pieces of a line between tinted columns
        return ends.size() >= fewest;
    }

    /// Whether lines only go around one part of the page, maybe several times. What stands in there has its own.
    bool IsFrame(PIX* drawn) const {
        const int32_t widest = resolution / 5;
        const int32_t gap = resolution / 20 | 1;  // colours may end the lines of cells before the edge of their table
        const CPix paper = Checked(pixCloseSafeBrick(nullptr, drawn, gap, gap));
        pixInvert(paper.get(), paper.get());
        const VObj::CRect place = BoundsOf(drawn);
        return std::ranges::any_of(FindShapes(paper.get(), 4), [&](const VObj::CRect& part) {
            return Widened(place, -1, -1).IncludesRect(part) && Widened(part, widest, widest).IncludesRect(place);
        });
    }

    /// Whether there is nothing but a line between two boxes, which may be a thick or a double one.
    bool ShareLine(const VObj::CRect& one, const VObj::CRect& other) const {
        const VObj::CRect common{std::max(one.left, other.left), std::max(one.top, other.top),
                                 std::min(one.right, other.right), std::min(one.bottom, other.bottom)};
        const auto [apart, length] = std::minmax({Width(common), Height(common)});
        const int32_t thickest = resolution / 12;
        if (one == other || length < thickest || -apart > thickest) {
            return false;
        }
        const VObj::CPoint middle = MiddleOf(common);
        const VObj::CRect between = Width(common) > Height(common)
                                        ? VObj::CRect{common.left, middle.y, common.right, middle.y + 1}
                                        : VObj::CRect{middle.x, common.top, middle.x + 1, common.bottom};
        return apart >= 0 || GetBlackShare(Cut(lines.get(), between).get()) > 0.5f;
    }

    /// Large enough for a word.
    VObj::CArray<VObj::CRect> FindLoneBoxes() const {
        const CPix paper = Checked(pixInvert(nullptr, lines.get()));
        VObj::CArray<VObj::CRect> boxes = FindShapes(paper.get(), 4);
        std::erase_if(boxes, [&](const VObj::CRect& box) {
            const auto& [left, top, right, bottom] = box;
            return Width(box) < resolution / 4 || Height(box) < resolution / 8 ||
                   !Widened(BoundsOf(paper.get()), -1, -1).IncludesRect(box) ||
                   !HasLine(lines.get(), {left, top, right, top}) ||
                   !HasLine(lines.get(), {left, bottom, right, bottom}) ||
                   !HasLine(lines.get(), {left, top, left, bottom}) ||
                   !HasLine(lines.get(), {right, top, right, bottom});
        });
        constexpr std::size_t most = 1000;  // no form has more, and each is compared with all others
        if (boxes.size() > most) {
            return {};
        }
        const VObj::CArray<VObj::CRect> all = boxes;
        std::erase_if(boxes, [&](const VObj::CRect& box) {
            return std::ranges::any_of(all, [&](const VObj::CRect& other) { return ShareLine(box, other); });
        });
        return boxes.size() == all.size() ? boxes : VObj::CArray<VObj::CRect>();  // or some cells of a table
    }

    /// Those that begin and end at the height of another one. Their corners may be round. Dark ones may be the heads of
    /// tables.
    VObj::CArray<VObj::CRect> FindBoxesInRows() const {
        const int32_t tolerance = resolution / 20;
        const CPix drawn = Checked(pixOr(nullptr, binary.get(), lines.get()));
        VObj::CArray<VObj::CRect> boxes = FindShapes(drawn.get());
        std::erase_if(boxes, [&](const VObj::CRect& shape) {
            const auto isDark = [&](const VObj::CRect& ground) { return CoversMost(ground, shape); };
            return Width(shape) < resolution / 2 || Height(shape) < resolution / 5 ||
                   std::ranges::any_of(darkGrounds, isDark) || !IsFrame(CutShape(drawn.get(), shape).get());
        });
        const VObj::CArray<VObj::CRect> all = boxes;
        std::erase_if(boxes, [&](const VObj::CRect& box) {
            return std::ranges::none_of(all, [&](const VObj::CRect& other) {
                return other != box && std::abs(other.top - box.top) < tolerance &&
                       std::abs(other.bottom - box.bottom) < tolerance;
            });
        });
        return boxes;
    }

    /// A row may end with its ground, where a pale line isn't seen.
    void AddEdgesOfGrounds(CTableGrid& grid, const VObj::CRect& place, PIX* drawn) const {
        const CPix edges = FindLinesAcross(Cut(grounds.edges.get(), place).get());
        std::ranges::copy(FindLines(edges.get(), EWay::Across), std::back_inserter(grid.rows));
        std::ranges::sort(grid.rows);
        DropSecondLines(grid.rows, resolution / 20);
        pixOr(drawn, drawn, edges.get());
    }

    /// Whether there is nothing but lines, and room for words between them. Charts have curves or bars.
    bool IsToFillIn(const CTableGrid& grid, PIX* text) const {
        const auto getRoom = [](const VObj::CArray<int32_t>& edges) {
            return (edges.back() - edges.front()) / static_cast<int32_t>(edges.size() - 1);
        };
        return getRoom(grid.columns) > resolution / 2 && getRoom(grid.rows) > resolution / 10 &&
               FindInked(text, BoundsOf(text)).IsEmpty();
    }

    /// The place has a margin around its lines.
    void AddTable(const VObj::CRect& place, int32_t margin) {
        const CPix drawn = Cut(lines.get(), place);
        if (IsFrame(drawn.get())) {
            return;
        }
        // Tints and other lines may break them.
        CPix across = FindLinesAcross(drawn.get());
        const CPix down = FindLinesDown(drawn.get());
        const CPix region = Cut(binary.get(), place);
        const CPix text = WithoutLines(region.get(), across.get(), down.get());
        if (!hasDrawings) {  // scans have pieces of other lines
            RemoveUnderlines(text.get(), resolution, drawn.get());
            across = FindLinesAcross(drawn.get());
        }
        CTableGrid grid{FindLines(down.get(), EWay::Down), FindLines(across.get(), EWay::Across), {}};
        VObj::CArray<CShortLine> shortLines =
            FindShortLinesDown(down.get(), Cut(page.binary.get(), place).get(), resolution / 20);
        AddShortLines(grid.columns, grid.rows, shortLines, resolution / 20);  // some rows have columns of their own
        if (hasDrawings) {                                                    // worn lines are no shorter ones
            DropSecondLines(grid.columns, resolution / 20);
            DropSecondLines(grid.rows, resolution / 20);
        } else {
            DropShorterLines(grid.columns, down.get(), EWay::Down, resolution / 20);
            DropShorterLines(grid.rows, across.get(), EWay::Across, resolution / 20);
        }
        const VObj::CInterval ends{margin, Height(place) - margin};
        if (grid.columns.size() > 2 &&
            (grid.rows.size() == 1 ||  // the row goes on overleaf
             (grid.rows.size() == 2 && (GoOn(grid.columns, down.get(), {ends.begin, grid.rows.front()}) ||
                                        GoOn(grid.columns, down.get(), {grid.rows.back(), ends.end}))))) {
            AddOpenSides(grid.rows, ends, resolution / 5);
        }
        const bool isClosed = !grid.columns.empty() && grid.columns.front() < margin + resolution / 20 &&
                              grid.columns.back() > Width(place) - margin - resolution / 20;
        // There may be a single one between two columns.
        if (!grid.columns.empty() && HasLinesAcross(grid.rows, across.get()) &&
            !HasOpenColumns(grid, text.get(), resolution)) {
            AddOpenSides(grid.columns, {margin, Width(place) - margin}, resolution / 5);
        }
        // Less is a frame, a line between columns, the edges of a book. But lines across a frame may divide rows whose
        // columns only the texts tell.
        if (grid.rows.size() < 2 ||
            (grid.columns.size() < 3 && (grid.columns.size() < 2 || !HasLinesAcross(grid.rows, across.get())))) {
            return;
        }
        if (grid.rows.size() == 2 && !AreFields(grid, text.get(), resolution, hasDrawings || !isClosed)) {
            return;
        }
        if (CountLetters(region.get(), resolution) < static_cast<int32_t>(grid.columns.size()) &&
            !IsToFillIn(grid, text.get())) {
            found.withoutLetters.push_back(Moved(grid.GetRect(), place.left, place.top));
            return;
        }
        AddEdgesOfGrounds(grid, place, drawn.get());
        AddShortLinesAcross(grid, across.get(), resolution / 20);
        AddRowsOfNames(grid, down.get(), resolution / 20);
        AddOpenSides(grid.columns, {margin, Width(place) - margin}, resolution / 5);
        AddOpenSides(grid.rows, {margin, Height(place) - margin}, resolution / 5);
        const VObj::CArray<VObj::CRect> words = FindWords(text.get());
        AddLinesOfHead(grid, shortLines, words, resolution / 20);
        const bool isPaper = Widened(place, resolution / 10, resolution / 10).IncludesRect(BoundsOf(binary.get()));
        const bool isSmall = Width(grid.GetRect()) <= 2 * resolution;  // it may be a picture
        AddPieces(grid, region.get(), resolution, drawn.get());
        const auto findSpans = [&] { return FindSpans(grid, drawn.get(), text.get(), resolution / 12); };
        grid.spans = findSpans();
        const bool isDrawing =
            hasDrawings && grid.columns.size() > 2 &&
            (DivideBars(shortLines, place) || IsDrawnGrid(grid, Cut(page.binary.get(), place).get(), resolution));
        if (!isPaper && !isSmall && !isDrawing) {  // whose lines would make it a table
            if (grid.columns.size() > 2) {
                DropCrossedLines(shortLines, words, hasDrawings ? VObj::CArray<int32_t>() : grid.rows, resolution / 20);
            }
            AddLinesOfRows(grid.columns, shortLines, across.get(), resolution / 20);
            grid.spans = findSpans();
        }
        if (params.singleLineTables) {
            DivideRows(grid, words);
        }
        Move(grid, place.left, place.top);
        grid.hasGrounds = !FindInked(grounds.between.get(), place).IsEmpty();
        found.tables.push_back(std::move(grid));
    }
};

}  // namespace

CLinedTables FindLinedTables(const CStraightPage& page, const VObj::CArray<VObj::CRect>& photos,
                             const Lorvane::CTableAnalysisParams& params, bool hasDrawings) {
    return CLinedTableFinder(page, photos, params, hasDrawings).Find();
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
    const int32_t least = GetMargin(resolution);
    CTableGrid grid{Framed(FindLines(down.get(), EWay::Down), Width(place), least),
                    Framed(FindLines(across.get(), EWay::Across), Height(place), least),
                    {}};
    const CPix text = WithoutLines(region.get(), across.get(), down.get());
    const bool isLined = grid.columns.size() > 2 && grid.rows.size() > 2;
    grid.hasLines = grid.columns.size() > 2 || grid.rows.size() > 2;
    if (isLined || params.splitBySeparators) {
        const CPix drawn = Checked(pixOr(nullptr, across.get(), down.get()));
        grid.spans = FindSpans(grid, drawn.get(), text.get(), resolution / 12);
        if (params.singleLineTables) {
            DivideRows(grid, FindWords(text.get()));
        }
    } else {
        DivideByWords(grid, FindWords(text.get()), Width(place), resolution);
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
