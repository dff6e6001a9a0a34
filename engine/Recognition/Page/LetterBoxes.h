#pragma once

#include "Recognition/Page/CleanPage.h"

namespace Recognition {

/// A row of boxes in a form that touch each other, one for each letter of what somebody fills in.
struct CLetterBoxes {
    VObj::CRect rect;
    int32_t count = 0;
    bool areEmpty = false;
};

/// Takes the lines of such boxes away, which would be read as letters or make a table. Answers where the boxes are.
VObj::CArray<CLetterBoxes> TakeLetterBoxes(CPagePix& pix, int32_t resolution);

}  // namespace Recognition
