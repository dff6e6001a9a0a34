/*
 * Turns letters that were read in place of figures back into figures, and in one case zeros back
 * into letters, word by word within the lines of a page. RestoreFiguresOfNumbers first asks
 * whether the page has real prices, then cuts each line at its blanks into parts that refer to the
 * text itself, and hands them to rules that look at a word and its neighbours. The rules write in
 * place, so later ones see what earlier ones have changed, and their order matters. None of them
 * changes the length of a text, which keeps the offsets of lines and the boxes of letters valid.
 */
#include "Recognition/Texts/LettersInNumbers.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

namespace {

using TextLayout::CRecognizedText;
using TextLayout::IsDigit;
using TextLayout::IsLetter;

constexpr VObj::CUnicodeStringView Currencies = u"$\u00A3\u20AC";

bool IsFigureOrO(char16_t unit) {
    return IsDigit(unit) || unit == u'o' || unit == u'O';
}

/// A part of a text, whose letters may change.
class CWordPart {
public:
    CWordPart(CRecognizedText& itsText, std::size_t itsBegin, std::size_t itsEnd)
        : text(itsText), begin(itsBegin), end(itsEnd) {}

    // A view of the text itself, not a copy: it shows what RestoreZeros and Replace have written
    // since.
    VObj::CUnicodeStringView Get() const { return VObj::CUnicodeStringView(text.text).substr(begin, end - begin); }
    CWordPart Cut(std::size_t from, std::size_t to) const { return {text, begin + from, begin + to}; }

    bool MayBeNumber(std::size_t length) const {
        return end - begin == length && std::ranges::all_of(Get(), IsFigureOrO);
    }
    /// But no raised letter, as that of "1o".
    void RestoreZeros() {
        // As y grows downwards, a letter is raised if it ends above the bottom of some figure of
        // the part by more than two fifths of that figure's height: beside one that is 20 high, 9
        // is enough (45 > 40), 8 isn't.
        const auto isRaised = [&](std::size_t letter) {  // old figures may reach below the line
            const int32_t bottom = text.chars[letter].rect.bottom;
            for (std::size_t i = begin; i < end; ++i) {
                const VObj::CRect& other = text.chars[i].rect;
                if (IsDigit(text.text[i]) && (other.bottom - bottom) * 5 > (other.bottom - other.top) * 2) {
                    return true;
                }
            }
            return false;
        };
        // A zero that is put in counts as a figure for the letters after it, so they are measured
        // against its box too.
        for (std::size_t i = begin; i < end; ++i) {
            if (!IsDigit(text.text[i]) && IsFigureOrO(text.text[i]) && !isRaised(i)) {
                text.text[i] = u'0';
            }
        }
    }
    // `letters` must not be longer than the part, or they would run into what follows it. If they
    // are shorter, the rest of the part stays.
    void Replace(VObj::CUnicodeStringView letters) { std::ranges::copy(letters, text.text.begin() + ToOffset(begin)); }

private:
    CRecognizedText& text;
    std::size_t begin;
    std::size_t end;

