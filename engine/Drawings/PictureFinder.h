#pragma once

#include "Drawings/Places.h"

#include <optional>
#include <vector>

namespace Drawings {

struct CFoundPicture {
    CPlace place;
    /// Made of pixels, and perhaps drawn on.
    bool isRaster = false;
};

/// The pictures of a page, each whole with its labels: photos, charts, drawings, logos. All else that is drawn belongs
/// to its texts: rules, the lines of tables, frames, coloured grounds. Nothing when it would take too long to tell.
std::optional<std::vector<CFoundPicture>> FindPictures(const std::vector<CDrawnShape>& shapes,
                                                       const std::vector<CPlace>& words, double width, double height);

}  // namespace Drawings
