/*
 * Writes processing parameters back into document options. CreateDocumentOptions chooses the
 * object to write to and then, for each group of parameters that is present, calls the Apply
 * overload for the matching part of the options. Attribute sets are read, changed flag by flag and
 * written back whole, which keeps the flags that have no counterpart among the parameters. The
 * groups do not depend on each other, and an absent one leaves its part as it was.
 */
#include "Options/Translators/DPToEngineDocumentOptionsTranslator.h"

#include "Options/Translators/RecognitionValues.h"

#include <Kavari/IBarcodeBlockOptions.h>
#include <Kavari/IObjectsExtractionOptions.h>
#include <Kavari/IOcrLanguage.h>
#include <Kavari/IOcrOptions.h>
#include <Kavari/ITextBlockOptions.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

using EFlag = Recognizer::TRecognizerFlag;

void Apply(const DocumentProcessing::CTextBlockParams& params, ITextBlockOptions& options) {
    using enum TTextBlockOptions;
    // Set switches a flag on or off by its second argument, so a false parameter also clears a
    // flag that the base options had on.
    options.SetAttributes(options.GetAttributes()
                              .Set(ForceDetectInversion, params.detectInversion)
                              .Set(ForceDetectOrientation, params.detectOrientation));
    options.SetSkewCorrectionMode(params.skewCorrection);
}

void Apply(const Barcodes::CBarcodeParameters& params, IBarcodeBlockOptions& options) {
    using enum TBarcodeBlockOptions;
    options.SetAttributes(options.GetAttributes()
                              .Set(TreatLastSymbolAsChecksum, params.treatLastSymbolAsChecksum)
                              .Set(EncodeBinaryDataAsText, params.encodeBinaryDataAsText));
    options.SetTextCodePage(params.textCodePage);
    options.SetAllowedOrientation(BarcodeOrientationPairs.ToOwns(params.directions));
    // One set of kinds is read twice, through two pair tables, because it holds barcode types and
    // supplements together.
    options.SetAllowedTypes(BarcodeTypePairs.FindOwns(params.kinds));
    options.SetAllowedSupplementTypes(BarcodeSupplementPairs.FindOwns(params.kinds));
}

void Apply(const Lorvane::CObjectsExtractionParams& params, IObjectsExtractionOptions& options) {
    using enum TObjectsExtractionOptions;
    // This type differs between the two sides and needs a conversion, while the mode below is
    // handed over as it is.
    options.SetTextGraphicsType(ToTextGraphicsType(params.textGraphicsType));
    options.SetXInfoMode(params.xInfoMode);
    options.SetAttributes(options.GetAttributes()
                              .Set(FastMode, params.fastMode)
                              .Set(ProhibitColorOrGrayImage, params.prohibitColorOrGrayImage)
                              .Set(AggressiveTextExtraction, params.aggressiveTextExtraction)
                              .Set(ProhibitDottedSeparators, params.prohibitDottedSeparators)
                              .Set(ProhibitInvertedZonesExtraction, params.prohibitInvertedZones)
                              .Set(Allow4DigitsHieroglyphs, params.allow4DigitsHieroglyphs));
}

/// A pattern of the user's may be used together with the built-in ones, or alone.
TUserPatternMode GetPatternMode(const Recognizer::CRecognizerParams& params) {
    // Switching off the built-in patterns counts as use of a user pattern even with an empty path.
    // The training flag does not count by itself: with an empty path and the built-in patterns on,
    // the result is DontUseUserPattern.
    const bool isUsed = params.flags.Has(EFlag::DoNotUseBuiltInPatterns) || !params.userPatternPath.empty();
    return !isUsed                                     ? TUserPatternMode::DontUseUserPattern
           : params.flags.Has(EFlag::TrainUserPattern) ? TUserPatternMode::ReadWithTraining
                                                       : TUserPatternMode::ReadWithUserPattern;
}

