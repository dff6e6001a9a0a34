#include "Options/BusinessCardSynthesisOptions.h"

#include "Library/DefaultOptions.h"

namespace Kavari {

const COptionTable& CBusinessCardSynthesisOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_LANGUAGE_FIELD(language),
    };
    static constexpr COptionTable table({.fields = fields});
    return table;
}

const IBusinessCardSynthesisOptions* CBusinessCardSynthesisOptions::Defaults() const {
    return DefaultDocumentOptions().GetBusinessCardSynthesisOptions();
}

}  // namespace Kavari
