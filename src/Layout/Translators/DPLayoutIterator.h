#pragma once

#include <DocumentProcessing/Blocks.h>
#include <Kavari/SharedSets.h>

namespace Kavari {

/// Searches a layout of the document-processing component. The flags name the kinds of blocks that are collected, and
/// those that are looked into.
class CDPLayoutIterator {
public:
    using CBlocks = VObj::CArray<VObj::CPtr<DocumentProcessing::IBlock>>;

    explicit CDPLayoutIterator(VObj::CEnumSet<TDPLayoutFlags> searchedKinds) : wanted(searchedKinds) {}

    /// The wanted blocks among the root and those below it; a block comes before its children.
    CBlocks CollectBlocks(DocumentProcessing::IBlock& root) const;

private:
    const VObj::CEnumSet<TDPLayoutFlags> wanted;

    void Collect(DocumentProcessing::IBlock& block, CBlocks& found) const;
};

}  // namespace Kavari
