#include "Imaging/DocumentCreator.h"

#include "Imaging/Document.h"
#include "Imaging/DocumentEditor.h"
#include "Imaging/FormFilter.h"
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

namespace {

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
    /// What nobody chose is done when it helps every page and is done without a loss.
    bool IsWanted(EPreprocessing step) const {
        const CPreprocessings* const chosen = Find(params.preprocessings);
        if (chosen != nullptr && (chosen->enabled.Has(step) || chosen->disabled.Has(step))) {
            return chosen->enabled.Has(step);
        }
        // Pages that were drawn for the picture are level.
        const bool isDrawn = form == EContentForm::ImageWithText || form == EContentForm::Drawn;
        return step == EPreprocessing::CorrectOrientationByExif || step == EPreprocessing::CorrectOrientation ||
               step == EPreprocessing::CorrectResolution ||
               (!isDrawn && (step == EPreprocessing::CorrectSkew || step == EPreprocessing::StraightenLines));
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
    void Straighten();
    void CorrectTones();
    void CorrectResolution();
    void CorrectColors();

    CDocumentPtr Finish() const;

private:
    const CSettings& settings;
    CDocumentPtr document;
    CPreprocessingReport report;
    CImageDocumentEditor editor;

    bool IsWanted(EPreprocessing step) const { return settings.IsWanted(step); }
    /// Null when the step had nothing to do, or this engine hasn't got it.
    void Take(EPreprocessing step, const CDocumentPtr& changed) {
        if (changed && changed != document) {
            document = changed;
            report.steps.Add(step);
        }
    }
    void Turn(EPreprocessing step, EPageTurn turn);
    VObj::CPtr<DocumentProcessing::IProcessingSession> Analyze() const;
    const Recognizer::CRecognizerParams& GetRecognizerParams() const;
    VObj::CArray<CPage> Divide(const VObj::CArray<CDocumentPtr>& parts) const;
    int32_t GuessResolution() const;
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
    } else if (IsWanted(EPreprocessing::CorrectOrientation)) {
        const auto found = Analyze()->DetectOrientation({}, {}, GetRecognizerParams(), nullptr);
        Turn(EPreprocessing::CorrectOrientation, ToPageTurn(found.value_or(DocumentProcessing::ETurn::None)));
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
    } else if (book != nullptr && *book != ESplitMode::None) {
        const auto analysis = Analyze();
        if (const auto split = analysis->DetectDoublePageSplit({}, {}, DocumentProcessing::ETurn::None, nullptr)) {
            for (const VObj::CRect& rect : analysis->SplitDoublePageImage(*split, nullptr)) {
                parts.push_back(editor.Cut(document, rect));
            }
        }
    }
    return parts.empty() ? VObj::CArray<CPage>{*this} : Divide(parts);
}

void CPage::Straighten() {
    if (IsWanted(EPreprocessing::CropByPageBorder) || IsWanted(EPreprocessing::CorrectPerspective)) {
        Take(IsWanted(EPreprocessing::CorrectPerspective) ? EPreprocessing::CorrectPerspective
                                                          : EPreprocessing::CropByPageBorder,
             editor.CropAutomatically(document, Kavari::BlackColor));
    }
    if (IsWanted(EPreprocessing::StraightenLines) &&
        !Image::MeasureSkew(Image::GetPix(*document->GetImage(Image::EColorType::BlackAndWhite)).get())) {
        Take(EPreprocessing::StraightenLines, editor.StraightenLines(document, Kavari::BlackColor));
    }
    if (!IsWanted(EPreprocessing::CorrectSkew)) {
        return;
    }
    const VObj::CEnumSet<ESkewSearch>* const modes = settings.Find(settings.params.skewSearch);
    const CDocumentPtr leveled =
        editor.Deskew(document, modes != nullptr ? *modes : VObj::CEnumSet<ESkewSearch>{ESkewSearch::HorizontalText},
                      settings.params.backgroundColor.value_or(Kavari::BlackColor));
    if (leveled->GetReport().skewAngle != 0) {
        report.skewAngle = leveled->GetReport().skewAngle;
        Take(EPreprocessing::CorrectSkew, leveled);
    }
}

