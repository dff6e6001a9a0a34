/*
 * Describes edits of tone, colour and noise for `CImageEditor` to run. A description holds `make`,
 * which turns a document into the edited one, `record`, which writes the history entry, and in
 * some cases the colours the edit needs. Describing changes no picture; the work happens when the
 * editor calls the two functions. They hold the parameters by reference, so the caller's record
 * has to outlive the run. `CorrectInversion` and `WhitenBackground` must look at the picture or
 * its history first, so they take the editor and return finished results.
 */
#include "Document/Edits/ToneEdits.h"

#include "Document/Edits/ImageOperationQueue.h"
#include "Document/Edits/ImageTools.h"
#include "Document/Edits/PictureAnalysis.h"
#include "Document/Image/PageProcessingData.h"
#include "Foundation/Tools/PairTable.h"

#include <Image/ColorParams.h>

namespace Kavari::ImageEdits {

using Image::EColorType;
using VObj::Verify;
using CHistory = CBatchPageImageModifications;
using Kind = TImageModificationKind;

namespace {

// `FloydSteinberg` and `SierraLite` share one peer, so the table can be read from left to right
// but not back: `ErrorDiffusion` doesn't tell which of them was meant.
constexpr auto DitheringPairs = PairTable<TDitheringMethod, Image::EDithering>({
    {TDitheringMethod::Bayer, Image::EDithering::Bayer},
    {TDitheringMethod::FloydSteinberg, Image::EDithering::ErrorDiffusion},
    {TDitheringMethod::SierraLite, Image::EDithering::ErrorDiffusion},
});

constexpr auto DenoisingPairs = PairTable<TNoiseMode, Image::EDenoising>({
    {TNoiseMode::Noise1, Image::EDenoising::Noise1},
    {TNoiseMode::Noise2, Image::EDenoising::Noise2},
});

// The last step of `WhitenBackground`, to be run once the noise has been reduced. It is recorded
// as `BackgroundWhiten`, so the history names the whole operation and not this filter.
CImageEdit ApplyMultiscaleContrast() {
    return {.make =
                [](const CImageDocumentPtr& document) {
                    const auto creator = VObj::CreateObject<Image::IMultiscaleLocalContrastParamsCreator>(
                        u"Image.MultiscaleLocalContrastParamsCreator");
                    return GetDocumentEditor()->ApplyLocalContrast(document, creator->CreateParams(4, 4, 3)->values);
                },
            .record = Recolored(Kind::BackgroundWhiten),
            .neededColors = EColorType::Gray};
}

}  // namespace

CImageEdit Invert() {
    return {.make = [](const CImageDocumentPtr& document) { return GetDocumentEditor()->Invert(document); },
            .record = Recolored(Kind::Invert)};
}

// A picture that is already dark on light still gets a history entry, so the history tells that
// the check was made.
CImageResults CorrectInversion(CImageEditor& editor) {
    CPictureAnalysis analysis(editor.GetPage(), editor.GetCallback());
    const bool isInverted = analysis.IsInverted();
    // Asked after the analysis and before its answer is used: the answer of a cancelled analysis
    // means nothing. Empty results tell the caller of the cancellation.
    if (analysis.IsCancelled()) {
        return {};
    }
    // An inverted picture goes through the ordinary edit and is thus recorded as `Invert`.
    // Otherwise `Prepare` gets null in place of a new picture, and `CorrectInversion` is all that
    // is added.
    return isInverted ? editor.Run(Invert()) : CImageResults{editor.Prepare(nullptr, [](CHistory& history) {
        history.Add(Kind::CorrectInversion, false, true);
    })};
}

CImageEdit DiscardToBlackAndWhite() {
    return {.make = [](const CImageDocumentPtr& document) { return GetDocumentEditor()->ToBlackAndWhite(document); },
            .record = Recolored(Kind::DiscardToBlackAndWhite)};
}

CImageEdit BinarizeWithDithering(const CBinarizeWithDitheringImageOperationData& params) {
    return {.make =
                [&params](const CImageDocumentPtr& document) {
                    const Image::CDitheringParams method{DitheringPairs.ToPeer(params.ditheringMethod)};
                    // Nothing is left to binarize, so the same document goes back and no
                    // transformer is made.
                    if (document->GetColorType() == EColorType::BlackAndWhite) {
                        return document;
                    }
                    const auto given =
                        MakeParams<Image::IDitheringParams>(u"Image.DitheringBinarizationParams", method);
                    // Transformers are created by name and work on a bare image, unlike the
                    // document editor's methods, which take the document. `ReplaceImage` brings
                    // the result back into a document. Other edits below follow the same pattern.
                    return ReplaceImage(document,
                                        TransformImage(document->GetImage(), u"Image.DitheringBinarizer", given.Get()));
                },
            .record =
                [&params](CHistory& history, const CEditedImage& edited) {
                    // The caller's method is kept, not its peer. After `SierraLite` the peer would
                    // be `ErrorDiffusion`, from which the choice could not be read again.
                    history.Add(CDitheringParameters{params.ditheringMethod}, edited.isChanged);
                }};
}

CImageEdit CorrectColority() {
    return {
        .make =
            [](const CImageDocumentPtr& document) {
                const auto image = document->GetImage();
                // The grade is judged from the picture together with its black-and-white
                // rendering, which the document supplies.
                const EColorType grade =
                    GetTransformationServices()->GetColorGrade(*image, *document->GetImage(EColorType::BlackAndWhite));
                // The comparison relies on `EColorType` running from fewer colours to more. A
                // `Color` picture graded `Gray` is replaced by its gray image; a `Gray` one graded
                // `Gray` or `Color` stays the same document. Colours are thus taken away but not
                // added.
                return grade < document->GetColorType() ? ReplaceImage(document, document->GetImage(grade)) : document;
            },
        .record = Recolored(Kind::CorrectColority)};
}

CImageEdit CorrectShadowsHighlights() {
    return {
        .make =
            [](const CImageDocumentPtr& document) { return GetDocumentEditor()->CorrectShadowsHighlights(document); },
        .record = Recolored(Kind::ShadowsHighlights),
        .neededColors = EColorType::Gray};
}

// Both functions read the same record, so the history holds the very values that were applied.
CImageEdit CorrectBrightnessContrast(const CBrightnessContrastImageOperationData& params) {
    return {.make =
                [&params](const CImageDocumentPtr& document) {
                    const auto given = MakeParams<Image::IBrightnessContrastCorrectionParams>(
                        u"Image.BrightnessContrastCorrectionParams",
                        Image::CBrightnessContrastCorrectionParams{params.brightness, params.contrast});
                    return GetDocumentEditor()->CorrectBrightnessContrast(document, *given);
                },
            .record =
                [&params](CHistory& history, const CEditedImage& edited) {
                    history.Add(CBrightnessContrastParameters{params.brightness, params.contrast}, edited.isChanged);
                },
            .neededColors = EColorType::Gray};
}

CImageEdit AdjustLevels(const CAdjustLevelsImageOperationData& params) {
    return {.make =
                [&params](const CImageDocumentPtr& document) {
                    // The braces fill the five values by position: input black, input white,
                    // medium, output black, output white. `CLevelsParameters` below takes them in
                    // the same order, and the two lists must be changed together, or the history
                    // would describe another edit than the one applied.
                    return GetDocumentEditor()->AdjustLevels(
                        document, {params.inputBlackPoint, params.inputWhitePoint, params.mediumPoint,
                                   params.outputBlackPoint, params.outputWhitePoint});
                },
            .record =
                [&params](CHistory& history, const CEditedImage& edited) {
                    history.Add(CLevelsParameters{params.inputBlackPoint, params.inputWhitePoint, params.mediumPoint,
                                                  params.outputBlackPoint, params.outputWhitePoint},
                                edited.isChanged);
                },
            .neededColors = EColorType::Gray};
}

CImageEdit EnhanceLocalContrast() {
    return {.make =
                [](const CImageDocumentPtr& document) {
                    // The transformer gets null because this edit has no settings; for the same
                    // reason `Recolored` suffices for the history, with the kind alone.
                    return ReplaceImage(
                        document, TransformImage(document->GetImage(), u"Image.LocalContrastTransformer", nullptr));
                },
            .record = Recolored(Kind::EnhanceLocalContrast)};
}

CImageEdit EqualizeBrightness(const CEqualizeBrightnessImageOperationData& params) {
    return {.make =
                [&params](const CImageDocumentPtr& document) {
                    const auto given = MakeParams<Image::IBrightnessEqualizationParams>(
                        u"Image.BrightnessEqualizationParams",
                        Image::CBrightnessEqualizationParams{params.hasWhiteBackground});
                    return ReplaceImage(
                        document,
                        TransformImage(document->GetImage(), u"Image.BrightnessEqualizationTransformer", given.Get()));
                },
            .record =
                [&params](CHistory& history, const CEditedImage& edited) {
                    // The background flag is the edit's sole setting and is recorded with it,
                    // since the same picture comes out differently with the other value.
                    history.Add(CEqualizeParameters{params.hasWhiteBackground}, edited.isChanged);
                },
            .neededColors = EColorType::Gray};
}

// Works in two passes. Without a noise reduction in the history it queues one, followed by this
// same operation; the second time round it finds the entry and applies the contrast. That the
// recursion ends depends on the first step's entry being in the history when the second step
// starts.
CImageResults WhitenBackground(CImageEditor& editor) {
    const CHistory& history = editor.GetPage().GetAttributes().picture.history;
    if (CBatchPageImageModificationsExpert(history).HasModification(Kind::ReduceISONoise)) {
        return editor.Run(ApplyMultiscaleContrast());
    }
    // Holds the record's default values, which have to lie within the ranges that `ReduceIsoNoise`
    // verifies. The queue gets its address, so it must live until `RunImageOperations` returns.
    const CReduceIsoNoiseImageOperationData usual;
    return RunImageOperations(editor.GetPage(),
                              {{TImageOperation::ReduceIsoNoise, &usual}, {TImageOperation::BackgroundWhiten, nullptr}},
                              editor.GetCallback());
}

CImageEdit ReduceIsoNoise(const CReduceIsoNoiseImageOperationData& params) {
    // Checked when the edit is described, before a picture is touched. The bounds are inclusive: a
    // radius of 15 or 30 with a threshold of 3 or 5 passes, while a radius of 14 or a threshold of
    // 6 stops here.
    Verify(params.radius >= 15 && params.radius <= 30 && params.threshold >= 3 && params.threshold <= 5);
    return {.make =
                [&params](const CImageDocumentPtr& document) {
                    return GetDocumentEditor()->ApplySigmaFilter(document, {params.radius, params.threshold});
                },
            .record =
                [&params](CHistory& history, const CEditedImage& edited) {
                    history.Add(CISONoiseParameters{params.radius, params.threshold}, edited.isChanged);
                },
            .neededColors = EColorType::Gray};
}

CImageEdit RemoveNoise(const CRemoveNoiseImageOperationData& params) {
    return {.make =
                [&params](const CImageDocumentPtr& document) {
                    // Fetched once, because the parameters are worked out from the image and must
                    // belong to the one that is then transformed. That is also why they are made
                    // in here and not when the edit is described.
                    const auto image = document->GetImage();
                    const auto creator =
                        VObj::CreateObject<Image::IDenoiseParamsCreator>(u"Image.DenoiseParamsCreator");
                    const Image::EDenoising mode = DenoisingPairs.ToPeer(params.noiseMode);
                    // The size of the characters selects how the parameters are worked out; the
                    // noise mode goes into either way.
                    const auto given = params.hasLargeCharacters ? creator->CreateForLargeCharacters(*image, mode)
                                                                 : creator->CreateForSmallCharacters(*image, mode);
                    return ReplaceImage(document, TransformImage(image, u"Image.DenoiseTransformer", given.Get()));
                },
            .record =
                [&params](CHistory& history, const CEditedImage& edited) {
                    history.Add(CNoiseParameters{params.noiseMode, params.hasLargeCharacters}, edited.isChanged);
                }};
}

CImageEdit RemoveMotionBlur(const CMotionBlurImageOperationData& params) {
    return {.make =
                [&params](const CImageDocumentPtr& document) {
                    // Without a region the whole picture is treated. Its extent is asked from the
                    // document at hand, for it isn't known when the edit is described.
                    return GetDocumentEditor()->RemoveMotionBlur(
                        document, params.region ? *params.region : *document->GetWholeRegion());
                },
            .record =
                [&params](CHistory& history, const CEditedImage& edited) {
                    // A missing region is recorded as null and not as the region used in its
                    // place, so the history still tells "the whole picture" from a chosen area of
                    // the same size.
                    history.Add(CMotionBlurParameters{params.region.Get()}, edited.isChanged);
                },
            .neededColors = EColorType::Gray};
}

// Asks for `Color`, where the other edits here that state a need ask for `Gray`.
CImageEdit RemoveScannerShadow() {
    return {
        .make = [](const CImageDocumentPtr& document) { return GetDocumentEditor()->RemoveScannerShadow(document); },
        .record = Recolored(Kind::RemoveScannerShadow),
        .neededColors = EColorType::Color};
}

CImageEdit SmoothTexture() {
    return {.make =
                [](const CImageDocumentPtr& document) {
                    return ReplaceImage(document,
                                        TransformImage(document->GetImage(), u"Image.TextureSmoother", nullptr));
                },
            .record = Recolored(Kind::SmoothTexture)};
}

CImageEdit SmoothImage(const CSmoothImageImageOperationData& params) {
    // An odd size has a middle: 5 leaves two on either side of it. So 3, 5 and 7 pass, and 1 and 4
    // do not. The lower bound also keeps out zero and negative sizes.
    Verify(params.areaSize >= 3 && params.areaSize % 2 == 1);
    return {.make =
                [&params](const CImageDocumentPtr& document) {
                    const auto given = MakeParams<Image::IAveragingParams>(
                        u"Image.AveragingParams",
                        Image::CAveragingParams{params.region ? params.region : document->GetWholeRegion(),
                                                params.areaSize});
                    return ReplaceImage(
                        document, TransformImage(document->GetImage(), u"Image.AveragingTransformer", given.Get()));
                },
            .record =
                [&params](CHistory& history, const CEditedImage& edited) {
                    history.Add(CSmoothParameters{params.region.Get(), params.areaSize}, edited.isChanged);
                },
            .neededColors = EColorType::Gray};
}

}  // namespace Kavari::ImageEdits
