#pragma once

#include <Kavari/OptionEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

/// What is looked for in barcode blocks, and how it is read. The codes of postal services, `Patch`, `Industrial25`,
/// `IATA25` and `Matrix25` can't be read, so `EnableRoyalMailChecksumPrint` has no effect, nor has
/// `UseFinderLaunchCriteria`. `EncodeBinaryDataAsText` writes bytes that are no text as hexadecimal digits.
class IBarcodeBlockOptions : public IOptionsBase<TBarcodeBlockOptions> {
public:
    KAVARI_OPTION(VObj::CEnumSet<TBarcodeOrientation>, AllowedOrientation);
    /// 0, or a code page that the language library knows; any other is an internal error.
    KAVARI_OPTION(uint32_t, TextCodePage);
    KAVARI_OPTION(VObj::CEnumSet<TBarcodeType>, AllowedTypes);
    KAVARI_OPTION(VObj::CEnumSet<TBarcodeSupplementType>, AllowedSupplementTypes);

    virtual void CopyFrom(const IBarcodeBlockOptions& other) = 0;
};

}  // namespace Kavari