void CPage::CorrectTones() {
    if (IsWanted(EPreprocessing::Invert)) {
        Take(EPreprocessing::Invert, editor.Invert(document));
    } else if (IsWanted(EPreprocessing::CorrectInversion) && Analyze()->EvaluateImage({}, nullptr) == 1) {
        Take(EPreprocessing::CorrectInversion, editor.Invert(document));
    }
    if (IsWanted(EPreprocessing::RemoveMotionBlur)) {
        Take(EPreprocessing::RemoveMotionBlur, editor.RemoveMotionBlur(document, *document->GetWholeRegion()));
    }
    if (IsWanted(EPreprocessing::ReduceIsoNoise)) {
        Take(EPreprocessing::ReduceIsoNoise, editor.ApplySigmaFilter(document, {}));
    }
    if (IsWanted(EPreprocessing::RemoveScannerShadow)) {
        Take(EPreprocessing::RemoveScannerShadow, editor.RemoveScannerShadow(document));
    }
    const Image::CColorityLayersSplittingParams* const marks = settings.Find(settings.params.colorMarks);
    if (IsWanted(EPreprocessing::RemoveColorMarks) && marks != nullptr) {
        const Image::IColorityLayersSplittingParams given(*marks);
        const auto rest = Image::CImageTransformationServices().SplitColorLayers(document->GetImage(), given).second;
        Take(EPreprocessing::RemoveColorMarks, rest != document->GetImage() ? MakeRecolored(*document, rest) : nullptr);
    }
    if (IsWanted(EPreprocessing::ShadowsHighlights)) {
        Take(EPreprocessing::ShadowsHighlights, editor.CorrectShadowsHighlights(document));
    }
    if (IsWanted(EPreprocessing::WhitenBackground)) {
        Take(EPreprocessing::WhitenBackground, editor.ApplyLocalContrast(document, {}));
    }
    const auto* const tones = settings.Find(settings.params.brightnessContrast);
    if (IsWanted(EPreprocessing::CorrectBrightnessContrast)) {
        const Image::IBrightnessContrastCorrectionParams given(
            tones != nullptr ? *tones : Image::CBrightnessContrastCorrectionParams());
        Take(EPreprocessing::CorrectBrightnessContrast, editor.CorrectBrightnessContrast(document, given));
    }
    const int32_t* const garbageSize = settings.Find(settings.params.garbageSize);
    if (IsWanted(EPreprocessing::Despeckle)) {
        const auto clean = Image::CImageTransformationServices().RemoveGarbage(
            document->GetImage(), *document->GetImage(Image::EColorType::BlackAndWhite),
            {garbageSize != nullptr ? *garbageSize : -1, nullptr});
        Take(EPreprocessing::Despeckle, clean ? MakeRecolored(*document, clean) : nullptr);
    }
}

/// By the size that most documents have. A resolution that makes a page larger than a newspaper is none.
int32_t CPage::GuessResolution() const {
    const VObj::CSize size = document->GetSize();
    const int32_t longest = std::max(size.width, size.height);
    const int32_t told = document->GetResolution();
    constexpr double newspaper = 24;
    constexpr double usualPage = 11.69;
    const auto* const shape = settings.Find(settings.params.documentShape);
    if (shape != nullptr && *shape && (*shape)->width > 0 && (*shape)->height > 0) {
        constexpr double millimetres = 25.4;
        const double inches = std::max((*shape)->width, (*shape)->height) / millimetres;
        return std::max(static_cast<int32_t>(std::lround(longest / inches)), 1);
    }
    const auto* const correction = settings.Find(settings.params.resolutionCorrection);
    const bool isTrusted = correction != nullptr && correction->trustedResolutions &&
                           told >= correction->trustedResolutions->begin && told <= correction->trustedResolutions->end;
    if (isTrusted || (told >= 40 && told <= 1200 && (told > 100 || longest < newspaper * told))) {
        return told;
    }
    return std::clamp(static_cast<int32_t>(std::lround(longest / usualPage)), 40, 1200);
}

void CPage::CorrectResolution() {
    if (const auto& chosen = settings.params.resolution; chosen && chosen->x > 0) {
        Take(EPreprocessing::CorrectResolution, editor.SetResolution(document, std::max(chosen->x, chosen->y)));
    } else if (IsWanted(EPreprocessing::CorrectResolution)) {
        Take(EPreprocessing::CorrectResolution, editor.SetResolution(document, GuessResolution()));
    }
}

void CPage::CorrectColors() {
    using Image::EColorType;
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
        page.CorrectResolution();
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

VObj::CPtr<IImageDocument> CFixedFormsTemplateFilter::Filter(const IImageDocument& document, const CRegions& regions,
                                                             const IImageDocument& formTemplate,
                                                             const CRegions& templateRegions) {
    Image::CPix entries = Image::RemoveForm(Image::GetPix(*document.GetImage()).get(), regions,
                                            Image::GetPix(*formTemplate.GetImage()).get(), templateRegions);
    return entries ? MakeRecolored(document, Image::MakeImage(std::move(entries), document.GetResolution())) : nullptr;
}

}  // namespace ImageDocument
