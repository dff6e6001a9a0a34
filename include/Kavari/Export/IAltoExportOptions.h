#pragma once

#include <Kavari/Export/IExportFormatOptions.h>

namespace Kavari {

class IAltoExportOptions : public IExportFormatOptions<TAltoExportOptions> {
public:
    KAVARI_OPTION(TFontMode, FontFormat);
    KAVARI_OPTION(TAltoExportVersion, AltoVersion);
    /// The smallest pieces of text whose places are written.
    KAVARI_OPTION(TAltoExportCoordinatesParticularity, Particularity);
    KAVARI_OPTION(TAltoMeasurementUnit, MeasurementUnit);
};

}  // namespace Kavari