    static std::ptrdiff_t ToOffset(std::size_t place) { return static_cast<std::ptrdiff_t>(place); }
};

/// The words of each line, as blanks divide them.
VObj::CArray<CWordPart> GetWords(CRecognizedText& text, const TextLayout::CRecognizedLine& line) {
    VObj::CArray<CWordPart> words;
    const auto end = static_cast<std::size_t>(line.end);
    for (auto begin = static_cast<std::size_t>(line.begin); begin < end;) {
        const std::size_t blank = std::min(text.text.find(u' ', begin), end);
        // Blanks in a row give no empty word, so that the rules may read a word's first letter
        // without asking.
        if (blank > begin) {
            words.emplace_back(text, begin, blank);
        }
        begin = blank + 1;
    }
    return words;
}

/// Whether letters that may be zeros are some, by what stands around them in their word. "CO2", "H2O2" and "2of3" have
/// others.
bool IsNumber(VObj::CUnicodeStringView word, std::size_t begin, std::size_t end) {
    constexpr std::ptrdiff_t fewestInName = 3;
    const VObj::CUnicodeStringView number = word.substr(begin, end - begin);
    const auto figures = std::ranges::count_if(number, IsDigit);
    const bool isBehindLetter = begin > 0 && IsLetter(word[begin - 1]);
    const bool isBeforeLetter = end < word.size() && IsLetter(word[end]);
    // In "1Okg", the small "k" begins a unit, and one figure is enough. In "2of3", the small "o"
    // of "2o" speaks for a word, so three would be needed.
    const bool isBeforeUnit = isBeforeLetter && !TextLayout::IsCapital(word[end]) && number.find(u'o') == number.npos;
    // A mark in the second place with a figure behind it, as in "o,5": this lets "o,5h" pass in
    // spite of its small "o".
    const bool isDecimal = number.size() > 2 && !IsLetter(number[1]) && !IsDigit(number[1]) && IsDigit(number[2]);
    if (isBehindLetter || (isBeforeLetter && !isBeforeUnit && !isDecimal)) {
        return figures >= fewestInName;
    }
    // A part that begins with a letter needs a second figure: "8OO" passes with one, "O119" with
    // three, but "o2" is left to RestoreZerosInRows.
    return figures >= (IsDigit(number[0]) || isDecimal ? 1 : 2);
}

/// "8OO", "$6,ooo", "555-O119" and "o,5h".
void RestoreZerosBesideFigures(CWordPart& part) {
    const VObj::CUnicodeStringView word = part.Get();
    for (std::size_t begin = 0, end = 0; begin < word.size(); begin = end + 1) {
        // A point or comma belongs to the part only between two figures or letters like them, so
        // "6,ooo" is one part, and the full stop of a sentence ends it.
        for (end = begin; end < word.size() && (IsFigureOrO(word[end]) || (end > begin && end + 1 < word.size() &&
                                                                           (word[end] == u'.' || word[end] == u',') &&
                                                                           IsFigureOrO(word[end + 1])));) {
            ++end;
        }
        if (end > begin && IsNumber(word, begin, end)) {
            const bool isInCode = begin > 0 && TextLayout::IsCapital(word[begin - 1]);  // "RABO0198" has another letter
            part.Cut(isInCode ? std::min(word.find_first_not_of(u'O', begin), end) : begin, end).RestoreZeros();
        }
    }
}

/// "o2 55 o1 60": numbers of two figures in a row.
void RestoreZerosInRows(VObj::CArray<CWordPart>& words) {
    constexpr std::ptrdiff_t fewest = 3;
    const auto isPair = [](const CWordPart& word) { return word.MayBeNumber(2); };
    for (auto first = std::ranges::find_if(words, isPair); first != words.end();) {
        const auto end = std::find_if_not(first, words.end(), isPair);
        // One word of figures alone must vouch for the others, as "55" does in "o2 55 o1 60".
        const bool isAnyWhole =
            std::any_of(first, end, [](const CWordPart& word) { return std::ranges::all_of(word.Get(), IsDigit); });
        if (end - first >= fewest && isAnyWhole) {
            std::for_each(first, end, [](CWordPart& word) { word.RestoreZeros(); });
        }
        first = std::find_if(end, words.end(), isPair);
    }
}

/// The first group of an account's number, as in "GBoo ABCD 0012", has two letters and two figures.
void RestoreAccount(CWordPart& first, const CWordPart& bank, const CWordPart& next) {
    constexpr std::size_t length = 4;
    const auto isOfCode = [](char16_t unit) { return IsDigit(unit) || TextLayout::IsCapital(unit); };
    const VObj::CUnicodeStringView begin = first.Get();
    // The last group may still have letters for zeros, as its own turn comes later; a single
    // figure in it is enough.
    if (begin.size() == length && std::ranges::all_of(begin.substr(0, 2), TextLayout::IsCapital) &&
        first.Cut(2, length).MayBeNumber(2) && bank.Get().size() == length &&
        std::ranges::all_of(bank.Get(), isOfCode) && next.MayBeNumber(length) &&
        std::ranges::any_of(next.Get(), IsDigit)) {
        first.Cut(2, length).RestoreZeros();
    }
}

/// Old figures are as small as letters: "$5" and "\u00A310" are taken for "$s" and "\u00A3IO".
void RestorePrice(CWordPart& price) {
    // Both strings go together by position: "s" and "S" stand for "5", "g" for "9".
    constexpr VObj::CUnicodeStringView letters = u"oOIlsSBZg";
    constexpr VObj::CUnicodeStringView figures = u"001155829";
    const VObj::CUnicodeStringView word = price.Get();
    // Marks at the end aren't part of the price and stay as they are. The currency's sign is none
    // of them, so `end` is at least 1.
    const std::size_t end = word.find_last_not_of(u".,;:!?)") + 1;
    VObj::CUnicodeString restored(word.substr(0, end));
    for (std::size_t i = 1; i < end; ++i) {
        const std::size_t figure = letters.find(word[i]);
        if (figure != letters.npos) {
            restored[i] = figures[figure];
        } else if (!IsDigit(word[i]) && word[i] != u'.' && word[i] != u',') {
            // Only the copy has changed so far, so a word with some other letter or sign stays
            // whole.
            return;
        }
    }
    price.Replace(restored);
}

/// Whether a page has prices with a currency's sign before them, unlike the names "$s" of a program.
bool HasPrices(std::span<CRecognizedText* const> texts) {
    return std::ranges::any_of(texts, [](const CRecognizedText* text) {
        const VObj::CUnicodeStringView all = text->text;
        for (std::size_t i = all.find_first_of(Currencies); i < all.size(); i = all.find_first_of(Currencies, i + 1)) {
            if (i + 1 < all.size() && IsDigit(all[i + 1])) {
                return true;
            }
        }
        return false;
    });
}

/// The Polish name of a company with limited liability ends with "z o.o.".
void RestoreCompany(const CWordPart& before, CWordPart& end) {
    // RestoreZerosBesideFigures has to run first: it makes "0.0." of a half misread "0.o.", which
    // is then found here.
    if (TextLayout::ToSmallLetters(before.Get()) == u"z" && end.Get().starts_with(u"0.0.")) {
        end.Replace(u"o.o.");
    }
}

/// British postcodes, as "EP2 1NN" at the end of a line: the second part begins with a figure.
void RestorePostcode(const CWordPart& before, CWordPart& end) {
    constexpr std::size_t length = 3;
    const VObj::CUnicodeStringView area = before.Get();
    const VObj::CUnicodeStringView word = end.Get();
    // Two capitals with one or two figures behind them, as "EP2" or "EP12". Other forms of area
    // are left alone.
    const bool isArea = area.size() > 2 && area.size() <= length + 1 && TextLayout::IsCapital(area[0]) &&
                        TextLayout::IsCapital(area[1]) && std::ranges::all_of(area.substr(2), IsDigit);
    if (isArea && word.size() == length && std::ranges::all_of(word, TextLayout::IsCapital) &&
        (word[0] == u'I' || word[0] == u'O')) {
        end.Cut(0, 1).Replace(word[0] == u'I' ? u"1" : u"0");
    }
}

}  // namespace

