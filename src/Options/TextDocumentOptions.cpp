/*
 * Describes the two stored fields of the text document options, names their defaults and adjusts
 * the attributes of data loaded with version 0.
 */
#include "Options/TextDocumentOptions.h"

#include "Library/DefaultOptions.h"

namespace Kavari {

const COptionTable& CTextDocumentOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(AlternativesQuality, alternativesQuality),
    };
    static constexpr COptionTable table({.fields = fields, .binaryVersion = 2, .namedStoreIsChange = true});
    return table;
}

const ITextDocumentOptions* CTextDocumentOptions::Defaults() const {
    return DefaultDocumentOptions().GetTextDocumentOptions();
}

void CTextDocumentOptions::AfterLoad(int32_t version, EStoredForm) {
    // Adds one flag to the loaded ones and keeps the rest. For other versions a set without the
    // flag stays so.
    if (version == 0) {
        values.attributes.Add(TTextDocumentOptions::RunLexicalAnalysis);
    }
}

}  // namespace Kavari
