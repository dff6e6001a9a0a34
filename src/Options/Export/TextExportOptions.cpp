/*
 * Describes the plain text export options to the option kernel and finds their defaults.
 */
#include "Options/Export/TextExportOptions.h"

#include "Options/Export/DefaultExportOptions.h"

namespace Kavari {

const COptionTable& CTextExportOptions::Table() const {
    // Encoding and code page are fields for the interface but aren't stored singly, because the
    // codePage entry stores the struct that holds both. Without NotStored, the same two values
    // would be kept twice.
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(EncodingType, encodingType).NotStored(),
        KAVARI_FIELD(CodePageId, codePageId).NotStored(),
        CFields::Stored<CExportOptionsWithCodePage>(u"codePage"),
        KAVARI_FIELD(ExportFormat, exportFormat).Item(u"textExportFormat"),
        KAVARI_FIELD(TabSeparator, tabSeparator),
        KAVARI_FIELD(LayoutRetentionMode, layoutRetentionMode),
    };
    static constexpr COptionTable table({.fields = fields});
    return table;
}

const ITextExportOptions* CTextExportOptions::Defaults() const {
    return DefaultExportOptions().GetTextOptions();
}

}  // namespace Kavari
