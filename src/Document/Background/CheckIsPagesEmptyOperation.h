#pragma once

#include "Document/Background/BatchOperation.h"

namespace Kavari {

/// Finds out which pages are empty.
class CBatchCheckIsPagesEmptyOperation final : public CBatchOperation {
public:
    CBatchCheckIsPagesEmptyOperation(CBatch& processedDocument, CBatchOperations& ownOperations)
        : CBatchOperation(processedDocument, ownOperations, EDocumentData::NotNeeded) {}

protected:
    bool NeedsProcessing(CBatchPage& page) override { return !page.IsEmptyPage().has_value(); }
    VObj::CPtr<IGenericTask> CreatePageTask(CBatchPage& page) override;
    void ApplyTaskResult(IGenericTask& task, CBatchPage& page, CPagesMessages& messages) override;
};

}  // namespace Kavari
