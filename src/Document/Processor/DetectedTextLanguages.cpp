#include "Document/Processor/DetectedTextLanguages.h"

#include <algorithm>

namespace Kavari {

namespace {

int32_t ScoreOf(const VObj::CPtr<CDetectedTextLanguage>& language) {
    return language->GetScore();
}

}  // namespace

void CDetectedTextLanguage::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    archive.Serialize(name, score);
}

CDetectedTextLanguagesStatistics::CDetectedTextLanguagesStatistics(
    const VObj::CMap<VObj::CUnicodeString, int32_t>& scores) {
    for (const auto& [name, score] : scores) {
        languages.push_back(VObj::Make<CDetectedTextLanguage>(name, score));
    }
    std::ranges::stable_sort(languages, std::ranges::greater(), ScoreOf);
}

const IDetectedTextLanguage* CDetectedTextLanguagesStatistics::GetAt(int32_t index) const {
    VObj::Verify(index >= 0 && index < GetCount());
    return languages[static_cast<std::size_t>(index)].Get();
}

void CDetectedTextLanguagesStatistics::AddLanguage(VObj::CUnicodeStringView name, int32_t score) {
    const auto known = std::ranges::find_if(
        languages, [&](const auto& language) { return VObj::CUnicodeStringView(language->GetLanguageName()) == name; });
    if (known != languages.end()) {
        (*known)->AddScore(score);
        return;
    }
    const auto next = std::ranges::find_if(languages, [&](const auto& other) { return other->GetScore() < score; });
    languages.insert(next, VObj::Make<CDetectedTextLanguage>(name, score));
}

/// Of equal scores, those of the other one come first.
void CDetectedTextLanguagesStatistics::AddStatistics(const IDetectedTextLanguagesStatistics& other) {
    VObj::CArray<VObj::CPtr<CDetectedTextLanguage>> added;
    for (int32_t i = 0; i < other.GetCount(); ++i) {
        const IDetectedTextLanguage& language = *other.GetAt(i);
        added.push_back(VObj::Make<CDetectedTextLanguage>(language.GetLanguageName(), language.GetScore()));
    }
    VObj::CArray<VObj::CPtr<CDetectedTextLanguage>> merged;
    std::ranges::merge(added, languages, std::back_inserter(merged), std::ranges::greater(), ScoreOf, ScoreOf);
    languages = std::move(merged);
}

void CDetectedTextLanguagesStatistics::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    auto exchanged = languages;
    archive.Serialize(exchanged);
    archive.Check(std::ranges::all_of(exchanged, [](const auto& language) { return language != nullptr; }));
    languages = std::move(exchanged);
}

}  // namespace Kavari
