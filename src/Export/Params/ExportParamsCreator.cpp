#include "Export/Params/ExportParamsCreator.h"

#include "Export/Params/FormatParams.h"

#include <Export/IParamsXmlSerializer.h>
#include <Kavari/Export/IExportOptions.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

template <class Record>
VObj::CPtr<VObj::IObject> MakeParams(Record record) {
    const auto params = VObj::Make<VObj::TParams<Record>>();
    params->values = std::move(record);
    return params;
}

using CParamsBuilder = VObj::CPtr<VObj::IObject> (*)(const IExportOptions&, const CExportInputs&);
struct CFormatEntry {
    Export::EFormat exporterFormat;
    CParamsBuilder build;
};

constexpr CParamsBuilder BuildWord = [](const IExportOptions& options, const CExportInputs& inputs) {
    return MakeParams(BuildWordParams(*options.GetRtfOptions(), inputs));
};
constexpr CParamsBuilder BuildOldSheet = [](const IExportOptions& options, const CExportInputs& inputs) {
    return MakeParams(BuildSheetParams(*options.GetExcelOptions(), inputs, true));
};
constexpr CParamsBuilder BuildSheet = [](const IExportOptions& options, const CExportInputs& inputs) {
    return MakeParams(BuildSheetParams(*options.GetExcelOptions(), inputs, false));
};
constexpr CParamsBuilder BuildPdf = [](const IExportOptions& options, const CExportInputs& inputs) {
    return MakeParams(BuildPdfParams(*options.GetPdfOptions(), inputs));
};
constexpr CParamsBuilder BuildText = [](const IExportOptions& options, const CExportInputs&) {
    return MakeParams(BuildTextParams(*options.GetTextOptions()));
};
constexpr CParamsBuilder BuildCsv = [](const IExportOptions& options, const CExportInputs&) {
    return MakeParams(BuildCsvParams(*options.GetCsvOptions()));
};
constexpr CParamsBuilder BuildHtml = [](const IExportOptions& options, const CExportInputs& inputs) {
    return MakeParams(BuildHtmlParams(*options.GetHtmlOptions(), inputs));
};
constexpr CParamsBuilder BuildSlides = [](const IExportOptions& options, const CExportInputs& inputs) {
    return MakeParams(BuildSlideParams(*options.GetPptOptions(), inputs));
};
constexpr CParamsBuilder BuildXml = [](const IExportOptions& options, const CExportInputs& inputs) {
    return MakeParams(BuildXmlParams(*options.GetXmlOptions(), inputs));
};
constexpr CParamsBuilder BuildBook = [](const IExportOptions& options, const CExportInputs& inputs) {
    return MakeParams(BuildBookParams(*options.GetEbookOptions(), inputs, false));
};
constexpr CParamsBuilder BuildEpub = [](const IExportOptions& options, const CExportInputs& inputs) {
    return MakeParams(BuildBookParams(*options.GetEbookOptions(), inputs, true));
};
constexpr CParamsBuilder BuildDjvu = [](const IExportOptions& options, const CExportInputs&) {
    return MakeParams(BuildDjvuParams(*options.GetDjVuOptions()));
};
constexpr CParamsBuilder BuildXps = [](const IExportOptions& options, const CExportInputs& inputs) {
    return MakeParams(BuildXpsParams(*options.GetXpsOptions(), inputs));
};
constexpr CParamsBuilder BuildAlto = [](const IExportOptions& options, const CExportInputs&) {
    return MakeParams(BuildAltoParams(*options.GetAltoOptions()));
};
constexpr CParamsBuilder BuildJson = [](const IExportOptions& options, const CExportInputs&) {
    return MakeParams(BuildJsonParams(*options.GetJsonOptions()));
};

/// By the number of the format.
constexpr CFormatEntry Entries[] = {
    {Export::EFormat::Rtf, BuildWord},          // Rtf_A
    {Export::EFormat::Rtf, BuildWord},          // Rtf_B
    {Export::EFormat::Docx, BuildWord},         // Rtf_C
    {Export::EFormat::Xls, BuildOldSheet},      // XL_A
    {Export::EFormat::Xlsx, BuildSheet},        // XL_B
    {Export::EFormat::Pdf, BuildPdf},           // Pdf
    {Export::EFormat::Text, BuildText},         // Text
    {Export::EFormat::Text, BuildCsv},          // Csv
    {Export::EFormat::Html, BuildHtml},         // Html
    {Export::EFormat::Pptx, BuildSlides},       // Ppt
    {Export::EFormat::Xml, BuildXml},           // Xml
    {Export::EFormat::Odt, BuildWord},          // Rtf_D
    {Export::EFormat::FictionBook, BuildBook},  // Ebook
    {Export::EFormat::Epub, BuildEpub},         // Epub
    {Export::EFormat::DjVu, BuildDjvu},         // Djvu
    {Export::EFormat::Xps, BuildXps},           // Xps
    {Export::EFormat::Alto, BuildAlto},         // Alto
    {Export::EFormat::Json, BuildJson},         // Json
};
static_assert(std::size(Entries) == VObj::EnumInfo<TDocumentExportFormat>::Count);

const CFormatEntry& FindEntry(TDocumentExportFormat format) {
    const auto index = static_cast<std::size_t>(format);
    VObj::Verify(index < std::size(Entries));
    return Entries[index];
}

/// What no file says comes from the built parameters.
void KeepWhatFilesLack(VObj::IObject& loaded, const VObj::IObject& built) {
    if (auto* const pdf = dynamic_cast<Export::IPdfExportParams*>(&loaded)) {
        const Export::CPdfParams& source = dynamic_cast<const Export::IPdfExportParams&>(built).values;
        pdf->values.fonts = source.fonts;
        pdf->values.security.userPassword = source.security.userPassword;
        pdf->values.security.ownerPassword = source.security.ownerPassword;
    } else if (auto* const xps = dynamic_cast<Export::IXpsExportParams*>(&loaded)) {
        xps->values.fonts = dynamic_cast<const Export::IXpsExportParams&>(built).values.fonts;
    } else if (auto* const book = dynamic_cast<Export::IEbookExportParams*>(&loaded)) {
        book->values.embeddedFonts = dynamic_cast<const Export::IEbookExportParams&>(built).values.embeddedFonts;
    } else if (auto* const word = dynamic_cast<Export::IRTFExportParams*>(&loaded)) {
        word->values.fonts = dynamic_cast<const Export::IRTFExportParams&>(built).values.fonts;
    } else if (auto* const slides = dynamic_cast<Export::IPPTExportParams*>(&loaded)) {
        slides->values.fonts = dynamic_cast<const Export::IPPTExportParams&>(built).values.fonts;
    }
}

}  // namespace

Export::EFormat GetExporterFormat(TDocumentExportFormat format) {
    return FindEntry(format).exporterFormat;
}

VObj::CPtr<VObj::IObject> CreateExportParams(TDocumentExportFormat format, const CExportInputs& inputs) {
    const auto built = FindEntry(format).build(*inputs.options.GetExportOptions(), inputs);
    const VObj::CUnicodeString path = inputs.debugOptions.GetXmlExportOptionsPath();
    if (path.empty()) {
        return built;
    }
    const auto serializer = VObj::CreateObject<Export::IParamsXmlSerializer>(u"Export.ParamsXmlSerializer");
    const auto loaded = serializer->Load(path);
    if (!loaded || typeid(*loaded) != typeid(*built)) {
        return built;
    }
    KeepWhatFilesLack(*loaded, *built);
    return loaded;
}

}  // namespace Kavari
