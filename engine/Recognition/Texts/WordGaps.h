#pragma once

#include "Recognition/Texts/ReadWord.h"

/// The engine takes the room beside narrow typewritten letters for blanks, and loses other blanks.
namespace Recognition {

/// How the words and letters of a line stand apart.
struct CSpacing {
    /// How wide the blanks are that the engine has found; 0 where there is none.
    float blank = 0;
    /// How far it is from the middle of a letter to that of the next, where typewriters and the printers of receipts
    /// give each letter the same room; 0 in other lines.
    float pitch = 0;
};

float MeasurePitch(PIX* ink, const VObj::CRect& line);

/// Whether a word goes on there, whose last letter is told: a blank is the whole place of a typewritten letter.
bool IsInTypewrittenWord(const CReadWord& word, const VObj::CRect& last, const CSpacing& spacing);

/// Whether a blank was lost before a letter, which is not the first one, as in "InFY" and "1x".
bool IsBlankLost(const CReadWord& word, std::size_t next, const CSpacing& spacing);

/// How wide the place without any ink is between a letter and the word behind it.
float MeasureRoomBefore(const CReadWord& word, const VObj::CRect& last);

}  // namespace Recognition
