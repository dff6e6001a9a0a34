#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// A cell with all of the lines that its upper or lower edge goes through if they mostly stand in it, and without them
/// if they don't. The texts of some columns may stand a little higher than those that tell the rows. What stands on the
/// edge of the table, as the title of a frame does, has no other cell.
VObj::CRect WithWholeLines(PIX* binary, VObj::CRect cell, const VObj::CRect& table, int32_t resolution);

}  // namespace Recognition
