#pragma once

#include <Kavari/Export/IExportFormatOptions.h>

namespace Kavari {

/// Of the paper's options the least size has no effect, and of those for metadata the names of programs.
class IXpsExportOptions : public IExportFormatOptions<TXpsExportOptions> {
public:
    KAVARI_OPTION(TXpsExportFileMode, ExportMode);
    virtual IExportPictureOptions* GetPictureOptions() const = 0;
    virtual IPaperSizeExportOptions* GetPaperSizeOptions() const = 0;
    virtual IDocumentMetadataWritingOptions* GetDocumentMetadataWritingOptions() const = 0;
};

}  // namespace Kavari
