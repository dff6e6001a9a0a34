#pragma once

#include "Recognition/Page/Pix.h"

#include <TextLayout/RecognizedText.h>

#include <algorithm>

namespace Recognition {

/// A letter as the engine has read it.
struct CReadLetter {
    /// One code unit or more, never none.
    VObj::CUnicodeString text;
    TextLayout::CRecognizedChar found;
    /// From the likeliest to the least likely.
    VObj::CArray<TextLayout::CReading> others;
    /// Whether its rectangle is that of a shape of its own.
    bool isPlaced = false;

    /// A letter of several code units is none of them.
    bool IsOneOf(VObj::CUnicodeStringView some) const { return text.size() == 1 && some.find(text[0]) != some.npos; }
    /// Whether the engine finds another reading so likely, from 0 to 100.
    bool MayBe(VObj::CUnicodeStringView reading, uint8_t leastQuality) const {
        return std::ranges::any_of(others, [=](const TextLayout::CReading& other) {
            return other.text == reading && other.quality >= leastQuality;
        });
    }
};

/// A word as the engine has read it, and what is known of its line.
struct CReadWord {
    /// There is at least one. Those that run to the left come from right to left.
    VObj::CArray<CReadLetter> letters;
    VObj::CRect rect;
    /// Of the page that the word stands on.
    PIX* ink = nullptr;
    /// The same in grey, as the engine had it.
    PIX* gray = nullptr;
    TextLayout::CWordLook look;
    /// Whether the engine's dictionaries have it.
    bool isKnown = false;
    /// Whether its line has no other words.
    bool isAlone = false;
    /// Where the word before it ends; nothing for the first one of a line.
    VObj::COptional<int32_t> lastEnd;
    /// Where the engine lets the word behind it begin; nothing for the last one of a line.
    VObj::COptional<int32_t> nextBegin;
    int32_t lineHeight = 0;
    int32_t baseline = 0;
    /// Of those like x, as they are in most of the line.
    float smallLetterHeight = 0;
    /// How wide the blanks of the line are.
    float blank = 0;
    /// The distance of its letters where that is the same for all, as typewriters write; else 0.
    float pitch = 0;
    /// What its ink is made of, from left to right, once the letters have their places.
    VObj::CArray<VObj::CRect> shapes;
    /// Whether the last letter was found behind a blank.
    bool isEndApart = false;
    /// Whether the letters stand where their rectangles say. The engine's own are wrong for one letter in eight.
    bool arePlaced = false;

    /// Whether a shape stands above the line, and is no smaller than raised figures and letters are.
    bool IsRaised(const VObj::CRect& shape) const {
        return static_cast<float>(baseline - shape.bottom) > 0.3f * smallLetterHeight &&
               static_cast<float>(Height(shape)) > 0.5f * smallLetterHeight;
    }
};

}  // namespace Recognition
