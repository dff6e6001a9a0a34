#include "OcrExport/Page/Grounds.h"

#include "OcrExport/Page/Backdrops.h"
#include "OcrExport/Page/Directions.h"
#include "OcrExport/Page/DrawnLines.h"
#include "OcrExport/Page/LettersOnGround.h"
#include "OcrExport/Page/PageColors.h"
#include "OcrExport/Page/PageGround.h"
#include "OcrExport/Page/SideGrounds.h"
#include "OcrExport/Page/Stripes.h"
#include "Text/Colors.h"

/// The grounds of texts and of whole parts of the page.
namespace OcrExport {

namespace {

using Kavari::CBlockColor;
using TextLayout::GetDistance;
using VObj::CRect;

/// Finds the bar or box of one colour that a text stands on.
class CTextGrounds {
public:
    CTextGrounds(const CPage& ofPage, CBlockColor groundOfDoubts)
        : colors(ofPage), page(ofPage), ofDoubts(groundOfDoubts), paper(FindPaper()) {}

    /// Where it ends; empty where the text stands on the paper, or is only marked.
    CRect Find(const CRect& text, const CParagraph& first) const {
        const CBlockColor ground = GetGround(text);
        if (!IsOnPaper(ground, paper)) {
            return {};
        }
        // Large letters may stand beside the text, but not at all heights of its bar.
        const CRect bar{text.left, FindEnd(text, ground, 0, -1), text.right, FindEnd(text, ground, 0, 1)};
        const CRect box{FindEnd(bar, ground, -1, 0), bar.top, FindEnd(bar, ground, 1, 0), bar.bottom};
        const int32_t room =
            std::max({text.left - box.left, text.top - box.top, box.right - text.right, box.bottom - text.bottom});
        const CRect& line = first.lines.front().rect;
        const int32_t least = (line.bottom - line.top) / (hasFileFonts ? 4 : 3);  // lines are as high as their font
        return room > least && EndsThere(box, ground) ? WithPaperEdges(box) : CRect();
    }

    /// Whether what lies inside the lines of a frame has another colour than the paper beside it.
    bool IsFilled(const CRect& frame) const {
        const CBlockColor ground = colors.GetUsual(frame, 40, 16);
        return IsOnPaper(ground, paper) && EndsThere(frame, ground);
    }

    CBlockColor GetColor(const CRect& box) const {
        const CBlockColor seen = colors.GetUsual(box, 40, 16);
        return page.ground == Kavari::NoColor ? SeeOnWhite(seen, paper) : seen;
    }

    /// What ends so close to the page does so with it.
    CRect WithPaperEdges(const CRect& box) const {
        const int32_t near = page.resolution / 10;
        return {box.left < near ? 0 : box.left, box.top < near ? 0 : box.top,
                box.right > page.size.width - near ? page.size.width : box.right,
                box.bottom > page.size.height - near ? page.size.height : box.bottom};
    }

    /// A drawing up to where there is nothing but its ground around it.
    CRect FindWhole(CRect drawing, const CRect& bar, CBlockColor ground) const {
        const int32_t step = std::max(page.resolution / 50, 1);
        const auto isDrawn = [&](const CRect& strip) {
            bool isSeen = false;
            const bool isUpright = strip.bottom - strip.top > strip.right - strip.left;
            ForEachSample(strip, isUpright ? 2 : 60, isUpright ? 60 : 2,
                          [&](int32_t x, int32_t y) { isSeen = isSeen || !IsGround(colors.Get(x, y), ground, paper); });
            return isSeen;
        };
        for (CRect last; last != drawing;) {
            last = drawing;
            const auto& [left, top, right, bottom] = last;
            drawing.left -= left - step > bar.left && isDrawn({left - step, top, left, bottom}) ? step : 0;
            drawing.top -= top - step > bar.top && isDrawn({left, top - step, right, top}) ? step : 0;
            drawing.right += right + step < bar.right && isDrawn({right, top, right + step, bottom}) ? step : 0;
            drawing.bottom += bottom + step < bar.bottom && isDrawn({left, bottom, right, bottom + step}) ? step : 0;
        }
        return drawing;
    }

