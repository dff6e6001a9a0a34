#include "Recognition/Texts/LetterCase.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/SmallShapes.h"
#include "Text/LineLooks.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

namespace {

constexpr char16_t CaseBit = 0x20;

/// Whether a capital looks like its small letter, or nearly so.
bool HasTwin(char16_t letter) {
    constexpr VObj::CUnicodeStringView capitals = u"CMOSVWXZ";
    return capitals.find(letter) != capitals.npos;
}

/// Whether a small letter is neither tall nor reaches below the line.
bool IsLow(char16_t letter) {
    constexpr VObj::CUnicodeStringView low = u"acemnorsuvwxz";
    return low.find(letter) != low.npos;
}

/// Of figures too, as the highest one of a number is as high in all fonts.
bool IsAsHighAsCapitals(char16_t letter) {
    constexpr VObj::CUnicodeStringView small = u"bdfhkl";
    return TextLayout::IsDigit(letter) || small.find(letter) != small.npos || IsCapital(letter);
}

}  // namespace

void RestoreCase(std::span<CReadLetter> word) {
    int32_t lowest = INT32_MAX;  // others may have accents
    int32_t highest = 0;
    int32_t lowestCapital = INT32_MAX;
    for (const CReadLetter& letter : word) {
        const char16_t read = letter.text[0];
        const int32_t height = Height(letter.found.rect);
        if (IsLow(read)) {
            lowest = std::min(lowest, height);
        } else if (IsAsHighAsCapitals(read) && !HasTwin(read)) {
            highest = std::max(highest, height);
            lowestCapital = IsCapital(read) ? std::min(lowestCapital, height) : lowestCapital;
        }
    }
    const int32_t small = lowest == INT32_MAX ? highest * 3 / 4 : lowest;
    for (CReadLetter& letter : word) {
        // In the "s" of "1870s" an engine may see an "8", which is no lower than other figures.
        const bool isEight = letter.text == u"8" && std::ranges::any_of(letter.others, [](const auto& other) {
                                 return other.quality > 50 && (other.text == u"S" || other.text == u"s");
                             });
        const int32_t height = Height(letter.found.rect);
        constexpr int32_t pixel = 1;  // a "w" may be measured so much lower than the "s" beside it
        const bool isAsLow = (height - pixel) * 100 <= small * 107 && height * 100 >= small * 88;
        // Where other capitals are as low, all are small ones.
        const bool hasTwin = letter.text.size() == 1 && HasTwin(letter.text[0]);
        if (letter.IsOneOf(u"\u00D6\u00DC") && height <= highest) {  // dots above a capital are higher than all others
            letter.text[0] |= CaseBit;
        }
        if ((isEight || hasTwin) && isAsLow && height * 10 / 9 < lowestCapital) {
            letter.text = isEight ? u's' : static_cast<char16_t>(letter.text[0] | CaseBit);
        }
    }
}

void RestoreCapitals(CReadWord& word) {
    constexpr VObj::CUnicodeStringView tall = u"bdhkl";
    int32_t low = 0;
    int32_t high = 0;
    bool isCode = false;  // in which no small letter is as high as the figures
    for (const CReadLetter& letter : word.letters) {
        const char16_t read = letter.text[0];
        const int32_t height = Height(letter.found.rect);
        if (TextLayout::IsDigit(read) && static_cast<float>(height) > 1.25f * word.smallLetterHeight) {
            isCode = true;
            high = std::max(high, height);
        }
        const bool hasTwin = HasTwin(read & ~CaseBit);
        low = IsLow(read) && !hasTwin ? std::max(low, height) : low;
        high = tall.find(read) != tall.npos || (IsCapital(read) && !hasTwin) ? std::max(high, height) : high;
    }
    for (CReadLetter& letter : word.letters) {
        const char16_t read = letter.text[0];
        const int32_t height = Height(letter.found.rect);
        const bool isHigh = high > 0 ? height * 100 >= high * 92 : low > 0 && height * 100 >= low * 130;
        const auto capital = static_cast<char16_t>(read & ~CaseBit);
        const bool mayBeCapital =
            HasTwin(capital) && (isCode || letter.MayBe(VObj::CUnicodeStringView(&capital, 1), 20));
        if (IsLow(read) && mayBeCapital && isHigh && height * 100 >= low * 120 &&
            (letter.found.rect.bottom - word.baseline) * 6 < height) {  // else it has a cedilla
            const CPix pixels = Cut(word.ink, letter.found.rect);
            if (pixels != nullptr && FindShapes(pixels.get()).size() == 1) {  // else it has an accent
                letter.text = capital;
            }
        }
    }
}

