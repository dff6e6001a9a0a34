#pragma once

#include "Options/Export/ExportPictureOptions.h"

#include <Kavari/Export/IDjVuExportOptions.h>

namespace Kavari {

struct CDjVuExportOptionsValues {
    VObj::CEnumSet<TDjVuExportOptions> attributes;
    TDjVuExportFileMode exportMode = TDjVuExportFileMode::ImageOnText;
    TDjVuExportCoordinatesParticularity textCoordinatesParticularity = TDjVuExportCoordinatesParticularity::Lines;
    TDjVuExportMultiLayerMode multiLayerMode = TDjVuExportMultiLayerMode::Auto;
};

/// "Kavari.DjVuExportOptions"
class CDjVuExportOptions final : public TOptions<IDjVuExportOptions, CDjVuExportOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(ExportMode, exportMode)
    IExportPictureOptions* GetPictureOptions() const override { return pictureOptions.Get(); }
    KAVARI_OPTION_FIELD(MultiLayerMode, multiLayerMode)
    KAVARI_OPTION_FIELD(TextCoordinatesParticularity, textCoordinatesParticularity)

    bool NeedsLogicalStructure() const override { return true; }

private:
    VObj::CPtr<CExportPictureOptions> pictureOptions =
        VObj::Make<CExportPictureOptions>(this, TDocumentExportFormat::Djvu);

    const COptionTable& Table() const override;
    const IDjVuExportOptions* Defaults() const override;
};

}  // namespace Kavari
