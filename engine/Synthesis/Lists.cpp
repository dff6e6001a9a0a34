#include "Synthesis/Lists.h"

#include <TextLayout/Letters.h>

namespace Synthesis {

namespace {

/// What an item's marker says of its place in the list.
struct CMark {
    /// The numbers of the clause that it belongs to, if any.
    VObj::CUnicodeStringView before;
    int32_t number = 0;
};

/// Nothing for one that has another marker or none. Letters with a point count as numbers of their own, since they may
/// be initials.
VObj::COptional<CMark> ReadMark(const CParagraphFacts& paragraph) {
    const VObj::CUnicodeStringView text = paragraph.beginning;
    const auto length = static_cast<std::size_t>(TextLayout::GetMarkerLength(text));
    if (length <= 2) {
        return std::nullopt;
    }
    const auto [begin, end] = TextLayout::FindMarkerNumber(text.substr(0, length - 1));
    const auto number = text[begin] > u'9' && text[end] == u'.' ? -static_cast<int32_t>(text[begin])
                                                                : VObj::Value<int32_t>(text.substr(begin, end - begin));
    return number ? VObj::COptional<CMark>({text.substr(0, begin), *number}) : std::nullopt;
}

bool IsNextMark(const CMark& mark, const CMark& next) {
    return next.before == mark.before && next.number == mark.number + (mark.number < 0 ? -1 : 1);
}

/// "* Significance", to which a star behind a word leads, or which stands with "** No significance".
bool IsNoteWithStar(const CDocumentFacts& facts, const CParagraphFacts& paragraph) {
    const CPageFacts& page = facts.pages[static_cast<std::size_t>(paragraph.page)];
    return paragraph.beginning.starts_with(u'*') &&
           (page.noteSigns.contains(u"*") || std::ranges::any_of(facts.Of(page), [](const CParagraphFacts& other) {
                return other.beginning.starts_with(u"**");
            }));
}

/// Numbers of items follow each other, other than those of dates, prices and names: "14. September", "J. Smith". Below
/// a list, "1. Chairman" is no item: no second one follows. Neither is the last of some headings.
bool IsItem(const CDocumentFacts& facts, std::size_t index, const std::vector<char>& canBeItem) {
    constexpr std::size_t reach = 50;
    const VObj::COptional<CMark> mark = ReadMark(facts.paragraphs[index]);
    const std::size_t begin = index - std::min(index, reach);
    const std::size_t end = std::min(index + reach, facts.paragraphs.size());
    const auto isNext = [&](const CParagraphFacts& other) {
        const bool canBe = canBeItem[static_cast<std::size_t>(&other - facts.paragraphs.data())] != 0;
        const VObj::COptional<CMark> its = canBe ? ReadMark(other) : std::nullopt;
        return its && (&other < &facts.paragraphs[index] ? IsNextMark(*its, *mark) : IsNextMark(*mark, *its));
    };
    return TextLayout::GetMarkerLength(facts.paragraphs[index].beginning) > 0 &&
           !IsNoteWithStar(facts, facts.paragraphs[index]) &&
           (!mark || std::ranges::any_of(std::span(facts.paragraphs).subspan(begin, end - begin), isNext));
}

}  // namespace

bool IsBeforeItem(const CDocumentFacts& facts, std::size_t index) {
    const VObj::COptional<CMark> mark = ReadMark(facts.paragraphs[index]);
    const VObj::COptional<CMark> next =
        index + 1 < facts.paragraphs.size() ? ReadMark(facts.paragraphs[index + 1]) : std::nullopt;
    return mark && next && IsNextMark(*mark, *next);
}

/// A list may go on in the next column, where its innermost markers stand elsewhere.
void CListLevels::FollowColumn(const CParagraphFacts& paragraph) {
    const bool isOther = paragraph.page != page || paragraph.GetTop() < top;
    page = paragraph.page;
    top = paragraph.GetTop();
    if (isOther && !lefts.empty()) {
        const double shift = paragraph.lines.front().left - lefts.back();
        std::ranges::for_each(lefts, [&](double& left) { left += shift; });
    }
}

VObj::COptional<int32_t> CListLevels::Next(const CDocumentFacts& facts, std::size_t index,
                                           const std::vector<char>& canBeItem) {
    const CParagraphFacts& paragraph = facts.paragraphs[index];
    FollowColumn(paragraph);
    const double tolerance = 0.5 * paragraph.GetSize();
    const double left = paragraph.lines.front().left;
    const bool canBe = canBeItem[index] != 0;
    if (canBe && IsItem(facts, index, canBeItem)) {
        while (!lefts.empty() && left < lefts.back() - tolerance) {
            lefts.pop_back();
        }
        if (lefts.empty() || left > lefts.back() + tolerance) {
            lefts.push_back(left);
        }
        return static_cast<int32_t>(std::min<std::size_t>(lefts.size(), 100)) - 1;
    }
    if (lefts.empty() || (canBe && left > lefts.back() + tolerance)) {
        return std::nullopt;
    }
    lefts.clear();
    return -1;
}

}  // namespace Synthesis
