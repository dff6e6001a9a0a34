#include "Document/Edits/ImagePreprocessor.h"

#include "Document/Edits/SourceTextLayer.h"
#include "Document/Image/PageProcessingData.h"
#include "Document/Image/PreprocessingHistory.h"
#include "Options/Translators/ImagePreprocessOptionsTranslator.h"

#include <Kavari/IImagePreprocessOptions.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

using CHistory = CBatchPageImageModifications;
using CPictures = VObj::CArray<CImageDocumentPtr>;
using Kind = TImageModificationKind;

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
    // A PDF file that is gone, or shows something else by now, says nothing of this page.
    const bool isSourceLost = source.converter && page.GetImageLoadData().CanUseSourceFileDirectly();
    CSourceTextLayer textLayer = isSourceLost ? CSourceTextLayer() : DetectSourceTextLayer(page, editor.GetCallback());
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
                RecordPreprocessing(history, *picture, *source.image->GetInfo(), pictures.size(), isStraight);
            });
        results.back().facts.content = GetImageContent(*picture);
        if (isSourceLost) {
            results.back().facts.auxData = {};
        }
        if (auto& info = results.back().facts.sourceInfo; info && newType != oldType) {
            info->flagB = textLayer.isPortfolio;
            info->value = static_cast<uint32_t>(textLayer.rotation);
        }
    }
    return results;
}

}  // namespace Kavari
