/*
 * Describes the HTML export fields to the option base class and finds their defaults in the shared
 * default export options.
 */
#include "Options/Export/HtmlExportOptions.h"

#include "Options/Export/DefaultExportOptions.h"

namespace Kavari {

const COptionTable& CHtmlExportOptions::Table() const {
    // Encoding type and code page are marked as not stored on their own; the row "codePage" stores
    // the two together as their common base CExportOptionsWithCodePage.
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(ExportPageFormat, exportPageFormat),
        KAVARI_FIELD(ExportPartitionMode, exportPartitionMode).Item(u"partitionMode"),
        KAVARI_FIELD(EncodingType, encodingType).NotStored(),
        KAVARI_FIELD(CodePageId, codePageId).NotStored(),
        CFields::Stored<CExportOptionsWithCodePage>(u"codePage"),
        KAVARI_CHILD(PictureOptions, pictureOptions).Key(u"pictureOptions"),
        KAVARI_FIELD(ExportVersion, exportVersion).Item(u"htmlVersion"),
        KAVARI_CHILD(DocumentMetadataWritingOptions, metadata).Key(u"metadata"),
        KAVARI_FIELD(FontSizeMode, fontSizeMode).Item(u"htmlFontSizeMode"),
    };
    static constexpr COptionTable table({.fields = fields});
    return table;
}

const IHtmlExportOptions* CHtmlExportOptions::Defaults() const {
    return DefaultExportOptions().GetHtmlOptions();
}

}  // namespace Kavari
