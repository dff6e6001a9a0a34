#include "Synthesis/PageWriter.h"

#include "Synthesis/ParagraphMeasure.h"
#include "Text/SmallCapitals.h"

#include <TextLayout/Letters.h>

#include <cstdlib>

namespace Synthesis {

using namespace TextLayout;
using enum TSynthesisFlag;

namespace {

/// The rectangles of the lines, in pixels.
VObj::CArray<VObj::CRect> FindRects(const CParagraph& paragraph) {
    VObj::CArray<VObj::CRect> rects(1);
    for (const auto& run : paragraph.places.GetRuns()) {
        for (int32_t i = run.begin; i < run.end; ++i) {
            if (IsLineEnd(paragraph.text[static_cast<std::size_t>(i)])) {
                rects.emplace_back();
            } else if (run.value.text != nullptr) {
                const auto place = static_cast<std::size_t>(run.value.position + i - run.begin);
                Unite(rects.back(), run.value.text->chars[place].rect);
            }
        }
    }
    std::erase_if(rects, [](const VObj::CRect& rect) { return rect.IsEmpty(); });
    return rects;
}

/// Scans are never quite straight: what is within half a point of the style's is the same. Of a single line nobody can
/// tell whether it is stretched, and what its indent belongs to.
CParagraphFormat SnapTo(const CParagraphFormat& style, CParagraphFormat format, bool isSingleLine) {
    const auto snap = [](int32_t& value, int32_t usual) { value = std::abs(value - usual) <= 50 ? usual : value; };
    if (isSingleLine && format.alignment == style.alignment) {
        format.justification = style.justification;
        if (std::abs(format.indent - style.indent - style.firstLineIndent) <= 100) {
            format.indent = style.indent;
            format.firstLineIndent = style.firstLineIndent;
        }
    }
    snap(format.firstLineIndent, style.firstLineIndent);
    snap(format.indent, style.indent);
    snap(format.spaceBefore, style.spaceBefore);
    if (style.lineSpacing && (!format.lineSpacing || std::abs(*format.lineSpacing - *style.lineSpacing) <= 50)) {
        format.lineSpacing = style.lineSpacing;
    }
    return format;
}

/// Whether a hyphen was read there that follows a letter.
bool IsHyphen(const CParagraph& paragraph, std::size_t index) {
    const CRecognizedPlace place = paragraph.places.At(static_cast<int32_t>(index));
    return index > 0 && (paragraph.text[index] == u'-' || paragraph.text[index] == u'\u00AC') &&
           TextLayout::IsLetter(paragraph.text[index - 1]) && place.text != nullptr &&
           place.text->text[static_cast<std::size_t>(place.position)] == u'-';
}

/// Letters stand above or below their line only where the text may have such.
std::vector<ELevel> FindLevels(const CParagraph& paragraph, const CTextFacts& text, double scale, bool hasFileFonts) {
    std::vector<ELevel> levels = hasFileFonts ? FindShiftedLetters(paragraph, scale) : FindShiftedInk(paragraph);
    std::ranges::replace_if(
        levels,
        [&](ELevel level) { return level == ELevel::Raised ? text.isSuperscriptForbidden : text.isSubscriptForbidden; },
        ELevel::OnLine);
    return levels;
}

/// Which characters have a line below or through them: words, and the blanks between two of them.
std::vector<char> FindLined(const CParagraph& paragraph, bool CWordLook::*hasLine) {
    std::vector<char> isLined(paragraph.text.size());
    int32_t before = -1;
    ForEachWord(paragraph, [&](const auto&, const CRecognizedWord& word, int32_t begin, int32_t end) {
        if (word.look.*hasLine) {
            std::fill(isLined.begin() + (before >= 0 ? before : begin), isLined.begin() + end, true);
        }
        before = word.look.*hasLine ? end : -1;
    });
    return isLined;
}

/// Which letters are small capitals, unless somebody has said himself whether they are. Fonts of files tell it, and
/// their texts have small letters for them.
std::vector<ECapital> FindCapitals(const CParagraph& paragraph, bool hasFileFonts) {
    std::vector<ECapital> capitals(paragraph.text.size());
    if (hasFileFonts) {
        for (const auto& run : paragraph.params.GetRuns()) {
            std::fill(capitals.begin() + run.begin, capitals.begin() + run.end,
                      run.value.isSmallCapitals ? ECapital::Tall : ECapital::None);
        }
        return capitals;
    }
    for (const auto& run : paragraph.places.GetRuns()) {
        const int32_t place = run.value.position;
        if (run.value.text != nullptr) {
            std::ranges::copy(FindSmallCapitals(*run.value.text, place, place + run.end - run.begin),
                              capitals.begin() + run.begin);
        }
    }
    for (const auto& run : paragraph.params.GetRuns()) {
        if (run.value.byHand.Has(ECharParam::SmallCapitals)) {
            std::fill(capitals.begin() + run.begin, capitals.begin() + run.end, ECapital::None);
        }
    }
    return capitals;
}

}  // namespace

void CPageWriter::Write(std::size_t index, IPageData& data) {
    const CPageFacts& page = facts.pages[index];
    const VObj::CPtr<ITextStorage> storage = data.GetTextStorage();
    std::size_t begin = page.beginParagraph;
    for (std::size_t i = page.beginText; i < page.endText; ++i) {
        std::size_t end = begin;
        while (end < page.endParagraph && facts.paragraphs[end].text == static_cast<int32_t>(i)) {
            ++end;
        }
        const auto text = VObj::As<IText>(storage->FindElement(facts.texts[i].id));
        VObj::Verify(static_cast<bool>(text));
        WriteText(*text, begin, end);
        begin = end;
    }
    WriteStructure(index, data);
}

/// Paragraphs of which nothing is known, since somebody typed them, look as the usual text until he says otherwise.
void CPageWriter::WriteText(IText& text, std::size_t begin, std::size_t end) {
    CParagraphs paragraphs = text.GetParagraphs();
    for (std::size_t i = begin; i < end; ++i) {
        auto& paragraph = paragraphs[static_cast<std::size_t>(facts.paragraphs[i].index)];
        paragraph = std::make_shared<const CParagraph>(Format(*paragraph, i, text.HasFileFonts()));
    }
    const auto lacksLooks = [this](const auto& run) { return LacksLooks(run.value); };
    bool isChanged = begin < end;
    for (auto& paragraph : paragraphs) {
        if (std::ranges::any_of(paragraph->params.GetRuns(), lacksLooks)) {
            paragraph = std::make_shared<const CParagraph>(FormatTyped(*paragraph));
            isChanged = true;
        }
    }
    if (isChanged) {
        text.SetParagraphs(std::move(paragraphs));
    }
    if (begin == end) {
        return;
    }
    bool isTitle = true;
    for (std::size_t i = begin; i < end; ++i) {
        isTitle = isTitle && (plan.Get(i).role == EStyleRole::RunningTitle || plan.Get(i).isInTitleTable);
    }
    if (isTitle != (text.GetTextKind() == ETextKind::RunningTitle) && text.GetTextKind() != ETextKind::Signature) {
        text.SetTextKind(isTitle ? ETextKind::RunningTitle : ETextKind::Body);
    }
}

/// The style may have gone, or be that of another document.
bool CPageWriter::LacksLooks(const CCharParams& letter) const {
    return letter.size == 0 || !styles.FindChosen(letter.style);
}

CParagraph CPageWriter::FormatTyped(const CParagraph& old) {
    const CParagraphStyle& style = styles.GetBodyStyle();
    CParagraph paragraph = old;
    paragraph.params = {};
    for (const auto& run : old.params.GetRuns()) {
        CCharParams found = run.value;
        if (found.size == 0) {
            found.Take(style.params, CLetterLooks::Fields);
        }
        paragraph.params.Append(run.end - run.begin,
                                LacksLooks(run.value) ? KeepByHand(run.value, std::move(found), style) : found);
    }
    return paragraph;
}

/// Nothing where all letters look alike. Words that are turned are as high as they are long, so they tell nothing, and
/// neither do the figures of a cell that has too few to be measured: the cells around it say how they look.
CWordLooks CPageWriter::FindLooksOfWords(const CParagraph& old, std::size_t index) {
    const CParagraphFacts& paragraph = facts.paragraphs[index];
    const int32_t letterClass = plan.GetClasses().GetClassOf(index);
    const EStyleRole role = plan.Get(index).role;
    const ETextPlace place = facts.TextOf(paragraph).place;
    const bool hasFewFigures = IsInTable(place) && paragraph.letters.stroke == 0 &&
                               std::ranges::none_of(paragraph.beginning, TextLayout::IsLetter);
    if (letterClass < 0 || role == EStyleRole::Heading || role == EStyleRole::TableHeading ||
        role == EStyleRole::RunningTitle || place == ETextPlace::Turned || hasFewFigures) {
        return {};
    }
    CWordLooks words =
        FindWordLooks(old, paragraph, plan.GetClasses(), letterClass,
                      facts.pages[static_cast<std::size_t>(paragraph.page)].scale, index == nextAfterBoldBeginning);
    if (words.isBold.front() && !words.isBold.back()) {
        nextAfterBoldBeginning = index + 1;
    }
    return words;
}

/// What the page shows of each letter of a paragraph, beside its font.
struct CPageWriter::CSeenLetters {
    TRuns<CWordColors> colors;
    std::vector<ELevel> levels;
    std::vector<char> underlined;
    std::vector<char> struckOut;
    std::vector<ECapital> capitals;

