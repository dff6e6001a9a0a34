#include "Recognition/Texts/LookAlikes.h"

#include "Recognition/Texts/DecimalMarks.h"
#include "Recognition/Texts/LettersInNumbers.h"
#include "Recognition/Texts/ReadText.h"
#include "Text/Captions.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

namespace {

using CTexts = std::span<TextLayout::CRecognizedText* const>;

/// The figure that a letter may be, or the one that it is; nothing for other letters.
char16_t GetFigure(char16_t unit) {
    constexpr VObj::CUnicodeStringView letters = u"IlOoSBZ";
    constexpr VObj::CUnicodeStringView figures = u"1100582";
    const std::size_t place = letters.find(unit);
    return TextLayout::IsDigit(unit) ? unit : place != letters.npos ? figures[place] : char16_t{0};
}

/// A number in a text, of which some figures may have been taken for letters.
struct CNumber {
    std::span<char16_t> letters;
    int32_t value = 0;

    bool IsWhole() const { return std::ranges::all_of(letters, TextLayout::IsDigit); }
    void Restore() const { std::ranges::transform(letters, letters.begin(), GetFigure); }
};

VObj::COptional<CNumber> GetNumber(std::span<char16_t> letters) {
    constexpr std::size_t longest = 4;
    if (letters.empty() || letters.size() > longest ||
        std::ranges::any_of(letters, [](char16_t unit) { return GetFigure(unit) == 0; })) {
        return std::nullopt;
    }
    CNumber number{letters};
    for (const char16_t unit : letters) {
        number.value = number.value * 10 + (GetFigure(unit) - u'0');
    }
    return number;
}

std::span<char16_t> GetLetters(TextLayout::CRecognizedText& text, VObj::CInterval part) {
    return std::span(text.text).subspan(static_cast<std::size_t>(part.begin),
                                        static_cast<std::size_t>(part.end - part.begin));
}

/// Calls `work(line)` with the letters of each line.
template <class Function>
void ForEachLine(CTexts texts, Function&& work) {
    for (TextLayout::CRecognizedText* const text : texts) {
        for (const TextLayout::CRecognizedLine& line : text->lines) {
            work(GetLetters(*text, {line.begin, line.end}));
        }
    }
}

/// The first number of "I. Wash, 2. Dry" is a "1": the next one tells. That of "I. Plants, II. Animals" isn't.
void TellNumbersOfLists(CTexts texts) {
    VObj::CArray<CNumber> numbers;
    ForEachLine(texts, [&](std::span<char16_t> line) {
        const auto mark = std::ranges::find_if(line, [](char16_t unit) { return unit == u'.' || unit == u')'; });
        const bool isLabel = mark != line.end() && line.end() - mark > 1 && mark[1] == u' ';
        if (const auto number = isLabel ? GetNumber({line.begin(), mark}) : std::nullopt) {
            numbers.push_back(*number);
        }
    });
    for (std::size_t i = 0; i + 1 < numbers.size(); ++i) {
        const bool isRoman =
            numbers[i].letters.size() > 1 && std::ranges::none_of(numbers[i].letters, TextLayout::IsDigit);
        if (!isRoman && !numbers[i].IsWhole() && numbers[i + 1].IsWhole() &&
            numbers[i].value + 1 == numbers[i + 1].value) {
            numbers[i].Restore();
        }
    }
}

/// Behind the dots of contents stand the numbers of pages, each as high as the one before it, or higher.
void TellNumbersOfContents(CTexts texts) {
    VObj::CArray<CNumber> numbers;
    ForEachLine(texts, [&](std::span<char16_t> line) {
        const auto leader = TextLayout::FindLeader({line.data(), line.size()});
        if (const auto number = leader ? GetNumber(line.subspan(leader->second)) : std::nullopt) {
            numbers.push_back(*number);
        }
    });
    for (std::size_t i = 1; i + 1 < numbers.size(); ++i) {
        if (!numbers[i].IsWhole() && numbers[i - 1].IsWhole() && numbers[i + 1].IsWhole() &&
            numbers[i - 1].value <= numbers[i].value && numbers[i].value <= numbers[i + 1].value) {
            numbers[i].Restore();
        }
    }
}

/// That of "Figure 1(b)" is taken for a letter, which typewriters even have in its place.
void TellNumbersOfFigures(CTexts texts) {
    ForEachLine(texts, [](std::span<char16_t> line) {
        const VObj::CUnicodeStringView all(line.data(), line.size());
        for (std::size_t i = all.find(u" l", 1); i != all.npos; i = all.find(u" l", i + 1)) {
            const std::size_t begin = all.find_last_of(u" (", i - 1) + 1;
            const bool isAlone = i + 2 == all.size() || !IsLetterOrDigit(all[i + 2]);
            const auto label = VObj::CUnicodeString(all.substr(begin, i - begin)) + u" 1.";
            if (isAlone && TextLayout::FindCaption(label) == TextLayout::EStyleRole::PictureCaption) {
                line[i + 1] = u'1';
            }
        }
    });
}

/// The word of "Can I help?" and "I agree" is taken for a number or a bar.
void TellWordsI(CTexts texts) {
    constexpr VObj::CUnicodeStringView before[] = {u"can",  u"could", u"did",    u"do",    u"may", u"might",
                                                   u"must", u"shall", u"should", u"would", u"will"};
    constexpr VObj::CUnicodeStringView behindNumber[] = {u"and", u"for", u"in", u"of", u"or", u"to"};
    constexpr VObj::CUnicodeStringView behind[] = {u"agree",  u"authorize", u"believe", u"certify",   u"declare",
                                                   u"hereby", u"know",      u"think",   u"understand"};
    const auto isOneOf = [](auto&& some, VObj::CUnicodeStringView word) {
        return std::ranges::find(some, word) != std::end(some);
    };
    for (TextLayout::CRecognizedText* const text : texts) {
        VObj::CUnicodeString all = text->text;
        std::ranges::replace(all, u'\n', u' ');
        for (std::size_t i = all.find_first_of(u"1|"); i != all.npos; i = all.find_first_of(u"1|", i + 1)) {
            if ((i > 0 && all[i - 1] != u' ') || i + 1 >= all.size() || all[i + 1] != u' ') {
                continue;
            }
            const std::size_t end = i > 0 ? i - 1 : 0;
            const std::size_t begin = end > 0 ? all.rfind(u' ', end - 1) + 1 : 0;
            const VObj::CUnicodeString word = TextLayout::ToSmallLetters(all.substr(begin, end - begin));
            const VObj::CUnicodeStringView rest = VObj::CUnicodeStringView(all).substr(i + 2);
            const VObj::CUnicodeStringView next(rest.begin(), std::ranges::find_if_not(rest, TextLayout::IsLetter));
            if (isOneOf(behind, next) || (isOneOf(before, word) && next.size() > 1 &&
                                          TextLayout::IsSmallLetter(next[0]) && !isOneOf(behindNumber, next))) {
                text->text[i] = u'I';
            }
        }
    }
}

/// A sign that is taken for others, told by what stands beside it.
struct CSignPlace {
    /// With "?" for the sign, "0" for any figure, "." for any end of a word, and ends of lines.
    VObj::CUnicodeStringView beside;
    VObj::CUnicodeStringView misread;
    char16_t sign;

