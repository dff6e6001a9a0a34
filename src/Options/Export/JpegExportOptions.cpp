/*
 * Describes the two JPEG export fields to the option base class, giving jpegQuality the item name
 * "quality", and finds their defaults in the shared default export options.
 */
#include "Options/Export/JpegExportOptions.h"

#include "Options/Export/DefaultExportOptions.h"

namespace Kavari {

const COptionTable& CJpegExportOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(JpegQuality, jpegQuality).Item(u"quality"),
    };
    static constexpr COptionTable table({.fields = fields});
    return table;
}

const IJpegExportOptions* CJpegExportOptions::Defaults() const {
    return DefaultExportOptions().GetJpegOptions();
}

}  // namespace Kavari
