/*
 * Corrects the marks and lone figures of numbers by what the other texts of the same table or page
 * show. The functions work by majority: they count what is beyond doubt first, and change the
 * doubtful texts if the count is clear enough. ForEachDecimalMark and ForEachNumber find the
 * places and hand them out to be changed where they stand. One unit is put in the place of one
 * other, so the frames of the characters still match the text.
 */
#include "Recognition/Texts/DecimalMarks.h"

#include "Recognition/Page/Shapes.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

/// Calls `work(mark)` for each mark between two figures behind which neither three figures stand, as behind thousands,
/// nor another mark, as in dates and lists. "1,2" may be two notes.
template <class Function>
static void ForEachDecimalMark(VObj::CUnicodeString& text, Function&& work) {
    // Compared with a length that includes the mark, so three figures are the fewest: "1,25"
    // passes with four units, "1,2" fails with three.
    constexpr std::ptrdiff_t fewestFigures = 3;
    const auto isMark = [](char16_t unit) { return unit == u'.' || unit == u','; };
    for (auto mark = std::ranges::find_if(text, isMark); mark != text.end();
         mark = std::find_if(mark + 1, text.end(), isMark)) {
        const auto end = std::find_if_not(mark + 1, text.end(), TextLayout::IsDigit);
        // Runs backwards from the mark; base() then gives the first figure of the run before it,
        // or the mark itself if there is none.
        const auto begin = std::find_if_not(std::reverse_iterator(mark), text.rend(), TextLayout::IsDigit).base();
        // In "12.05.2020" either mark has the other at the end of its figures, so neither counts.
        // The same holds for "1.234,56".
        const bool isList = (end != text.end() && isMark(*end)) || (begin != text.begin() && isMark(begin[-1]));
        if (mark != begin && end - mark > 1 && end - mark != 4 && end - begin > fewestFigures && !isList) {
            work(*mark);
        }
    }
}

/// Whether behind the first mark of a number stand that many groups of three figures or more, as in "7,720.000".
static bool HasThousands(VObj::CUnicodeStringView number, std::size_t fewestGroups) {
    // For "7,720.000" the first mark is at 1, and the size of 9 is 1 + 2 * 4, which makes two
    // groups. Without a mark the position is npos, which fails the test for at most three figures.
    constexpr std::size_t ofGroup = 3;
    const std::size_t first = number.find_first_of(u".,");
    bool isDivided = first > 0 && first <= ofGroup && number.size() >= first + fewestGroups * (ofGroup + 1) &&
                     number[0] != u'0' && (number.size() - first) % (ofGroup + 1) == 0;
    for (std::size_t i = first; isDivided && i < number.size(); ++i) {
        // Counted from the first mark, each fourth unit must be a mark and the others figures.
        // Which mark it is doesn't matter here.
        isDivided = TextLayout::IsDigit(number[i]) == ((i - first) % (ofGroup + 1) != 0);
    }
    return isDivided;
}

/// Where decimals have points, and never three figures behind them, thousands have commas.
static void RestoreThousands(std::span<TextLayout::CRecognizedText* const> cells) {
    // The length of "0.125". One such cell shows that three figures may be decimals, so no cell is
    // changed then.
    constexpr std::size_t withThreeDecimals = 5;
    const auto hasThreeDecimals = [](const TextLayout::CRecognizedText* cell) {
        return cell->text.size() == withThreeDecimals && cell->text.starts_with(u"0.");
    };
    if (std::ranges::any_of(cells, hasThreeDecimals)) {
        return;
    }
    for (TextLayout::CRecognizedText* const cell : cells) {
        // Two groups are needed, since "7.720" may have three decimals. "7.720.000" can't, and
        // becomes "7,720,000".
        if (HasThousands(cell->text, 2)) {
            std::ranges::replace(cell->text, u'.', u',');
        }
    }
}

void RestoreDecimalPoints(std::span<TextLayout::CRecognizedText* const> cells) {
    constexpr int32_t fewestPoints = 20;
    constexpr int32_t fewestForComma = 10;
    int32_t points = 0;
    int32_t commas = 0;
    for (TextLayout::CRecognizedText* const cell : cells) {
        ForEachDecimalMark(cell->text, [&](char16_t mark) { ++(mark == u'.' ? points : commas); });
    }
    // At least 20 points, and ten for each comma: with 3 commas it takes 30. Below that, commas
    // may well be the decimal marks of this table, and nothing is changed.
    if (points < std::max(fewestPoints, fewestForComma * commas)) {
        return;
    }
    for (TextLayout::CRecognizedText* const cell : cells) {
        ForEachDecimalMark(cell->text, [](char16_t& mark) { mark = u'.'; });
    }
    RestoreThousands(cells);
}

