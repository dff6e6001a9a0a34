/// Long word lists, against the plainest way to hold them.

#include "Bench.h"
#include "Options/UserFiles/EnumWordForms.h"

namespace {

const Bench::CSubject wordForms("words", [] {
    constexpr int count = 100'000;
    const auto race = [](const VObj::CArray<VObj::CUnicodeString>& words) {
        return Bench::Race(
            5, count, [&](int) { VObj::Make<Kavari::CEnumWordForms>()->AddWordList(words); },
            [&](int) {
                std::unordered_map<VObj::CUnicodeString, int32_t> weights;
                for (const VObj::CUnicodeString& word : words) {
                    weights[word] = 100;
                }
            });
    };
    VObj::CArray<VObj::CUnicodeString> words(count, u"word");
    Bench::Report("Add the same word again and again, against a map", race(words), 10);
    for (int i = 0; i < count; ++i) {
        words[static_cast<std::size_t>(i)] += VObj::UnicodeStr(i);
    }
    Bench::Report("Add 100,000 words, against a map", race(words), 10);
});

}  // namespace
