#include "OcrExport/Page/Grounds.h"

#include "OcrExport/Page/PageColors.h"
#include "OcrExport/Page/Tables.h"
#include "Text/Colors.h"

namespace OcrExport {

namespace {

using Kavari::CBlockColor;
using TextLayout::GetDistance;
using VObj::CRect;

constexpr int32_t OtherGround = 64;  // it is another one from this distance on

/// Looks at some places of a part, spread evenly.
template <class Visit>
void ForEachSample(const CRect& part, int32_t columns, int32_t rows, const Visit& visit) {
    for (int32_t row = 0; row < rows; ++row) {
        for (int32_t column = 0; column < columns; ++column) {
            visit(part.left + (part.right - part.left) * (2 * column + 1) / (2 * columns),
                  part.top + (part.bottom - part.top) * (2 * row + 1) / (2 * rows));
        }
    }
}

/// Tells the grounds of a table's cells from the paper beside it, which is never quite white and rarely the same on
/// both sides: scans have shadows.
class CTableGrounds {
public:
    CTableGrounds(const CPageColors& pageColors, const CPage& ofPage, const CRect& ofTable)
        : colors(pageColors), page(ofPage), table(ofTable) {}

    CBlockColor Find(const CRect& cell) const {
        constexpr int32_t leastContrast = 9;
        const int32_t edge =
            std::min({page.resolution / 40, (cell.right - cell.left) / 6, (cell.bottom - cell.top) / 6});
        const CRect inside{cell.left + edge, cell.top + edge, cell.right - edge, cell.bottom - edge};
        const CBlockColor seen = GetUsual(inside, 24, 12);
        const CBlockColor paper = GetPaper(inside);
        if (GetDistance(seen, paper) < leastContrast || seen.Luminance() >= paper.Luminance() ||
            !SurroundsText(inside, seen) || !EndsSharply(inside, seen, paper)) {
            return Kavari::NoColor;
        }
        const auto correct = [](int32_t level, int32_t white) {
            return static_cast<uint8_t>(std::min(level * 255 / std::max(white, 1), 255));
        };
        return CBlockColor::FromChannels(correct(seen.Red(), paper.Red()), correct(seen.Green(), paper.Green()),
                                         correct(seen.Blue(), paper.Blue()));
    }

    bool HasColor(const CRect& cell, CBlockColor color) const {
        bool isSeen = false;
        ForEachSample(cell, 48, 12, [&](int32_t x, int32_t y) {
            isSeen = isSeen || GetDistance(colors.Get(x, y), color) < OtherGround;
        });
        return isSeen;
    }

private:
    const CPageColors& colors;
    const CPage& page;
    const CRect table;

    CBlockColor GetUsual(const CRect& part, int32_t columns, int32_t rows) const {
        TextLayout::CColorCounts counts;
        ForEachSample(part, columns, rows, [&](int32_t x, int32_t y) { counts.Add(colors.Get(x, y)); });
        return counts.Get();
    }

    /// A marker covers letters, a ground also what is above and below them.
    bool SurroundsText(const CRect& inside, CBlockColor ground) const {
        constexpr int32_t tolerated = 12;
        constexpr int32_t size = 5;
        constexpr int32_t count = 10;
        int32_t filled = 0;
        for (const int32_t y : {inside.top, inside.bottom - size}) {
            ForEachSample({inside.left, y, inside.right, y + size}, count, 1, [&](int32_t x, int32_t) {
                filled += GetDistance(GetUsual({x, y, x + size, y + size}, size, size), ground) <= tolerated ? 1 : 0;
            });
        }
        return filled * 5 >= 2 * count * 4;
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
        const int32_t near = GetDistance(ground, paper) / 3;
        const int32_t reach = page.resolution / 50;
        int32_t last = -page.size.height;
        for (int32_t y = from; y >= 0 && y < page.size.height; y += step) {
            const CBlockColor seen = GetUsual({x - reach, y - 1, x + reach, y + 2}, 12, 3);
            if (GetDistance(seen, paper) <= near || seen.Luminance() > paper.Luminance()) {
                return std::abs(y - last);
            }
            if (GetDistance(seen, ground) <= near || seen.Luminance() < ground.Luminance()) {
                last = y;
            }
        }
        return page.size.height;
    }