void ApplyAttributes(const VObj::CEnumSet<EFlag>& flags, IOcrOptions& options) {
    using enum TOcrOptions;
    auto attributes = options.GetAttributes();
    // For the paired attributes a flag can only add: one that is already on stays on without its
    // flag, and one that is off is switched on by it. The four attributes set after the loop
    // follow their flags in both directions.
    for (const auto& [attribute, flag] : OcrAttributePairs.pairs) {
        attributes.Set(attribute, attributes.Has(attribute) || flags.Has(flag));
    }
    options.SetAttributes(attributes.Set(AlwaysTrustPdfText, flags.Has(EFlag::AlwaysTrustPdfText))
                              .Set(PullAndRecognize, flags.Has(EFlag::PullAndRecognize))
                              .Set(UseOnlyPdfText, flags.Has(EFlag::UseOnlyPdfText))
                              .Set(UseFastLanguageDetectionMode, flags.Has(EFlag::DetectLanguageFast)));
}

void ApplyLanguages(const VObj::CArray<CRecognitionLanguage>& languages, IOcrOptions& options) {
    // An empty list says nothing about the language, so the one in the options is kept.
    if (!languages.empty()) {
        // The creator builds an OCR language from a text language object, so the list is wrapped
        // in one first.
        const auto textLanguage = VObj::CreateObject<ITextLanguage>(u"TextLanguage");
        textLanguage->SetLanguages(languages);
        const auto creator = VObj::CreateObject<IOcrLanguageCreator>(u"Kavari.OcrLanguageCreator");
        options.SetLanguage(*creator->CreateFromTextLanguage(textLanguage));
    }
}

void Apply(const Recognizer::CRecognizerParams& params, IOcrOptions& options) {
    ApplyAttributes(params.flags, options);
    // Text types, speed and field marking have their own enumerations on each side and go through
    // pair tables; the values passed on directly need no mapping.
    options.SetTextTypes(TextTypePairs.ToOwns(params.textTypes));
    options.SetPatternName(params.userPatternPath);
    options.SetPatternMode(GetPatternMode(params));
    ApplyLanguages(params.languages, options);
    options.SetSpeedQualityMode(OcrSpeedPairs.ToOwn(params.speed));
    // Depends on DetectLanguage alone. DetectLanguageFast is handled with the attributes and does
    // not switch detection on by itself.
    options.SetLanguageDetectionMode(params.flags.Has(EFlag::DetectLanguage) ? TOcrLanguageDetectionMode::Detect
                                                                             : TOcrLanguageDetectionMode::DoNotDetect);
    options.SetSuspiciousHighlightLevel(params.suspiciousHighlightLevel);
    options.SetCaseRecognitionMode(params.caseRecognitionMode);
    options.SetWritingStyle(params.writingStyle);
    options.SetCellsCount(params.cellsCount);
    options.SetFieldMarkingType(FieldMarkingPairs.ToOwn(params.fieldMarking));
}

}  // namespace

VObj::CPtr<IDocumentOptions> CDPToEngineDocumentOptionsTranslator::CreateDocumentOptions() const {
    const bool hasParams = textBlockParams || barcodeParams || recognizerParams || objectsExtractionParams;
    // With nothing to write, the caller gets the base object itself, so a change made to the
    // result is a change to the base.
    if (base && !hasParams) {
        return base;
    }
    // The base is duplicated before the first write, so the caller's options keep their values.
    // Without a base, new options are created even if there are no parameters either.
    const auto options = base ? VObj::As<IDocumentOptions>(VObj::DuplicateObject(*base))
                              : VObj::CreateObject<IDocumentOptions>(u"Kavari.DocumentOptions");
    // Apply writes into the object that the getter hands out, so the part is not set on the
    // options again afterwards.
    if (textBlockParams) {
        Apply(textBlockParams->values, *options->GetTextBlockOptions());
    }
    if (barcodeParams) {
        Apply(barcodeParams->values, *options->GetBarcodeBlockOptions());
    }
    if (recognizerParams) {
        Apply(recognizerParams->values, *options->GetOcrOptions());
    }
    if (objectsExtractionParams) {
        Apply(objectsExtractionParams->values, *options->GetObjectsExtractionOptions());
    }
    return options;
}

}  // namespace Kavari
