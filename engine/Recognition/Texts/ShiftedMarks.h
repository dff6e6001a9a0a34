#pragma once

#include "Recognition/Texts/ReadWord.h"

#include <functional>

namespace Recognition {

/// Small figures and letters above their line, as "th" in "240th" and the signs of notes, or below it, as in "H2O".
/// They are so small that the engine takes them for quotation marks, and misreads the words beside them. So it reads
/// them alone and enlarged, and then the page without them.
struct CShiftedMark {
    VObj::CRect rect;
    VObj::CUnicodeString text;
    /// Whether it stands apart at the beginning of its line, as the signs before notes do.
    bool beginsLine = false;
    /// Whether it is none of these, but as high as its line: a fraction, which is made of such figures.
    bool isFraction = false;
    /// Whether it stands below its line. Its word may go on right behind it, as in "H2O".
    bool isLowered = false;
    /// Of its line; unknown for fractions.
    VObj::COptional<int32_t> baseline = {};
};

/// Reads the grey picture of a mark; empty where that is not sure.
using CReadMark = std::function<VObj::CUnicodeString(PIX*)>;

/// A sign as our networks for signs have learned them: enlarged, on a line of its own. It has so much room beside it:
/// of its pale edges, all is taken that is closer to it than to others.
CPix DrawAlone(const VObj::CRect& sign, int32_t room, PIX* page, PIX* pale);

/// Those among the shapes of a grey page that can be read. Thin strokes may only be seen on the pale ink.
VObj::CArray<CShiftedMark> FindShiftedMarks(PIX* page, PIX* pale, VObj::CArray<VObj::CRect> shapes, int32_t resolution,
                                            const CReadMark& read);
/// The letters of a cell that only has a dagger, which a note explains, or stars, for a value that nobody knows, with
/// the point of a number as in "**.*". Empty if there is anything else.
VObj::CArray<CReadLetter> ReadLoneMarks(PIX* page, VObj::CArray<VObj::CRect> shapes, const CReadMark& read);
/// Puts back those that stood in a word or right behind it.
void RestoreMarks(CReadWord& word, const VObj::CArray<CShiftedMark>& marks);
/// The one before the first word of a line; null without any.
const CShiftedMark* FindMarkBefore(const VObj::CRect& word, int32_t baseline, const VObj::CArray<CShiftedMark>& marks);
/// Its letters share its place.
VObj::CArray<CReadLetter> GetLetters(const CShiftedMark& mark);

}  // namespace Recognition
