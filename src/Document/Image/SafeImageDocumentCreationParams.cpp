#include "Document/Image/SafeImageDocumentCreationParams.h"

#include "Options/Translators/ImageValues.h"

#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IPdfExportOptions.h>

namespace Kavari {

namespace {

using CSteps = VObj::CEnumSet<ImageDocument::EPreprocessing>;

CSteps GetForbiddenSteps(const IDocumentOptions& options) {
    VObj::CEnumSet<TImagePreprocessOperations> operations =
        options.GetExportOptions()->GetPdfOptions()->GetForbiddenPreprocessings();
    operations.Remove(TImagePreprocessOperations::CorrectResolution);
    return PreprocessingPairs.FindPeers(operations);
}

}  // namespace

VObj::CPtr<ImageDocument::IDocumentCreationParams> CreateSafeImageDocumentCreationParams(
    const VObj::CPtr<IDocumentOptions>& options, const ImageDocument::IImageDocument& document,
    const CKnownImageContent& content, ETextLayerType textLayerType, TRotationType sourceRotation) {
    const CSteps forbidden = GetForbiddenSteps(*options);
    const CSteps applied = document.GetReport().steps;
    if (!applied.Intersects(forbidden)) {
        return nullptr;
    }
    const CImagePreprocessOptionsTranslator translator(options, {}, true);
    VObj::CPtr<ImageDocument::IDocumentCreationParams> params = translator.CreateDocumentCreationParams(
        content, textLayerType, sourceRotation, *document.GetImage()->GetInfo());
    // As the last row it holds for every picture, whatever the options say of the steps.
    params->values.preprocessings.Add({}, {}, {.enabled = applied - forbidden, .disabled = forbidden});
    return params;
}

}  // namespace Kavari
