/*
 * Describes the JSON export fields to the option base class, with version 2 for their binary form,
 * and finds their defaults in the shared default export options.
 */
#include "Options/Export/JsonExportOptions.h"

#include "Options/Export/DefaultExportOptions.h"

namespace Kavari {

const COptionTable& CJsonExportOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(FileProducer, fileProducer),
        KAVARI_FIELD(FileVersion, fileVersion),
    };
    static constexpr COptionTable table({.fields = fields, .binaryVersion = 2});
    return table;
}

const IJsonExportOptions* CJsonExportOptions::Defaults() const {
    return DefaultExportOptions().GetJsonOptions();
}

}  // namespace Kavari
