#pragma once

#include <DocumentProcessing/Blocks.h>

namespace Kavari {

/// The blocks of a layout of the document-processing component that a search collects, and the groups that it looks
/// into. The kinds have numbers of their own.
VOBJ_ENUM(TDPLayoutSearch, 14, RasterPicture, VectorPicture, Text, Table, Barcode, Separator, Checkmark, GroupCheckmark,
          SeparatorsBox, Container, IntoContainers, IntoCheckmarkGroups, IntoSeparatorsBoxes, IntoTables);

class CDPLayoutIterator {
public:
    using CBlocks = VObj::CArray<VObj::CPtr<DocumentProcessing::IBlock>>;

    explicit CDPLayoutIterator(VObj::CEnumSet<TDPLayoutSearch> searchedKinds) : wanted(searchedKinds) {}

    /// The wanted blocks among the root and those below it; a block comes before its children.
    CBlocks CollectBlocks(DocumentProcessing::IBlock& root) const;

private:
    const VObj::CEnumSet<TDPLayoutSearch> wanted;

    void Collect(DocumentProcessing::IBlock& block, CBlocks& found) const;
};

}  // namespace Kavari
