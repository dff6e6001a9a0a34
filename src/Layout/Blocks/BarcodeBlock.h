#pragma once

#include "Layout/BlockImpl.h"
#include "Layout/Blocks/BarcodeText.h"
#include "Layout/GraphicParams.h"
#include "Options/Nullable/NullableBlockOptions.h"

namespace Kavari {

struct CBarcodeBlockFields {
    TBarcodeType barcodeType = TBarcodeType::NotFound;
    TBarcodeSupplementType supplementType = TBarcodeSupplementType::NotFound;
    uint16_t attributeA = 0xFFFF;
    uint16_t attributeB = 0xFFFF;
    bool barcodeFlag = false;
    double reportedValue = 0;
    VObj::CPtr<const Image::IRegion> reportedRegion;

    static constexpr auto GetTable() {
        using F = CBarcodeBlockFields;
        using enum TBlockChangeKind;
        return std::tuple(TBlockField{&F::barcodeType}, TBlockField{&F::supplementType}, TBlockField{&F::attributeA},
                          TBlockField{&F::attributeB}, TBlockField{&F::barcodeFlag},
                          TBlockField{&F::reportedValue, Data, 1}, TBlockField{&F::reportedRegion, Data, 1});
    }
};

class CBarcodeBlock final : public CBlockImpl, public IBarcodeBlock {
    using F = CBarcodeBlockFields;

public:
    static constexpr int32_t Version = 1;

    explicit CBarcodeBlock(const CGuidBasedIdentifier& blockId) : CBlockImpl(TBlockType::Barcode, blockId) {}

    IBarcodeBlock& AsBarcodeBlock() override { return *this; }
    void SerializeKind(VObj::CArchive& archive, EStoredTexts texts) override;

    TBarcodeType GetBarcodeType() const override { return fields->barcodeType; }
    void SetBarcodeType(TBarcodeType type) override { fields.Set(&F::barcodeType, type); }
    TBarcodeSupplementType GetSupplementType() const override { return fields->supplementType; }
    void SetSupplementType(TBarcodeSupplementType type) override { fields.Set(&F::supplementType, type); }
    CBarcodeText& GetBarcodeText() override { return *text; }
    VObj::CUnicodeString GetText() const override { return text->GetText(); }
    VObj::CUnicodeString GetSupplementText() const override;
    uint16_t GetBarcodeAttributeA() const override { return fields->attributeA; }
    void SetBarcodeAttributeA(uint16_t value) override { fields.Set(&F::attributeA, value); }
    uint16_t GetBarcodeAttributeB() const override { return fields->attributeB; }
    void SetBarcodeAttributeB(uint16_t value) override { fields.Set(&F::attributeB, value); }
    bool GetBarcodeFlag() const override { return fields->barcodeFlag; }
    void SetBarcodeFlag(bool value) override { fields.Set(&F::barcodeFlag, value); }
    CBarcodeBlockOptionsCombination& GetBarcodeBlockOptions() override { return *barcodeOptions; }
    CGraphicParams& GetGraphicParams() override { return *graphicParams; }

    // What the component that recognises pages reports besides. A region is copied; null is none.
    double GetReportedValue() const { return fields->reportedValue; }
    void SetReportedValue(double value) { fields.Set(&F::reportedValue, value); }
    const Image::IRegion* GetReportedRegion() const { return fields->reportedRegion.Get(); }
    void SetReportedRegion(const Image::IRegion* region) {
        fields.Set(&F::reportedRegion, region != nullptr ? region->Copy() : nullptr);
    }

private:
    const VObj::CPtr<CGraphicParams> graphicParams = VObj::Make<CGraphicParams>(this);
    const VObj::CPtr<CBarcodeBlockOptionsCombination> barcodeOptions =
        VObj::Make<CBarcodeBlockOptionsCombination>(this);
    TBlockFields<F> fields{this};
    const VObj::CPtr<CBarcodeText> text = VObj::Make<CBarcodeText>(this);
};

}  // namespace Kavari
