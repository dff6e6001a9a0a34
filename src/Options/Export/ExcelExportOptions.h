#pragma once

#include "Options/Export/DocumentMetadataWritingOptions.h"
#include "Options/Export/ExportPictureOptions.h"

#include <Kavari/Export/IExcelExportOptions.h>

namespace Kavari {

struct CExcelExportOptionsValues {
    VObj::CEnumSet<TExcelExportOptions> attributes{TExcelExportOptions::KeepPictures,
                                                   TExcelExportOptions::WriteSharedStringTable};
    TExcelFileFormat fileFormat = TExcelFileFormat::ExcelBoth;
    TExcelExportPageFormat exportPageFormat = TExcelExportPageFormat::FormattedText;
    TXLSXPaperSize paperSize = TXLSXPaperSize::NotSpecified;
    TBackgroundColorMode backgroundColorMode = TBackgroundColorMode::Color;
    TExcelExportPageOrientation orientation = TExcelExportPageOrientation::Auto;
    TXLSXLayoutRetentionMode layoutRetentionMode = TXLSXLayoutRetentionMode::Default;
    TExcelRunningTitleMode runningTitleMode = TExcelRunningTitleMode::None;
};

/// "Kavari.ExcelExportOptions"
class CExcelExportOptions final : public TOptions<IExcelExportOptions, CExcelExportOptionsValues> {
public:
    using TOptions::TOptions;

    VObj::CEnumSet<TExcelExportOptions> GetAttributes() const override { return values.attributes; }
    void SetAttributes(VObj::CEnumSet<TExcelExportOptions> attributes) override;
    KAVARI_OPTION_FIELD(FileFormat, fileFormat)
    IExportPictureOptions* GetPictureOptions() const override { return pictureOptions.Get(); }
    KAVARI_OPTION_FIELD(ExportPageFormat, exportPageFormat)
    KAVARI_OPTION_FIELD(PaperSize, paperSize)
    KAVARI_OPTION_FIELD(BackgroundColorMode, backgroundColorMode)
    KAVARI_OPTION_FIELD(Orientation, orientation)
    KAVARI_OPTION_FIELD(LayoutRetentionMode, layoutRetentionMode)
    IDocumentMetadataWritingOptions* GetDocumentMetadataWritingOptions() const override { return metadata.Get(); }
    KAVARI_OPTION_FIELD(RunningTitleMode, runningTitleMode)

    bool NeedsLogicalStructure() const override { return true; }

private:
    VObj::CPtr<CExportPictureOptions> pictureOptions =
        VObj::Make<CExportPictureOptions>(this, TDocumentExportFormat::XL_A);
    VObj::CPtr<CDocumentMetadataWritingOptions> metadata =
        VObj::Make<CDocumentMetadataWritingOptions>(GetNotifyParent(), TDocumentExportFormat::XL_A);

    const COptionTable& Table() const override;
    const IExcelExportOptions* Defaults() const override;
    void AfterLoad(int32_t version, EStoredForm form) override;
};

}  // namespace Kavari