    /// The lightest that lies beside the table at the height of a cell: grounds may reach further than its texts.
    CBlockColor GetPaperBeside(const CRect& cell, int32_t from, int32_t step) const {
        CBlockColor lightest = Kavari::BlackColor;
        for (int32_t x = from + step; x >= 0 && x < page.size.width && std::abs(x - from) < page.resolution;
             x += step) {
            const CBlockColor seen = GetUsual({x, cell.top, x + 1, cell.bottom}, 1, 12);
            lightest = seen.Luminance() > lightest.Luminance() ? seen : lightest;
        }
        return lightest;
    }

    CBlockColor GetPaper(const CRect& cell) const {
        const int32_t step = page.resolution / 20;
        CBlockColor left = GetPaperBeside(cell, table.left, -step);
        CBlockColor right = GetPaperBeside(cell, table.right, step);
        if (left == Kavari::BlackColor || right == Kavari::BlackColor) {  // the table reaches the page's edge
            left = right = std::max(left, right);
        }
        const int32_t width = std::max(table.right - table.left, 1);
        const int32_t place = std::clamp((cell.left + cell.right) / 2 - table.left, 0, width);
        const auto mix = [&](int32_t a, int32_t b) { return static_cast<uint8_t>(a + (b - a) * place / width); };
        return CBlockColor::FromChannels(mix(left.Red(), right.Red()), mix(left.Green(), right.Green()),
                                         mix(left.Blue(), right.Blue()));
    }
};

/// Cells that look alike get one colour.
class CSharedColors {
public:
    CBlockColor Share(CBlockColor color) {
        constexpr int32_t tolerated = 12;
        const auto same =
            std::ranges::find_if(known, [&](CBlockColor other) { return GetDistance(other, color) <= tolerated; });
        return same != known.end() ? *same : known.emplace_back(color);
    }

private:
    VObj::CArray<CBlockColor> known;
};

/// What was read as black letters on a dark ground are light ones.
void PutOnGround(CBlockColor ground, CBlockColor ofDoubts, TextLayout::CCharParams& params) {
    params.backgroundColor = params.backgroundColor == ofDoubts ? ofDoubts : Kavari::NoColor;
    if (!ground.IsLight() && params.textColor == Kavari::NoColor) {
        params.textColor = Kavari::WhiteColor;
    }
}

void SetGround(CTableCell& cell, CBlockColor ground, CBlockColor ofDoubts) {
    cell.ground = ground;
    for (CParagraph& paragraph : cell.content.paragraphs) {
        for (CRun& run : paragraph.runs) {
            PutOnGround(ground, ofDoubts, run.params);
        }
        for (CLine& line : paragraph.lines) {
            TextLayout::TRuns<TextLayout::CCharParams> params;
            for (auto run : line.params.GetRuns()) {
                PutOnGround(ground, ofDoubts, run.value);
                params.Append(run.end - run.begin, run.value);
            }
            line.params = std::move(params);
        }
    }
}

}  // namespace

void ColorCells(CPage& page, bool asSeen, CBlockColor ofDoubts) {
    const auto isTable = [](const CBlock& block) { return block.content == EContent::Table; };
    if (std::ranges::none_of(page.blocks, isTable)) {
        return;
    }
    const bool isSeen = asSeen && page.picture != nullptr;
    const CPageColors colors(page);
    CSharedColors known;
    for (CBlock& block : page.blocks) {
        const CTableGrounds grounds(colors, page, block.rect);
        for (CTableCell& cell : block.cells) {
            if (cell.content.content != EContent::Text) {
                continue;
            }
            const CBlockColor ground = isSeen ? grounds.Find(cell.content.rect) : Kavari::NoColor;
            const CBlockColor ofLetters = FindGround(cell.content.paragraphs, ofDoubts);
            // Letters that somebody has given another ground keep it.
            if (ground != Kavari::NoColor &&
                (ofLetters == Kavari::NoColor || GetDistance(ofLetters, ground) < OtherGround)) {
                SetGround(cell, known.Share(ground), ofDoubts);
            } else if (!isSeen || !ofLetters.IsLight() || !grounds.HasColor(cell.content.rect, ofLetters)) {
                // What is light and seen comes from a marker.
                TakeGround(cell, ofDoubts);
            }
        }
    }
}

}  // namespace OcrExport
