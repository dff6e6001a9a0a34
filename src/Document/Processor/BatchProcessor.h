#pragma once

#include <Kavari/IDocumentProcessor.h>

namespace Kavari {

class CBatch;

class CBatchProcessor final : public IDocumentProcessor {
public:
    explicit CBatchProcessor(CBatch& processedDocument) noexcept : document(processedDocument) {}

    CDocumentPagesArray AddImageFiles(const VObj::CArray<VObj::CUnicodeString>& paths,
                                      VObj::CPtr<IProcessingCallback> callback, const IDocumentPage* before) override;

private:
    CBatch& document;

    VObj::COptional<int32_t> FindPlace(const IDocumentPage* before, const CDocumentPagesArray& added) const;
    VObj::CPtr<IDocumentPage> AddFile(const VObj::CUnicodeString& path, const VObj::COptional<int32_t>& number);
    VObj::CGuid AddSourceImage(VObj::CUnicodeStringView path);
};

}  // namespace Kavari
