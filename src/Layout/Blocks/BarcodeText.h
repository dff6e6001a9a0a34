#pragma once

#include "Layout/BlockFields.h"

#include <Kavari/Layout/IBarcodeBlock.h>

namespace Kavari {

class CBarcodeText;

/// Version 0, character and confidence as 16 bits, a byte for each flag.
struct CBarcodeSymbolFields {
    char16_t character = 0;
    uint16_t confidence = 0;
    bool firstFlag = false;
    bool secondFlag = false;
    bool thirdFlag = false;

    static constexpr std::size_t Size = 8;
    static constexpr uint16_t HighestConfidence = 100;
    void Serialize(VObj::CArchive& archive);
    friend bool operator==(const CBarcodeSymbolFields&, const CBarcodeSymbolFields&) = default;
};

class CBarcodeSymbol final : public IBarcodeSymbol {
    using F = CBarcodeSymbolFields;

public:
    explicit CBarcodeSymbol(CBarcodeText* owningText) : text(owningText) {}

    char16_t GetCharacter() const override { return fields.character; }
    void SetCharacter(char16_t character) override { Set(&F::character, character); }
    uint16_t GetConfidence() const override { return fields.confidence; }
    void SetConfidence(uint16_t confidence) override {
        VObj::Verify(confidence <= F::HighestConfidence);
        Set(&F::confidence, confidence);
    }
    bool GetFirstFlag() const override { return fields.firstFlag; }
    void SetFirstFlag(bool value) override { Set(&F::firstFlag, value); }
    bool GetSecondFlag() const override { return fields.secondFlag; }
    void SetSecondFlag(bool value) override { Set(&F::secondFlag, value); }
    bool GetThirdFlag() const override { return fields.thirdFlag; }
    void SetThirdFlag(bool value) override { Set(&F::thirdFlag, value); }

private:
    friend CBarcodeText;

    /// Null once the symbol is deleted.
    CBarcodeText* text;
    F fields;

    template <class T>
    void Set(T F::*field, T value);
};

/// The symbols of a barcode. It is one thing for listeners and for undo: events keep all symbols.
///
///     version 0
///     count     int32
///     symbols   see `CBarcodeSymbolFields`
class CBarcodeText final : public IBarcodeText, public CBlockFieldsBase {
public:
    using CValues = VObj::CArray<CBarcodeSymbolFields>;

    explicit CBarcodeText(CBlockImpl* block) : CBlockFieldsBase(block) {}
    ~CBarcodeText() override;

    int32_t GetCount() const override { return static_cast<int32_t>(symbols.size()); }
    IBarcodeSymbol* GetAt(int32_t index) const override;
    void DeleteAt(int32_t index) override;
    void DeleteAll() override { SetValues({}); }
    IBarcodeSymbol& AddNew() override;
    void Serialize(VObj::CArchive& archive) override;

    VObj::CUnicodeString GetText() const;
    /// As one change; symbols that stay are the same objects.
    void SetValues(const CValues& values);

private:
    friend CBarcodeSymbol;

    VObj::CArray<VObj::CPtr<CBarcodeSymbol>> symbols;

    CValues GetValues() const;
    void Resize(std::size_t count);
    template <class Action>
    void Change(Action&& action);
};

}  // namespace Kavari
