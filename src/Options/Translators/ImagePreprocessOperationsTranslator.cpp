/*
 * Translates the operations requested for image preprocessing into the parameters for creating a
 * document. Translate runs one method per group of settings; these record values for the given
 * image contents through Give or GiveByForms, or write a field that holds for the whole document.
 * An operation can be on, off or unspecified, and three small predicates differ in how they read
 * the last case. Where a request is absent, the matching setting is mostly left alone, so that a
 * value already in the parameters remains. A ban on geometry changes overrides requests for steps
 * and splits that would move places of the image.
 */
#include "Options/Translators/ImagePreprocessOperationsTranslator.h"

#include "Options/Translators/OcrOptionsTranslator.h"

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

using EOperation = TImagePreprocessOperations;
using EStep = ImageDocument::EPreprocessing;
using ImageDocument::EContentForm;
using ImageDocument::EPageTurn;
using ImageDocument::ESplitMode;

/// The steps after which a place of the image is no longer where it was.
constexpr VObj::CEnumSet<EStep> GeometrySteps{
    EStep::CorrectOrientationByExif, EStep::CorrectOrientation, EStep::StretchLowResolution, EStep::CropByPageBorder,
    EStep::StraightenLines,          EStep::CorrectPerspective, EStep::CorrectSkew};

/// The image is mirrored first and then turned.
EPageTurn MirrorBefore(EPageTurn turn, TMirrorImageType mirror) {
    // A vertical mirror swaps top and bottom. Followed by a clockwise turn, it takes the top left
    // corner to the bottom left and back to the top left. Turning clockwise and then mirroring
    // left to right takes it to the top right and back to the top left, hence
    // ClockwiseThenLeftRight.
    const bool isVertical = mirror == TMirrorImageType::Vertical;
    switch (turn) {
        case EPageTurn::Clockwise:
            return isVertical ? EPageTurn::ClockwiseThenLeftRight : EPageTurn::CounterClockwiseThenLeftRight;
        case EPageTurn::CounterClockwise:
            return isVertical ? EPageTurn::CounterClockwiseThenLeftRight : EPageTurn::ClockwiseThenLeftRight;
        // Half a turn after a mirror equals the other mirror, so the two results are swapped
        // against those of the default case.
        case EPageTurn::UpsideDown:
            return isVertical ? EPageTurn::MirrorLeftRight : EPageTurn::MirrorTopBottom;
        // Without a turn the mirror alone remains; a turn not listed above is treated the same
        // way.
        default:
            return isVertical ? EPageTurn::MirrorTopBottom : EPageTurn::MirrorLeftRight;
    }
}

}  // namespace

CImagePreprocessOperationsTranslator::CImagePreprocessOperationsTranslator(
    ImageDocument::CDocumentCreationParams& paramsValue, IDocumentOptions& documentOptionsValue,
    const VObj::CArray<CQuadrangle>& splitRegionsValue, const CImagePreprocessOperationsDataAndContentsHolder& holder,
    bool forbidGeometryChangesValue)
    : params(paramsValue),
      documentOptions(documentOptionsValue),
      splitRegions(splitRegionsValue),
      operations(holder.data),
      contents(ConvertImageContents(holder.contents)),
      forbidGeometryChanges(forbidGeometryChangesValue) {}

// The methods write different fields of the parameters and do not read back what another one
// wrote.
void CImagePreprocessOperationsTranslator::Translate(TRotationType sourceRotation) {
    TranslateSteps();
    TranslateBinarization();
    TranslateTextRecognition();
    TranslateOrientation(sourceRotation);
    TranslateResolution();
    TranslateSplitting();
    TranslateGeometry();
    TranslateColors();
}

// True for an operation that was switched off as well as for one that is on.
bool CImagePreprocessOperationsTranslator::IsSpecified(EOperation operation) const {
    return operations.attributes.specified.Has(operation);
}
// Unspecified counts as off, which suits operations that must be asked for.
bool CImagePreprocessOperationsTranslator::IsExplicitlyOn(EOperation operation) const {
    return operations.attributes.Get(operation).value_or(false);
}
// Unspecified counts as on, which suits settings that only an explicit refusal should block.
bool CImagePreprocessOperationsTranslator::IsOn(EOperation operation) const {
    return operations.attributes.Get(operation).value_or(true);
}

// Records the same value once per group of contents; without groups nothing is recorded.
template <class T>
void CImagePreprocessOperationsTranslator::Give(ImageDocument::TByContent<T>& setting, const T& value) const {
    for (const auto& [forms, types] : contents) {
        setting.Add(forms, types, value);
    }
}
// Leaves the types empty, so the value is recorded by forms alone. Splitting uses this variant.
template <class T>
void CImagePreprocessOperationsTranslator::GiveByForms(ImageDocument::TByContent<T>& setting, const T& value) const {
    for (const auto& [forms, types] : contents) {
        setting.Add(forms, {}, value);
    }
}

