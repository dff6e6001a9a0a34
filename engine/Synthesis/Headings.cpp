#include "Synthesis/Headings.h"

#include "Synthesis/HeadingWords.h"
#include "Synthesis/LinesAboveTexts.h"

#include <TextLayout/Letters.h>

#include <cmath>
#include <map>

namespace Synthesis {

CHeadings::CHeadings(const CDocumentFacts& documentFacts, const CLetterClasses& letterClasses,
                     const std::vector<char>& canBeHeading)
    : facts(documentFacts),
      classes(letterClasses),
      levels(facts.paragraphs.size()),
      uses(8 * classes.Get().size()),
      isSetApart(facts.paragraphs.size()),
      isInCapitals(facts.paragraphs.size()),
      isColored(facts.paragraphs.size()) {
    std::ranges::transform(facts.paragraphs, isInCapitals.begin(),
                           [](const CParagraphFacts& each) { return IsInCapitals(each.beginning); });
    FindColored();
    std::vector<char> isCandidate(facts.paragraphs.size());
    std::vector<char> isPossible = canBeHeading;
    for (const CPageFacts& page : facts.pages) {
        const CLetterClass& usual = FindUsualOn(page);
        FindCandidates(page, usual, isPossible, isCandidate);
    }
    AddAlike(isPossible, isCandidate);
    JoinCases(isCandidate);
    CountUses(isPossible, isCandidate);
    if (SetApartFromTexts(isCandidate)) {
        CountUses(isPossible, isCandidate);
    }
    FindLevels(isCandidate);
    for (std::size_t i = 0; i < levels.size(); ++i) {
        levels[i] = isCandidate[i] ? *UseOf(i).level : 0;
    }
    AlignNumbered();
}

void CHeadings::FindColored() {
    int64_t balance = 0;
    for (const CParagraphFacts& each : facts.paragraphs) {
        balance += each.letters.isColored ? each.letters.count : -each.letters.count;
    }
    std::ranges::transform(facts.paragraphs, isColored.begin(),
                           [&](const CParagraphFacts& each) { return balance <= 0 && each.letters.isColored; });
}

/// Headings in capitals are a kind of their own unless there is one only, which may be a word such as "FAQ", or only
/// one in other letters.
void CHeadings::JoinCases(const std::vector<char>& isCandidate) {
    const std::size_t classCount = classes.Get().size();
    VObj::CArray<int32_t> counts(uses.size());
    for (std::size_t i = 0; i < isCandidate.size(); ++i) {
        if (isCandidate[i] != 0) {
            ++counts[GetUse(i)];
        }
    }
    for (std::size_t i = 0; i < isCandidate.size(); ++i) {
        if (isInCapitals[i] != 0 && classes.GetClassOf(i) >= 0) {
            const std::size_t own = GetUse(i);
            isInCapitals[i] = counts[own] > 1 && counts[own - classCount] != 1;
        }
    }
}

/// Whether a text follows before the next heading. The names and dates below a title have none.
bool CHeadings::LeadsToText(const CPageFacts& page, std::size_t index, const std::vector<char>& isHeading) const {
    std::size_t next = index + 1;
    while (next < page.endParagraph && isHeading[next] == 0 && !IsText(facts, next)) {
        ++next;
    }
    return next < page.endParagraph && isHeading[next] == 0;
}

void CHeadings::CountUses(const std::vector<char>& isPossible, const std::vector<char>& isCandidate) {
    uses.assign(uses.size(), {});
    hasText.clear();
    for (const CPageFacts& page : facts.pages) {
        CountUses(page, FindUsualOn(page), isPossible, isCandidate);
    }
}

/// Where letters also make texts, such as the first sentences of an article, white tells the headings in them. False
/// when there are none.
bool CHeadings::SetApartFromTexts(const std::vector<char>& isCandidate) {
    std::vector<std::size_t> found;
    for (const CPageFacts& page : facts.pages) {
        const CLetterClass& usual = FindUsualOn(page);
        for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
            if (isCandidate[i] != 0 && !MakesHeadings(GetUse(i)) && IsSetApart(page, i, usual)) {
                found.push_back(i);
            }
        }
    }
    std::ranges::for_each(found, [this](std::size_t i) { isSetApart[i] = 1; });
    return !found.empty();
}

