#pragma once

#include <Kavari/Array.h>
#include <Kavari/Layout/IBlock.h>

namespace Kavari {

/// Hears what happens to the children of a block, at once. Indices count from 0.
class IBlockCollectionNotification {
public:
    virtual ~IBlockCollectionNotification() = default;

    virtual void OnInserted(IBlockCollection&, const VObj::CArray<int32_t>& /*indices*/) {}
    /// The indices go from the last to the first.
    virtual void OnBeforeDelete(IBlockCollection&, const VObj::CArray<int32_t>& /*indices*/) {}
    virtual void OnDeleted(IBlockCollection&, const VObj::CArray<int32_t>& /*indices*/,
                           const VObj::CArray<VObj::CPtr<IBlock>>& /*deleted*/) {}
    /// As given to `Reorder`.
    virtual void OnReordered(IBlockCollection&, const VObj::CArray<int32_t>& /*permutation*/) {}
};

/// The children of a block, in order. What kinds of blocks it may have says the block's interface.
class IBlockCollection : public IArray<IBlock>, public virtual INotifySource<IBlockCollectionNotification> {
public:
    /// -1 when no child has the identifier.
    virtual int32_t IndexOf(const CGuidBasedIdentifier& id) const = 0;

    /// Puts a copy of the block, with its identifier and all that is below it, in front of the child at the index, and
    /// gives the copy. A kind that may not be here, and an identifier that the layout has already, are internal errors.
    /// The copy belongs to the layout: where a listener may delete it at once, find it by its identifier instead.
    virtual IBlock& InsertAt(const IBlock& block, int32_t index) = 0;
    IBlock& Add(const IBlock& block) { return InsertAt(block, GetCount()); }

    /// The child at index i goes to `permutation[i]`; each index must occur once.
    virtual void Reorder(const VObj::CArray<int32_t>& permutation) = 0;
    virtual void Swap(int32_t first, int32_t second) = 0;

    /// In any order. None at all, and one that is not there, are internal errors.
    virtual void DeleteRange(const VObj::CArray<int32_t>& indices) = 0;
    void DeleteAt(int32_t index) { DeleteRange({index}); }
    virtual void DeleteAll() = 0;
};

/// A block with children.
class IGroupBlock : public virtual IBlock, public virtual IBlockCollection {
public:
    using IBlock::AddListener;
    using IBlock::RemoveListener;
    using IBlockCollection::AddListener;
    using IBlockCollection::RemoveListener;
};

}  // namespace Kavari