/// Calls `work(number)` for each number with marks in a text: from its first figure to its last.
template <class Function>
static void ForEachNumber(VObj::CUnicodeString& text, Function&& work) {
    constexpr VObj::CUnicodeStringView signs = u"0123456789.,";
    for (std::size_t begin = text.find_first_of(signs), end = 0; begin != text.npos;
         begin = text.find_first_of(signs, end)) {
        end = std::min(text.find_first_not_of(signs, begin), text.size());
        // Leaves out marks that end a sentence or a list: of "12.50," the number is "12.50". The
        // work gets a view into the text, so it may replace units but must not change the length.
        const std::size_t last = text.find_last_not_of(u".,", end - 1);
        const bool isInWord = (begin > 0 && TextLayout::IsLetter(text[begin - 1])) ||
                              (end < text.size() && TextLayout::IsLetter(text[end]));
        if (!isInWord && TextLayout::IsDigit(text[begin]) && last != text.npos && last > begin) {
            work(std::span(text).subspan(begin, last + 1 - begin));
        }
    }
}

void TellMarksOfAmounts(std::span<TextLayout::CRecognizedText* const> texts) {
    // The mark and the two figures behind it.
    constexpr std::size_t withDecimals = 3;
    const auto isMark = [](char16_t unit) { return unit == u'.' || unit == u','; };
    const auto hasTwoDecimals = [&](std::span<char16_t> number) {
        return number.size() > withDecimals && isMark(number[number.size() - withDecimals]);
    };
    int32_t points = 0;
    int32_t commas = 0;
    const auto forEach = [&](auto&& work) {
        std::ranges::for_each(texts, [&](TextLayout::CRecognizedText* text) { ForEachNumber(text->text, work); });
    };
    // This pass must be over before the next begins, as the majority has to be known. Amounts with
    // one mark, as "20.94", have a vote; those with more are the doubtful ones.
    forEach([&](std::span<char16_t> number) {
        if (hasTwoDecimals(number) && std::ranges::count_if(number, isMark) == 1) {
            ++(number[number.size() - withDecimals] == u'.' ? points : commas);
        }
    });
    forEach([&](std::span<char16_t> number) {
        if (!hasTwoDecimals(number)) {
            return;
        }
        char16_t& decimal = number[number.size() - withDecimals];
        const std::span<char16_t> whole = number.first(number.size() - withDecimals);
        const auto isAlike = [&](char16_t unit) { return TextLayout::IsDigit(unit) || unit == decimal; };
        // In "1.020.94" the whole part "1.020" has the same mark as the decimals, so one of them
        // is wrong. "1,020.94" is left as it is, and so is the date "12.05.94", whose "12.05" has
        // no group of three.
        if (HasThousands({whole.data(), whole.size()}, 1) && std::ranges::all_of(whole, isAlike)) {
            // With more commas on the page the result is "1.020,94", with more points "1,020.94".
            // In a tie the decimal mark stays, and that of the thousands gives way.
            decimal = points > commas ? u'.' : commas > points ? u',' : decimal;
            std::ranges::replace_if(whole, isMark, decimal == u'.' ? u',' : u'.');
        }
    });
}

void RestoreLoneFigures(std::span<TextLayout::CRecognizedText* const> cells) {
    constexpr int32_t fewestNumbers = 3;
    constexpr int32_t fewestForOther = 3;
    for (TextLayout::CRecognizedText* const cell : cells) {
        const bool isZero = cell->text == u"O" || cell->text == u"o";
        if (!isZero && cell->text != u"I" && cell->text != u"l" && cell->text != u"|") {
            continue;
        }
        const int32_t middle = MiddleOf(cell->chars[0].rect).x;
        int32_t numbers = 0;
        int32_t others = 0;
        for (const TextLayout::CRecognizedText* const each : cells) {
            // The cell needn't be in the same column by name: its one line has to pass over or
            // under the middle of the lone character.
            const bool isBelow = each != cell && each->lines.size() == 1 && each->lines[0].rect.left < middle &&
                                 each->lines[0].rect.right > middle;
            if (isBelow) {
                ++(std::ranges::any_of(each->text, TextLayout::IsLetter) ? others : numbers);
            }
        }
        // Three numbers at least, and three for each cell with letters: two of those call for six.
        // A cell restored earlier in this loop has no letter any more, and so counts as a number
        // for the later ones.
        if (numbers >= std::max(fewestNumbers, fewestForOther * others)) {
            cell->text = isZero ? u"0" : u"1";
        }
    }
}

}  // namespace Recognition