void CImagePreprocessOperationsTranslator::TranslateSteps() {
    ImageDocument::CPreprocessings steps;
    for (const auto& [operation, step] : PreprocessingPairs.pairs) {
        // Unspecified operations go into neither set. After this check IsOn returns the stored
        // value, so its default does not matter here.
        if (IsSpecified(operation)) {
            (IsOn(operation) ? steps.enabled : steps.disabled).Add(step);
        }
    }
    // The steps have to leave the enabled set too, not just join the disabled one, because the
    // subtraction below lets an enabled step win.
    if (forbidGeometryChanges) {
        steps.enabled = steps.enabled - GeometrySteps;
        steps.disabled = steps.disabled | GeometrySteps;
    }
    // Keeps the two sets apart: with A enabled and A and B disabled, only B stays disabled.
    steps.disabled = steps.disabled - steps.enabled;
    Give(params.preprocessings, steps);
}

void CImagePreprocessOperationsTranslator::TranslateBinarization() {
    // Fast binarization wins over a threshold given along with it. With neither, the binarization
    // setting is not touched.
    if (IsExplicitlyOn(EOperation::UseFastBinarization)) {
        Give(params.binarization, Image::CAlgorithm{.transformer = u"Image.FastBinarizer", .parameters = nullptr});
    } else if (const auto& threshold = operations.binarization.threshold) {
        const auto conversion = VObj::CreateObject<Image::IColorityConversionParams>(u"Image.ColorityConversionParams");
        conversion->values.threshold = threshold;
        Give(params.binarization,
             Image::CAlgorithm{.transformer = u"Image.ColorityConversionToRLETransformer", .parameters = conversion});
    }
}

void CImagePreprocessOperationsTranslator::TranslateTextRecognition() {
    const auto isDrawnWithText = [](const CImageComponentContents& group) {
        return group.forms.Has(EContentForm::ImageWithText) || group.forms.Has(EContentForm::Drawn);
    };
    // One answer is worked out for the whole call: the attribute allows it, and so does a single
    // group that covers images with text or drawn pages.
    const bool allowUseOnlyPdfText = documentOptions.GetOcrOptions()->GetAttributes().Has(
                                         TOcrOptions::DontIgnoreUseOnlyPdfTextOnPagesWithNoAuxData) ||
                                     std::ranges::any_of(contents, isDrawnWithText);
    ImageDocument::CTextRecognition recognition;
    recognition.recognizer =
        COcrOptionsTranslator(VObj::CPtr(&documentOptions)).CreateRecognizerParams(allowUseOnlyPdfText);
    // Built from the recognizer parameters, so these must be created first.
    recognition.textTypes = CreateTextTypeDetectionParams(recognition.recognizer);
    Give(params.textRecognition, recognition);
}

void CImagePreprocessOperationsTranslator::TranslateOrientation(TRotationType sourceRotation) {
    // No turn is recorded if neither a known rotation nor a mirror is requested.
    if (const auto turn = GetTurn()) {
        Give(params.turn, *turn);
    }
    const auto sourceTurn = PageTurnPairs.FindPeer(sourceRotation);
    // The rotation of the source is passed on unless orientation correction is explicitly off.
    if (sourceTurn && IsOn(EOperation::CorrectOrientation)) {
        for (const auto& [forms, types] : contents) {
            // The record is narrowed to this one form, even if the group covers others as well.
            if (forms.Has(EContentForm::ImageWithText)) {
                params.sourceTurn.Add({EContentForm::ImageWithText}, types, *sourceTurn);
            }
        }
    }
}

std::optional<EPageTurn> CImagePreprocessOperationsTranslator::GetTurn() const {
    // A missing rotation and one without a peer both give no turn. If mirroring is on, the turn
    // then counts as None and a missing mirror type as Vertical, which yields MirrorTopBottom.
    // Without mirroring the mirror type is ignored.
    const auto turn = operations.rotationType ? PageTurnPairs.FindPeer(*operations.rotationType) : std::nullopt;
    return IsExplicitlyOn(EOperation::MirrorImage)
               ? MirrorBefore(turn.value_or(EPageTurn::None),
                              operations.mirrorType.value_or(TMirrorImageType::Vertical))
               : turn;
}

