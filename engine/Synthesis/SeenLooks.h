#pragma once

#include <Text/LineLooks.h>
#include <TextLayout/Paragraph.h>

#include <array>
#include <cmath>

namespace Synthesis {

/// How much speaks for something that a network has told of a word, and how much against it below 0.
inline double GetEvidence(int32_t percent) {
    constexpr int32_t surest = 99;
    const double likely = std::clamp(percent, 100 - surest, surest);
    return std::log(likely / (100 - likely));
}

/// The slant that was measured has a say, too: some upright faces look a little like others that lean.
inline double GetItalicEvidence(const TextLayout::CWordLook& look) {
    constexpr double least = 5;
    constexpr double sure = 3;
    return GetEvidence(look.seen.italic) + std::clamp((look.slant - least) / 1.5, -sure, sure);
}

/// How thick the strokes of some letters are against plain ones, by what was measured, 0 for nothing, and by what a
/// network has told. That alone says it where it is sure of bold letters, but it takes some bold letters for plain
/// ones.
inline double WeighBoldness(double measured, double evidence, double letterCount) {
    constexpr double sure = 3.4;
    constexpr double surelyBold = 1.7;
    constexpr double ofEvidence = 0.04;
    constexpr double enoughLetters = 6;
    return evidence > sure    ? std::max(measured, surelyBold)
           : measured > 0     ? measured + ofEvidence * evidence * std::min(letterCount / enoughLetters, 1.0)
           : evidence < -sure ? 1
                              : 0;
}

/// What a network has told of some letters, on average.
struct CSeenLook {
    /// Of those that it was asked for.
    double letterCount = 0;
    double bold = 0;
    double italic = 0;
    /// How many of them may be bold as well as plain.
    double unsureOfBold = 0;
    /// Whether it tells bold letters on papers such as this one.
    bool tellsBold = true;
    /// How likely each kind of face is, as logarithms.
    std::array<double, 3> faces{};

    /// Two letters say enough that are sure.
    bool IsItalic() const { return italic * letterCount > 8; }

    void Add(const TextLayout::CWordLook& look, double count) {
        const TextLayout::CSeenFont& font = look.seen;
        if (font.bold == 0 || count == 0) {
            return;
        }
        const double share = count / (letterCount + count);
        const auto add = [=](double& mean, double value) { mean += share * (value - mean); };
        const double ofBold = GetEvidence(font.bold);
        letterCount += count;
        unsureOfBold += std::abs(ofBold) < 2 ? count : 0;
        add(bold, ofBold);
        add(italic, GetItalicEvidence(look));
        const std::array<int32_t, 3> percents{101 - font.sans - font.typed, font.sans, font.typed};
        for (std::size_t i = 0; i < faces.size(); ++i) {
            add(faces[i], std::log(std::max(percents[i], 2) / 100.0));
        }
    }
};

}  // namespace Synthesis
