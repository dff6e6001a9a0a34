#include "Export/Params/CommonParams.h"
#include "Export/Params/FormatParams.h"
#include "Export/Params/PictureParamsConverter.h"

#include <Kavari/Export/IDjVuExportOptions.h>
#include <Kavari/Export/IXpsExportOptions.h>

namespace Kavari {

Export::CDjvuParams BuildDjvuParams(const IDjVuExportOptions& options) {
    return {options.GetExportMode(), options.GetMultiLayerMode(),
            BuildPictures(*options.GetPictureOptions(), TDocumentExportFormat::Djvu)};
}

Export::CXpsParams BuildXpsParams(const IXpsExportOptions& options, const CExportInputs& inputs) {
    Export::CXpsParams params;
    params.mode = options.GetExportMode();
    params.pictures = BuildPictures(*options.GetPictureOptions(), TDocumentExportFormat::Xps);
    params.paper = BuildPaper(*options.GetPaperSizeOptions());
    params.information = BuildFullInformation(inputs, *options.GetDocumentMetadataWritingOptions());
    params.fonts = BuildDocumentFonts(inputs);
    return params;
}

}  // namespace Kavari
