#include "Export/Params/FormatParams.h"
#include "Export/Params/PictureParamsConverter.h"

#include <Kavari/Export/IAltoExportOptions.h>
#include <Kavari/Export/ICsvExportOptions.h>
#include <Kavari/Export/IJsonExportOptions.h>
#include <Kavari/Export/ITextExportOptions.h>
#include <Kavari/Export/IXMLExportOptions.h>

namespace Kavari {

Export::CTextParams BuildTextParams(const ITextExportOptions& options) {
    Export::CTextParams params;
    params.attributes = options.GetAttributes();
    params.format = options.GetExportFormat();
    params.encoding = options.GetEncodingType();
    params.codePage = options.GetCodePageId();
    params.separator = options.GetTabSeparator();
    // A mode takes precedence over the attributes that say the same.
    const TTextLayoutRetentionMode mode = options.GetLayoutRetentionMode();
    if (mode != TTextLayoutRetentionMode::Default) {
        params.showsStructure = mode == TTextLayoutRetentionMode::LogicalStructure;
        params.attributes.Set(TTextExportOptions::FormatVisually, params.showsStructure)
            .Set(TTextExportOptions::ExactCopy, mode == TTextLayoutRetentionMode::ExactCopy);
    }
    return params;
}

Export::CTextParams BuildCsvParams(const ICsvExportOptions& options) {
    const auto attributes = options.GetAttributes();
    Export::CTextParams params;
    params.attributes.Set(TTextExportOptions::UsePageBreaks, attributes.Has(TCsvExportOptions::UsePageBreaks))
        .Set(TTextExportOptions::AppendToEnd, attributes.Has(TCsvExportOptions::AppendToEnd));
    params.format = attributes.Has(TCsvExportOptions::TablesOnly) ? TTextExportFormat::CsvTablesOnly
                                                                  : TTextExportFormat::CsvFullLayout;
    params.separator = options.GetTabSeparator();
    params.encoding = attributes.Has(TCsvExportOptions::ForceSetCodePageId) ? TExportTextEncodingType::Simple
                                                                            : options.GetEncodingType();
    if (params.encoding == TExportTextEncodingType::Simple) {
        params.codePage = options.GetCodePageId();
    }
    return params;
}

Export::CXmlParams BuildXmlParams(const IXMLExportOptions& options, const CExportInputs& inputs) {
    Export::CXmlParams params;
    params.attributes = options.GetAttributes();
    params.sideFolder = inputs.sideFolder;
    if (params.attributes.Has(TXmlExportOptions::KeepPictures)) {
        params.pictures = BuildPictures(*options.GetPictureOptions(), TDocumentExportFormat::Xml);
    }
    return params;
}

Export::CAltoParams BuildAltoParams(const IAltoExportOptions& options) {
    Export::CAltoParams params;
    params.attributes = options.GetAttributes();
    params.version = options.GetAltoVersion();
    params.particularity = options.GetParticularity();
    params.unit = options.GetMeasurementUnit();
    params.fonts = options.GetFontFormat();
    return params;
}

Export::CJsonParams BuildJsonParams(const IJsonExportOptions& options) {
    return {options.GetAttributes(), options.GetFileProducer(), options.GetFileVersion()};
}

}  // namespace Kavari
