#include "Options/Export/AltoExportOptions.h"

#include "Options/Export/DefaultExportOptions.h"

namespace Kavari {

const COptionTable& CAltoExportOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),           KAVARI_FIELD(FontFormat, fontFormat),
        KAVARI_FIELD(AltoVersion, altoVersion),         KAVARI_FIELD(Particularity, particularity),
        KAVARI_FIELD(MeasurementUnit, measurementUnit),
    };
    static constexpr COptionTable table({.fields = fields});
    return table;
}

const IAltoExportOptions* CAltoExportOptions::Defaults() const {
    return DefaultExportOptions().GetAltoOptions();
}

}  // namespace Kavari
