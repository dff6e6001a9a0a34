#pragma once

#include "Recognition/Texts/ReadWord.h"

/// The engine loses blanks, and with them the word "I", which is a mere stroke. Words have got their places.
namespace Recognition {

/// Whether a blank was lost before a letter, which is not the first one, as in "Afinished", "I am" and "20 %".
bool IsBlankLost(const CReadWord& word, std::size_t next);

/// The stroke before a corrected word that the engine left out: "so I filled" is "so filled" then.
VObj::COptional<CReadLetter> FindLostStroke(const CReadWord& word);

/// Whether the word before it goes on there, as with "@mail.example", which has much room around its sign. The last
/// letter of that is told, and the next word where the sign stands alone.
bool IsInAddress(const CReadWord& word, char16_t last, VObj::CUnicodeStringView next);

/// How far it is from the middle of a letter to that of the next where all have as much room, as typewriters give it to
/// narrow ones, too; 0 in lines of other letters.
float MeasurePitch(PIX* ink, const VObj::CRect& line);

/// Whether the last word goes on there, whose last letter is told: a blank of typewriters is the whole place of a
/// letter.
bool IsInTypewrittenWord(const CReadWord& word, const VObj::CRect& last);

/// Whether an amount follows the minus that belongs to it, with less room than any blank has, as in "-$400".
bool IsBehindMinus(const CReadWord& word, char16_t last);

}  // namespace Recognition
