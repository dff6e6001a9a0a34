#include "Options/Export/DocumentMetadataWritingOptions.h"

#include "Options/Export/DefaultExportOptions.h"

#include <Kavari/Export/IEbookExportOptions.h>
#include <Kavari/Export/IExcelExportOptions.h>
#include <Kavari/Export/IHtmlExportOptions.h>
#include <Kavari/Export/IPdfExportOptions.h>
#include <Kavari/Export/IPptExportOptions.h>
#include <Kavari/Export/IRtfExportOptions.h>
#include <Kavari/Export/IXpsExportOptions.h>

namespace Kavari {

const COptionTable& CDocumentMetadataWritingOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(WriteCreationDate, writeCreationDate),
        KAVARI_FIELD(WriteModificationDate, writeModificationDate),
    };
    static constexpr COptionTable table({.fields = fields});
    return table;
}

const IDocumentMetadataWritingOptions* CDocumentMetadataWritingOptions::Defaults() const {
    const IExportOptions& defaults = DefaultExportOptions();
    switch (format) {
        case TDocumentExportFormat::Rtf_A:
            return defaults.GetRtfOptions()->GetDocumentMetadataWritingOptions();
        case TDocumentExportFormat::XL_A:
            return defaults.GetExcelOptions()->GetDocumentMetadataWritingOptions();
        case TDocumentExportFormat::Pdf:
            return defaults.GetPdfOptions()->GetDocumentMetadataWritingOptions();
        case TDocumentExportFormat::Html:
            return defaults.GetHtmlOptions()->GetDocumentMetadataWritingOptions();
        case TDocumentExportFormat::Ppt:
            return defaults.GetPptOptions()->GetDocumentMetadataWritingOptions();
        case TDocumentExportFormat::Ebook:
            return defaults.GetEbookOptions()->GetDocumentMetadataWritingOptions();
        case TDocumentExportFormat::Xps:
            return defaults.GetXpsOptions()->GetDocumentMetadataWritingOptions();
        default:
            VObj::GenerateInternalError();
    }
}

}  // namespace Kavari
