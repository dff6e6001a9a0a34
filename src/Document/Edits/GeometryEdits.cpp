/*
 * Builds edits that turn, mirror, straighten, crop or rescale a page's picture, mostly by calls to
 * the document editor. Small helpers pair the work with its history entry, so that the public
 * functions just choose angles, causes and recorders. Most functions return an edit for the caller
 * to run. CorrectPerspective and CorrectResolutionAutomatically take the editor and run the edit
 * themselves, because they may first have to search the page for the values that the edit is built
 * from.
 */
#include "Document/Edits/GeometryEdits.h"

#include "Document/Edits/ImageQueries.h"
#include "Document/Edits/ImageTools.h"
#include "Document/Edits/PictureAnalysis.h"
#include "Options/Translators/ImageValues.h"

namespace Kavari::ImageEdits {

using VObj::Verify;
using CHistory = CBatchPageImageModifications;
using Kind = TImageModificationKind;

namespace {

// Captures by value, so unlike edits that refer to their parameters it doesn't depend on the
// caller's data. Positive angles turn clockwise, as TurnClockwise shows with 90.
CImageEdit RotateBy(VObj::rational angle, CBlockColor color) {
    return {
        .make = [=](const CImageDocumentPtr& document) { return GetDocumentEditor()->Rotate(document, angle, color); },
        .record = [=](CHistory& history, const CEditedImage&) { history.Add(CRotateParameters{angle}, true); }};
}

// One flag chooses both the mirroring and the history entry, which keeps the two in agreement.
CImageEdit Flip(bool leftRight) {
    return {.make = [=](const CImageDocumentPtr& document) { return GetDocumentEditor()->Mirror(document, leftRight); },
            .record = Moved(leftRight ? Kind::FlipHorizontalAxis : Kind::FlipVerticalAxis)};
}

/// Makes the quadrangle the whole picture.
CImageEdit TakeQuadrangle(const CQuadrangle& quad, CImageEdit::CRecorder record) {
    return {.make =
                [quad](const CImageDocumentPtr& document) {
                    const auto factory = VObj::CreateObject<Image::IProjectiveTransformationParamsFactory>(
                        u"Image.ProjectiveTransformationParamsFactory");
                    // Made only when the edit runs, since the parameters depend on the size of the
                    // picture.
                    const auto given =
                        factory->CreateParams(document->GetSize(), {quad.first, quad.second, quad.third, quad.fourth});
                    return GetDocumentEditor()->Project(document, given->values);
                },
            .record = std::move(record)};
}

CImageEdit SetResolution(int32_t resolution, TModificationCause cause) {
    // Checked when the edit is built, so a resolution of 0 fails before a picture is touched.
    Verify(resolution >= 1);
    return {
        .make =
            [=](const CImageDocumentPtr& document) { return GetDocumentEditor()->SetResolution(document, resolution); },
        .record =
            [=](CHistory& history, const CEditedImage& edited) {
                history.Add(CResolutionParameters{resolution, cause}, edited.isChanged);
            }};
}

/// To the nearest pixel.
int32_t ToPixels(int32_t millimetres, int32_t resolution) {
    // An inch is 25.4 mm, hence 10 / 254. At 300 dpi, 297 mm give 891000 / 254, about 3507.9;
    // adding a half and rounding down makes 3508. The product is formed in 64 bits so that large
    // sizes don't overflow, and the fraction is exact.
    const VObj::rational pixels = VObj::rational(int64_t{millimetres} * 10 * resolution, 254);
    return (pixels + VObj::rational(1, 2)).Floor();
}

}  // namespace

CImageEdit TurnClockwise() {
    return RotateBy(90, BlackColor);
}

CImageEdit TurnUpsideDown() {
    return RotateBy(180, BlackColor);
}

CImageEdit TurnCounterClockwise() {
    return RotateBy(-90, BlackColor);
}

CImageEdit Rotate(const CRotateImageOperationData& params) {
    return RotateBy(params.angle, params.color);
}

CImageEdit FlipHorizontally() {
    return Flip(true);
}

CImageEdit FlipVertically() {
    return Flip(false);
}

CImageEdit Deskew(const CDeskewImageOperationData& params) {
    // Translated at once and captured by value for `make`. The recorder still refers to the
    // parameters, so they must exist until the edit has run.
    const VObj::CEnumSet<ImageDocument::ESkewSearch> modes = SkewSearchPairs.ToPeers(params.searchModes);
    return {.make =
                [modes](const CImageDocumentPtr& document) {
                    return GetDocumentEditor()->Deskew(document, modes, BlackColor);
                },
            .record =
                [&params](CHistory& history, const CEditedImage& edited) {
                    // An unchanged edit carries the old picture, whose report doesn't tell of this
                    // step, so the angle is set to 0. A zero angle is recorded as inactive.
                    const VObj::rational angle = edited.isChanged ? edited.document.GetReport().skewAngle : 0;
                    history.Add(CDeskewParameters{angle, params.searchModes}, angle != 0);
                }};
}

CImageEdit StraightenTextLines() {
    return {.make =
                [](const CImageDocumentPtr& document) {
                    return GetDocumentEditor()->StraightenLines(document, BlackColor);
                },
            .record = Moved(Kind::StraightenTextLines)};
}

CImageEdit RemoveGeometricalDistortions() {
    return {.make =
                [](const CImageDocumentPtr& document) {
                    const auto editor = GetDocumentEditor();
                    const CImageDocumentPtr even = editor->RemoveGeometricalDistortions(document, BlackColor);
                    // The second step goes on from the original if the first gave null, and its
                    // own null falls back to the first result. The edit thus fails only when both
                    // steps do.
                    const CImageDocumentPtr straight = editor->StraightenLines(even ? even : document, BlackColor);
                    return straight ? straight : even;
                },
            .record = Moved(Kind::RemoveGeometricalDistortions)};
}

CImageEdit Crop(const CCropImageOperationData& params) {
    return TakeQuadrangle(params.quad, [&params](CHistory& history, const CEditedImage& edited) {
        history.Add(CCropParameters{params.quad, true}, edited.isChanged);
    });
}

CImageEdit CropAutomatically() {
    return {.make =
                [](const CImageDocumentPtr& document) {
                    return GetDocumentEditor()->CropAutomatically(document, BlackColor);
                },
            .record = [](CHistory& history,
                         const CEditedImage& edited) { history.Add(CCropParameters(), edited.isChanged); }};
}

CImageResults CorrectPerspective(CImageEditor& editor, const CPerspectiveImageOperationData& params) {
    // The quadrangle must be known before the edit is built, so it is detected on the page's
    // present picture. It is captured by value, as this local is the only place that holds a
    // detected one.
    const CQuadrangle quad = params.isAutomatic ? DetectPerspectiveQuad(*editor.GetDocument()) : params.quad;
    return editor.Run(TakeQuadrangle(quad, [quad](CHistory& history, const CEditedImage& edited) {
        history.Add(CPerspectiveParameters{quad}, true, !edited.isChanged);
    }));
}

CImageEdit CorrectResolution(const CResolutionImageOperationData& params) {
    // A fixed resolution comes as a range of one value, such as 300 to 300. A real range belongs
    // to CorrectResolutionAutomatically.
    Verify(params.minResolution == params.maxResolution);
    return SetResolution(params.maxResolution, TModificationCause::Manual);
}

CImageResults CorrectResolutionAutomatically(CImageEditor& editor, const CResolutionImageOperationData& params) {
    CPictureAnalysis analysis(editor.GetPage(), editor.GetCallback());
    const auto resolution = analysis.DetectResolution({params.minResolution, params.maxResolution});
    // Tested before the result is used; otherwise a cancelled search without a result would be
    // recorded as nothing found.
    if (analysis.IsCancelled()) {
        return {};
    }
    // Can't be mistaken for a real resolution, since SetResolution demands at least 1.
    constexpr int32_t notFound = -1;
    return editor.Run(resolution ? SetResolution(*resolution, TModificationCause::Auto)
                                 : NothingFound([](CHistory& history) {
                                       history.Add(CResolutionParameters{notFound, TModificationCause::Auto}, false);
                                   }));
}

CImageEdit OverrideImageSize(VObj::CSize size) {
    // Used on the old picture by `make` and on the edited one by `record`. Both give the same size
    // as long as the resolution stays the same, which is why the stretch gets the old one for both
    // directions.
    const auto getPixels = [size](const ImageDocument::IImageDocument& document) {
        const int32_t resolution = document.GetResolution();
        return VObj::CSize{ToPixels(size.width, resolution), ToPixels(size.height, resolution)};
    };
    return {.make =
                [getPixels](const CImageDocumentPtr& document) {
                    const int32_t resolution = document->GetResolution();
                    const auto given = MakeParams<Image::IStretchParams>(
                        u"Image.StretchParams", Image::CStretchParams{getPixels(*document), resolution, resolution});
                    return ReplaceImage(document,
                                        TransformImage(document->GetImage(), u"Image.StretchTransformer", given.Get()));
                },
            .record =
                [getPixels](CHistory& history, const CEditedImage& edited) {
                    history.Add(CImageSizeParameters{getPixels(edited.document)}, edited.isChanged);
                }};
}

}  // namespace Kavari::ImageEdits
