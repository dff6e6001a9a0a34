#include "Document/Edits/ImagePreprocessor.h"

#include "Document/Edits/SourceTextLayer.h"
#include "Document/Image/PageProcessingData.h"
#include "Layout/Regions.h"
#include "Options/Translators/ImagePreprocessOptionsTranslator.h"

#include <Kavari/IImagePreprocessOptions.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

using CHistory = CBatchPageImageModifications;
using CPictures = VObj::CArray<CImageDocumentPtr>;
using EStep = ImageDocument::EPreprocessing;
using EPageTurn = ImageDocument::EPageTurn;
using Kind = TImageModificationKind;

/// Writes down what the engine reports of a picture that it has made.
class CReportRecorder {
public:
    /// The engine says nothing of a picture that was to be straightened, and is straight.
    CReportRecorder(CHistory& changedHistory, const ImageDocument::IImageDocument& madeDocument,
                    const Image::IImageInfo& sourceInfo, std::size_t pictureCount, bool isStraight)
        : history(changedHistory),
          document(madeDocument),
          source(sourceInfo),
          count(pictureCount),
          isKnownStraight(isStraight && !document.GetReport().steps.Has(EStep::CorrectSkew)),
          keepsLayout(count == 1 && document.GetCoordinatesConverter()->KeepsCoordinates()) {}

    void Record() {
        if (source.GetMetadata(u"wasPDFResolutionDecreased").value_or(0) != 0) {
            history.Add(Kind::PdfResolutionDecreased, true, true);
        }
        document.GetReport().steps.ForEach([this](EStep step) { Add(step); });
        if (isKnownStraight) {
            history.Add(CDeskewParameters(), false);
        }
        if (count > 1) {
            history.Add(CSplitParameters{document.GetSourceRect(),
                                         count == 2 ? TSplitKind::DualPage : TSplitKind::BusinessCards},
                        true);
        }
        history.Add(Kind::ImageDocumentPreprocess, true, keepsLayout);
        history.Add(Kind::Preprocess, true, keepsLayout);
    }

private:
    CHistory& history;
    const ImageDocument::IImageDocument& document;
    const Image::IImageInfo& source;
    const std::size_t count;
    const bool isKnownStraight;
    const bool keepsLayout;

    // The report doesn't tell the values that a step has worked with.

    void Add(EStep step) {
        const auto nowhere = CreateRegion();
        constexpr int32_t unknown = -1;
        switch (step) {
            case EStep::CorrectOrientation:
                return AddTurn(document.GetReport().turn);
            case EStep::CorrectPerspective:
                return history.Add(CPerspectiveParameters(), true, keepsLayout);
            case EStep::CorrectSkew:
                return history.Add(CDeskewParameters{document.GetReport().skewAngle, {}}, !keepsLayout);
            case EStep::CorrectResolution:
                return AddResolution();
            case EStep::CropByPageBorder:
                return history.Add(CCropParameters(), !keepsLayout);
            case EStep::RemoveMotionBlur:
                return history.Add(CMotionBlurParameters{nowhere.Get()}, true);
            case EStep::ReduceIsoNoise:
                return history.Add(CNoiseParameters{TNoiseMode::Noise1, false}, true);
            case EStep::RemoveColorMarks:
                return history.Add(CColorMarksParameters{{}, {}, {0xFFFFFFFF}}, true);
            case EStep::Despeckle:
                return history.Add(CDespeckleParameters{nowhere.Get(), unknown}, true);
            case EStep::CorrectBrightnessContrast:
                return history.Add(CBrightnessContrastParameters{unknown, unknown}, true);
            case EStep::CorrectColority:
                return history.Add(Kind::CorrectColority, true, true);
            case EStep::StretchLowResolution:
                return AddPlain(Kind::StretchedTwice);
            case EStep::WhitenBackground:
                return AddPlain(Kind::BackgroundWhiten);
            case EStep::ShadowsHighlights:
                return AddPlain(Kind::ShadowsHighlights);
            case EStep::RemoveScannerShadow:
                return AddPlain(Kind::RemoveScannerShadow);
            case EStep::StraightenLines:
                return AddPlain(Kind::StraightenTextLines);
            case EStep::Invert:
                return AddPlain(Kind::Invert);
            case EStep::CorrectInversion:
                return AddPlain(Kind::CorrectInversion);
            case EStep::CorrectOrientationByExif:
                return AddPlain(Kind::CorrectOrientationByExif);
            case EStep::DetectBackgroundColor:
            case EStep::Binarize:
            case EStep::Split:  // is told by the number of pictures
                return;
        }
    }
    void AddPlain(Kind kind) { history.Add(kind, true, keepsLayout); }
    void AddTurn(EPageTurn turn) {
        constexpr int32_t clockwise = 1;
        constexpr int32_t counterClockwise = 2;
        constexpr int32_t upsideDown = 3;
        switch (turn) {
            case EPageTurn::None:
                return;
            case EPageTurn::Clockwise:
                return history.AddCorrectOrientation(clockwise, !keepsLayout);
            case EPageTurn::CounterClockwise:
                return history.AddCorrectOrientation(counterClockwise, !keepsLayout);
            case EPageTurn::UpsideDown:
                return history.AddCorrectOrientation(upsideDown, !keepsLayout);
            case EPageTurn::MirrorLeftRight:
                return history.Add(Kind::FlipHorizontalAxis, true, false);
            case EPageTurn::MirrorTopBottom:
                return history.Add(Kind::FlipVerticalAxis, true, false);
            case EPageTurn::ClockwiseThenLeftRight:
                AddTurn(EPageTurn::Clockwise);
                return AddTurn(EPageTurn::MirrorLeftRight);
            case EPageTurn::CounterClockwiseThenLeftRight:
                AddTurn(EPageTurn::CounterClockwise);
                return AddTurn(EPageTurn::MirrorLeftRight);
        }
    }
    void AddResolution() {
        const int32_t resolution = document.GetResolution();
        const bool isSame =
            resolution == source.GetHorizontalResolution() && resolution == source.GetVerticalResolution();
        history.Add(CResolutionParameters{resolution, TModificationCause::Auto}, true, isSame);
    }
};