void CHeadings::CountUses(const CPageFacts& page, const CLetterClass& usual, const std::vector<char>& isPossible,
                          const std::vector<char>& isCandidate) {
    int64_t headingLetters = 0;
    int64_t allLetters = 0;
    constexpr std::size_t none = SIZE_MAX;
    std::size_t title = none;  // the largest heading since the last text
    for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
        const int64_t count = facts.paragraphs[i].letters.count;
        allLetters += count;
        if (isPossible[i] != 0 && !IsRemark(facts.paragraphs[i].beginning)) {
            UseOf(i).letters += count;
        }
        if (isCandidate[i] == 0) {
            title = IsText(facts, i) || classes.Find(i) == &usual ? none : title;
            continue;
        }
        CUse& use = UseOf(i);
        headingLetters += count;
        use.first = use.count == 0 ? i : use.first;
        ++use.count;
        use.headingLetters += count;
        const CLetterClass& own = *classes.Find(i);
        const bool isBelowTitle = title != none && classes.Find(title)->size > 1.07 * own.size &&
                                  IsBelow(facts.paragraphs[i], facts.paragraphs[title]);
        const bool isTitle =
            IsLarge(own, usual) ? !isBelowTitle || LeadsToText(page, i, isCandidate) : !IsInAddress(page, i);
        use.titleCount += isTitle ? 1 : 0;
        title = title == none || own.size > classes.Find(title)->size ? i : title;
    }
    hasText.push_back(3 * headingLetters < allLetters);
}

