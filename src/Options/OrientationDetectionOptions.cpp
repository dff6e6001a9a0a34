/*
 * Describes the two orientation fields, attributes and mode, in a static table that the shared
 * option code walks to copy, compare, reset, load and store them.
 */
#include "Options/OrientationDetectionOptions.h"

#include "Library/DefaultOptions.h"

namespace Kavari {

const COptionTable& COrientationDetectionOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(Mode, mode),
    };
    static constexpr COptionTable table({.fields = fields});
    return table;
}

const IOrientationDetectionOptions* COrientationDetectionOptions::Defaults() const {
    return DefaultDocumentOptions().GetOrientationOptions();
}

}  // namespace Kavari
