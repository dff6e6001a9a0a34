#pragma once

#include <Kavari/Export/IExportFormatOptions.h>

namespace Kavari {

/// With `ForceSetCodePageId` files are in the given code page, whatever the type of their encoding is.
class ICsvExportOptions : public IExportFormatOptions<TCsvExportOptions> {
public:
    KAVARI_OPTION(TExportTextEncodingType, EncodingType);
    KAVARI_OPTION(uint32_t, CodePageId);
    /// The character between values, from 1 to 126; any other is an internal error.
    KAVARI_OPTION(char16_t, TabSeparator);
};

}  // namespace Kavari
