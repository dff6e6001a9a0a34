#pragma once

#include <Kavari/IDocumentProcessor.h>

namespace Kavari {

class CBatch;

/// The part of a document's processor that makes operations and keeps account of them.
class CBatchOperations : public IDocumentProcessor {
public:
    explicit CBatchOperations(CBatch& processedDocument) noexcept : document(processedDocument) {}

    VObj::CPtr<IDocumentOperation> CreateRecognizeAnalyzeOperation(
        const CPageReadRequest& request, VObj::CPtr<IImageOperationDataProvider> preprocessing) override;
    VObj::CPtr<IDocumentOperation> CreateProcessImageOperation(
        TImageOperation operation, VObj::CPtr<IImageOperationDataProvider> parameters) override;
    VObj::CPtr<IDocumentOperation> CreateCheckIsPagesEmptyOperation() override;

    VObj::CArray<VObj::CPtr<IDocumentOperation>> GetOperations() const override;
    bool HasRunningOperations() const override;
    bool IsPageInProgress(const IDocumentPage& page) const override;
    void PrioritizePage(IDocumentPage& page, bool dedicate) override;

    // Operations tell of themselves.

    void RegisterOperation(IDocumentOperation& operation) { operations.push_back(&operation); }
    void UnregisterOperation(IDocumentOperation& operation) noexcept { std::erase(operations, &operation); }

protected:
    CBatch& document;

private:
    VObj::CArray<IDocumentOperation*> operations;
};

}  // namespace Kavari
