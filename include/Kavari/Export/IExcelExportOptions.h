#pragma once

#include <Kavari/Export/IExportFormatOptions.h>

namespace Kavari {

/// For XLSX and for XLS, which has 65,536 rows and 256 columns, and pictures only where `LayoutRetentionMode` keeps the
/// layout. The switch `WriteSharedStringTable` has no effect: where texts stand follows from the format.
class IExcelExportOptions : public IExportFormatOptions<TExcelExportOptions> {
public:
    /// Has no effect: XLS files are those of the years 1997 to 2003.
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
