#pragma once

#include "Options/Export/DocumentMetadataWritingOptions.h"
#include "Options/Export/ExportPictureOptions.h"

#include <Kavari/Export/IEbookExportOptions.h>

namespace Kavari {

struct CEbookExportOptionsValues {
    VObj::CEnumSet<TEbookExportOptions> attributes{TEbookExportOptions::KeepPictures};
    TFontMode fontFormattingMode = TFontMode::Plain;
    bool saveFontSizeAndLettering = false;
    bool embedFont = false;
    TEpubExportVersion epubVersion = TEpubExportVersion::Ver201;
    TEpubExportBookLayoutMode layoutMode = TEpubExportBookLayoutMode::Reflowable;
};

/// "Kavari.EbookExportOptions"
class CEbookExportOptions final : public TOptions<IEbookExportOptions, CEbookExportOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    IExportPictureOptions* GetPictureOptions() const override { return pictureOptions.Get(); }
    KAVARI_OPTION_FIELD(FontFormattingMode, fontFormattingMode)
    KAVARI_OPTION_FIELD(SaveFontSizeAndLettering, saveFontSizeAndLettering)
    KAVARI_OPTION_FIELD(EmbedFont, embedFont)
    KAVARI_OPTION_FIELD(EpubVersion, epubVersion)
    KAVARI_OPTION_FIELD(LayoutMode, layoutMode)
    IDocumentMetadataWritingOptions* GetDocumentMetadataWritingOptions() const override { return metadata.Get(); }

    bool NeedsLogicalStructure() const override { return true; }

private:
    VObj::CPtr<CExportPictureOptions> pictureOptions =
        VObj::Make<CExportPictureOptions>(this, TDocumentExportFormat::Ebook);
    VObj::CPtr<CDocumentMetadataWritingOptions> metadata =
        VObj::Make<CDocumentMetadataWritingOptions>(GetNotifyParent(), TDocumentExportFormat::Ebook);

    const COptionTable& Table() const override;
    const IEbookExportOptions* Defaults() const override;
};

}  // namespace Kavari
