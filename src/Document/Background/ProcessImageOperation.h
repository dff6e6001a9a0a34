#pragma once

#include "Document/Background/BatchOperation.h"

#include <Kavari/IImageOperationData.h>

#include <set>

namespace Kavari {

/// Does the same edit to the pictures of all pages.
class CBatchProcessImageOperation final : public CBatchOperation {
public:
    CBatchProcessImageOperation(CBatch& processedDocument, CBatchOperations& ownOperations, TImageOperation operation,
                                VObj::CPtr<IImageOperationDataProvider> parametersProvider);

protected:
    bool NeedsProcessing(CBatchPage&) override { return true; }
    VObj::CPtr<IGenericTask> CreatePageTask(CBatchPage& page) override;
    void ApplyTaskResult(IGenericTask& task, CBatchPage& page, CPagesMessages& messages) override;

private:
    const TImageOperation imageOperation;
    const VObj::CPtr<IImageOperationDataProvider> provider;
    /// Pages that keep their pictures, while the parts of these become new pages.
    std::set<CPageId> keptPages;
};

}  // namespace Kavari
