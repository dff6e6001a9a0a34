/*
 * Lists the resolution fields for the option kernel and finds the defaults for the kind of picture
 * this object serves.
 */
#include "Options/Export/PdfPictureResolutionOptions.h"

#include "Options/Export/DefaultExportOptions.h"

namespace Kavari {

const COptionTable& CPdfPictureResolutionOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(ResolutionType, resolutionType),
        KAVARI_FIELD(ResolutionValue, resolutionValue),
    };
    static constexpr COptionTable table({.fields = fields});
    return table;
}

const IPdfPictureResolutionOptions* CPdfPictureResolutionOptions::Defaults() const {
    // Calling through the stored member pointer leads each object to its own counterpart among the
    // default picture options.
    return (DefaultExportOptions().GetPdfOptions()->GetPictureOptions()->*getter)();
}

}  // namespace Kavari
