/*
 * Holds the values of the recognition options and the class that gives access to them. Plain
 * fields get their getter and setter from macros, while setters that convert a value or change
 * several fields are written out. Saving, loading and resetting can be limited to some parts,
 * whose set is turned into a mask for the base class. The base class works from the table and the
 * defaults that this class supplies.
 */
#pragma once

#include "Library/LanguageConstants.h"
#include "OptionKernel/OptionsObject.h"
#include "Options/OcrLanguageField.h"

#include <Kavari/IOcrOptions.h>

namespace Kavari {

struct COcrOptionsValues {
    // The flag for fast detection has no effect on the combined mode while the detection mode is
    // Auto; once that becomes Detect, the combined mode is DetectFast.
    VObj::CEnumSet<TOcrOptions> attributes{TOcrOptions::AlwaysTrustPdfText, TOcrOptions::UseFastLanguageDetectionMode};
    COcrLanguageField language{u"English"};
    VObj::CEnumSet<TTextType> textTypes{TTextType::Normal};
    TSuspiciousHighlightLevel suspiciousHighlightLevel = TSuspiciousHighlightLevel::Standard;
    TCaseRecognitionMode caseRecognitionMode = TCaseRecognitionMode::AutoCase;
    TFieldMarkingType fieldMarkingType = TFieldMarkingType::SimpleText;
    VObj::CUnicodeString patternName;
    TUserPatternMode patternMode = TUserPatternMode::DontUseUserPattern;
    uint16_t writingStyle = GetDefaultLanguageId();
    // The smallest value that the setter and loading accept.
    int32_t cellsCount = -1;
    TOcrSpeedQualityMode speedQualityMode = TOcrSpeedQualityMode::Normal;
    TOcrLanguageDetectionMode languageDetectionMode = TOcrLanguageDetectionMode::Auto;
    VObj::CUnicodeString recognizerParamsScript;
    THandwritingRecognizer handwritingRecognizer = THandwritingRecognizer::Auto;
};

/// "Kavari.OcrOptions"
class COcrOptions final : public TOptions<IOcrOptions, COcrOptionsValues> {
public:
    using TOptions::TOptions;

    // Text types and speed mode are missing from these rows because their setters convert outdated
    // values before assigning.
    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_LANGUAGE(language)
    KAVARI_OPTION_FIELD(SuspiciousHighlightLevel, suspiciousHighlightLevel)
    KAVARI_OPTION_FIELD(CaseRecognitionMode, caseRecognitionMode)
    KAVARI_OPTION_FIELD(FieldMarkingType, fieldMarkingType)
    KAVARI_OPTION_FIELD(PatternName, patternName)
    KAVARI_OPTION_FIELD(PatternMode, patternMode)
    KAVARI_OPTION_FIELD(WritingStyle, writingStyle)
    KAVARI_CHECKED_OPTION_FIELD(CellsCount, cellsCount, value >= -1)
    KAVARI_OPTION_FIELD(LanguageDetectionMode, languageDetectionMode)
    KAVARI_OPTION_FIELD(RecognizerParamsScript, recognizerParamsScript)
    KAVARI_OPTION_FIELD(HandwritingRecognizer, handwritingRecognizer)

    VObj::CEnumSet<TTextType> GetTextTypes() const override { return values.textTypes; }
    // May also set the recogniser for handwriting, so a caller who wants a certain recogniser sets
    // it after the text types.
    void SetTextTypes(VObj::CEnumSet<TTextType> types) override;
    TOcrSpeedQualityMode GetSpeedQualityMode() const override { return values.speedQualityMode; }
    void SetSpeedQualityMode(TOcrSpeedQualityMode mode) override;

    TCombinedLanguageDetectionMode GetCombinedLanguageDetectionMode() const override;
    // Changes the attributes as well as the detection mode, as the combined mode is made of both.
    void SetCombinedLanguageDetectionMode(TCombinedLanguageDetectionMode mode) override;
    void SetLanguageAndDetectionMode(const IOcrLanguage& language, TOcrLanguageDetectionMode mode) override;
    void SetLanguageAndCombinedDetectionMode(const IOcrLanguage& language,
                                             TCombinedLanguageDetectionMode mode) override;

    // Copies only the chosen parts from the default options; fields of other parts keep their
    // values.
    void ResetToDefaultsEx(COcrOptionsParts parts) override { CopyParts({.options = Defaults()}, Mask(parts)); }
    void SerializeNamed(COcrOptionsParts parts, CArchiveNode& node) override { SerializeParts(node, Mask(parts)); }
    void SerializeBinary(COcrOptionsParts parts, VObj::CArchive& archive) override {
        SerializeParts(archive, Mask(parts));
    }

private:
    // Takes only the first word of the set, so the numbers of the parts must fit into one word.
    static OptionParts Mask(COcrOptionsParts parts) { return parts.GetWords().front(); }

    const COptionTable& Table() const override;
    const IOcrOptions* Defaults() const override;
    // Runs the loaded text types and speed mode through their setters, whatever the version or
    // form.
    void AfterLoad(int32_t version, EStoredForm form) override;
};

}  // namespace Kavari
