#include "Synthesis/Headings.h"

#include <cmath>

namespace Synthesis {

CHeadings::CHeadings(const CDocumentFacts& documentFacts, CLetterClasses& letterClasses,
                     const std::vector<char>& canBeHeading)
    : facts(documentFacts), classes(letterClasses), levels(facts.paragraphs.size()), uses(classes.Get().size()) {
    std::vector<char> isCandidate(facts.paragraphs.size());
    for (const CPageFacts& page : facts.pages) {
        const CLetterClass& usual = FindUsualOn(page);
        int64_t headingLetters = 0;
        int64_t allLetters = 0;
        double largestAbove = 0;
        for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
            const int64_t count = facts.paragraphs[i].letters.count;
            allLetters += count;
            if (canBeHeading[i] == 0) {
                largestAbove = 0;
                continue;
            }
            CUse& use = UseOf(i);
            use.letters += count;
            isCandidate[i] = LooksLikeHeading(i, usual);
            if (isCandidate[i] == 0) {
                largestAbove = 0;
                continue;
            }
            headingLetters += count;
            use.first = use.count == 0 ? i : use.first;
            ++use.count;
            use.headingLetters += count;
            const bool isAboveText = i + 1 < page.endParagraph && facts.paragraphs[i + 1].lines.size() > 1;
            use.isTitle = use.isTitle || isAboveText || largestAbove <= 1.07 * classes.Find(i)->size;
            largestAbove = std::max(largestAbove, classes.Find(i)->size);
        }
        hasText.push_back(3 * headingLetters < allLetters);
    }
    FindLevels(isCandidate);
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

/// "1,204" or "92 %", as on tiles. A year may be a heading.
static bool IsFigure(VObj::CUnicodeStringView text) {
    constexpr VObj::CUnicodeStringView digits = u"0123456789";
    return text.find_first_not_of(digits) != text.npos &&
           text.find_first_not_of(u"0123456789.,%+- $\u20AC\u00A3\u00A0\n") == text.npos;
}

/// Short, and stronger than the usual letters.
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
    const bool isSentence = last == u',' || last == u';' || last == u':' ||
                            (last == u'.' && (own->size < 1.3 * usual.size || paragraph.lines.size() > 1));
    const bool isAddress = paragraph.beginning.find(u'@') != paragraph.beginning.npos;
    return (isLarge || isStrong) && !isSentence && !isAddress;
}

/// Whether headings in letters of one class have others below them: larger ones, or those that a file sets otherwise
/// and that come first.
bool CHeadings::Outranks(std::size_t one, std::size_t other) const {
    const CLetterClass& own = classes.Get()[one];
    const CLetterClass& its = classes.Get()[other];
    const double nearly = std::max(0.8, 0.07 * std::max(own.size, its.size));
    const bool isOtherLook = (own.isBold != its.isBold || own.isItalic != its.isItalic) && uses[one].count > 1 &&
                             uses[other].count > 1 && facts.paragraphs[uses[one].first].letters.fileSize != 0;
    return own.size > its.size + nearly ||
           (isOtherLook && own.size > its.size - nearly && uses[one].first < uses[other].first);
}

/// As in a table of contents: a heading belongs to the last one that outranks it. Title pages say nothing of that, nor
/// does the number of a chapter above its title.
void CHeadings::FindDepths(const std::vector<char>& isHeading) {
    VObj::CArray<std::size_t> above;
    for (std::size_t i = 0; i < isHeading.size(); ++i) {
        if (isHeading[i] == 0 || !hasText[static_cast<std::size_t>(facts.paragraphs[i].page)]) {
            continue;
        }
        const auto own = static_cast<std::size_t>(classes.GetClassOf(i));
        if (i + 1 < isHeading.size() && isHeading[i + 1] != 0 &&
            Outranks(static_cast<std::size_t>(classes.GetClassOf(i + 1)), own)) {
            continue;
        }
        while (!above.empty() && !Outranks(above.back(), own)) {
            above.pop_back();
        }
        above.push_back(own);
        uses[own].depth = std::max(uses[own].depth, static_cast<int32_t>(above.size()));
    }
}

void CHeadings::FindLevels(std::vector<char>& isCandidate) {
    VObj::CArray<CLetterClass>& all = classes.Get();
    const bool areKnown = std::ranges::any_of(all, [](const CLetterClass& each) { return each.level.value_or(0) > 0; });
    for (std::size_t i = 0; i < isCandidate.size(); ++i) {
        isCandidate[i] = isCandidate[i] != 0 && (classes.Find(i)->level || UseOf(i).MakesHeadings());
    }
    FindDepths(isCandidate);
    const auto isBelowOthers = [&](std::size_t i) {
        for (std::size_t other = 0; other < all.size(); ++other) {
            if (uses[other].depth > 0 && Outranks(other, i)) {
                return true;
            }
        }
        return false;
    };
    for (std::size_t i = 0; i < all.size(); ++i) {
        if (!all[i].level && uses[i].MakesHeadings()) {
            const int32_t least = uses[i].depth > 0 && isBelowOthers(i) ? 2 : 1;
            all[i].level = areKnown ? FindNearestLevel(all[i].size) : std::clamp(uses[i].depth, least, 9);
        }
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
