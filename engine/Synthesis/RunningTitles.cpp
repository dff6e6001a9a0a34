#include "Synthesis/RunningTitles.h"

#include "Synthesis/Notes.h"
#include "Text/Captions.h"

#include <TextLayout/Letters.h>

#include <cmath>
#include <set>

namespace Synthesis {

using TextLayout::CRunningTitle;

namespace {

/// Larger numbers are none of pages.
constexpr int32_t MostPages = 10'000;
/// Of titles, above or below a text.
constexpr int32_t UsualRows = 3;

VObj::CArray<uint32_t> PairsOf(VObj::CUnicodeStringView letters) {
    VObj::CArray<uint32_t> pairs;
    for (std::size_t i = 1; i < letters.size(); ++i) {
        pairs.push_back(uint32_t{letters[i - 1]} << 16 | letters[i]);
    }
    std::ranges::sort(pairs);
    return pairs;
}

/// The share of pairs of letters that both have: scans seldom read a line twice alike.
double GetLikeness(const VObj::CArray<uint32_t>& a, const VObj::CArray<uint32_t>& b) {
    std::size_t common = 0;
    for (auto first = a.begin(), second = b.begin(); first != a.end() && second != b.end();) {
        common += *first == *second ? 1 : 0;
        const uint32_t least = std::min(*first, *second);
        first += *first == least ? 1 : 0;
        second += *second == least ? 1 : 0;
    }
    return a.empty() || b.empty() ? 0 : 2.0 * static_cast<double>(common) / static_cast<double>(a.size() + b.size());
}

/// How far from the page's edge something begins and ends.
struct CReach {
    double begin = 0;
    double end = 0;
};
CReach GetReach(const CPageFacts& page, bool isUpper, double top, double bottom) {
    return isUpper ? CReach{top, bottom} : CReach{page.height - bottom, page.height - top};
}
CReach GetReach(const CPageFacts& page, bool isUpper, const CParagraphFacts& paragraph) {
    return GetReach(page, isUpper, paragraph.GetTop(), paragraph.GetBottom());
}

/// How far below the text something has to stand to be no part of it, in letters of its own size: the text's are so
/// much larger, and it ends at that share of the page from below. Names below a line to sign on stand higher.
double GetRoomAboveFoot(double end, double textSize) {
    constexpr double lowest = 0.1;
    constexpr double inMargin = 0.06;
    if (end >= lowest) {
        return HUGE_VAL;
    }
    return textSize <= 1.07 ? 7 : textSize > 1.25 && end < inMargin ? 1.8 : 4;
}

/// At the same height, within so many points, in letters of about the same size.
bool StandsLike(const CRunningTitle& a, const CRunningTitle& b, int32_t distance) {
    return a.isAbove == b.isAbove && std::abs(a.baseline - b.baseline) < 100 * distance && 5 * a.size > 4 * b.size &&
           4 * a.size < 5 * b.size;
}

}  // namespace

bool IsNumberOfPage(VObj::CUnicodeStringView text) {
    constexpr VObj::CUnicodeStringView beside = u" -\u2013\u2014.|";
    constexpr VObj::CUnicodeStringView digits = u"0123456789";
    constexpr VObj::CUnicodeStringView roman = u"ivxlc";
    constexpr std::size_t mostDigits = 3;  // longer ones are years, or those of bills
    constexpr std::size_t mostRoman = 7;
    text.remove_prefix(std::min(text.find_first_not_of(beside), text.size()));
    text.remove_suffix(text.size() - (text.find_last_not_of(beside) + 1));
    const std::size_t dash = std::min(text.find(u'-'), text.size());
    VObj::CUnicodeStringView part = text.substr(0, dash);
    part.remove_suffix(part.ends_with(u' ') ? 1 : 0);
    const bool isPart = !part.empty() && part.size() <= 2 &&
                        (part.find_first_not_of(digits) == part.npos ||
                         std::ranges::all_of(part, [](char16_t unit) { return unit >= u'A' && unit <= u'Z'; }));
    if (dash < text.size() && isPart) {
        text.remove_prefix(dash + 1);
        text.remove_prefix(text.starts_with(u' ') ? 1 : 0);
    }
    const bool isRoman = text.size() <= mostRoman && text.find_first_not_of(roman) == text.npos;
    return !text.empty() && (isRoman || (text.size() <= mostDigits && text.find_first_not_of(digits) == text.npos));
}

CRunningTitles::CRunningTitles(const CDocumentFacts& documentFacts, std::vector<ECanBeTitle> whichCanBe,
                               VObj::CArray<CRunningTitle> knownTitles)
    : facts(documentFacts),
      canBeTitle(std::move(whichCanBe)),
      known([&] {
          VObj::CArray<CCandidate> candidates;
          for (CRunningTitle& title : knownTitles) {
              CCandidate& candidate = candidates.emplace_back();
              candidate.title = title;
              candidate.pairs = PairsOf(title.letters);
          }
          return candidates;
      }()),
      isTitle(facts.paragraphs.size()),
      isInTitleTable(facts.paragraphs.size()) {
    for (const CPageFacts& page : facts.pages) {
        TakeOuterRows(page, true, pages.emplace_back());
        TakeOuterRows(page, false, pages.back());
    }
    std::vector<char> found(facts.paragraphs.size());
    ForEach([&](std::size_t page, const CCandidate& candidate) {
        found[candidate.index] |=
            canBeTitle[candidate.index] == ECanBeTitle::Yes &&
            (candidate.isSmallPrint || Repeats(page, candidate) || StandsWithPageNumber(page, candidate));
    });
    for (std::size_t page = 0; page < pages.size(); ++page) {
        LeaveText(page, true, found);
        LeaveText(page, false, found);
    }
    isTitle = found;
    // What changes from chapter to chapter stands where others stand.
    ForEach([&](std::size_t page, const CCandidate& candidate) {
        isTitle[candidate.index] |= canBeTitle[candidate.index] == ECanBeTitle::Yes
                                        ? StandsWithTitles(page, candidate, found)
                                        : IsLargeBesideTitle(page, candidate, found);
    });
    FindTables(true);
    FindTables(false);
}

CRunningTitles::CTable CRunningTitles::FindOuterTable(std::size_t page, bool isUpper) const {
    constexpr double highest = 0.1;  // of the page, as its margins may be
    constexpr double innermost = 0.2;
    const CPageFacts& own = facts.pages[page];
    for (const CPlaceFacts& place : own.others) {
        CTable table{place, {}, {}};
        const double end = GetReach(own, isUpper, place.top, place.bottom).end;
        bool isOuter = end < innermost * own.height && place.bottom - place.top < highest * own.height;
        for (std::size_t i = own.beginParagraph; i < own.endParagraph && isOuter; ++i) {
            const CParagraphFacts& paragraph = facts.paragraphs[i];
            const double x = (paragraph.GetLeft() + paragraph.GetRight()) / 2;
            const double y = (paragraph.GetTop() + paragraph.GetBottom()) / 2;
            if (IsInTable(facts.TextOf(paragraph).place) && x > place.left && x < place.right && y > place.top &&
                y < place.bottom) {
                table.paragraphs.push_back(i);
                std::ranges::copy_if(paragraph.beginning, std::back_inserter(table.letters), TextLayout::IsLetter);
            } else {
                isOuter = isTitle[i] != 0 || GetReach(own, isUpper, y, y).begin > end;
            }
        }
        if (isOuter && !table.letters.empty()) {
            return table;
        }
    }
    return {};
}

/// Letterheads of offices are often tables, and what they put below each page.
void CRunningTitles::FindTables(bool isUpper) {
    constexpr double near = 6;
    constexpr double alike = 0.9;
    CTable last;
    for (std::size_t page = 0; page < pages.size(); ++page) {
        CTable table = FindOuterTable(page, isUpper);
        const bool isRepeated = std::abs(table.place.left - last.place.left) < near &&
                                std::abs(table.place.top - last.place.top) < near &&
                                std::abs(table.place.right - last.place.right) < near &&
                                std::abs(table.place.bottom - last.place.bottom) < near &&
                                GetLikeness(PairsOf(table.letters), PairsOf(last.letters)) > alike;
        for (const CTable* const each : {&table, &last}) {
            for (const std::size_t i : each->paragraphs) {
                isInTitleTable[i] |= isRepeated ? 1 : 0;
            }
        }
        last = std::move(table);
    }
}

/// More rows than usual are titles only with all outside of them, as those of letterheads. Where the text right behind
/// them is the same on other pages, too, so is that of the rows: the pages of forms may begin alike. No text is torn:
/// all its lines are titles, or none.
void CRunningTitles::LeaveText(std::size_t page, bool isAbove, std::vector<char>& found) const {
    const auto repeats = [&](const CCandidate& text) {
        return text.isText && text.title.isAbove == isAbove &&
               CountNeighbours(page, [&](std::size_t, const CCandidate& other) {
                   return StandsLike(text.title, other.title, 12) && GetLikeness(text.pairs, other.pairs) > 0.9;
               }) > 0;
    };
    const bool isText = std::ranges::any_of(pages[page], repeats);
    int32_t lastRow = -1;
    bool areWhole = true;
    const auto getText = [&](const CCandidate& each) { return facts.paragraphs[each.index].text; };
    std::set<int32_t> left;
    for (const CCandidate& each : pages[page]) {
        if (each.title.isAbove == isAbove) {
            areWhole = areWhole && found[each.index] != 0 && each.row <= lastRow + 1;
            lastRow = each.row;
            const bool isTitle = isText ? StandsWithPageNumber(page, each) : each.row < UsualRows || areWhole;
            if (found[each.index] != 0 && !isTitle && !isText) {
                left.insert(getText(each));
            }
            found[each.index] = found[each.index] != 0 && isTitle ? 1 : 0;
        }
    }
    for (const CCandidate& each : pages[page]) {
        found[each.index] = left.contains(getText(each)) ? 0 : found[each.index];
    }
}

template <class Function>
void CRunningTitles::ForEach(Function&& function) const {
    for (std::size_t page = 0; page < pages.size(); ++page) {
        for (const CCandidate& candidate : pages[page]) {
            if (!candidate.isText) {
                function(page, candidate);
            }
        }
    }
}

/// On how many of the nearest pages there is one.
template <class Function>
int32_t CRunningTitles::CountNeighbours(std::size_t page, Function&& isMeant) const {
    constexpr std::size_t reach = 6;
    int32_t count = 0;
    for (std::size_t other = page - std::min(page, reach); other <= std::min(page + reach, pages.size() - 1); ++other) {
        const auto isMeantThere = [&](const CCandidate& each) { return isMeant(other, each); };
        count += other != page && std::ranges::any_of(pages[other], isMeantThere) ? 1 : 0;
    }
    return count;
}

/// Whether its sign is that of the first note, or goes on from another one in letters of that size, which may stand on
/// the page before it or behind it; that of a house is neither.
bool CRunningTitles::IsCounted(const CCandidate& candidate) const {
    const auto number = VObj::Value<int32_t>(candidate.sign);
    const CParagraphFacts& own = facts.paragraphs[candidate.index];
    const auto isNextOn = [&](int32_t index) {
        const CPageFacts& page = facts.pages[static_cast<std::size_t>(index)];
        return std::ranges::any_of(facts.Of(page), [&](const CParagraphFacts& other) {
            const auto otherNumber = VObj::Value<int32_t>(GetNoteSign(other.beginning));
            return otherNumber && std::abs(*otherNumber - *number) == 1 && other.GetTop() > page.height / 2 &&
                   std::abs(other.GetSize() - own.GetSize()) < 0.07 * own.GetSize();
        });
    };
    return number && (*number == 1 || isNextOn(own.page) || (own.page > 0 && isNextOn(own.page - 1)) ||
                      (own.page + 1 < std::ssize(facts.pages) && isNextOn(own.page + 1)));
}

/// Rows of one or two lines, from the page's edge inwards, and the text right behind them.
void CRunningTitles::TakeOuterRows(const CPageFacts& page, bool isUpper, VObj::CArray<CCandidate>& candidates) const {
    VObj::CArray<std::size_t> order;
    for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
        if (facts.TextOf(facts.paragraphs[i]).place == ETextPlace::Flow) {
            order.push_back(i);
        }
    }
    const auto beginOf = [&](std::size_t i) { return GetReach(page, isUpper, facts.paragraphs[i]).begin; };
    std::ranges::stable_sort(order, {}, beginOf);
    int32_t row = 0;
    double edge = -1;
    bool isTextReached = false;  // above a number of the page that stands far below
    for (const std::size_t i : order) {
        const double size = facts.paragraphs[order.front()].GetSize();
        const double room = std::min(beginOf(i), page.height - page.GetLowestOther()) - edge;
        const bool isFarAbove = !isUpper && edge >= 0 && room > 4 * size;
        if (!isUpper && edge >= 0 && !isTextReached && row < UsualRows &&
            room >
                GetRoomAboveFoot(beginOf(order.front()) / page.height, facts.paragraphs[i].GetSize() / size) * size) {
            for (CCandidate& each : candidates) {
                each.isSmallPrint = !each.title.isAbove && !IsCounted(each);
            }
            break;
        }
        isTextReached |= isFarAbove;
        const double overlap = std::max(0.3 * facts.paragraphs[i].GetSize(), 2.0);  // of close lines
        row += edge >= 0 && beginOf(i) > edge - overlap ? 1 : 0;
        if (beginOf(i) > page.height / 4 || facts.paragraphs[i].lines.size() > 2) {
            if (edge >= 0 && beginOf(i) < edge + 2 * size) {
                candidates.push_back(Read(i, isUpper));
                candidates.back().isText = true;
            }
            break;
        }
        edge = std::max(edge, GetReach(page, isUpper, facts.paragraphs[i]).end);
        CCandidate candidate = Read(i, isUpper);
        candidate.row = row;
        const bool isNote = !isUpper && !candidate.title.letters.empty() && IsNote(page, i);
        if (canBeTitle[i] != ECanBeTitle::No && !isNote && !TextLayout::FindCaption(facts.paragraphs[i].beginning)) {
            candidates.push_back(std::move(candidate));
        }
    }
}

