#include "Imaging/DocumentCreator.h"

#include "Imaging/CameraView.h"
#include "Imaging/Document.h"
#include "Imaging/DocumentEditor.h"
#include "Imaging/Geometry.h"
#include "Imaging/Skew.h"
#include "Imaging/Transformers.h"

#include <DocumentProcessing/IProcessingSession.h>
#include <ImageDocument/Params.h>
#include <Ocr/IRecognizerSession.h>

#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>
#include <cmath>

namespace ImageDocument {

using CDocumentPtr = VObj::CPtr<IImageDocument>;
using Image::EColorType;

namespace {

/// How long the largest pages are and the smallest, in inches.
constexpr double Newspaper = 24;
constexpr double Card = 3.4;

/// As the analysis of pages counts turns.
EPageTurn ToPageTurn(DocumentProcessing::ETurn turn) {
    switch (turn) {
        case DocumentProcessing::ETurn::Clockwise:
            return EPageTurn::Clockwise;
        case DocumentProcessing::ETurn::CounterClockwise:
            return EPageTurn::CounterClockwise;
        case DocumentProcessing::ETurn::UpsideDown:
            return EPageTurn::UpsideDown;
        default:
            return EPageTurn::None;
    }
}

/// The settings that hold for one image.
class CSettings {
public:
    CSettings(const CDocumentCreationParams& creationParams)
        : params(creationParams),
          form(TakeOnly(params.forms, EContentForm::Unknown)),
          type(TakeOnly(params.types, EContentType::Unknown)) {}

    EContentForm GetForm() const { return form; }
    EContentType GetType() const { return type; }

    template <class T>
    const T* Find(const TByContent<T>& setting) const {
        return setting.Find(form, type);
    }
    /// Nothing when it is left to us.
    VObj::COptional<bool> IsChosen(EPreprocessing step) const {
        const CPreprocessings* const chosen = Find(params.preprocessings);
        const bool isLeft = chosen == nullptr || (!chosen->enabled.Has(step) && !chosen->disabled.Has(step));
        return isLeft ? std::nullopt : VObj::COptional<bool>(chosen->enabled.Has(step));
    }
    /// What nobody chose is done when it helps every page and is done without a loss.
    bool IsWanted(EPreprocessing step) const {
        if (const auto chosen = IsChosen(step)) {
            return *chosen;
        }
        // Pages that were drawn for the picture are level.
        const bool isDrawn = form == EContentForm::ImageWithText || form == EContentForm::Drawn;
        return step == EPreprocessing::CorrectOrientationByExif || step == EPreprocessing::CorrectOrientation ||
               step == EPreprocessing::CorrectResolution ||
               (!isDrawn && (step == EPreprocessing::CorrectSkew || step == EPreprocessing::StraightenLines ||
                             step == EPreprocessing::CorrectPerspective));
    }

    const CDocumentCreationParams& params;

private:
    EContentForm form;
    EContentType type;

    template <class T>
    static T TakeOnly(VObj::CEnumSet<T> values, T otherwise) {
        T only = otherwise;
        int32_t count = 0;
        for (int32_t i = 0; i < VObj::EnumInfo<T>::Count; ++i) {
            if (values.Has(static_cast<T>(i))) {
                only = static_cast<T>(i);
                ++count;
            }
        }
        return count == 1 ? only : otherwise;
    }
};

/// One page on its way from the source image. Only what was done gets into its report.
class CPage {
public:
    CPage(CDocumentPtr source, const CSettings& pageSettings) : settings(pageSettings), document(std::move(source)) {}

    void SetUpright(const VObj::CPtr<Image::IImageInfo>& source);
    VObj::CArray<CPage> Split();
    bool TakeSheet();
    void Straighten();
    void CorrectTones();
    void CorrectResolution(const Image::IImageInfo& source);
    void CorrectColors();

    CDocumentPtr Finish() const;

private:
    const CSettings& settings;
    CDocumentPtr document;
    CPreprocessingReport report;
    CImageDocumentEditor editor;

