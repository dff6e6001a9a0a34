#pragma once

#include "Synthesis/DocumentFacts.h"

namespace Synthesis {

/// How wide a word of the letters from "a" to "z" is in the usual font with serifs or without, against its size.
double GetUnitWidth(VObj::CUnicodeStringView word, EFace face);

/// Longer words of a text on a scan. Each copy of a paper takes more of the serifs away and fills the letters in, but
/// leaves them as wide against each other as they are in faces of one kind.
class CWordWidths {
public:
    /// `feet` as in `TextLayout::CWordLook`.
    void Add(VObj::CUnicodeStringView word, double width, int32_t feet);
    /// How surely letters that seem to have no serifs have lost them; below 0 if they had none, 0 if words are too few.
    double FindSignsOfLostFeet() const;
    /// How surely the letters are bold, which have other widths than plain ones, for each word; below 0 if they are
    /// not.
    VObj::COptional<double> FindSignsOfBold() const;
    /// Whether the letters can't all take the same room.
    bool AreOfPrint() const;

private:
    struct CWord {
        VObj::CUnicodeString letters;
        double width = 0;
    };
    VObj::CArray<CWord> words;
    int32_t footedCount = 0;

    bool AreEnough() const noexcept { return words.size() >= 8; }
    double FindError(const std::array<int32_t, 26>& widths, double edges) const;
    double FindErrorWithoutSerifs() const;
    double FindErrorWithSerifs() const;
};

}  // namespace Synthesis
