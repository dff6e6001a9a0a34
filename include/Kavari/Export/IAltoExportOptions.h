#pragma once

#include <Kavari/Export/IExportFormatOptions.h>

namespace Kavari {

/// `WriteOriginalImageCoordinates` gives the places of the scan, before it was straightened or cropped; where blocks
/// stand askew there, `AllowNonrectangularPolygons` adds their outlines. With `ShrinkNestedRects` texts end at their
/// letters. `UseRendering` has no effect.
class IAltoExportOptions : public IExportFormatOptions<TAltoExportOptions> {
public:
    /// `Restricted` says what is bold, slanted and the like; `Full` also names fonts and sizes.
    KAVARI_OPTION(TFontMode, FontFormat);
    KAVARI_OPTION(TAltoExportVersion, AltoVersion);
    /// The smallest pieces of text whose places are written. Before version 4.0 there are none of characters, and
    /// `Chars` means words.
    KAVARI_OPTION(TAltoExportCoordinatesParticularity, Particularity);
    KAVARI_OPTION(TAltoMeasurementUnit, MeasurementUnit);
};

}  // namespace Kavari
