#pragma once

#include "Recognition/Layout/Words/Pieces.h"

namespace Recognition {

/// The label of a text may stand before its lines, as "(b)" does below a picture, and reach over the free room there to
/// the text beside it: both seem to be one line. Such labels are taken from the words that are seen on a scan, and
/// hang before the word that follows. `letters` has what these are made of.
void HangLabels(CPieces& words, const VObj::CArray<VObj::CRect>& letters);

}  // namespace Recognition
