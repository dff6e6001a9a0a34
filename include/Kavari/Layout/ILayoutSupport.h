#pragma once

#include <Kavari/Layout/ILayout.h>

namespace TextLayout {
class IText;
class ITextStorage;
}  // namespace TextLayout

namespace Kavari {

/// "Kavari.LayoutSupport": common work on layouts and blocks.
class ILayoutSupport : public virtual VObj::IObject {
public:
    /// The texts that a page's storage has for a block: none or one.
    virtual VObj::CArray<VObj::CPtr<TextLayout::IText>> GetBlockTexts(const CGuidBasedIdentifier& blockId,
                                                                      TextLayout::ITextStorage& storage) = 0;

    /// Puts a copy of the new block in the place of the old one and gives the copy. The new region must lie in that of
    /// the blocks around; in a table's cell, where only texts and raster pictures may be put, it must stay the same.
    virtual IBlock& ReplaceBlock(IBlock& oldBlock, const IBlock& newBlock) = 0;
    /// Puts a new block of another kind, with the same region, in the place of the old one.
    virtual IBlock& ConvertBlock(IBlock& block, TBlockType type) = 0;
    /// Makes the block's region, and those above it, contain another one.
    virtual void ExtendRegion(IBlock& block, const Image::IRegion& region) = 0;

    // What recognition knows of a block. Containers and separators are always recognised and never out of date.

    virtual CBlockSignature GetSignature(IBlock& block) const = 0;
    virtual void SetSignature(IBlock& block, const CBlockSignature& signature) = 0;
    virtual CBlockSignature GetSecondarySignature(IBlock& block) const = 0;
    virtual void SetSecondarySignature(IBlock& block, const CBlockSignature& signature) = 0;
    virtual void SetRecognized(IBlock& block, bool isRecognized) = 0;
    virtual void SetOutOfDate(IBlock& block, bool isOutOfDate) = 0;

    /// The blocks that make a page worth keeping (`IKavariOptions::GetSignificantBlocks`).
    virtual VObj::CArray<IBlock*> CollectSignificantBlocks(ILayout& layout, const CBlockPredicate& isWanted = {}) = 0;
    bool HasSignificantBlocks(ILayout& layout) { return !CollectSignificantBlocks(layout).empty(); }
    /// Deletes them wherever they are, and the groups that are empty then.
    virtual void RemoveBlocksOfType(ILayout& layout, TBlockType type) = 0;

    // Files of blocks. One that cannot be read as such raises ERR_KV_BAD_BLOCKS_FILE.

    virtual VObj::CPtr<ILayout> LoadLayout(VObj::CUnicodeStringView path) = 0;
    virtual void SaveLayout(const ILayout& layout, VObj::CUnicodeStringView path) = 0;
};

}  // namespace Kavari
