#pragma once

#include <Kavari/OptionEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

class CArchiveNode;
class IOcrLanguage;

/// How texts are recognised. These have no effect: `WritingStyle`, `HandwritingRecognizer`, the text types
/// `Typewriter`, `Fax`, `Matrix`, `Ocr_A` and `Ocr_B`, and the switches `AutodetectFax`, `SaveCharactersRegions`,
/// `IndependentBlockTypeDetection`, `DoNotUseBuiltInPatterns`, `ProhibitSmallCaps`, `AdvancedUrlRecognition`,
/// `UseFastLanguageDetectionMode`, `UseBadEncodingDetector`, `PreciseNormalizedWeights`, and those that begin with
/// "Disable".
class IOcrOptions : public IOptionsBase<TOcrOptions> {
public:
    /// Set as a copy. An equal language changes nothing.
    virtual const IOcrLanguage& GetLanguage() const = 0;
    virtual void SetLanguage(const IOcrLanguage& language) = 0;

    /// Value 4 of older versions is taken as `HandWritten` and, where that is new, selects the legacy
    /// handwriting recogniser.
    KAVARI_OPTION(VObj::CEnumSet<TTextType>, TextTypes);
    KAVARI_OPTION(TSuspiciousHighlightLevel, SuspiciousHighlightLevel);
    KAVARI_OPTION(TCaseRecognitionMode, CaseRecognitionMode);
    KAVARI_OPTION(TFieldMarkingType, FieldMarkingType);
    /// A pattern of the document's, or the full path of a pattern file.
    KAVARI_OPTION(VObj::CUnicodeString, PatternName);
    KAVARI_OPTION(TUserPatternMode, PatternMode);
    /// A language id.
    KAVARI_OPTION(uint16_t, WritingStyle);
    /// -1 when it is not known; less is an internal error.
    KAVARI_OPTION(int32_t, CellsCount);
    /// `Balanced` is kept as `Normal`.
    KAVARI_OPTION(TOcrSpeedQualityMode, SpeedQualityMode);
    KAVARI_OPTION(TOcrLanguageDetectionMode, LanguageDetectionMode);
    /// Runs on the recogniser's parameters after all else is set.
    KAVARI_OPTION(VObj::CUnicodeString, RecognizerParamsScript);
    KAVARI_OPTION(THandwritingRecognizer, HandwritingRecognizer);

    /// `LanguageDetectionMode` and the switch `UseFastLanguageDetectionMode` as one choice.
    KAVARI_OPTION(TCombinedLanguageDetectionMode, CombinedLanguageDetectionMode);
    // Both at once, as one change.
    virtual void SetLanguageAndDetectionMode(const IOcrLanguage& language, TOcrLanguageDetectionMode mode) = 0;
    virtual void SetLanguageAndCombinedDetectionMode(const IOcrLanguage& language,
                                                     TCombinedLanguageDetectionMode mode) = 0;

    virtual bool IsEqual(const IOcrOptions& other) const = 0;
    virtual void CopyFrom(const IOcrOptions& other) = 0;
    virtual void ResetToDefaultsEx(COcrOptionsParts parts) = 0;
    // A record of some parts is read only by naming the same parts.
    virtual void SerializeNamed(COcrOptionsParts parts, CArchiveNode& node) = 0;
    virtual void SerializeBinary(COcrOptionsParts parts, VObj::CArchive& archive) = 0;
};

}  // namespace Kavari
