/*
 * Declares the plain text export settings on top of the code page settings that other options can
 * share. Inherited and own values lie in one object, so the accessors reach them in the same way.
 * There are no child objects, and no logical structure is asked for.
 */
#pragma once

#include "OptionKernel/OptionsObject.h"
#include "Options/Export/ExportOptionsWithCodePage.h"

#include <Kavari/Export/ITextExportOptions.h>

namespace Kavari {

// The encoding type and the code page id come from the base struct, which lets Table store them as
// one item.
struct CTextExportOptionsValues : CExportOptionsWithCodePage {
    VObj::CEnumSet<TTextExportOptions> attributes{TTextExportOptions::ExportParagraphAsOneLine,
                                                  TTextExportOptions::KeepRunningTitles};
    TTextExportFormat exportFormat = TTextExportFormat::Text;
    VObj::CUnicodeString tabSeparator = u"\t";
    TTextLayoutRetentionMode layoutRetentionMode = TTextLayoutRetentionMode::Default;
};

/// "Kavari.TextExportOptions"
class CTextExportOptions final : public TOptions<ITextExportOptions, CTextExportOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(EncodingType, encodingType)
    KAVARI_OPTION_FIELD(CodePageId, codePageId)
    KAVARI_OPTION_FIELD(ExportFormat, exportFormat)
    KAVARI_OPTION_FIELD(TabSeparator, tabSeparator)
    KAVARI_OPTION_FIELD(LayoutRetentionMode, layoutRetentionMode)

    bool NeedsLogicalStructure() const override { return false; }

private:
    const COptionTable& Table() const override;
    const ITextExportOptions* Defaults() const override;
};

}  // namespace Kavari
