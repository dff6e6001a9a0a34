#include "Synthesis/DocumentPlan.h"

#include "Synthesis/Formats.h"
#include "Synthesis/Headings.h"
#include "Synthesis/Lists.h"
#include "Synthesis/Notes.h"
#include "Synthesis/RunningTitles.h"
#include "Text/Captions.h"

#include <TextLayout/Letters.h>
#include <TextLayout/SentenceEnds.h>

#include <cmath>

namespace Synthesis {

using Kavari::TAllowedParagraphType;
using TextLayout::EStyleRole;

CDocumentPlan::CDocumentPlan(const CDocumentFacts& documentFacts, const CSynthesisParams& synthesisParams,
                             CKnownDocument known, const TextLayout::IStyleCollection& documentStyles)
    : facts(documentFacts),
      params(synthesisParams),
      styles(documentStyles),
      classes(facts, std::move(known.classes)),
      plans(facts.paragraphs.size()),
      footnotes(facts.pages.size()),
      isOpen(facts.paragraphs.size()) {
    for (std::size_t i = 0; i < isOpen.size(); ++i) {
        isOpen[i] = classes.GetClassOf(i) >= 0 && facts.TextOf(facts.paragraphs[i]).place == ETextPlace::Flow;
    }
    if (classes.IsEmpty()) {
        return;
    }
    TakeStylesByHand();
    FindTables();
    FindRunningTitles(std::move(known.titles));
    FindContents();
    FindCaptions();
    FindHeadings();
    FindFootnotes();
    FindLists();
    FindFormats();
    FindContinuations();
}

/// Whether a step that asks for the document's structure is to be done.
bool CDocumentPlan::Wants(TSynthesisFlag step) const {
    using enum TSynthesisFlag;
    return params.flags.Has(step) && params.flags.Has(DetectLogicalStructure) && !params.flags.Has(WithoutStructure) &&
           !params.flags.Has(SpaceFormatted);
}

bool CDocumentPlan::CanBe(std::size_t paragraph, TAllowedParagraphType type) const {
    return isOpen[paragraph] != 0 && facts.TextOf(facts.paragraphs[paragraph]).paragraphTypes.Has(type);
}

void CDocumentPlan::Settle(std::size_t paragraph, EStyleRole role) {
    plans[paragraph].role = role;
    isOpen[paragraph] = false;
}

void CDocumentPlan::TakeStylesByHand() {
    for (std::size_t i = 0; i < plans.size(); ++i) {
        const auto own = styles.FindCharacterStyle(facts.paragraphs[i].style);
        if (const auto style = own ? styles.FindParagraphStyle(own->paragraphStyle) : std::nullopt) {
            Settle(i, style->role);
            plans[i].level = style->level;
            plans[i].chosenStyle = style->id;
        }
    }
}

/// A first row in bold letters tells what the columns hold.
void CDocumentPlan::FindTables() {
    for (std::size_t i = 0; i < plans.size(); ++i) {
        const ETextPlace place = facts.TextOf(facts.paragraphs[i]).place;
        const CLetterClass* const own = classes.Find(i);
        if (IsInTable(place)) {
            const bool isHeading = place == ETextPlace::FirstRow && own != nullptr && own->isBold;
            Settle(i, isHeading ? EStyleRole::TableHeading : EStyleRole::TableText);
        }
    }
}

/// The first words of chapters may be the same, and stand at the same height, but they are large, and nothing stands
/// beside them. So may be the number of a page, but only at its foot, and all that stands in the margin there.
void CDocumentPlan::FindRunningTitles(VObj::CArray<TextLayout::CRunningTitle> known) {
    if (!Wants(TSynthesisFlag::DetectRunningTitles)) {
        titles = std::move(known);
        return;
    }
    std::vector<ECanBeTitle> canBeTitle(plans.size());
    for (std::size_t i = 0; i < plans.size(); ++i) {
        const CParagraphFacts& paragraph = facts.paragraphs[i];
        const double height = facts.pages[static_cast<std::size_t>(paragraph.page)].height;
        if (CanBe(i, TAllowedParagraphType::RunningTitle)) {
            const bool isUsual = classes.Find(i)->size < 1.3 * classes.GetBody().size ||
                                 paragraph.GetTop() > 0.9 * height ||
                                 (IsNumberOfPage(paragraph.beginning) && paragraph.GetTop() > height / 2);
            canBeTitle[i] = isUsual ? ECanBeTitle::Yes : ECanBeTitle::BesideOthers;
        }
    }
    const CRunningTitles found(facts, std::move(canBeTitle), std::move(known));
    for (std::size_t i = 0; i < plans.size(); ++i) {
        plans[i].isInTitleTable = found.IsInTitleTable(i);
        if (found.IsTitle(i)) {
            Settle(i, EStyleRole::RunningTitle);
            plans[i].isAbove = found.IsAbove(i);
        }
    }
    titles = found.GetTitles();
}

void CDocumentPlan::FindContents() {
    if (!Wants(TSynthesisFlag::DetectTableOfContent)) {
        return;
    }
    std::vector<char> isContents(plans.size());
    std::ranges::for_each(facts.pages, [&](const CPageFacts& page) { MarkContents(facts, page, isContents); });
    for (std::size_t i = 0; i < plans.size(); ++i) {
        if (isContents[i] != 0 && CanBe(i, TAllowedParagraphType::Toc)) {
            Settle(i, EStyleRole::TableOfContents);
        }
    }
}

void CDocumentPlan::FindCaptions() {
    for (std::size_t i = 0; i < plans.size() && Wants(TSynthesisFlag::DetectCaptions); ++i) {
        const auto role = TextLayout::FindCaption(facts.paragraphs[i].beginning);
        if (role && CanBe(i, TAllowedParagraphType::Caption)) {
            Settle(i, *role);
        }
    }
}

void CDocumentPlan::FindHeadings() {
    if (!Wants(TSynthesisFlag::DetectHeadlines)) {
        return;
    }
    std::vector<char> canBeHeading(plans.size());
    for (std::size_t i = 0; i < plans.size(); ++i) {
        canBeHeading[i] = CanBe(i, TAllowedParagraphType::Heading) && !facts.paragraphs[i].isRow;
    }
    const CHeadings headings(facts, classes, canBeHeading);
    for (std::size_t i = 0; i < plans.size(); ++i) {
        if (headings.GetLevel(i) > 0) {
            Settle(i, EStyleRole::Heading);
            plans[i].level = headings.GetLevel(i);
        }
    }
}

void CDocumentPlan::FindFootnotes() {
    if (!Wants(TSynthesisFlag::DetectFootnotes)) {
        return;
    }
    std::vector<char> canBeFootnote(plans.size());
    for (std::size_t i = 0; i < plans.size(); ++i) {
        canBeFootnote[i] = CanBe(i, TAllowedParagraphType::Footnote);
    }
    for (std::size_t page = 0; page < facts.pages.size(); ++page) {
        footnotes[page] = Synthesis::FindFootnotes(facts, facts.pages[page], classes, canBeFootnote);
        // Below a heading they are a list, as of what a text refers to.
        std::size_t listed = SIZE_MAX;
        std::erase_if(footnotes[page], [&](const VObj::CArray<std::size_t>& note) {
            const std::size_t above = note.front() - 1;
            const bool isListed = note.front() > 0 && (above == listed || plans[above].role == EStyleRole::Heading);
            listed = isListed ? note.back() : listed;
            return isListed;
        });
        for (const auto& note : footnotes[page]) {
            std::ranges::for_each(note, [this](std::size_t i) { Settle(i, EStyleRole::Footnote); });
        }
    }
}

void CDocumentPlan::FindLists() {
    CListLevels levels;
    std::vector<char> canBeItem(plans.size());
    for (std::size_t i = 0; i < plans.size(); ++i) {
        canBeItem[i] = CanBe(i, TAllowedParagraphType::List);
    }
    for (std::size_t i = 0; i < plans.size() && Wants(TSynthesisFlag::DetectLists); ++i) {
        if (isOpen[i] != 0 || plans[i].role == EStyleRole::Heading) {
            plans[i].format.listLevel = levels.Next(facts, i, canBeItem);
        }
    }
}

/// Where blanks keep the letters in their places, nothing else is to move them.
void CDocumentPlan::FindFormats() {
    for (const CPageFacts& page : facts.pages) {
        const CPageFormats formats(facts, page);
        for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
            if (!params.flags.Has(TSynthesisFlag::SpaceFormatted)) {
                const VObj::COptional<int32_t> level = plans[i].format.listLevel;
                plans[i].format = formats.Find(i, level.value_or(-1) >= 0 && plans[i].role != EStyleRole::Heading);
                plans[i].format.listLevel = level;
            }
        }
    }
}

