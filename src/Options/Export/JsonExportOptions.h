/*
 * Keeps the settings of a JSON export: a set of attributes and two texts about the producer and
 * the version of the file. The logical structure is reported as not needed, whatever the
 * attributes are.
 */
#pragma once

#include "OptionKernel/OptionsObject.h"

#include <Kavari/Export/IJsonExportOptions.h>

namespace Kavari {

struct CJsonExportOptionsValues {
    // Both attributes are on from the start, so a caller who wants neither has to clear the set.
    VObj::CEnumSet<TJsonExportOptions> attributes{TJsonExportOptions::WriteOriginalImageCoordinates,
                                                  TJsonExportOptions::WriteSymbolFormatting};
    VObj::CUnicodeString fileProducer = u"ZANTOR Meldra Quorvel";
    VObj::CUnicodeString fileVersion = u"Meldra Quorvel JSON output v1.0";
};

/// "Kavari.JsonExportOptions"
class CJsonExportOptions final : public TOptions<IJsonExportOptions, CJsonExportOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(FileProducer, fileProducer)
    KAVARI_OPTION_FIELD(FileVersion, fileVersion)

    bool NeedsLogicalStructure() const override { return false; }

private:
    const COptionTable& Table() const override;
    const IJsonExportOptions* Defaults() const override;
};

}  // namespace Kavari
