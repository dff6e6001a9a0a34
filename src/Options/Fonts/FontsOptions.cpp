/*
 * Lists the plain values of the fonts options and their three nested filters in one constant
 * table, and takes the defaults from the fonts options of the default document options.
 */
#include "Options/Fonts/FontsOptions.h"

#include "Library/DefaultOptions.h"

namespace Kavari {

const COptionTable& CFontsOptions::Table() const {
    // Plain values are entered as fields, the filter objects as children.
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_CHILD(SystemFilter, systemFilter),
        KAVARI_FIELD(UserFolderPath, userFolderPath),
        KAVARI_CHILD(UserFolderFilter, userFolderFilter),
        KAVARI_FIELD(UserCacheOnlyFolderPath, userCacheOnlyFolderPath),
        KAVARI_CHILD(UserCacheOnlyFolderFilter, userCacheOnlyFolderFilter),
    };
    static constexpr COptionTable table({.fields = fields});
    return table;
}

const IFontsOptions* CFontsOptions::Defaults() const {
    return DefaultDocumentOptions().GetFontsOptions();
}

}  // namespace Kavari
