#pragma once

#include <Morphology/IEngine.h>

#include <VObj/Base/Values.h>

#include <unordered_map>

namespace Kavari {

/// "Kavari.EnumWordForms": the words that the library hands to the morphology engine and the recogniser. A copy is a
/// list of its own.
class CEnumWordForms final : public Morphology::IEnumWordForms {
public:
    void Reset() override { next = 0; }
    bool Next(VObj::CUnicodeString& word, int32_t& weight) override;

    /// An empty word, or a weight outside 1 to 100, is an internal error. The first entry of the word that weighs less
    /// gets the new weight; without one the word is added, also once more.
    void AddWordForm(VObj::CUnicodeStringView word, int32_t weight);
    /// There are as many weights as words, or none: then each word weighs 100.
    void AddWordList(std::span<const VObj::CUnicodeString> words, std::span<const int32_t> weights = {});

    void Serialize(VObj::CArchive& archive) override;

private:
    struct CEntry {
        VObj::CUnicodeString word;
        int32_t weight = 0;

        bool IsValid() const noexcept { return !word.empty() && weight >= 1 && weight <= 100; }
        void Serialize(VObj::CArchive& archive);
    };

    std::size_t next = 0;
    VObj::CArray<CEntry> entries;
    /// Where each word stands in the list. Its weights never increase from one place to the next.
    std::unordered_map<VObj::CUnicodeString, VObj::CArray<std::size_t>> places;
};

}  // namespace Kavari
