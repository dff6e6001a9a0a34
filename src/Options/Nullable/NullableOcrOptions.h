#pragma once

#include "Options/Nullable/NullableOptions.h"
#include "Options/OcrLanguageField.h"

#include <Kavari/INullableBlockOptions.h>
#include <Kavari/IOcrOptions.h>
#include <Kavari/SharedSets.h>

namespace Kavari {

/// The recognition options that a text block sets for itself. The stored form consists of parts, of which any may be
/// left out; a record of some parts is read only by naming the same parts:
///
///     version 9
///     attributes, caseRecognitionMode, fieldMarkingType            General
///     suspiciousHighlightLevel                                     SuspiciousHighlightLevel
///     patternName                                                  PatternName
///     patternMode                                                  PatternMode
///     writingStyle, cellsCount                                     General
///     a byte that is 1 when there is no language, the language     Language
///     textTypes                                                    TextTypes
///     speedQualityMode                                             SpeedQualityMode
///     languageDetectionMode                                        LanguageDetectionMode
///     recognizerParamsScript                                       RecognizerParamsScript
///     handwritingRecognizer, since version 2                       General
///
/// The attributes have their old numbers up to version 7, the text types up to 1, and the detection mode holds the
/// switch `UseFastLanguageDetectionMode` up to 4.
struct COcrOverride {
    using CRecord = COcrOverride;
    using IComplete = IOcrOptions;
    using INullable = INullableOcrOptions;
    static constexpr auto OfDocument = &IDocumentOptions::GetOcrOptions;
    static constexpr auto Switches = GetNullableOcrOptionsAttributes();

    COptionalEnumSet<TOcrOptions> attributes;
    VObj::COptional<TSuspiciousHighlightLevel> suspiciousHighlightLevel;
    VObj::COptional<TCaseRecognitionMode> caseRecognitionMode;
    VObj::COptional<TFieldMarkingType> fieldMarkingType;
    VObj::COptional<VObj::CUnicodeString> patternName;
    VObj::COptional<TUserPatternMode> patternMode;
    VObj::COptional<uint16_t> writingStyle;
    VObj::COptional<int32_t> cellsCount;
    VObj::COptional<COcrLanguageField> language;
    VObj::COptional<VObj::CEnumSet<TTextType>> textTypes;
    VObj::COptional<TOcrSpeedQualityMode> speedQualityMode;
    VObj::COptional<TOcrLanguageDetectionMode> languageDetectionMode;
    VObj::COptional<VObj::CUnicodeString> recognizerParamsScript;
    VObj::COptional<THandwritingRecognizer> handwritingRecognizer;

    /// The recogniser for handwriting comes last, since the text types may choose it.
    static auto Fields(auto visit) {
        return visit(KAVARI_OVERRIDDEN(SuspiciousHighlightLevel, suspiciousHighlightLevel),
                     KAVARI_OVERRIDDEN(CaseRecognitionMode, caseRecognitionMode),
                     KAVARI_OVERRIDDEN(FieldMarkingType, fieldMarkingType), KAVARI_OVERRIDDEN(PatternName, patternName),
                     KAVARI_OVERRIDDEN(PatternMode, patternMode), KAVARI_OVERRIDDEN(WritingStyle, writingStyle),
                     KAVARI_OVERRIDDEN(CellsCount, cellsCount),
                     TOverriddenField<&CRecord::language, &GetLanguageField<IComplete>, &SetLanguageField<IComplete>,
                                      &CRecord::LanguageOf>{},
                     KAVARI_OVERRIDDEN(TextTypes, textTypes), KAVARI_OVERRIDDEN(SpeedQualityMode, speedQualityMode),
                     KAVARI_OVERRIDDEN(LanguageDetectionMode, languageDetectionMode),
                     KAVARI_OVERRIDDEN(RecognizerParamsScript, recognizerParamsScript),
                     KAVARI_OVERRIDDEN(HandwritingRecognizer, handwritingRecognizer));
    }
    static VObj::COptional<COcrLanguageField> LanguageOf(const INullableOcrOptions& options);

    void Serialize(VObj::CArchive& archive, COcrOptionsParts parts = COcrOptionsParts::All());
    bool Mend();
    friend bool operator==(const CRecord&, const CRecord&) = default;

private:
    void SerializeLanguage(VObj::CArchive& archive);
};

class CNullableOcrOptions : public TNullableOptions<COcrOverride> {
public:
    using TNullableOptions::TNullableOptions;

    /// The document's recogniser for handwriting may stay in use.
    bool IsComplete() const override;

