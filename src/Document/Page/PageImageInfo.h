#pragma once

#include "Document/Page/BatchPage.h"

#include <Kavari/IDocumentPageImageInfo.h>

namespace Kavari {

/// "Kavari.DocumentPageSourceImageInfo": a copy, which can be stored and passed on without the page.
class CDocumentPageSourceImageInfoImpl final : public IDocumentPageSourceImageInfo {
public:
    CDocumentPageSourceImageInfoImpl() = default;
    explicit CDocumentPageSourceImageInfoImpl(const CBatchPageSourceImageInfo& shownInfo) : info(shownInfo) {}

    VObj::CSize GetResolution() const override { return info.resolution; }
    VObj::CSize GetSize() const override { return info.size; }
    TSourceFileFormat GetFileFormat() const override { return info.fileFormat; }
    bool GetFlagA() const override { return info.flagA; }
    bool GetFlagB() const override { return info.flagB; }

    /// Version 0, the record.
    void Serialize(VObj::CArchive& archive) override {
        archive.SerializeVersion(0);
        archive.Serialize(info);
    }

private:
    CBatchPageSourceImageInfo info{.size = {}, .resolution = {}, .fileFormat = {}};
};

/// A view of the page's record, as those of PageViews.h, or of a record without a page.
class CDocumentPageImageInfoImpl final : public IDocumentPageImageInfo {
public:
    explicit CDocumentPageImageInfoImpl(CBatchPage& shownPage) : page(&shownPage) {}
    explicit CDocumentPageImageInfoImpl(CBatchPageAttributesBase shownRecord) : record(std::move(shownRecord)) {}

    VObj::CPtr<IDocumentPageSourceImageInfo> GetSourceImageInfo() const override;
    VObj::CRect GetSplitRect() const override;
    bool IsSplit() const override;
    bool IsAutoSplit() const override;
    bool IsOrientationCorrectedAutomatically(bool activeOnly) const override;
    bool IsDeskewed() const override;
    bool IsResolutionCorrectedAutomatically() const override;
    int32_t GetOrientation() const override;
    VObj::rational GetRotationAngle() const override;
    VObj::rational GetDeskewAngle() const override;
    bool IsPreprocessed() const override;
    bool HasCorrections() const override;
    bool IsModified() const override;
    VObj::COptional<VObj::CSize> GetImageSize() const override;
    VObj::COptional<int32_t> GetImageResolution() const override;
    VObj::COptional<CImageContent> GetImageContent() const override { return Record().picture.content; }
    VObj::COptional<int32_t> GetColorType() const override;
    bool IsInverted() const override;
    bool IsFlippedHorizontally() const override;
    bool IsFlippedVertically() const override;
    bool HasModifiedRegions() const override;
    bool IsDespeckled() const override;
    bool IsOrientationCorrectedByExif() const override;
    bool IsStretchedTwice() const override;
    bool IsPdfResolutionDecreased() const override;

private:
    const VObj::CPtr<CBatchPage> page;
    /// Without a page.
    const CBatchPageAttributesBase record;

    const CBatchPageAttributesBase& Record() const { return page ? page->GetAttributes() : record; }
    CBatchPageImageModificationsExpert Expert() const;
};

}  // namespace Kavari