/// Whether it has the sign of one, or is the end of such a paragraph.
bool CRunningTitles::IsNote(const CPageFacts& page, std::size_t index) const {
    const CParagraphFacts& paragraph = facts.paragraphs[index];
    const VObj::CUnicodeString sign = GetNoteSign(paragraph.beginning);
    return paragraph.beginsRaised || page.noteSigns.contains(sign) ||
           (!sign.empty() && !TextLayout::IsDigit(sign.front())) ||
           (index > page.beginParagraph && facts.paragraphs[index - 1].text == paragraph.text &&
            TextLayout::IsSmallLetter(paragraph.beginning.front()) && IsNote(page, index - 1));
}

CRunningTitles::CCandidate CRunningTitles::Read(std::size_t index, bool isUpper) const {
    const CParagraphFacts& paragraph = facts.paragraphs[index];
    const CLineFacts& line = isUpper ? paragraph.lines.front() : paragraph.lines.back();
    CCandidate candidate;
    candidate.index = index;
    candidate.title = {
        {}, isUpper, static_cast<int32_t>(line.baseline * 100), static_cast<int32_t>(paragraph.GetSize() * 20)};
    const bool isLine = paragraph.beginning.starts_with(u"____");
    bool isInNumber = false;
    for (const char16_t unit : paragraph.beginning) {
        const bool isDigit = TextLayout::IsDigit(unit);
        if (isDigit) {
            const int32_t begun = isInNumber ? candidate.numbers.back() : 0;
            candidate.numbers.resize(candidate.numbers.size() + (isInNumber ? 0 : 1));
            candidate.numbers.back() = std::min(begun, MostPages) * 10 + unit - u'0';
        } else if (TextLayout::IsLetter(unit) || (isLine && unit == u'_')) {
            candidate.title.letters += static_cast<char16_t>(unit <= u'Z' ? unit + 32 : unit);
        }
        isInNumber = isDigit;
    }
    candidate.sign = isUpper ? VObj::CUnicodeString() : FindNoteSign(index);
    candidate.pairs = PairsOf(candidate.title.letters);
    return candidate;
}

