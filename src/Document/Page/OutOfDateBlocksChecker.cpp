#include "Document/Page/OutOfDateBlocksChecker.h"

#include "Foundation/Interfaces/UndoGroup.h"
#include "Layout/LayoutSupport.h"

namespace Kavari {

namespace {

VObj::CArray<IBlock*> FindRecognizableBlocks(ILayout& layout) {
    return layout.GetRootContainer().FindBlocks(
        GetAllBlockTypesAndSearchFlags(), [](const IBlock& block) { return IsRecognizableBlockType(block.GetType()); });
}

}  // namespace

void COutOfDateBlocksChecker::Check() {
    CUndoStackGroup group(layout.GetUndoManager());
    CLayoutSupport support;
    // Their signatures depend on each other's regions, but not on whether they are out of date.
    for (IBlock* const block : FindRecognizableBlocks(layout)) {
        support.SetOutOfDate(*block, !block->IsRecognized() || !calculator.AreSignaturesValid(*block));
    }
    group.Close();
}

void MarkAllBlocksOutOfDate(ILayout& layout) {
    CUndoStackGroup group(layout.GetUndoManager());
    CLayoutSupport support;
    for (IBlock* const block : FindRecognizableBlocks(layout)) {
        if (block->IsRecognized()) {
            support.SetOutOfDate(*block, true);
        }
    }
    group.Close();
}

}  // namespace Kavari