    /// Gives letters the look of the first one. Answers where that ends.
    int32_t Show(CCharParams& letters, int32_t usualSize, int32_t begin, int32_t end) const {
        // Raised and lowered letters are made smaller wherever they are shown.
        const ELevel level = levels[static_cast<std::size_t>(begin)];
        letters.isSuperscript = level == ELevel::Raised;
        letters.isSubscript = level == ELevel::Lowered;
        letters.size = level != ELevel::OnLine ? usualSize : letters.size;
        letters.isUnderlined = underlined[static_cast<std::size_t>(begin)];
        letters.isStruckOut = struckOut[static_cast<std::size_t>(begin)];
        letters.isSmallCapitals = capitals[static_cast<std::size_t>(begin)] != ECapital::None;
        int32_t same = begin + 1;
        const auto isAlike = [&](const auto& looks) {
            return looks[static_cast<std::size_t>(same)] == looks[static_cast<std::size_t>(begin)];
        };
        while (same < end && isAlike(levels) && isAlike(underlined) && isAlike(struckOut) && isAlike(capitals)) {
            ++same;
        }
        if (colors.GetLength() > 0) {
            const auto& seen = colors.GetRun(begin);
            letters.textColor = seen.value.ink;
            letters.backgroundColor = seen.value.ground;
            same = std::min(same, seen.end);
        }
        return same;
    }
};

CPageWriter::CSeenLetters CPageWriter::FindSeen(const CParagraph& old, const CParagraphFacts& paragraph,
                                                bool hasFileFonts) {
    const CTextFacts& text = facts.TextOf(paragraph);
    const bool hasLevels = looks.Wants(TFontFormatting::SubscriptsSuperscripts) && text.place != ETextPlace::Turned &&
                           !facts.areReceipts;  // tills print all on their lines
    const auto findLined = [&](bool CWordLook::*hasLine) {
        return looks.Wants(TFontFormatting::UnderlineStrikeout) ? FindLined(old, hasLine)
                                                                : std::vector<char>(old.text.size());
    };
    const CPageFacts& page = facts.pages[static_cast<std::size_t>(paragraph.page)];
    return {colors.Find(old, page, hasFileFonts, !facts.areReceipts),
            hasLevels ? FindLevels(old, text, page.scale, hasFileFonts) : std::vector<ELevel>(old.text.size()),
            findLined(&CWordLook::isUnderlined), findLined(&CWordLook::isStruckOut),
            looks.Wants(TFontFormatting::SmallCaps) ? FindCapitals(old, hasFileFonts)
                                                    : std::vector<ECapital>(old.text.size())};
}

TRuns<CCharParams> CPageWriter::FormatLetters(const CParagraph& old, const CSeenLetters& seen, std::size_t index,
                                              bool hasFileFonts) {
    const CParagraphFacts& paragraph = facts.paragraphs[index];
    const CParagraphStyle& style = styles.GetStyleOf(index);
    const int32_t letterClass = plan.GetClasses().GetClassOf(index);
    const CCharParams usual = letterClass >= 0 ? looks.Get(letterClass, paragraph.letters.script) : style.params;
    const CWordLooks words = hasFileFonts ? CWordLooks() : FindLooksOfWords(old, index);
    const bool canBeItalic = looks.Wants(TFontFormatting::Italic) && !facts.TextOf(paragraph).isItalicForbidden;
    TRuns<CCharParams> letters;
    for (const auto& run : old.params.GetRuns()) {
        for (int32_t begin = run.begin, end = begin; begin < run.end; begin = end) {
            CCharParams found = run.value;
            end = run.end;
            if (hasFileFonts) {
                found.fontName = looks.Replace(run.value.fontName, paragraph.letters.script);
            } else {
                found.Take(usual, CLetterLooks::Fields);
            }
            if (!words.isBold.empty()) {
                found.isBold = words.isBold[static_cast<std::size_t>(begin)] && looks.Wants(TFontFormatting::Bold);
                found.isItalic = words.isItalic[static_cast<std::size_t>(begin)] && canBeItalic;
                end = words.FindEnd(begin, run.end);
            }
            // Most letters of a formula may be small ones.
            const int32_t sizeBefore = begin > 0 ? letters.At(begin - 1).size : 0;
            end = seen.Show(found, std::max(usual.size, sizeBefore), begin, end);
            letters.Append(end - begin, KeepByHand(run.value, std::move(found), style));
        }
    }
    return letters;
}

CParagraph CPageWriter::Format(const CParagraph& old, std::size_t index, bool hasFileFonts) {
    const CParagraphPlan& own = plan.Get(index);
    const CSeenLetters seen = FindSeen(old, facts.paragraphs[index], hasFileFonts);
    CParagraph paragraph{old.text, FormatLetters(old, seen, index, hasFileFonts), old.places, old.format};
    for (std::size_t i = 0; i < paragraph.text.size(); ++i) {
        const bool isSmall = seen.capitals[i] == ECapital::Small;
        paragraph.text[i] = isSmall ? ToSmallLetter(paragraph.text[i]) : paragraph.text[i];
    }
    if (!old.format.isByHand) {
        paragraph.format =
            SnapTo(styles.GetStyleOf(index).format, own.format, facts.paragraphs[index].lines.size() == 1);
    }
    if (!facts.TextOf(facts.paragraphs[index]).isHyphenationForbidden && !params.flags.Has(WithoutStructure) &&
        !params.flags.Has(SpaceFormatted)) {
        MarkBreaks(paragraph, index);
    }
    return paragraph;
}

/// What somebody has set stays. Letters whose style he has chosen look as it says, until the style is deleted.
CCharParams CPageWriter::KeepByHand(const CCharParams& old, CCharParams found, const CParagraphStyle& style) {
    const auto chosen = old.byHand.Has(ECharParam::Style) ? styles.FindChosen(old.style) : std::nullopt;
    if (chosen) {
        found.Take(chosen->params, CLetterLooks::Fields);
    } else {
        found.style = styles.Use(style, found.isBold, found.isItalic);
        found.byHand.Remove(ECharParam::Style);
    }
    found.Take(old, found.byHand);
    return found;
}

/// A hyphen at a line's end becomes U+00AC when it goes as soon as the line ends elsewhere.
void CPageWriter::MarkBreaks(CParagraph& paragraph, std::size_t index) const {
    const VObj::CUnicodeStringView text = paragraph.text;
    const std::size_t next = plan.Get(index).next;
    for (std::size_t i = 1; i < text.size(); ++i) {
        const bool isAtEnd = i + 1 == text.size() && next != 0;
        if (!IsHyphen(paragraph, i) || (!isAtEnd && (i + 1 == text.size() || !IsLineEnd(text[i + 1])))) {
            continue;
        }
        const VObj::CUnicodeStringView after =
            isAtEnd ? VObj::CUnicodeStringView(facts.paragraphs[next].beginning) : text.substr(i + 2);
        const bool isSmall = IsSmallLetter(text[i - 1]);
        if (!after.empty() && TextLayout::IsLetter(after.front()) && isSmall == IsSmallLetter(after.front())) {
            // Among capitals, abbreviations are linked, too.
            const VObj::CUnicodeStringView before = text.substr(0, i);
            const bool isOnlyAtEnd =
                !(isAtEnd && facts.TextOf(facts.paragraphs[index]).endsWithWord) &&
                (isSmall ? facts.words.IsOnlyAtLineEnd(before, after) : facts.words.HasJoined(before, after));
            paragraph.text[i] = isOnlyAtEnd ? u'\u00AC' : u'-';
        }
    }
}

void CPageWriter::WriteStructure(std::size_t index, IPageData& data) const {
    const CPageFacts& page = facts.pages[index];
    const VObj::CPtr<ITextStorage> storage = data.GetTextStorage();
    const auto entryOf = [&](std::size_t i) {
        const VObj::CGuid id = facts.TextOf(facts.paragraphs[i]).id;
        const CParagraphs paragraphs = VObj::As<IText>(storage->FindElement(id))->GetParagraphs();
        return CStructureEntry{id, FindRects(*paragraphs[static_cast<std::size_t>(facts.paragraphs[i].index)])};
    };
    CPageStructureContent content;
    for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
        if (plan.Get(i).role == EStyleRole::RunningTitle) {
            (plan.Get(i).isAbove ? content.leading : content.trailing).push_back(entryOf(i));
        }
    }
    if (!plan.GetFootnotes(index).empty()) {
        auto& items = content.elements.emplace_back().items;
        for (const auto& note : plan.GetFootnotes(index)) {
            std::ranges::transform(note, std::back_inserter(items.emplace_back()), entryOf);
        }
    }
    data.GetPageStructure()->SetContent(std::move(content));
}

}  // namespace Synthesis
