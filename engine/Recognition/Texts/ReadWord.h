#pragma once

#include "Recognition/Page/Pix.h"

#include <TextLayout/Letters.h>
#include <TextLayout/RecognizedText.h>

#include <algorithm>

namespace Recognition {

/// How certain a letter is that the engine didn't read, but that is seen.
constexpr uint8_t SeenConfidence = 95;

/// A letter as the engine has read it.
struct CReadLetter {
    /// One code unit or more, never none.
    VObj::CUnicodeString text;
    TextLayout::CRecognizedChar found;
    /// From the likeliest to the least likely.
    VObj::CArray<TextLayout::CReading> others;

    /// A letter of several code units is none of them.
    bool IsOneOf(VObj::CUnicodeStringView some) const { return text.size() == 1 && some.find(text[0]) != some.npos; }
    /// Whether the engine finds another reading so likely, from 0 to 100.
    bool MayBe(VObj::CUnicodeStringView reading, uint8_t leastQuality) const {
        return std::ranges::any_of(others, [=](const TextLayout::CReading& other) {
            return other.text == reading && other.quality >= leastQuality;
        });
    }
};

inline bool IsFigure(const CReadLetter& letter) {
    return TextLayout::IsDigit(letter.text[0]);
}

/// A letter that the engine didn't read.
inline CReadLetter MakeSeenLetter(VObj::CUnicodeStringView text, const VObj::CRect& place) {
    return {VObj::CUnicodeString(text), {place, SeenConfidence, false}, {}};
}

/// A word as the engine has read it, and what is known of its line.
struct CReadWord {
    /// There is at least one. Those that run to the left come from right to left.
    VObj::CArray<CReadLetter> letters;
    VObj::CRect rect;
    /// Of the page that the word stands on.
    PIX* ink = nullptr;
    TextLayout::CWordLook look;
    /// Whether the engine's dictionaries have it.
    bool isKnown = false;
    /// Where the engine lets the word behind it begin; nothing for the last one of a line.
    VObj::COptional<int32_t> nextBegin;
    bool isAloneInLine = false;
    /// Whether the next one begins with a small letter.
    bool isBeforeSmallLetter = false;
    int32_t baseline = 0;
    /// Of those like x, as they are in most of the line.
    float smallLetterHeight = 0;
    /// What its ink is made of, from left to right, once the letters have their places.
    VObj::CArray<VObj::CRect> shapes;
};

/// Whether something is longer than so many of its small letters are high.
inline bool IsLonger(int32_t length, const CReadWord& word, float letters) {
    return static_cast<float>(length) > letters * word.smallLetterHeight;
}

}  // namespace Recognition
