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
        support.SetOutOfDate(*block, IsOutOfDate(*block));
    }
    group.Close();
}

bool COutOfDateBlocksChecker::IsOutOfDate(IBlock& block) {
    const CLayoutSupport support;
    const CBlockSignature geometry = support.GetSignature(block);
    const CBlockSignature settings = support.GetSecondarySignature(block);
    const CBlockSignature none;
    return !block.IsRecognized() || (geometry == none && settings == none) ||
           calculator.Calculate(block, EBlockSignature::Primary) != geometry ||
           calculator.Calculate(block, EBlockSignature::Secondary) != settings;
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
