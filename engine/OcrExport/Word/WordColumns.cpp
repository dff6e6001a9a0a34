#include "OcrExport/Page/Cards.h"
#include "OcrExport/Page/CutColumns.h"
#include "OcrExport/Page/Directions.h"
#include "OcrExport/Page/Grounds.h"
#include "OcrExport/Page/JoinedLines.h"
#include "OcrExport/Page/NamedEntries.h"
#include "OcrExport/Page/Paper.h"
#include "OcrExport/Page/SideBySide.h"
#include "OcrExport/Word/WordWriter.h"

/// How word processors get a page whose texts flow in its columns: each band of columns is a section.
namespace OcrExport {

using Kavari::TRtfExportOptions;
using VObj::CRect;

/// Where its first line begins, or where the box around it can.
static int32_t GetTop(const CPage& page, const CBlock& block) {
    return block.frame.IsEmpty() ? GetTextTop(page, block) : page.ToTwips(block.frame.top);
}

/// Where the highest line of a band begins; 0 for one without blocks.
static int32_t GetTop(const CPage& page, const CBand& band) {
    VObj::CArray<int32_t> tops;
    for (const CBand::CColumn& column : band.columns) {
        if (!column.blocks.empty()) {
            tops.push_back(GetTop(page, *column.blocks.front()));
        }
    }
    return tops.empty() ? 0 : std::max(std::ranges::min(tops), 0);
}

/// None for a single one.
static VObj::CArray<CSectionLooks::CColumn> MeasureColumns(const CPage& page, const CBand& band) {
    VObj::CArray<CSectionLooks::CColumn> columns;
    for (std::size_t i = 0; i < band.columns.size() && band.columns.size() > 1; ++i) {
        const CBand::CColumn& column = band.columns[i];
        const int32_t next = i + 1 < band.columns.size() ? band.columns[i + 1].left : column.right;
        columns.push_back({page.ToTwips(column.right - column.left), page.ToTwips(std::max(next - column.right, 0))});
    }
    return columns;
}

/// Whether blocks that stand side by side in one column, as where a heading runs over several that it doesn't end,
/// would make it much longer than it is on the page.
static bool IsLonger(const CPage& page, const CBand::CColumn& column) {
    int32_t bottom = 0;
    int32_t written = 0;
    for (const CBlock* const block : column.blocks) {
        if (block->content != EContent::Separator && !HasTextBeside(*block, column)) {
            bottom = std::max(bottom, block->rect.bottom);
            written = std::max(written, block->rect.top) + block->rect.bottom - block->rect.top;
        }
    }
    return written - bottom > page.resolution / 2;
}

/// A heading may run over some columns, but not over the last one. No section has such columns, so the texts of that
/// one are taken: they keep their places.
static VObj::CArray<CBlock> TakeBesideHeadings(CPage& page) {
    const VObj::CArray<CBand> bands = FindBands(page);
    const auto isBeside = [&](const CBlock& block) {
        return block.content == EContent::Text && std::ranges::any_of(bands, [&](const CBand& band) {
                   const auto last = band.columns.end() - 1;
                   return std::ranges::find(last->blocks, &block) != last->blocks.end() &&
                          std::any_of(band.columns.begin(), last,
                                      [&](const auto& each) { return IsLonger(page, each); });
               });
    };
    VObj::CArray<CBlock> taken;
    VObj::CArray<CBlock> others;
    for (const CBlock& block : page.blocks) {
        (isBeside(block) ? taken : others).push_back(block);
    }
    page.blocks = std::move(others);
    return taken;
}

static bool HasLongerColumn(const CPage& page, std::span<const CBand> bands) {
    return std::ranges::any_of(bands, [&](const CBand& band) {
        return std::ranges::any_of(band.columns, [&](const auto& column) { return IsLonger(page, column); });
    });
}

/// Small pictures that are scattered over texts, as stickers are, keep their places, so that the texts can flow.
static void TakeScattered(CPage& page) {
    VObj::CArray<CBlock> others;
    for (const CBlock& block : page.blocks) {
        const auto isBeside = [&](const CBlock& other) {
            return IsPlainText(other) && other.rect.top < block.rect.bottom && other.rect.bottom > block.rect.top;
        };
        const bool isScattered = block.content == EContent::Picture &&
                                 8 * (block.rect.right - block.rect.left) < page.size.width &&
                                 std::ranges::any_of(page.blocks, isBeside);
        (isScattered ? page.logos : others).push_back(block);
    }
    page.blocks = std::move(others);
}

/// As little as printers can, so that what became a little longer still has room.
static int32_t GetLowestMargin(const CPage& page) {
    constexpr int32_t usual = 360;
    int32_t lowest = 0;
    std::ranges::for_each(page.blocks, [&](const CBlock& block) { lowest = std::max(lowest, block.rect.bottom); });
    return std::clamp((page.paper.height - page.ToTwips(lowest)) / 2, 0, usual);
}

/// Receipts and clippings often end right below their last line, which would go to a page of its own where the lines
/// above need a little more room. So they get paper for another line. That of a usual size stays what it is.
static int32_t FindPaperBelow(const CPage& page, int32_t marginBelow) {
    constexpr int32_t enough = 360;
    if (marginBelow >= enough || IsUsualPaper(page.paper)) {
        return 0;
    }
    int32_t highest = 0;
    ForEachLine(page.blocks, [&](const CLine& line, const CBlock&) {
        highest = std::max(highest, page.ToTwips(line.rect.bottom - line.rect.top));
    });
    return enough + highest;
}

static bool IsAtRight(const CBand::CColumn& column) {
    return std::ranges::all_of(column.blocks, [](const CBlock* block) {
        return block->content == EContent::Text && std::ranges::all_of(block->paragraphs, [](const CParagraph& each) {
                   return each.format.alignment == TextLayout::EAlignment::Right;
               });
    });
}

/// Whether it has nothing but short texts at one edge, as addresses and dates are, which another font makes longer, or
/// somebody who replaces them.
static bool HasSingleLinesOnly(const CBand::CColumn& column, TextLayout::EAlignment alignment) {
    const auto isSingleLine = [=](const CParagraph& paragraph) {
        return paragraph.lines.size() == 1 && paragraph.format.alignment == alignment;
    };
    return std::ranges::all_of(column.blocks, [&](const CBlock* block) {
        return block->content == EContent::Text && block->frame.IsEmpty() &&
               std::ranges::all_of(block->paragraphs, isSingleLine);
    });
}

/// Where the lines of a justified page end. One whose last word can't be divided may run over that edge, but gets
/// another end in word processors. Nothing if lines end anywhere.
static std::optional<int32_t> FindJustifiedEdge(const CPage& page) {
    constexpr std::size_t fewest = 10;
    VObj::CArray<int32_t> ends;
    VObj::CArray<int32_t> brokenEnds;  // without those of last lines
    int32_t lastBegin = 0;
    for (const CBlock& block : page.blocks) {
        for (const CParagraph& paragraph : block.IsInFlow() ? std::span(block.paragraphs) : std::span<CParagraph>()) {
            for (const CLine& line : paragraph.lines) {
                (&line == &paragraph.lines.back() ? ends : brokenEnds).push_back(line.rect.right);
                lastBegin = std::max(lastBegin, line.rect.left);
            }
        }
    }
    if (brokenEnds.size() < fewest) {
        return std::nullopt;
    }
    std::ranges::sort(brokenEnds, std::greater());
    const int32_t near = page.resolution / 25;
    const int32_t edge = brokenEnds[brokenEnds.size() / 4] + near;
    const auto isOver = [=](int32_t end) { return end > edge; };
    const auto isAt = [=](int32_t end) { return end <= edge && end > edge - 2 * near; };
    const auto overCount = std::ranges::count_if(ends, isOver) + std::ranges::count_if(brokenEnds, isOver);
    const bool isJustified = std::ranges::count_if(brokenEnds, isAt) * 3 > std::ssize(brokenEnds) * 2;
    const bool hasOneColumn = lastBegin < edge;
    return isJustified && hasOneColumn && overCount * 6 <= std::ssize(brokenEnds) ? std::optional(edge) : std::nullopt;
}

/// The outer columns of all bands reach to the edges of the page's text, and each a little further than its letters: a
/// font that is a little wider than the page's must not break the lines. Printers still leave a margin free.
static void WidenColumns(const CPage& wholePage, std::span<const CBlock> beside, VObj::CArray<CBand>& bands) {
    constexpr int32_t part = 50;
    // Where no line was broken, nothing tells how far they could go, but running titles may.
    const auto isBroken = [](const CParagraph& each) { return each.lines.size() > 1 || IsRightToLeft(each); };
    const bool areEdgesTold = std::ranges::any_of(wholePage.blocks, [&](const CBlock& block) {
        return !block.isRunningTitle && std::ranges::any_of(block.paragraphs, isBroken);
    });
    int32_t left = wholePage.size.width;
    int32_t right = 0;
    const bool hasMargins =
        !std::ranges::all_of(wholePage.blocks, [&](const CBlock& block) { return ReachesOut(wholePage, block); });
    const std::optional<int32_t> edge = FindJustifiedEdge(wholePage);
    for (const CBlock& block : wholePage.blocks) {
        if ((!hasMargins || !ReachesOut(wholePage, block)) && !(block.isRunningTitle && areEdgesTold)) {
            left = std::min(left, block.rect.left);
            right = std::max(right, edge && block.IsInFlow() ? std::min(block.rect.right, *edge) : block.rect.right);
        }
    }
    if (!areEdgesTold &&
        std::ranges::find(wholePage.blocks, EContent::Table, &CBlock::content) == wholePage.blocks.end()) {
        right = std::max(right, wholePage.size.width - left);
    }
    const int32_t spare = (right - left) / part + wholePage.resolution / 25;
    for (CBand& band : bands) {
        band.columns.front().left = left;
        CBand::CColumn& last = band.columns.back();
        int32_t end = std::min(right + spare, std::max(right, wholePage.size.width - wholePage.resolution / 4));
        for (const CBlock& block : beside) {
            const bool isBesideBand = block.rect.top < band.bottom && block.rect.bottom > band.top;
            end = isBesideBand ? std::min(end, last.right + (GetPlace(block).left - last.right) / 3) : end;
        }
        last.spare = std::min(spare, end - last.right);
        last.right = end;
        for (std::size_t i = 1; i < band.columns.size(); ++i) {
            CBand::CColumn& column = band.columns[i - 1];
            CBand::CColumn& next = band.columns[i];
            const int32_t gap = next.left - column.right;
            const auto widen = [&](const CBand::CColumn& each) {
                return std::max(std::min((each.right - each.left) / part + wholePage.resolution / 12, gap / 3), 0);
            };
            const auto widenAt = [&](const CBand::CColumn& each, TextLayout::EAlignment edge) {
                return HasSingleLinesOnly(each, edge) ? std::max(gap / 2, widen(each)) : widen(each);
            };
            column.spare = widen(column);
            column.right += widenAt(column, TextLayout::EAlignment::Left);
            next.left -= IsAtRight(next) ? widenAt(next, TextLayout::EAlignment::Right) : 0;
        }
    }
}

/// The lines around a page can't be far from its text's edges; so these are moved.
static void KeepNear(const CPage& page, const CRect& frame, VObj::CArray<CBand>& bands) {
    const int32_t most = page.ToPixels(CFrame::MostDistance);
    for (CBand& band : bands) {
        band.columns.front().left = std::clamp(band.columns.front().left, frame.left, frame.left + most);
        band.columns.back().right = std::clamp(band.columns.back().right, frame.right - most, frame.right);
    }
}

/// The lines around a place, as stripes.
static void AddLinesAround(CRect frame, const CStroke& stroke, VObj::CArray<CPageGround>& stripes) {
    constexpr int32_t finest = 10;  // finer ones are pale on screens
    const int32_t width = std::max(stroke.width, finest);
    for (int32_t count = stroke.kind == CStroke::EKind::Double ? 2 : 1; count > 0; --count) {
        stripes.push_back({{frame.left, frame.top, frame.right, frame.top + width}, stroke.color});
        stripes.push_back({{frame.left, frame.bottom - width, frame.right, frame.bottom}, stroke.color});
        stripes.push_back({{frame.left, frame.top, frame.left + width, frame.bottom}, stroke.color});
        stripes.push_back({{frame.right - width, frame.top, frame.right, frame.bottom}, stroke.color});
        frame = {frame.left + 2 * width, frame.top + 2 * width, frame.right - 2 * width, frame.bottom - 2 * width};
    }
}

/// The text begins as far below the lines around its page as on the scan, if programs can do so. They put running
/// titles and what is drawn behind the text within such lines, which would reach to the edge of the paper: so the
/// header has them then.
static void DrawAround(const CPage& page, const CRect& frame, CSectionLooks& looks) {
    const CRect lines{page.ToTwips(frame.left), page.ToTwips(frame.top), looks.paper.width - page.ToTwips(frame.right),
                      looks.paper.height - page.ToTwips(frame.bottom)};
    CRect& margins = looks.margins;
    margins.bottom = std::max(lines.bottom, 0);
    const int32_t near = page.resolution / 12;  // double ones may be that far apart
    const CStroke stroke = FindStroke(page, {frame.left, frame.top - near, frame.right, frame.top + near});
    if (!looks.header.IsEmpty() || !looks.footer.IsEmpty()) {
        AddLinesAround(page.ToTwips(frame), stroke, looks.header.stripes);
        return;
    }
    margins.top = std::clamp(margins.top, lines.top, lines.top + CFrame::MostDistance);
    looks.frame = {
        stroke,
        {std::max(margins.left - lines.left, 0), margins.top - lines.top, std::max(margins.right - lines.right, 0), 0}};
}

/// Whether a picture is a bracket or the like, and lines of text begin or end in its place.
static bool HoldsEndsOfLines(const CPage& page, const CBlock& picture) {
    constexpr int32_t fewest = 2;
    const int32_t near = page.resolution / 50;
    if (2 * (picture.rect.right - picture.rect.left) > picture.rect.bottom - picture.rect.top) {
        return false;  // texts run around it
    }
    const VObj::CRect inside{picture.rect.left + near, picture.rect.top, picture.rect.right - near,
                             picture.rect.bottom};
    int32_t count = 0;
    ForEachLine(page.blocks, [&](const CLine& line, const CBlock&) {
        const bool isNarrow = picture.rect.right - picture.rect.left < (line.rect.right - line.rect.left) / 2;
        count += isNarrow && Touches(line.rect, inside) ? 1 : 0;
    });
    return count >= fewest;
}

/// Whether pictures run off the paper at one side, beside texts, and nothing else follows there.
static bool IsCutByPaper(const CPage& page, const CBlock& picture) {
    const CRect& own = picture.rect;
    const auto isCut = [&](const CBlock& block) {
        const int32_t near = page.resolution / 50;
        return block.content == EContent::Picture &&
               (block.rect.left <= near) != (block.rect.right >= page.size.width - near);
    };
    const auto isBeside = [&](const CBlock& block) {
        return block.content != EContent::Picture && block.rect.top < own.bottom && block.rect.bottom > own.top;
    };
    const auto follows = [&](const CBlock& block) {
        return !isCut(block) && !block.isRunningTitle && block.rect.bottom > own.top && block.rect.left < own.right &&
               block.rect.right > own.left;
    };
    return isCut(picture) && std::ranges::any_of(page.blocks, isBeside) && std::ranges::none_of(page.blocks, follows);
}

/// Small pictures beside all texts of the page, as the logo of a series, keep their places in its margin, and brackets
/// theirs behind their text. So do those that the edge of the paper cuts.
static void TakeFromMargins(CPage& page) {
    int32_t left = page.size.width;
    int32_t right = 0;
    const auto isText = [](const CBlock& block) {
        return block.content == EContent::Text || block.content == EContent::Table;
    };
    for (const CBlock& block : page.blocks) {
        left = isText(block) ? std::min(left, block.rect.left) : left;
        right = isText(block) ? std::max(right, block.rect.right) : right;
    }
    const auto isInMargin = [&](const CBlock& block) {
        const CRect& rect = block.rect;
        const auto isBeside = [&](const CBlock& other) {
            return isText(other) && other.rect.top < rect.bottom && other.rect.bottom > rect.top;
        };
        return block.content == EContent::Picture && 8 * (rect.right - rect.left) < page.size.width &&
               (((rect.right <= left || rect.left >= right) && std::ranges::any_of(page.blocks, isBeside)) ||
                HoldsEndsOfLines(page, block));
    };
    VObj::CArray<CBlock> others;
    for (const CBlock& block : page.blocks) {
        (isInMargin(block) || IsCutByPaper(page, block) ? page.logos : others).push_back(block);
    }
    page.blocks = std::move(others);
}

/// Finds boxes, bars and places to fill in. What stands sideways or in a margin has no part in the page's columns, nor
/// have upright lines. Answers the place of the lines around the page.
CRect CWordWriter::PrepareForColumns(CPage& page) const {
    RemoveGroundEdges(page);
    const bool hasColors = Has(TRtfExportOptions::KeepTextAndBackgroundColor);
    DivideCards(page);
    const CRect frame = TakeFrames(page, hasColors, GetGroundOfDoubts(params));
    WriteBlanks(page);
    if (hasColors) {
        TakeGrounds(page, GetGroundOfDoubts(params));
    }
    std::erase_if(page.backdrops, [&](const CBackdrop& backdrop) {
        return !params.pictures || (!frame.IsEmpty() && backdrop.rect.IncludesRect(frame));
    });
    TakeSideBars(page);
    TakeDividers(page);
    std::erase_if(page.blocks, [](const CBlock& block) { return block.IsSideways() || block.IsUprightLine(); });
    TakeFromMargins(page);
    return frame;
}

/// How much lower than on the page its notes may end: never right above the titles below them.
int32_t CWordWriter::GetRoomBelowNotes(const CSectionLooks& looks, int32_t bottom, int32_t wanted) {
    constexpr int32_t apart = 160;
    const CRunningTitles& titles = looks.footer;
    const int32_t top =
        looks.paper.height - titles.distance - GetHeight(titles) - (titles.separator ? titles.separator->distance : 0);
    return titles.lines.empty() ? wanted : std::min(wanted, std::max(top - apart - bottom, 0));
}

/// Programs put notes where the text of their page ends. So that is hardly lower than on the page, if the text above
/// has room for what becomes a little longer.
int32_t CWordWriter::GetMarginBelow(const CPage& page, const CSectionLooks& looks, const CRect& notes) {
    constexpr int32_t enough = 1200;
    constexpr int32_t spare = 120;
    int32_t bottom = 0;
    std::ranges::for_each(page.blocks,
                          [&](const CBlock& block) { bottom = std::max(bottom, page.ToTwips(block.rect.bottom)); });
    if (bottom >= notes.bottom) {  // that of another column
        return page.paper.height - bottom - spare;
    }
    const int32_t wanted = std::max(enough - std::max(notes.top - bottom, 0), 0);
    return page.paper.height - notes.bottom - GetRoomBelowNotes(looks, notes.bottom, wanted);
}

/// What all sections of a page have in common.
CSectionLooks CWordWriter::MakePageLooks(const CPage& wholePage, const CRect& frame, const CBand& first) {
    const int32_t left = first.columns.front().left;
    const int32_t right = first.columns.back().right;
    const auto read = [&](bool isAbove) {
        CRunningTitles& titles =
            Repeat(isAbove ? lastHeaders : lastFooters, ReadTitles(wholePage, isAbove, left, right, tools.pageCount));
        for (CTitlePicture& each : titles.pictures) {
            if (each.packed == nullptr) {  // not yet for a page before
                each.packed = std::make_shared<const CPackedPicture>(
                    each.onPicture.parts.empty() ? PackPicture(wholePage, each.onPicture.rect, *params.pictures)
                                                 : PackBackdrop(wholePage, each.onPicture, *params.pictures));
            }
        }
        return titles;
    };
    CSectionLooks looks{wholePage.paper, {}, {}, true, read(true), read(false)};
    looks.margins = {std::max(wholePage.ToTwips(left), 0), GetTop(wholePage, first),
                     std::max(wholePage.paper.width - wholePage.ToTwips(right), 0), GetLowestMargin(wholePage)};
    if (!frame.IsEmpty()) {
        DrawAround(wholePage, frame, looks);
    } else if (tools.pageCount == 1 && looks.footer.lines.empty()) {
        looks.paper.height += FindPaperBelow(wholePage, looks.margins.bottom);
    }
    return looks;
}

/// Where they all stand; empty without any.
static CRect FindNotes(const CPage& page) {
    CRect notes;
    for (const CBlock& block : page.blocks) {
        if (block.isAside) {
            Unite(notes, page.ToTwips(block.rect));
        }
    }
    return notes;
}

/// Each band of the page is a section of its own. Where blocks stand as no columns do, all keep their places.
void CWordWriter::AddColumns(const CPage& writtenPage) {
    CPage wholePage = writtenPage;
    const CRect frame = PrepareForColumns(wholePage);
    TakeTitleTables(wholePage);
    TakeTitlePictures(wholePage);
    ReleaseInnerTitles(wholePage);
    TakeTitleSeparators(wholePage);
    if (frame.IsEmpty()) {
        SeparateJoinedLines(wholePage);
        TakeFromColumns(wholePage);
    }
    CPage page = WithoutTitles(wholePage);
    const CRect notes = FindNotes(page);
    TakeNotes(page);
    JoinBlocks(page);
    pageTurn.Mark(page);
    SeparateTextsAboveColumns(page);
    PutNamedEntriesIntoCells(page, GetGroundOfDoubts(params));
    PutSideBySideIntoCells(page, GetGroundOfDoubts(params));
    JoinLines(page);
    const VObj::CArray<CBlock> beside = TakeBesideHeadings(page);
    VObj::CArray<CBand> bands = FindBands(page);
    if (frame.IsEmpty() && HasLongerColumn(page, bands)) {  // lines around a page are finer where all keeps its place
        TakeScattered(page);
        bands = FindBands(page);
    }
    if (HasLongerColumn(page, bands)) {
        FinishTable();
        lastTable = nullptr;
        pageEnd = std::nullopt;
        AddPlaces(writtenPage);
        return;
    }
    if (bands.empty()) {
        bands = {{0, page.size.height, {{0, page.size.width, {}}}}};
    } else {
        WidenColumns(wholePage, beside, bands);
        KeepEdges(page, wholePage, bands);
    }
    if (!frame.IsEmpty()) {
        KeepNear(page, frame, bands);
    }
    CSectionLooks looks = MakePageLooks(wholePage, frame, bands.front());
    if (!notes.IsEmpty() && std::ranges::none_of(page.blocks, &CBlock::isAside)) {
        looks.margins.bottom = std::max(looks.margins.bottom, GetMarginBelow(page, looks, notes));
    }
    const int32_t pageTop = looks.margins.top;
    const bool isAlone = !frame.IsEmpty() || !page.grounds.empty() || !page.logos.empty() || !beside.empty() ||
                         !page.floating.empty() || std::ranges::any_of(writtenPage.blocks, &CBlock::IsSideways);
    const int32_t top = GoOnWithSection(page, notes, isAlone, bands, looks);
    const int32_t bottom = AddBands(writtenPage, page, beside, bands, looks, top);
    if (looks.canGrow) {
        EndPage(page, bottom, notes, pageTop);
    } else {
        pageEnd = std::nullopt;
    }
}

/// Below where the last line ended. Answers where the page's text ends.
int32_t CWordWriter::AddBands(const CPage& writtenPage, const CPage& page, std::span<const CBlock> beside,
                              std::span<const CBand> bands, CSectionLooks& looks, int32_t bottom) {
    int32_t lastColumnBottom = bottom;
    std::span<const CBlock> floating = page.floating;
    for (const CBand& band : bands) {
        looks.columns = MeasureColumns(page, band);
        if (!looks.columns.empty() && !looks.beginsPage) {
            // Programs differ in what they make of the room above a section's columns, so the last one above is longer.
            AddGap(GetTop(page, band), lastColumnBottom);
            bottom = std::max(bottom, lastColumnBottom);
        }
        EnterSection(looks);
        if (std::exchange(looks.beginsPage, false)) {
            AddGrounds(page);
            AddSidewaysTexts(writtenPage);
            AddGap(GetTop(page, band), bottom);  // below the lines around the page
        }
        const bool isLast = &band == &bands.back();
        for (; !beside.empty() && (isLast || beside.front().rect.top < band.bottom); beside = beside.subspan(1)) {
            AddPlacedText(page, beside.front());
        }
        for (; !floating.empty() && (isLast || floating.front().rect.top < band.bottom);
             floating = floating.subspan(1)) {
            AddFloating(writtenPage, page, floating.front(), bottom);
        }
        lastColumnBottom = AddBand(page, band, bottom);
    }
    return bottom;
}

/// Where a text has to begin, so that no line of the columns comes between it and the photo right above it.
static int32_t FindFloatingTop(const CPage& page, const CBlock& text) {
    const int32_t near = page.resolution / 4;
    int32_t top = text.rect.top;
    for (const CBlock& other : page.floating) {
        const CRect place = GetPlace(other);
        const bool isAbove = place.bottom <= text.rect.top && place.bottom > text.rect.top - near &&
                             place.left < text.rect.right && place.right > text.rect.left;
        top = isAbove ? std::min(top, place.bottom) : top;
    }
    return top;
}

/// What the text of columns runs around. `bottom` is where the last line above ended.
void CWordWriter::AddFloating(const CPage& writtenPage, const CPage& page, const CBlock& block, int32_t bottom) {
    CPosition position{page.ToTwips(block.rect)};
    if (!block.frame.IsEmpty() && !block.IsBox()) {
        AddPlacedText(page, block);
    } else if (block.content != EContent::Text) {
        position.isInText = block.content == EContent::Picture;
        position.fromText = position.place->top - bottom;
        AddNonText(writtenPage, block, 0, position);
    } else if (!block.paragraphs.empty()) {
        CRect place = page.ToTwips(block.rect);
        place.top = std::min(GetTextTop(page, block), page.ToTwips(FindFloatingTop(page, block)));
        Widen(place, block.paragraphs.front());
        const CBand::CColumn column{page.ToPixels(place.left), page.ToPixels(place.right), {}};
        floatingPlace = place;
        int32_t lastBottom = place.top;
        for (const CParagraph& paragraph : block.paragraphs) {
            AddColumnParagraph(page, Condense(page, paragraph), column, lastBottom);
        }
        floatingPlace = std::nullopt;
    }
}

/// Below what leaves a column no room for letters, if that stands right below a height: programs go on there by
/// themselves.
static int32_t PassFloating(const CPage& page, const CBand::CColumn& column, int32_t bottom) {
    const int32_t least = page.resolution * 4 / 5;
    const int32_t near = page.resolution / 6;
    for (const CBlock& block : page.floating) {
        const CRect place = GetPlace(block);
        const bool isFull = place.left < column.left + least && place.right > column.right - least;
        bottom =
            isFull && page.ToTwips(place.top - near) < bottom ? std::max(bottom, page.ToTwips(place.bottom)) : bottom;
    }
    return bottom;
}

/// Answers where its last column ends; `bottom` becomes where the longest one does.
int32_t CWordWriter::AddBand(const CPage& page, const CBand& band, int32_t& bottom) {
    const int32_t top = bottom;
    int32_t columnBottom = top;
    for (const CBand::CColumn& column : band.columns) {
        textWidth = page.ToTwips(column.right - column.left);
        if (&column != &band.columns.front()) {
            AddBreak(EBreak::Column);
        }
        columnBottom = PassFloating(page, column, top);
        if (band.columns.size() > 1 && &column == &band.columns.front()) {
            // Some programs would move the other columns down, too, also by the room in a box.
            constexpr int32_t thin = 40;
            const CBlock& first = *column.blocks.front();
            AddGap(std::max(GetTop(page, first), first.frame.IsEmpty() ? 0 : columnBottom + thin), columnBottom, true);
        }
        for (const CBlock* const block : column.blocks) {
            columnBottom = PassFloating(page, column, columnBottom);
            AddColumnBlock(page, *block, column, columnBottom);
        }
        bottom = std::max(bottom, columnBottom);
    }
    return columnBottom;
}

/// What stands at the foot of the paper, or in its last third far below all else, comes a little nearer: it stays on
/// its page when the texts above become longer.
int32_t CWordWriter::GetRoomAbove(int32_t top, int32_t bottom) const {
    constexpr int32_t wide = 480;
    constexpr int32_t veryWide = 1440;
    constexpr int32_t spare = 160;
    const int32_t room = std::max(top - bottom, 0);
    const int32_t height = GetSection()->paper.height;
    const bool isFoot = (room > wide && top > height * 4 / 5) || (room > veryWide && top > height * 2 / 3);
    return room - (isFoot ? std::min(spare, room / 4) : 0);
}

/// A blank line up to a height, which becomes the bottom. Programs may begin a page below it if it isn't kept with what
/// follows: those that balance columns do above one, and others leave a heading behind.
void CWordWriter::AddGap(int32_t top, int32_t& bottom, bool isKept) {
    constexpr int32_t least = 40;
    if (top - bottom >= least) {
        CParagraphLooks looks;
        looks.lineDistance = GetRoomAbove(top, bottom);
        looks.isRoom = isKept;
        CParagraph line;
        line.runs = {{u" ", {}}};  // programs may drop an empty line before a section
        AddParagraph(line, looks);
        bottom = top;
    }
}

}  // namespace OcrExport
