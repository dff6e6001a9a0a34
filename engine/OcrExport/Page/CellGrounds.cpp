#include "OcrExport/Page/Grounds.h"

#include "OcrExport/Page/LettersOnGround.h"
#include "OcrExport/Page/PageColors.h"
#include "OcrExport/Page/Tables.h"
#include "Text/Colors.h"

#include <map>

/// The grounds of cells.
namespace OcrExport {

namespace {

using Kavari::CBlockColor;
using TextLayout::GetDistance;
using VObj::CRect;

/// Tells the grounds of a table's cells from the paper beside it, which is never quite white and rarely the same on
/// both sides: scans have shadows.
class CTableGrounds {
public:
    CTableGrounds(const CPageColors& pageColors, const CPage& ofPage, const CRect& ofTable)
        : colors(pageColors), page(ofPage), table(ofTable) {}

    /// What a cell shows beside its letters.
    struct CSeen {
        CBlockColor color;
        CBlockColor paper;
        /// Whether it is certainly printed.
        bool isGround = false;

        int32_t GetContrast() const { return paper.Luminance() - color.Luminance(); }
    };
    CSeen See(const CRect& cell) const {
        const int32_t edge =  // white lines may lie between cells
            std::min({page.resolution / 25, (cell.right - cell.left) / 6, (cell.bottom - cell.top) / 6});
        const CRect inside{cell.left + edge, cell.top + edge, cell.right - edge, cell.bottom - edge};
        const CBlockColor seen = colors.GetGround(inside, 24, 12);
        const CBlockColor paper = GetPaper(inside);
        const CBlockColor ground = SeeOnWhite(seen, paper);
        // No marker and no shadow is that dark. Rows without lines may reach further than the bar behind their texts.
        const bool isDark = 2 * seen.Luminance() < paper.Luminance();
        constexpr int32_t strongTint = 60;  // no shadow has one
        const auto isPrinted = [&] {
            return TextLayout::GetTint(ground) >= strongTint || EndsSharply(inside, seen, paper);
        };
        return {seen, paper, IsOnPaper(seen, paper) && (isDark || (SurroundsText(inside, seen) && isPrinted()))};
    }

    bool HasColor(const CRect& cell, CBlockColor color) const {
        bool isSeen = false;
        ForEachSample(cell, 48, 12, [&](int32_t x, int32_t y) {
            isSeen = isSeen || GetDistance(colors.Get(x, y), color) < OtherColor;
        });
        return isSeen;
    }

    /// Whether a picture that stands among the texts of a table lies on a cell: its colours are no ground.
    bool IsBehindPicture(const CRect& cell) const {
        const int32_t x = (cell.left + cell.right) / 2;
        const int32_t y = (cell.top + cell.bottom) / 2;
        return std::ranges::any_of(page.blocks, [&](const CBlock& block) {
            return block.content == EContent::Picture && Touches(block.rect, {x, y, x + 1, y + 1});
        });
    }

private:
    const CPageColors& colors;
    const CPage& page;
    const CRect table;
    /// What was seen at each height of the page, by x: all cells of a shaded column look for the same ends.
    mutable std::map<int32_t, VObj::CArray<VObj::COptional<CBlockColor>>> columns;
    /// The papers at the left and at the right, by the top and the bottom of cells: those of a row have the same ones.
    mutable std::map<std::pair<int32_t, int32_t>, std::pair<CBlockColor, CBlockColor>> papers;

    /// A marker covers letters, a ground also what is above and below them, as far as letters don't stand there.
    bool SurroundsText(const CRect& inside, CBlockColor ground) const {
        constexpr int32_t tolerated = 12;
        constexpr int32_t size = 5;
        constexpr int32_t count = 10;
        int32_t filled = 0;
        for (const int32_t y : {inside.top, inside.bottom - size}) {
            ForEachSample({inside.left, y, inside.right, y + size}, count, 1, [&](int32_t x, int32_t) {
                filled +=
                    GetDistance(colors.GetUsual({x, y, x + size, y + size}, size, size), ground) <= tolerated ? 1 : 0;
            });
        }
        return filled * 5 >= 2 * count * 3;
    }

