#pragma once

#include <Kavari/Export/IExportFormatOptions.h>

namespace Kavari {

class ITextExportOptions : public IExportFormatOptions<TTextExportOptions> {
public:
    KAVARI_OPTION(TExportTextEncodingType, EncodingType);
    KAVARI_OPTION(uint32_t, CodePageId);
    KAVARI_OPTION(TTextExportFormat, ExportFormat);
    /// Any text, which stands between values.
    KAVARI_OPTION(VObj::CUnicodeString, TabSeparator);
    KAVARI_OPTION(TTextLayoutRetentionMode, LayoutRetentionMode);
};

}  // namespace Kavari
