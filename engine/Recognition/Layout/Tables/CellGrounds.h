#pragma once

#include "Recognition/Page/StraightPage.h"

namespace Recognition {

/// What the grounds of cells tell of a table, as lines.
struct CLinesOfGrounds {
    /// Between grounds that stand in rows and columns, and around them all.
    CPix between;
    /// Where a ground ends above or below another one or the paper. A pale line there is no darker than the ground.
    CPix edges;
};
CLinesOfGrounds FindLinesOfGrounds(const CStraightPage& page);

}  // namespace Recognition
