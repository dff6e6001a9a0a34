#pragma once

#include "Document/Background/BatchOperations.h"

namespace Kavari {

class CBatchProcessor final : public CBatchOperations {
public:
    using CBatchOperations::CBatchOperations;

    CDocumentPagesArray AddImageFiles(const VObj::CArray<VObj::CUnicodeString>& paths,
                                      const CAddImagesParams& params) override;
    CDocumentPagesArray AddImageFilesWithSource(const VObj::CArray<VObj::CUnicodeString>& paths,
                                                VObj::CUnicodeStringView sourceName, const VObj::CGuid& sourceId,
                                                const CAddImagesParams& params) override;
    VObj::CPtr<IDocumentPage> AddImageFromDib(std::span<const uint8_t> dib, int32_t horizontalResolution,
                                              int32_t verticalResolution, const CAddImagesParams& params) override;
    VObj::CPtr<IDocumentPage> AddImageFromBuffer(const CBitmapBits& bits, const CAddImagesParams& params) override;
};

}  // namespace Kavari
