#pragma once

#include <Kavari/Export/IExportFormatOptions.h>

namespace Kavari {

class IPptExportOptions : public IExportFormatOptions<TPptExportOptions> {
public:
    KAVARI_OPTION(TBackgroundColorMode, BackgroundColorMode);
    virtual IExportPictureOptions* GetPictureOptions() const = 0;
    virtual IPaperSizeExportOptions* GetPaperSizeOptions() const = 0;
    virtual IDocumentMetadataWritingOptions* GetDocumentMetadataWritingOptions() const = 0;
};

}  // namespace Kavari
