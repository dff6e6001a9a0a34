#pragma once

#include "Document/Edits/RunImageOperation.h"

namespace Kavari {

struct CImageOperationEntry {
    TImageOperation operation;
    /// Null for an operation without parameters.
    const IImageOperationData* parameters;
};

/// Runs one operation after the other, at least one, each on all pictures that those before it have made of the page's.
/// The pictures stay in their order, and several that are made of one take its place. None when the callback, which may
/// be null, has cancelled the work.
VObj::CArray<CPreparedImageInfo> RunImageOperations(IPageProcessingData& page,
                                                    const VObj::CArray<CImageOperationEntry>& entries,
                                                    const VObj::CPtr<IProcessingCallback>& callback);

}  // namespace Kavari
