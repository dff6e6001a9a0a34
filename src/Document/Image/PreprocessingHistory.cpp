#include "Document/Image/PreprocessingHistory.h"

#include "Layout/Regions.h"

namespace Kavari {

namespace {

using CHistory = CBatchPageImageModifications;
using EStep = ImageDocument::EPreprocessing;
using EPageTurn = ImageDocument::EPageTurn;
using Kind = TImageModificationKind;

class CReportRecorder {
public:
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

/// The source knows best whether it is smaller than its file.
VObj::CArray<Kind> GetStepsOf(const CHistory& history) {
    VObj::CArray<Kind> steps;
    for (const CBatchPageImageModification& entry : history.GetEntries()) {
        if (entry.isActive && entry.kind != Kind::PdfResolutionDecreased) {
            steps.push_back(entry.kind);
        }
    }
    return steps;
}

}  // namespace

void RecordPreprocessing(CHistory& history, const ImageDocument::IImageDocument& madeDocument,
                         const Image::IImageInfo& sourceInfo, std::size_t pictureCount, bool isStraight) {
    CReportRecorder(history, madeDocument, sourceInfo, pictureCount, isStraight).Record();
}

bool IsAsPreprocessed(const CHistory& history, const ImageDocument::IImageDocument& picture) {
    CHistory alone;
    RecordPreprocessing(alone, picture, *picture.GetImage()->GetInfo(), 1, false);
    return GetStepsOf(history) == GetStepsOf(alone);
}

}  // namespace Kavari
