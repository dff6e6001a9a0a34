#include "Recognition/Texts/Amounts.h"

#include "Recognition/Page/Pix.h"
#include "Recognition/Texts/ReadText.h"

#include <TextLayout/Amounts.h>

#include <algorithm>
#include <set>

namespace Recognition {

namespace {

using TextLayout::CRecognizedText;
using TextLayout::IsDigit;
using CWords = std::set<VObj::CUnicodeString>;

bool MayBeFigure(char16_t unit) {
    return IsDigit(unit) || unit == u'O';
}

/// From one blank or line end to the next.
VObj::CUnicodeStringView GetWordAt(VObj::CUnicodeStringView text, std::size_t begin) {
    return text.substr(begin, text.find_first_of(u" \n", begin) - begin);
}

/// Calls `work(begin)` for each word, from the last to the first, so that it may change the letters from there on.
template <class Function>
void ForEachWord(const CRecognizedText& text, Function&& work) {
    for (std::size_t i = text.text.size(); i-- > 0;) {
        const bool isFirst = i == 0 || text.text[i - 1] == u' ' || text.text[i - 1] == u'\n';
        if (isFirst && text.text[i] != u' ' && text.text[i] != u'\n') {
            work(i);
        }
    }
}

/// Where the figures before the point of "RM7.00" begin, and that point; nothing if there is none in a word.
struct CWholePart {
    std::size_t begin = 0;
    std::size_t point = 0;
};
VObj::COptional<CWholePart> FindWholePart(VObj::CUnicodeStringView word) {
    const std::size_t point = word.find(u'.');
    std::size_t begin = point;
    while (point != word.npos && begin > 0 && MayBeFigure(word[begin - 1])) {
        --begin;
    }
    return begin != point ? VObj::COptional<CWholePart>({begin, point}) : std::nullopt;
}

/// What stands before amounts that leave no doubt, as the "RM" of "RM7.00". Many have nothing.
CWords FindCurrencies(std::span<CRecognizedText* const> texts) {
    CWords currencies{u""};
    for (const CRecognizedText* const text : texts) {
        ForEachWord(*text, [&](std::size_t begin) {
            const VObj::CUnicodeStringView word = GetWordAt(text->text, begin);
            const auto whole = FindWholePart(word);
            if (whole && IsDigit(word[whole->begin])) {
                currencies.emplace(word.substr(0, whole->begin));
            }
        });
    }
    return currencies;
}

/// Whether the two decimals of an amount stand behind its point as they stand behind each other. The points that tills
/// print have much room, but less than a blank has.
bool AreDecimals(const VObj::CRect& point, const VObj::CRect& first, const VObj::CRect& second) {
    const int32_t step = MiddleOf(second).x - MiddleOf(first).x;
    const int32_t distance = MiddleOf(first).x - MiddleOf(point).x;
    return step > 0 && 5 * step < 8 * Height(first) && 2 * distance < std::max(3 * step, 2 * Height(first));
}

/// Letters and blanks in an amount that ends its line.
void RestoreFigures(CRecognizedText& text, std::size_t begin, const CWords& currencies) {
    constexpr std::size_t count = 2;
    const auto whole = FindWholePart(GetWordAt(text.text, begin));
    if (!whole || !currencies.contains(text.text.substr(begin, whole->begin))) {
        return;
    }
    const std::size_t point = begin + whole->point;
    const std::size_t end = std::min(text.text.find(u'\n', point), text.text.size());
    VObj::CArray<std::size_t> decimals;
    for (std::size_t i = point + 1; i < end; ++i) {
        if (text.text[i] != u' ') {
            decimals.push_back(i);
        }
    }
    const bool isAmount = decimals.size() == count &&
                          std::ranges::all_of(decimals, [&](std::size_t i) { return MayBeFigure(text.text[i]); });
    if (!isAmount || !AreDecimals(text.chars[point].rect, text.chars[decimals[0]].rect, text.chars[decimals[1]].rect)) {
        return;
    }
    std::replace(text.text.begin() + static_cast<std::ptrdiff_t>(begin + whole->begin),
                 text.text.begin() + static_cast<std::ptrdiff_t>(end), u'O', u'0');
    for (std::size_t i = end; i-- > point;) {
        if (text.text[i] == u' ') {
            EraseLetter(static_cast<int32_t>(i), text);
        }
    }
}

/// A speck before an amount is taken for a bracket, which nothing closes.
void DropOpenBracket(CRecognizedText& text, std::size_t begin) {
    constexpr std::size_t shortest = 5;  // "(0.28"
    const VObj::CUnicodeStringView word = GetWordAt(text.text, begin);
    const bool isAmount = word.size() >= shortest && word[0] == u'(' && word[word.size() - 3] == u'.' &&
                          std::ranges::count_if(word, IsDigit) + 2 == std::ssize(word);
    if (isAmount && text.text.find(u')', begin) == text.text.npos) {
        EraseLetter(static_cast<int32_t>(begin), text);
    }
}

/// A speck before an amount is taken for a minus, but is no wider than high.
void DropSpeck(CRecognizedText& text, std::size_t begin) {
    const VObj::CRect sign = text.chars[begin].rect;
    if (GetWordAt(text.text, begin) == u"-" && begin + 2 < text.text.size() && text.text[begin + 1] == u' ' &&
        TextLayout::HasAmount(GetWordAt(text.text, begin + 2)) && Width(sign) * 2 < Height(sign) * 3) {
        EraseLetter(static_cast<int32_t>(begin) + 1, text);
        EraseLetter(static_cast<int32_t>(begin), text);
    }
}

/// The rate of a tax, as "6" in "(6%):".
struct CRate {
    std::size_t begin = 0;
    /// Its sign.
    std::size_t end = 0;
};
VObj::COptional<CRate> FindRate(VObj::CUnicodeStringView text, std::size_t begin) {
    constexpr std::size_t longest = 2;
    const VObj::CUnicodeStringView word = GetWordAt(text, begin);
    const std::size_t first = std::min(word.find_first_not_of(u"(@="), word.size());
    const std::size_t sign = std::min(word.find_first_not_of(u"0123456789", first), word.size());
    const bool isRate = sign > first && sign - first <= longest && sign < word.size() &&
                        VObj::CUnicodeStringView(u"%XM/").find(word[sign]) != word.npos &&
                        word.find_first_not_of(u"):", sign + 1) == word.npos;
    return isRate ? VObj::COptional<CRate>({begin + first, begin + sign}) : std::nullopt;
}

/// Whether "@" or "=" stands before a rate, and not at the beginning of its line, where "@2X" is a number of pieces.
bool IsBehindSign(VObj::CUnicodeStringView text, std::size_t rate) {
    const std::size_t sign = rate > 0 ? text.find_last_not_of(u' ', rate - 1) : text.npos;
    return sign != text.npos && sign > 0 && (text[sign] == u'@' || text[sign] == u'=') && text[sign - 1] != u'\n';
}

/// The small sign that tills print behind the rates of taxes is taken for a letter or a stroke.
void RestoreRates(std::span<CRecognizedText* const> texts) {
    CWords rates;
    const auto forEach = [&](auto&& work) {
        for (CRecognizedText* const text : texts) {
            ForEachWord(*text, [&](std::size_t begin) {
                if (const auto rate = FindRate(text->text, begin)) {
                    work(*text, *rate, text->text.substr(rate->begin, rate->end - rate->begin));
                }
            });
        }
    };
    forEach([&](CRecognizedText& text, const CRate& rate, const VObj::CUnicodeString& number) {
        if (text.text[rate.end] == u'%' || IsBehindSign(text.text, rate.begin)) {
            text.text[rate.end] = u'%';
            rates.insert(number);
        }
    });
    forEach([&](CRecognizedText& text, const CRate& rate, const VObj::CUnicodeString& number) {
        const bool isFirst = rate.begin == 0 || text.text[rate.begin - 1] == u'\n';
        if (!isFirst && rates.contains(number)) {
            text.text[rate.end] = u'%';
        }
    });
}

/// The words beside one of a line, with a blank in its place; empty where one is missing.
VObj::CUnicodeString GetNeighbours(VObj::CUnicodeStringView text, std::size_t begin) {
    const std::size_t end = begin + GetWordAt(text, begin).size();
    if (begin < 2 || text[begin - 1] != u' ' || end + 1 >= text.size() || text[end] != u' ') {
        return {};
    }
    const std::size_t before = text.find_last_of(u" \n", begin - 2) + 1;  // none is the one before the first
    const VObj::CUnicodeStringView next = GetWordAt(text, end + 1);
    return VObj::CUnicodeString(text.substr(before, begin - before)).append(next.substr(0, next.find_first_of(u":,")));
}

/// Some tills strike their zeros through, so that "0%" becomes "@X". It stands between the same words as other rates.
void RestoreZeroRates(std::span<CRecognizedText* const> texts) {
    CWords places;
    for (const CRecognizedText* const text : texts) {
        ForEachWord(*text, [&](std::size_t begin) {
            const auto rate = FindRate(text->text, begin);
            if (rate && text->text[rate->end] == u'%') {
                places.insert(GetNeighbours(text->text, begin));
            }
        });
    }
    places.erase(u"");
    for (CRecognizedText* const text : texts) {
        ForEachWord(*text, [&](std::size_t begin) {
            const VObj::CUnicodeStringView word = GetWordAt(text->text, begin);
            if (word.size() == 2 && VObj::CUnicodeStringView(u"0@OD").find(word[0]) != word.npos &&
                VObj::CUnicodeStringView(u"%XM/").find(word[1]) != word.npos &&
                places.contains(GetNeighbours(text->text, begin))) {
                text->text.replace(begin, 2, u"0%");
            }
        });
    }
}

}  // namespace

void RestoreAmounts(std::span<CRecognizedText* const> texts) {
    const CWords currencies = FindCurrencies(texts);
    for (CRecognizedText* const text : texts) {
        ForEachWord(*text, [&](std::size_t begin) {
            RestoreFigures(*text, begin, currencies);
            DropOpenBracket(*text, begin);
            DropSpeck(*text, begin);
        });
    }
    RestoreRates(texts);
    RestoreZeroRates(texts);
}

}  // namespace Recognition
