#include "Document/Read/PageForParams.h"

#include "Document/Image/PageProcessingData.h"
#include "Options/Translators/RecognitionValues.h"

#include <DocumentProcessing/ILanguageServices.h>

namespace Kavari {

VObj::CPtr<IDocumentOptions> CPageForParams::GetDocumentOptions() const {
    return VObj::CPtr<IDocumentOptions>(&data->GetDocumentOptions());
}

VObj::CPtr<const IDocumentDebugOptions> CPageForParams::GetDocumentDebugOptions() const {
    return VObj::CPtr<const IDocumentDebugOptions>(&data->GetDocumentDebugOptions());
}

bool CPageForParams::HasAuxData() const {
    return !data->GetAttributes().picture.auxData.IsEmpty();
}

VObj::COptional<CImageContent> CPageForParams::GetImageContent() const {
    return data->GetAttributes().picture.content;
}

IPageForParams::CImageMeasures CPageForParams::GetImageMeasures() const {
    if (!data->GetAttributes().picture.format) {
        data->GetImageLoadData().GetImageDocument(data->GetDocumentOptions());  // makes it known
    }
    const auto& format = data->GetAttributes().picture.format;
    VObj::Verify(format.has_value());
    return {.size = format->size, .resolution = format->resolution};
}

TTextGraphicsType CPageForParams::GetTextGraphicsType() const {
    if (const auto known = data->GetProcessingValue()) {
        return static_cast<TTextGraphicsType>(*known);
    }
    const auto keep = [this](TTextGraphicsType type) {
        data->SetProcessingValue(static_cast<int32_t>(type));
        return type;
    };
    // The parameters of the detection itself ask for the script: what the languages tell must do for them.
    const CTechnologyParamsCreator creator{VObj::CPtr<const IPageForParams>(this)};
    const Recognizer::CRecognizerParams recognizer = creator.CreateOcrParams();
    const auto services =
        VObj::CreateObject<DocumentProcessing::ILanguageServices>(u"DocumentProcessing.LanguageServices");
    keep(ToTextGraphicsType(services->ChooseTextGraphicsType(services->GetTextGraphicsTypes(recognizer))));
    return keep(sessions.GetPageSession(*data)->DetectTextGraphicsType(creator.CreateAnalysisParamsFrom(recognizer, {}),
                                                                       nullptr));
}

}  // namespace Kavari
