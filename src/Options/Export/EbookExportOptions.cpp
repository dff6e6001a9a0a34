#include "Options/Export/EbookExportOptions.h"

#include "Options/Export/DefaultExportOptions.h"

namespace Kavari {

const COptionTable& CEbookExportOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(FontFormattingMode, fontFormattingMode).Item(u"fontFormat"),
        KAVARI_FIELD(SaveFontSizeAndLettering, saveFontSizeAndLettering).Item(u"saveFontSize"),
        KAVARI_FIELD(EmbedFont, embedFont).Item(u"embedFonts"),
        KAVARI_FIELD(EpubVersion, epubVersion),
        KAVARI_CHILD(PictureOptions, pictureOptions).Test(EDefaultTest::Nothing),
        KAVARI_CHILD(DocumentMetadataWritingOptions, metadata).Item(u"metadata").Test(EDefaultTest::Nothing),
        KAVARI_FIELD(LayoutMode, layoutMode).SinceBinary(1),
    };
    static constexpr COptionTable table({.fields = fields, .binaryVersion = 1, .namedVersion = 0, .resetBelow = 1});
    return table;
}

const IEbookExportOptions* CEbookExportOptions::Defaults() const {
    return DefaultExportOptions().GetEbookOptions();
}

}  // namespace Kavari
