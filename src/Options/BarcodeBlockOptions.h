#pragma once

#include "OptionKernel/OptionsObject.h"

#include <Kavari/IBarcodeBlockOptions.h>
#include <Kavari/SharedSets.h>

#include <Wendeq/CodePages.h>

namespace Kavari {

struct CBarcodeBlockOptionsValues {
    VObj::CEnumSet<TBarcodeBlockOptions> attributes{TBarcodeBlockOptions::FastDetectionMode};
    VObj::CEnumSet<TBarcodeOrientation> allowedOrientation = GetKnownBarcodeOrientations();
    uint32_t textCodePage = Wendeq::CodePages::GetId(u"Latin");
    VObj::CEnumSet<TBarcodeType> allowedTypes = GetKnownBarcodeTypes();
    VObj::CEnumSet<TBarcodeSupplementType> allowedSupplementTypes = VObj::CEnumSet<TBarcodeSupplementType>::All();
};

/// "Kavari.BarcodeBlockOptions"
class CBarcodeBlockOptions final : public TOptions<IBarcodeBlockOptions, CBarcodeBlockOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(AllowedOrientation, allowedOrientation)
    KAVARI_CHECKED_OPTION_FIELD(TextCodePage, textCodePage, value == 0 || Wendeq::CodePages::IsValidId(value))
    KAVARI_OPTION_FIELD(AllowedTypes, allowedTypes)
    KAVARI_OPTION_FIELD(AllowedSupplementTypes, allowedSupplementTypes)

private:
    const COptionTable& Table() const override;
    const IBarcodeBlockOptions* Defaults() const override;
};

}  // namespace Kavari
