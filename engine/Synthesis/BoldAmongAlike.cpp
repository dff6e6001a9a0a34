#include "Synthesis/BoldAmongAlike.h"

#include <TextLayout/Letters.h>

#include <cmath>
#include <map>

namespace Synthesis {

namespace {

struct CParagraphBoldness {
    double boldness = 0;
    std::size_t paragraph = 0;
};
using CBoldnesses = VObj::CArray<CParagraphBoldness>;

/// Those whose letters tell their weight, by size and face.
std::map<std::pair<long, EFace>, CBoldnesses> FindMeasured(const CDocumentFacts& facts, const CLetterClasses& classes) {
    constexpr int32_t enoughLetters = 5;
    std::map<std::pair<long, EFace>, CBoldnesses> found;
    for (std::size_t i = 0; i < facts.paragraphs.size(); ++i) {
        const CParagraphFacts& own = facts.paragraphs[i];
        const double boldness = classes.GetBoldnessOf(i);
        if (boldness > 0 && own.letters.fileSize == 0 && own.letters.count >= enoughLetters &&
            std::ranges::count_if(own.beginning, TextLayout::IsLetter) >= enoughLetters) {
            found[{std::lround(2 * classes.Find(i)->size), classes.Find(i)->face}].push_back({boldness, i});
        }
    }
    return found;
}

double FindMean(const CDocumentFacts& facts, std::span<const CParagraphBoldness> some) {
    double sum = 0;
    double count = 0;
    for (const auto& [boldness, paragraph] : some) {
        sum += boldness * facts.paragraphs[paragraph].letters.count;
        count += facts.paragraphs[paragraph].letters.count;
    }
    return sum / count;
}

/// Where the bold ones begin; the end where all are alike.
std::size_t FindBeginOfBold(const CDocumentFacts& facts, std::span<const CParagraphBoldness> sorted) {
    constexpr std::size_t fewest = 2;
    constexpr double leastGap = 0.2;
    constexpr double leastDifference = 0.3;
    constexpr double lowest = 1.12;
    constexpr double highest = 1.5;
    double widest = leastGap;
    std::size_t begin = sorted.size();
    for (std::size_t i = fewest; i + fewest <= sorted.size(); ++i) {
        const double gap = sorted[i].boldness - sorted[i - 1].boldness;
        const double middle = sorted[i].boldness - gap / 2;
        if (gap > widest && middle > lowest && middle < highest) {
            widest = gap;
            begin = i;
        }
    }
    const bool areTwo = begin < sorted.size() &&
                        FindMean(facts, sorted.subspan(begin)) - FindMean(facts, sorted.first(begin)) > leastDifference;
    return areTwo ? begin : sorted.size();
}

}  // namespace

VObj::CArray<std::size_t> FindBoldAmongAlike(const CDocumentFacts& facts, const CLetterClasses& classes) {
    VObj::CArray<std::size_t> found;
    for (auto& [letters, alike] : FindMeasured(facts, classes)) {
        std::ranges::sort(alike, {}, &CParagraphBoldness::boldness);
        for (std::size_t i = FindBeginOfBold(facts, alike); i < alike.size(); ++i) {
            if (facts.TextOf(facts.paragraphs[alike[i].paragraph]).place != ETextPlace::Cell) {
                found.push_back(alike[i].paragraph);
            }
        }
    }
    return found;
}

}  // namespace Synthesis