/// Scans often spoil the sign of one note, but not those of all that stand together.
VObj::CUnicodeString CRunningTitles::FindNoteSign(std::size_t index) const {
    VObj::CUnicodeString sign = GetNoteSign(facts.paragraphs[index].beginning);
    const CPageFacts& page = facts.pages[static_cast<std::size_t>(facts.paragraphs[index].page)];
    for (std::size_t i = page.beginParagraph; i < page.endParagraph && sign.empty(); ++i) {
        if (facts.paragraphs[i].text == facts.paragraphs[index].text) {
            sign = GetNoteSign(facts.paragraphs[i].beginning);
        }
    }
    return sign;
}

/// Whether a number of theirs goes on with the pages, which lie so far from each other, and all others are the same. On
/// left pages it often stands before the others, on right ones behind them.
bool CRunningTitles::GoesOn(const CCandidate& candidate, const CCandidate& other, std::ptrdiff_t distance) {
    const auto goesOn = [distance](VObj::CArray<int32_t> own, VObj::CArray<int32_t> others) {
        std::ranges::sort(own);
        std::ranges::sort(others);
        const auto [number, otherNumber] = std::ranges::mismatch(own, others);
        return own.size() == others.size() && number != own.end() && *number - *otherNumber == distance &&
               *number < MostPages && std::equal(number + 1, own.end(), otherNumber + 1);
    };
    const auto read = [](const VObj::CUnicodeString& sign) {
        const auto number = VObj::Value<int32_t>(sign);
        return number ? VObj::CArray<int32_t>{*number} : VObj::CArray<int32_t>();
    };
    return goesOn(candidate.numbers, other.numbers) || goesOn(read(candidate.sign), read(other.sign));
}

