#pragma once

#include "Layout/BlockCollection.h"

/// The changes of a block's place, region and children. Those of its fields are in BlockFields.h.
namespace Kavari {

class CBlockIdUndoEvent final : public CBlockBaseUndoEvent {
public:
    CBlockIdUndoEvent(const CBlockImpl& block, const CGuidBasedIdentifier& newId)
        : CBlockBaseUndoEvent(block, newId), previousId(block.GetId()) {}

    void Apply() override { GetBlock().SetId(previousId); }

private:
    const CGuidBasedIdentifier previousId;

    /// The next one knows the block by another identifier.
    bool Covers(const CBlockBaseUndoEvent&) const override { return false; }
};

class CBlockRegionUndoEvent final : public CBlockBaseUndoEvent {
public:
    explicit CBlockRegionUndoEvent(const CBlockImpl& block)
        : CBlockBaseUndoEvent(block), previous(&block.GetRegion()) {}

    void Apply() override { GetBlock().ChangeRegion(previous); }

private:
    const VObj::CPtr<const Image::IRegion> previous;

    /// A table's grid follows its region step by step.
    bool Covers(const CBlockBaseUndoEvent&) const override { return GetBlock().GetType() != TBlockType::Table; }
};

/// The base of the events of a block's children.
class CCollectionUndoEvent : public CBlockBaseUndoEvent {
protected:
    using CBlockBaseUndoEvent::CBlockBaseUndoEvent;

    CBlockCollectionImpl& GetCollection() const { return static_cast<CBlockCollectionImpl&>(GetBlock()); }

private:
    /// Each matters for those after it.
    bool Covers(const CBlockBaseUndoEvent&) const final { return false; }
};

class CCollectionInsertUndoEvent final : public CCollectionUndoEvent {
public:
    CCollectionInsertUndoEvent(const CBlockCollectionImpl& collection, int32_t insertedAt)
        : CCollectionUndoEvent(collection), index(insertedAt) {}

    void Apply() override { GetCollection().DeleteAt(index); }

private:
    const int32_t index;
};

/// Keeps the deleted blocks in stored form.
class CCollectionDeleteUndoEvent final : public CCollectionUndoEvent {
public:
    /// The indices go from the last to the first. The blocks are still there.
    CCollectionDeleteUndoEvent(const CBlockCollectionImpl& collection, VObj::CArray<int32_t> deletedIndices);

    void Apply() override;

private:
    const VObj::CArray<int32_t> indices;
    /// From the first to the last: a header and the kind's part each.
    VObj::CBytes blocks;
};

class CCollectionRenumberUndoEvent final : public CCollectionUndoEvent {
public:
    CCollectionRenumberUndoEvent(const CBlockCollectionImpl& collection, const VObj::CArray<int32_t>& permutation);

    void Apply() override { GetCollection().Reorder(inverse); }

private:
    VObj::CArray<int32_t> inverse;
};

}  // namespace Kavari
