/// A file of blocks:
///
///     "PL5L"    4 bytes
///     layout    see Layout.cpp
///     "PL5L"    again

#include "Layout/LayoutSupport.h"

#include "Foundation/Messages.h"
#include "Layout/BlockFactory.h"
#include "Library/KavariOptions.h"

#include <Kavari/Layout/ITableBlock.h>
#include <TextLayout/ITextStorage.h>
#include <VObj/Files/ReplacedFile.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

using VObj::Verify;

namespace {

constexpr std::array<char, 4> BlocksSignature{'P', 'L', '5', 'L'};

// A file with fewer than four bytes left keeps the zeros in `found` and so fails the same
// comparison as a wrong signature, with the same message. LoadLayout calls this on both sides of
// the layout.
void CheckBlocksSignature(VObj::CArchive& archive) {
    std::array<char, 4> found{};
    if (archive.Remaining() >= static_cast<int64_t>(found.size())) {
        archive.Read(found.data(), found.size());
    }
    if (found != BlocksSignature) {
        GenerateCheck(ERR_KV_BAD_BLOCKS_FILE, archive.Name());
    }
}

// A cell takes only a text or a picture, and its region must stay exactly as it was, since the
// grid determines it. The search stops only at the old block, so that block must be the content of
// one of this table's cells. ReplaceBlock ensures this by passing the old block's own parent.
IBlock& ReplaceCellBlock(ITableBlock& table, const IBlock& oldBlock, const IBlock& newBlock) {
    Verify(newBlock.GetType() == TBlockType::Text || newBlock.GetType() == TBlockType::RasterPicture);
    Verify(newBlock.GetRegion().IsEqual(oldBlock.GetRegion()));
    ITableCells& cells = table.GetCells();
    int32_t index = 0;
    while (&cells.GetAt(index)->GetBlock() != &oldBlock) {
        ++index;
    }
    // A listener may take it out of the table.
    const VObj::CPtr<ITableCell> cell(cells.GetAt(index));
    cell->SetBlock(newBlock);
    return cell->GetBlock();
}

// The new block goes in at the old one's index, which pushes the old one back: with the old block
// at 2, the new one gets 2 and the old one moves to 3. The index is therefore looked up again by
// identifier before deleting.
IBlock& ReplaceChild(IBlockCollection& siblings, const CGuidBasedIdentifier& oldId, const IBlock& newBlock) {
    IBlock& inserted = siblings.InsertAt(newBlock, siblings.IndexOf(oldId));
    // A listener may have deleted the old one.
    if (const int32_t index = siblings.IndexOf(oldId); index >= 0) {
        siblings.DeleteAt(index);
    }
    return inserted;
}

/// Also those groups below that lose their last child, or had none.
void RemoveFrom(IBlockCollection& blocks, TBlockType type) {
    // A group of the type to be removed is not entered, because it goes as a whole with its
    // children. Text is never entered, whatever IsGroupBlockType says of it.
    const auto isSearched = [&](const IBlock& block) {
        return block.GetType() != type && block.GetType() != TBlockType::Text && IsGroupBlockType(block.GetType());
    };
    // The groups are held before any of them is entered: deletions below may reach listeners,
    // which could change this collection while it is being walked by index.
    VObj::CArray<VObj::CPtr<IBlock>> groups;
    for (int32_t i = 0; i < blocks.GetCount(); ++i) {
        if (isSearched(*blocks.GetAt(i))) {
            groups.emplace_back(blocks.GetAt(i));
        }
    }
    for (const auto& group : groups) {
        RemoveFrom(group->AsBlockCollection(), type);
    }
    // Collected only after the groups below are done, so that groups emptied by that are found as
    // well. Removing pictures from a text, a container with one picture and a picture first
    // empties the container, then gives the indices 1 and 2. They are all taken before anything is
    // deleted here, so none of them shifts.
    VObj::CArray<int32_t> doomed;
    for (int32_t i = 0; i < blocks.GetCount(); ++i) {
        IBlock& block = *blocks.GetAt(i);
        if (block.GetType() == type || (isSearched(block) && block.AsBlockCollection().GetCount() == 0)) {
            doomed.push_back(i);
        }
    }
    if (!doomed.empty()) {
        blocks.DeleteRange(doomed);
    }
}

}  // namespace

// Gives one text at most: the element that the storage has under the block's GUID. If there is
// none, or it is not a text, the array is empty.
VObj::CArray<VObj::CPtr<TextLayout::IText>> CLayoutSupport::GetBlockTexts(const CGuidBasedIdentifier& blockId,
                                                                          TextLayout::ITextStorage& storage) {
    VObj::CArray<VObj::CPtr<TextLayout::IText>> texts;
    if (auto text = VObj::As<TextLayout::IText>(storage.FindElement(blockId.Guid()))) {
        texts.push_back(std::move(text));
    }
    return texts;
}

// Replacing

IBlock& CLayoutSupport::ReplaceBlock(IBlock& oldBlock, const IBlock& newBlock) {
    CBlockImpl* const parent = GetImpl(oldBlock).GetParent();
    // The new block needs a place among siblings or in a cell, so a block without a parent cannot
    // be replaced.
    Verify(parent != nullptr);
    CBlockEdit edit(*parent);
    if (parent->GetType() == TBlockType::Table) {
        return ReplaceCellBlock(parent->AsTableBlock(), oldBlock, newBlock);
    }
    // Checked before anything is inserted, so a block that reaches beyond its parent leaves the
    // collection as it was.
    Verify(parent->GetRegion().Includes(newBlock.GetRegion()));
    IBlock& inserted = ReplaceChild(parent->AsBlockCollection(), oldBlock.GetId(), newBlock);
    edit.Close();
    return inserted;
}