/// Whether the same stands there on other pages, or the number that fits. Notes nearly say the same, too, but with
/// other numbers, which don't go on with the pages.
bool CRunningTitles::Repeats(std::size_t page, const CCandidate& candidate) const {
    const bool hasLetters = candidate.title.letters.size() > 2;
    const auto isSame = [&](const CCandidate& other) {
        return hasLetters && StandsLike(candidate.title, other.title, 12) &&
               GetLikeness(candidate.pairs, other.pairs) > 0.6;
    };
    const auto repeats = [&](std::size_t otherPage, const CCandidate& other) {
        const bool goesOn =
            GoesOn(candidate, other, static_cast<std::ptrdiff_t>(page) - static_cast<std::ptrdiff_t>(otherPage));
        const bool canBeNote = !candidate.sign.empty() || !other.sign.empty();
        return hasLetters ? isSame(other) && (!canBeNote || goesOn || candidate.numbers == other.numbers)
                          : goesOn && StandsLike(candidate.title, other.title, 12);
    };
    // Left pages have others than right ones.
    const auto repeatsOnSide = [&](std::size_t otherPage, const CCandidate& other) {
        return otherPage % 2 == page % 2 && repeats(otherPage, other);
    };
    const auto needed = static_cast<int32_t>(std::min<std::size_t>(2, pages.size() - 1));
    const auto neededOnSide = static_cast<int32_t>(std::min<std::size_t>(2, (pages.size() + 1 - page % 2) / 2 - 1));
    return (needed > 0 && CountNeighbours(page, repeats) >= needed) ||
           (neededOnSide > 0 && CountNeighbours(page, repeatsOnSide) >= neededOnSide) ||
           std::ranges::any_of(known, isSame);
}

