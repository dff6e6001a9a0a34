/*
 * Gives the options base class a table with the attributes as its one field, and the layout
 * options of the default document as defaults.
 */
#include "Options/LayoutOptions.h"

#include "Library/DefaultOptions.h"

namespace Kavari {

const COptionTable& CLayoutOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
    };
    static constexpr COptionTable table({.fields = fields, .namedStoreIsChange = true});
    return table;
}

const ILayoutOptions* CLayoutOptions::Defaults() const {
    return DefaultDocumentOptions().GetLayoutOptions();
}

}  // namespace Kavari