    /// Whether it is at the beginning of a text.
    bool BeginsIn(VObj::CUnicodeStringView text) const {
        constexpr VObj::CUnicodeStringView ends = u" \n.,;:)";
        return text.size() >= beside.size() &&
               std::ranges::equal(beside, text.substr(0, beside.size()), [&](char16_t wanted, char16_t unit) {
                   return wanted == u'?'   ? Has(misread, unit)
                          : wanted == u'0' ? TextLayout::IsDigit(unit)
                          : wanted == u'.' ? Has(ends, unit)
                                           : unit == wanted;
               });
    }

private:
    static bool Has(VObj::CUnicodeStringView some, char16_t unit) { return some.find(unit) != some.npos; }
};

/// Those of "\u00A7 5-2", "at 25 \u00B0C" and "Copyright \u00A9 1996".
void TellSignsByPlace(CTexts texts) {
    constexpr CSignPlace places[] = {{u"0 ?C.", u"-*'\"\u2019\u201D", u'\u00B0'},
                                     {u"0?C.", u"*'\"\u2019\u201D", u'\u00B0'},
                                     {u" ? 0-0.", u"$", u'\u00A7'},
                                     {u" ? 00-0.", u"$", u'\u00A7'},
                                     {u"Copyright ? ", u"@", u'\u00A9'},
                                     {u"\n? 1900 ", u"@", u'\u00A9'},
                                     {u"\n? 2000 ", u"@", u'\u00A9'}};
    ForEachLine(texts, [&](std::span<char16_t> line) {
        const VObj::CUnicodeString text = u'\n' + VObj::CUnicodeString(line.begin(), line.end()) + u'\n';
        for (std::size_t i = 0; i < text.size(); ++i) {
            for (const CSignPlace& place : places) {
                if (place.BeginsIn(VObj::CUnicodeStringView(text).substr(i))) {
                    line[i + place.beside.find(u'?') - 1] = place.sign;
                }
            }
        }
    });
}

/// The mark that opens a quoted word is taken for a star, or for a single one. That of "'em" isn't.
void TellQuotationMarks(CTexts texts) {
    constexpr VObj::CUnicodeStringView single = u"*'\u2018\u2019";
    for (TextLayout::CRecognizedText* const text : texts) {
        for (const TextLayout::CRecognizedWord& each : text->words) {
            const std::span<char16_t> word = GetLetters(*text, {each.begin, each.end});
            const VObj::CUnicodeStringView own(word.data(), word.size());
            const std::size_t end = own.find_first_of(u"\"\u201D");
            const bool isQuoted = end != own.npos && end > 2 && own.find_first_of(single, 1) > end &&
                                  std::ranges::none_of(own.substr(end), TextLayout::IsLetter);
            if (isQuoted && single.find(own[0]) != single.npos &&
                (own[0] == u'*' || !TextLayout::IsSmallLetter(own[1]))) {
                word[0] = own[end] == u'"' ? u'"' : u'\u201C';
            }
        }
    }
}

/// The marks of "\u00BBText\u00AB" are taken for signs of comparison, and the first one for an "x".
void TellPointedQuotationMarks(CTexts texts) {
    constexpr std::size_t longest = 300;
    for (TextLayout::CRecognizedText* const text : texts) {
        VObj::CUnicodeString& all = text->text;
        std::size_t first = all.npos;
        for (std::size_t i = 0; i < all.size(); ++i) {
            const bool beginsWord = i == 0 || all[i - 1] <= u' ' || all[i - 1] == u'(';
            const char16_t next = i + 1 < all.size() ? all[i + 1] : u'\n';
            const bool isBeforeCapital = TextLayout::IsLetter(next) && !TextLayout::IsSmallLetter(next);
            if (beginsWord && ((all[i] == u'>' && TextLayout::IsLetter(next)) || (all[i] == u'x' && isBeforeCapital))) {
                first = i;
            } else if (all[i] == u'<') {
                const bool endsWord = !beginsWord && !TextLayout::IsLetter(next) && !TextLayout::IsDigit(next) &&
                                      next != u'/';  // as a tag does
                if (endsWord && first != all.npos && i - first < longest) {
                    all[first] = u'\u00BB';
                    all[i] = u'\u00AB';
                }
                first = all.npos;
            }
        }
    }
}

/// Whether the next letter or sign belongs to a mark, which opens a quotation then.
bool IsOpening(VObj::CUnicodeStringView text, std::size_t mark) {
    return mark + 1 < text.size() && text[mark + 1] > u' ' && (mark == 0 || !TextLayout::IsLetter(text[mark - 1]));
}

/// Small marks seem to be straight, though the other one of their quotation is curved. On a typewritten page, some seem
/// to be curved. Those of inches are straight anyway.
void MakeQuotationMarksAlike(CTexts texts) {
    constexpr VObj::CUnicodeStringView marks = u"\"\u201C\u201D\u201E";
    int32_t straight = 0;
    int32_t curved = 0;
    VObj::CArray<std::pair<char16_t*, char16_t*>> quotations;
    for (TextLayout::CRecognizedText* const text : texts) {
        VObj::CUnicodeString& all = text->text;
        char16_t* first = nullptr;
        for (std::size_t i = all.find_first_of(marks); i != all.npos; i = all.find_first_of(marks, i + 1)) {
            if (all[i] == u'"' && i > 0 && TextLayout::IsDigit(all[i - 1])) {
                continue;
            }
            ++(all[i] == u'"' ? straight : curved);
            if (IsOpening(all, i)) {
                first = &all[i];
            } else if (first != nullptr) {
                quotations.emplace_back(std::exchange(first, nullptr), &all[i]);
            }
        }
    }
    for (const auto& [first, last] : quotations) {
        if (straight >= 2 * curved && *first != u'\u201E') {
            *first = *last = u'"';
        } else if (*first == u'"' && *last == u'\u201D') {
            *first = u'\u201C';
        } else if (*first != u'"' && *last == u'"') {
            *last = *first == u'\u201E' ? u'\u201C' : u'\u201D';
        }
    }
}

/// Whether a sign stands as that of "40 x 60" does.
bool IsBetweenNumbers(VObj::CUnicodeStringView text, std::size_t position) {
    const std::size_t before = text.find_last_not_of(u' ', position - 1);
    const std::size_t behind = text.find_first_not_of(u' ', position + 1);
    return before != text.npos && behind != text.npos && TextLayout::IsDigit(text[before]) &&
           TextLayout::IsDigit(text[behind]);
}

/// Between numbers, a page has either letters or the sign: what most are.
void MakeTimesSignsAlike(CTexts texts) {
    constexpr char16_t times = u'\u00D7';
    VObj::CArray<char16_t*> all;
    for (TextLayout::CRecognizedText* const text : texts) {
        VObj::CUnicodeString& letters = text->text;
        for (std::size_t i = 1; i + 1 < letters.size(); ++i) {
            if ((letters[i] == u'x' || letters[i] == times) && IsBetweenNumbers(letters, i)) {
                all.push_back(&letters[i]);
            }
        }
    }
    const auto count = std::ranges::count_if(all, [](const char16_t* each) { return *each == times; });
    for (char16_t* const each : all) {
        *each = 2 * count >= std::ssize(all) ? times : u'x';
    }
}

/// How often a page has each of its longer words, and whether a dictionary does.
class CPageWords {
public:
    explicit CPageWords(CTexts texts) {
        ForEachWord(texts, [&](std::span<char16_t> word, bool isKnown) {
            CUse& use = uses[VObj::CUnicodeString(word.begin(), word.end())];
            ++use.count;
            use.isKnown |= isKnown;
        });
    }

