#include "Synthesis/LetterClasses.h"

#include <cmath>

namespace Synthesis {

CLetterClasses::CLetterClasses(const CDocumentFacts& documentFacts, VObj::CArray<CLetterClass> knownClasses)
    : facts(documentFacts), classes(std::move(knownClasses)), classOf(facts.paragraphs.size(), -1) {
    const bool isBodyKnown = !classes.empty();
    VObj::CArray<std::size_t> order;
    for (std::size_t i = 0; i < facts.paragraphs.size(); ++i) {
        if (facts.paragraphs[i].GetSize() > 0) {
            order.push_back(i);
        }
    }
    // Long ones are measured best.
    std::ranges::stable_sort(order, std::ranges::greater(),
                             [&](std::size_t i) { return facts.paragraphs[i].letters.count; });
    bodyWeight = MeasureBodyWeight();
    for (const std::size_t i : order) {
        classOf[i] = Join(facts.paragraphs[i].letters);
        letterCount += facts.paragraphs[i].letters.count;
    }
    if (!isBodyKnown) {
        FindBody();
    }
}

/// The weight that half of all letters don't exceed. A few letters may all be bold, so it isn't beyond that of ordinary
/// faces.
double CLetterClasses::MeasureBodyWeight() const {
    constexpr int64_t fewLetters = 500;
    constexpr double heaviestOrdinary = 0.16;
    VObj::CArray<std::pair<double, int32_t>> weights;
    int64_t all = 0;
    for (const CParagraphFacts& paragraph : facts.paragraphs) {
        if (paragraph.letters.weight > 0) {
            weights.emplace_back(paragraph.letters.weight, paragraph.letters.count);
            all += paragraph.letters.count;
        }
    }
    std::ranges::sort(weights);
    int64_t left = all;
    for (const auto& [weight, count] : weights) {
        left -= 2 * count;
        if (left <= 0) {
            return all < fewLetters ? std::min(weight, heaviestOrdinary) : weight;
        }
    }
    return 0;
}

int32_t CLetterClasses::Join(const CLetterFacts& letters) {
    const bool isInFile = letters.fileSize != 0;
    const bool isBold = isInFile ? letters.isBoldInFile : bodyWeight > 0 && letters.weight > 1.3 * bodyWeight;
    const bool isItalic = isInFile ? letters.isItalicInFile : letters.slant >= 8;
    int32_t nearest = -1;
    double least = 0.07;
    for (std::size_t i = 0; i < classes.size(); ++i) {
        const CLetterClass& known = classes[i];
        const double distance = std::abs(letters.GetSize(known.face) / known.size - 1);
        if (known.isBold == isBold && known.isItalic == isItalic && (!letters.face || known.face == *letters.face) &&
            distance < least) {
            nearest = static_cast<int32_t>(i);
            least = distance;
        }
    }
    if (nearest < 0) {
        nearest = static_cast<int32_t>(classes.size());
        classes.push_back(
            {letters.GetSize(), letters.face.value_or(EFace::Serif), isBold, isItalic, std::nullopt, 0, false});
    }
    classes[static_cast<std::size_t>(nearest)].letterCount += letters.count;
    return nearest;
}

/// That of most letters. A few outside of tables say more than many inside.
void CLetterClasses::FindBody() {
    VObj::CArray<int64_t> counts(classes.size());
    for (std::size_t i = 0; i < classOf.size(); ++i) {
        if (classOf[i] >= 0) {
            const int64_t count = facts.paragraphs[i].letters.count;
            const bool isInTable = facts.TextOf(facts.paragraphs[i]).place != ETextPlace::Flow;
            counts[static_cast<std::size_t>(classOf[i])] += isInTable ? count : 10 * count;
        }
    }
    body = static_cast<int32_t>(std::ranges::max_element(counts) - counts.begin());
}

}  // namespace Synthesis
