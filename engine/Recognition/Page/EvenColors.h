#pragma once

#include "Recognition/Page/Pix.h"

/// Pages whose paper has one colour, and whose letters have another.
namespace Recognition {

/// Where paper of two colours meets, as at the edge of a marked text. Both are empty without any.
struct CPaperEdges {
    /// Black there.
    CPix places;
    /// The whole page as `EvenGround` makes it, but exact there.
    CPix even;
};

/// Makes the paper of a grey page as light as that, whatever its colour and the light that fell on it. A part of the
/// darker paper at such an edge becomes ink: tables are found by that, but texts are misread.
CPix EvenGround(PIX* gray, int32_t ground, int32_t resolution, CPaperEdges* edges = nullptr);

}  // namespace Recognition