void RestoreFiguresOfNumbers(std::span<CRecognizedText* const> texts) {
    // Asked before anything changes, and of all texts together: a price in one block vouches for
    // those in another.
    const bool hasPrices = HasPrices(texts);
    for (CRecognizedText* const text : texts) {
        for (const TextLayout::CRecognizedLine& line : text->lines) {
            VObj::CArray<CWordPart> words = GetWords(*text, line);
            for (std::size_t i = 0; i < words.size(); ++i) {
                if (hasPrices && Currencies.find(words[i].Get()[0]) != Currencies.npos) {
                    RestorePrice(words[i]);
                }
                // This also serves prices that RestorePrice gives up: the "/" of "$6,ooo/kg" stops
                // it, but the zeros beside the "6" are still restored.
                RestoreZerosBesideFigures(words[i]);
                if (i + 2 < words.size()) {
                    RestoreAccount(words[i], words[i + 1], words[i + 2]);
                }
                if (i > 0) {
                    RestoreCompany(words[i - 1], words[i]);
                }
            }
            // Needs the whole line, after each word has had its own turn: those that became whole
            // numbers there can now vouch for their row.
            RestoreZerosInRows(words);
            if (words.size() > 1) {
                RestorePostcode(words[words.size() - 2], words.back());
            }
        }
    }
}

}  // namespace Recognition
