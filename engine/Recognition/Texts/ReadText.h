#pragma once

#include <TextLayout/RecognizedText.h>

/// What is asked of texts that were read, and done with all of one.
namespace Recognition {

/// Changes the place of everything in a text.
template <class Function>
void MapRects(TextLayout::CRecognizedText& text, Function&& map) {
    for (TextLayout::CRecognizedChar& character : text.chars) {
        if (!character.rect.IsEmpty()) {
            character.rect = map(character.rect);
        }
    }
    for (TextLayout::CRecognizedLine& line : text.lines) {
        line.rect = map(line.rect);
    }
}

/// Adds the lines of another text at the end.
void AddText(const TextLayout::CRecognizedText& other, TextLayout::CRecognizedText& text);
/// Adds one of them.
void AddLine(const TextLayout::CRecognizedText& other, const TextLayout::CRecognizedLine& line,
             TextLayout::CRecognizedText& text);

/// Puts other letters in the place of some that belong to one word. Those that stay keep their own places.
void ReplaceLetters(VObj::CInterval part, VObj::CUnicodeStringView letters, TextLayout::CRecognizedText& text);

/// Takes a letter out of a word, or a blank from between two.
void EraseLetter(int32_t position, TextLayout::CRecognizedText& text);

/// Puts a blank before a letter in a word, which becomes two.
void DivideWord(int32_t position, TextLayout::CRecognizedText& text);

/// The part of a word between such marks at its ends; empty where it is nothing else.
VObj::CInterval FindBetweenMarks(const TextLayout::CRecognizedText& text, const TextLayout::CRecognizedWord& word,
                                 VObj::CUnicodeStringView marks);

/// How sure the recogniser is of the letters, from 0 to 100.
double GetConfidence(const TextLayout::CRecognizedText& text);
/// Of what is no text, or stands otherwise, it is less sure.
constexpr double LegibleConfidence = 75;
/// How sure it is that a text stands upright. Upside down, some letters look like others, but hardly make words that
/// dictionaries have.
double RateUpright(const TextLayout::CRecognizedText& text);

inline bool IsLetterOrDigit(char16_t unit) {
    return unit >= 0x80 || ((unit | 0x20) >= u'a' && (unit | 0x20) <= u'z') || (unit >= u'0' && unit <= u'9');
}

/// How many letters and digits those words have whose letters are all sure.
VObj::CArray<int32_t> GetSureWords(const TextLayout::CRecognizedText& text);

}  // namespace Recognition