constexpr CImageContent AnyContent{TImageContentType::Unknown, TImageContentForm::Unknown};

/// Unless it is forbidden for such images.
bool IsWanted(TImagePreprocessOperations operation, const IDocumentOptions& options, CImageContent content) {
    return options.GetPreprocessOptions()->GetOperations(content)->GetAttributes().Get(operation).value_or(true);
}

/// The colour that new corners are filled with when the options forbid to find it out.
VObj::COptional<CBlockColor> GetFillingColor(const IDocumentOptions& options) {
    if (IsWanted(TImagePreprocessOperations::DetectBackgroundFillingColor, options, AnyContent)) {
        return std::nullopt;
    }
    const auto color = options.GetPreprocessOptions()->GetOperations(AnyContent)->GetBackgroundFillingColor();
    return color ? CBlockColor{color->value} : WhiteColor;
}

/// Unless it is forbidden for every kind of images with text.
bool IsOrientationCorrectionWanted(const IDocumentOptions& options) {
    bool isWanted = false;
    VObj::CEnumSet<TImageContentType>::All().ForEach([&](TImageContentType type) {
        isWanted = isWanted || IsWanted(TImagePreprocessOperations::CorrectOrientation, options,
                                        {type, TImageContentForm::ImageWithText});
    });
    return isWanted;
}

/// Whether nobody has turned or mirrored the picture yet, so that what the source says of its text still holds.
bool LiesAsItsSource(const CHistory& history) {
    const CBatchPageImageModificationsExpert expert(history);
    return expert.GetTotalRotation() == CRotationAngle() && !expert.IsFlippedHorizontally() &&
           !expert.IsFlippedVertically();
}

CPictures MakePictures(IPageProcessingData& page, const VObj::CPtr<Image::IImage>& source,
                       const CSourceTextLayer& textLayer, const VObj::CArray<CQuadrangle>& quads,
                       bool forbidGeometryChanges) {
    IDocumentOptions& options = page.GetDocumentOptions();
    const auto params =
        CImagePreprocessOptionsTranslator(VObj::CPtr<IDocumentOptions>(&options), quads, forbidGeometryChanges)
            .CreateDocumentCreationParams({}, textLayer.type, textLayer.rotation, *source->GetInfo());
    if (forbidGeometryChanges) {
        params->values.turn = {};  // the engine does what is told here whatever else is forbidden
    }
    if (const auto color = GetFillingColor(options)) {
        params->values.backgroundColor = color;
    }
    return VObj::CreateObject<ImageDocument::IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator")
        ->Create(source, params.Get());
}

}  // namespace

CImageResults PreprocessImage(CImageEditor& editor, const CPreprocessImageOperationData& params,
                              bool forbidGeometryChanges) {
    IPageProcessingData& page = editor.GetPage();
    const CHistory& before = page.GetAttributes().picture.history;
    if (CBatchPageImageModificationsExpert(before).HasModification(Kind::Preprocess)) {
        return {editor.Prepare(nullptr, {})};
    }
    const CImageLoadData::CSourceImage source = page.GetImageLoadData().GetSourceImage(page.GetDocumentOptions());
    CSourceTextLayer textLayer = DetectSourceTextLayer(page, editor.GetCallback());
    if (forbidGeometryChanges || !LiesAsItsSource(before) ||
        !IsOrientationCorrectionWanted(page.GetDocumentOptions())) {
        textLayer.rotation = TRotationType::Unknown;  // the picture is not turned by it, now or later
    }
    const CPictures pictures = MakePictures(page, source.image, textLayer, params.quads, forbidGeometryChanges);
    // Of a page without anything on it nothing is known afterwards either.
    const int32_t oldType = page.GetAttributes().createEvent.textLayerType;
    const int32_t newType = textLayer.type != ETextLayerType::None ? static_cast<int32_t>(textLayer.type) : oldType;
    const bool isStraight = !forbidGeometryChanges &&
                            IsWanted(TImagePreprocessOperations::CorrectSkew, page.GetDocumentOptions(), AnyContent);
    CImageResults results;
    for (const CImageDocumentPtr& picture : pictures) {
        results.emplace_back().InitFromPreprocessing(
            page, VObj::Make<CImageDocument>(picture, source.converter.Get()),
            CreateWantedPreview(page.GetDocumentOptions(), *picture), newType, [&](CHistory& history) {
                CReportRecorder(history, *picture, *source.image->GetInfo(), pictures.size(), isStraight).Record();
            });
        results.back().facts.content = GetImageContent(*picture);
        if (auto& info = results.back().facts.sourceInfo; info && newType != oldType) {
            info->flagB = textLayer.isPortfolio;
            info->value = static_cast<uint32_t>(textLayer.rotation);
        }
    }
    return results;
}

}  // namespace Kavari