    /// A shadow ends little by little.
    bool EndsSharply(const CRect& inside, CBlockColor ground, CBlockColor paper) const {
        constexpr int32_t count = 7;
        int32_t sharp = 0;
        ForEachSample(inside, count, 1, [&](int32_t x, int32_t) {
            for (const auto& [from, step] : {std::pair(inside.top, -2), std::pair(inside.bottom, 2)}) {
                sharp += GetWidthOfEnd(x, from, step, ground, paper) <= page.resolution / 16 ? 1 : 0;
            }
        });
        return sharp > count;
    }

    /// How far it is from the last place with a ground, or anything darker, to the first one without.
    int32_t GetWidthOfEnd(int32_t x, int32_t from, int32_t step, CBlockColor ground, CBlockColor paper) const {
        const int32_t reach = page.resolution / 50;
        auto& column = columns.try_emplace(x, static_cast<std::size_t>(page.size.height)).first->second;
        int32_t last = from;
        for (int32_t y = from; y >= 0 && y < page.size.height; y += step) {
            VObj::COptional<CBlockColor>& known = column[static_cast<std::size_t>(y)];
            if (!known) {
                known = colors.GetUsual({x - reach, y - 1, x + reach, y + 2}, 12, 3);
            }
            const CBlockColor seen = *known;
            if (IsGround(seen, paper, ground) || seen.Luminance() > paper.Luminance()) {
                return std::abs(y - last);
            }
            if (IsGround(seen, ground, paper) || seen.Luminance() < ground.Luminance()) {
                last = y;
            }
        }
        return page.size.height;
    }

    /// The lightest that lies beside the table at the height of a cell, or right above or below that: grounds may reach
    /// further than its texts, and to the edges of the page.
    CBlockColor GetPaperBeside(const CRect& cell, int32_t from, int32_t step) const {
        const int32_t height = cell.bottom - cell.top;
        CBlockColor lightest = Kavari::BlackColor;
        for (int32_t x = from + step; x >= 0 && x < page.size.width && std::abs(x - from) < 2 * page.resolution;
             x += step) {
            for (const int32_t top : {cell.top - height, cell.top, cell.bottom}) {
                const CBlockColor seen = colors.GetUsual({x, top, x + 1, top + height}, 1, 12);
                lightest = seen.Luminance() > lightest.Luminance() ? seen : lightest;
            }
        }
        return lightest;
    }

