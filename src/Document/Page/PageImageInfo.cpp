#include "Document/Page/PageImageInfo.h"

namespace Kavari {

using Kind = TImageModificationKind;

CBatchPageImageModificationsExpert CDocumentPageImageInfoImpl::Expert() const {
    return CBatchPageImageModificationsExpert(Record().picture.history);
}

VObj::CPtr<IDocumentPageSourceImageInfo> CDocumentPageImageInfoImpl::GetSourceImageInfo() const {
    const auto& info = Record().picture.sourceInfo;
    return info ? VObj::Make<CDocumentPageSourceImageInfoImpl>(*info) : nullptr;
}

// What was done

VObj::CRect CDocumentPageImageInfoImpl::GetSplitRect() const {
    return Expert().GetLastSplitRect();
}

bool CDocumentPageImageInfoImpl::IsSplit() const {
    return Expert().HasActiveModification(Kind::Split);
}

bool CDocumentPageImageInfoImpl::IsAutoSplit() const {
    return Expert().HasActiveAutoSplit();
}

bool CDocumentPageImageInfoImpl::IsOrientationCorrectedAutomatically(bool activeOnly) const {
    return Expert().HasAutoOrientationCorrection(activeOnly);
}

bool CDocumentPageImageInfoImpl::IsDeskewed() const {
    return Expert().HasActiveModification(Kind::Deskew);
}

bool CDocumentPageImageInfoImpl::IsResolutionCorrectedAutomatically() const {
    const CBatchPageImageModifications& history = Record().picture.history;
    const int32_t first = Expert().FindModification(Kind::CorrectResolution, true);
    if (first < 0) {
        return false;
    }
    const CBatchPageImageModification& entry = history.GetEntries()[static_cast<std::size_t>(first)];
    return history.GetParameters<CResolutionParameters>(entry).cause == TModificationCause::Auto;
}

int32_t CDocumentPageImageInfoImpl::GetOrientation() const {
    // They are in this order.
    return static_cast<int32_t>(Expert().GetTotalRotation().GetOrientationCorrection());
}

VObj::rational CDocumentPageImageInfoImpl::GetRotationAngle() const {
    return Expert().GetTotalRotation().Degrees();
}

VObj::rational CDocumentPageImageInfoImpl::GetDeskewAngle() const {
    return Expert().GetTotalDeskewAngle();
}

bool CDocumentPageImageInfoImpl::IsPreprocessed() const {
    return Expert().HasModification(Kind::Preprocess);
}

bool CDocumentPageImageInfoImpl::HasCorrections() const {
    constexpr Kind corrections[] = {Kind::RemoveGeometricalDistortions, Kind::Deskew, Kind::CorrectResolution,
                                    Kind::CorrectColority};
    return std::ranges::any_of(corrections,
                               [expert = Expert()](Kind kind) { return expert.HasActiveModification(kind); });
}

bool CDocumentPageImageInfoImpl::IsModified() const {
    return Expert().HasActiveModifications();
}

bool CDocumentPageImageInfoImpl::IsInverted() const {
    return Expert().IsInverted();
}

bool CDocumentPageImageInfoImpl::IsFlippedHorizontally() const {
    return Expert().IsFlippedHorizontally();
}

bool CDocumentPageImageInfoImpl::IsFlippedVertically() const {
    return Expert().IsFlippedVertically();
}

bool CDocumentPageImageInfoImpl::HasModifiedRegions() const {
    return Expert().HasActiveModification(Kind::ModifyRegions);
}

bool CDocumentPageImageInfoImpl::IsDespeckled() const {
    return Expert().HasActiveModification(Kind::Despeckle);
}

bool CDocumentPageImageInfoImpl::IsOrientationCorrectedByExif() const {
    return Expert().HasActiveModification(Kind::CorrectOrientationByExif);
}

bool CDocumentPageImageInfoImpl::IsStretchedTwice() const {
    return Expert().HasActiveModification(Kind::StretchedTwice);
}

bool CDocumentPageImageInfoImpl::IsPdfResolutionDecreased() const {
    return Expert().HasActiveModification(Kind::PdfResolutionDecreased);
}

// What the picture is like

VObj::COptional<VObj::CSize> CDocumentPageImageInfoImpl::GetImageSize() const {
    const auto& format = Record().picture.format;
    return format ? VObj::COptional(format->size) : std::nullopt;
}

VObj::COptional<int32_t> CDocumentPageImageInfoImpl::GetImageResolution() const {
    const auto& format = Record().picture.format;
    return format ? VObj::COptional(format->resolution) : std::nullopt;
}

VObj::COptional<int32_t> CDocumentPageImageInfoImpl::GetColorType() const {
    const auto& format = Record().picture.format;
    return format ? VObj::COptional(format->colorType) : std::nullopt;
}

}  // namespace Kavari
