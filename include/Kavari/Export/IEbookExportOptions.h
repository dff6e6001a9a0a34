#pragma once

#include <Kavari/Export/IExportFormatOptions.h>

namespace Kavari {

/// For electronic books, EPUB among them.
class IEbookExportOptions : public IExportFormatOptions<TEbookExportOptions> {
public:
    virtual IExportPictureOptions* GetPictureOptions() const = 0;
    KAVARI_OPTION(TFontMode, FontFormattingMode);
    KAVARI_OPTION(bool, SaveFontSizeAndLettering);
    KAVARI_OPTION(bool, EmbedFont);
    KAVARI_OPTION(TEpubExportVersion, EpubVersion);
    KAVARI_OPTION(TEpubExportBookLayoutMode, LayoutMode);
    virtual IDocumentMetadataWritingOptions* GetDocumentMetadataWritingOptions() const = 0;
};

}  // namespace Kavari
