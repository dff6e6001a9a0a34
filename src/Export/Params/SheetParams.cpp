#include "Export/Params/CommonParams.h"
#include "Export/Params/FormatParams.h"
#include "Export/Params/PictureParamsConverter.h"

#include <Kavari/Export/IExcelExportOptions.h>
#include <Kavari/Export/IPptExportOptions.h>

namespace Kavari {

/// Keeping the layout takes precedence over whatever leaves a part of the page out.
static void KeepLayout(Export::CSheetParams& params, bool hasRowForEachLine) {
    params.attributes.Add(TExcelExportOptions::RetainLayout)
        .Set(TExcelExportOptions::CreateCellForEveryLine, hasRowForEachLine)
        .Set(TExcelExportOptions::KeepLines, hasRowForEachLine)
        .Set(TExcelExportOptions::ReduceGrid, !hasRowForEachLine)
        .Remove(TExcelExportOptions::TablesOnly)
        .Add(TExcelExportOptions::WritePagesToWorksheets)
        .Add(TExcelExportOptions::KeepPictures);
    params.format = TExcelExportPageFormat::FormattedText;
    params.runningTitles = TExcelRunningTitleMode::AsNative;
}

Export::CSheetParams BuildSheetParams(const IExcelExportOptions& options, const CExportInputs& inputs,
                                      bool isOldFormat) {
    Export::CSheetParams params;
    params.attributes = options.GetAttributes();
    if (isOldFormat) {
        params.fileFormat = options.GetFileFormat();
        params.attributes.Remove(TExcelExportOptions::KeepPictures);
    }
    params.format = options.GetExportPageFormat();
    params.information = BuildInformation(inputs, *options.GetDocumentMetadataWritingOptions());
    params.runningTitles = options.GetRunningTitleMode();
    params.paperSize = options.GetPaperSize();
    params.backgroundColors = options.GetBackgroundColorMode();
    params.orientation = options.GetOrientation();
    if (options.GetLayoutRetentionMode() != TXLSXLayoutRetentionMode::Default) {
        KeepLayout(params, options.GetLayoutRetentionMode() == TXLSXLayoutRetentionMode::ExactLines);
    }
    params.pictures = {};
    if (params.attributes.Has(TExcelExportOptions::KeepPictures)) {
        params.pictures = BuildPictures(*options.GetPictureOptions(), TDocumentExportFormat::XL_B);
    }
    params.fonts = BuildDocumentFonts(inputs);
    return params;
}

Export::CSlideParams BuildSlideParams(const IPptExportOptions& options, const CExportInputs& inputs) {
    Export::CSlideParams params;
    params.attributes = options.GetAttributes();
    params.writesLinks = HasLinks(inputs);
    params.backgroundColors = options.GetBackgroundColorMode();
    const VObj::CSize size = options.GetPaperSizeOptions()->GetPaperSize();
    if (options.GetPaperSizeOptions()->GetMode() != TPaperSizeExportMode::MaxImageSize && size != VObj::CSize()) {
        params.paper.mode = TPaperSizeExportMode::UserDefined;
        params.paper.size = size;
        // A presentation can't turn some of its slides.
        params.paper.orientation =
            size.width > size.height ? TExportPageOrientation::Landscape : TExportPageOrientation::Portrait;
    }
    params.pictures = {};
    if (params.attributes.Has(TPptExportOptions::KeepPictures)) {
        params.pictures = BuildPictures(*options.GetPictureOptions(), TDocumentExportFormat::Ppt);
    }
    params.information = BuildInformation(inputs, *options.GetDocumentMetadataWritingOptions());
    params.fonts = BuildDocumentFonts(inputs);
    return params;
}

}  // namespace Kavari
