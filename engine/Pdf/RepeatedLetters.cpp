#include "Pdf/RepeatedLetters.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <tuple>

namespace PdfService {

namespace {

VObj::CArray<std::size_t> MeasureWords(const VObj::CArray<PdfReader::CLetter>& letters) {
    VObj::CArray<std::size_t> lengths(letters.size());
    for (std::size_t begin = 0, end = 0; begin < letters.size(); begin = end) {
        do {
            ++end;
        } while (end < letters.size() && !letters[end - 1].endsWord);
        std::fill(lengths.begin() + std::ptrdiff_t(begin), lengths.begin() + std::ptrdiff_t(end), end - begin);
    }
    return lengths;
}

bool AreOne(const PdfReader::CLetter& letter, const PdfReader::CLetter& other) {
    // Less than the narrowest letter is wide, also in fonts that say that they are much higher than they are.
    const float near = std::min(0.12F * (letter.bottom - letter.top), 0.6F * (letter.right - letter.left));
    return std::abs(letter.left - other.left) < near && std::abs(letter.top - other.top) < near &&
           std::abs(letter.bottom - other.bottom) < 2 * near;
}

}  // namespace

void RemoveRepeatedLetters(VObj::CArray<PdfReader::CLetter>& letters) {
    constexpr std::size_t mostNeighbours = 200;  // as high, of those with one code
    const VObj::CArray<std::size_t> lengths = MeasureWords(letters);
    VObj::CArray<std::size_t> order(letters.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::sort(order, {}, [&](std::size_t i) { return std::tuple(letters[i].code, letters[i].top, i); });
    VObj::CArray<bool> areRepeated(letters.size());
    for (std::size_t i = 0; i < order.size(); ++i) {
        const PdfReader::CLetter& letter = letters[order[i]];
        const std::size_t end = std::min(order.size(), i + mostNeighbours);
        for (std::size_t j = i + 1; j < end && !areRepeated[order[i]]; ++j) {
            const PdfReader::CLetter& other = letters[order[j]];
            if (other.code != letter.code || other.top - letter.top > letter.bottom - letter.top) {
                break;
            }
            if (!areRepeated[order[j]] && AreOne(letter, other)) {
                // The longer word has what the other one lacks.
                areRepeated[lengths[order[j]] > lengths[order[i]] ? order[i] : order[j]] = true;
            }
        }
    }
    VObj::CArray<PdfReader::CLetter> kept;
    bool isInWord = false;
    for (std::size_t i = 0; i < letters.size(); ++i) {
        if (!areRepeated[i]) {
            kept.push_back(letters[i]);
        } else if (isInWord && letters[i].endsWord) {
            kept.back().endsWord = true;
            kept.back().isBeforeBlank = letters[i].isBeforeBlank;
        }
        isInWord = !letters[i].endsWord && (isInWord || !areRepeated[i]);
    }
    letters = std::move(kept);
}

}  // namespace PdfService
