/*
 * Looks for recognition settings that contradict each other. Three checks run in turn, for field
 * marking, for the use of PDF text and for user patterns, and the first that finds something ends
 * the search. The errors then belong to one check, and further conflicts show only after these are
 * resolved. A block is checked by merging its options with those of the document first.
 */
#include "Options/OcrOptionsChecker.h"

#include "Options/Merge/OptionsMerge.h"

#include <Kavari/IOcrOptions.h>

#include <VObj/Errors/Exceptions.h>

namespace Kavari {

namespace {

using EError = TOcrOptionsError;
using CErrors = VObj::CEnumSet<EError>;

/// Frames and cells hold one line of text.
CErrors CheckFieldMarking(VObj::CEnumSet<TOcrOptions> attributes, TFieldMarkingType marking) {
    // With one line per block, any marking is allowed.
    if (attributes.Has(TOcrOptions::OneLinePerBlock)) {
        return {};
    }
    // Each refused marking gives its own error and the general one. There is no default case, so a
    // value outside the list reaches the internal error below.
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
    // One of the four alone is no conflict. UseOnlyPdfText with IgnorePdfData gives the errors of
    // these two, so the caller learns which attributes clash.
    return used.Size() > 1 ? used : CErrors();
}

}  // namespace

// A block may leave options unset, so a conflict can arise from a value of the block and one of
// the document.
bool COcrOptionsChecker::CheckBlockOptions(const IOcrOptions& document, const INullableOcrOptions& block) {
    return CheckOptions(*MergeOptions(document, block));
}

bool COcrOptionsChecker::CheckOptions(const IOcrOptions& options) {
    // Assigning drops the errors of the previous call.
    errors = CheckFieldMarking(options.GetAttributes(), options.GetFieldMarkingType());
    if (errors.IsEmpty()) {
        errors = CheckPdfTextAttributes(options.GetAttributes());
    }
    // An empty pattern name matters only if the mode uses a pattern.
    if (errors.IsEmpty() && options.GetPatternMode() != TUserPatternMode::DontUseUserPattern &&
        options.GetPatternName().empty()) {
        errors = {EError::PatternModeNeedsName, EError::PatternNameMissing};
    }
    return errors.IsEmpty();
}

}  // namespace Kavari
