#pragma once

#include "Document/Read/PageSessionHolder.h"

namespace Kavari {

class IPageProcessingData;

/// What parameters ask of a page whose data are being processed. The sessions outlive this.
class CPageForParams final : public IPageForParams {
public:
    CPageForParams(VObj::CPtr<IPageProcessingData> pageData, CPageSessionHolder& pageSessions)
        : data(std::move(pageData)), sessions(pageSessions) {}

    VObj::CPtr<IDocumentOptions> GetDocumentOptions() const override;
    VObj::CPtr<const IDocumentDebugOptions> GetDocumentDebugOptions() const override;
    bool HasAuxData() const override;
    VObj::COptional<CImageContent> GetImageContent() const override;
    CImageMeasures GetImageMeasures() const override;
    /// Found out once; it stays with the data.
    TTextGraphicsType GetTextGraphicsType() const override;

private:
    const VObj::CPtr<IPageProcessingData> data;
    CPageSessionHolder& sessions;
};

}  // namespace Kavari
