/*
 * Fills the parameters for the search for objects on an image from the objects extraction options,
 * the debug options and the languages of recognition. The constructors fix which extraction
 * options apply: the document's own, or those merged with the options of a block. Filling first
 * settles the script, unless the caller passes it, and then replaces the whole parameter structure
 * in one assignment. Fast mode and the use of X info are not copied from the options but derived
 * from several settings. The options for preprocessing are translated by a separate function that
 * needs no translator.
 */
#include "Options/Translators/ObjectsExtractionOptionsTranslator.h"

#include "Library/KavariOptions.h"
#include "Options/LanguageDatabase/LanguageClassification.h"
#include "Options/Merge/OptionsMerge.h"
#include "Options/Translators/RecognitionValues.h"

#include <DocumentProcessing/ILanguageServices.h>
#include <Kavari/IPageAnalysisOptions.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

using EExtraction = TObjectsExtractionOptions;

/// Each value once, where it stands first.
VObj::CArray<int32_t> WithoutRepeated(const VObj::CArray<int32_t>& values) {
    // The order matters to nobody here but is kept: {2, 1, 2} gives {2, 1}. Each value is looked
    // up in the result so far, which suits short lists.
    VObj::CArray<int32_t> result;
    for (const int32_t value : values) {
        if (std::ranges::find(result, value) == result.end()) {
            result.push_back(value);
        }
    }
    return result;
}

}  // namespace

// `options` is read through the member, as the parameter has been moved from by then. This relies
// on `documentOptions` being declared before `options` in the class.
CObjectsExtractionOptionsTranslator::CObjectsExtractionOptionsTranslator(
    VObj::CPtr<IDocumentOptions> documentOptionsValue, VObj::CPtr<const IDocumentDebugOptions> debugOptionsValue)
    : documentOptions(std::move(documentOptionsValue)),
      debugOptions(std::move(debugOptionsValue)),
      options(documentOptions->GetObjectsExtractionOptions()) {}

// The block's options are merged over the document's extraction options only; analysis mode and
// languages are still read from the document.
CObjectsExtractionOptionsTranslator::CObjectsExtractionOptionsTranslator(
    VObj::CPtr<IDocumentOptions> documentOptionsValue, VObj::CPtr<const IDocumentDebugOptions> debugOptionsValue,
    const INullableObjectsExtractionOptions& block)
    : documentOptions(std::move(documentOptionsValue)),
      debugOptions(std::move(debugOptionsValue)),
      options(MergeOptions(*documentOptions->GetObjectsExtractionOptions(), block)) {}

Lorvane::CObjectsExtractionParams CObjectsExtractionOptionsTranslator::CreateObjectsExtraction(
    bool allowOnlyXInfo, const Recognizer::CRecognizerParams& recognizer,
    const TextGraphicsTypeCallback& callback) const {
    Lorvane::CObjectsExtractionParams params;
    FillObjectsExtraction(allowOnlyXInfo, recognizer, callback, params);
    return params;
}

void CObjectsExtractionOptionsTranslator::FillObjectsExtraction(bool allowOnlyXInfo,
                                                                const Recognizer::CRecognizerParams& recognizer,
                                                                const TextGraphicsTypeCallback& callback,
                                                                Lorvane::CObjectsExtractionParams& params) const {
    FillObjectsExtraction(allowOnlyXInfo, DetermineTextGraphicsType(recognizer, callback), params);
}

void CObjectsExtractionOptionsTranslator::FillObjectsExtraction(bool allowOnlyXInfo, TTextGraphicsType type,
                                                                Lorvane::CObjectsExtractionParams& params) const {
    const auto attributes = options->GetAttributes();
    // Assigns the structure as a whole, so nothing that the caller had put into `params` before
    // remains.
    params = {
        .textGraphicsType = ToComponentTextGraphics(type),
        .fastMode = IsFastMode(),
        .prohibitColorOrGrayImage = attributes.Has(EExtraction::ProhibitColorOrGrayImage),
        .xInfoMode = GetXInfoMode(allowOnlyXInfo),
        .aggressiveTextExtraction = attributes.Has(EExtraction::AggressiveTextExtraction),
        .prohibitDottedSeparators = attributes.Has(EExtraction::ProhibitDottedSeparators),
        .prohibitInvertedZones = attributes.Has(EExtraction::ProhibitInvertedZonesExtraction),
        .allow4DigitsHieroglyphs = attributes.Has(EExtraction::Allow4DigitsHieroglyphs),
        .saveMemory = GetKavariOptions()->GetMemoryConsumptionPolicy() == TMemoryConsumptionPolicy::Minimal,
    };
}