/// Whether it stands by itself where the page begins or ends, in that share of it, and all else further inwards.
bool CRunningTitles::IsOutermost(std::size_t page, const CCandidate& candidate, double share) const {
    const CPageFacts& own = facts.pages[page];
    const CParagraphFacts& title = facts.paragraphs[candidate.index];
    const bool isUpper = candidate.title.isAbove;
    const double end = GetReach(own, isUpper, title).end;
    // A large number right below small notes is no line of theirs.
    const auto findRoom = [size = title.GetSize()](double other) { return 4 * size > 5 * other ? other / 2 : size; };
    const auto isClose = [&](const CParagraphFacts& other) {
        const CReach reach = GetReach(own, isUpper, other);
        return reach.begin < end + findRoom(other.GetSize()) && reach.end > end + 2 &&
               other.GetLeft() < title.GetRight() && title.GetLeft() < other.GetRight();
    };
    const auto isInner = [&](const CPlaceFacts& other) {
        return GetReach(own, isUpper, other.top, other.bottom).begin > end;
    };
    return end < share * own.height && std::ranges::all_of(own.others, isInner) &&
           std::ranges::none_of(facts.Of(own), isClose);
}

/// Whether it is a number that pages have, as a sheet out of a book does, or at the foot the page's own with a word or
/// two, as in "Page 1 of 3"; those may be headings above the text.
bool CRunningTitles::IsNumberAtEdge(std::size_t page, const CCandidate& candidate) const {
    constexpr std::size_t mostLetters = 10;
    const bool hasOwn = candidate.title.letters.size() <= mostLetters && !candidate.numbers.empty() &&
                        candidate.numbers.size() <= 2 && candidate.numbers.front() == static_cast<int32_t>(page) + 1 &&
                        candidate.numbers.back() >= candidate.numbers.front();
    // Further inwards it may as well belong to the text.
    constexpr double outermost = 0.09;
    constexpr double outer = 0.1;
    const bool isUpper = candidate.title.isAbove;
    VObj::CUnicodeStringView text = facts.paragraphs[candidate.index].beginning;
    const bool hasWord =
        !isUpper && TextLayout::IsLetter(text.front()) && TextLayout::IsDigit(text.back());  // "Page 51"
    text.remove_prefix(hasWord && text.find(u' ') <= mostLetters ? text.find(u' ') : 0);
    return (IsNumberOfPage(text) && IsOutermost(page, candidate, outermost)) ||
           (hasOwn && !isUpper && IsOutermost(page, candidate, outer));
}

