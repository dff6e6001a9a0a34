#pragma once

#include <Kavari/Export/IExportFormatOptions.h>

namespace Kavari {

class IJsonExportOptions : public IExportFormatOptions<TJsonExportOptions> {
public:
    // What the file says of itself.
    KAVARI_OPTION(VObj::CUnicodeString, FileProducer);
    KAVARI_OPTION(VObj::CUnicodeString, FileVersion);
};

}  // namespace Kavari
