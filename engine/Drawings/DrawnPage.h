#pragma once

#include "Drawings/DrawingSigns.h"
#include "Drawings/PageTexts.h"

namespace Drawings {

/// What stands around the drawings of a page.
struct CDrawnPage {
    const CPageTexts& texts;
    const std::vector<CDrawnShape>& shapes;
    /// With a label at most, they may be parts of a drawing beside them.
    std::vector<CPlace> boxes;
    /// And frames of texts. No drawing gets into one.
    std::vector<CPlace> tables;
    CEffort& effort;

    /// Whether a drawing would get into a table beside it if it took this, too.
    bool ReachesTable(const CPlace& drawing, const CPlace& more) const;
    /// Whether a drawing would get over a line that is too long for a label.
    bool ReachesText(const CPlace& drawing, const CPlace& more) const;
    /// Whether a drawing holds more than labels, or texts run over its edges.
    bool IsBehindText(const CDrawing& drawing) const;
};

constexpr double FlatDrawing = 14;
/// Too low or narrow for a drawing of its own, as a mark beside a line is.
inline bool IsFlat(const CPlace& place) {
    return std::min(Width(place), Height(place)) < FlatDrawing;
}

}  // namespace Drawings