void CImagePreprocessOperationsTranslator::TranslateResolution() {
    const CImageCorrectResolutionOptionsData& correction = operations.resolution;
    // Either the trusted resolutions or one specified method is enough for a correction to be
    // recorded; an untouched set of options records none.
    const bool isCorrectionGiven = correction.trusted || !correction.attributes.specified.IsEmpty();
    if (isCorrectionGiven && IsOn(EOperation::CorrectResolution)) {
        Give(params.resolutionCorrection, ImageDocument::CResolutionCorrection{.trustedResolutions = correction.trusted,
                                                                               .methods = correction.attributes});
    }
    // Both numbers are needed, so one alone has no effect. The result holds for the whole
    // document, not for a group of contents.
    if (IsExplicitlyOn(EOperation::OverrideResolution) && operations.xResolution && operations.yResolution) {
        params.resolution = {*operations.xResolution, *operations.yResolution};
    }
    if (IsSpecified(EOperation::SuggestPageSize)) {
        // One that is off takes away what an earlier record gave.
        Give(params.documentShape, IsOn(EOperation::SuggestPageSize) ? operations.pageSizeInMm : std::nullopt);
    }
}

void CImagePreprocessOperationsTranslator::TranslateSplitting() {
    if (IsSpecified(EOperation::SplitDualPage)) {
        // A ban on geometry changes turns a requested split into None.
        const bool isSplit = IsOn(EOperation::SplitDualPage) && !forbidGeometryChanges;
        GiveByForms(params.bookPagesSplit, isSplit ? ESplitMode::Given : ESplitMode::None);
    }

    ImageDocument::CSolitaireSplit split;
    // The order of the cases sets their priority: a ban or a refusal comes first, then given
    // regions, then detection. Regions are enough without the operation being specified, since
    // IsOn takes that as on. With neither regions nor a specified operation, the method returns
    // and records nothing.
    if (forbidGeometryChanges || !IsOn(EOperation::SplitSolitaire)) {
        split.mode = ESplitMode::None;
    } else if (!splitRegions.empty()) {
        split = {ESplitMode::Given, splitRegions};
    } else if (IsSpecified(EOperation::SplitSolitaire)) {
        split.mode = ESplitMode::Detect;
    } else {
        return;
    }
    GiveByForms(params.solitaireSplit, split);
}

void CImagePreprocessOperationsTranslator::TranslateGeometry() {
    if (operations.skewMode && IsOn(EOperation::CorrectSkew)) {
        const VObj::CEnumSet<ImageDocument::ESkewSearch> search = SkewSearchPairs.FindPeers(*operations.skewMode);
        // An empty result has two causes. If the requested mode is itself empty, that is a valid
        // request and is recorded; if it has members but none with a peer, the setting is left
        // alone.
        if (!search.IsEmpty() || operations.skewMode->IsEmpty()) {
            Give(params.skewSearch, search);
        }
    }
    if (operations.straightenLinesMode && IsOn(EOperation::StraightenLines)) {
        Give(params.straightenLines, *operations.straightenLinesMode);
    }
}

void CImagePreprocessOperationsTranslator::TranslateColors() {
    // One of the two being specified is enough to write the setting. Black and white wins if both
    // are on, and gray switched off with the other unspecified gives None.
    if (IsSpecified(EOperation::ConvertToBlackAndWhite) || IsSpecified(EOperation::ConvertToGray)) {
        params.colorConversion = IsExplicitlyOn(EOperation::ConvertToBlackAndWhite)
                                     ? ImageDocument::EColorConversion::ToBlackAndWhite
                                 : IsExplicitlyOn(EOperation::ConvertToGray) ? ImageDocument::EColorConversion::ToGray
                                                                             : ImageDocument::EColorConversion::None;
    }
    // A fixed colour counts only if detection of the colour is explicitly off; left unspecified,
    // detection is taken as on and the colour is ignored.
    if (operations.backgroundColor && !IsOn(EOperation::DetectBackgroundFillingColor)) {
        params.backgroundColor = CBlockColor{operations.backgroundColor->value};
    }
    // Needs both the colours and an explicit request; colours alone change nothing.
    if (operations.removeColorMarks && IsExplicitlyOn(EOperation::RemoveColorMarks)) {
        Give(params.colorMarks,
             Image::CColorityLayersSplittingParams{.colors = *operations.removeColorMarks, .isEnabled = true});
    }
    if (IsExplicitlyOn(EOperation::CorrectBrightnessContrast)) {
        Give(params.brightnessContrast,
             Image::CBrightnessContrastCorrectionParams{operations.brightness, operations.contrast});
    }
    // The size has no effect unless Despeckle is explicitly on, and without a size no value is
    // recorded here.
    if (operations.garbageSize && IsExplicitlyOn(EOperation::Despeckle)) {
        Give(params.garbageSize, *operations.garbageSize);
    }
}

}  // namespace Kavari
