/*
 * Works on blocks and whole layouts from outside: replaces and converts blocks, passes on what
 * recognition notes about them, and loads and saves layouts as files. The class has no fields, so
 * the calls share nothing but the layout they work on. Two free functions go through all blocks of
 * a layout.
 */
#pragma once

#include <Kavari/Layout/ILayoutSupport.h>

namespace Kavari {

class CLayoutSupport final : public ILayoutSupport {
public:
    VObj::CArray<VObj::CPtr<TextLayout::IText>> GetBlockTexts(const CGuidBasedIdentifier& blockId,
                                                              TextLayout::ITextStorage& storage) override;
    // Go on with the returned block; the old one may no longer exist. The same holds for
    // ConvertBlock.
    IBlock& ReplaceBlock(IBlock& oldBlock, const IBlock& newBlock) override;
    IBlock& ConvertBlock(IBlock& block, TBlockType type) override;
    void ExtendRegion(IBlock& block, const Image::IRegion& region) override;

    CBlockSignature GetSignature(IBlock& block) const override;
    void SetSignature(IBlock& block, const CBlockSignature& signature) override;
    CBlockSignature GetSecondarySignature(IBlock& block) const override;
    void SetSecondarySignature(IBlock& block, const CBlockSignature& signature) override;
    void SetRecognized(IBlock& block, bool isRecognized) override;
    void SetOutOfDate(IBlock& block, bool isOutOfDate) override;

    // The pointers do not keep the blocks alive: hold them before changing the layout.
    VObj::CArray<IBlock*> CollectSignificantBlocks(ILayout& layout, const CBlockPredicate& isWanted) override;
    void RemoveBlocksOfType(ILayout& layout, TBlockType type) override;

    VObj::CPtr<ILayout> LoadLayout(VObj::CUnicodeStringView path) override;
    void SaveLayout(const ILayout& layout, VObj::CUnicodeStringView path) override;
};

/// The kinds of all blocks of the layout.
VObj::CEnumSet<TBlockType> GetLayoutBlockTypes(ILayout& layout);
/// Has no block count as recognised any more. Gives the identifiers of all blocks.
VObj::CArray<CGuidBasedIdentifier> ResetLayoutRecognition(ILayout& layout);

}  // namespace Kavari