    bool IsWanted(EPreprocessing step) const { return settings.IsWanted(step); }
    /// Null when this engine hasn't got the step, the same document when there was nothing to do.
    void Take(EPreprocessing step, const CDocumentPtr& changed) {
        if (changed && changed != document) {
            document = changed;
            report.steps.Add(step);
        }
    }
    /// Does the step if it is wanted.
    template <class Edit>
    void Try(EPreprocessing step, Edit&& edit) {
        if (IsWanted(step)) {
            Take(step, edit());
        }
    }
    void Turn(EPreprocessing step, EPageTurn turn);
    VObj::CPtr<DocumentProcessing::IProcessingSession> Analyze() const;
    const Recognizer::CRecognizerParams& GetRecognizerParams() const;
    VObj::CArray<CPage> Divide(const VObj::CArray<CDocumentPtr>& parts) const;
    int32_t GetLongerSide() const { return std::max(document->GetSize().width, document->GetSize().height); }
    bool IsResolutionTrusted() const;
    int32_t GuessResolution() const;
    int32_t GuessByLetters() const;
    bool HasSmallLetters() const;
    CDocumentPtr RemoveColorMarks() const;
    CDocumentPtr RemoveGarbage() const;
};

/// What stands on the page is found out by the module that reads pages. It knows more scripts than this one could.
VObj::CPtr<DocumentProcessing::IProcessingSession> CPage::Analyze() const {
    return VObj::CreateObject<DocumentProcessing::IDocumentProcessing>(u"DocumentProcessing.DocumentProcessing")
        ->CreateProcessingSession(document, 0, nullptr,
                                  VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession"));
}

const Recognizer::CRecognizerParams& CPage::GetRecognizerParams() const {
    static const auto* const usual = new Recognizer::CRecognizerParams;
    const CTextRecognition* const reading = settings.Find(settings.params.textRecognition);
    return reading != nullptr ? reading->recognizer : *usual;
}

void CPage::Turn(EPreprocessing step, EPageTurn turn) {
    if (turn == EPageTurn::None) {
        return;
    }
    Image::CMoved moved = Image::Turn(Image::GetPix(*document->GetImage()).get(), turn);
    Take(step, MakeMoved(*document, std::move(moved)));
    if (step == EPreprocessing::CorrectOrientation) {
        report.turn = turn;
    }
}

void CPage::SetUpright(const VObj::CPtr<Image::IImageInfo>& source) {
    if (IsWanted(EPreprocessing::CorrectOrientationByExif)) {
        Turn(EPreprocessing::CorrectOrientationByExif,
             Image::GetTurnOfExif(source->GetMetadata(u"exifOrientation").value_or(0)));
    }
    if (const EPageTurn* const chosen = settings.Find(settings.params.turn)) {
        Turn(EPreprocessing::CorrectOrientation, *chosen);
    } else if (const EPageTurn* const known = settings.Find(settings.params.sourceTurn)) {
        Turn(EPreprocessing::CorrectOrientation, *known);
        report.isUpright = true;
    } else if (IsWanted(EPreprocessing::CorrectOrientation)) {
        const auto found = Analyze()->DetectOrientation({}, {}, GetRecognizerParams(), nullptr);
        Turn(EPreprocessing::CorrectOrientation, ToPageTurn(found.value_or(DocumentProcessing::ETurn::None)));
        report.isUpright = found.has_value();
    }
}

VObj::CArray<CPage> CPage::Divide(const VObj::CArray<CDocumentPtr>& parts) const {
    VObj::CArray<CPage> pages;
    for (const CDocumentPtr& part : parts) {
        pages.push_back(*this);
        pages.back().document = part;
    }
    return pages;
}

VObj::CArray<CPage> CPage::Split() {
    VObj::CArray<CDocumentPtr> parts;
    const CSolitaireSplit* const given = settings.Find(settings.params.solitaireSplit);
    const ESplitMode* const book = settings.Find(settings.params.bookPagesSplit);
    if (given != nullptr && given->mode == ESplitMode::Given) {
        for (const Kavari::CQuadrangle& quad : given->regions) {
            parts.push_back(editor.Project(document, {{quad.first, quad.second, quad.third, quad.fourth}}));
        }
    } else if (given != nullptr && given->mode == ESplitMode::Detect) {
        const VObj::CArray<VObj::CRect> cards = Analyze()->FindBusinessCards({}, nullptr);
        for (const VObj::CRect& card : cards.size() > 1 ? cards : VObj::CArray<VObj::CRect>()) {
            parts.push_back(editor.Cut(document, card));
        }
    }
    if (parts.empty() && book != nullptr && *book != ESplitMode::None) {
        const auto analysis = Analyze();
        if (const auto split = analysis->DetectDoublePageSplit({}, {}, DocumentProcessing::ETurn::None, nullptr)) {
            for (const VObj::CRect& rect : analysis->SplitDoublePageImage(*split, nullptr)) {
                parts.push_back(editor.Cut(document, rect));
            }
        }
    }
    return parts.empty() ? VObj::CArray<CPage>{*this} : Divide(parts);
}

/// Makes the page what one sees from above, where a camera saw it aslant: there is no other way to rows and columns
/// that stay apart. Answers whether that was so. Other sheets are only taken from their ground when somebody asked for
/// it.
bool CPage::TakeSheet() {
    const bool isPerspective = IsWanted(EPreprocessing::CorrectPerspective);
    const EPreprocessing step = isPerspective ? EPreprocessing::CorrectPerspective : EPreprocessing::CropByPageBorder;
    const auto view = isPerspective && document->GetColorType() != EColorType::BlackAndWhite
                          ? Image::FindCameraView(Image::GetPix(*document->GetImage(EColorType::Gray)).get())
                          : std::nullopt;
    if (view) {
        Take(step, editor.Project(document, {*view}));
    } else if (settings.IsChosen(step).value_or(false) || IsWanted(EPreprocessing::CropByPageBorder)) {
        Take(step, editor.CropAutomatically(document, Kavari::BlackColor));
    }
    return view.has_value();
}

void CPage::Straighten() {
    const bool isAslant = TakeSheet();
    const VObj::CEnumSet<ESkewSearch>* const modes = settings.Find(settings.params.skewSearch);
    const bool isLeveled = IsWanted(EPreprocessing::CorrectSkew) && (modes == nullptr || !modes->IsEmpty());
    if (!isLeveled && !IsWanted(EPreprocessing::StraightenLines)) {
        return;
    }
    const auto skew = isAslant
                          ? std::nullopt
                          : Image::MeasureSkew(Image::GetPix(*document->GetImage(EColorType::BlackAndWhite)).get());
    if (!skew) {
        Try(EPreprocessing::StraightenLines, [&] { return editor.StraightenLines(document, Kavari::BlackColor); });
    } else if (isLeveled && *skew != 0) {
        Take(EPreprocessing::CorrectSkew, editor.Level(document, *skew, settings.params.backgroundColor));
        report.skewAngle = document->GetReport().skewAngle;
    }
}

void CPage::CorrectTones() {
    if (IsWanted(EPreprocessing::Invert)) {
        Take(EPreprocessing::Invert, editor.Invert(document));
    } else if (IsWanted(EPreprocessing::CorrectInversion) && Analyze()->EvaluateImage({}, nullptr) == 1) {
        Take(EPreprocessing::CorrectInversion, editor.Invert(document));
    }
    Try(EPreprocessing::RemoveMotionBlur,
        [&] { return editor.RemoveMotionBlur(document, *document->GetWholeRegion()); });
    Try(EPreprocessing::ReduceIsoNoise, [&] { return editor.ApplySigmaFilter(document, {}); });
    Try(EPreprocessing::RemoveScannerShadow, [&] { return editor.RemoveScannerShadow(document); });
    Try(EPreprocessing::RemoveColorMarks, [&] { return RemoveColorMarks(); });
    Try(EPreprocessing::ShadowsHighlights, [&] { return editor.CorrectShadowsHighlights(document); });
    Try(EPreprocessing::WhitenBackground, [&] { return editor.ApplyLocalContrast(document, {}); });
    Try(EPreprocessing::CorrectBrightnessContrast, [&] {
        const auto* const tones = settings.Find(settings.params.brightnessContrast);
        const Image::IBrightnessContrastCorrectionParams given(
            tones != nullptr ? *tones : Image::CBrightnessContrastCorrectionParams());
        return editor.CorrectBrightnessContrast(document, given);
    });
    Try(EPreprocessing::Despeckle, [&] { return RemoveGarbage(); });
}

CDocumentPtr CPage::RemoveColorMarks() const {
    const Image::CColorityLayersSplittingParams* const marks = settings.Find(settings.params.colorMarks);
    if (marks == nullptr) {
        return document;
    }
    const VObj::CPtr<Image::IImage> image = document->GetImage();
    const Image::IColorityLayersSplittingParams given(*marks);
    const auto rest = Image::CImageTransformationServices().SplitColorLayers(image, given).second;
    return rest != image ? MakeRecolored(*document, rest) : document;
}

CDocumentPtr CPage::RemoveGarbage() const {
    const int32_t* const size = settings.Find(settings.params.garbageSize);
    const auto clean = Image::CImageTransformationServices().RemoveGarbage(
        document->GetImage(), *document->GetImage(EColorType::BlackAndWhite), {size != nullptr ? *size : -1, nullptr});
    return clean ? MakeRecolored(*document, clean) : document;
}

bool CPage::IsResolutionTrusted() const {
    const auto* const correction = settings.Find(settings.params.resolutionCorrection);
    const int32_t told = document->GetResolution();
    return correction != nullptr && correction->trustedResolutions && told >= correction->trustedResolutions->begin &&
           told <= correction->trustedResolutions->end;
}

/// By the size that most documents have. A resolution that makes a page larger than a newspaper is none.
int32_t CPage::GuessResolution() const {
    constexpr double usualPage = 11.69;
    const int32_t longest = GetLongerSide();
    const int32_t told = document->GetResolution();
    const auto* const shape = settings.Find(settings.params.documentShape);
    if (shape != nullptr && *shape && (*shape)->width > 0 && (*shape)->height > 0) {
        constexpr double millimetres = 25.4;
        const double inches = std::max((*shape)->width, (*shape)->height) / millimetres;
        return std::max(static_cast<int32_t>(std::lround(longest / inches)), 1);
    }
    if (IsResolutionTrusted() || (told >= 40 && told <= 1200 && (told > 100 || longest < Newspaper * told))) {
        return told;
    }
    return std::clamp(static_cast<int32_t>(std::lround(longest / usualPage)), 40, 1200);
}

/// Whether letters of usual size have too few pixels to be read. What is larger than a newspaper has large ones.
bool CPage::HasSmallLetters() const {
    constexpr int32_t enough = 150;
    const int32_t resolution = GuessResolution();
    return resolution < enough && GetLongerSide() < Newspaper * resolution;
}

/// The resolution of a picture that tells none, or one that makes it smaller than a card. One with more pixels than a
/// sheet of paper may be that of a small sheet that was scanned finely: its words would seem as far apart as columns
/// are. One that would be smaller than a card is a part of a screen: its letters would be too small to read.
int32_t CPage::GuessByLetters() const {
    constexpr double longestSheet = 12.3;
    const int32_t assumed = GuessResolution();
    const double length = static_cast<double>(GetLongerSide()) / assumed;
    if (length >= Card && length < longestSheet) {
        return assumed;
    }
    const int32_t seen = Analyze()->EvaluateImageOperation({}, {}, nullptr);
    const bool isOther = length < Card ? seen > 0 && 3 * seen <= 2 * assumed : seen >= 2 * assumed;
    return isOther ? seen : assumed;
}

void CPage::CorrectResolution(const Image::IImageInfo& source) {
    if (const auto& chosen = settings.params.resolution; chosen && chosen->x > 0) {
        Take(EPreprocessing::CorrectResolution, editor.SetResolution(document, std::max(chosen->x, chosen->y)));
    } else {
        constexpr int32_t mostOfScreens = 100;  // programs write that of a screen into files that have none
        const int32_t told = document->GetResolution();
        const bool isUntold = source.GetMetadata(u"hasNoResolution").has_value() || told <= mostOfScreens ||
                              (!IsResolutionTrusted() && GetLongerSide() < Card * told);
        Try(EPreprocessing::CorrectResolution,
            [&] { return editor.SetResolution(document, isUntold ? GuessByLetters() : GuessResolution()); });
    }
    Try(EPreprocessing::StretchLowResolution,
        [&] { return HasSmallLetters() ? editor.StretchTwice(document) : document; });
}

void CPage::CorrectColors() {
    const auto image = document->GetImage();
    if (IsWanted(EPreprocessing::CorrectColority)) {
        const EColorType grade = Image::CImageTransformationServices().GetColorGrade(*image, *image);
        if (grade < image->GetColorType()) {
            Take(EPreprocessing::CorrectColority, MakeRecolored(*document, document->GetImage(grade)));
        }
    }
    const EColorConversion conversion = settings.params.colorConversion.value_or(EColorConversion::None);
    const EColorType wanted = conversion == EColorConversion::ToBlackAndWhite ? EColorType::BlackAndWhite
                              : conversion == EColorConversion::ToGray        ? EColorType::Gray
                                                                              : EColorType::Color;
    if (wanted >= document->GetColorType()) {
        return;
    }
    const Image::CAlgorithm* const algorithm = settings.Find(settings.params.binarization);
    if (wanted == EColorType::BlackAndWhite && algorithm != nullptr) {
        const auto transformer = VObj::CreateObject<Image::IImageTransformer>(algorithm->transformer);
        const auto changed = transformer->Transform(document->GetImage(), algorithm->parameters.Get());
        if (changed.image) {
            document = MakeRecolored(*document, changed.image);
            return;
        }
    }
    document = MakeRecolored(*document, document->GetImage(wanted));
}

CDocumentPtr CPage::Finish() const {
    CDescription description = Describe(*document);
    description.report = report;
    description.contentForm = settings.GetForm();
    description.contentType = settings.GetType();
    return VObj::Make<CDocument>(std::move(description), document->GetImage());
}

}  // namespace

VObj::CArray<CDocumentPtr> CImageDocumentCreator::Create(const VObj::CPtr<Image::IImage>& image,
                                                         const VObj::IObject* parameters) {
    if (parameters == nullptr) {
        return {MakeDocument(image)};
    }
    const auto* const known = dynamic_cast<const IDocumentCreationParams*>(parameters);
    VObj::Verify(known != nullptr);
    const CSettings settings(known->values);
    CPage whole(MakeDocument(image), settings);
    whole.SetUpright(image->GetInfo());
    VObj::CArray<CDocumentPtr> documents;
    for (CPage& page : whole.Split()) {
        page.Straighten();
        page.CorrectTones();
        page.CorrectResolution(*image->GetInfo());
        page.CorrectColors();
        documents.push_back(page.Finish());
    }
    return documents;
}

VObj::CPtr<IImageDocument> CLegacyDocumentTools::Make(const VObj::CPtr<Image::IImage>& image) {
    return MakeDocument(image);
}

VObj::CPtr<IImageDocument> CLegacyDocumentTools::Make(const IImageDocument& document,
                                                      const VObj::CPtr<Image::IImage>& image,
                                                      const Image::ICoordinatesConverter& change) {
    return VObj::Make<CDocument>(DescribeEdited(document, *image, &change), image);
}

}  // namespace ImageDocument
