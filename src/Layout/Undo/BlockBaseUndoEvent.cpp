/*
 * Ties an undo event to a block by its layout and identifier, and looks the block up anew each
 * time it is needed. Successive events are merged by keeping the earlier one.
 */
#include "Layout/Undo/BlockBaseUndoEvent.h"

#include "Layout/Layout.h"

#include <typeinfo>

namespace Kavari {

CBlockBaseUndoEvent::CBlockBaseUndoEvent(const CBlockImpl& block) : CBlockBaseUndoEvent(block, block.GetId()) {}

CBlockBaseUndoEvent::CBlockBaseUndoEvent(const CBlockImpl& block, const CGuidBasedIdentifier& laterId)
    : layout(block.GetOwnLayout()), blockId(laterId) {
    VObj::Verify(static_cast<bool>(layout));
}

CBlockBaseUndoEvent::~CBlockBaseUndoEvent() = default;

bool CBlockBaseUndoEvent::IsOf(const CBlockImpl& block) const {
    return layout == block.GetOwnLayout() && blockId == block.GetId();
}

CBlockImpl& CBlockBaseUndoEvent::GetBlock() const {
    // Searched at each call: a pointer kept from before could belong to a block deleted since.
    CBlockImpl* const block = layout->GetIndex().Find(blockId);
    VObj::Verify(block != nullptr);
    return *block;
}

COptionsOwner& CBlockBaseUndoEvent::GetOwner() const {
    return GetBlock();
}

bool CBlockBaseUndoEvent::TryMerge(const IUndoEvent& following, bool isAllowed, VObj::CPtr<IUndoEvent>& merged) {
    // Exactly the same class, which also makes the cast below valid.
    if (!isAllowed || typeid(following) != typeid(*this)) {
        return false;
    }
    const auto& next = static_cast<const CBlockBaseUndoEvent&>(following);
    // Covers comes last, as it may rely on the same class and block.
    if (next.layout != layout || next.blockId != blockId || !Covers(next)) {
        return false;
    }
    merged = VObj::CPtr<IUndoEvent>(this);
    return true;
}

}  // namespace Kavari
