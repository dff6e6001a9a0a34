#include "Export/Params/CommonParams.h"

#include "Document/Page/BatchPage.h"
#include "Library/KavariOptions.h"
#include "Options/DocumentMetadata.h"
#include "Options/Translators/SynthesisOptionsTranslator.h"

#include <Kavari/ISynthesisOptions.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

static VObj::COptional<VObj::CUnicodeString> BuildDate(TDocumentMetadataWriteDate mode,
                                                       const VObj::CUnicodeString& date) {
    switch (mode) {
        case TDocumentMetadataWriteDate::DontWrite:
            return {};
        case TDocumentMetadataWriteDate::Current:
            return VObj::CUnicodeString();
        case TDocumentMetadataWriteDate::DocumentMetadata:
        case TDocumentMetadataWriteDate::DocumentMetadataOrCurrent:
            return date;
    }
    VObj::GenerateInternalError();
}

Export::CDocumentInformation BuildInformation(const CExportInputs& inputs,
                                              const IDocumentMetadataWritingOptions& options) {
    const IDocumentMetadata& metadata = *inputs.options.GetDocumentMetadata();
    const auto attributes = options.GetAttributes();
    Export::CDocumentInformation information;
    if (!attributes.Has(TDocumentMetadataWritingOptions::DontWriteTitle)) {
        information.title = metadata.GetTitle();
    }
    if (!attributes.Has(TDocumentMetadataWritingOptions::DontWriteAuthor)) {
        information.author = CDocumentMetadata::GetAuthorText(metadata);
    }
    if (!attributes.Has(TDocumentMetadataWritingOptions::DontWriteSubject)) {
        information.subject = metadata.GetSubject();
    }
    if (!attributes.Has(TDocumentMetadataWritingOptions::DontWriteKeywords)) {
        information.keywords = metadata.GetKeywords();
    }
    return information;
}

Export::CDocumentInformation BuildFullInformation(const CExportInputs& inputs,
                                                  const IDocumentMetadataWritingOptions& options) {
    const IDocumentMetadata& metadata = *inputs.options.GetDocumentMetadata();
    const auto attributes = options.GetAttributes();
    Export::CDocumentInformation information = BuildInformation(inputs, options);
    if (!attributes.Has(TDocumentMetadataWritingOptions::DontWriteCreator)) {
        information.creator = metadata.GetCreator();
    }
    if (!attributes.Has(TDocumentMetadataWritingOptions::DontWriteProducer)) {
        information.producer = metadata.GetProducer();
    }
    information.creationDate = BuildDate(options.GetWriteCreationDate(), metadata.GetCreationDate());
    information.modificationDate = BuildDate(options.GetWriteModificationDate(), metadata.GetModificationDate());
    return information;
}

VObj::CUnicodeString GetProgramName() {
    return GetKavariOptions()->GetProgramName();
}

Export::CPaper BuildPaper(const IPaperSizeExportOptions& options) {
    Export::CPaper paper;
    if (options.GetMode() != TPaperSizeExportMode::MaxImageSize) {
        paper.mode = options.GetMode();
    }
    paper.size = options.GetPaperSize();
    return paper;
}

bool HasLinks(const CExportInputs& inputs) {
    return inputs.options.GetSynthesisOptions()->GetAttributes().Has(TSynthesisOptions::DetectHyperlinks);
}

bool MayWriteLinks(const CExportInputs& inputs) {
    return HasLinks(inputs) && !inputs.debugOptions.GetAttributes().Has(TDocumentDebugOptions::DontExportLinks);
}

static VObj::CPtr<Synthesis::ISynthesisFontFactories> BuildFonts(const CExportInputs& inputs, bool addsStandardFonts) {
    return CFontFactoryCreator(VObj::CPtr(inputs.options.GetFontsOptions()), MakeDocumentPagesArray(inputs.pages),
                               inputs.pdfFontNames)
        .CreateSynthesisFontFactories(addsStandardFonts);
}

VObj::CPtr<Fonts::IFontFactory> BuildPdfFonts(const CExportInputs& inputs, bool addsStandardFonts) {
    return BuildFonts(inputs, addsStandardFonts)->pdfFonts;
}

VObj::CPtr<Fonts::IFontFactory> BuildDocumentFonts(const CExportInputs& inputs) {
    return BuildFonts(inputs, false)->documentFonts;
}

}  // namespace Kavari
