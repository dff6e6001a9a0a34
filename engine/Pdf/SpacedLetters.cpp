#include "Pdf/SpacedLetters.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace PdfService {

namespace {

/// What stands on one line in one font, word by word.
struct CLine {
    float size = 0;
    std::span<PdfReader::CLetter> letters;
    /// Behind each word but the last.
    VObj::CArray<float> gaps;
};

/// Lists of letters and numbers have blanks between them, and so has what somebody has typed letter by letter.
bool IsSpaced(const CLine& line) {
    constexpr std::size_t fewest = 3;
    if (line.gaps.size() < fewest || line.letters.size() * 2 > (line.gaps.size() + 1) * 3) {
        return false;
    }
    const auto isLetter = [](const PdfReader::CLetter& letter) {
        constexpr char32_t firstEastAsian = 0x2E80;
        return letter.code >= U'A' && letter.code < firstEastAsian;
    };
    VObj::CArray<float> gaps = line.gaps;
    std::ranges::nth_element(gaps, gaps.begin() + std::ssize(gaps) / 2);
    const float usual = gaps[gaps.size() / 2] / line.size;
    const bool isBlank = usual > 0.2F && usual < 0.35F;
    constexpr float widest = 0.6F;  // the letters of a calendar's days stand further apart
    return !isBlank && usual < widest && std::ranges::count_if(line.letters, isLetter) * 2 > std::ssize(line.letters) &&
           !std::ranges::is_sorted(line.letters, {}, &PdfReader::CLetter::code);
}

void Join(const CLine& line) {
    const float least = *std::ranges::min_element(line.gaps);
    auto gap = line.gaps.begin();
    for (PdfReader::CLetter& letter : line.letters.first(line.letters.size() - 1)) {
        if (letter.endsWord && *gap++ < 1.5F * least + 0.05F * line.size) {
            letter.endsWord = letter.isBeforeBlank = false;
        }
    }
}

}  // namespace

void JoinSpacedLetters(const VObj::CArray<PdfReader::CFont>& fonts, VObj::CArray<PdfReader::CLetter>& letters) {
    for (std::size_t begin = 0, end = 0; begin < letters.size(); begin = end) {
        const auto font = static_cast<std::size_t>(letters[begin].font);
        CLine line{font < fonts.size() ? fonts[font].size : 0, {}, {}};
        for (end = begin + 1; end < letters.size(); ++end) {
            const PdfReader::CLetter& last = letters[end - 1];
            const PdfReader::CLetter& next = letters[end];
            const float gap = next.left - last.right;
            if (last.endsWord) {
                if (next.font != last.font || std::abs(next.bottom - last.bottom) > 0.1F * line.size || gap <= 0 ||
                    gap > 2 * line.size) {
                    break;
                }
                line.gaps.push_back(gap);
            }
        }
        line.letters = std::span(letters).subspan(begin, end - begin);
        if (IsSpaced(line)) {
            Join(line);
        }
    }
}

}  // namespace PdfService
