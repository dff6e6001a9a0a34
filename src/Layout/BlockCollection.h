#pragma once

#include "Layout/BlockImpl.h"
#include "Layout/NotifySourceImpl.h"

#include <Kavari/Layout/IBlockCollection.h>

#include <span>

namespace Kavari {

class CBlockIndex;

/// The base of blocks with children. Edits are checked before they change anything; listeners may change the children
/// in any notice.
class CBlockCollectionImpl : public CBlockImpl,
                             public virtual IGroupBlock,
                             public CNotifySourceImpl<IBlockCollectionNotification> {
public:
    using CBlockImpl::CBlockImpl;
    ~CBlockCollectionImpl() override;

    using CBlockImpl::AddListener;
    using CBlockImpl::RemoveListener;
    using CNotifySourceImpl::AddListener;
    using CNotifySourceImpl::RemoveListener;

    int32_t GetCount() const final { return static_cast<int32_t>(children.size()); }
    IBlock* GetAt(int32_t index) const final;
    int32_t IndexOf(const CGuidBasedIdentifier& childId) const final;
    IBlock& InsertAt(const IBlock& block, int32_t index) final;
    void Reorder(const VObj::CArray<int32_t>& permutation) final;
    void Swap(int32_t one, int32_t other) final;
    void DeleteRange(const VObj::CArray<int32_t>& indices) final;
    void DeleteAll() final;

    IBlockCollection& AsBlockCollection() final { return *this; }
    std::size_t GetNestedCount() const noexcept final { return children.size(); }
    CBlockImpl& GetNested(std::size_t index) const final { return *children[index]; }
    /// Cuts the children to the region first.
    void ChangeRegion(VObj::CPtr<const Image::IRegion> newRegion) final;

    /// Inserts this very block, which is in no layout and has no parent.
    void Attach(VObj::CPtr<CBlockImpl> block, int32_t index);
    /// Fills a new block, which gets the area of the children as its region.
    void CopyChildrenOf(const CBlockCollectionImpl& other);
    /// Puts these children in front of the others, in this order. Blocks that are no longer children are passed over.
    void PutFirst(std::span<const VObj::CPtr<CBlockImpl>> sorted);
    /// The region itself, or a larger one when it lacks a part of a child.
    VObj::CPtr<const Image::IRegion> ExtendToChildren(const VObj::CPtr<const Image::IRegion>& region) const;
    /// The rectangle around the regions of all children.
    VObj::CRect GetChildrenBoundingRect() const;

protected:
    /// Whether blocks of the kind may be children here.
    virtual bool IsChildTypeAllowed(TBlockType childType) const = 0;
    /// The children's part of the stored form. Loading keeps the objects of the children that the record names.
    void SerializeChildren(VObj::CArchive& archive, EStoredTexts texts);

private:
    using CChildren = VObj::CArray<VObj::CPtr<CBlockImpl>>;
    CChildren children;

    bool HasChild(const CBlockImpl& block) const noexcept { return block.GetParent() == this; }
    /// The child's index, which is probably this one.
    int32_t FindChild(const CBlockImpl& child, int32_t guess = 0) const;
    bool HasIndex(int32_t index) const noexcept { return index >= 0 && index < GetCount(); }
    /// Whether another child here may not have the identifier.
    bool IsTaken(const CGuidBasedIdentifier& id) const;
    void VerifyCanAttach(CBlockImpl& block) const;
    void Insert(VObj::CPtr<CBlockImpl> block, int32_t index);
    VObj::CPtr<const Image::IRegion> GrowAround(const CBlockImpl& block);
    void DeleteEmptied(const CChildren& doomed, const VObj::CArray<int32_t>& expectedIndices);
    /// The children that would not be inside, if the block had this region.
    CChildren GetChildrenOutside(const Image::IRegion& newRegion) const;
    void CropToRegion(const Image::IRegion& newRegion);

    void LoadChildren(VObj::CArchive& archive, std::size_t count, EStoredTexts texts);
    VObj::CPtr<CBlockImpl> TakeChild(const CBlockHeader& header, CBlockIndex& ownIndex, const VObj::CArchive& archive);
    void KeepOnly(const CChildren& loaded, const VObj::CArchive& archive);
};

}  // namespace Kavari
