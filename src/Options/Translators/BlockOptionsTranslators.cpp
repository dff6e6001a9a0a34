/*
 * Turns block options and empty page options into the parameters that detection and recognition
 * work with. The translator classes settle on one options object in the constructor, merged with
 * the block's own options where these are given, and later only read it. The barcode translator
 * fills a parameter struct, while the text translator changes the block in place. The function for
 * empty pages stands apart and works on its arguments alone.
 */
#include "Options/Translators/BlockOptionsTranslators.h"

#include "Options/Merge/OptionsMerge.h"
#include "Options/Translators/RecognitionValues.h"

#include <Lorvane/IPageServicesValidationServices.h>

namespace Kavari {

namespace {

using DocumentProcessing::ETurn;
using DocumentProcessing::ITextBlock;

// Marks an inversion that is still to be found; ApplyInversion both writes this value and tests
// for it.
constexpr int32_t UnknownInversion = -1;
constexpr int32_t UnknownDirection = -1;

// An inch is 25.4 mm, or 127/5, so the value is multiplied by 5/127 and stays an exact fraction:
// 254 mm give 1270/127, which is 10 inches. The widening to 64 bits comes before the
// multiplication, so large values do not overflow.
VObj::rational MillimetresToInches(int32_t millimetres) {
    return {int64_t{millimetres} * 5, 127};
}

}  // namespace

// Works on the given object itself without a merge, and the forced type stays NotFound, so the
// allowed types of the options decide.
CBarcodeBlockOptionsTranslator::CBarcodeBlockOptionsTranslator(IBarcodeBlockOptions& documentOptions)
    : options(&documentOptions) {}

CBarcodeBlockOptionsTranslator::CBarcodeBlockOptionsTranslator(const IBarcodeBlockOptions& documentOptions,
                                                               const INullableBarcodeBlockOptions& block,
                                                               TBarcodeType forcedTypeValue)
    : options(MergeOptions(documentOptions, block)), forcedType(forcedTypeValue) {}

Barcodes::CBarcodeParameters CBarcodeBlockOptionsTranslator::CreateBarcodeParameters() const {
    Barcodes::CBarcodeParameters params;
    FillBarcodeParameters(params);
    return params;
}

void CBarcodeBlockOptionsTranslator::FillBarcodeParameters(Barcodes::CBarcodeParameters& params) const {
    const auto attributes = options->GetAttributes();
    params.treatLastSymbolAsChecksum = attributes.Has(TBarcodeBlockOptions::TreatLastSymbolAsChecksum);
    params.encodeBinaryDataAsText = attributes.Has(TBarcodeBlockOptions::EncodeBinaryDataAsText);
    params.printRoyalMailChecksum = attributes.Has(TBarcodeBlockOptions::EnableRoyalMailChecksumPrint);
    params.fastDetection = attributes.Has(TBarcodeBlockOptions::FastDetectionMode);
    params.textCodePage = options->GetTextCodePage();
    // Unknown is taken out before the mapping, so that it does not ask for a direction.
    params.directions =
        BarcodeOrientationPairs.ToPeers(options->GetAllowedOrientation().Remove(TBarcodeOrientation::Unknown));

    // Clears the kinds that have a barcode type, so that the union at the end brings back just the
    // requested ones. This has to come before that union. The kind paired with NotFound is not
    // cleared here.
    for (const auto& [type, kind] : BarcodeTypePairs.pairs) {
        if (type != TBarcodeType::NotFound) {
            params.kinds.Remove(kind);
        }
    }
    // Supplements share the set of kinds with the barcode types, but are switched on or off
    // directly.
    for (const auto& [supplement, kind] : BarcodeSupplementPairs.pairs) {
        params.kinds.Set(kind, options->GetAllowedSupplementTypes().Has(supplement));
    }
    // A forced type replaces the allowed types even if it is not among them: with A and B allowed
    // and C forced, the set is C alone.
    const VObj::CEnumSet<TBarcodeType> types =
        forcedType != TBarcodeType::NotFound ? VObj::CEnumSet<TBarcodeType>{forcedType} : options->GetAllowedTypes();
    params.kinds = params.kinds | BarcodeTypePairs.ToPeers(types);
}

CTextBlockOptionsTranslator::CTextBlockOptionsTranslator(const IDocumentOptions& documentOptions,
                                                         const INullableTextBlockOptions& block)
    : options(MergeOptions(*documentOptions.GetTextBlockOptions(), block)) {}

void CTextBlockOptionsTranslator::ApplyToTextBlock(ITextBlock& block, bool disableSkewCorrection) const {
    ApplyInversion(block);
    ApplyOrientation(block);
    block.textParams.filterLanguages = options->GetAttributes().Has(TTextBlockOptions::FilterRecognizeLanguages);
    block.textParams.skewCorrection =
        disableSkewCorrection ? TSkewCorrectionMode::Never : options->GetSkewCorrectionMode();
    block.paragraphTypes = options->GetAllowedParagraphTypes();
}

// The attribute discards a known inversion by overwriting it with the unknown mark. Detection then
// follows from the mark alone, so a block that arrives unknown is detected without the attribute
// too.
void CTextBlockOptionsTranslator::ApplyInversion(ITextBlock& block) const {
    if (options->GetAttributes().Has(TTextBlockOptions::ForceDetectInversion)) {
        block.graphic.inversion = UnknownInversion;
    }
    block.textParams.detectInversion = block.graphic.inversion == UnknownInversion;
}

void CTextBlockOptionsTranslator::ApplyOrientation(ITextBlock& block) const {
    if (options->GetAttributes().Has(TTextBlockOptions::ForceDetectOrientation)) {
        block.graphic.turn = ETurn::Unknown;
        block.textParams.detectOrientation = true;
        return;
    }
    // Both the turn and the direction must be known to skip detection. The service is created and
    // asked only if one of them is not, because the condition stops at a false left side.
    const bool isKnown = block.graphic.turn != ETurn::Unknown && block.direction != UnknownDirection;
    block.textParams.detectOrientation = !isKnown && VObj::CreateObject<Lorvane::IPageServicesValidationServices>(
                                                         u"Lorvane.PageServicesValidationServices")
                                                         ->CanValidateOrientation(block);
    // Nothing would resolve the unknown value here, so both fields get fixed ones. A known half is
    // overwritten as well: a clockwise turn with direction -1 ends as no turn and direction 0.
    if (!isKnown && !block.textParams.detectOrientation) {
        block.graphic.turn = ETurn::None;
        block.direction = 0;
    }
}

Lorvane::CEmptyPageDetectionParams CreateEmptyPageDetectionParams(
    const IEmptyPageDetectionOptions& options, VObj::COptional<Recognizer::CRecognizerParams> recognizer) {
    using enum TEmptyPageDetectionOptions;
    // Passed in place of a limit whose attribute is off, so a number stored in the options has no
    // effect until its attribute is on.
    constexpr int32_t NoLimit = -1;
    const auto attributes = options.GetAttributes();
    Lorvane::CEmptyPageDetectionParams params{
        .maxBlackPercentage = attributes.Has(UseMaxBlackPercentage) ? options.GetMaxBlackPercentage() : NoLimit,
        .maxAlphabetLetters = attributes.Has(UseMaxAlphabetLetters) ? options.GetMaxAlphabetLetters() : NoLimit,
        .maxTextObjects = attributes.Has(UseMaxTextObjects) ? options.GetMaxTextObjects() : NoLimit,
        .margins = {},
        .recognizer = std::move(recognizer),
    };
    if (attributes.Has(UseMargins)) {
        params.margins = {
            .left = MillimetresToInches(options.GetLeftMargin()),
            .top = MillimetresToInches(options.GetTopMargin()),
            .right = MillimetresToInches(options.GetRightMargin()),
            .bottom = MillimetresToInches(options.GetBottomMargin()),
        };
    }
    return params;
}

}  // namespace Kavari