// Only the region is carried over. The result has a new identifier, and neither text, properties
// nor signatures of the old block. The swap goes through ReplaceBlock and keeps its rules: within
// a table, only text and raster pictures are possible as the type.
IBlock& CLayoutSupport::ConvertBlock(IBlock& block, TBlockType type) {
    const VObj::CPtr<CBlockImpl> converted = CreateBlockImpl(type, CGuidBasedIdentifier::Create());
    converted->SetRegionObject(block.GetRegion());
    return ReplaceBlock(block, *converted);
}

void CLayoutSupport::ExtendRegion(IBlock& block, const Image::IRegion& region) {
    GetImpl(block).ExtendRegion(region);
}

// What recognition knows

CBlockSignature CLayoutSupport::GetSignature(IBlock& block) const {
    return GetImpl(block).GetSignature();
}

void CLayoutSupport::SetSignature(IBlock& block, const CBlockSignature& signature) {
    GetImpl(block).SetSignature(signature);
}

CBlockSignature CLayoutSupport::GetSecondarySignature(IBlock& block) const {
    return GetImpl(block).GetSecondarySignature();
}

void CLayoutSupport::SetSecondarySignature(IBlock& block, const CBlockSignature& signature) {
    GetImpl(block).SetSecondarySignature(signature);
}

void CLayoutSupport::SetRecognized(IBlock& block, bool isRecognized) {
    GetImpl(block).SetRecognized(isRecognized);
}

void CLayoutSupport::SetOutOfDate(IBlock& block, bool isOutOfDate) {
    GetImpl(block).SetOutOfDate(isOutOfDate);
}

VObj::CArray<CGuidBasedIdentifier> ResetLayoutRecognition(ILayout& layout) {
    // Puts the changes to all blocks into one group, so that they are undone together.
    CUndoStackGroup group(layout.GetUndoManager());
    VObj::CArray<CGuidBasedIdentifier> ids;
    // The blocks are held for the whole loop, because the setters below may reach listeners that
    // take blocks out of the layout.
    for (const auto& block : HoldBlocks(layout.GetRootContainer().FindBlocks(GetAllBlockTypesAndSearchFlags()))) {
        ids.push_back(block->GetId());
        CBlockImpl& impl = GetImpl(*block);
        impl.ResetSignatures();
        // Signatures are reset on every block, but the recognised state only on kinds that can
        // have it. The identifiers returned include the other kinds too.
        if (IsRecognizableBlockType(impl.GetType())) {
            impl.SetRecognized(false);
        }
    }
    group.Close();
    return ids;
}

// Whole layouts

VObj::CEnumSet<TBlockType> GetLayoutBlockTypes(ILayout& layout) {
    VObj::CEnumSet<TBlockType> types;
    // Plain pointers are enough here, unlike in ResetLayoutRecognition, as nothing in the loop
    // changes the layout.
    for (const IBlock* const block : layout.GetRootContainer().FindBlocks(GetAllBlockTypesAndSearchFlags())) {
        types.Add(block->GetType());
    }
    return types;
}

VObj::CArray<IBlock*> CLayoutSupport::CollectSignificantBlocks(ILayout& layout, const CBlockPredicate& isWanted) {
    // Starts from the flags that GetBlockSearchFlags gives without arguments and adds one for each
    // type that the options call significant. A block must match this mask and also satisfy
    // `isWanted`.
    CBlockSearchMask wanted = GetBlockSearchFlags();
    GetKavariOptions()->GetSignificantBlocks().ForEach([&](TBlockType type) { wanted.Add(GetSearchFlag(type)); });
    return layout.GetRootContainer().FindBlocks(wanted, isWanted);
}

void CLayoutSupport::RemoveBlocksOfType(ILayout& layout, TBlockType type) {
    // Held because a listener may replace the layout's root during the removal. The root itself
    // stays even if it loses its last child: RemoveFrom deletes only what is inside the collection
    // it is given.
    const VObj::CPtr<IContainerBlock> root(&layout.GetRootContainer());
    CUndoStackGroup group(layout.GetUndoManager());
    RemoveFrom(*root, type);
    group.Close();
}

VObj::CPtr<ILayout> CLayoutSupport::LoadLayout(VObj::CUnicodeStringView path) {
    auto layout = VObj::CreateObject<ILayout>(u"Kavari.Layout");
    VObj::CFile file(path, VObj::EOpen::Read);
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
    CheckBlocksSignature(archive);
    layout->Serialize(archive);
    // The second signature shows that loading ended exactly where the layout did. A layout that
    // read too much or too little fails here and is not returned.
    CheckBlocksSignature(archive);
    return layout;
}

void CLayoutSupport::SaveLayout(const ILayout& layout, VObj::CUnicodeStringView path) {
    VObj::CReplacedFile file(path);
    VObj::CArchive archive(file.Content(), VObj::CArchive::EDirection::Storing);
    archive.Write(BlocksSignature.data(), BlocksSignature.size());
    archive.Store(layout);
    archive.Write(BlocksSignature.data(), BlocksSignature.size());
    // The archive is closed before the commit, so that everything written, the closing signature
    // included, is in the content by then.
    archive.Close();
    file.Commit();
}

}  // namespace Kavari
