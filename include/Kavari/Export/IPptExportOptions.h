#pragma once

#include <Kavari/Export/IExportFormatOptions.h>

namespace Kavari {

/// Without `KeepLines` texts break at the edges of their boxes; `WrapTextInBlock` breaks kept lines and lone ones, too.
/// The background of texts goes with their colours, so it needs `KeepTextColor`. `MinPaperSize` has no effect.
class IPptExportOptions : public IExportFormatOptions<TPptExportOptions> {
public:
    KAVARI_OPTION(TBackgroundColorMode, BackgroundColorMode);
    virtual IExportPictureOptions* GetPictureOptions() const = 0;
    virtual IPaperSizeExportOptions* GetPaperSizeOptions() const = 0;
    virtual IDocumentMetadataWritingOptions* GetDocumentMetadataWritingOptions() const = 0;
};

}  // namespace Kavari