    void Put(CBlock& text, CBlockColor ground) const { PutOnGround(colors, ground, ofDoubts, text); }
    /// Texts without a ground of their own stand on that of the page, if it has one.
    void PutOnPage(CBlock& block) const {
        if (page.ground != Kavari::NoColor && block.ground == Kavari::NoColor) {
            Put(block, page.ground);
            for (CTableCell& cell : block.cells) {
                if (cell.ground == Kavari::NoColor) {
                    Put(cell.content, page.ground);
                }
            }
        }
    }

private:
    const CPageColors colors;
    const CPage& page;
    const CBlockColor ofDoubts;
    const CBlockColor paper;
    const bool hasFileFonts = std::ranges::any_of(page.blocks, &CBlock::hasFileFonts);

    /// What is light and strongly coloured is printed, even if it fills most of the page. Photos don't count.
    CBlockColor FindPaper() const {
        constexpr int32_t mostTint = 64;
        constexpr int32_t tolerated = 6;
        const CRect whole{0, 0, page.size.width, page.size.height};
        const CBlockColor middle = colors.GetUsual(whole, 60, 80);
        const CBlockColor most = colors.GetGround(whole, 60, 80);
        const CBlockColor usual = GetDistance(middle, most) > tolerated ? most : middle;
        return TextLayout::GetTint(usual) < mostTint || !usual.IsLight()
                   ? usual
                   : CBlockColor::FromGray(std::max({usual.Red(), usual.Green(), usual.Blue()}));
    }

    /// Bold letters cover most of the place that they need, but not what is above and below them. A bar may be no
    /// higher than its line, but goes on behind it, as no marker does.
    CBlockColor GetGround(const CRect& text) const {
        const int32_t margin = page.resolution / 50;
        TextLayout::CColorCounts counts;
        for (const int32_t y : {text.top - margin, text.bottom}) {
            ForEachSample({text.left - margin, y, text.right + margin, y + margin}, 60, 3,
                          [&](int32_t x, int32_t at) { counts.Add(colors.Get(x, at)); });
        }
        const CBlockColor around = counts.Get();
        const int32_t height = text.bottom - text.top;
        const CRect behind{text.right + height / 3, text.top + height / 4, text.right + height,
                           text.bottom - height / 4};
        const CBlockColor beside = colors.GetUsual(behind, 30, 12);  // grain hides pale ones
        return !IsOnPaper(around, paper) && IsOnPaper(beside, paper) && IsSeenIn(text, beside) ? beside : around;
    }

    /// Whether the ground is seen between the letters of a text, or what is closer to it than to the paper.
    bool IsSeenIn(const CRect& text, CBlockColor ground) const {
        constexpr int32_t columns = 60;
        constexpr int32_t rows = 5;
        int32_t seen = 0;
        ForEachSample(text, columns, rows, [&](int32_t x, int32_t y) {
            seen += 2 * GetDistance(colors.Get(x, y), ground) < GetDistance(ground, paper) ? 1 : 0;
        });
        return seen * 3 > columns * rows;
    }