/// Whether its last word goes on in another line.
static bool EndsInWord(const CParagraphFacts& paragraph) {
    const char16_t last = paragraph.ending[1];
    return (last == u'-' || last == u'\u00AC') && TextLayout::IsSmallLetter(paragraph.ending[0]);
}

/// Titles, pictures, notes and specks between two paragraphs are passed over, but no sentence goes on below lines to
/// fill in, as those of signatures are.
void CDocumentPlan::FindContinuations() {
    if (params.flags.Has(TSynthesisFlag::WithoutStructure) || params.flags.Has(TSynthesisFlag::SpaceFormatted)) {
        return;
    }
    const auto connect = [this](std::size_t one, std::size_t next) {
        plans[one].next = next;
        plans[next].format.goesOn = true;
        plans[next].format.firstLineIndent = plans[next].format.spaceBefore = 0;
        plans[next].format.listLevel.reset();
    };
    constexpr std::size_t none = SIZE_MAX;
    std::size_t end = none;
    for (std::size_t i = 0; i < plans.size(); ++i) {
        const bool isSpeck = facts.paragraphs[i].letters.count < 3;
        const VObj::CUnicodeString& beginning = facts.paragraphs[i].beginning;
        const bool isToFillIn = isSpeck && (beginning.starts_with(u"____") || beginning.starts_with(u"...."));
        const bool isTitle = plans[i].role == EStyleRole::Heading || plans[i].role == EStyleRole::TableOfContents;
        if (isTitle || isToFillIn) {
            end = none;
            // Cells, notes and running titles aren't the rest of a title.
            const bool hasRest = isTitle && i + 1 < plans.size() && EndsInWord(facts.paragraphs[i]) &&
                                 (isOpen[i + 1] != 0 || plans[i + 1].role == plans[i].role);
            if (hasRest && GoesOn(i, i + 1)) {
                connect(i, i + 1);
            }
        } else if (isOpen[i] != 0 && !isSpeck) {
            if (end != none && GoesOn(end, i)) {
                connect(end, i);
            }
            end = i;
        }
    }
}

