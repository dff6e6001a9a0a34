#pragma once

#include <Kavari/Export/IExportFormatOptions.h>

namespace Kavari {

class IDjVuExportOptions : public IExportFormatOptions<TDjVuExportOptions> {
public:
    KAVARI_OPTION(TDjVuExportFileMode, ExportMode);
    virtual IExportPictureOptions* GetPictureOptions() const = 0;
    KAVARI_OPTION(TDjVuExportMultiLayerMode, MultiLayerMode);
    /// The smallest pieces of text whose places are written.
    KAVARI_OPTION(TDjVuExportCoordinatesParticularity, TextCoordinatesParticularity);
};

}  // namespace Kavari