    CBlockColor GetPaper(const CRect& cell) const {
        const int32_t step = std::max(page.resolution / 20, 1);
        const auto [known, isNew] = papers.try_emplace({cell.top, cell.bottom});
        if (isNew) {
            known->second = {GetPaperBeside(cell, table.left, -step), GetPaperBeside(cell, table.right, step)};
        }
        auto [left, right] = known->second;
        if (left == Kavari::BlackColor || right == Kavari::BlackColor) {  // the table reaches the page's edge
            left = right = std::max(left, right);
        }
        if (left == Kavari::BlackColor) {  // or both edges
            const auto getUsual = [&](int32_t top) {
                return colors.GetUsual({table.left, top, table.right, top + 2 * step}, 60, 4);
            };
            left = right = std::max(getUsual(table.top - 2 * step), getUsual(table.bottom),
                                    [](auto above, auto below) { return above.Luminance() < below.Luminance(); });
        }
        const int32_t width = std::max(table.right - table.left, 1);
        const int32_t place = std::clamp((cell.left + cell.right) / 2 - table.left, 0, width);
        const auto mix = [&](int32_t a, int32_t b) { return static_cast<uint8_t>(a + (b - a) * place / width); };
        return CBlockColor::FromChannels(mix(left.Red(), right.Red()), mix(left.Green(), right.Green()),
                                         mix(left.Blue(), right.Blue()));
    }
};

/// Whether cells have a part of an edge in common.
bool AreBeside(const CTableCell& cell, const CTableCell& other) {
    const CRect& grid = cell.grid;
    return Touches({grid.left - 1, grid.top, grid.right + 1, grid.bottom}, other.grid) ||
           Touches({grid.left, grid.top - 1, grid.right, grid.bottom + 1}, other.grid);
}

/// The grounds of a table's cells. One goes on from cell to cell with the same colour, also where letters fill one, or
/// where it is so pale that it would not be told from a shadow by itself. Pale ones may be shadows, too, and don't lead
/// to others.
VObj::CArray<CBlockColor> FindGrounds(const CTableGrounds& grounds, const CBlock& table) {
    constexpr int32_t palest = 5;
    constexpr int32_t clear = 12;
    constexpr int32_t same = 3;
    constexpr int32_t alike = 8;
    VObj::CArray<CTableGrounds::CSeen> seen;
    for (const CTableCell& cell : table.cells) {
        const bool isText = cell.content.content == EContent::Text && !grounds.IsBehindPicture(cell.content.rect);
        seen.push_back(isText ? grounds.See(cell.content.rect) : CTableGrounds::CSeen());
    }
    VObj::CArray<CBlockColor> found(seen.size(), Kavari::NoColor);
    VObj::CArray<std::size_t> next;
    const auto add = [&](std::size_t cell, CBlockColor ground) {
        found[cell] = ground;
        next.push_back(cell);
    };
    const auto getOwn = [&](std::size_t cell) { return SeeOnWhite(seen[cell].color, seen[cell].paper); };
    const auto goOn = [&](std::size_t from, bool isClear) {
        for (std::size_t to = 0; to < seen.size(); ++to) {
            const int32_t difference = GetDistance(seen[from].color, seen[to].color);
            const bool isSame = difference <= same;
            const bool isPart =
                seen[to].isGround ? isSame : isClear && difference <= alike && seen[to].GetContrast() >= palest;
            if (isPart && found[to] == Kavari::NoColor && AreBeside(table.cells[from], table.cells[to])) {
                add(to, isSame ? found[from] : getOwn(to));
            }
        }
    };
    for (const bool isClear : {true, false}) {
        for (std::size_t first = 0; first < seen.size(); ++first) {
            if (seen[first].isGround && found[first] == Kavari::NoColor &&
                (seen[first].GetContrast() >= clear) == isClear) {
                add(first, getOwn(first));
            }
            while (!next.empty()) {
                const std::size_t from = next.back();
                next.pop_back();
                goOn(from, isClear);
            }
        }
    }
    return found;
}

/// Where the bar behind a cell's text begins, if that is within the cell and goes on to its end; otherwise the cell's
/// left edge.
int32_t FindBeginOfBar(const CPageColors& colors, const CPage& page, CBlockColor ofDoubts, const CTableCell& cell) {
    const CRect& place = cell.content.rect;
    const CBlockColor ground = FindGround(cell.content.paragraphs, ofDoubts);
    if (ground == Kavari::NoColor || cell.content.paragraphs.size() != 1) {
        return place.left;
    }
    constexpr int32_t tolerated = 16;
    const CRect& line = cell.content.paragraphs.front().lines.front().rect;
    const int32_t step = std::max(page.resolution / 100, 1);
    const auto isOnBar = [&](int32_t left, int32_t right) {
        return GetDistance(colors.GetUsual({left, line.top, right, line.bottom}, 8, 8), ground) <= tolerated;
    };
    int32_t begin = line.left;
    while (begin > place.left && isOnBar(begin - step, begin)) {
        begin -= step;
    }
    const bool isInside = begin < line.left && begin > place.left + page.resolution / 6;
    return isInside && (line.right + step > place.right || isOnBar(line.right, place.right)) ? begin : place.left;
}

/// The bar behind a total often begins where no column does. Then the cell is divided there.
void DivideAtBars(const CPageColors& colors, const CPage& page, CBlockColor ofDoubts, CBlock& table) {
    for (std::size_t i = 0; i < table.cells.size(); ++i) {
        const int32_t begin = IsPlainText(table.cells[i].content)
                                  ? FindBeginOfBar(colors, page, ofDoubts, table.cells[i])
                                  : table.cells[i].content.rect.left;
        if (begin == table.cells[i].content.rect.left) {
            continue;
        }
        const auto next = std::ranges::upper_bound(table.columns, begin);
        const auto column = static_cast<int32_t>(next - table.columns.begin());
        table.columns.insert(next, begin);
        for (CTableCell& cell : table.cells) {
            cell.grid.left += cell.grid.left >= column ? 1 : 0;
            cell.grid.right += cell.grid.right >= column ? 1 : 0;
        }
        CTableCell before = table.cells[i];
        before.content.paragraphs.clear();
        before.grid.right = table.cells[i].grid.left = column;
        before.content.rect.right = table.cells[i].content.rect.left = begin;
        before.borders[RightSide] = table.cells[i].borders[LeftSide] = false;
        table.cells.insert(table.cells.begin() + static_cast<std::ptrdiff_t>(i), std::move(before));
        ++i;
    }
}

/// Whether a light ground lies behind some of the words alone: a row without lines is as high as they are, and looks as
/// if it was filled.
bool IsMarker(CBlockColor ground, const CBlock& text) {
    bool isBehindWord = false;
    bool isMissing = false;
    for (const CParagraph& paragraph : text.paragraphs) {
        for (const CRun& run : paragraph.runs) {
            const CBlockColor own = run.params.backgroundColor;
            isBehindWord |= own != Kavari::NoColor && !IsOtherGround(own, ground);
            isMissing |= own == Kavari::NoColor && !VObj::Trim(run.text).empty();
        }
    }
    return ground != Kavari::NoColor && ground.IsLight() && isBehindWord && isMissing;
}

void Color(const CPageColors& colors, const CPage& page, bool isSeen, CBlockColor ofDoubts, CSharedColors& known,
           CBlock& table) {
    if (isSeen && !table.hasLines) {
        DivideAtBars(colors, page, ofDoubts, table);
    }
    const CTableGrounds grounds(colors, page, table.rect);
    const VObj::CArray<CBlockColor> seen = isSeen ? FindGrounds(grounds, table) : VObj::CArray<CBlockColor>();
    for (std::size_t i = 0; i < table.cells.size(); ++i) {
        CTableCell& cell = table.cells[i];
        if (cell.content.content != EContent::Text) {
            continue;
        }
        const CBlockColor ofLetters = FindGround(cell.content.paragraphs, ofDoubts);
        const CBlockColor ground =
            isSeen && (table.hasLines || !IsMarker(seen[i], cell.content)) ? seen[i] : Kavari::NoColor;
        // Letters that somebody has given another ground keep it.
        if (ground != Kavari::NoColor && (ofLetters == Kavari::NoColor || !IsOtherGround(ofLetters, ground))) {
            cell.ground = known.Share(ground);
            PutOnGround(colors, cell.ground, ofDoubts, cell.content);
        } else if (!isSeen || !ofLetters.IsLight() || !grounds.HasColor(cell.content.rect, ofLetters)) {
            // What is light and seen comes from a marker.
            TakeGround(cell, ofLetters);
        }
    }
}

}  // namespace

void ColorCells(const CPage& page, bool asSeen, CBlockColor ofDoubts, CBlock& table) {
    CSharedColors known;
    Color(CPageColors(page), page, asSeen && page.picture != nullptr, ofDoubts, known, table);
}

void ColorCells(CPage& page, bool asSeen, CBlockColor ofDoubts) {
    const auto isTable = [](const CBlock& block) { return block.content == EContent::Table; };
    if (std::ranges::none_of(page.blocks, isTable)) {
        return;
    }
    const CPageColors colors(page);
    CSharedColors known;
    for (CBlock& block : page.blocks) {
        Color(colors, page, asSeen && page.picture != nullptr, ofDoubts, known, block);
    }
}

}  // namespace OcrExport