    const IOcrLanguage* GetLanguage() const override { return record.language ? &**record.language : nullptr; }
    void SetLanguage(const IOcrLanguage* language) override;
    KAVARI_NULLABLE_FIELD(TextTypes, textTypes)
    KAVARI_NULLABLE_FIELD(SuspiciousHighlightLevel, suspiciousHighlightLevel)
    KAVARI_NULLABLE_FIELD(CaseRecognitionMode, caseRecognitionMode)
    KAVARI_NULLABLE_FIELD(FieldMarkingType, fieldMarkingType)
    KAVARI_NULLABLE_FIELD(PatternName, patternName)
    KAVARI_NULLABLE_FIELD(PatternMode, patternMode)
    KAVARI_NULLABLE_FIELD(WritingStyle, writingStyle)
    KAVARI_NULLABLE_FIELD(CellsCount, cellsCount)
    KAVARI_NULLABLE_FIELD(SpeedQualityMode, speedQualityMode)
    KAVARI_NULLABLE_FIELD(LanguageDetectionMode, languageDetectionMode)
    KAVARI_NULLABLE_FIELD(RecognizerParamsScript, recognizerParamsScript)
    KAVARI_NULLABLE_FIELD(HandwritingRecognizer, handwritingRecognizer)

    VObj::COptional<TCombinedLanguageDetectionMode> GetCombinedLanguageDetectionMode() const override;
    void SetCombinedLanguageDetectionMode(VObj::COptional<TCombinedLanguageDetectionMode> mode) override;
    void SetLanguageAndDetectionMode(const IOcrLanguage* language,
                                     VObj::COptional<TOcrLanguageDetectionMode> mode) override;
    void SetLanguageAndCombinedDetectionMode(const IOcrLanguage* language,
                                             VObj::COptional<TCombinedLanguageDetectionMode> mode) override;

    void SerializeParts(VObj::CArchive& archive, COcrOptionsParts parts);
};

class CNotNullableOcrOptions : public TNotNullableOptions<CNullableOcrOptions> {
public:
    using TNotNullableOptions::TNotNullableOptions;

    const IOcrLanguage& GetLanguage() const override;
    void SetLanguage(const IOcrLanguage& language) override { own.SetLanguage(&language); }
    KAVARI_NOT_NULLABLE_FIELD(TextTypes)
    KAVARI_NOT_NULLABLE_FIELD(SuspiciousHighlightLevel)
    KAVARI_NOT_NULLABLE_FIELD(CaseRecognitionMode)
    KAVARI_NOT_NULLABLE_FIELD(FieldMarkingType)
    KAVARI_NOT_NULLABLE_FIELD(PatternName)
    KAVARI_NOT_NULLABLE_FIELD(PatternMode)
    KAVARI_NOT_NULLABLE_FIELD(WritingStyle)
    KAVARI_NOT_NULLABLE_FIELD(CellsCount)
    KAVARI_NOT_NULLABLE_FIELD(SpeedQualityMode)
    KAVARI_NOT_NULLABLE_FIELD(LanguageDetectionMode)
    KAVARI_NOT_NULLABLE_FIELD(RecognizerParamsScript)
    KAVARI_NOT_NULLABLE_FIELD(CombinedLanguageDetectionMode)
    THandwritingRecognizer GetHandwritingRecognizer() const override {
        return own.GetHandwritingRecognizer().value_or(THandwritingRecognizer::Auto);
    }
    void SetHandwritingRecognizer(THandwritingRecognizer value) override { own.SetHandwritingRecognizer(value); }

    void SetLanguageAndDetectionMode(const IOcrLanguage& language, TOcrLanguageDetectionMode mode) override {
        own.SetLanguageAndDetectionMode(&language, mode);
    }
    void SetLanguageAndCombinedDetectionMode(const IOcrLanguage& language,
                                             TCombinedLanguageDetectionMode mode) override {
        own.SetLanguageAndCombinedDetectionMode(&language, mode);
    }

    /// Leaves out the recogniser for handwriting and the script.
    bool IsEqual(const IOcrOptions& other) const override;
    /// The stored form is that of the override.
    void SerializeBinary(COcrOptionsParts parts, VObj::CArchive& archive) override {
        own.SerializeParts(archive, parts);
    }
    // An override has neither parts to reset nor a named form: internal errors.
    void ResetToDefaultsEx(COcrOptionsParts) override { VObj::GenerateInternalError(); }
    void SerializeNamed(COcrOptionsParts, CArchiveNode&) override { VObj::GenerateInternalError(); }
};

/// "Kavari.NullableOcrOptions"
using COcrOptionsCombination = TOptionsCombination<CNullableOcrOptions, CNotNullableOcrOptions>;

}  // namespace Kavari