/// Whether sentences fill the lines, as they don't in addresses.
static bool IsRunningText(const CParagraphFacts& paragraph) {
    const double least = paragraph.GetLeft() + 0.6 * (paragraph.GetRight() - paragraph.GetLeft());
    return paragraph.lines.size() > 1 &&
           std::ranges::all_of(paragraph.lines, [=](const CLineFacts& line) { return line.right > least; }) &&
           (TextLayout::GetBalanceOfSmallWords(paragraph.beginning) >= 0 ||
            paragraph.beginning.find(u". ") != VObj::CUnicodeString::npos);
}

/// Whether a paragraph at the end of a block, a column or a page goes on in the first one of the next.
bool CDocumentPlan::GoesOn(std::size_t endIndex, std::size_t nextIndex) const {
    using TextLayout::IsSmallLetter;
    const CParagraphFacts& end = facts.paragraphs[endIndex];
    const CParagraphFacts& next = facts.paragraphs[nextIndex];
    if (classes.Find(endIndex) == nullptr || classes.Find(nextIndex) == nullptr) {
        return false;  // styles given by hand make titles even of signs without letters
    }
    const CLetterClass& endClass = *classes.Find(endIndex);
    const CLetterClass& nextClass = *classes.Find(nextIndex);
    const auto pagesBetween =
        std::span(facts.pages)
            .subspan(static_cast<std::size_t>(end.page) + 1, static_cast<std::size_t>(next.page - end.page));
    // The letters of a few lines may be taken for those of another face, which would be larger or smaller.
    const double ratio = endClass.face == nextClass.face
                             ? endClass.size / nextClass.size
                             : end.letters.GetSize(endClass.face) / std::max(next.letters.GetSize(endClass.face), 1.0);
    if (end.text == next.text || endClass.isBold != nextClass.isBold || std::abs(ratio - 1) > 0.07 ||
        TextLayout::GetMarkerLength(next.beginning) > 0 ||
        (end.page != next.page && !params.flags.Has(TSynthesisFlag::DetectOverflowingParagraphs)) ||
        !std::ranges::all_of(pagesBetween, &CPageFacts::followsLast)) {
        return false;
    }
    const char16_t last = end.ending[1];
    const bool isEnd = TextLayout::EndsSentence({end.ending.data(), end.ending.size()});
    // A line ends where the next word has no room. With the blank before it, each letter is about half its size wide.
    const std::size_t wordLength = std::min(next.beginning.find_first_of(u" \n"), next.beginning.size());
    const double neededRoom = (static_cast<double>(wordLength) + 1) * endClass.size / 2;
    const bool isFull = end.lines.size() < 2 || end.lines.back().right > end.GetRight() - neededRoom;
    // The next word may be a name, at the top of the next column or page.
    const bool isAtTop = end.page != next.page || next.GetTop() < end.GetBottom();
    const bool isUnfinished = isAtTop && IsSmallLetter(last) && next.lines.size() > 1 && IsRunningText(end);
    return isFull && (EndsInWord(end) || (!isEnd && (isUnfinished || IsSmallLetter(next.beginning.front()))));
}

}  // namespace Synthesis