    /// How far the ground reaches to one side. Letters may stand in the way of some of the looks.
    int32_t FindEnd(const CRect& text, CBlockColor ground, int32_t right, int32_t down) const {
        constexpr int32_t count = 7;
        const int32_t step = std::max(page.resolution / 100, 1);
        const int32_t margin = (text.bottom - text.top) / 8;
        const int32_t inside = page.resolution / 40;  // the text's place may be higher than its bar
        const CRect from =
            down == 0 ? CRect{0, text.top, 0, text.bottom} : CRect{text.left - margin, 0, text.right + margin, 0};
        VObj::CArray<int32_t> ends;
        ForEachSample(from, right == 0 ? count : 1, down == 0 ? count : 1, [&](int32_t x, int32_t y) {
            x = right < 0 ? text.left : right > 0 ? text.right : x;
            y = down < 0 ? text.top + inside : down > 0 ? text.bottom - inside : y;
            int32_t end = right != 0 ? x : y;
            // What is darker stands on it, and a line of letters is lower than this. A number at the end may have a
            // box. Above and below there may be another bar.
            const int32_t most = page.resolution / 4;
            const int32_t near = page.resolution / 50;
            int32_t mostPaper = right != 0 ? most : near;
            for (int32_t missed = 0; missed < most && x >= 0 && y >= 0 && x < page.size.width && y < page.size.height;
                 x += right * step, y += down * step, missed += step) {
                const CBlockColor seen = colors.GetUsual({x - step, y - step, x + step, y + step}, 4, 4);
                if (IsGround(seen, ground, paper)) {
                    end = right != 0 ? x : y;
                    missed = 0;
                    mostPaper = right != 0 ? page.resolution / 15 : near;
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
    /// ends there is nothing to be seen. Some bars fade out at one side.
    bool EndsThere(const CRect& box, CBlockColor ground) const {
        constexpr int32_t count = 24;
        const int32_t near = page.resolution / 40;
        const auto isEnd = [&](int32_t x, int32_t y, int32_t right, int32_t down) {
            const auto get = [&](int32_t distance) {
                const int32_t left = x + right * distance;
                const int32_t top = y + down * distance;
                return colors.GetUsual({left - 2, top - 2, left + 3, top + 3}, 5, 5);
            };
            // Shadows end little by little. Boxes may have a darker line around them, and also end on it.
            const CBlockColor first = get(-near);
            const CBlockColor inside = IsGround(first, ground, paper) ? first : get(-2 * near);
            const int32_t change = std::max(GetDistance(inside, get(near)), GetDistance(inside, get(3 * near)));
            return IsGround(inside, ground, paper) && 2 * change > GetDistance(ground, paper);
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
        return (top + bottom) * 5 >= 2 * count * 4 && std::max(left, right) * 5 >= count * 3;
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

/// Whether a block stands on a bar: those above and below it may touch that.
bool IsOn(const CRect& bar, const CBlock& block, const CPage& page) {
    const int32_t near = std::min(page.resolution / 40, (bar.bottom - bar.top) / 4);
    return Touches(block.rect, {bar.left, bar.top + near, bar.right, bar.bottom - near});
}

/// Whether a logo reaches out of a bar above or below: a cell of it would hold only a part.
bool IsOverEdge(const CBlock& block, const CRect& bar, const CPage& page) {
    const int32_t near = page.resolution / 20;
    const int32_t step = page.resolution / 50;  // bars are measured in steps
    return block.content == EContent::Picture &&
           Touches(block.rect, {bar.left - step, bar.top, bar.right + step, bar.bottom}) &&
           (block.rect.top < bar.top - near || block.rect.bottom > bar.bottom + near);
}

/// The texts that stand side by side on a bar, each column one below the other, and logos beside them; empty where
/// there is something else.
VObj::CArray<CBlock> FindColumnsOn(const CRect& bar, const CPage& page) {
    VObj::CArray<const CBlock*> texts;
    for (const CBlock& block : page.blocks) {
        if (IsOn(bar, block, page) && !IsOverEdge(block, bar, page)) {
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

/// A bar at the foot of the paper stays there, while its row moves with the texts above, and is no higher than its own.
void LeaveAtFoot(CBlockColor ground, CPage& page, CBlock& row) {
    page.grounds.push_back({row.rect, ground});
    CRect texts;
    bool hasLogo = false;
    for (CTableCell& cell : row.cells) {
        cell.ground = Kavari::NoColor;
        hasLogo = hasLogo || cell.content.content == EContent::Picture;
        ForEachLine(std::span(&cell.content, 1), [&](const CLine& line, const CBlock&) { Unite(texts, line.rect); });
    }
    if (hasLogo) {
        return;
    }
    row.rect.top = texts.top;
    row.rect.bottom = texts.bottom;
    row.rows = {texts.top, texts.bottom};
    for (CTableCell& cell : row.cells) {
        cell.content.rect.top = texts.top;
        cell.content.rect.bottom = texts.bottom;
    }
}

/// A bar goes on behind pictures that stand on it and end its colour.
CRect WithPicturesAtEnds(CRect bar, const CPage& page) {
    const int32_t near = page.resolution / 20;
    for (const CBlock& block : page.blocks) {
        if (block.content == EContent::Picture && block.rect.top > bar.top - near &&
            block.rect.bottom < bar.bottom + near &&
            Touches(block.rect, {bar.left - near, bar.top, bar.right + near, bar.bottom})) {
            bar.left = std::min(bar.left, block.rect.left);
            bar.right = std::max(bar.right, block.rect.right);
        }
    }
    return bar;
}

/// Texts side by side on a bar become the cells of a row. So does one text on a bar from edge to edge of the paper:
/// boxes around paragraphs can't reach that far. Answers the row's place among the blocks, if there is one.
VObj::COptional<std::size_t> PutIntoRow(CRect bar, CBlockColor ground, const CTextGrounds& grounds, CPage& page) {
    for (const CBlock& block : page.blocks) {
        if (IsOverEdge(block, bar, page)) {  // the bar goes on behind it
            bar.left = std::min(bar.left, block.rect.left);
            bar.right = std::max(bar.right, block.rect.right);
        }
    }
    VObj::CArray<CBlock> columns = FindColumnsOn(bar, page);
    if (columns.size() < (page.IsAcross(bar) ? 1 : 2)) {
        return std::nullopt;
    }
    std::erase_if(page.blocks, [&](const CBlock& block) {
        const bool isOver = IsOverEdge(block, bar, page);
        if (isOver) {
            page.logos.push_back(block);
        }
        return isOver;
    });
    const auto isOnBar = [&](const CBlock& block) { return IsOn(bar, block, page); };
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
        const CRect place{row.columns.back(), bar.top, end, bar.bottom};
        if (cell.content.content == EContent::Picture) {
            cell.content.frame = cell.content.onPicture = grounds.FindWhole(cell.content.rect, place, ground);
        } else {
            cell.content.onPicture = place;
        }
        cell.content.rect = place;
        grounds.Put(cell.content, ground);
        row.columns.push_back(end);
    }
    if (bar.bottom == page.size.height) {
        LeaveAtFoot(ground, page, row);
    }
    const auto place = std::ranges::find_if(page.blocks, isOnBar) - page.blocks.begin();
    page.blocks[static_cast<std::size_t>(place)] = std::move(row);
    std::erase_if(page.blocks, [&](const CBlock& block) { return block.content != EContent::Table && isOnBar(block); });
    return static_cast<std::size_t>(place);
}

/// A table whose cells all stand on one bar is as large as that, not only as its texts.
void FitToBar(const CTextGrounds& grounds, const CPage& page, CBlock& table) {
    const auto isOnBar = [&](const CTableCell& cell) {
        return cell.ground != Kavari::NoColor && cell.ground == table.cells.front().ground &&
               !cell.content.paragraphs.empty() && !cell.content.paragraphs.front().lines.empty();
    };
    if (table.content != EContent::Table || table.cells.empty() || !std::ranges::all_of(table.cells, isOnBar)) {
        return;
    }
    CRect bar = grounds.Find(table.rect, table.cells.front().content.paragraphs.front());
    const auto isOther = [&](const CBlock& block) { return &block != &table && Touches(block.rect, bar); };
    if (bar.IsEmpty() || page.IsAcross(bar) || std::ranges::any_of(page.blocks, isOther)) {
        return;
    }
    Unite(bar, table.rect);
    table.rect = bar;
    table.columns.front() = bar.left;
    table.columns.back() = bar.right;
    table.rows.front() = bar.top;
    table.rows.back() = bar.bottom;
    for (CTableCell& cell : table.cells) {
        CRect& place = cell.content.rect;
        place.left = cell.grid.left == 0 ? bar.left : place.left;
        place.top = cell.grid.top == 0 ? bar.top : place.top;
        place.right = cell.grid.right + 1 == std::ssize(table.columns) ? bar.right : place.right;
        place.bottom = cell.grid.bottom + 1 == std::ssize(table.rows) ? bar.bottom : place.bottom;
    }
}

/// A bar behind nothing but running titles stands on each page as they do. Answers whether it is one.
bool PutBehindTitles(const CRect& bar, CBlockColor ground, const CTextGrounds& grounds, CPage& page) {
    const auto isOnBar = [&](const CBlock& block) { return !block.isRunningTitle && IsOn(bar, block, page); };
    if (std::ranges::any_of(page.blocks, isOnBar)) {
        return false;
    }
    for (CBlock& block : page.blocks) {
        if (IsOn(bar, block, page)) {
            grounds.Put(block, ground);
        }
    }
    if (std::ranges::none_of(page.stripes, [&](const CPageGround& each) { return Touches(each.rect, bar); })) {
        page.stripes.push_back({bar, ground});
    }
    return true;
}

}  // namespace

void TakeGrounds(CPage& page, CBlockColor ofDoubts, bool keepPlaces) {
    if (page.picture == nullptr) {
        return;
    }
    page.ground = FindPageGround(page);
    const CTextGrounds grounds(page, ofDoubts);
    page.grounds = FindSideGrounds(page);
    page.stripes = FindStripes(page);
    std::erase_if(page.blocks, [&](const CBlock& block) {
        const auto& [left, top, right, bottom] = block.rect;
        const CRect middle{(left + right) / 2, (top + bottom) / 2, (left + right) / 2 + 1, (top + bottom) / 2 + 1};
        return block.content == EContent::Separator && !block.IsBox() &&  // others may end at a line of their own
               std::ranges::any_of(page.stripes,
                                   [&](const CPageGround& stripe) { return Touches(stripe.rect, middle); });
    });
    DivideByGrounds(page, grounds);
    CSharedColors known;
    const auto color = [&](CBlock& boxed) {
        boxed.ground = known.Share(grounds.GetColor(boxed.frame));
        grounds.Put(boxed, boxed.ground);
    };
    for (std::size_t i = 0; i < page.blocks.size(); ++i) {
        CBlock& block = page.blocks[i];
        if (!block.frame.IsEmpty() && block.ground == Kavari::NoColor && grounds.IsFilled(block.frame)) {
            color(block);
        }
        if (!IsPlainText(block)) {
            FitToBar(grounds, page, block);
            grounds.PutOnPage(block);
            continue;
        }
        const auto isBoxBehind = [&](const CBlock& box) {
            return box.IsBox() && box.ground != Kavari::NoColor && box.frame.IncludesRect(block.rect);
        };
        if (const auto box = std::ranges::find_if(page.blocks, isBoxBehind); box != page.blocks.end()) {
            grounds.Put(block, box->ground);
            continue;
        }
        auto behind = std::ranges::find_if(page.grounds,
                                           [&](const CPageGround& each) { return each.rect.IncludesRect(block.rect); });
        const CRect box = behind == page.grounds.end() ? grounds.Find(block.rect, block.paragraphs.front()) : CRect();
        if (!box.IsEmpty()) {
            const CBlockColor ground = known.Share(grounds.GetColor(box));
            if (PutBehindTitles(box, ground, grounds, page)) {
                continue;
            }
            if (const auto row = keepPlaces ? std::nullopt : PutIntoRow(box, ground, grounds, page)) {
                i = *row;
                continue;
            }
            const auto isOnBar = [&](const CBlock& other) { return IsOn(box, other, page); };
            if (page.IsAcross(box) ||  // it holds more than a row can
                (keepPlaces && std::ranges::count_if(page.blocks, isOnBar) > 1)) {
                const CRect bar = grounds.WithPaperEdges(WithPicturesAtEnds(box, page));
                behind = page.grounds.insert(page.grounds.end(), {bar, ground});
            } else if (CBlock* const boxed = PutIntoFrame(page, box, true)) {
                boxed->hasLines = false;
                color(*boxed);
                continue;
            } else if (HoldsWhole(page, box)) {
                CBlock& own = DrawBoxBehind(page, box);
                own.hasLines = false;
                own.ground = ground;
                i = static_cast<std::size_t>(&own - page.blocks.data());
                continue;
            }
        }
        if (behind != page.grounds.end()) {
            grounds.Put(block, behind->color);
        } else {
            grounds.PutOnPage(block);
        }
    }
    TakeBackdrops(page, ofDoubts);
}

}  // namespace OcrExport
