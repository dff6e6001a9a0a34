#pragma once

#include <Kavari/Export/IExportFormatOptions.h>

namespace Kavari {

class IXpsExportOptions : public IExportFormatOptions<TXpsExportOptions> {
public:
    KAVARI_OPTION(TXpsExportFileMode, ExportMode);
    virtual IExportPictureOptions* GetPictureOptions() const = 0;
    virtual IPaperSizeExportOptions* GetPaperSizeOptions() const = 0;
    virtual IDocumentMetadataWritingOptions* GetDocumentMetadataWritingOptions() const = 0;
};

}  // namespace Kavari
