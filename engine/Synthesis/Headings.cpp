#include "Synthesis/Headings.h"

#include <cmath>

namespace Synthesis {

CHeadings::CHeadings(const CDocumentFacts& documentFacts, CLetterClasses& letterClasses,
                     const std::vector<char>& canBeHeading)
    : facts(documentFacts), classes(letterClasses), levels(facts.paragraphs.size()) {
    VObj::CArray<CUse> uses(classes.Get().size());
    std::vector<char> isCandidate(facts.paragraphs.size());
    for (const CPageFacts& page : facts.pages) {
        const CLetterClass& usual = FindUsualOn(page);
        int64_t headingLetters = 0;
        int64_t allLetters = 0;
        for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
            isCandidate[i] = canBeHeading[i] != 0 && LooksLikeHeading(i, usual);
            headingLetters += isCandidate[i] ? facts.paragraphs[i].letters.count : 0;
            allLetters += facts.paragraphs[i].letters.count;
        }
        // A subtitle or a chapter's number belongs to the larger heading beside it.
        const auto isLarger = [&](std::size_t other, std::size_t i) {
            return other >= page.beginParagraph && other < page.endParagraph && isCandidate[other] != 0 &&
                   classes.Find(other)->size > 1.07 * classes.Find(i)->size;
        };
        for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
            if (isCandidate[i]) {
                CUse& use = uses[static_cast<std::size_t>(classes.GetClassOf(i))];
                use.headingLetters += facts.paragraphs[i].letters.count;
                use.standsAboveText = use.standsAboveText ||
                                      (3 * headingLetters < allLetters && !isLarger(i - 1, i) && !isLarger(i + 1, i));
            }
        }
    }
    FindLevels(uses);
    for (std::size_t i = 0; i < levels.size(); ++i) {
        levels[i] = isCandidate[i] ? *classes.Find(i)->level : 0;
    }
}

/// A photographed page may be said to be larger than it was, so its headings are told by its own letters.
const CLetterClass& CHeadings::FindUsualOn(const CPageFacts& page) const {
    VObj::CArray<int64_t> counts(classes.Get().size());
    for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
        if (classes.GetClassOf(i) >= 0) {
            counts[static_cast<std::size_t>(classes.GetClassOf(i))] += facts.paragraphs[i].letters.count;
        }
    }
    const auto most = std::ranges::max_element(counts);
    const CLetterClass& usual = classes.Get()[static_cast<std::size_t>(most - counts.begin())];
    return *most >= 300 && usual.size > classes.GetBody().size ? usual : classes.GetBody();
}

/// Short, and stronger than the usual letters.
/// "1,204" or "92 %", as on tiles. A year may be a heading.
static bool IsFigure(VObj::CUnicodeStringView text) {
    constexpr VObj::CUnicodeStringView digits = u"0123456789";
    return text.find_first_not_of(digits) != text.npos &&
           text.find_first_not_of(u"0123456789.,%+- $\u20AC\u00A3\u00A0\n") == text.npos;
}

bool CHeadings::LooksLikeHeading(std::size_t index, const CLetterClass& usual) const {
    const CParagraphFacts& paragraph = facts.paragraphs[index];
    const CLetterClass* const own = classes.Find(index);
    if (own == nullptr || paragraph.beginning.size() < 3 || IsFigure(paragraph.beginning) ||
        paragraph.lines.size() > (own->size > 1.5 * usual.size ? 3u : 2u)) {
        return false;
    }
    const bool isLarge = own->size > 1.12 * usual.size;
    const bool isStrong =
        own->isBold && !usual.isBold && own->size > 0.95 * usual.size && own->face != EFace::Monospaced;
    const char16_t last = paragraph.ending[1];
    const bool isSentence =
        last == u',' || last == u';' || last == u':' || (last == u'.' && own->size < 1.3 * usual.size);
    return (isLarge || isStrong) && !isSentence;
}

/// Letters that mostly stand in long paragraphs make no headings. Those of a title page or a subtitle have no level of
/// their own.
void CHeadings::FindLevels(const VObj::CArray<CUse>& uses) {
    VObj::CArray<CLetterClass>& all = classes.Get();
    const bool areKnown = std::ranges::any_of(all, [](const CLetterClass& each) { return each.level.value_or(0) > 0; });
    VObj::CArray<std::size_t> ranks;
    for (std::size_t i = 0; i < all.size(); ++i) {
        if (!all[i].level && uses[i].headingLetters * 2 > all[i].letterCount) {
            ranks.push_back(i);
        }
    }
    std::ranges::stable_sort(ranks, std::ranges::greater(),
                             [&](std::size_t i) { return std::pair(all[i].size, all[i].isBold); });
    int32_t level = 1;
    double last = 0;
    for (const std::size_t i : ranks) {
        if (areKnown) {
            all[i].level = FindNearestLevel(all[i].size);
            continue;
        }
        if (last != 0 && all[i].size < last - std::max(0.8, 0.07 * last)) {
            ++level;
            last = 0;
        }
        last = last == 0 && uses[i].standsAboveText ? all[i].size : last;
        all[i].level = std::min(level, 9);
    }
    for (CLetterClass& each : all) {
        each.level = each.level.value_or(0);
    }
}

int32_t CHeadings::FindNearestLevel(double size) const {
    const auto distance = [&](const CLetterClass& known) {
        return known.level.value_or(0) > 0 ? std::abs(known.size - size) : HUGE_VAL;
    };
    return *std::ranges::min_element(classes.Get(), {}, distance)->level;
}

}  // namespace Synthesis
