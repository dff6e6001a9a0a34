/*
 * Collects the blocks of a document-processing layout by a depth-first search that puts a parent
 * before its children. The wanted flags decide separately whether a kind is collected and whether
 * it is entered, so the contents of a table can be found without the table itself. The root is
 * treated like any other block.
 */
#include "Layout/Translators/DPLayoutIterator.h"

#include "Layout/Translators/ExchangedFields.h"

namespace Kavari {

namespace DP = DocumentProcessing;

namespace {

struct CSearchedKind {
    TDPLayoutFlags collected;
    /// Nothing for a kind without children.
    VObj::COptional<TDPLayoutFlags> entered;
};

CSearchedKind GetSearched(DP::EBlockKind kind) {
    using enum TDPLayoutFlags;
    switch (kind) {
        case DP::EBlockKind::Container:
            return {Container, IntoContainers};
        case DP::EBlockKind::Text:
            return {Text, {}};
        case DP::EBlockKind::Table:
            return {Table, IntoTableCells};
        case DP::EBlockKind::RasterPicture:
            return {RasterPicture, {}};
        case DP::EBlockKind::VectorPicture:
            return {VectorPicture, {}};
        case DP::EBlockKind::Separator:
            return {Separator, {}};
        case DP::EBlockKind::SeparatorsBox:
            return {SeparatorGroup, IntoSeparatorGroups};
        case DP::EBlockKind::Barcode:
            return {Barcode, {}};
        case DP::EBlockKind::Checkmark:
            return {Checkmark, {}};
        case DP::EBlockKind::GroupCheckmark:
            return {CheckmarkGroup, IntoCheckmarkGroups};
    }
    // Reached by a kind without a case; as the switch has no default, compilers can warn of one.
    VObj::GenerateInternalError();
}

}  // namespace

CDPLayoutIterator::CBlocks CDPLayoutIterator::CollectBlocks(DP::IBlock& root) const {
    CBlocks found;
    Collect(root, found);
    return found;
}

void CDPLayoutIterator::Collect(DP::IBlock& block, CBlocks& found) const {
    const CSearchedKind searched = GetSearched(block.GetKind());
    if (wanted.Has(searched.collected)) {
        found.emplace_back(&block);
    }
    // Text inside a table is found only with both Text and IntoTableCells.
    if (!searched.entered || !wanted.Has(*searched.entered)) {
        return;
    }
    // Tables keep their children in cells; the other kinds that can be entered must be an
    // IBlockGroup.
    if (block.GetKind() == DP::EBlockKind::Table) {
        for (const auto& cell : PeerAs<DP::ITableBlock>(block).GetCells()) {
            Collect(*cell.content, found);
        }
    } else {
        for (const auto& child : PeerAs<DP::IBlockGroup>(block).children) {
            Collect(*child, found);
        }
    }
}

}  // namespace Kavari
