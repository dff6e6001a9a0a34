#pragma once

#include <VObj/Base/Enum.h>
#include <VObj/Base/Object.h>

namespace Kavari {

class INullableOcrOptions;
class IOcrOptions;

/// What is wrong with recognition options. The two about patterns are always reported together.
VOBJ_ENUM(TOcrOptionsError, 12, UseOnlyPdfTextConflict, IgnorePdfDataConflict, AlwaysTrustPdfTextConflict,
          PullAndRecognizeConflict, PatternModeNeedsName, PatternNameMissing, TextInFrameNeedsOneLine,
          CharBoxSeriesNeedsOneLine, SimpleCombNeedsOneLine, CombInFrameNeedsOneLine, PartitionedFrameNeedsOneLine,
          FieldMarkingNeedsOneLine);

/// "Kavari.OcrOptionsChecker": finds recognition options that do not go together.
class IOcrOptionsChecker : public virtual VObj::IObject {
public:
    // Each answers whether all is well. Only the first rule that is broken is reported: what the field marking needs,
    // then attributes for PDF texts of which each excludes the others, then a user pattern without a name.

    /// Checks what the block really uses: its own options and, for the rest, those of the document.
    virtual bool CheckBlockOptions(const IOcrOptions& document, const INullableOcrOptions& block) = 0;
    virtual bool CheckOptions(const IOcrOptions& options) = 0;

    /// The errors of the last check.
    virtual VObj::CEnumSet<TOcrOptionsError> GetErrors() const = 0;
};

}  // namespace Kavari