TTextGraphicsType CObjectsExtractionOptionsTranslator::DetermineTextGraphicsType(
    const Recognizer::CRecognizerParams& recognizer, const TextGraphicsTypeCallback& callback) const {
    // A script set in the options ends the search: neither the languages nor the callback are
    // asked.
    if (options->GetTextGraphicsType() != TTextGraphicsType::Unknown) {
        return options->GetTextGraphicsType();
    }
    const auto services =
        VObj::CreateObject<DocumentProcessing::ILanguageServices>(u"DocumentProcessing.LanguageServices");
    // Repeated values have to go before the count below: {5, 5} means one script, and the callback
    // need not be asked for it.
    const VObj::CArray<int32_t> types = WithoutRepeated(services->GetTextGraphicsTypes(recognizer));
    if (types.size() == 1) {
        return ToTextGraphicsType(types.front());
    }
    // An empty callback must not be called, so it counts as one that answers `Unknown`.
    const TTextGraphicsType guess = callback ? callback() : TTextGraphicsType::Unknown;
    // The guess is taken only if the languages allow it. With an empty list no guess passes, and
    // the service is left to choose from nothing.
    const bool isPossible = std::ranges::find(types, ToComponentTextGraphics(guess)) != types.end();
    return isPossible ? guess : ToTextGraphicsType(services->ChooseTextGraphicsType(types));
}

bool CObjectsExtractionOptionsTranslator::IsFastMode() const {
    const auto attributes = options->GetAttributes();
    // Text-only analysis turns fast mode on by itself, unless the options prohibit the switch.
    const bool isTextOnly = documentOptions->GetPageAnalysisOptions()->GetAnalysisMode() == TAnalysisMode::TextOnly &&
                            !attributes.Has(EExtraction::ProhibitSwitchToFastModeInTextOnlyMode);
    // An East Asian language vetoes fast mode, even one asked for explicitly, unless
    // `AllowFastModeInCjk` is set. The languages are looked at only if the answer still depends on
    // them.
    return (attributes.Has(EExtraction::FastMode) || isTextOnly) &&
           (attributes.Has(EExtraction::AllowFastModeInCjk) ||
            !HasEastAsianLanguage(documentOptions->GetOcrOptions()->GetLanguage(),
                                  *documentOptions->GetLanguageDatabase()));
}

TObjectsExtractionXInfoMode CObjectsExtractionOptionsTranslator::GetXInfoMode(bool allowOnlyXInfo) const {
    using enum TObjectsExtractionXInfoMode;
    // The debug option goes first and overrules both the mode in the options and the caller's
    // permission.
    if (debugOptions->GetAttributes().Has(TDocumentDebugOptions::DontUsePDFAuxInfo)) {
        return OnlyRasterInfo;
    }
    // Without the caller's permission `OnlyXInfo` becomes `RasterAndXInfo`, so the image is
    // searched as well; the other modes pass unchanged.
    return options->GetXInfoMode() == OnlyXInfo && !allowOnlyXInfo ? RasterAndXInfo : options->GetXInfoMode();
}

// Takes the options as they are given, with no block merged in and no regard to debug options or
// languages.
Lorvane::CPreprocessingExtractionParams CreatePreprocessingObjectsExtraction(const IObjectsExtractionOptions& options) {
    const auto attributes = options.GetAttributes();
    return {
        .removeGarbage = attributes.Has(EExtraction::RemoveGarbage),
        .extractPorousText = attributes.Has(EExtraction::ExtractPorousText),
        .detectMatrixPrinter = attributes.Has(EExtraction::DetectMatrixPrinter),
        .removeTexture = attributes.Has(EExtraction::RemoveTexture),
    };
}

}  // namespace Kavari
