#pragma once

#include <Kavari/Export/IExportFormatOptions.h>

namespace Kavari {

/// For electronic books: EPUB and FictionBook. All below `FontFormattingMode` concerns EPUB alone; FictionBook knows
/// neither names nor sizes of fonts, so `Full` is as `Restricted` there.
class IEbookExportOptions : public IExportFormatOptions<TEbookExportOptions> {
public:
    virtual IExportPictureOptions* GetPictureOptions() const = 0;
    KAVARI_OPTION(TFontMode, FontFormattingMode);
    /// Makes `Full` of `Restricted`.
    KAVARI_OPTION(bool, SaveFontSizeAndLettering);
    /// Has an effect only where names of fonts are written.
    KAVARI_OPTION(bool, EmbedFont);
    KAVARI_OPTION(TEpubExportVersion, EpubVersion);
    /// Fixed pages exist since version 3, so their book always has that version. They need no fonts: the text lies
    /// unseen over the page's picture.
    KAVARI_OPTION(TEpubExportBookLayoutMode, LayoutMode);
    virtual IDocumentMetadataWritingOptions* GetDocumentMetadataWritingOptions() const = 0;
};

}  // namespace Kavari
