#include "OcrExport/Page/Columns.h"

#include "OcrExport/Page/FlowingText.h"
#include "OcrExport/Page/Lists.h"
#include "OcrExport/Page/TextColumns.h"

#include <algorithm>

namespace OcrExport {

namespace {

using CBlocks = VObj::CArray<const CBlock*>;

int32_t GetLeft(const CBlock* block) {
    return block->rect.left;
}
int32_t GetRight(const CBlock* block) {
    return block->rect.right;
}
int32_t GetTop(const CBlock* block) {
    return block->rect.top;
}
int32_t GetBottom(const CBlock* block) {
    return block->rect.bottom;
}
using GetEdge = int32_t (*)(const CBlock*);

/// Blocks that lie side by side in one direction follow each other there; those that overlap make one group.
VObj::CArray<CBlocks> GroupBlocks(CBlocks blocks, int32_t tolerated, GetEdge getStart, GetEdge getEnd) {
    std::ranges::stable_sort(blocks, {}, getStart);
    VObj::CArray<CBlocks> groups;
    int32_t groupEnd = 0;
    for (const CBlock* const block : blocks) {
        if (groups.empty() || getStart(block) >= groupEnd - tolerated) {
            groups.emplace_back();
            groupEnd = getEnd(block);
        }
        groups.back().push_back(block);
        groupEnd = std::max(groupEnd, getEnd(block));
    }
    return groups;
}

bool Continues(const CBand::CColumn& above, const CBand::CColumn& below) {
    return above.left < below.right && below.left < above.right;
}

/// Whether columns stay beside each other when those below go on with them. A title beside a logo may reach over
/// several columns of text.
bool StayApart(const CBand& above, const CBand& below, int32_t tolerated) {
    for (std::size_t i = 1; i < above.columns.size(); ++i) {
        if (above.columns[i].left < below.columns[i - 1].right - tolerated ||
            below.columns[i].left < above.columns[i - 1].right - tolerated) {
            return false;
        }
    }
    return true;
}

/// Whether a text goes on from the end of one column to the top of the next, which has nothing above it then.
bool BeginsWithRest(const CBand& band) {
    for (std::size_t i = 1; i < band.columns.size(); ++i) {
        const CBlock* const first = band.columns[i].blocks.front();
        if (band.columns[i - 1].blocks.back() + 1 == first && !first->paragraphs.empty() &&
            first->paragraphs.front().format.goesOn) {
            return true;
        }
    }
    return false;
}

/// Whether several columns begin with pictures, and are read after all above: those have their own texts.
bool BeginsWithPictures(const CBand& above, const CBand& below) {
    const CBlock* const first = below.columns.front().blocks.front();
    return above.columns.size() > 1 && below.columns.size() > 1 &&
           std::ranges::all_of(
               below.columns,
               [](const CBand::CColumn& column) { return column.blocks.front()->content == EContent::Picture; }) &&
           std::ranges::all_of(above.columns, [=](const CBand::CColumn& column) {
               return std::ranges::all_of(column.blocks, [=](const CBlock* block) { return block < first; });
           });
}

/// A row of blocks that all stand in the columns that other things cut into; nothing for any other. One of them may
/// have no block there.
VObj::COptional<CBand> DivideByTextColumns(const CPage& page, const CBlocks& row) {
    if (page.textColumns.empty()) {
        return std::nullopt;
    }
    CBand band{GetTop(row.front()), GetBottom(*std::ranges::max_element(row, {}, GetBottom)), {}};
    for (const VObj::CInterval& column : page.textColumns) {
        band.columns.push_back({column.begin, column.end, {}});
    }
    for (const CBlock* const block : row) {
        const VObj::CInterval* const column = FindTextColumn(page, page.textColumns, *block);
        if (column == nullptr) {
            return std::nullopt;
        }
        CBand::CColumn& own = band.columns[static_cast<std::size_t>(column - page.textColumns.data())];
        own.left = std::min(own.left, block->rect.left);
        own.right = std::max(own.right, block->rect.right);
        own.blocks.push_back(block);
    }
    return band;
}

/// A row of any other blocks: those that overlap stand in one column.
CBand DivideByGaps(const CBlocks& row, int32_t tolerated) {
    CBand band{GetTop(row.front()), GetBottom(*std::ranges::max_element(row, {}, GetBottom)), {}};
    int32_t narrowest = 2 * tolerated;  // such as a single figure
    for (const CBlock* const block : row) {
        narrowest = std::min(narrowest, GetRight(block) - GetLeft(block));
    }
    for (CBlocks& column : GroupBlocks(row, narrowest / 2, GetLeft, GetRight)) {
        std::ranges::stable_sort(column, {}, GetTop);
        band.columns.push_back({GetLeft(*std::ranges::min_element(column, {}, GetLeft)),
                                GetRight(*std::ranges::max_element(column, {}, GetRight)), std::move(column)});
    }
    return band;
}

/// The place of the column that the first one below goes on with; nothing when the lower band is one of its own. All
/// columns may go on, or a single one that is longer than the others: the text below stands close to it, and no other
/// column is read before that text.
VObj::COptional<std::size_t> FindContinued(const CBand& above, const CBand& below, int32_t close, int32_t tolerated) {
    if (BeginsWithRest(below) || BeginsWithPictures(above, below)) {
        return std::nullopt;
    }
    if (std::ranges::equal(above.columns, below.columns, Continues) && StayApart(above, below, tolerated)) {
        return 0;
    }
    const CBand::CColumn& first = below.columns.front();
    const auto goesOn = [&](const CBand::CColumn& column) { return Continues(column, first); };
    if (below.columns.size() > 1 || std::ranges::count_if(above.columns, goesOn) != 1) {
        return std::nullopt;
    }
    const auto column = std::ranges::find_if(above.columns, goesOn);
    const auto next = column + 1;
    const CBlock* const text = first.blocks.front();
    const bool isLonger = (next == above.columns.end() || text < next->blocks.front()) &&
                          text->rect.top - column->blocks.back()->rect.bottom <= close;
    return isLonger ? VObj::COptional<std::size_t>(column - above.columns.begin()) : std::nullopt;
}

/// The first column below goes on with the one at the place.
void Append(CBand& above, const CBand& below, std::size_t place) {
    above.bottom = below.bottom;
    for (std::size_t i = 0; i < below.columns.size(); ++i) {
        const CBand::CColumn& added = below.columns[i];
        CBand::CColumn& column = above.columns[place + i];
        column.left = std::min(column.left, added.left);
        column.right = std::max(column.right, added.right);
        column.blocks.insert(column.blocks.end(), added.blocks.begin(), added.blocks.end());
    }
}

/// The paragraphs up to a height become a block of their own; nothing when that would leave none on either side.
VObj::COptional<CBlock> CutOff(CBlock& block, int32_t y) {
    const auto isAbove = [&](const CParagraph& paragraph) {
        const VObj::CRect& first = paragraph.lines.front().rect;
        return (first.top + first.bottom) / 2 < y;
    };
    const auto firstBelow = std::ranges::find_if_not(block.paragraphs, isAbove);
    if (firstBelow == block.paragraphs.begin() || firstBelow == block.paragraphs.end()) {
        return std::nullopt;
    }
    CBlock above = block;
    above.paragraphs.assign(std::make_move_iterator(block.paragraphs.begin()), std::make_move_iterator(firstBelow));
    block.paragraphs.erase(block.paragraphs.begin(), firstBelow);
    FitToLines(above);
    FitToLines(block);
    return above;
}

/// Takes the text of lines off the beginning of their paragraph's runs. Its two forms differ in blanks and hyphens
/// only.
VObj::CArray<CRun> TakeLines(VObj::CArray<CRun>& runs, const VObj::CArray<CLine>& lines) {
    constexpr VObj::CUnicodeStringView blanks = u" \n";
    const auto isHyphen = [](char16_t c) { return c == u'-' || c == u'\u00AD' || c == LineHyphen; };
    const auto isLetter = [&](char16_t c) { return !isHyphen(c) && blanks.find(c) == blanks.npos; };
    std::ptrdiff_t left = 0;
    for (const CLine& line : lines) {
        left += std::ranges::count_if(line.text, isLetter);
    }
    VObj::CArray<CRun> taken;
    while (!runs.empty()) {
        CRun& run = runs.front();
        std::size_t end = 0;
        for (; end < run.text.size() && (left > 0 || isHyphen(run.text[end])); ++end) {
            left -= isLetter(run.text[end]) ? 1 : 0;
        }
        if (end > 0) {
            taken.push_back(run);
            taken.back().text.resize(end);
        }
        if (end < run.text.size()) {
            const std::size_t next = std::min(run.text.find_first_not_of(blanks, end), run.text.size());
            RemoveBeginning(runs, static_cast<int32_t>(next));
            break;
        }
        runs.erase(runs.begin());
    }
    if (lines.back().breaksWord && !taken.empty()) {
        VObj::CUnicodeString& end = taken.back().text;
        end.resize(isHyphen(end.back()) ? end.size() - 1 : end.size());
        end += u'-';
    }
    return taken;
}

/// Of all blocks the one that a line of another one stands beside; null without one.
const CBlock* FindBeside(const CPage& page, const CBlock& own, const CLine& line) {
    const int32_t tolerated = GetTolerance(page);
    const int32_t middle = (line.rect.top + line.rect.bottom) / 2;
    const auto found = std::ranges::find_if(page.blocks, [&](const CBlock& other) {
        const VObj::CRect& rect = other.rect;
        return &other != &own && rect.top <= middle && middle < rect.bottom && rect.left < own.rect.right - tolerated &&
               own.rect.left < rect.right - tolerated &&
               (rect.left >= line.rect.right - tolerated || rect.right <= line.rect.left + tolerated);
    });
    return found != page.blocks.end() ? &*found : nullptr;
}

/// A heading that ends a column, with a text as wide as several columns below, belongs to that text.
void MoveHeadings(CPage& page) {
    const int32_t tolerated = GetTolerance(page);
    for (std::size_t i = 0; i < page.blocks.size(); ++i) {
        const CBlock& block = page.blocks[i];
        const auto heading =
            std::find_if_not(block.paragraphs.rbegin(), block.paragraphs.rend(), [](const CParagraph& paragraph) {
                return paragraph.role == TextLayout::EStyleRole::Heading;
            }).base();
        if (heading == block.paragraphs.begin() || heading == block.paragraphs.end()) {
            continue;
        }
        const VObj::CRect rect = block.rect;
        const auto isBeside = [&](const CBlock& other) {
            return other.rect.left > rect.right - tolerated && other.rect.top < rect.bottom - tolerated &&
                   other.rect.bottom > rect.top + tolerated;
        };
        const auto isWideBelow = [&](const CBlock& other) {
            return other.content != EContent::Separator && !other.isRunningTitle && !other.isAside &&
                   other.rect.top > rect.bottom - tolerated && other.rect.left < rect.right - tolerated &&
                   other.rect.right > rect.right + (rect.right - rect.left) / 4;
        };
        const auto next =
            std::find_if(page.blocks.begin() + static_cast<std::ptrdiff_t>(i) + 1, page.blocks.end(), isWideBelow);
        if (next != page.blocks.end() && std::ranges::any_of(page.blocks, isBeside)) {
            if (auto above = CutOff(page.blocks[i], heading->lines.front().rect.top)) {
                CBlock moved = std::exchange(page.blocks[i], std::move(*above));
                page.blocks.insert(next, std::move(moved));
            }
        }
    }
}

}  // namespace

VObj::CArray<CBand> FindBands(const CPage& page) {
    const int32_t tolerated = GetTolerance(page);
    const int32_t close = page.resolution * 3 / 10;
    CBlocks blocks;
    for (const CBlock& block : page.blocks) {
        blocks.push_back(&block);
    }
    VObj::CArray<CBand> bands;
    bool isInTextColumns = false;
    for (const CBlocks& row : GroupBlocks(std::move(blocks), tolerated, GetTop, GetBottom)) {
        VObj::COptional<CBand> cut = DivideByTextColumns(page, row);
        const bool isBelowTextColumns = std::exchange(isInTextColumns, cut.has_value());
        if (cut && isBelowTextColumns) {
            Append(bands.back(), *cut, 0);
            continue;
        }
        CBand band = cut ? std::move(*cut) : DivideByGaps(row, tolerated);
        const bool isApart =
            bands.empty() || cut || isBelowTextColumns ||
            (bands.back().columns.size() > 1 && IsBarAcross(page, *band.columns.front().blocks.front()));
        const auto continued = isApart ? std::nullopt : FindContinued(bands.back(), band, close, tolerated);
        if (continued) {
            Append(bands.back(), band, *continued);
        } else {
            bands.push_back(std::move(band));
        }
    }
    for (CBand& band : bands) {
        std::erase_if(band.columns, [](const CBand::CColumn& column) { return column.blocks.empty(); });
    }
    return bands;
}

void SeparateBlocks(CPage& page) {
    const int32_t tolerated = GetTolerance(page);
    for (std::size_t i = 0; i < page.blocks.size(); ++i) {
        for (std::size_t other = 0; other < page.blocks.size(); ++other) {
            CBlock& block = page.blocks[i];
            const VObj::CRect rect = page.blocks[other].rect;
            const bool reachesAround =
                other != i && block.content == EContent::Text && rect.left < block.rect.right - tolerated &&
                block.rect.left < rect.right - tolerated && rect.top < block.rect.bottom - tolerated &&
                block.rect.top < rect.bottom - tolerated;
            if (!reachesAround) {
                continue;
            }
            for (const int32_t y : {rect.top, rect.bottom}) {
                if (auto above = CutOff(page.blocks[i], y)) {
                    page.blocks.insert(page.blocks.begin() + static_cast<std::ptrdiff_t>(i), std::move(*above));
                    ++i;
                    other += other >= i ? 1 : 0;
                }
            }
        }
    }
    MoveHeadings(page);
}

void SeparateTextsAboveColumns(CPage& page) {
    const int32_t least = page.resolution / 8;
    VObj::CArray<std::pair<std::size_t, int32_t>> cuts;
    for (const CBand& band : FindBands(page)) {
        const CBlock* const first = band.columns.front().blocks.front();
        const CBlock* const next = band.columns.size() > 1 ? band.columns[1].blocks.front() : nullptr;
        if (next != nullptr && IsPlainText(*first) && !next->paragraphs.empty() &&
            next->paragraphs.front().format.goesOn && next->rect.top - first->rect.top > least) {
            cuts.emplace_back(first - page.blocks.data(), next->rect.top);
        }
    }
    std::ranges::sort(cuts, std::greater());
    for (const auto& [place, y] : cuts) {
        if (VObj::COptional<CBlock> above = CutOff(page.blocks[place], y)) {
            page.blocks.insert(page.blocks.begin() + static_cast<std::ptrdiff_t>(place), std::move(*above));
        }
    }
}

bool IsBarAcross(const CPage& page, const CBlock& block) {
    return block.content == EContent::Table && page.IsAcross(block.rect);
}

bool ReachesOut(const CPage& page, const CBlock& block) {
    const int32_t near = page.resolution / 10;
    const bool isAtEdge = block.rect.left < near || block.rect.right > page.size.width - near;
    return IsBarAcross(page, block) || (block.content == EContent::Separator && isAtEdge);
}

/// Whether a line of text stands beside a picture, and not at its upper or lower edge.
static bool IsBeside(const CLine& line, const VObj::CRect& picture) {
    const int32_t height = (picture.bottom - picture.top) / 4;
    const int32_t width = (picture.right - picture.left) / 4;
    return line.rect.top < picture.bottom - height && line.rect.bottom > picture.top + height &&
           (line.rect.right < picture.left + width || line.rect.left > picture.right - width);
}

bool HasTextBeside(const CBlock& block, const CBand::CColumn& column) {
    return block.content == EContent::Picture && std::ranges::any_of(column.blocks, [&](const CBlock* other) {
               return std::ranges::any_of(other->paragraphs, [&](const CParagraph& paragraph) {
                   return std::ranges::any_of(paragraph.lines,
                                              [&](const CLine& line) { return IsBeside(line, block.rect); });
               });
           });
}

CBand::CColumn FindRoomBesidePictures(const CBlock& block, const CBand::CColumn& column) {
    CBand::CColumn room = column;
    const auto narrow = [&](const CLine& line, const VObj::CRect& picture) {
        if (IsBeside(line, picture) && line.rect.left < picture.left) {
            room.right = std::min(room.right, picture.left);
        } else if (IsBeside(line, picture)) {
            room.left = room.left == column.left ? line.rect.left : std::min(room.left, line.rect.left);
        }
    };
    for (const CBlock* const other : column.blocks) {
        if (other->content != EContent::Picture) {
            continue;
        }
        for (const CParagraph& paragraph : block.paragraphs) {
            std::ranges::for_each(paragraph.lines, [&](const CLine& line) { narrow(line, other->rect); });
        }
    }
    return room;
}

VObj::CArray<CParagraph> DivideBesideBlocks(const CPage& page, const CBlock& block) {
    VObj::CArray<CParagraph> divided;
    for (const CParagraph& paragraph : block.paragraphs) {
        if (std::ranges::any_of(paragraph.runs, [](const CRun& run) { return run.change != EChange::None; })) {
            divided.push_back(paragraph);
            continue;
        }
        const std::size_t first = divided.size();
        const CBlock* last = nullptr;
        for (const CLine& line : paragraph.lines) {
            const CBlock* const beside = FindBeside(page, block, line);
            if (divided.size() == first || beside != last) {
                divided.push_back(paragraph);
                divided.back().lines.clear();
            }
            last = beside;
            divided.back().lines.push_back(line);
        }
        VObj::CArray<CRun> runs = paragraph.runs;
        for (std::size_t i = first; divided.size() > first + 1 && i < divided.size(); ++i) {
            divided[i].runs = TakeLines(runs, divided[i].lines);
        }
    }
    return divided;
}

}  // namespace OcrExport
