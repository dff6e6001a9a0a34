#include "Options/OcrOptionsChecker.h"

#include <Kavari/INullableBlockOptions.h>
#include <Kavari/IOcrOptions.h>

#include <VObj/Errors/Exceptions.h>

namespace Kavari {

namespace {

using EError = TOcrOptionsError;
using CErrors = VObj::CEnumSet<EError>;

/// Frames and cells hold one line of text.
CErrors CheckFieldMarking(VObj::CEnumSet<TOcrOptions> attributes, TFieldMarkingType marking) {
    if (attributes.Has(TOcrOptions::OneLinePerBlock)) {
        return {};
    }
    switch (marking) {
        case TFieldMarkingType::SimpleText:
        case TFieldMarkingType::UnderlinedText:
        case TFieldMarkingType::GrayBoxes:
            return {};
        case TFieldMarkingType::TextInFrame:
            return {EError::TextInFrameNeedsOneLine, EError::FieldMarkingNeedsOneLine};
        case TFieldMarkingType::CharBoxSeries:
            return {EError::CharBoxSeriesNeedsOneLine, EError::FieldMarkingNeedsOneLine};
        case TFieldMarkingType::SimpleComb:
            return {EError::SimpleCombNeedsOneLine, EError::FieldMarkingNeedsOneLine};
        case TFieldMarkingType::CombInFrame:
            return {EError::CombInFrameNeedsOneLine, EError::FieldMarkingNeedsOneLine};
        case TFieldMarkingType::PartitionedFrame:
            return {EError::PartitionedFrameNeedsOneLine, EError::FieldMarkingNeedsOneLine};
    }
    VObj::GenerateInternalError();
}

CErrors CheckPdfTextAttributes(VObj::CEnumSet<TOcrOptions> attributes) {
    CErrors used;
    used.Set(EError::UseOnlyPdfTextConflict, attributes.Has(TOcrOptions::UseOnlyPdfText));
    used.Set(EError::IgnorePdfDataConflict, attributes.Has(TOcrOptions::IgnorePdfData));
    used.Set(EError::AlwaysTrustPdfTextConflict, attributes.Has(TOcrOptions::AlwaysTrustPdfText));
    used.Set(EError::PullAndRecognizeConflict, attributes.Has(TOcrOptions::PullAndRecognize));
    return used.Size() > 1 ? used : CErrors();
}

}  // namespace

bool COcrOptionsChecker::CheckOptions(const IOcrOptions& options) {
    return Check(options.GetAttributes(), options.GetFieldMarkingType(), options.GetPatternMode(),
                 options.GetPatternName());
}

bool COcrOptionsChecker::CheckBlockOptions(const IOcrOptions& document, const INullableOcrOptions& block) {
    return Check(block.GetAttributes().MergedInto(document.GetAttributes()),
                 block.GetFieldMarkingType().value_or(document.GetFieldMarkingType()),
                 block.GetPatternMode().value_or(document.GetPatternMode()),
                 block.GetPatternName().value_or(document.GetPatternName()));
}

bool COcrOptionsChecker::Check(VObj::CEnumSet<TOcrOptions> attributes, TFieldMarkingType marking,
                               TUserPatternMode patternMode, VObj::CUnicodeStringView patternName) {
    errors = CheckFieldMarking(attributes, marking);
    if (errors.IsEmpty()) {
        errors = CheckPdfTextAttributes(attributes);
    }
    if (errors.IsEmpty() && patternMode != TUserPatternMode::DontUseUserPattern && patternName.empty()) {
        errors = {EError::PatternModeNeedsName, EError::PatternNameMissing};
    }
    return errors.IsEmpty();
}

}  // namespace Kavari
