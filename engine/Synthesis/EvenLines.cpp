#include "Synthesis/EvenLines.h"

#include <cmath>
#include <map>

namespace Synthesis {

namespace {

/// One of them may be unknown.
bool MayBeSame(double one, double other, double pixel) {
    constexpr double most = 0.15;
    return one == 0 || other == 0 || (std::abs(one - other) < 1.1 * pixel && std::abs(one / other - 1) < most);
}

bool DifferOnlyInSize(const CLetterClass& one, const CLetterClass& other) {
    return one.face == other.face && one.isBold == other.isBold && one.isItalic == other.isItalic;
}

bool AreAsHigh(const CParagraphFacts& one, const CParagraphFacts& other, double pixel) {
    return MayBeSame(one.letters.heights.small, other.letters.heights.small, pixel) &&
           MayBeSame(one.letters.heights.tall, other.letters.heights.tall, pixel);
}

}  // namespace

void AlignShortLines(const CDocumentFacts& facts, const CLetterClasses& classes, VObj::CArray<int32_t>& classOf) {
    constexpr int32_t many = 40;
    std::map<int32_t, VObj::CArray<std::size_t>> texts;
    for (std::size_t i = 0; i < classOf.size(); ++i) {
        const CParagraphFacts& own = facts.paragraphs[i];
        if (classOf[i] >= 0 && own.letters.fileSize == 0 && facts.TextOf(own).place == ETextPlace::Flow) {
            texts[own.text].push_back(i);
        }
    }
    for (auto& [text, lines] : texts) {
        std::ranges::stable_sort(lines, std::ranges::greater(),
                                 [&](std::size_t i) { return facts.paragraphs[i].letters.count; });
        for (auto own = lines.begin(); own != lines.end(); ++own) {
            const CParagraphFacts& line = facts.paragraphs[*own];
            const double pixel = facts.pages[static_cast<std::size_t>(line.page)].scale;
            const std::span longer(lines.begin(), own);
            const auto isAlike = [&](std::size_t other) { return classOf[other] == classOf[*own]; };
            const auto found = std::ranges::find_if(longer, [&](std::size_t other) {
                return DifferOnlyInSize(*classes.Find(*own), *classes.Find(other)) &&
                       AreAsHigh(line, facts.paragraphs[other], pixel);
            });
            if (line.letters.count < many && found != longer.end() && std::ranges::none_of(longer, isAlike)) {
                classOf[*own] = classOf[*found];
            }
        }
    }
}

}  // namespace Synthesis