void RestoreLoneCase(TextLayout::CRecognizedText& text) {
    for (const TextLayout::CRecognizedLine& line : text.lines) {
        VObj::CArray<int32_t> low;
        VObj::CArray<int32_t> high;
        VObj::CArray<std::size_t> lone;
        auto word = std::ranges::lower_bound(text.words, line.begin, {}, &TextLayout::CRecognizedWord::begin);
        for (; word != text.words.end() && word->end <= line.end; ++word) {
            for (int32_t i = word->begin; i < word->end; ++i) {
                const auto letter = static_cast<std::size_t>(i);
                const char16_t read = text.text[letter];
                const int32_t height = Height(text.chars[letter].rect);
                if (word->end - word->begin == 1 && HasTwin(read)) {
                    lone.push_back(letter);
                } else if (IsLow(read)) {
                    low.push_back(height);
                } else if (IsAsHighAsCapitals(read)) {
                    high.push_back(height);
                }
            }
        }
        // The frames of letters that touch may be too high.
        const int32_t small = low.empty() ? TextLayout::MedianOf(std::move(high)) * 3 / 4 : std::ranges::min(low);
        for (const std::size_t letter : lone) {
            if (small > 0 && Height(text.chars[letter].rect) * 100 <= small * 112) {
                text.text[letter] |= CaseBit;
            }
        }
    }
}

void RestoreCase(const VObj::CArray<TextLayout::CRecognizedText*>& cells) {
    constexpr std::size_t enough = 10;
    VObj::CArray<int32_t> low;
    for (const TextLayout::CRecognizedText* const cell : cells) {
        for (std::size_t i = 0; cell->text.size() > 1 && i < cell->text.size(); ++i) {
            if (IsLow(cell->text[i])) {
                low.push_back(Height(cell->chars[i].rect));
            }
        }
    }
    if (low.size() < enough) {
        return;
    }
    const int32_t small = TextLayout::MedianOf(std::move(low));
    for (TextLayout::CRecognizedText* const cell : cells) {
        const bool isLone = cell->text.size() == 1 && HasTwin(cell->text[0] & ~CaseBit);
        const int32_t height = isLone ? Height(cell->chars[0].rect) * 100 : 0;
        if (isLone && height <= small * 112) {
            cell->text[0] |= CaseBit;
        } else if (isLone && height >= small * 130) {
            cell->text[0] &= ~CaseBit;
        }
    }
}

void RestoreFirstI(TextLayout::CRecognizedText& text) {
    constexpr VObj::CUnicodeStringView tall = u"bdhkl";
    constexpr int32_t fewest = 4;  // letters of an unknown word; nearly every shorter one is known
    constexpr int32_t leastDifference = 2;
    for (const TextLayout::CRecognizedWord& word : text.words) {
        const auto first = static_cast<std::size_t>(word.begin);
        const bool isName = std::all_of(text.text.begin() + word.begin + 1, text.text.begin() + word.end - 1,
                                        TextLayout::IsSmallLetter);  // not as "l'orage"; the last one may be a mark
        if (text.text[first] != u'l' || word.end - word.begin < fewest || !isName ||
            std::ranges::find(text.knownWords, word.begin) != text.knownWords.end()) {
            continue;
        }
        const auto line = std::ranges::find_if(text.lines, [&](const auto& each) { return each.end >= word.end; });
        VObj::CArray<int32_t> heights;
        for (auto i = static_cast<std::size_t>(line->begin); i < static_cast<std::size_t>(line->end); ++i) {
            if (i != first && tall.find(text.text[i]) != tall.npos) {
                heights.push_back(Height(text.chars[i].rect));
            }
        }
        if (!heights.empty() &&
            TextLayout::MedianOf(std::move(heights)) - Height(text.chars[first].rect) >= leastDifference) {
            text.text[first] = u'I';
        }
    }
}

}  // namespace Recognition
