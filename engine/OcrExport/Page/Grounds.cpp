#include "OcrExport/Page/Grounds.h"

#include "OcrExport/Page/Directions.h"
#include "OcrExport/Page/DrawnLines.h"
#include "OcrExport/Page/PageColors.h"
#include "OcrExport/Page/SideGrounds.h"
#include "OcrExport/Page/Tables.h"
#include "Text/Colors.h"

#include <map>

namespace OcrExport {

namespace {

using Kavari::CBlockColor;
using TextLayout::GetDistance;
using VObj::CRect;

constexpr int32_t OtherGround = 64;  // it is another one from this distance on

/// Tells the grounds of a table's cells from the paper beside it, which is never quite white and rarely the same on
/// both sides: scans have shadows.
class CTableGrounds {
public:
    CTableGrounds(const CPageColors& pageColors, const CPage& ofPage, const CRect& ofTable)
        : colors(pageColors), page(ofPage), table(ofTable) {}

    CBlockColor Find(const CRect& cell) const {
        const int32_t edge =  // white lines may lie between cells
            std::min({page.resolution / 25, (cell.right - cell.left) / 6, (cell.bottom - cell.top) / 6});
        const CRect inside{cell.left + edge, cell.top + edge, cell.right - edge, cell.bottom - edge};
        const CBlockColor seen = colors.GetUsual(inside, 24, 12);
        const CBlockColor paper = GetPaper(inside);
        // No marker and no shadow is that dark. Rows without lines may reach further than the bar behind their texts.
        const bool isDark = 2 * seen.Luminance() < paper.Luminance();
        if (!IsOnPaper(seen, paper) ||
            (!isDark && (!SurroundsText(inside, seen) || !EndsSharply(inside, seen, paper)))) {
            return Kavari::NoColor;
        }
        return SeeOnWhite(seen, paper);
    }

