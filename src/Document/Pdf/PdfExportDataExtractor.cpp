#include "Document/Pdf/PdfExportDataExtractor.h"

#include "Layout/Regions.h"

#include <Kavari/Layout/ITextBlock.h>

namespace Kavari {

namespace {

bool IsTurnedByQuarter(ITextBlock& block) {
    const TRotationType rotation = block.GetGraphicParams().GetRotation();
    return rotation == TRotationType::Clockwise || rotation == TRotationType::CounterClockwise;
}

/// Empty when none of its letters has a place.
VObj::CRect FindPlace(const TextLayout::CRecognizedText& text, const TextLayout::CRecognizedWord& word) {
    VObj::CArray<VObj::CRect> letters;
    for (int32_t i = word.begin; i < word.end; ++i) {
        letters.push_back(text.chars[static_cast<std::size_t>(i)].rect);
    }
    const auto region = CreateRegion();
    region->SetRects(letters);
    return region->GetBoundingRect();
}

}  // namespace

VObj::CArray<Export::CImportantArea> CPdfExportDataExtractor::GetImportantAreas() const {
    using enum TBlockSearchFlags;
    VObj::CArray<Export::CImportantArea> areas;
    for (IBlock* const block : layout.GetRootContainer().FindBlocks({Text, IntoContainers, IntoTableCells})) {
        const auto text = texts.GetRecognizedText(block->GetId().Guid());
        const bool isFlagged = !IsTurnedByQuarter(block->AsTextBlock());
        for (const auto& word : text ? text->words : VObj::CArray<TextLayout::CRecognizedWord>()) {
            const VObj::CRect place = FindPlace(*text, word);
            if (!place.IsEmpty()) {
                areas.push_back({place, isFlagged});
            }
        }
    }
    std::ranges::stable_partition(areas, &Export::CImportantArea::flag);
    return areas;
}

}  // namespace Kavari
