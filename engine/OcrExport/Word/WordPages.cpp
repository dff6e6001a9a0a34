#include "OcrExport/Page/Paper.h"
#include "OcrExport/Word/WordWriter.h"

#include <cmath>

/// How pages follow each other in a text that people will edit: as few sections and breaks as there were when it was
/// written.
namespace OcrExport {

using VObj::CRect;

/// In hundredths of the paper: no text that ends above fills its page.
constexpr int32_t UsualEnd = 86;
/// No page ends above only because a large picture follows, or all others would have to.
constexpr int32_t LeastEnd = 70;
constexpr int32_t SpareRoom = 200;
/// A page whose text begins so much lower than that of others has room above it, as that of a chapter.
constexpr int32_t MuchLower = 600;

static void MovePage(CPage& page, int32_t x) {
    MoveBlocks(page.blocks, x, 0);
    MoveBlocks(page.floating, x, 0);
    page.pictureRect.left += x;
    page.pictureRect.right += x;
}

/// Whether a page begins with the rest of a paragraph.
static bool GoesOn(const CBand& first) {
    const VObj::CArray<const CBlock*>& blocks = first.columns.front().blocks;
    return !blocks.empty() && !blocks.front()->paragraphs.empty() && blocks.front()->paragraphs.front().format.goesOn;
}

/// Where the texts of a page end that has but single lines; nothing where others tell the edge.
static VObj::COptional<int32_t> FindEndOfShortLines(const CPage& page) {
    int32_t end = 0;
    for (const CBlock& block : page.blocks) {
        const bool isShort = std::ranges::all_of(
            block.paragraphs, [](const CParagraph& each) { return each.lines.size() == 1 && !IsRightToLeft(each); });
        if (block.content == EContent::Table || !isShort) {
            return std::nullopt;
        }
        end = std::max(end, block.rect.right);
    }
    return end;
}

/// Scans of one paper lie a little more to the left or to the right, but their texts have the same edges. Those of a
/// sheet's two sides are often some millimetres apart. Another paper has edges of its own.
void CWordWriter::KeepEdges(CPage& page, CPage& wholePage, VObj::CArray<CBand>& bands) {
    constexpr int32_t mostBetweenSides = 300;
    constexpr int32_t tolerated = 90;
    const auto toPixels = [&](int32_t twips) {
        return static_cast<int32_t>(std::lround(double(twips) * page.resolution / 1440));
    };
    int32_t left = page.ToTwips(bands.front().columns.front().left);
    int32_t right = page.ToTwips(bands.front().columns.back().right);
    if (std::abs(page.paper.width - lastWidth) > mostBetweenSides) {
        lastLeft = left;
        lastRight = right;
    }
    lastWidth = page.paper.width;
    const int32_t shift = lastLeft - left;
    if (std::abs(shift) > tolerated && std::abs(shift) <= mostBetweenSides &&
        std::abs(right + shift - lastRight) <= 2 * tolerated) {
        const int32_t x = toPixels(shift);
        MovePage(page, x);
        MovePage(wholePage, x);
        for (CBand& band : bands) {
            for (CBand::CColumn& column : band.columns) {
                column.left += x;
                column.right += x;
            }
        }
        left += shift;
        right += shift;
    }
    // The last page often has only short lines. What reaches out of a text that goes on, as a box does, doesn't cut it.
    const int32_t outside = GoesOn(bands.front()) ? 2 * tolerated : tolerated;
    const VObj::COptional<int32_t> shortEnd =
        std::abs(left - lastLeft) <= tolerated ? FindEndOfShortLines(page) : std::nullopt;
    const int32_t end = shortEnd ? std::min(page.ToTwips(*shortEnd), right) : right;
    const bool isInside = left >= lastLeft - outside && end <= lastRight + outside;
    lastLeft = isInside || std::abs(left - lastLeft) <= tolerated ? lastLeft : left;
    lastRight = isInside || std::abs(right - lastRight) <= 2 * tolerated ? lastRight : right;
    for (CBand& band : bands) {
        band.columns.front().left = toPixels(lastLeft);
        band.columns.back().right = toPixels(lastRight);
    }
}

/// How much of what a page begins with must stand on it at least: programs leave no line of a paragraph alone, and no
/// heading without its text.
static int32_t FindLeastHeight(const CPage& page, const CBand::CColumn& column) {
    int32_t height = 0;
    for (const CBlock* const block : column.blocks) {
        if (block->content != EContent::Text) {
            const int32_t bottom = block->rows.size() > 2 ? block->rows[2] : block->rect.bottom;  // with a head
            return height + page.ToTwips(bottom - block->rect.top);
        }
        for (const CParagraph& paragraph : block->paragraphs) {
            constexpr int32_t fewest = 3;
            const auto lines = static_cast<int32_t>(paragraph.lines.size());
            height += Measure(page, paragraph).lineDistance * (lines <= fewest ? lines : 2);
            if (paragraph.role != TextLayout::EStyleRole::Heading) {
                return height;
            }
        }
    }
    return height;
}

static int32_t FindBottom(const CPage& page) {
    int32_t bottom = 0;
    std::ranges::for_each(page.blocks, [&](const CBlock& block) { bottom = std::max(bottom, block.rect.bottom); });
    return page.ToTwips(bottom);
}

/// The last thing on a page, which the next one may go on with; null if it is something else.
const CBlock* CWordWriter::FindLastTable(const CBand& last) {
    const VObj::CArray<const CBlock*>& blocks = last.columns.front().blocks;
    return last.columns.size() == 1 && !blocks.empty() && COpenTable::CanWait(*blocks.back()) ? blocks.back() : nullptr;
}

/// Whether the next page may belong to the section that this one ends with. The sections above it have to leave the
/// same room below, which isn't known yet: so only a full page can have some, whose text, list or table goes on.
bool CWordWriter::CanRunOn(const CPage& page, const VObj::CArray<CBand>& bands, CSectionLooks& looks) const {
    if (bands.back().columns.size() > 1) {
        return false;
    }
    if (bands.size() > 1) {
        const int32_t bottom = FindBottom(page);
        if (page.number >= tools.pageCount || bottom < looks.paper.height * UsualEnd / 100 ||
            (!pageTurn.EndsOpen() && !pageTurn.EndsInList() && FindLastTable(bands.back()) == nullptr)) {
            return false;
        }
        looks.margins.bottom = std::max(looks.paper.height - bottom - SpareRoom, 0);
    }
    return true;
}

bool CWordWriter::BelongsToSection(const CPage& page, const CBand& first, const CSectionLooks& looks) const {
    constexpr int32_t nearly = 30;
    constexpr int32_t tolerated = 300;
    const auto isNear = [](int32_t own, int32_t known, int32_t most) { return std::abs(own - known) <= most; };
    if (!pageEnd || page.number != pageEnd->page + 1 || first.columns.size() > 1 || looks.frame ||
        !isNear(looks.paper.width, section->paper.width, tolerated) ||
        !isNear(looks.paper.height, section->paper.height, tolerated) ||
        !isNear(looks.margins.left, section->margins.left, nearly) ||
        !isNear(looks.margins.right, section->margins.right, nearly) ||
        (section->overleaf && looks.margins.top + MuchLower < section->overleaf->top)) {
        return false;
    }
    if (FindBottom(page) >= pageEnd->most && !GoesOn(first)) {
        return false;
    }
    const int32_t number = std::max(looks.header.pageNumber, looks.footer.pageNumber);
    return (number < 0 || number == countedPage + 1) && (HasTitlesOfNext(looks) || HasTitlesOfFirst(looks));
}

static bool HasTitles(const CSectionLooks& looks, const CSectionLooks::CPageLooks& others) {
    return AreAlike(looks.header, others.header) && AreAlike(looks.footer, others.footer);
}

/// Whether a page that follows in the section has those of the last one, or of the last one on its side.
bool CWordWriter::HasTitlesOfNext(const CSectionLooks& looks) const {
    const bool isOnFirstSide = section->alternates && pageEnd->pageCount % 2 == 0;
    return !section->overleaf || HasTitles(looks, isOnFirstSide ? section->GetFirstPage() : section->GetOtherPages());
}

/// Whether it is the third one, with which a section shows that titles alternate.
bool CWordWriter::HasTitlesOfFirst(const CSectionLooks& looks) const {
    // Some programs go by the number of the page, others count the sheets.
    return canAlternate.value_or(true) && pageEnd->pageCount == 2 && !pageEnd->hadNotes &&
           (pageEnd->page - countedPage) % 2 == 0 && HasTitles(looks, section->GetFirstPage());
}

/// A page that was full goes on overleaf by itself, as it did when it was written: so nothing keeps people from adding
/// lines to it. Only one that ended before needs a break. Answers where the text begins, with the room above it.
int32_t CWordWriter::TurnPage(const CPage& page, CBand& first, const CSectionLooks& looks) {
    CBand::CColumn& column = first.columns.front();
    ++countedPage;
    const CParagraph* const paragraph = !column.blocks.empty() && !column.blocks.front()->paragraphs.empty()
                                            ? &column.blocks.front()->paragraphs.front()
                                            : nullptr;
    const bool goesOn = GoesOn(first);
    if (!section->overleaf) {
        section->overleaf = looks.GetFirstPage();
        if (!goesOn && looks.margins.top > section->margins.top + MuchLower &&
            AreAlike(looks.header, section->header)) {
            section->overleaf->top = section->margins.top;
        }
    }
    // What begins lower than other pages do has more room above it than usual, as that to sign in.
    const int32_t top = std::min(section->overleaf->top, looks.margins.top);
    const int32_t gap = paragraph == nullptr || goesOn ? 0 : GetGap(*paragraph) + looks.margins.top - top;
    const int32_t lowest = std::max({pageEnd->lowest, FindBottom(page), looks.paper.height * UsualEnd / 100});
    const int32_t needed = goesOn ? Measure(page, *paragraph).lineDistance : gap + FindLeastHeight(page, column);
    const bool hadNoRoom = looks.margins.top < top + MuchLower &&  // programs leave out what room a page begins with
                           pageEnd->bottom > looks.paper.height * LeastEnd / 100 &&
                           pageEnd->bottom + needed > lowest + SpareRoom;
    const bool isFull =
        !params.keepsPageBreaks && !pageEnd->hasNotes && !column.blocks.empty() && (goesOn || hadNoRoom);
    pageEnd->most = isFull ? std::min(pageEnd->most, pageEnd->bottom + needed) : pageEnd->most;
    const VObj::COptional<int32_t> tableBottom = isFull ? GoOnWithTable(page, column) : std::nullopt;
    if (!tableBottom || !column.blocks.empty()) {
        FinishTable();
    }
    lastTable = FindLastTable(first);
    pageEnd->runsOn = pageEnd->runsOn || isFull;
    if (tableBottom) {
        return *tableBottom;
    }
    // Some programs leave the first row of another table alone on the page where nothing says that it begins one.
    const bool runsOver = isFull && column.blocks.front()->content != EContent::Table;
    AddBreak(runsOver ? EBreak::FullPage : EBreak::Page);
    if (runsOver) {
        return looks.margins.top - gap;
    }
    // Programs leave the room above a paragraph that begins with a break on the page before.
    constexpr int32_t thin = 40;
    int32_t bottom = top;
    AddGap(looks.margins.top > top + thin ? top + thin : top, bottom);
    return bottom;
}

/// Pages that run on end where the fullest one did, or lines would come onto the page before.
void CWordWriter::KeepPagesApart() {
    if (pageEnd->runsOn) {
        const int32_t spare = std::clamp((pageEnd->most - pageEnd->lowest) / 2, 0, SpareRoom);
        section->margins.bottom = std::max(section->paper.height - pageEnd->lowest - spare, 0);
    }
}

/// All pages of the open section have its margins, also those without notes.
void CWordWriter::KeepNotesApart() {
    if (pageEnd->hadNotes) {
        const int32_t room = section->paper.height - pageEnd->lowest;
        section->margins.bottom =
            std::max(section->margins.bottom, room - GetRoomBelowNotes(*section, pageEnd->lowest, room));
    }
}

/// Writes what the page goes on with in the open section, if it does. `looks` are then those of the bands that are
/// left, and otherwise tell whether the next page may go on. A page that stands alone has things that no other one can
/// share. Answers where the text ends so far.
int32_t CWordWriter::GoOnWithSection(const CPage& page, const CRect& notes, bool isAlone, VObj::CArray<CBand>& bands,
                                     CSectionLooks& looks) {
    if (isAlone || !BelongsToSection(page, bands.front(), looks)) {
        FinishTable();
        pageEnd = std::nullopt;
        looks.canGrow = !isAlone && CanRunOn(page, bands, looks);
        lastTable = looks.canGrow ? FindLastTable(bands.back()) : nullptr;
        constexpr int32_t heightOfStripes = 100;  // the header that holds them pushes what begins higher
        return std::max(looks.margins.top, looks.header.stripes.empty() ? 0 : heightOfStripes);
    }
    section->alternates = section->alternates || !HasTitlesOfNext(looks);
    section->margins.bottom = std::min(section->margins.bottom, looks.margins.bottom);
    int32_t bottom = TurnPage(page, bands.front(), looks);
    pageEnd->hadNotes = pageEnd->hadNotes || !notes.IsEmpty();
    pageEnd->lowest = std::max(pageEnd->lowest, notes.bottom);
    KeepNotesApart();
    AddBand(page, bands.front(), bottom);
    bands.erase(bands.begin());
    if (!bands.empty()) {
        pageEnd->lowest = std::max(pageEnd->lowest, FindBottom(page));
        KeepPagesApart();
        KeepNotesApart();
    }
    looks = GetLastPageLooks();
    looks.canGrow = bands.empty();
    if (!looks.canGrow) {
        FinishTable();
    }
    return bottom;
}

/// A table at the end of a page and one at the beginning of the next are one, if they have the same columns. Answers
/// where that ends.
VObj::COptional<int32_t> CWordWriter::GoOnWithTable(const CPage& page, CBand::CColumn& column) {
    if (!waitingTable || column.blocks.empty()) {
        return std::nullopt;
    }
    const CBlock& table = *column.blocks.front();
    const VObj::COptional<int32_t> repeated = waitingTable->table.TakeRows(page, table);
    if (!repeated) {
        return std::nullopt;
    }
    CTableLooks& looks = waitingTable->looks;
    looks.headRowCount = std::max(looks.headRowCount, *repeated);
    column.blocks.erase(column.blocks.begin());
    return page.ToTwips(table.rect.bottom);
}

void CWordWriter::FinishTable() {
    if (waitingTable) {
        CWaitingTable whole = *std::exchange(waitingTable, std::nullopt);
        whole.looks.textEdges = CTextEdges(whole.table.Get());
        AddRoomyTable(whole.table.GetPage(), whole.table.Get(), std::move(whole.looks), whole.scale);
    }
}

/// For what else stands on the last page of the open section.
CSectionLooks CWordWriter::GetLastPageLooks() const {
    CSectionLooks looks = section->GetOverleaf();
    looks.header.pageNumber = looks.footer.pageNumber = -1;
    looks.beginsPage = false;
    return looks;
}

int32_t& CWordWriter::GetGap(const CParagraph& paragraph) {
    return paragraph.role == TextLayout::EStyleRole::Heading ? gapAboveHeading : gapAboveText;
}

void CWordWriter::KeepGap(const CPage& page, const CParagraph& paragraph, int32_t above) {
    constexpr int32_t widest = 600;
    const int32_t gap = std::max(Measure(page, paragraph).top - above, 0);
    GetGap(paragraph) = gap <= widest ? gap : GetGap(paragraph);
}

/// Pages whose text runs on end where the fullest one did, with room for what became a little longer. All are written
/// as if they began at the same height.
void CWordWriter::EndPage(const CPage& page, int32_t bottom, const CRect& notes, int32_t top) {
    pageEnd = pageEnd.value_or(CPageEnd{});
    pageEnd->page = page.number;
    ++pageEnd->pageCount;
    pageEnd->hadNotes = pageEnd->hadNotes || !notes.IsEmpty();
    pageEnd->hasNotes = std::ranges::any_of(page.blocks, &CBlock::isAside);
    const int32_t shift = section->overleaf ? section->overleaf->top - top : 0;
    pageEnd->bottom = bottom + shift + (pageEnd->hasNotes ? 0 : notes.bottom - notes.top);
    pageEnd->lowest = std::max({pageEnd->lowest, pageEnd->bottom, notes.bottom + shift});
    KeepPagesApart();
    KeepNotesApart();
}

}  // namespace OcrExport