    /// How far the ground of a last cell reaches beside it: bars behind rows may end far behind their texts.
    int32_t FindEnd(const CRect& cell) const {
        const int32_t step = std::max(page.resolution / 50, 1);
        const CBlockColor ground = colors.GetUsual(cell, 24, 12);
        const int32_t near = GetDistance(ground, GetPaper(cell)) / 3;
        int32_t end = cell.right;
        while (end + step < page.size.width &&
               GetDistance(colors.GetUsual({end, cell.top, end + step, cell.bottom}, 4, 12), ground) <= near) {
            end += step;
        }
        return end;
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
    /// What was seen at each height of the page, by x: all cells of a shaded column look for the same ends.
    mutable std::map<int32_t, VObj::CArray<VObj::COptional<CBlockColor>>> columns;

    /// A marker covers letters, a ground also what is above and below them.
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
        auto& column = columns.try_emplace(x, static_cast<std::size_t>(page.size.height)).first->second;
        int32_t last = from;
        for (int32_t y = from; y >= 0 && y < page.size.height; y += step) {
            VObj::COptional<CBlockColor>& known = column[static_cast<std::size_t>(y)];
            if (!known) {
                known = colors.GetUsual({x - reach, y - 1, x + reach, y + 2}, 12, 3);
            }
            const CBlockColor seen = *known;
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
        for (int32_t x = from + step; x >= 0 && x < page.size.width && std::abs(x - from) < 2 * page.resolution;
             x += step) {
            const CBlockColor seen = colors.GetUsual({x, cell.top, x + 1, cell.bottom}, 1, 12);
            lightest = seen.Luminance() > lightest.Luminance() ? seen : lightest;
        }
        return lightest;
    }

    CBlockColor GetPaper(const CRect& cell) const {
        const int32_t step = std::max(page.resolution / 20, 1);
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

/// Whether letters have another ground than the place that they stand on. What is dark without a colour counts as
/// black.
bool IsOtherGround(CBlockColor ofLetters, CBlockColor ground) {
    return GetDistance(ofLetters, ground) >= OtherGround && (ofLetters != Kavari::BlackColor || ground.IsLight());
}

/// What was read as black letters on a dark ground are light ones.
void PutOnGround(CBlockColor ground, CBlockColor ofDoubts, TextLayout::CCharParams& params) {
    const bool isOther = params.backgroundColor != Kavari::NoColor &&
                         (params.backgroundColor == ofDoubts || IsOtherGround(params.backgroundColor, ground));
    params.backgroundColor = isOther ? params.backgroundColor : Kavari::NoColor;
    if (!ground.IsLight() && params.backgroundColor == Kavari::NoColor && params.textColor == Kavari::NoColor) {
        params.textColor = Kavari::WhiteColor;
    }
    if (params.backgroundColor == Kavari::NoColor && params.textColor != Kavari::NoColor &&
        GetDistance(params.textColor, ground) < OtherGround / 2) {
        params.backgroundColor = Kavari::WhiteColor;  // in a box of paper, or nobody could read it
    }
}

template <class Change>
void ForEachLook(CBlock& text, const Change& change) {
    for (CParagraph& paragraph : text.paragraphs) {
        std::ranges::for_each(paragraph.runs, [&](CRun& run) { change(run.params); });
        for (CLine& line : paragraph.lines) {
            TextLayout::TRuns<TextLayout::CCharParams> params;
            for (auto run : line.params.GetRuns()) {
                change(run.value);
                params.Append(run.end - run.begin, run.value);
            }
            line.params = std::move(params);
        }
    }
}

void PutOnGround(CBlockColor ground, CBlockColor ofDoubts, CBlock& text) {
    ForEachLook(text, [&](TextLayout::CCharParams& params) { PutOnGround(ground, ofDoubts, params); });
}

/// Gives a cell the ground that all its letters have, which then have none of their own.
void TakeGround(CTableCell& cell, CBlockColor ofLetters) {
    cell.ground = ofLetters;
    if (ofLetters != Kavari::NoColor) {
        ForEachLook(cell.content, [](TextLayout::CCharParams& params) { params.backgroundColor = Kavari::NoColor; });
    }
}

/// Finds the bar or box of one colour that a text stands on.
class CTextGrounds {
public:
    explicit CTextGrounds(const CPage& ofPage) : colors(ofPage), page(ofPage), paper(FindPaper(colors, ofPage)) {}

    /// Where it ends; empty where the text stands on the paper, or is only marked.
    CRect Find(const CRect& text, const CParagraph& first) const {
        const CBlockColor ground = GetGround(text);
        if (!IsOnPaper(ground, paper)) {
            return {};
        }
        const CRect box{FindEnd(text, ground, -1, 0), FindEnd(text, ground, 0, -1), FindEnd(text, ground, 1, 0),
                        FindEnd(text, ground, 0, 1)};
        const int32_t room =
            std::max({text.left - box.left, text.top - box.top, box.right - text.right, box.bottom - text.bottom});
        const CRect& line = first.lines.front().rect;
        return room > (line.bottom - line.top) / 3 && EndsThere(box, ground) ? WithPaperEdges(box) : CRect();
    }

    /// Whether what lies inside the lines of a frame has another colour than the paper beside it.
    bool IsFilled(const CRect& frame) const {
        const CBlockColor ground = colors.GetUsual(frame, 40, 16);
        return IsOnPaper(ground, paper) && EndsThere(frame, ground);
    }

    CBlockColor GetColor(const CRect& box) const { return SeeOnWhite(colors.GetUsual(box, 40, 16), paper); }

private:
    const CPageColors colors;
    const CPage& page;
    const CBlockColor paper;

    /// What ends so close to the page does so with it.
    CRect WithPaperEdges(const CRect& box) const {
        const int32_t near = page.resolution / 10;
        return {box.left < near ? 0 : box.left, box.top < near ? 0 : box.top,
                box.right > page.size.width - near ? page.size.width : box.right,
                box.bottom > page.size.height - near ? page.size.height : box.bottom};
    }

    /// Bold letters cover most of the place that they need, but not what is above and below them.
    CBlockColor GetGround(const CRect& text) const {
        const int32_t margin = page.resolution / 50;
        TextLayout::CColorCounts counts;
        for (const int32_t y : {text.top - margin, text.bottom}) {
            ForEachSample({text.left - margin, y, text.right + margin, y + margin}, 60, 3,
                          [&](int32_t x, int32_t at) { counts.Add(colors.Get(x, at)); });
        }
        return counts.Get();
    }

    bool IsGround(CBlockColor seen, CBlockColor ground) const {
        return GetDistance(seen, ground) <= GetDistance(ground, paper) / 3;
    }

    /// How far the ground reaches to one side. Letters may stand in the way of some of the looks.
    int32_t FindEnd(const CRect& text, CBlockColor ground, int32_t right, int32_t down) const {
        constexpr int32_t count = 7;
        const int32_t step = std::max(page.resolution / 100, 1);
        const int32_t margin = (text.bottom - text.top) / 8;
        const CRect from = down == 0 ? CRect{0, text.top - margin, 0, text.bottom + margin}
                                     : CRect{text.left - margin, 0, text.right + margin, 0};
        VObj::CArray<int32_t> ends;
        ForEachSample(from, right == 0 ? count : 1, down == 0 ? count : 1, [&](int32_t x, int32_t y) {
            x = right < 0 ? text.left : right > 0 ? text.right : x;
            y = down < 0 ? text.top : down > 0 ? text.bottom : y;
            int32_t end = right != 0 ? x : y;
            // What is darker stands on it, and a line of letters is lower than this. A number at the end may have a
            // box.
            const int32_t most = page.resolution / 4;
            int32_t mostPaper = most;
            for (int32_t missed = 0; missed < most && x >= 0 && y >= 0 && x < page.size.width && y < page.size.height;
                 x += right * step, y += down * step, missed += step) {
                const CBlockColor seen = colors.GetUsual({x - step, y - step, x + step, y + step}, 4, 4);
                if (IsGround(seen, ground)) {
                    end = right != 0 ? x : y;
                    missed = 0;
                    mostPaper = page.resolution / 15;
                } else if (seen.Luminance() > ground.Luminance() && missed >= mostPaper) {
                    break;
                }
            }
            ends.push_back(end);
        });
        std::ranges::sort(ends);
        return right + down < 0 ? ends[1] : ends[count - 2];
    }

    /// Whether there is ground along the inner edge, and paper or another ground along the outer one. Where the page
    /// ends there is nothing to be seen.
    bool EndsThere(const CRect& box, CBlockColor ground) const {
        constexpr int32_t count = 24;
        const int32_t near = page.resolution / 40;
        const auto isEnd = [&](int32_t x, int32_t y, int32_t right, int32_t down) {
            const auto get = [&](int32_t distance) {
                const int32_t left = x + right * distance;
                const int32_t top = y + down * distance;
                return colors.GetUsual({left - 2, top - 2, left + 3, top + 3}, 5, 5);
            };
            const CBlockColor inside = get(-near);
            // Shadows end little by little.
            return IsGround(inside, ground) && 2 * GetDistance(inside, get(near)) > GetDistance(ground, paper);
        };
        const auto measure = [&](const CRect& edge, int32_t right, int32_t down) {
            int32_t found = 0;
            ForEachSample(edge, down != 0 ? count : 1, right != 0 ? count : 1,
                          [&](int32_t x, int32_t y) { found += isEnd(x, y, right, down) ? 1 : 0; });
            return found;
        };
        const int32_t margin = page.resolution / 10;
        const int32_t top = box.top < margin ? count : measure({box.left, box.top, box.right, box.top}, 0, -1);
        const int32_t bottom = box.bottom + margin > page.size.height
                                   ? count
                                   : measure({box.left, box.bottom, box.right, box.bottom}, 0, 1);
        const int32_t left = box.left < margin ? count : measure({box.left, box.top, box.left, box.bottom}, -1, 0);
        const int32_t right =
            box.right + margin > page.size.width ? count : measure({box.right, box.top, box.right, box.bottom}, 1, 0);
        return (top + bottom) * 5 >= 2 * count * 4 && (left + right) * 5 >= 2 * count * 3;
    }
};

/// How many of the first paragraphs stand on one bar, or on the paper.
std::ptrdiff_t CountOnOneGround(const VObj::CArray<CParagraph>& paragraphs, const CTextGrounds& grounds) {
    CRect box;
    const auto other = std::ranges::find_if(paragraphs, [&](const CParagraph& paragraph) {
        CRect text;
        std::ranges::for_each(paragraph.lines, [&](const CLine& line) { Unite(text, line.rect); });
        if (!box.IsEmpty()) {
            return !box.IncludesRect(text);
        }
        const CRect own = grounds.Find(text, paragraph);
        box = &paragraph == &paragraphs.front() ? own : box;
        return box.IsEmpty() && !own.IsEmpty();
    });
    return other - paragraphs.begin();
}

/// A heading may stand on a bar, and the texts of its block below it on the paper.
void DivideByGrounds(CPage& page, const CTextGrounds& grounds) {
    for (std::size_t i = 0; i < page.blocks.size(); ++i) {
        CBlock& block = page.blocks[i];
        const std::ptrdiff_t count = IsPlainText(block) ? CountOnOneGround(block.paragraphs, grounds) : 0;
        if (count < std::ssize(block.paragraphs) && count > 0) {
            CBlock rest = block;
            rest.paragraphs.erase(rest.paragraphs.begin(), rest.paragraphs.begin() + count);
            block.paragraphs.erase(block.paragraphs.begin() + count, block.paragraphs.end());
            FitToLines(rest);
            FitToLines(block);
            page.blocks.insert(page.blocks.begin() + static_cast<std::ptrdiff_t>(i) + 1, std::move(rest));
        }
    }
}

/// The texts that stand side by side on a bar, each column one below the other, and logos beside them; empty where
/// there is something else.
VObj::CArray<CBlock> FindColumnsOn(const CRect& bar, const CPage& page) {
    VObj::CArray<const CBlock*> texts;
    for (const CBlock& block : page.blocks) {
        if (Touches(block.rect, bar)) {
            texts.push_back(&block);
        }
    }
    const auto isLogo = [](const CBlock* block) { return block->content == EContent::Picture; };
    if (!std::ranges::all_of(texts, [&](const CBlock* text) { return IsPlainText(*text) || isLogo(text); }) ||
        std::ranges::all_of(texts, isLogo)) {
        return {};
    }
    std::ranges::stable_sort(texts, {}, [](const CBlock* text) { return text->rect.left; });
    VObj::CArray<CBlock> columns;
    for (auto begin = texts.begin(); begin != texts.end();) {
        int32_t right = (*begin)->rect.right;
        const auto end = std::find_if(begin, texts.end(), [&](const CBlock* text) {
            const bool isBeside = text->rect.left >= right;
            right = std::max(right, text->rect.right);
            return isBeside;
        });
        std::ranges::stable_sort(begin, end, {}, [](const CBlock* text) { return text->rect.top; });
        CBlock& column = columns.emplace_back(**begin);
        while (++begin != end) {
            if (isLogo(*begin) || isLogo(&column)) {
                return {};
            }
            const CRect& lastLine = column.paragraphs.back().lines.back().rect;
            if ((*begin)->rect.top < (lastLine.top + lastLine.bottom) / 2) {
                return {};
            }
            std::ranges::copy((*begin)->paragraphs, std::back_inserter(column.paragraphs));
            FitToLines(column);
        }
    }
    return columns;
}

/// Texts side by side on a bar become the cells of a row. So does one text on a bar from edge to edge of the paper:
/// boxes around paragraphs can't reach that far. Answers the row's place among the blocks, if there is one.
VObj::COptional<std::size_t> PutIntoRow(const CRect& bar, CBlockColor ground, CBlockColor ofDoubts, CPage& page) {
    VObj::CArray<CBlock> columns = FindColumnsOn(bar, page);
    if (columns.size() < (page.IsAcross(bar) ? 1 : 2)) {
        return std::nullopt;
    }
    const auto isOnBar = [&](const CBlock& block) { return Touches(block.rect, bar); };
    CBlock row;
    row.content = EContent::Table;
    row.id = columns.front().id;
    row.rect = row.onPicture = bar;
    row.hasLines = false;
    row.rows = {bar.top, bar.bottom};
    row.columns = {bar.left};
    for (std::size_t i = 0; i < columns.size(); ++i) {
        const bool isLast = i + 1 == columns.size();
        const int32_t end = isLast ? bar.right : (columns[i].rect.right + columns[i + 1].rect.left) / 2;
        const auto number = static_cast<int32_t>(i);
        CTableCell& cell = row.cells.emplace_back(CRect{number, 0, number + 1, 1}, std::move(columns[i]), ground);
        cell.content.rect = cell.content.onPicture = {row.columns.back(), bar.top, end, bar.bottom};
        PutOnGround(ground, ofDoubts, cell.content);
        row.columns.push_back(end);
    }
    const auto place = std::ranges::find_if(page.blocks, isOnBar) - page.blocks.begin();
    page.blocks[static_cast<std::size_t>(place)] = std::move(row);
    std::erase_if(page.blocks, [&](const CBlock& block) { return block.content != EContent::Table && isOnBar(block); });
    return static_cast<std::size_t>(place);
}

}  // namespace

void TakeGrounds(CPage& page, CBlockColor ofDoubts) {
    if (page.picture == nullptr) {
        return;
    }
    const CTextGrounds grounds(page);
    page.grounds = FindSideGrounds(page);
    DivideByGrounds(page, grounds);
    CSharedColors known;
    const auto color = [&](CBlock& boxed) {
        boxed.ground = known.Share(grounds.GetColor(boxed.frame));
        PutOnGround(boxed.ground, ofDoubts, boxed);
    };
    for (std::size_t i = 0; i < page.blocks.size(); ++i) {
        CBlock& block = page.blocks[i];
        if (!block.frame.IsEmpty() && block.ground == Kavari::NoColor && grounds.IsFilled(block.frame)) {
            color(block);
        }
        if (!IsPlainText(block)) {
            continue;
        }
        auto behind = std::ranges::find_if(page.grounds,
                                           [&](const CPageGround& each) { return each.rect.IncludesRect(block.rect); });
        const CRect box = behind == page.grounds.end() ? grounds.Find(block.rect, block.paragraphs.front()) : CRect();
        if (!box.IsEmpty()) {
            const CBlockColor ground = known.Share(grounds.GetColor(box));
            if (const auto row = PutIntoRow(box, ground, ofDoubts, page)) {
                i = *row;
                continue;
            }
            if (page.IsAcross(box)) {  // it holds more than a row can
                behind = page.grounds.insert(page.grounds.end(), {box, ground});
            } else if (CBlock* const boxed = PutIntoFrame(page, box, true)) {
                boxed->hasLines = false;
                color(*boxed);
            }
        }
        if (behind != page.grounds.end()) {
            PutOnGround(behind->color, ofDoubts, block);
        }
    }
}

/// A table without lines ends where the bars behind its rows do.
static void ReachGroundEnd(const CTableGrounds& grounds, CBlock& table) {
    const auto isLast = [&](const CTableCell& cell) { return cell.content.rect.right >= table.rect.right - 2; };
    int32_t end = INT32_MAX;
    for (const CTableCell& cell : table.cells) {
        end = isLast(cell) && cell.ground != Kavari::NoColor ? std::min(end, grounds.FindEnd(cell.content.rect)) : end;
    }
    if (table.hasLines || end == INT32_MAX || end <= table.rect.right) {
        return;
    }
    for (CTableCell& cell : table.cells) {
        cell.content.rect.right = isLast(cell) ? end : cell.content.rect.right;
    }
    table.rect.right = table.columns.back() = end;
}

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
            if (ground != Kavari::NoColor && (ofLetters == Kavari::NoColor || !IsOtherGround(ofLetters, ground))) {
                cell.ground = known.Share(ground);
                PutOnGround(cell.ground, ofDoubts, cell.content);
            } else if (!isSeen || !ofLetters.IsLight() || !grounds.HasColor(cell.content.rect, ofLetters)) {
                // What is light and seen comes from a marker.
                TakeGround(cell, ofLetters);
            }
        }
        if (isSeen) {
            ReachGroundEnd(grounds, block);
        }
    }
}

}  // namespace OcrExport
