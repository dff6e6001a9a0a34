#include "Text/DocumentGlobalData.h"

#include <TextLayout/StyleNames.h>

#include <set>

namespace TextLayout {

namespace {

template <class Style>
VObj::COptional<Style> FindStyle(const VObj::CArray<Style>& styles, const VObj::CGuid& id) {
    const auto found = std::ranges::find(styles, id, &Style::id);
    return found != styles.end() ? VObj::COptional<Style>(*found) : std::nullopt;
}

template <class Style>
void SerializeStyles(VObj::CArchive& archive, VObj::CArray<Style>& styles, int32_t form) {
    constexpr std::size_t leastSize = 60;
    styles.resize(archive.SerializeCount(styles.size(), leastSize));
    std::ranges::for_each(styles, [&](Style& style) { style.Serialize(archive, form); });
}

/// Whether all have ids of their own and paragraph styles, and the default style is among them.
bool AreSound(const CStyleCollection::CStyles& styles) {
    std::set<VObj::CGuid> paragraphStyles;
    for (const CParagraphStyle& style : styles.paragraphStyles) {
        paragraphStyles.insert(style.id);
    }
    std::set<VObj::CGuid> all = paragraphStyles;
    for (const CCharacterStyle& style : styles.characterStyles) {
        if (!paragraphStyles.contains(style.paragraphStyle)) {
            return false;
        }
        all.insert(style.id);
    }
    return all.size() == styles.paragraphStyles.size() + styles.characterStyles.size() && !all.contains({}) &&
           paragraphStyles.contains(DefaultStyleId);
}

}  // namespace

void CStyleCollection::CStyles::Serialize(VObj::CArchive& archive, int32_t form) {
    SerializeStyles(archive, paragraphStyles, form);
    SerializeStyles(archive, characterStyles, form);
    archive.Check(AreSound(*this));
}

CStyleCollection::CStyleCollection() {
    CParagraphStyle style;
    style.id = DefaultStyleId;
    style.name = MakeStyleName(1);
    styles.paragraphStyles.push_back(std::move(style));
}

CParagraphStyle CStyleCollection::GetAt(int32_t index) const {
    VObj::Verify(index >= 0 && index < GetCount());
    return styles.paragraphStyles[static_cast<std::size_t>(index)];
}

VObj::COptional<CParagraphStyle> CStyleCollection::FindParagraphStyle(const VObj::CGuid& id) const {
    return FindStyle(styles.paragraphStyles, id);
}

VObj::COptional<CCharacterStyle> CStyleCollection::FindCharacterStyle(const VObj::CGuid& id) const {
    if (const auto plain = FindParagraphStyle(id)) {
        return CCharacterStyle{id, id, plain->params, {}};
    }
    return FindStyle(styles.characterStyles, id);
}

VObj::CGuid CStyleCollection::GetDefaultStyleId() const {
    return DefaultStyleId;
}

void CStyleCollection::SetStyleName(int32_t index, VObj::CUnicodeStringView name) {
    VObj::Verify(index >= 0 && index < GetCount());
    styles.paragraphStyles[static_cast<std::size_t>(index)].name = name;
}

void CStyleCollection::AddParagraphStyle(CParagraphStyle style) {
    VObj::Verify(!style.id.IsNull() && !Has(style.id));
    styles.paragraphStyles.push_back(std::move(style));
}

void CStyleCollection::AddCharacterStyle(CCharacterStyle style) {
    VObj::Verify(!style.id.IsNull() && !Has(style.id) && FindParagraphStyle(style.paragraphStyle));
    styles.characterStyles.push_back(std::move(style));
}

void CStyleCollection::SetStyles(VObj::CArray<CParagraphStyle> paragraphStyles,
                                 VObj::CArray<CCharacterStyle> characterStyles) {
    CStyles changed{std::move(paragraphStyles), std::move(characterStyles)};
    VObj::Verify(AreSound(changed));
    styles = std::move(changed);
}

void CDocumentGlobalData::SetRunningTitles(VObj::CArray<CRunningTitle> titles) {
    titles.resize(std::min(titles.size(), MostRunningTitles));
    runningTitles = std::move(titles);
}

void CDocumentGlobalData::Serialize(VObj::CArchive& archive) {
    const int32_t form = archive.SerializeVersion(CurrentTextForm);
    int64_t value = legacyValue;
    archive.Serialize(value);
    CStyleCollection::CStyles all = styles->Get();
    all.Serialize(archive, form);
    VObj::CArray<CRunningTitle> titles;
    if (form >= 1) {
        titles = runningTitles;
        archive.Serialize(titles);
    }
    if (archive.IsLoading()) {
        legacyValue = value;
        styles->SetStyles(std::move(all.paragraphStyles), std::move(all.characterStyles));
        SetRunningTitles(std::move(titles));
    }
}

}  // namespace TextLayout
