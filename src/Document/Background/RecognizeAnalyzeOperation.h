#pragma once

#include "Document/Background/BatchOperation.h"
#include "Document/Read/RecognitionStatus.h"

#include <Kavari/IImageOperationData.h>
#include <Kavari/PageReadRequest.h>

namespace Kavari {

struct CRecognizeAnalyzePageResult;

/// Finds the blocks of pages and reads them.
class CBatchRecognizeAnalyzeOperation final : public CBatchOperation {
public:
    CBatchRecognizeAnalyzeOperation(CBatch& processedDocument, CBatchOperations& ownOperations,
                                    CPageReadRequest pageRequest,
                                    VObj::CPtr<IImageOperationDataProvider> preprocessingParameters);

protected:
    void OnStart() override;
    bool NeedsProcessing(CBatchPage& page) override;
    VObj::CPtr<IGenericTask> CreatePageTask(CBatchPage& page) override;
    void ApplyTaskResult(IGenericTask& task, CBatchPage& page, CPagesMessages& messages) override;

private:
    const CPageReadRequest request;
    const VObj::CPtr<IImageOperationDataProvider> preprocessing;
    /// Of the options as they were when the operation was started.
    CRecognitionFingerprint fingerprint;

    void ApplyPageResult(CRecognizeAnalyzePageResult& result, CBatchPage& page, bool wasSplit,
                         CBatchPageMessages& messages);
    void PutIntoPage(CRecognizeAnalyzePageResult& result, CBatchPage& page, bool wasSplit);
};

}  // namespace Kavari
