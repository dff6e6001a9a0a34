#include "Options/Export/CsvExportOptions.h"

#include "Options/Export/DefaultExportOptions.h"

namespace Kavari {

const COptionTable& CCsvExportOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(TabSeparator, tabSeparator).OnLoad<MendSeparator>(),
        KAVARI_FIELD(EncodingType, encodingType).NotStored(),
        KAVARI_FIELD(CodePageId, codePageId).NotStored(),
        CFields::Stored<CExportOptionsWithCodePage>(u"codePage"),
    };
    static constexpr COptionTable table({.fields = fields});
    return table;
}

/// A stored separator that can't be one becomes a comma.
bool CCsvExportOptions::MendSeparator(char16_t& value) {
    value = IsSeparator(value) ? value : CValues().tabSeparator;
    return true;
}

const ICsvExportOptions* CCsvExportOptions::Defaults() const {
    return DefaultExportOptions().GetCsvOptions();
}

}  // namespace Kavari
