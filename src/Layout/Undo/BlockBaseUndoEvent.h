#pragma once

#include <Kavari/GuidBasedIdentifier.h>

#include <VObj/Undo/Undo.h>

namespace Kavari {

class CBlockImpl;
class CLayout;
class COptionsOwner;

/// The base of the events that concern one block. An event knows its block by the identifier, since the block may be
/// deleted and made anew before the event is applied.
class CBlockBaseUndoEvent : public Undo::IUndoEvent {
public:
    bool IsOf(const CBlockImpl& block) const;
    /// The first of several changes of the same thing holds the state that undoing all of them restores.
    bool TryMerge(const IUndoEvent& following, bool isAllowed, VObj::CPtr<IUndoEvent>& merged) final;

protected:
    /// The block must be in a layout.
    explicit CBlockBaseUndoEvent(const CBlockImpl& block);
    /// For a block that will have another identifier when the event is applied.
    CBlockBaseUndoEvent(const CBlockImpl& block, const CGuidBasedIdentifier& laterId);
    ~CBlockBaseUndoEvent() override;

    /// A block that is no longer there is an internal error.
    CBlockImpl& GetBlock() const;
    /// The same block, as what belongs to it knows it.
    COptionsOwner& GetOwner() const;
    /// Whether this event restores all that the next one does. It has the same class and the same block.
    virtual bool Covers(const CBlockBaseUndoEvent& /*following*/) const { return true; }

private:
    const VObj::CPtr<CLayout> layout;
    const CGuidBasedIdentifier blockId;
};

}  // namespace Kavari
