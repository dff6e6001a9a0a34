#include "Options/BarcodeBlockOptions.h"

#include "Library/DefaultOptions.h"

namespace Kavari {

namespace {

/// A stored code page that is not known here would be refused by every copy of the options.
bool ForgetUnknownCodePage(uint32_t& codePage) {
    codePage = Wendeq::CodePages::IsValidId(codePage) ? codePage : 0;
    return true;
}

}  // namespace

const COptionTable& CBarcodeBlockOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(AllowedOrientation, allowedOrientation),
        KAVARI_FIELD(TextCodePage, textCodePage).OnLoad<ForgetUnknownCodePage>(),
        KAVARI_FIELD(AllowedTypes, allowedTypes),
        KAVARI_FIELD(AllowedSupplementTypes, allowedSupplementTypes),
    };
    static constexpr COptionTable table({.fields = fields, .binaryVersion = 2, .signedVersion = 2});
    return table;
}

const IBarcodeBlockOptions* CBarcodeBlockOptions::Defaults() const {
    return DefaultDocumentOptions().GetBarcodeBlockOptions();
}

}  // namespace Kavari
