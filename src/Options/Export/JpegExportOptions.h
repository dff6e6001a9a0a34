/*
 * Keeps the attributes and quality of a JPEG export; a new object starts with no attributes set
 * and quality 80, and the base class reaches both through Table and Defaults.
 */
#pragma once

#include "OptionKernel/OptionsObject.h"

#include <Kavari/Export/IJpegExportOptions.h>

namespace Kavari {

struct CJpegExportOptionsValues {
    VObj::CEnumSet<TJpegExportOptions> attributes;
    int32_t jpegQuality = 80;
};

/// "Kavari.JpegExportOptions"
class CJpegExportOptions final : public TOptions<IJpegExportOptions, CJpegExportOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(JpegQuality, jpegQuality)

private:
    const COptionTable& Table() const override;
    const IJpegExportOptions* Defaults() const override;
};

}  // namespace Kavari
