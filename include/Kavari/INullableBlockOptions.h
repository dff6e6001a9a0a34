#pragma once

#include <Kavari/NullableOptions.h>
#include <Kavari/OptionEnums.h>

/// What text blocks, barcode blocks and layouts may set for themselves.
namespace Kavari {

class IBarcodeBlockOptions;
class ILayoutOptions;
class IObjectsExtractionOptions;
class IOcrLanguage;
class IOcrOptions;
class ITextBlockOptions;

/// Each setter checks and converts its value as that of `IOcrOptions` does.
class INullableOcrOptions : public INullablePrototypedOptionsBase<IOcrOptions, TOcrOptions> {
public:
    /// Null while it is unspecified. The options keep a copy of the language that is set.
    virtual const IOcrLanguage* GetLanguage() const = 0;
    virtual void SetLanguage(const IOcrLanguage* language) = 0;

    KAVARI_OPTION(VObj::COptional<VObj::CEnumSet<TTextType>>, TextTypes);
    void SetTextType(TTextType type) { SetTextTypes(VObj::CEnumSet<TTextType>{type}); }
    KAVARI_OPTION(VObj::COptional<TSuspiciousHighlightLevel>, SuspiciousHighlightLevel);
    KAVARI_OPTION(VObj::COptional<TCaseRecognitionMode>, CaseRecognitionMode);
    KAVARI_OPTION(VObj::COptional<TFieldMarkingType>, FieldMarkingType);
    KAVARI_OPTION(VObj::COptional<VObj::CUnicodeString>, PatternName);
    KAVARI_OPTION(VObj::COptional<TUserPatternMode>, PatternMode);
    /// A valid language id; any other is an internal error.
    KAVARI_OPTION(VObj::COptional<uint16_t>, WritingStyle);
    KAVARI_OPTION(VObj::COptional<int32_t>, CellsCount);
    KAVARI_OPTION(VObj::COptional<TOcrSpeedQualityMode>, SpeedQualityMode);
    KAVARI_OPTION(VObj::COptional<TOcrLanguageDetectionMode>, LanguageDetectionMode);
    KAVARI_OPTION(VObj::COptional<VObj::CUnicodeString>, RecognizerParamsScript);
    KAVARI_OPTION(VObj::COptional<THandwritingRecognizer>, HandwritingRecognizer);

    /// `LanguageDetectionMode` and the switch `UseFastLanguageDetectionMode` as one choice.
    KAVARI_OPTION(VObj::COptional<TCombinedLanguageDetectionMode>, CombinedLanguageDetectionMode);
    // Both at once, as one change.
    virtual void SetLanguageAndDetectionMode(const IOcrLanguage* language,
                                             VObj::COptional<TOcrLanguageDetectionMode> mode) = 0;
    virtual void SetLanguageAndCombinedDetectionMode(const IOcrLanguage* language,
                                                     VObj::COptional<TCombinedLanguageDetectionMode> mode) = 0;
};

class INullableTextBlockOptions : public INullablePrototypedOptionsBase<ITextBlockOptions, TTextBlockOptions> {
public:
    KAVARI_OPTION(VObj::COptional<TSkewCorrectionMode>, SkewCorrectionMode);
    KAVARI_OPTION(VObj::COptional<VObj::CEnumSet<TAllowedParagraphType>>, AllowedParagraphTypes);
};

class INullableObjectsExtractionOptions
    : public INullablePrototypedOptionsBase<IObjectsExtractionOptions, TObjectsExtractionOptions> {
public:
    KAVARI_OPTION(VObj::COptional<TTextGraphicsType>, TextGraphicsType);
    KAVARI_OPTION(VObj::COptional<TObjectsExtractionXInfoMode>, XInfoMode);
};

class INullableBarcodeBlockOptions : public INullablePrototypedOptionsBase<IBarcodeBlockOptions, TBarcodeBlockOptions> {
public:
    KAVARI_OPTION(VObj::COptional<VObj::CEnumSet<TBarcodeOrientation>>, AllowedOrientation);
    /// 0, or a code page that the language library knows; any other is an internal error.
    KAVARI_OPTION(VObj::COptional<uint32_t>, TextCodePage);
    KAVARI_OPTION(VObj::COptional<VObj::CEnumSet<TBarcodeType>>, AllowedTypes);
    KAVARI_OPTION(VObj::COptional<VObj::CEnumSet<TBarcodeSupplementType>>, AllowedSupplementTypes);
};

class INullableLayoutOptions : public INullablePrototypedOptionsBase<ILayoutOptions, TLayoutOptions> {};

}  // namespace Kavari