    /// Spells words that no dictionary has as the others are spelt.
    void Restore(CTexts texts) const {
        ForEachWord(texts, [&](std::span<char16_t> word, bool /*isKnown*/) {
            std::ranges::copy(FindUsual(VObj::CUnicodeString(word.begin(), word.end())), word.begin());
        });
    }

private:
    struct CUse {
        int32_t count = 0;
        bool isKnown = false;
    };
    VObj::CMap<VObj::CUnicodeString, CUse> uses;

    template <class Function>
    static void ForEachWord(CTexts texts, Function&& work) {
        constexpr std::size_t fewest = 4;
        for (TextLayout::CRecognizedText* const text : texts) {
            for (const TextLayout::CRecognizedWord& each : text->words) {
                const std::span<char16_t> word =
                    GetLetters(*text, FindBetweenMarks(*text, each, u"\"\u201C\u201D\u201E'\u2018\u2019.,;:!?()"));
                if (word.size() >= fewest && std::ranges::all_of(word, TextLayout::IsLetter)) {
                    work(word, std::ranges::binary_search(text->knownWords, each.begin));
                }
            }
        }
    }

    /// The one that differs by a letter and that the page has more often, for a word that no dictionary has; else the
    /// word itself.
    VObj::CUnicodeString FindUsual(const VObj::CUnicodeString& word) const {
        constexpr std::pair<char16_t, char16_t> alike[] = {
            {u'I', u'l'}, {u'g', u'q'}, {u'c', u'e'}, {u'v', u'y'}, {u'u', u'v'}};
        const auto [own, isOwnKnown] = uses.at(word);
        for (std::size_t i = 0; i < word.size() && !isOwnKnown; ++i) {
            for (const auto& [one, another] : alike) {
                if (word[i] != one && word[i] != another) {
                    continue;
                }
                VObj::CUnicodeString other = word;
                other[i] = word[i] == one ? another : one;
                const auto found = uses.find(other);
                if (found != uses.end() && found->second.count >= (found->second.isKnown ? own : 2 * own)) {
                    return other;
                }
            }
        }
        return word;
    }
};

}  // namespace

void TellLookAlikes(CTexts texts) {
    RestoreFiguresOfNumbers(texts);
    TellMarksOfAmounts(texts);
    TellNumbersOfLists(texts);
    TellNumbersOfContents(texts);
    TellNumbersOfFigures(texts);
    TellWordsI(texts);
    TellSignsByPlace(texts);
    TellQuotationMarks(texts);
    TellPointedQuotationMarks(texts);
    MakeQuotationMarksAlike(texts);
    MakeTimesSignsAlike(texts);
    CPageWords(texts).Restore(texts);
}

}  // namespace Recognition
