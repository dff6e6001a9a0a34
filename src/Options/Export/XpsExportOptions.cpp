/*
 * Describes the XPS export options to the option kernel and finds their defaults.
 */
#include "Options/Export/XpsExportOptions.h"

#include "Options/Export/DefaultExportOptions.h"

namespace Kavari {

const COptionTable& CXpsExportOptions::Table() const {
    // Names given with Item belong to the stored form: the member exportMode is stored as xpsMode,
    // so renaming the member leaves existing data readable.
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(ExportMode, exportMode).Item(u"xpsMode"),
        KAVARI_CHILD(PictureOptions, pictureOptions),
        KAVARI_CHILD(PaperSizeOptions, paperSizeOptions),
        KAVARI_CHILD(DocumentMetadataWritingOptions, metadata).Item(u"metadata"),
    };
    static constexpr COptionTable table({.fields = fields});
    return table;
}

const IXpsExportOptions* CXpsExportOptions::Defaults() const {
    return DefaultExportOptions().GetXpsOptions();
}

}  // namespace Kavari