/// Headings with numbers of as many parts stand at one level, that of most, whatever a scan makes of their letters, and
/// below those with fewer.
void CHeadings::AlignNumbered() {
    std::map<std::size_t, std::map<int32_t, int32_t>> counts;
    const auto getParts = [&](std::size_t i) {
        return levels[i] > 0 ? CountNumberParts(facts.paragraphs[i].beginning) : 0;
    };
    for (std::size_t i = 0; i < levels.size(); ++i) {
        ++counts[getParts(i)][levels[i]];
    }
    std::map<std::size_t, int32_t> levelOf;
    int32_t above = 0;
    for (const auto& [parts, found] : counts) {
        if (parts > 1) {
            const int32_t usual =
                std::ranges::max_element(found, {}, [](const auto& each) { return each.second; })->first;
            above = levelOf[parts] = std::min(std::max(usual, above + 1), 9);
        }
    }
    for (std::size_t i = 0; i < levels.size(); ++i) {
        if (const std::size_t parts = getParts(i); parts > 1) {
            levels[i] = levelOf[parts];
        }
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

/// Smaller letters above the only title, with no text between them, name who wrote the document, and so do larger ones
/// with an address.
void CHeadings::DropLetterhead(std::vector<char>& isHeading) {
    const std::size_t end = facts.pages.front().endParagraph;
    const auto findFrom = [&](std::size_t i) {
        while (i < end && isHeading[i] == 0) {
            ++i;
        }
        return i;
    };
    const std::size_t first = findFrom(0);
    std::size_t last = first;
    while (last + 1 < end && isHeading[last + 1] != 0 && GetUse(last + 1) == GetUse(first)) {
        ++last;
    }
    const std::size_t title = findFrom(last + 1);
    if (title >= end || IsChapterNumber(facts.paragraphs[first].beginning)) {
        return;
    }
    const int32_t sameCount = GetUse(title) == GetUse(first) ? static_cast<int32_t>(last - first) + 1 : 0;
    const auto between = std::span(facts.paragraphs).subspan(last + 1, title - last - 1);
    const bool isTextBetween = std::ranges::any_of(between, [](const auto& each) { return each.lines.size() > 2; }) ||
                               facts.TextOf(facts.paragraphs[last + 1]).place != ETextPlace::Flow;
    // A column at the side may be read before the title, but begins below it.
    const bool isAbove = facts.paragraphs[first].GetTop() < facts.paragraphs[title].GetBottom();
    const bool isSmaller = classes.Find(title)->size > 1.07 * classes.Find(first)->size;
    if (UseOf(title).count == sameCount + 1 && !isTextBetween && isAbove &&
        (isSmaller || std::ranges::any_of(between, HasAddress, &CParagraphFacts::beginning))) {
        std::fill(isHeading.begin() + static_cast<std::ptrdiff_t>(first),
                  isHeading.begin() + static_cast<std::ptrdiff_t>(last) + 1, 0);
    }
}

/// A heading has a text below it: not the end of the document nor, in letters that make no other one, the rest of its
/// sentence, as a name has.
void CHeadings::DropLinesWithoutText(std::vector<char>& isHeading) {
    const auto first = std::ranges::find_if(isHeading, [](char each) { return each != 0; });
    for (auto i = static_cast<std::size_t>(first - isHeading.begin()) + 1; i < isHeading.size(); ++i) {
        if (isHeading[i] == 0) {
            continue;
        }
        const CLetterClass* const below = i + 1 < isHeading.size() ? classes.Find(i + 1) : nullptr;
        const bool goesOn = UseOf(i).count == 1 && below != nullptr && classes.Find(i)->size < 1.07 * below->size &&
                            TextLayout::IsSmallLetter(facts.paragraphs[i + 1].beginning.front());
        const bool isEnd =
            i + 1 == isHeading.size() && facts.pages.back().GetLowestOther() < facts.paragraphs[i].GetBottom();
        isHeading[i] = !goesOn && !isEnd;
    }
}

/// Whether headings in letters of one class have others below them: larger ones, or those that a file sets otherwise
/// and that come first.
bool CHeadings::Outranks(std::size_t one, std::size_t other) const {
    const CLetterClass& own = LettersOf(one);
    const CLetterClass& its = LettersOf(other);
    const bool isOtherCase = isInCapitals[uses[one].first] != isInCapitals[uses[other].first];
    const double nearly = std::max(0.8, (isOtherCase ? 0.12 : 0.07) * std::max(own.size, its.size));
    const bool isOtherLook = isSetApart[uses[one].first] != isSetApart[uses[other].first] || isOtherCase ||
                             ((own.isBold != its.isBold || own.isItalic != its.isItalic) && uses[one].count > 1 &&
                              uses[other].count > 1 && facts.paragraphs[uses[one].first].letters.fileSize != 0);
    return own.size > its.size + nearly ||
           (isOtherLook && own.size > its.size - nearly && uses[one].first < uses[other].first);
}

/// As in a table of contents: a heading belongs to the last one that outranks it. Pages with little else, such as title
/// pages, say nothing of that unless there are no others, nor does the number of a chapter above its title.
void CHeadings::FindDepths(const std::vector<char>& isHeading) {
    const bool isAnyText = std::ranges::any_of(hasText, [](char each) { return each != 0; });
    VObj::CArray<std::size_t> above;
    for (std::size_t i = 0; i < isHeading.size(); ++i) {
        if (isHeading[i] == 0 || (isAnyText && !hasText[static_cast<std::size_t>(facts.paragraphs[i].page)])) {
            continue;
        }
        const std::size_t own = GetUse(i);
        if (i + 1 < isHeading.size() && isHeading[i + 1] != 0 && Outranks(GetUse(i + 1), own)) {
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
    for (std::size_t i = 0; i < uses.size() / 2; ++i) {
        uses[i].level = LettersOf(i).level;
    }
    const bool areKnown = std::ranges::any_of(uses, [](const CUse& each) { return each.level.value_or(0) > 0; });
    for (std::size_t i = 0; i < isCandidate.size(); ++i) {
        isCandidate[i] = isCandidate[i] != 0 && (UseOf(i).level || MakesHeadings(GetUse(i)));
    }
    DropLetterhead(isCandidate);
    DropLinesWithoutText(isCandidate);
    FindDepths(isCandidate);
    const auto isBelowOthers = [&](std::size_t i) {
        for (std::size_t other = 0; other < uses.size(); ++other) {
            if (uses[other].depth > 0 && Outranks(other, i)) {
                return true;
            }
        }
        return false;
    };
    for (std::size_t i = 0; i < uses.size(); ++i) {
        if (!uses[i].level && MakesHeadings(i)) {
            const int32_t least = uses[i].depth > 0 && isBelowOthers(i) ? 2 : 1;
            uses[i].level = areKnown ? FindNearestLevel(LettersOf(i).size) : std::clamp(uses[i].depth, least, 9);
        }
    }
}

int32_t CHeadings::FindNearestLevel(double size) const {
    const auto distance = [&](const CLetterClass& known) {
        return known.level.value_or(0) > 0 ? std::abs(known.size - size) : HUGE_VAL;
    };
    return *std::ranges::min_element(classes.Get(), {}, distance)->level;
}

}  // namespace Synthesis
