#include "Recognition/Texts/TextComparison.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace Recognition {

bool IsWrittenIn(VObj::CUnicodeStringView text, const VObj::CArray<Kavari::CRecognitionLanguage>& languages) {
    const auto known = std::ranges::count_if(text, [&](char16_t letter) {
        return letter < u'A' || std::ranges::any_of(languages, [=](const Kavari::CRecognitionLanguage& language) {
                   return language.alphabet.find(letter) != VObj::CUnicodeString::npos;
               });
    });
    return known * 2 > std::ssize(text);
}

double GetCommonShare(VObj::CUnicodeString first, VObj::CUnicodeString second) {
    const auto isPassedOver = [](char16_t unit) { return unit <= u' ' || unit == u'.' || unit == 0xA0; };
    std::erase_if(first, isPassedOver);
    std::erase_if(second, isPassedOver);
    VObj::CArray<std::size_t> changes(second.size() + 1);
    std::iota(changes.begin(), changes.end(), std::size_t{0});
    for (std::size_t i = 0; i < first.size(); ++i) {
        std::size_t corner = std::exchange(changes[0], i + 1);
        for (std::size_t j = 0; j < second.size(); ++j) {
            const std::size_t replaced = corner + (first[i] != second[j] ? 1 : 0);
            corner = std::exchange(changes[j + 1], std::min({changes[j] + 1, changes[j + 1] + 1, replaced}));
        }
    }
    const std::size_t longest = std::max({first.size(), second.size(), std::size_t{1}});
    return 1 - static_cast<double>(changes.back()) / static_cast<double>(longest);
}

}  // namespace Recognition
