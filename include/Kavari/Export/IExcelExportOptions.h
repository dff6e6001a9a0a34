#pragma once

#include <Kavari/Export/IExportFormatOptions.h>

namespace Kavari {

/// The switch `WriteSharedStringTable` has no effect: texts stand in their cells.
class IExcelExportOptions : public IExportFormatOptions<TExcelExportOptions> {
public:
    KAVARI_OPTION(TExcelFileFormat, FileFormat);
    virtual IExportPictureOptions* GetPictureOptions() const = 0;
    KAVARI_OPTION(TExcelExportPageFormat, ExportPageFormat);
    KAVARI_OPTION(TXLSXPaperSize, PaperSize);
    KAVARI_OPTION(TBackgroundColorMode, BackgroundColorMode);
    KAVARI_OPTION(TExcelExportPageOrientation, Orientation);
    KAVARI_OPTION(TXLSXLayoutRetentionMode, LayoutRetentionMode);
    virtual IDocumentMetadataWritingOptions* GetDocumentMetadataWritingOptions() const = 0;
    /// Follows the switch `KeepRunningTitles` whenever that changes.
    KAVARI_OPTION(TExcelRunningTitleMode, RunningTitleMode);
};

}  // namespace Kavari
