/*
 * Undoes changes of a layout's own properties and the replacement of its root container. Both
 * events hold the layout itself, put back the state they keep within one undo group, and merge by
 * letting the earlier event stand for the later.
 */
#include "Layout/Undo/LayoutUndoEvents.h"

#include <VObj/Archive/StoredObjects.h>

namespace Kavari {

void CLayoutUndoEvent::Apply() {
    CUndoStackGroup group(layout->GetUndoManager());
    // Added before the setters run, while the layout still has the state that is about to be
    // undone. Without an undo manager there is nothing to add to.
    if (Undo::IUndoManager* const history = layout->GetUndoManager()) {
        // Otherwise the boolean alone would have no way back.
        history->AddEvent(VObj::Make<CLayoutUndoEvent>(*layout));
    }
    layout->SetFlags(record.flags);
    layout->SetColors(record.firstColor, record.secondColor);
    layout->SetProperties(*record.properties);
    layout->SetStoredBoolean(record.storedBoolean);
    group.Close();
}

bool CLayoutUndoEvent::TryMerge(const IUndoEvent& following, bool isAllowed, VObj::CPtr<IUndoEvent>& merged) {
    const auto* const next = dynamic_cast<const CLayoutUndoEvent*>(&following);
    if (!isAllowed || next == nullptr || next->layout != layout) {
        return false;
    }
    // This event has the older state, so the later one can be dropped.
    merged = VObj::CPtr<IUndoEvent>(this);
    return true;
}

// Stores the whole root as bytes, which later changes to its blocks do not reach. It must be made
// before the root is replaced.
CLayoutReplaceBlockUndoEvent::CLayoutReplaceBlockUndoEvent(CLayout& changedLayout)
    : layout(&changedLayout),
      rootId(changedLayout.GetRootContainer().GetId()),
      root(VObj::StoredBytes(changedLayout.GetRootContainer())) {}

void CLayoutReplaceBlockUndoEvent::Apply() {
    CUndoStackGroup group(layout->GetUndoManager());
    // The new root gets the old identifier first; the content is then loaded into it, so the root
    // has to be asked for again.
    layout->ReplaceRootContainer(rootId);
    VObj::LoadStoredBytes(layout->GetRootContainer(), root, u"<replaced root>");
    group.Close();
}

bool CLayoutReplaceBlockUndoEvent::TryMerge(const IUndoEvent& following, bool isAllowed,
                                            VObj::CPtr<IUndoEvent>& merged) {
    const auto* const next = dynamic_cast<const CLayoutReplaceBlockUndoEvent*>(&following);
    if (!isAllowed || next == nullptr || next->layout != layout) {
        return false;
    }
    merged = VObj::CPtr<IUndoEvent>(this);
    return true;
}

}  // namespace Kavari
