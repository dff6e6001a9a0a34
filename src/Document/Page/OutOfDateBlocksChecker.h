#pragma once

#include "Layout/BlockSignatureCalculator.h"

namespace Kavari {

/// Finds the blocks of a layout whose results no longer fit them, since they or the options were changed.
class COutOfDateBlocksChecker {
public:
    COutOfDateBlocksChecker(IDocumentOptions& options, ILayout& checkedLayout)
        : layout(checkedLayout), calculator(checkedLayout, &options) {}

    /// Says of each block that has something to recognise whether it is out of date. One step of undo.
    void Check();

private:
    ILayout& layout;
    CBlockSignatureCalculator calculator;
};

/// Says so of all blocks with results: nobody knows better.
void MarkAllBlocksOutOfDate(ILayout& layout);

}  // namespace Kavari
