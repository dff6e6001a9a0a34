#pragma once

#include <Kavari/Export/IExportFormatOptions.h>

namespace Kavari {

/// Letters keep the page's resolution and every pixel, and the ground has one for several of the page's: the resolution
/// of the picture options is its, and never more than the page's own. Without `AllowLossQuality` there are no layers.
/// Prohibited picture formats have no effect, since these files have their own.
class IDjVuExportOptions : public IExportFormatOptions<TDjVuExportOptions> {
public:
    KAVARI_OPTION(TDjVuExportFileMode, ExportMode);
    virtual IExportPictureOptions* GetPictureOptions() const = 0;
    /// `None` makes one picture of a page, `TwoLayers` takes out letters of one colour, `ThreeLayers` those of all
    /// colours. `Auto` does the last for pages in colours and the first for others.
    KAVARI_OPTION(TDjVuExportMultiLayerMode, MultiLayerMode);
    /// No effect: each word has its place.
    KAVARI_OPTION(TDjVuExportCoordinatesParticularity, TextCoordinatesParticularity);
};

}  // namespace Kavari
