#pragma once

#include <Kavari/ExportEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

class IJpegExportOptions : public IOptionsBase<TJpegExportOptions> {
public:
    KAVARI_OPTION(int32_t, JpegQuality);
};

}  // namespace Kavari
