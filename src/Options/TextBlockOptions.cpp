/*
 * Lists the stored fields of the text block options and takes their defaults from the default
 * document options; an attribute set in the V1 form is converted before it reaches the setter.
 */
#include "Options/TextBlockOptions.h"

#include "Library/DefaultOptions.h"
#include "Options/OldVersions/OldVersions.h"

namespace Kavari {

namespace {

void TakeOldTextBlockAttributes(ITextBlockOptions& options, VObj::CEnumSet<OldVersions::TTextBlockOptionsV1> old) {
    options.SetAttributes(Convert(old));
}

}  // namespace

const COptionTable& CTextBlockOptions::Table() const {
    // The last row has no member in the values struct behind it: it describes an int32_t field
    // that is no longer an option.
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes).Old<TakeOldTextBlockAttributes>(2),
        KAVARI_FIELD(SkewCorrectionMode, skewCorrectionMode).Item(u"skewMode"),
        KAVARI_FIELD(AllowedParagraphTypes, allowedParagraphTypes).Item(u"paragraphTypes"),
        CFields::Dropped<int32_t>(0, 3),  // the kind of a business card's field
    };
    static constexpr COptionTable table(
        {.fields = fields, .binaryVersion = 3, .signedVersion = 3, .namedStoreIsChange = true});
    return table;
}

const ITextBlockOptions* CTextBlockOptions::Defaults() const {
    return DefaultDocumentOptions().GetTextBlockOptions();
}

}  // namespace Kavari
