#include "Pdf/TextOrder.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace PdfService {

namespace {

using CLetter = Brisca::CPageText::CLetter;

struct CWord {
    std::size_t begin = 0;
    std::size_t end = 0;
    /// Where its text stands among all texts.
    std::size_t text = 0;
};

VObj::CArray<CWord> FindWords(const VObj::CArray<CLetter>& letters) {
    VObj::CArray<CWord> words;
    for (std::size_t i = 0; i < letters.size(); ++i) {
        if (i == 0 || letters[i - 1].endsWord) {
            words.push_back({i, i});
        }
        words.back().end = i + 1;
    }
    return words;
}

/// A word belongs to the text that begins last before it on its line, or else to that of the word before it.
void FindTexts(const std::vector<std::array<float, 2>>& begins, const VObj::CArray<CLetter>& letters,
               VObj::CArray<CWord>& words) {
    constexpr std::size_t none = SIZE_MAX;
    constexpr std::size_t heightCount = 4096;
    const auto heightOf = [](float y) { return static_cast<std::size_t>(y * (heightCount - 1)); };
    VObj::CArray<std::size_t> lastTexts(heightCount, none);
    VObj::CArray<std::size_t> texts(begins.size());
    std::iota(texts.begin(), texts.end(), 0);
    std::ranges::stable_sort(texts, {}, [&](std::size_t text) { return begins[text][0]; });
    VObj::CArray<CWord*> fromLeft;
    std::ranges::transform(words, std::back_inserter(fromLeft), [](CWord& word) { return &word; });
    std::ranges::stable_sort(fromLeft, {}, [&](const CWord* word) { return letters[word->begin].left; });
    auto next = texts.begin();
    for (CWord* const word : fromLeft) {
        const CLetter& first = letters[word->begin];
        for (; next != texts.end() && begins[*next][0] <= (first.left + first.right) / 2; ++next) {
            lastTexts[heightOf(begins[*next][1])] = *next;
        }
        // The line runs through the lower half of a letter's frame.
        word->text = none;
        for (std::size_t y = heightOf((first.top + first.bottom) / 2); y <= heightOf(first.bottom); ++y) {
            const std::size_t text = lastTexts[y];
            if (text != none && (word->text == none || begins[text][0] > begins[word->text][0])) {
                word->text = text;
            }
        }
    }
    std::size_t last = 0;
    for (CWord& word : words) {
        last = word.text = word.text == none ? last : word.text;
    }
}

}  // namespace

VObj::CArray<std::size_t> OrderWords(const std::vector<std::array<float, 2>>& begins, VObj::CArray<CLetter>& letters) {
    VObj::CArray<CWord> words = FindWords(letters);
    FindTexts(begins, letters, words);
    std::ranges::stable_sort(words, {}, &CWord::text);
    VObj::CArray<CLetter> ordered;
    VObj::CArray<std::size_t> texts;
    for (const CWord& word : words) {
        ordered.insert(ordered.end(), letters.begin() + static_cast<std::ptrdiff_t>(word.begin),
                       letters.begin() + static_cast<std::ptrdiff_t>(word.end));
        texts.resize(ordered.size(), word.text);
    }
    letters = std::move(ordered);
    return texts;
}

void AddSigns(VObj::CArray<CLetter> signs, VObj::CArray<CLetter>& letters) {
    std::ranges::sort(signs, {}, [](const CLetter& sign) { return sign.left; });
    for (CLetter& sign : signs) {
        std::erase_if(letters, [&](const CLetter& letter) {
            const float x = (letter.left + letter.right) / 2;
            const float y = (letter.top + letter.bottom) / 2;
            return x > sign.left && x < sign.right && y > sign.top && y < sign.bottom;
        });
        const float middle = (sign.top + sign.bottom) / 2;
        const auto roomTo = [&](const CLetter& letter) {
            const bool isOnLine = letter.top < middle && letter.bottom > middle;
            return isOnLine ? std::max(letter.left - sign.right, sign.left - letter.right) : INFINITY;
        };
        const auto next = std::ranges::min_element(letters, {}, roomTo);
        if (next != letters.end() && roomTo(*next) < INFINITY) {
            sign.top = next->top;
            sign.bottom = next->bottom;
            sign.font = next->font;
            letters.insert(next->left < sign.left ? next + 1 : next, sign);
        }
    }
}

}  // namespace PdfService
