#pragma once

#include <Kavari/Array.h>
#include <Kavari/INullableBlockOptions.h>
#include <Kavari/Layout/IBlock.h>
#include <Kavari/Layout/IGraphicParams.h>

namespace Kavari {

/// One character of a barcode's text. Once it is deleted from the text, it belongs to nobody.
class IBarcodeSymbol : public virtual VObj::IObject {
public:
    /// A unit of UTF-16.
    KAVARI_OPTION(char16_t, Character);
    /// From 0 to 100; any other is an internal error.
    KAVARI_OPTION(uint16_t, Confidence);
    KAVARI_OPTION(bool, FirstFlag);
    KAVARI_OPTION(bool, SecondFlag);
    KAVARI_OPTION(bool, ThirdFlag);
};

class IBarcodeText : public IArray<IBarcodeSymbol> {
public:
    virtual void DeleteAt(int32_t index) = 0;
    virtual void DeleteAll() = 0;
    /// Appends an empty symbol.
    virtual IBarcodeSymbol& AddNew() = 0;
};

class IBarcodeBlock : public virtual IBlock {
public:
    KAVARI_OPTION(TBarcodeType, BarcodeType);
    KAVARI_OPTION(TBarcodeSupplementType, SupplementType);

    /// What recognition has read, symbol by symbol.
    virtual IBarcodeText& GetBarcodeText() = 0;
    virtual VObj::CUnicodeString GetText() const = 0;
    /// The end of the text, as long as the type of the supplement says.
    virtual VObj::CUnicodeString GetSupplementText() const = 0;

    // What these mean is known to the component that recognises pages.
    KAVARI_OPTION(uint16_t, BarcodeAttributeA);
    KAVARI_OPTION(uint16_t, BarcodeAttributeB);
    KAVARI_OPTION(bool, BarcodeFlag);

    /// What the block sets for itself, over the options of its document.
    virtual INullableBarcodeBlockOptions& GetBarcodeBlockOptions() = 0;
    virtual IGraphicParams& GetGraphicParams() = 0;
};

}  // namespace Kavari
