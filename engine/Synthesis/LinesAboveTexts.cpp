#include "Synthesis/LinesAboveTexts.h"

#include "Synthesis/LetterFaces.h"

#include <TextLayout/Letters.h>

#include <cmath>
#include <map>

namespace Synthesis {

namespace {

/// A line with a text below it.
struct CLineAboveText {
    std::size_t paragraph = 0;
    int32_t letterClass = 0;
    int32_t letterCount = 0;
    double size = 0;
    double width = 0;
    double boldness = 0;
    /// How far it stands from the left edge of its block, and how far its middle from that of the block.
    double indent = 0;
    double offset = 0;
    bool isInCapitals = false;
    /// That which enough of its letters tell.
    VObj::COptional<EFace> face;
    VObj::CUnicodeString series;
};

/// What a line shares with those before and after it in a numbered row: "#." of "4. Money", "Round #:" of "Round 2:
/// Rivers". Empty for lines that begin otherwise.
VObj::CUnicodeString FindSeries(VObj::CUnicodeStringView text) {
    constexpr VObj::CUnicodeStringView digits = u"0123456789";
    const std::size_t number = text.find_first_of(digits);
    const std::size_t end = number != text.npos ? text.find(u' ', number) : text.npos;
    if (end == text.npos || std::ranges::count(text.substr(0, number), u' ') > 1) {
        return {};
    }
    VObj::CUnicodeString series;
    for (const char16_t unit : text.substr(0, end)) {
        const bool isDigit = digits.find(unit) != digits.npos;
        if (!isDigit || !series.ends_with(u'#')) {
            series += isDigit ? u'#' : unit;
        }
    }
    return series;
}

/// Whether a scanned line stands above a text and not nearer to what is above. The name that signs a letter has hardly
/// more than an office below it.
bool LeadsToText(const CDocumentFacts& facts, std::size_t index) {
    const auto isOnPage = [&](std::size_t other) {
        return other < facts.paragraphs.size() && facts.paragraphs[other].page == facts.paragraphs[index].page;
    };
    const CParagraphFacts& own = facts.paragraphs[index];
    if (own.lines.size() != 1 || own.isRow || own.letters.fileSize != 0 || own.letters.count < 3 ||
        facts.TextOf(own).place != ETextPlace::Flow || !(IsAboveText(facts, index) || isOnPage(index + 2))) {
        return false;
    }
    const double size = own.GetSize();
    const double baseline = own.lines.front().baseline;
    const double below = facts.paragraphs[index + 1].lines.front().baseline - baseline;
    const double above = isOnPage(index - 1) ? baseline - facts.paragraphs[index - 1].lines.back().baseline : HUGE_VAL;
    return below > 0.5 * size && below < 2.5 * size && (above < 0 || above > below - 0.2 * size);
}

VObj::CArray<CLineAboveText> FindLinesAboveTexts(const CDocumentFacts& facts, const CLetterClasses& classes) {
    constexpr int32_t enough = 16;
    VObj::CArray<CLineAboveText> lines;
    for (std::size_t i = 0; i < facts.paragraphs.size(); ++i) {
        const CParagraphFacts& own = facts.paragraphs[i];
        if (const CLetterClass* const letters = classes.Find(i); letters != nullptr && LeadsToText(facts, i)) {
            const CTextFacts& block = facts.TextOf(own);
            const auto face =
                own.letters.tellingCount >= enough && TellsFace(own.letters) ? own.letters.face : std::nullopt;
            lines.push_back({i, classes.GetClassOf(i), own.letters.count,
                             own.letters.GetSize(face.value_or(letters->face)), own.letters.width,
                             classes.GetBoldness(own, own.GetSize(), letters->face), own.GetLeft() - block.left,
                             (own.GetLeft() + own.GetRight() - block.width) / 2 - block.left,
                             IsInCapitals(own.beginning), face, FindSeries(own.beginning)});
        }
    }
    return lines;
}

/// Lines of one row may be measured more differently than others. Nor are all equally large whose letters seem so: then
/// their words are about as wide.
bool AreAlike(const CLineAboveText& one, const CLineAboveText& other, const CLetterClasses& classes) {
    const bool areInRow = !one.series.empty();
    const auto isItalic = [&](const CLineAboveText& each) {
        return classes.Get()[static_cast<std::size_t>(each.letterClass)].isItalic;
    };
    const auto isNear = [&](double CLineAboveText::*length, double ratio) {
        return std::max(one.*length, other.*length) < ratio * std::min(one.*length, other.*length);
    };
    const auto isTyped = [&](const CLineAboveText& each) {
        return classes.Get()[static_cast<std::size_t>(each.letterClass)].face == EFace::Monospaced;
    };
    return one.series == other.series && one.isInCapitals == other.isInCapitals && isTyped(one) == isTyped(other) &&
           (std::abs(one.indent - other.indent) < one.size || std::abs(one.offset - other.offset) < one.size) &&
           std::abs(one.boldness - other.boldness) < (isNear(&CLineAboveText::width, 1.05) ? 0.7 : 0.5) &&
           (areInRow || isItalic(one) == isItalic(other)) && isNear(&CLineAboveText::size, areInRow ? 1.2 : 1.15) &&
           (areInRow || isNear(&CLineAboveText::size, 1.05) || isNear(&CLineAboveText::width, 1.08));
}

/// The class of a line, as those like it have it. One that others have too is kept, unless the numbers say that the
/// lines belong together, or all of them are bold on average.
int32_t FindClass(const CLineAboveText& own, std::span<const CLineAboveText> others, const CLetterClasses& classes) {
    constexpr double hardlyBold = 1.1;
    std::map<int32_t, int32_t> counts;
    std::map<int32_t, int32_t> allCounts;
    double boldness = 0;
    int32_t letterCount = 0;
    std::array<int32_t, 2> boldCounts{};  // of lines that are no thicker, by whether they are bold
    const auto isBoldClass = [&](int32_t each) { return classes.Get()[static_cast<std::size_t>(each)].isBold; };
    for (const CLineAboveText& other : others) {
        ++allCounts[other.letterClass];
        // Letters so tiny that no size is left of them are not even like themselves.
        if (&other == &own || AreAlike(own, other, classes)) {
            ++counts[other.letterClass];
            boldness += other.boldness * other.letterCount;
            letterCount += other.letterCount;
            boldCounts[isBoldClass(other.letterClass) ? 1 : 0] +=
                &other != &own && other.boldness < own.boldness + 0.05;
        }
    }
    const double usual = boldness / std::max(letterCount, 1);
    const bool isNearer = usual - own.boldness < own.boldness - 1;  // than to plain letters
    const bool isBold = isBoldClass(own.letterClass) ||
                        (own.boldness > hardlyBold && ((usual > classes.GetLeastBoldness() - 0.06 && isNearer) ||
                                                       boldCounts[1] > std::max(boldCounts[0], 1)));
    const auto hasOwnFace = [&](const auto& each) {
        return own.face == classes.Get()[static_cast<std::size_t>(each.first)].face;
    };
    const bool isTold = std::ranges::any_of(
        counts, [&](const auto& each) { return hasOwnFace(each) && isBoldClass(each.first) == isBold; });
    const bool isKept = !isTold || hasOwnFace(std::pair(own.letterClass, 0));
    if (own.series.empty() && counts[own.letterClass] > 1 && isBoldClass(own.letterClass) == isBold && isKept) {
        return own.letterClass;
    }
    const auto rank = [&](const auto& each) {
        return std::tuple(isBoldClass(each.first) == isBold, isTold && hasOwnFace(each), each.second,
                          allCounts[each.first], each.first == own.letterClass);
    };
    return std::ranges::max_element(counts, {}, rank)->first;
}

}  // namespace

bool IsInCapitals(VObj::CUnicodeStringView text) {
    constexpr char16_t firstWithoutCapitals = u'\u0590';  // Hebrew, Arabic and the scripts behind them
    return std::ranges::none_of(text, TextLayout::IsSmallLetter) &&
           std::ranges::count_if(
               text, [](char16_t unit) { return TextLayout::IsLetter(unit) && unit < firstWithoutCapitals; }) > 1;
}

bool IsText(const CDocumentFacts& facts, std::size_t index) {
    const CParagraphFacts& own = facts.paragraphs[index];
    return own.lines.size() > 1 || own.ending[1] == u'.' || facts.TextOf(own).place != ETextPlace::Flow ||
           TextLayout::GetMarkerLength(own.beginning) > 0;
}

bool IsAboveText(const CDocumentFacts& facts, std::size_t index) {
    return index + 1 < facts.paragraphs.size() && facts.paragraphs[index + 1].page == facts.paragraphs[index].page &&
           IsText(facts, index + 1);
}

/// That which three of four letters don't exceed.
static double FindUsualBoldness(const CDocumentFacts& facts, const CLetterClasses& classes) {
    CMeasures all;
    for (std::size_t i = 0; i < facts.paragraphs.size(); ++i) {
        if (const double boldness = classes.GetBoldnessOf(i); boldness > 0) {
            all.emplace_back(boldness, &facts.paragraphs[i]);
        }
    }
    return FindUsual(std::move(all), 75).first;
}

VObj::CArray<std::size_t> FindBoldTitles(const CDocumentFacts& facts, const CLetterClasses& classes) {
    constexpr int32_t fewest = 5;
    constexpr int32_t most = 150;
    constexpr double larger = 1.15;
    const double usual = FindUsualBoldness(facts, classes);
    VObj::CArray<std::size_t> titles;
    for (std::size_t i = 0; i + 1 < facts.paragraphs.size(); ++i) {
        const CParagraphFacts& own = facts.paragraphs[i];
        const CParagraphFacts& next = facts.paragraphs[i + 1];
        const bool isAbove = next.page == own.page && next.GetTop() > own.GetBottom() - 0.5 * own.GetSize();
        if (!isAbove || own.letters.count < fewest || own.letters.count > most || own.isRow || own.letters.isColored ||
            facts.TextOf(own).place != ETextPlace::Flow || classes.GetBoldnessOf(i + 1) == 0) {
            continue;
        }
        const bool isLarger = own.GetSize() > larger * next.GetSize();
        const bool isAboveText = next.lines.size() > 1 || IsInTable(facts.TextOf(next).place);
        const double least =
            std::max((isLarger ? 1.2 : 1.14) * usual, (isLarger ? 1.2 : 1.17) * classes.GetBoldnessOf(i + 1));
        if ((isLarger || (isAboveText && own.GetSize() > 0.95 * next.GetSize())) && classes.GetBoldnessOf(i) > least) {
            titles.push_back(i);
        }
    }
    return titles;
}

void AlignLinesAboveTexts(const CDocumentFacts& facts, const CLetterClasses& classes, VObj::CArray<int32_t>& classOf) {
    constexpr std::size_t near = 40;  // enough for any heading to have others like it
    const VObj::CArray<CLineAboveText> lines = FindLinesAboveTexts(facts, classes);
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const std::size_t begin = i - std::min(i, near);
        const std::size_t end = std::min(lines.size(), i + near);
        classOf[lines[i].paragraph] = FindClass(lines[i], std::span(lines).subspan(begin, end - begin), classes);
    }
}

}  // namespace Synthesis
