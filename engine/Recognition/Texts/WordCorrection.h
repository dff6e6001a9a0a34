#pragma once

#include "Recognition/Texts/TickBoxes.h"

#include <Recognizer/Params.h>
#include <TextLayout/RecognizedText.h>

namespace Recognition {

/// A letter as the engine has read it.
struct CReadLetter {
    VObj::CUnicodeString text;
    TextLayout::CRecognizedChar found;
    /// From the likeliest to the least likely.
    VObj::CArray<TextLayout::CReading> others;
};

/// A word as the engine has read it, and what is known of its line.
struct CReadWord {
    /// There is at least one.
    VObj::CArray<CReadLetter> letters;
    VObj::CRect rect;
    TextLayout::CWordLook look;
    /// Whether the engine's dictionaries have it.
    bool isKnown = false;
    /// Whether its line has no other words.
    bool isAlone = false;
    /// Where the word before it ends; nothing for the first one of a line.
    VObj::COptional<int32_t> lastEnd;
    int32_t lineHeight = 0;
    int32_t baseline = 0;
    /// Of those like x, as they are in most of the line.
    float smallLetterHeight = 0;
    /// How wide the blanks of the line are.
    float blank = 0;
    /// Whether the letters stand where their rectangles say. The engine's own are wrong for one letter in eight.
    bool arePlaced = false;
};

/// Restores what the engine gets wrong again and again, as the letters' shapes and places tell: it loses letters, reads
/// them twice, and takes them for others. The word stands on the page whose ink and whose boxes to tick are given.
void CorrectWord(CReadWord& word, PIX* ink, const VObj::CArray<CTickBox>& boxes);

/// The stroke before a corrected word that the engine left out: "so I filled" is "so filled" then.
VObj::COptional<CReadLetter> FindLostStroke(const CReadWord& word, PIX* ink);

/// Whether another word begins with a letter, which is not the first one: at a box to tick, or where the engine lost a
/// blank. The word is a corrected one.
bool IsCutBefore(const CReadWord& word, std::size_t letter);

/// Whether a letter is a box to tick.
bool IsBox(const CReadLetter& letter);

}  // namespace Recognition
