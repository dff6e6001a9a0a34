#include "Synthesis/Notes.h"

#include "Synthesis/Lists.h"
#include "Synthesis/WordLooks.h"

#include <TextLayout/Letters.h>

namespace Synthesis {

using TextLayout::EStyleRole;
using TextLayout::IsDigit;

namespace {

/// A number, a star, a cross and what comes behind those. Small numbers are signs of their own.
bool IsNoteSign(char16_t unit) {
    constexpr VObj::CUnicodeStringView signs = u"*\u2020\u2021\u00A7\u00B6\u00B9\u00B2\u00B3\u2070";
    return IsDigit(unit) || signs.find(unit) != signs.npos || (unit >= u'\u2074' && unit <= u'\u2079');
}

/// "140 metres", "3 onions": notes begin with a capital letter behind their number. "§ 19" is that of a law.
bool BeginsWithAmount(VObj::CUnicodeStringView text) {
    const auto end = std::ranges::find_if_not(text, IsDigit);
    const bool isOfLaw =
        text.starts_with(u'\u00A7') && IsDigit(text[std::min(text.find_first_not_of(u"\u00A7 "), text.size() - 1)]);
    return isOfLaw ||
           (end != text.begin() && end + 1 < text.end() && *end == u' ' && TextLayout::IsSmallLetter(*(end + 1)));
}

bool Overlap(const CParagraphFacts& a, const CParagraphFacts& b) {
    return a.GetLeft() < b.GetRight() && b.GetLeft() < a.GetRight();
}

}  // namespace

void MarkContents(const CDocumentFacts& facts, const CPageFacts& page, std::vector<char>& isContents) {
    constexpr std::size_t fewest = 5;
    VObj::CArray<std::size_t> found;
    for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
        if (facts.paragraphs[i].hasLeader && facts.TextOf(facts.paragraphs[i]).place == ETextPlace::Flow) {
            found.push_back(i);
        }
    }
    if (found.size() < fewest) {
        return;
    }
    // The first chapter's own line often has no dots, but the number.
    const std::size_t first = std::max(found.front(), page.beginParagraph + 2) - 2;
    for (std::size_t i = first; i <= found.back(); ++i) {
        const CParagraphFacts& paragraph = facts.paragraphs[i];
        isContents[i] = paragraph.lines.size() <= 2 && (i >= found.front() || IsDigit(paragraph.ending[1]));
    }
}

VObj::CUnicodeString GetNoteSign(VObj::CUnicodeStringView beginning) {
    constexpr VObj::CUnicodeStringView separators = u"|-\u00B7\u2022\u2013\u2014";
    const auto end = std::ranges::find_if_not(beginning, IsNoteSign);
    const auto word = std::find_if(end, beginning.end(), [](char16_t unit) { return unit >= u'A' || unit == u'-'; });
    const bool isNear = word != beginning.end() && word - end <= 2 && separators.find(*word) == separators.npos;
    return isNear ? VObj::CUnicodeString(beginning.begin(), end) : VObj::CUnicodeString();
}

void FindNoteSigns(const TextLayout::CParagraph& paragraph, std::set<VObj::CUnicodeString>& signs) {
    const std::vector<ELevel> levels = FindShiftedNumbers(paragraph);
    const auto isSign = [&](std::size_t i) {
        return levels[i] == ELevel::Raised || (IsNoteSign(paragraph.text[i]) && !IsDigit(paragraph.text[i]));
    };
    std::size_t begin = 0;
    while (begin < paragraph.text.size() && isSign(begin)) {  // its own, if it is a note
        ++begin;
    }
    for (std::size_t end = begin; begin < paragraph.text.size(); begin = end + 1) {
        end = begin;
        while (end < paragraph.text.size() && isSign(end)) {
            ++end;
        }
        if (end > begin && paragraph.text[begin - 1] > u' ') {
            signs.insert(paragraph.text.substr(begin, end - begin));
        }
    }
}

VObj::CArray<VObj::CArray<std::size_t>> FindFootnotes(const CDocumentFacts& facts, const CPageFacts& page,
                                                      const CLetterClasses& classes,
                                                      const std::vector<char>& canBeFootnote) {
    const auto isSmall = [&](std::size_t i) { return classes.Find(i)->size < 0.93 * classes.GetBody().size; };
    const auto isOrdinary = [&](std::size_t i) {
        return facts.TextOf(facts.paragraphs[i]).place == ETextPlace::Flow && canBeFootnote[i] != 0 && !isSmall(i);
    };
    const auto canBelong = [&](std::size_t i) {
        const CParagraphFacts& paragraph = facts.paragraphs[i];
        if (canBeFootnote[i] == 0 || !isSmall(i) || classes.Find(i)->face == EFace::Monospaced ||
            paragraph.GetTop() < page.height / 2) {
            return false;
        }
        for (std::size_t other = page.beginParagraph; other < page.endParagraph; ++other) {
            const CParagraphFacts& below = facts.paragraphs[other];
            if (isOrdinary(other) && below.GetTop() > paragraph.GetTop() && Overlap(below, paragraph)) {
                return false;
            }
        }
        return true;
    };
    const auto hasSign = [&](std::size_t i) {
        const CParagraphFacts& paragraph = facts.paragraphs[i];
        return paragraph.letters.count > 4 && (paragraph.beginsRaised || (IsNoteSign(paragraph.beginning.front()) &&
                                                                          !BeginsWithAmount(paragraph.beginning)));
    };
    VObj::CArray<VObj::CArray<std::size_t>> notes;
    for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
        // The rest of a list may stand at the foot of the page.
        const bool isItem =
            i > page.beginParagraph && IsBeforeItem(facts, i - 1) && (notes.empty() || notes.back().back() != i - 1);
        if (isItem || !canBelong(i)) {
            continue;
        }
        // Scans may spoil the sign of the first one.
        const bool isFirst = notes.empty() && i + 1 < page.endParagraph && canBelong(i + 1) && hasSign(i + 1) &&
                             facts.paragraphs[i].text == facts.paragraphs[i + 1].text;
        if (hasSign(i) || isFirst) {
            notes.push_back({i});
        } else if (!notes.empty() && classes.GetClassOf(i) == classes.GetClassOf(notes.back().back())) {
            notes.back().push_back(i);
        }
    }
    return notes;
}

}  // namespace Synthesis
