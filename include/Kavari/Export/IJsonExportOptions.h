#pragma once

#include <Kavari/Export/IExportFormatOptions.h>

namespace Kavari {

/// The files tell the same as XML files with the switches for characters and structure (IXMLExportOptions.h).
/// `WriteSymbolFormatting` adds fonts, sizes, colours and the like.
class IJsonExportOptions : public IExportFormatOptions<TJsonExportOptions> {
public:
    // What the file says of itself.
    KAVARI_OPTION(VObj::CUnicodeString, FileProducer);
    KAVARI_OPTION(VObj::CUnicodeString, FileVersion);
};

}  // namespace Kavari
