/*
 * Builds the image component's parameters for the picture of one page from the document's
 * preprocessing options and from what is known of the page. The forms and types of the image are
 * settled first; then each record of operations writes its settings into the same parameters, and
 * the thread and memory settings come last. The translator holds just what its constructor was
 * given and its methods are const, so one instance can serve several pages. A free function at the
 * end makes parameters for copying a picture and looks at the image alone, not at the options.
 */
#include "Options/Translators/ImagePreprocessOptionsTranslator.h"

#include "Library/KavariOptions.h"
#include "Options/Preprocess/ImagePreprocessOptions.h"
#include "Options/Translators/ImagePreprocessOperationsTranslator.h"

#include <Image/IImageServices.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

using ImageDocument::CContentForms;
using ImageDocument::CContentTypes;
using ImageDocument::EContentForm;
using ImageDocument::EContentType;
using EStep = ImageDocument::EPreprocessing;

VObj::CPtr<ImageDocument::IDocumentCreationParams> MakeDocumentCreationParams() {
    return VObj::CreateObject<ImageDocument::IDocumentCreationParams>(u"ImageDocument.DocumentCreationParams");
}

/// What the device or the program that made the image says of it.
EContentForm GetFormFromMetadata(const Image::IImageInfo& image) {
    // An entry that is absent counts as zero, so only a present, nonzero value says yes.
    const auto says = [&](VObj::CUnicodeStringView name) { return image.GetMetadata(name).value_or(0) != 0; };
    // The photo marks come first: an image with both `isPhoto` and `isCertainScan` set is taken
    // for a photo.
    return says(u"isCertainPhoto") || says(u"isPhoto") ? EContentForm::Photo
           : says(u"isCertainScan")                    ? EContentForm::Scan
                                                       : EContentForm::Unknown;
}

}  // namespace

CImagePreprocessOptionsTranslator::CImagePreprocessOptionsTranslator(VObj::CPtr<IDocumentOptions> documentOptionsValue,
                                                                     VObj::CArray<CQuadrangle> splitRegionsValue,
                                                                     bool forbidGeometryChangesValue)
    : documentOptions(std::move(documentOptionsValue)),
      splitRegions(std::move(splitRegionsValue)),
      forbidGeometryChanges(forbidGeometryChangesValue) {
    // The member is checked, not the parameter, which has been moved from. The other methods
    // dereference it without a check of their own.
    VObj::Verify(static_cast<bool>(documentOptions));
}

VObj::CPtr<ImageDocument::IDocumentCreationParams> CImagePreprocessOptionsTranslator::CreateDocumentCreationParams(
    const CKnownImageContent& content, ETextLayerType textLayerType, TRotationType sourceRotation,
    const Image::IImageInfo& image) const {
    const auto params = MakeDocumentCreationParams();
    const CImagePreprocessOptions& options = GetOptions();
    // A form that the caller knows wins over the options and the text layer. `GetForms` isn't
    // called then, so even `ETextLayerType::Unknown` raises no error.
    params->values.forms =
        content.form ? CContentForms{ImageFormPairs.ToPeer(*content.form)} : GetForms(textLayerType, image);
    params->values.types = content.type ? CContentTypes{ImageTypePairs.ToPeer(*content.type)} : GetTypes();
    for (const auto& holder : options.GetAllOperations().GetHolders()) {
        // The temporary lives for this one statement, so the references that it takes outlast it.
        // All records write into the same values, in the order of the holders.
        CImagePreprocessOperationsTranslator(params->values, *documentOptions, splitRegions, holder,
                                             forbidGeometryChanges)
            .Translate(sourceRotation);
    }
    params->values.additionalThreadsCount = options.GetAdditionalThreadsCount();
    params->values.saveMemory = GetKavariOptions()->GetMemoryConsumptionPolicy() == TMemoryConsumptionPolicy::Minimal;
    return params;
}

const CImagePreprocessOptions& CImagePreprocessOptionsTranslator::GetOptions() const {
    // A null pointer and options of another class both come out of the cast as null, which the
    // check below stops.
    const auto* options = dynamic_cast<const CImagePreprocessOptions*>(documentOptions->GetPreprocessOptions());
    VObj::Verify(options != nullptr);
    return *options;
}

CContentForms CImagePreprocessOptionsTranslator::GetForms(ETextLayerType textLayerType,
                                                          const Image::IImageInfo& image) const {
    const CImagePreprocessOptions& options = GetOptions();
    const bool isDetected = options.GetAttributes().Has(TImagePreprocessOptions::DetectImageType);
    // With detection on, the forms listed in the options replace the given one; with it off, the
    // given one stands alone.
    const auto unlessDetected = [&](EContentForm form) {
        return isDetected ? ImageFormPairs.ToPeers(options.GetImageForms()) : CContentForms{form};
    };
    switch (textLayerType) {
        case ETextLayerType::None:
            return unlessDetected(GetFormFromMetadata(image));
        // The text layer decides here, whether detection is on or off.
        case ETextLayerType::Text:
            return {EContentForm::ImageWithText};
        case ETextLayerType::ScanWithText:
        case ETextLayerType::Scan:
            return unlessDetected(EContentForm::Scan);
        case ETextLayerType::UnusableText:
        case ETextLayerType::Drawing:
            return {EContentForm::Drawn};
        // Leads to the internal error below, as does a number outside the enumeration.
        case ETextLayerType::Unknown:
            break;
    }
    VObj::GenerateInternalError();
}

CContentTypes CImagePreprocessOptionsTranslator::GetTypes() const {
    const CImagePreprocessOptions& options = GetOptions();
    // The types listed in the options count only with detection on; otherwise the type is left as
    // `Unknown`.
    return options.GetAttributes().Has(TImagePreprocessOptions::DetectImageType)
               ? ImageTypePairs.ToPeers(options.GetImageTypes())
               : CContentTypes{EContentType::Unknown};
}

VObj::CPtr<ImageDocument::IDocumentCreationParams> CreateImageCopyCreationParams(const Image::IImageInfo& image) {
    const auto params = MakeDocumentCreationParams();
    ImageDocument::CPreprocessings steps{.enabled = {}, .disabled = VObj::CEnumSet<EStep>::All()};
    const int32_t resolution = image.GetHorizontalResolution();
    // A resolution of 300 by 200 is corrected without further questions. At 300 by 300 the service
    // decides, and it is created only in that case.
    if (resolution != image.GetVerticalResolution() ||
        VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices")->NeedsResolutionCorrection(resolution)) {
        using enum TImageCorrectResolutionOptions;
        // All steps start out as disabled, so this one has to leave that set as it enters the
        // other, or it would stand in both.
        steps.enabled.Add(EStep::CorrectResolution);
        steps.disabled.Remove(EStep::CorrectResolution);
        ImageDocument::CResolutionCorrection correction;
        correction.methods.Specify(UseCnnTextDetector, false)
            .Specify(UseClassicObjectExtractor, false)
            .Specify(AssumeCommonDocumentSize, true);
        params->values.resolutionCorrection.Add({}, {}, correction);
    }
    params->values.preprocessings.Add({}, {}, steps);
    return params;
}

}  // namespace Kavari
