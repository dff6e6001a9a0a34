#include "Options/Export/DjVuExportOptions.h"

#include "Options/Export/DefaultExportOptions.h"

namespace Kavari {

const COptionTable& CDjVuExportOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(ExportMode, exportMode).Item(u"djvuMode"),
        KAVARI_FIELD(TextCoordinatesParticularity, textCoordinatesParticularity).Item(u"textParticularity"),
        KAVARI_FIELD(MultiLayerMode, multiLayerMode).Item(u"layerMode"),
        KAVARI_CHILD(PictureOptions, pictureOptions),
    };
    static constexpr COptionTable table({.fields = fields});
    return table;
}

const IDjVuExportOptions* CDjVuExportOptions::Defaults() const {
    return DefaultExportOptions().GetDjVuOptions();
}

}  // namespace Kavari
