#include "Recognition/Layout/LayoutFinder.h"
#include "Recognition/Layout/Pictures/FilePictures.h"
#include "Recognition/Layout/Tables/FieldTables.h"
#include "Recognition/Layout/Tables/TableHeads.h"
#include "Recognition/Layout/Tables/TextRows.h"

#include <algorithm>

/// What the layout finder does with digital pages, whose files tell the words.
namespace Recognition {

/// The tables of a digital page, with the rows that its file writes.
VObj::CArray<CTableGrid> CLayoutFinder::FindFileTables(const CFileText& file) const {
    VObj::CArray<CTableGrid> tables;
    const VObj::CArray<CPageItem> items = file.GetItemsBeside({}, BoundsOf(straight.pix.binary.get()));
    const CPieces pieces = MakePieces(items);
    CLinedTables lined = FindTablesBeside(*filePictures, straight, params.tables);
    const VObj::CArray<CTableGrid> forms = FindTablesOfFields(lined.loneBoxes, pieces, straight.resolution);
    for (CTableGrid& grid : lined.tables) {
        const auto isPart = [&](const CTableGrid& form) { return !Common(form.GetRect(), grid.GetRect()).IsEmpty(); };
        if (std::ranges::any_of(forms, isPart)) {
            continue;
        }
        LeaveOutTitle(straight.invertedZones, grid);
        VObj::CArray<VObj::CRect> words;
        std::ranges::transform(items, std::back_inserter(words), &CPageItem::rect);
        std::erase_if(words, [&](const VObj::CRect& word) { return !CoversMost(grid.GetRect(), word); });
        const auto isCut = [&](const VObj::CRect& word) {
            return std::ranges::any_of(grid.columns,
                                       [&](int32_t line) { return line > word.left && line < word.right; });
        };
        // Otherwise these are the edges of dark cells and of light letters on them.
        if (std::ranges::count_if(words, isCut) * 2 <= std::ssize(words)) {
            DropLinesOfLetters(pieces, grid);
            DropGapsBetweenCells(pieces, grid);
            DivideAsTexts(pieces, grid);
            JoinCellsOfTexts(pieces, grid);
            if (grid.columns.size() < 3) {
                continue;
            }
            AddHeadAbove(pieces, grid);
            const CTableGrid withoutSums = grid;
            AddSumsBelow(pieces, grid);
            const VObj::CRect sums{grid.columns.front(), withoutSums.rows.back(), grid.columns.back(),
                                   grid.rows.back()};
            const auto isAmongSums = [&](const VObj::CRect& picture) { return !Common(picture, sums).IsEmpty(); };
            if (std::ranges::any_of(*filePictures, isAmongSums)) {  // a stamp would be cut by their rows
                grid = withoutSums;
            }
            AddNamesBeside(pieces, grid);
            tables.push_back(std::move(grid));
        }
    }
    std::ranges::copy(forms, std::back_inserter(tables));
    return tables;
}

/// The page's file, if it has most of the letters that one sees there. On a scan that somebody has stamped it has few.
const CFileText* CLayoutFinder::GetTellingFile(const VObj::CRect& part) const {
    const CFileText* const file = page.GetFileText(params.recognizer);
    VObj::CArray<VObj::CRect> covered;
    std::ranges::transform(solids, std::back_inserter(covered), &CSolid::place);
    return file != nullptr && file->IsWanted(params.recognizer) && !file->GetLayer().IsHidden() &&
                   (file->Knows(part, covered) || HasOnlyLabels(*file, BoundsOf(straight.pix.binary.get())))
               ? file
               : nullptr;
}

/// The letters of answers stand in small boxes before these, as bullets do.
static void TellLettersInBoxes(const VObj::CArray<VObj::CRect>& frames, VObj::CArray<CPageItem>& items) {
    for (CPageItem& item : items) {
        item.beginsItem |=
            item.kind == CPageItem::EKind::Word && item.letterCount == 1 &&
            std::ranges::any_of(frames, [&](const VObj::CRect& frame) { return CoversMost(frame, item.rect); });
    }
}

/// Where the file tells the words, it also tells which of them stand together, better than any picture. What else was
/// found stays, in its place among the texts.
void CLayoutFinder::DivideByFile(const CFileText& file, const VObj::CRect& part) {
    const CThings things = MakeThings(part);
    VObj::CArray<CPageItem> items = things.items;
    std::ranges::move(file.GetItemsBeside(things.items, part), std::back_inserter(items));
    TellLettersInBoxes(smallFrames, items);
    AddDivided(DivideIntoBlocks(MakePieces(items), {file.IsRightToLeft(), CanHaveTables()}), things);
    AddTurnedTexts(file, part);
    AddUnwrittenTexts(file, things, part);
}

/// Some letters may only be drawn, or stand in the picture of a sheet of paper. The pieces of a frame are none: what
/// lies around words of the file would tell these twice, as would what is written on small pictures in a line.
void CLayoutFinder::AddUnwrittenTexts(const CFileText& file, const CThings& things, const VObj::CRect& part) {
    constexpr std::size_t fewest = 3;
    VObj::CArray<VObj::CRect> words = file.GetWordPlaces();
    std::ranges::sort(words, {}, &VObj::CRect::top);
    const int32_t tallest = words.empty() ? 0 : Height(std::ranges::max(words, {}, Height));
    VObj::CArray<VObj::CRect> letters = FindLetters(things, nullptr);
    const VObj::CArray<VObj::CRect> pictures = file.FindPicturesInLines({straight.placement.ToPicture(part)});
    std::erase_if(letters, [&](const VObj::CRect& letter) {
        const VObj::CRect place = straight.placement.ToPicture(letter);
        const auto first = std::ranges::lower_bound(words, letter.top - tallest, {}, &VObj::CRect::top);
        const auto last = std::ranges::lower_bound(first, words.end(), letter.bottom, {}, &VObj::CRect::top);
        return !CoversMost(part, letter) ||
               std::ranges::any_of(pictures, [&](const VObj::CRect& picture) { return CoversMost(picture, place); }) ||
               std::any_of(first, last, [&](const VObj::CRect& word) { return !Common(word, letter).IsEmpty(); });
    });
    if (letters.size() < fewest) {
        return;
    }
    for (const CDividedBlock& text : Divide({}, FindWords(std::move(letters), {}))) {
        const VObj::CRect place = text.GetFrame();
        const auto isInside = [&](const VObj::CRect& word) { return CoversMost(place, word); };
        if (std::ranges::none_of(words, isInside) && reader.HasSureWord({place})) {
            AddLine(place);
        }
    }
}

/// Texts at the edge of a page that run upwards or downwards come last. Pictures and tables have their own.
void CLayoutFinder::AddTurnedTexts(const CFileText& file, const VObj::CRect& part) {
    VObj::CArray<VObj::CRect> taken;
    for (const VObj::CPtr<DocumentProcessing::IBlock>& block : blocks) {
        if (block->GetKind() != DocumentProcessing::EBlockKind::Text) {
            taken.push_back(straight.placement.FromPicture(block->region->GetBoundingRect()));
        }
    }
    for (const CFileText::CTurnedText& text : file.GetTurnedTexts()) {
        const auto isOver = [&](const VObj::CRect& place) { return CoversMost(place, text.rect); };
        if (CoversMost(part, text.rect) && std::ranges::none_of(taken, isOver)) {
            AddTurnedText(text.rect, text.quarters);
        }
    }
}

}  // namespace Recognition
