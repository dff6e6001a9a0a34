#pragma once

#include "Recognition/Texts/ReadWord.h"

namespace Recognition {

/// The square frames that are as large as those of checkmarks. Scans may have worn off their corners; on a whole page
/// the cells of tables look like such ones.
VObj::CArray<VObj::CRect> FindCheckmarkFrames(PIX* binary, int32_t resolution, bool areWorn = false);

/// A box to tick that stands in a text. The engine takes it for some letters or other, or loses it.
struct CTickBox {
    VObj::CRect rect;
    bool isTicked = false;
    /// Black all over without empty ones on its page: a large bullet, or an answer as it is marked for machines.
    bool isFilled = false;
    /// What stands in it and doesn't touch it: a tick, or the letter of an answer. Mostly empty.
    VObj::CRect inside = {};
    bool isRound = false;
};

/// Those among the shapes of a page.
VObj::CArray<CTickBox> FindTickBoxes(PIX* ink, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution);
/// Takes the frame away and leaves what stands inside.
void RemoveFrame(const CTickBox& box, PIX* page);
/// Puts a cross in the place of each on a grey page, which is read as one letter. Hardly any word beside it begins with
/// an "X": of two letters that are alike the engine may lose one.
void ShowAsCrosses(const VObj::CArray<CTickBox>& boxes, PIX* ink, PIX* page);
/// Takes the box off a word that seems to begin with it, but is whole without it: the engine leaves out a sign far
/// before a word, and spreads the letters over its place.
VObj::COptional<CReadLetter> TakeUnreadBox(CReadWord& word, const VObj::CArray<CTickBox>& boxes);
/// Puts the boxes back into a word that was read so.
void RestoreBoxes(CReadWord& word, const VObj::CArray<CTickBox>& boxes);
CReadLetter GetLetter(const CTickBox& box);
bool IsBox(const CReadLetter& letter);

}  // namespace Recognition
