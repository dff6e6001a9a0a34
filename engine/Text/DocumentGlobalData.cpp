#include "Text/DocumentGlobalData.h"

#include "Text/DefaultStyle.h"

namespace TextLayout {

namespace {

template <class Style>
VObj::COptional<Style> FindStyle(const VObj::CArray<Style>& styles, const VObj::CGuid& id) {
    const auto found = std::ranges::find(styles, id, &Style::id);
    return found != styles.end() ? VObj::COptional<Style>(*found) : std::nullopt;
}

}  // namespace

CStyleCollection::CStyleCollection() {
    CParagraphStyle style;
    style.id = DefaultStyleId;
    style.name = DefaultStyleId.UnicodeStr() + u"|1";
    paragraphStyles.push_back(std::move(style));
}

CParagraphStyle CStyleCollection::GetAt(int32_t index) const {
    VObj::Verify(index >= 0 && index < GetCount());
    return paragraphStyles[static_cast<std::size_t>(index)];
}

VObj::COptional<CParagraphStyle> CStyleCollection::FindParagraphStyle(const VObj::CGuid& id) const {
    return FindStyle(paragraphStyles, id);
}

VObj::COptional<CCharacterStyle> CStyleCollection::FindCharacterStyle(const VObj::CGuid& id) const {
    if (const auto plain = FindParagraphStyle(id)) {
        return CCharacterStyle{id, id, plain->params, {}};
    }
    return FindStyle(characterStyles, id);
}

VObj::CGuid CStyleCollection::GetDefaultStyleId() const {
    return DefaultStyleId;
}

void CStyleCollection::SetStyleName(int32_t index, VObj::CUnicodeStringView name) {
    VObj::Verify(index >= 0 && index < GetCount());
    paragraphStyles[static_cast<std::size_t>(index)].name = name;
}

void CStyleCollection::AddParagraphStyle(CParagraphStyle style) {
    VObj::Verify(!style.id.IsNull() && !Has(style.id));
    paragraphStyles.push_back(std::move(style));
}

bool CStyleCollection::CanAdd(const CCharacterStyle& style) const {
    return !style.id.IsNull() && !Has(style.id) && FindParagraphStyle(style.paragraphStyle);
}

void CStyleCollection::AddCharacterStyle(CCharacterStyle style) {
    VObj::Verify(CanAdd(style));
    characterStyles.push_back(std::move(style));
}

void CStyleCollection::Serialize(VObj::CArchive& archive) {
    if (archive.IsStoring()) {
        archive.Serialize(paragraphStyles, characterStyles);
        return;
    }
    const auto loadedParagraphStyles = archive.Load<VObj::CArray<CParagraphStyle>>();
    const auto loadedCharacterStyles = archive.Load<VObj::CArray<CCharacterStyle>>();
    CStyleCollection loaded;
    loaded.paragraphStyles.clear();
    for (const CParagraphStyle& style : loadedParagraphStyles) {
        archive.Check(!style.id.IsNull() && !loaded.Has(style.id));
        loaded.paragraphStyles.push_back(style);
    }
    for (const CCharacterStyle& style : loadedCharacterStyles) {
        archive.Check(loaded.CanAdd(style));
        loaded.characterStyles.push_back(style);
    }
    archive.Check(loaded.Has(DefaultStyleId));
    paragraphStyles = std::move(loaded.paragraphStyles);
    characterStyles = std::move(loaded.characterStyles);
}

void CDocumentGlobalData::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    int64_t value = legacyValue;
    archive.Serialize(value, *styles);
    legacyValue = value;
}

}  // namespace TextLayout
