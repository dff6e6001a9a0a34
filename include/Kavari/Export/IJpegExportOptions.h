#pragma once

#include <Kavari/ExportEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

class IJpegExportOptions : public IOptionsBase<TJpegExportOptions> {
public:
    /// From 1 to 100; a number beyond counts as the nearest of these.
    KAVARI_OPTION(int32_t, JpegQuality);
};

}  // namespace Kavari
