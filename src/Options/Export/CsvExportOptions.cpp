#include "Options/Export/CsvExportOptions.h"

#include "Options/Export/DefaultExportOptions.h"

namespace Kavari {

const COptionTable& CCsvExportOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(TabSeparator, tabSeparator),
        KAVARI_FIELD(EncodingType, encodingType).NotStored(),
        KAVARI_FIELD(CodePageId, codePageId).NotStored(),
        CFields::Stored<CExportOptionsWithCodePage>(u"codePage"),
    };
    static constexpr COptionTable table({.fields = fields});
    return table;
}

const ICsvExportOptions* CCsvExportOptions::Defaults() const {
    return DefaultExportOptions().GetCsvOptions();
}

}  // namespace Kavari
