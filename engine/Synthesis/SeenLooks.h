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

/// For italics, where the strokes that were measured have a say, too: some upright faces look a little like others.
inline double GetItalicEvidence(const TextLayout::CWordLook& look) {
    constexpr double least = 5;
    constexpr double sure = 3;
    return GetEvidence(look.seen.italic) + std::clamp((look.slant - least) / 1.5, -sure, sure);
}

/// Whether something is true for sure, whatever strokes seem to be. Scanners make those of whole pages thicker, so a
/// network takes some plain letters for bold ones, too, but never surely.
constexpr bool IsSure(int32_t percent) {
    return percent >= 98;
}

/// How many times as thick as plain ones strokes are that surely are bold.
constexpr double SurelyBold = 1.7;

/// What a network has told of some letters, on average.
struct CSeenLook {
    /// Of those that it was asked for.
    double letterCount = 0;
    double bold = 0;
    double italic = 0;
    /// How many of them may be bold as well as plain, and italic as well as upright.
    double unsureOfBold = 0;
    double unsureOfItalic = 0;
    /// Whether it tells bold letters on papers such as this one.
    bool tellsBold = true;
    /// How much has to speak for italics. Two letters say so much that are sure.
    double leastForItalic = 8;
    /// How likely each kind of face is, as logarithms.
    std::array<double, 3> faces{};

    bool IsSurelyBold() const { return tellsBold && letterCount > 2 && bold > GetEvidence(97); }
    bool IsItalic() const { return italic * letterCount > leastForItalic; }

    void Add(const TextLayout::CWordLook& look, double count) {
        const TextLayout::CSeenFont& font = look.seen;
        if (font.bold == 0 || count == 0) {
            return;
        }
        const double share = count / (letterCount + count);
        const auto add = [=](double& mean, double value) { mean += share * (value - mean); };
        const auto isUnsure = [](int32_t percent) { return std::abs(GetEvidence(percent)) < 2; };
        unsureOfBold += isUnsure(font.bold) ? count : 0;
        unsureOfItalic += isUnsure(font.italic) ? count : 0;
        letterCount += count;
        add(bold, GetEvidence(font.bold));
        add(italic, GetItalicEvidence(look));
        const std::array<int32_t, 3> percents{101 - font.sans - font.typed, font.sans, font.typed};
        for (std::size_t i = 0; i < faces.size(); ++i) {
            add(faces[i], std::log(std::max(percents[i], 2) / 100.0));
        }
    }
};

}  // namespace Synthesis
