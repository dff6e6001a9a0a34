#include "Synthesis/HeadingWords.h"
#include "Synthesis/Headings.h"
#include "Synthesis/LinesAboveTexts.h"
#include "Synthesis/Lists.h"

#include <TextLayout/Letters.h>

#include <cmath>

/// Which lines can be headings, by themselves and by what stands around them.
namespace Synthesis {

/// The parts of rows and forms are not possible any more, nor are strong items above weaker ones.
void CHeadings::FindCandidates(const CPageFacts& page, const CLetterClass& usual, std::vector<char>& isPossible,
                               std::vector<char>& isCandidate) {
    for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
        if (isPossible[i] != 0) {
            const bool isStrong = LooksLikeHeading(i, usual);
            const bool isItem = isStrong && IsBeforeItem(facts, i) && !LooksLikeHeading(i + 1, usual);
            isPossible[i] = !isItem && !IsInForm(page, i) && (!isStrong || !IsInRow(page, i));
            isCandidate[i] = isStrong && isPossible[i] != 0;
            isSetApart[i] = !isStrong && isPossible[i] != 0 && IsSetApart(page, i, usual);
        }
    }
    DropRows(page, isCandidate);
    for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
        isCandidate[i] |= isSetApart[i];
    }
}

/// Right below another heading no white sets a line apart, and what follows may be names or verses: letters other than
/// the usual ones tell, if half of the lines in them are headings.
void CHeadings::AddAlike(const std::vector<char>& isPossible, std::vector<char>& isCandidate) {
    struct CLines {
        int32_t count = 0;
        int32_t headingCount = 0;
        int32_t setApartCount = 0;
    };
    VObj::CArray<CLines> kinds(uses.size() / 2);  // set apart or not
    const auto getKind = [&](std::size_t i) -> CLines& { return kinds[GetUse(i) % kinds.size()]; };
    for (std::size_t i = 0; i < isCandidate.size(); ++i) {
        if (isPossible[i] != 0 && classes.Find(i) != nullptr && !IsRemark(facts.paragraphs[i].beginning)) {
            CLines& lines = getKind(i);
            ++lines.count;
            lines.headingCount += isCandidate[i];
            lines.setApartCount += isSetApart[i];
        }
    }
    for (const CPageFacts& page : facts.pages) {
        const CLetterClass& usual = FindUsualOn(page);
        for (std::size_t i = page.beginParagraph + 1; i < page.endParagraph; ++i) {
            const bool isOther = classes.Find(i) != nullptr && (classes.Find(i) != &usual || isColored[i] != 0);
            const bool isSubtitle = isCandidate[i - 1] != 0 && !IsAboveText(facts, i);
            if (isPossible[i] != 0 && isCandidate[i] == 0 && isOther && !isSubtitle &&
                facts.paragraphs[i].lines.size() == 1 && ReadsLikeHeading(i, usual)) {
                const CLines& lines = getKind(i);
                isCandidate[i] = lines.headingCount > 0 && 2 * lines.headingCount >= lines.count;
                isSetApart[i] = isCandidate[i] != 0 && 2 * lines.setApartCount > lines.headingCount;
            }
        }
    }
}

/// Short words that are no sentence, remark, address or item with a bullet. Large ones may begin with the small letter
/// of a name, take more lines, and end with a colon.
bool CHeadings::ReadsLikeHeading(std::size_t index, const CLetterClass& usual) const {
    const CParagraphFacts& paragraph = facts.paragraphs[index];
    const CLetterClass* const own = classes.Find(index);
    if (own == nullptr || paragraph.beginning.size() < 3 || paragraph.beginning.front() == u'\u2022' ||
        paragraph.beginning.front() == u'\u25E6' || IsRemark(paragraph.beginning) ||
        (own->size < 1.4 * usual.size && BeginsSmall(paragraph.beginning)) ||
        static_cast<double>(paragraph.lines.size()) > 2 * std::max(own->size / usual.size, 1.0)) {
        return false;
    }
    if (paragraph.letters.hasTwoInks && paragraph.letters.fileSize != 0) {  // a scan may be wrong about a word
        return false;
    }
    const char16_t last = paragraph.ending[1];
    const bool isSentence =
        last == u',' || last == u';' || (last == u':' && !IsLarge(*own, usual)) ||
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

/// How far below a line's letters the next table or picture begins.
static double GetRoomToOther(const CPageFacts& page, const CParagraphFacts& line) {
    double room = HUGE_VAL;
    for (const CPlaceFacts& other : page.others) {
        const double left = line.isMirrored ? page.width - other.right : other.left;
        const double right = line.isMirrored ? page.width - other.left : other.right;
        if (left < line.GetRight() && right > line.GetLeft() && other.top > line.GetBottom() - 0.5 * line.GetSize()) {
            room = std::min(room, other.top - line.GetBottom());
        }
    }
    return room;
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
    const double below = std::min(getStep(index + 1), GetRoomToOther(page, facts.paragraphs[index]));
    const bool isFirst =
        !IsAboveText(facts, index) && !IsAboveText(facts, index + 1) && std::abs(below - getStep(index + 2)) < nearly;
    const bool leadsToText = isInCapitals[index] != 0 && IsAboveText(facts, index);
    return isFirst || (!leadsToText && getStep(index) + nearly < below);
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
        const auto isBelow = [&](const CParagraphFacts& other) {
            const double step = other.lines.front().baseline - line.lines.back().baseline;
            return step > 0.5 * line.GetSize() && step < 3 * line.GetSize() && other.GetLeft() < line.GetRight() &&
                   other.GetRight() > line.GetLeft();
        };
        return GetRoomToOther(page, line) > 2 * line.GetSize() && std::ranges::none_of(facts.Of(page), isBelow);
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

}  // namespace Synthesis
