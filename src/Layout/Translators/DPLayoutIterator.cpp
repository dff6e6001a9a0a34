#include "Layout/Translators/DPLayoutIterator.h"

#include "Layout/Translators/ExchangedFields.h"

namespace Kavari {

using DocumentProcessing::EBlockKind;
using DocumentProcessing::IBlock;

namespace {

struct CSearchedKind {
    TDPLayoutSearch collected;
    /// Nothing for a kind without children.
    VObj::COptional<TDPLayoutSearch> entered;
};

CSearchedKind GetSearched(EBlockKind kind) {
    using enum TDPLayoutSearch;
    switch (kind) {
        case EBlockKind::Container:
            return {Container, IntoContainers};
        case EBlockKind::Text:
            return {Text, {}};
        case EBlockKind::Table:
            return {Table, IntoTables};
        case EBlockKind::RasterPicture:
            return {RasterPicture, {}};
        case EBlockKind::VectorPicture:
            return {VectorPicture, {}};
        case EBlockKind::Separator:
            return {Separator, {}};
        case EBlockKind::SeparatorsBox:
            return {SeparatorsBox, IntoSeparatorsBoxes};
        case EBlockKind::Barcode:
            return {Barcode, {}};
        case EBlockKind::Checkmark:
            return {Checkmark, {}};
        case EBlockKind::GroupCheckmark:
            return {GroupCheckmark, IntoCheckmarkGroups};
    }
    VObj::GenerateInternalError();
}

}  // namespace

CDPLayoutIterator::CBlocks CDPLayoutIterator::CollectBlocks(IBlock& root) const {
    CBlocks found;
    Collect(root, found);
    return found;
}

void CDPLayoutIterator::Collect(IBlock& block, CBlocks& found) const {
    const CSearchedKind searched = GetSearched(block.GetKind());
    if (wanted.Has(searched.collected)) {
        found.emplace_back(&block);
    }
    if (!searched.entered || !wanted.Has(*searched.entered)) {
        return;
    }
    if (block.GetKind() == EBlockKind::Table) {
        for (const auto& cell : PeerAs<DocumentProcessing::ITableBlock>(block).GetCells()) {
            Collect(*cell.content, found);
        }
    } else {
        for (const auto& child : PeerAs<DocumentProcessing::IBlockGroup>(block).children) {
            Collect(*child, found);
        }
    }
}

}  // namespace Kavari
