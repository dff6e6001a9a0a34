#pragma once

#include <TextLayout/IDocumentGlobalData.h>

namespace TextLayout {

class CStyleCollection final : public IStyleCollection {
public:
    /// With the default style alone.
    CStyleCollection();

    int32_t GetCount() const override { return static_cast<int32_t>(paragraphStyles.size()); }
    CParagraphStyle GetAt(int32_t index) const override;
    VObj::COptional<CParagraphStyle> FindParagraphStyle(const VObj::CGuid& id) const override;
    VObj::COptional<CCharacterStyle> FindCharacterStyle(const VObj::CGuid& id) const override;
    VObj::CGuid GetDefaultStyleId() const override;

    void SetStyleName(int32_t index, VObj::CUnicodeStringView name) override;
    void AddParagraphStyle(CParagraphStyle style) override;
    void AddCharacterStyle(CCharacterStyle style) override;

    /// The paragraph styles, the character styles. One that is refused leaves the collection as it was.
    void Serialize(VObj::CArchive& archive) override;

private:
    VObj::CArray<CParagraphStyle> paragraphStyles;
    /// Those that are not plain.
    VObj::CArray<CCharacterStyle> characterStyles;

    bool Has(const VObj::CGuid& id) const { return FindCharacterStyle(id).has_value(); }
    bool CanAdd(const CCharacterStyle& style) const;
};

class CDocumentGlobalData final : public IDocumentGlobalData {
public:
    VObj::CPtr<IStyleCollection> GetStyles() override { return styles; }
    void SetLegacyValue(int64_t value) override { legacyValue = value; }
    int64_t GetLegacyValue() const override { return legacyValue; }

    /// Version 0, the legacy value, the styles.
    void Serialize(VObj::CArchive& archive) override;

private:
    int64_t legacyValue = 0;
    const VObj::CPtr<CStyleCollection> styles = VObj::Make<CStyleCollection>();
};

}  // namespace TextLayout
