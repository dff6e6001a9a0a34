/*
 * Describes the PPT export options to the option kernel, both plain fields and child objects, and
 * finds their defaults.
 */
#include "Options/Export/PptExportOptions.h"

#include "Options/Export/DefaultExportOptions.h"

namespace Kavari {

const COptionTable& CPptExportOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_CHILD(PictureOptions, pictureOptions).Key(u"pictureOptions"),
        KAVARI_FIELD(BackgroundColorMode, backgroundColorMode),
        KAVARI_CHILD(PaperSizeOptions, paperSizeOptions).Key(u"paperSizeOptions"),
        KAVARI_CHILD(DocumentMetadataWritingOptions, metadata).Key(u"metadata"),
    };
    // The binary form is at version 1 and the named form at 0, so a change to one stored form
    // doesn't have to raise the number of the other.
    static constexpr COptionTable table({.fields = fields, .binaryVersion = 1, .namedVersion = 0, .resetBelow = 1});
    return table;
}

const IPptExportOptions* CPptExportOptions::Defaults() const {
    return DefaultExportOptions().GetPptOptions();
}

}  // namespace Kavari
