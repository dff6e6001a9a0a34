#pragma once

#include "OptionKernel/OptionsObject.h"
#include "Options/Export/ExportOptionsWithCodePage.h"

#include <Kavari/Export/ICsvExportOptions.h>

namespace Kavari {

struct CCsvExportOptionsValues : CExportOptionsWithCodePage {
    VObj::CEnumSet<TCsvExportOptions> attributes;
    char16_t tabSeparator = u',';
};

/// "Kavari.CsvExportOptions"
class CCsvExportOptions final : public TOptions<ICsvExportOptions, CCsvExportOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(EncodingType, encodingType)
    KAVARI_OPTION_FIELD(CodePageId, codePageId)
    KAVARI_CHECKED_OPTION_FIELD(TabSeparator, tabSeparator, IsSeparator(value))

    bool NeedsLogicalStructure() const override { return true; }

private:
    static bool IsSeparator(char16_t value) { return value >= 1 && value <= 126; }
    static bool MendSeparator(char16_t& value);

    const COptionTable& Table() const override;
    const ICsvExportOptions* Defaults() const override;
};

}  // namespace Kavari
