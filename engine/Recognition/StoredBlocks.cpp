#include "Recognition/BlockReader.h"
#include "Recognition/Layout/Marks/Barcodes.h"
#include "Recognition/Texts/Underlines.h"
#include "Recognition/Texts/WordColors.h"

#include <TextLayout/ITextVariantsStorage.h>

#include <algorithm>
#include <span>
#include <utility>

/// How texts that were read get into the storage of their page, with the room that they have there.
namespace Recognition {

using DocumentProcessing::EBlockKind;
using DocumentProcessing::IBlock;
using DocumentProcessing::ITableBlock;
using TextLayout::CRecognizedText;

static TextLayout::CTextTableGrid GetGrid(const ITableBlock& table) {
    TextLayout::CTextTableGrid grid;
    for (int32_t i = 0; i <= table.GetColumnCount(); ++i) {
        grid.columns.push_back(table.GetColumnLine(i));
    }
    for (int32_t i = 0; i <= table.GetRowCount(); ++i) {
        grid.rows.push_back(table.GetRowLine(i));
    }
    for (const DocumentProcessing::CTableCell& cell : table.GetCells()) {
        grid.cells.push_back({cell.place, cell.content->id});
    }
    return grid;
}

/// What is read of a scan stands in a region that is a little wider.
VObj::CRect CBlockReader::FindPlace(const CGroup& group) const {
    VObj::CRect place = group.block->region->GetBoundingRect();
    const CJob* const job = group.firstJob < group.endJob ? &jobs[group.firstJob] : nullptr;
    if (group.block->GetKind() == EBlockKind::Text && job != nullptr && job->fonts.empty() && job->text &&
        !job->text->lines.empty()) {
        place = job->text->lines.front().rect;
        for (const TextLayout::CRecognizedLine& line : job->text->lines) {
            place = Joined(place, line.rect);
        }
    }
    return place;
}

/// Lines could go as far as the widest text or table above or below that ends before whatever stands beside theirs.
VObj::CRect CBlockReader::FindRoom(const VObj::CRect& own, const VObj::CArray<VObj::CRect>& places,
                                   const VObj::CArray<VObj::CRect>& pictures, int32_t pageWidth) const {
    int32_t left = INT32_MIN;
    int32_t right = INT32_MAX;
    const auto endAt = [&](const VObj::CRect& other) {
        if (other.top < own.bottom && own.top < other.bottom) {
            left = other.right <= own.left ? std::max(left, other.right) : left;
            right = other.left >= own.right ? std::min(right, other.left) : right;
        }
    };
    std::ranges::for_each(places, endAt);
    std::ranges::for_each(pictures, endAt);
    const int32_t gutter = page.GetStraight(jobs.front().block->recognizerParams).resolution * 2 / 5;
    VObj::CRect room = own;
    for (std::size_t i = 0; i < places.size(); ++i) {
        const VObj::CRect& other = places[i];
        const EBlockKind kind = groups[i].block->GetKind();
        const bool hasText = kind == EBlockKind::Text || kind == EBlockKind::Table;
        if (hasText && other.left < own.right && own.left < other.right) {
            room.left = std::min(room.left, other.left >= left ? other.left : left + gutter);
            room.right = std::max(room.right, other.right <= right ? other.right : right - gutter);
        }
    }
    // A few names at the end of a letter may have a page of their own, whose margins are as wide as each other.
    const bool isAlone = left == INT32_MIN && right == INT32_MAX && room.right - room.left < pageWidth / 2;
    room.right = isAlone ? std::max(room.right, pageWidth - room.left) : room.right;
    return room;
}

/// Between the lines that are drawn at both sides of a cell, and the margins that word processors leave there. Where
/// there are none, nobody knows how far its texts could go.
static VObj::CRect FindRoomInCell(const ITableBlock& table, const DocumentProcessing::ITextBlock& text,
                                  int32_t resolution) {
    const auto cell = std::ranges::find_if(
        table.GetCells(), [&](const DocumentProcessing::CTableCell& each) { return each.content->id == text.id; });
    if (cell == table.GetCells().end() || text.graphic.turn > DocumentProcessing::ETurn::None) {
        return {};
    }
    for (int32_t row = cell->place.top; row < cell->place.bottom; ++row) {
        if (table.GetColumnLineKind(cell->place.left, row) < 0 || table.GetColumnLineKind(cell->place.right, row) < 0) {
            return {};
        }
    }
    const int32_t margin = resolution * 3 / 40;
    VObj::CRect room = table.GetCellRect(*cell);
    room.left += margin;
    room.right -= margin;
    return room;
}

void CBlockReader::Store(TextLayout::IPageData& pageData, Synthesis::TParagraphExtraction extraction) const {
    const VObj::CPtr<TextLayout::ITextStorage> storage = pageData.GetTextStorage();
    VObj::CArray<VObj::CRect> pictures;  // texts end beside them
    for (const VObj::CPtr<IBlock>& block : CollectLeaves(pageData.GetLayout()->root->children)) {
        if (IsPicture(*block)) {
            pictures.push_back(block->region->GetBoundingRect());
        }
    }
    VObj::CArray<VObj::CRect> places;
    std::ranges::transform(groups, std::back_inserter(places), [&](const CGroup& group) { return FindPlace(group); });
    for (std::size_t i = 0; i < places.size(); ++i) {
        const CGroup& group = groups[i];
        const std::span<const CJob> own(jobs.data() + group.firstJob, jobs.data() + group.endJob);
        if (!std::ranges::all_of(own, [](const CJob& job) { return job.text.has_value(); })) {
            continue;
        }
        if (IsPicture(*group.block)) {
            StoreLabels(own, group.block->id, *storage);
            continue;
        }
        const VObj::CPtr<ITableBlock> table = VObj::As<ITableBlock>(group.block);
        if (table) {
            storage->SetTable(table->id, GetGrid(*table));
        } else if (const auto barcode = VObj::As<DocumentProcessing::IBarcodeBlock>(group.block)) {
            storage->SetBarcodeText(barcode->id, GetText(*barcode));
        }
        for (const CJob& job : own) {
            CRecognizedText text = job.pictured ? *job.pictured : *job.text;
            const TextLayout::CReadings readings = std::exchange(text.readings, {});
            MeasureColors(*page.GetDocument().GetImage(), !job.fonts.empty(),
                          job.block->graphic.turn <= DocumentProcessing::ETurn::None, text);
            FindUnderlines(page.GetStraight(job.block->recognizerParams), !job.fonts.empty(), text);
            const int32_t resolution = page.GetStraight(job.block->recognizerParams).resolution;
            text.room = table ? FindRoomInCell(*table, *job.block, resolution)
                              : FindRoom(places[i], places, pictures, pageData.GetImageSize().width);
            text.knownWords.clear();
            text.wordConfidences.clear();
            if (job.fonts.empty()) {
                storage->SetRecognizedText(job.block->id, std::move(text), extraction);
            } else {
                page.GetFileText(job.block->recognizerParams)
                    ->GetLayer()
                    .StoreText({std::move(text), job.fonts}, job.block->id, extraction, *storage);
            }
            if (!readings.IsEmpty()) {
                pageData.GetTextVariantsStorage()->SetReadings(job.block->id, readings);
            }
            job.block->text->status = Ocr::ERecognitionStatus::Recognized;
            job.block->text->textId = job.block->id;
        }
    }
}

}  // namespace Recognition
