#pragma once

#include <Kavari/IDetectedTextLanguages.h>

#include <VObj/Archive/Archive.h>

namespace Kavari {

class CDetectedTextLanguage final : public IDetectedTextLanguage {
public:
    explicit CDetectedTextLanguage(VObj::CUnicodeStringView languageName = {}, int32_t languageScore = 0)
        : name(languageName), score(languageScore) {}

    const VObj::CUnicodeString& GetLanguageName() const override { return name; }
    int32_t GetScore() const override { return score; }
    void AddScore(int32_t more) noexcept { score += more; }

    /// Version 0, the fields.
    void Serialize(VObj::CArchive& archive) override;

private:
    VObj::CUnicodeString name;
    int32_t score;
};

class CDetectedTextLanguagesStatistics final : public IDetectedTextLanguagesStatistics {
public:
    CDetectedTextLanguagesStatistics() = default;
    /// Scores by the names of languages.
    explicit CDetectedTextLanguagesStatistics(const VObj::CMap<VObj::CUnicodeString, int32_t>& scores);

    int32_t GetCount() const override { return static_cast<int32_t>(languages.size()); }
    const IDetectedTextLanguage* GetAt(int32_t index) const override;
    void AddLanguage(VObj::CUnicodeStringView name, int32_t score) override;
    void AddStatistics(const IDetectedTextLanguagesStatistics& other) override;

    /// Version 0, their number, each language with the name of its class.
    void Serialize(VObj::CArchive& archive) override;

private:
    VObj::CArray<VObj::CPtr<CDetectedTextLanguage>> languages;
};

}  // namespace Kavari
