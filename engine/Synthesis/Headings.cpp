#include "Synthesis/Headings.h"

#include "Synthesis/HeadingWords.h"
#include "Synthesis/LinesAboveTexts.h"

#include <TextLayout/Letters.h>

#include <cmath>
#include <map>
#include <set>

namespace Synthesis {

static bool IsLarge(const CLetterClass& letters, const CLetterClass& usual) {
    return letters.size > 1.12 * usual.size;
}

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
    AddBelowHeadings(isPossible, isCandidate);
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

/// The parts of rows and forms are not possible any more.
void CHeadings::FindCandidates(const CPageFacts& page, const CLetterClass& usual, std::vector<char>& isPossible,
                               std::vector<char>& isCandidate) {
    for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
        if (isPossible[i] != 0) {
            const bool isStrong = LooksLikeHeading(i, usual);
            isPossible[i] = !IsInForm(page, i) && (!isStrong || !IsInRow(page, i));
            isCandidate[i] = isStrong && isPossible[i] != 0;
            isSetApart[i] = !isStrong && isPossible[i] != 0 && IsSetApart(page, i, usual);
        }
    }
    DropRows(page, isCandidate);
    for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
        isCandidate[i] |= isSetApart[i];
    }
}

/// Right below another heading, no white sets a line apart: its letters tell, if they are not the usual ones and others
/// in them are set apart.
void CHeadings::AddBelowHeadings(const std::vector<char>& isPossible, std::vector<char>& isCandidate) {
    std::set<int32_t> setApart;
    for (std::size_t i = 0; i < isSetApart.size(); ++i) {
        if (isSetApart[i] != 0) {
            setApart.insert(classes.GetClassOf(i));
        }
    }
    for (const CPageFacts& page : facts.pages) {
        const CLetterClass& usual = FindUsualOn(page);
        for (std::size_t i = page.beginParagraph + 1; i < page.endParagraph; ++i) {
            if (isPossible[i] != 0 && isCandidate[i] == 0 && isCandidate[i - 1] != 0 && classes.Find(i) != &usual &&
                setApart.contains(classes.GetClassOf(i)) && facts.paragraphs[i].lines.size() == 1 &&
                IsAboveText(facts, i) && ReadsLikeHeading(i, usual)) {
                isSetApart[i] = isCandidate[i] = 1;
            }
        }
    }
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

/// Letters of files may be so high that those of two lines overlap.
static bool IsBelow(const CParagraphFacts& one, const CParagraphFacts& other) {
    return one.lines.front().baseline >= other.lines.back().baseline + 0.5 * one.GetSize();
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
        if (isPossible[i] != 0) {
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

/// Short words that are no sentence, figure, price, address or item with a bullet. Large ones may begin with the small
/// letter of a name, and take more lines.
bool CHeadings::ReadsLikeHeading(std::size_t index, const CLetterClass& usual) const {
    const CParagraphFacts& paragraph = facts.paragraphs[index];
    const CLetterClass* const own = classes.Find(index);
    if (own == nullptr || paragraph.beginning.size() < 3 || paragraph.beginning.front() == u'\u2022' ||
        IsFigure(paragraph.beginning) || EndsWithPrice(paragraph.beginning) ||
        (own->size < 1.4 * usual.size && BeginsSmall(paragraph.beginning)) ||
        static_cast<double>(paragraph.lines.size()) > 2 * std::max(own->size / usual.size, 1.0)) {
        return false;
    }
    if (paragraph.letters.hasTwoInks && paragraph.letters.fileSize != 0) {  // a scan may be wrong about a word
        return false;
    }
    const char16_t last = paragraph.ending[1];
    const bool isSentence =
        last == u',' || last == u';' || last == u':' ||
        (last == u'.' && paragraph.ending[0] != u'.' && (own->size < 1.3 * usual.size || paragraph.lines.size() > 1));
    return !isSentence && paragraph.beginning.find(u'@') == paragraph.beginning.npos;
}

/// Small capitals may be as low as small letters.
bool CHeadings::IsHardlySmaller(std::size_t index, const CLetterClass& usual) const {
    return classes.Find(index)->size > (isInCapitals[index] != 0 ? 0.6 : 0.9) * usual.size;
}

/// Stronger than the usual letters. A colour alone may also be that of a link or a remark.
bool CHeadings::LooksLikeHeading(std::size_t index, const CLetterClass& usual) const {
    const CLetterClass* const own = classes.Find(index);
    return own != nullptr && ReadsLikeHeading(index, usual) &&
           (IsLarge(*own, usual) ||
            (IsHardlySmaller(index, usual) &&
             ((own->isBold && !usual.isBold) || (isColored[index] != 0 && IsAboveText(facts, index)))));
}

/// An address may have a strong line, which stands as near to its other lines as those do to each other. Capitals may
/// have a line below them, and lead to a text in spite of that.
bool CHeadings::IsInAddress(const CPageFacts& page, std::size_t index) const {
    const double nearly = 0.2 * classes.Find(index)->size;
    const auto getStep = [&](std::size_t i) {
        if (i <= page.beginParagraph || i >= page.endParagraph) {
            return HUGE_VAL;
        }
        const CParagraphFacts& above = facts.paragraphs[i - 1];
        const CParagraphFacts& own = facts.paragraphs[i];
        return IsBelow(own, above) ? own.GetTop() - above.GetBottom() : HUGE_VAL;
    };
    const bool isFirst = !IsAboveText(facts, index) && !IsAboveText(facts, index + 1) &&
                         std::abs(getStep(index + 1) - getStep(index + 2)) < nearly;
    const bool leadsToText = isInCapitals[index] != 0 && IsAboveText(facts, index);
    return isFirst || (!leadsToText && getStep(index) + nearly < getStep(index + 1));
}

/// A line that stands nearer to the text below it than to what is above leads to that text, whatever its letters are.
/// More white is left by a picture, whose caption it may be, and a line as long as the text's is one of a text. In
/// capitals it may lead to other lines, too, such as the dishes of a menu.
bool CHeadings::IsSetApart(const CPageFacts& page, std::size_t index, const CLetterClass& usual) const {
    if (index == page.beginParagraph || index + 1 == page.endParagraph || !ReadsLikeHeading(index, usual) ||
        !(isInCapitals[index] != 0 || IsAboveText(facts, index))) {
        return false;
    }
    const CParagraphFacts& paragraph = facts.paragraphs[index];
    const CParagraphFacts& next = facts.paragraphs[index + 1];
    const double size = classes.Find(index)->size;
    const double above = paragraph.GetTop() - facts.paragraphs[index - 1].GetBottom();
    const double below = next.GetTop() - paragraph.GetBottom();
    const bool beginsColumn = above < -size;
    const bool isAmongItems =
        TextLayout::GetMarkerLength(paragraph.beginning) > 0 && TextLayout::GetMarkerLength(next.beginning) > 0;
    const bool isFull = paragraph.GetRight() > next.GetRight() - size && next.lines.size() > 1;
    return paragraph.lines.size() == 1 && !isFull && IsHardlySmaller(index, usual) && !isAmongItems &&
           below > -0.1 * size && below < 1.7 * size &&
           (beginsColumn || (above > below + 0.3 * size && above < 4 * size));
}

/// Of lines that follow each other one may say who was there, and the next one who was not. A title above them has
/// larger letters.
bool CHeadings::IsInForm(const CPageFacts& page, std::size_t index) const {
    const CLetterClass* const own = classes.Find(index);
    const auto hasLabel = [&](std::size_t i) {
        const CLetterClass* const letters = i < page.endParagraph ? classes.Find(i) : nullptr;
        return i >= page.beginParagraph && i < page.endParagraph && HasLabel(facts.paragraphs[i].beginning) &&
               (own == nullptr || letters == nullptr || !IsLarge(*own, *letters));
    };
    return hasLabel(index) && (hasLabel(index - 1) || hasLabel(index + 1));
}

/// The parts of a row are set alike, and the last one has nothing below it, such as the years of a job. Titles beside
/// each other have texts, tables or pictures there.
bool CHeadings::IsInRow(const CPageFacts& page, std::size_t index) const {
    const CParagraphFacts& own = facts.paragraphs[index];
    const auto isAboveNothing = [&](const CParagraphFacts& line) {
        const auto isBelow = [&](double step, double left, double right) {
            return step > 0.5 * line.GetSize() && step < 3 * line.GetSize() && left < line.GetRight() &&
                   right > line.GetLeft();
        };
        return std::ranges::none_of(facts.Of(page),
                                    [&](const CParagraphFacts& other) {
                                        return isBelow(other.lines.front().baseline - line.lines.back().baseline,
                                                       other.GetLeft(), other.GetRight());
                                    }) &&
               std::ranges::none_of(page.others, [&](const CPlaceFacts& other) {
                   const double step = other.top + line.GetSize() - line.lines.back().baseline;
                   return line.isMirrored ? isBelow(step, page.width - other.right, page.width - other.left)
                                          : isBelow(step, other.left, other.right);
               });
    };
    for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
        const CParagraphFacts& other = facts.paragraphs[i];
        if (other.text != own.text && classes.GetClassOf(i) == classes.GetClassOf(index) && other.lines.size() == 1 &&
            std::abs(other.lines[0].baseline - own.lines[0].baseline) < 0.3 * own.GetSize() &&
            (isAboveNothing(own) || isAboveNothing(other))) {
            return true;
        }
    }
    return false;
}

/// Three or more in the same letters, close together, are the lines of an address or the like.
void CHeadings::DropRows(const CPageFacts& page, std::vector<char>& isCandidate) const {
    for (std::size_t begin = page.beginParagraph, end = begin; begin < page.endParagraph; begin = end) {
        end = begin + 1;
        while (end < page.endParagraph && isCandidate[begin] != 0 && isCandidate[end] != 0 &&
               classes.GetClassOf(end) == classes.GetClassOf(begin) &&
               facts.paragraphs[end].GetTop() < facts.paragraphs[end - 1].GetBottom() + classes.Find(end)->size) {
            ++end;
        }
        if (end - begin >= 3) {
            std::fill(isCandidate.begin() + static_cast<std::ptrdiff_t>(begin),
                      isCandidate.begin() + static_cast<std::ptrdiff_t>(end), 0);
        }
    }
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

/// A line in letters that make no other heading has a text below it: neither the rest of its sentence, as a name has,
/// nor the end of the document.
void CHeadings::DropLinesWithoutText(std::vector<char>& isHeading) {
    const auto first = std::ranges::find_if(isHeading, [](char each) { return each != 0; });
    for (auto i = static_cast<std::size_t>(first - isHeading.begin()) + 1; i < isHeading.size(); ++i) {
        if (isHeading[i] == 0 || UseOf(i).count > 1) {
            continue;
        }
        const CLetterClass* const below = i + 1 < isHeading.size() ? classes.Find(i + 1) : nullptr;
        const bool goesOn = below != nullptr && classes.Find(i)->size < 1.07 * below->size &&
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
