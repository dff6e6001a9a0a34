#include "Recognition/Layout/FileLayout.h"
#include "Recognition/Layout/FilePictures.h"
#include "Recognition/Layout/LayoutFinder.h"
#include "Recognition/Page/Turns.h"
#include "Recognition/Texts/TextComparison.h"

#include <algorithm>

/// What the layout finder does with digital pages, whose files tell the words.
namespace Recognition {

using DocumentProcessing::ITextBlock;

/// The tables of a digital page, with the rows that its file writes.
VObj::CArray<CTableGrid> CLayoutFinder::FindFileTables(const CFileText& file) const {
    VObj::CArray<CTableGrid> tables;
    const VObj::CArray<CFileItem> items = file.GetItemsBeside({}, BoundsOf(straight.pix.binary.get()));
    for (CTableGrid& grid : FindTablesBeside(*filePictures, straight, params.tables)) {
        VObj::CArray<VObj::CRect> words;
        std::ranges::transform(items, std::back_inserter(words), &CFileItem::rect);
        std::erase_if(words, [&](const VObj::CRect& word) { return !CoversMost(grid.GetRect(), word); });
        const auto isCut = [&](const VObj::CRect& word) {
            return std::ranges::any_of(grid.columns,
                                       [&](int32_t line) { return line > word.left && line < word.right; });
        };
        // Otherwise these are the edges of dark cells and of light letters on them.
        if (std::ranges::count_if(words, isCut) * 2 <= std::ssize(words)) {
            DivideAsWritten(grid, words);
            tables.push_back(std::move(grid));
        }
    }
    return tables;
}

/// The page's file, if it has most of the letters that one sees there. On a scan that somebody has stamped it has few.
const CFileText* CLayoutFinder::GetTellingFile(const VObj::CRect& part) const {
    const CFileText* const file = page.GetFileText(params.recognizer);
    VObj::CArray<VObj::CRect> covered;
    std::ranges::transform(solids, std::back_inserter(covered), &CSolid::place);
    return file != nullptr && file->IsWanted(params.recognizer) && !file->GetLayer().IsHidden() &&
                   file->Knows(part, covered)
               ? file
               : nullptr;
}

/// Beside the words of the file there are mostly logos and drawings, parts of which look like letters.
void CLayoutFinder::FindDrawings(const CFileText& file) {
    using DocumentProcessing::EBlockKind;
    if (params.page.suppressPictures || IsForTextsOnly()) {
        return;
    }
    const auto placeOf = [&](const VObj::CPtr<DocumentProcessing::IBlock>& block) {
        return straight.placement.FromPicture(block->region->GetBoundingRect());
    };
    for (std::size_t i = 0; i < blocks.size(); ++i) {
        if (blocks[i] == nullptr || blocks[i]->GetKind() != EBlockKind::Text) {
            continue;
        }
        VObj::CRect whole = placeOf(blocks[i]);
        const bool isSmall = std::min(Width(whole), Height(whole)) <= straight.resolution / 8;
        if ((isSmall && !filePictures) || file.Knows(whole, {}) || reader.HasSureWord({whole})) {
            continue;
        }
        if (filePictures) {
            blocks[i] = nullptr;
            continue;
        }
        for (VObj::CPtr<DocumentProcessing::IBlock>& other : blocks) {
            if (other != nullptr && other->GetKind() == EBlockKind::RasterPicture &&
                !Common(placeOf(other), whole).IsEmpty()) {
                whole = Joined(whole, placeOf(other));
                other = nullptr;
            }
        }
        blocks[i] = maker.MakePicture(whole);
    }
    std::erase(blocks, nullptr);
}

/// Where the file tells the words, it also tells which of them stand together, better than any picture. What else was
/// found stays, in its place among the texts.
void CLayoutFinder::DivideByFile(const CFileText& file, const VObj::CRect& part) {
    FindDrawings(file);
    CThings things;
    for (const VObj::CPtr<DocumentProcessing::IBlock>& block : blocks) {
        const DocumentProcessing::EBlockKind kind = block->GetKind();
        const VObj::CRect place = straight.placement.FromPicture(block->region->GetBoundingRect());
        // What is left of words where their letters reach beyond their frames is no text.
        if (kind != DocumentProcessing::EBlockKind::Text || !file.Knows(place, {})) {
            const bool isRule = kind == DocumentProcessing::EBlockKind::Separator;
            things.Add({place, isRule ? CFileItem::EKind::Rule : CFileItem::EKind::Thing}, block);
        }
    }
    VObj::CArray<CFileItem> taken = things.items;
    std::ranges::transform(solids, std::back_inserter(taken), [](const CSolid& solid) {
        return CFileItem{solid.place, CFileItem::EKind::Thing};
    });
    VObj::CArray<CFileItem> items = things.items;
    std::ranges::move(file.GetItemsBeside(taken, part), std::back_inserter(items));
    blocks.clear();
    AddDivided(DivideIntoBlocks(items, file.IsRightToLeft()), things);
    AddTurnedTexts(file, part);
    std::erase_if(found.texts, [&](const CFoundPage::CText& text) {
        return std::ranges::find(blocks, text.blockId, [](const auto& block) { return block->id; }) == blocks.end();
    });
}

void CLayoutFinder::AddDivided(const VObj::CArray<CFileBlock>& divided, const CThings& things) {
    for (const CFileBlock& block : divided) {
        if (block.thing) {
            blocks.push_back(things.blocks[*block.thing]);
        } else if (block.table) {
            blocks.push_back(maker.MakeTable(*block.table));
        } else {
            blocks.push_back(maker.MakeText(block.rects));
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
            const VObj::CPtr<ITextBlock> block = maker.MakeText({text.rect});
            block->graphic.turn = ToTurn(straight.placement.GetQuarters() + text.quarters);
            blocks.push_back(block);
        }
    }
}

/// Cells that hold pictures and no text.
void CLayoutFinder::PutPicturesIntoCells(const CFileText& file) {
    if (!filePictures || params.page.suppressPictures) {
        return;
    }
    const VObj::CArray<VObj::CRect> words = file.GetWordPlaces();
    for (const VObj::CPtr<DocumentProcessing::IBlock>& block : blocks) {
        const auto table = VObj::As<DocumentProcessing::ITableBlock>(block);
        if (table == nullptr) {
            continue;
        }
        for (const DocumentProcessing::CTableCell& cell : table->GetCells()) {
            const VObj::CRect place = straight.placement.FromPicture(table->GetCellRect(cell));
            const auto isInside = [&](const VObj::CRect& rect) { return CoversMost(place, rect); };
            if (std::ranges::any_of(*filePictures, isInside) && std::ranges::none_of(words, isInside)) {
                const CBlockMaker::CBlock picture = maker.MakePicture(place);
                picture->region->SetRects(cell.content->region->GetRects());
                table->GetCell(cell.place.left, cell.place.top).content = picture;
            }
        }
    }
}

/// Analysis may overlook what stands on a coloured ground. Where the page's file knows of it, it becomes a text.
void CLayoutFinder::AddFileLines(const VObj::CRect& part) {
    const CFileText* const file = page.GetFileText(params.recognizer);
    if (file == nullptr || !file->IsWanted(params.recognizer) ||
        params.extractions.objects.xInfoMode == Kavari::TObjectsExtractionXInfoMode::OnlyRasterInfo) {
        return;
    }
    for (const VObj::CRect& line : file->FindLinesBeside(GetTakenPlaces())) {
        if (part.IncludesRect(line)) {
            AddLine(line);
        }
    }
}

/// Where the file has letters that it can't name, and no text was found either, there is mostly a formula. With all
/// that stands beside it, it becomes a picture, unless it can be read.
void CLayoutFinder::AddUnreadLines(const VObj::CRect& part) {
    if (!filePictures || params.page.suppressPictures || IsForTextsOnly()) {
        return;
    }
    const VObj::CArray<VObj::CRect> taken = GetTakenPlaces();
    const auto isFree = [&](const VObj::CRect& rect) {
        return std::ranges::none_of(taken, [&](const VObj::CRect& place) { return !Common(place, rect).IsEmpty(); });
    };
    VObj::CArray<VObj::CRect> formulas;
    for (const VObj::CRect& line : page.GetFileText(params.recognizer)->FindLinesBeside(taken)) {
        if (!part.IncludesRect(line)) {
            continue;
        }
        if (!formulas.empty() && line.top < formulas.back().bottom && isFree(Joined(formulas.back(), line))) {
            formulas.back() = Joined(formulas.back(), line);
        } else {
            formulas.push_back(line);
        }
    }
    for (const VObj::CRect& formula : formulas) {
        AddLine(formula, reader.MeasureReading(formula, 0) >= LegibleConfidence);
    }
}

}  // namespace Recognition