/// Whether the number of the page stands alone in its first or last line, maybe with a title beside it. It is that of
/// the page in its document, or one that goes on with the pages, wherever it stands on the others.
bool CRunningTitles::StandsWithPageNumber(std::size_t page, const CCandidate& candidate) const {
    const auto isAlone = [this](const CCandidate& each) {
        return each.row == 0 && (each.title.letters.empty() || IsNumberOfPage(facts.paragraphs[each.index].beginning));
    };
    return candidate.row == 0 && std::ranges::any_of(pages[page], [&](const CCandidate& number) {
               const auto goesOn = [&](std::size_t otherPage, const CCandidate& other) {
                   const auto distance = static_cast<std::ptrdiff_t>(page) - static_cast<std::ptrdiff_t>(otherPage);
                   return isAlone(other) && GoesOn(number, other, distance);
               };
               const bool isNumber =
                   isAlone(number) && (number.numbers == VObj::CArray<int32_t>{static_cast<int32_t>(page) + 1} ||
                                       CountNeighbours(page, goesOn) > 0);
               return number.title.isAbove == candidate.title.isAbove &&
                      (isNumber || (number.row == 0 && IsNumberAtEdge(page, number)));
           });
}

/// As the name of a chapter in the bar above each of its pages.
bool CRunningTitles::IsLargeBesideTitle(std::size_t page, const CCandidate& candidate,
                                        const std::vector<char>& found) const {
    const CParagraphFacts& own = facts.paragraphs[candidate.index];
    return Repeats(page, candidate) && std::ranges::any_of(pages[page], [&](const CCandidate& other) {
               const CParagraphFacts& title = facts.paragraphs[other.index];
               return found[other.index] != 0 && title.GetTop() < own.GetBottom() && title.GetBottom() > own.GetTop();
           });
}

/// Whether it stands in one line with a title, or where other pages have one.
bool CRunningTitles::StandsWithTitles(std::size_t page, const CCandidate& candidate,
                                      const std::vector<char>& found) const {
    const auto standsWith = [&](const CCandidate& other) { return StandsLike(candidate.title, other.title, 3); };
    const auto isTitleBeside = [&](const CCandidate& other) { return found[other.index] != 0 && standsWith(other); };
    const auto isTitleThere = [&](std::size_t otherPage, const CCandidate& other) {
        const auto distance = static_cast<std::ptrdiff_t>(page) - static_cast<std::ptrdiff_t>(otherPage);
        return isTitleBeside(other) && (candidate.sign.empty() || GoesOn(candidate, other, distance));
    };
    return candidate.row < UsualRows && !(candidate.title.letters.empty() && candidate.numbers.empty()) &&
           (CountNeighbours(page, isTitleThere) > 0 ||
            (candidate.sign.empty() &&
             (std::ranges::any_of(known, standsWith) || std::ranges::any_of(pages[page], isTitleBeside))));
}

bool CRunningTitles::IsAbove(std::size_t paragraph) const {
    const CParagraphFacts& title = facts.paragraphs[paragraph];
    return title.GetTop() < facts.pages[static_cast<std::size_t>(title.page)].height / 2;
}

VObj::CArray<CRunningTitle> CRunningTitles::GetTitles() const {
    std::set<CRunningTitle> all;
    for (const CCandidate& candidate : known) {
        all.insert(candidate.title);
    }
    const auto isKnown = [&](const CRunningTitle& title) {
        return std::ranges::any_of(all, [&](const CRunningTitle& other) {
            return title.letters == other.letters && StandsLike(title, other, 3);
        });
    };
    ForEach([&](std::size_t, const CCandidate& candidate) {
        if (IsTitle(candidate.index) && all.size() < TextLayout::IDocumentGlobalData::MostRunningTitles &&
            !isKnown(candidate.title)) {
            all.insert(candidate.title);
        }
    });
    return {all.begin(), all.end()};
}

}  // namespace Synthesis
