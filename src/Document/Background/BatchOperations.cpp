#include "Document/Background/BatchOperations.h"

#include "Document/Background/CheckIsPagesEmptyOperation.h"
#include "Document/Background/ProcessImageOperation.h"
#include "Document/Background/RecognizeAnalyzeOperation.h"

namespace Kavari {

VObj::CPtr<IDocumentOperation> CBatchOperations::CreateRecognizeAnalyzeOperation(
    const CPageReadRequest& request, VObj::CPtr<IImageOperationDataProvider> preprocessing) {
    return VObj::Make<CBatchRecognizeAnalyzeOperation>(document, *this, request, std::move(preprocessing));
}

VObj::CPtr<IDocumentOperation> CBatchOperations::CreateProcessImageOperation(
    TImageOperation operation, VObj::CPtr<IImageOperationDataProvider> parameters) {
    return VObj::Make<CBatchProcessImageOperation>(document, *this, operation, std::move(parameters));
}

VObj::CPtr<IDocumentOperation> CBatchOperations::CreateCheckIsPagesEmptyOperation() {
    return VObj::Make<CBatchCheckIsPagesEmptyOperation>(document, *this);
}

VObj::CArray<VObj::CPtr<IDocumentOperation>> CBatchOperations::GetOperations() const {
    VObj::CArray<VObj::CPtr<IDocumentOperation>> all;
    for (IDocumentOperation* const operation : operations) {
        all.emplace_back(operation);
    }
    return all;
}

bool CBatchOperations::HasRunningOperations() const {
    return std::ranges::any_of(operations, [](const IDocumentOperation* operation) { return operation->IsStarted(); });
}

bool CBatchOperations::IsPageInProgress(const IDocumentPage& page) const {
    return std::ranges::any_of(operations,
                               [&](const IDocumentOperation* operation) { return operation->ContainsPage(page); });
}

void CBatchOperations::PrioritizePage(IDocumentPage& page, bool dedicate) {
    for (const auto& operation : GetOperations()) {
        operation->PrioritizePage(page, dedicate);
    }
}

}  // namespace Kavari
