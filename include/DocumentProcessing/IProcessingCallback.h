#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Values.h>

namespace DocumentProcessing {

class IBlock;

/// Advice about a page. Whoever shows tips knows the numbers.
enum class ETip : int32_t {
    NoBlocksToRecognize = 0,
    ResolutionTooLow = 1,
    ResolutionTooHigh = 2,
    ResolutionLowForTinyText = 3,
    TooDark = 4,
    TooLight = 5,
    ImageInverted = 6,
    BlockInverted = 7,
    WrongTextType = 8,
    WrongLanguage = 9,
    TooManyBaseLanguages = 10,
    TooManyBaseLanguagesForDetection = 11,
    TooManyLanguagesDetected = 12,
    LanguageUncertain = 13,
    PatternNotTrained = 14,
    PatternOfOtherResolution = 15,
    AuxDataFailed = 16,
    SkewedLayout = 17,
    ResolutionSuspicious = 19,
    DocumentIsHuge = 20,
    TableNotAnalyzed = 21,
    NothingForCaption = 22,
    FastDetectionNotSupported = 23,
};

/// Hears of the work on a page and may stop it: each call answers whether to go on. A call that was stopped ends like
/// any other and leaves out what was not finished. What the callback throws reaches the caller.
class IProcessingCallback : public virtual VObj::IObject {
public:
    /// From 0 to 100 and never back; -1 only asks.
    virtual bool OnProgress(int32_t percent) = 0;
    /// The block is null for a tip about the whole page.
    virtual bool OnTip(ETip tip, VObj::CUnicodeStringView text, IBlock* block) = 0;
    /// What is being worked on, to be shown: 0, 1 or 2 says how.
    virtual bool OnRects(int32_t kind, const VObj::CArray<VObj::CRect>& rects) = 0;
    virtual bool OnPatternTrained() { return true; }
};

}  // namespace DocumentProcessing
