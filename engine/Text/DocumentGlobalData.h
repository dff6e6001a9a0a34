#pragma once

#include <TextLayout/IDocumentGlobalData.h>

namespace TextLayout {

class CStyleCollection final : public IStyleCollection {
public:
    struct CStyles {
        VObj::CArray<CParagraphStyle> paragraphStyles;
        /// Those that are not plain.
        VObj::CArray<CCharacterStyle> characterStyles;

        /// The paragraph styles, the character styles.
        void Serialize(VObj::CArchive& archive, int32_t form);
    };

    /// With the default style alone.
    CStyleCollection();

    int32_t GetCount() const override { return static_cast<int32_t>(styles.paragraphStyles.size()); }
    CParagraphStyle GetAt(int32_t index) const override;
    VObj::COptional<CParagraphStyle> FindParagraphStyle(const VObj::CGuid& id) const override;
    VObj::COptional<CCharacterStyle> FindCharacterStyle(const VObj::CGuid& id) const override;
    VObj::CGuid GetDefaultStyleId() const override;
    VObj::CArray<CCharacterStyle> GetCharacterStyles() const override { return styles.characterStyles; }

    void SetStyleName(int32_t index, VObj::CUnicodeStringView name) override;
    void AddParagraphStyle(CParagraphStyle style) override;
    void AddCharacterStyle(CCharacterStyle style) override;
    void SetStyles(VObj::CArray<CParagraphStyle> paragraphStyles,
                   VObj::CArray<CCharacterStyle> characterStyles) override;

    const CStyles& Get() const noexcept { return styles; }

private:
    CStyles styles;

    bool Has(const VObj::CGuid& id) const { return FindCharacterStyle(id).has_value(); }
};

class CDocumentGlobalData final : public IDocumentGlobalData {
public:
    VObj::CPtr<IStyleCollection> GetStyles() override { return styles; }
    void SetLegacyValue(int64_t value) override { legacyValue = value; }
    int64_t GetLegacyValue() const override { return legacyValue; }
    VObj::CArray<CRunningTitle> GetRunningTitles() const override { return runningTitles; }
    void SetRunningTitles(VObj::CArray<CRunningTitle> titles) override;

    /// Version 1, the legacy value, the styles and, since version 1, the running titles. The version is the form of the
    /// styles.
    void Serialize(VObj::CArchive& archive) override;

private:
    int64_t legacyValue = 0;
    VObj::CArray<CRunningTitle> runningTitles;
    const VObj::CPtr<CStyleCollection> styles = VObj::Make<CStyleCollection>();
};

}  // namespace TextLayout
