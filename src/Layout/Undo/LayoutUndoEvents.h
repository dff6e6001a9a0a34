#pragma once

#include "Layout/Layout.h"

namespace Kavari {

/// A change of what belongs to the layout itself, but its options: the record as it was before.
class CLayoutUndoEvent final : public Undo::IUndoEvent {
public:
    explicit CLayoutUndoEvent(CLayout& changedLayout) : layout(&changedLayout), record(changedLayout.GetRecord()) {}

    void Apply() override;
    bool TryMerge(const IUndoEvent& following, bool isAllowed, VObj::CPtr<IUndoEvent>& merged) override;

private:
    const VObj::CPtr<CLayout> layout;
    const CLayout::CRecord record;
};

/// The replacement of a layout's root, which it keeps in stored form.
class CLayoutReplaceBlockUndoEvent final : public Undo::IUndoEvent {
public:
    explicit CLayoutReplaceBlockUndoEvent(CLayout& changedLayout);

    void Apply() override;
    bool TryMerge(const IUndoEvent& following, bool isAllowed, VObj::CPtr<IUndoEvent>& merged) override;

private:
    const VObj::CPtr<CLayout> layout;
    const CGuidBasedIdentifier rootId;
    const VObj::CBytes root;
};

}  // namespace Kavari
