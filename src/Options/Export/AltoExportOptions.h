#pragma once

#include "OptionKernel/OptionsObject.h"

#include <Kavari/Export/IAltoExportOptions.h>

namespace Kavari {

struct CAltoExportOptionsValues {
    VObj::CEnumSet<TAltoExportOptions> attributes{TAltoExportOptions::WriteOriginalImageCoordinates,
                                                  TAltoExportOptions::AllowNonrectangularPolygons,
                                                  TAltoExportOptions::WriteWordConfidence};
    TFontMode fontFormat = TFontMode::Plain;
    TAltoExportVersion altoVersion = TAltoExportVersion::Ver20;
    TAltoExportCoordinatesParticularity particularity = TAltoExportCoordinatesParticularity::Words;
    TAltoMeasurementUnit measurementUnit = TAltoMeasurementUnit::Pixel;
};

/// "Kavari.AltoExportOptions"
class CAltoExportOptions final : public TOptions<IAltoExportOptions, CAltoExportOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(FontFormat, fontFormat)
    KAVARI_OPTION_FIELD(AltoVersion, altoVersion)
    KAVARI_OPTION_FIELD(Particularity, particularity)
    KAVARI_OPTION_FIELD(MeasurementUnit, measurementUnit)

    bool NeedsLogicalStructure() const override { return true; }

private:
    const COptionTable& Table() const override;
    const IAltoExportOptions* Defaults() const override;
};

}  // namespace Kavari
