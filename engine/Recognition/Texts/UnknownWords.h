#pragma once

#include "Recognition/Texts/MisreadWords.h"

#include <TextLayout/RecognizedText.h>

/// Words that no dictionary has: names, and what the engine has misread though it is sure of it.
namespace Recognition {

/// Without the marks around them; behind each stands the only known word that the engine may have taken for it, if
/// there is just one.
using CUnknownWords = VObj::CMap<VObj::CUnicodeString, VObj::CUnicodeString>;

/// Whether a dictionary has a word, which may have capitals only because of where it stands.
bool IsKnownInAnyCase(VObj::CUnicodeStringView word, const CDictionary& dictionary);

/// Those of three letters or more. Parts of words that are divided at the end of a line are none, nor are any where
/// most words are unknown: they are of another language.
CUnknownWords FindUnknownWords(const TextLayout::CRecognizedText& text, const CDictionary& dictionary);

/// Where to read the word of that index by itself: as high as its line, and half of the way to the words beside it, as
/// the frames of letters aren't exact.
VObj::CRect GetPlace(const TextLayout::CRecognizedText& text, std::size_t word);

/// What the engine sees in the place of one word.
struct CLoneReading {
    TextLayout::CRecognizedText text;
    /// In percent.
    int32_t confidence = 0;
    bool isKnown = false;
};
/// Reads a place by itself, so many times as large; nothing when it was stopped.
using CReadAlone = std::function<VObj::COptional<CLoneReading>(const VObj::CRect& place, int32_t scale)>;

/// Whether a word only seems to be another one by itself, where accents and the tail of a "Q" are lost.
bool LosesStrokes(const VObj::CUnicodeString& found, const VObj::CUnicodeString& word);

/// Whether a word that the engine reads by itself may be what stands in the place of another, though no dictionary has
/// it: most of the letters are the same.
bool MayBeSpelt(const VObj::CUnicodeString& found, const VObj::CUnicodeString& word);

/// Has them read again. One that the engine reads alike by itself is a name; others become the known word that they are
/// read as, or that is behind them, or else what they surely are at two sizes. False when it was stopped.
bool ReadUnknownWords(CUnknownWords unknown, const CReadAlone& read, TextLayout::CRecognizedText& text);

/// Has numbers in italics read again, as "(10\u201314)", whose figures the engine loses or takes for others among
/// upright words. False when it was stopped.
bool ReadLeaningNumbers(const CReadAlone& read, TextLayout::CRecognizedText& text);

}  // namespace Recognition
