/// The stored form:
///
///     entry count   int32
///     for each entry
///         word      string, not empty
///         weight    int32, 1 to 100

#include "Options/UserFiles/EnumWordForms.h"

#include <VObj/Archive/Archive.h>

#include <algorithm>

namespace Kavari {

void CEnumWordForms::CEntry::Serialize(VObj::CArchive& archive) {
    archive.Serialize(word, weight);
    archive.Check(IsValid());
}

bool CEnumWordForms::Next(VObj::CUnicodeString& word, int32_t& weight) {
    if (next == entries.size()) {
        return false;
    }
    word = entries[next].word;
    weight = entries[next].weight;
    ++next;
    return true;
}

void CEnumWordForms::AddWordForm(VObj::CUnicodeStringView word, int32_t weight) {
    CEntry added{VObj::CUnicodeString(word), weight};
    VObj::Verify(added.IsValid());
    VObj::CArray<std::size_t>& held = places[added.word];
    const auto lighter =
        std::ranges::partition_point(held, [&](std::size_t place) { return entries[place].weight >= weight; });
    if (lighter != held.end()) {
        entries[*lighter].weight = weight;
    } else {
        held.push_back(entries.size());
        entries.push_back(std::move(added));
    }
}

void CEnumWordForms::AddWordList(std::span<const VObj::CUnicodeString> words, std::span<const int32_t> weights) {
    VObj::Verify(weights.empty() || weights.size() == words.size());
    for (std::size_t i = 0; i < words.size(); ++i) {
        AddWordForm(words[i], weights.empty() ? 100 : weights[i]);
    }
}

void CEnumWordForms::Serialize(VObj::CArchive& archive) {
    if (archive.IsStoring()) {
        archive.Serialize(entries);
        return;
    }
    CEnumWordForms loaded;
    for (const CEntry& entry : archive.Load<VObj::CArray<CEntry>>()) {
        loaded.AddWordForm(entry.word, entry.weight);
    }
    *this = std::move(loaded);
}

}  // namespace Kavari
