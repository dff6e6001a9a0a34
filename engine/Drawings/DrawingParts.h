#pragma once

#include "Drawings/DrawingSigns.h"
#include "Drawings/PageTexts.h"

namespace Drawings {

/// Points between parts of one drawing.
constexpr double PartGap = 6;
constexpr double FlatDrawing = 14;
/// Too low or narrow for a drawing of its own, as a mark beside a line is.
inline bool IsFlat(const CPlace& place) {
    return std::min(Width(place), Height(place)) < FlatDrawing;
}

/// What stands around the drawings of a page.
struct CDrawnPage {
    const CPageTexts& texts;
    const std::vector<CDrawnShape>& shapes;
    /// With a label at most, they may be parts of a drawing beside them.
    std::vector<CPlace> boxes;
    /// And frames of texts. No drawing gets into one.
    std::vector<CPlace> tables;
    CEffort& effort;
};

/// Gives drawings what belongs to them and stands apart: the lines of their grid, other parts, legends, labels.
void AddParts(std::vector<CDrawing>& drawings, CDrawnPage page);

}  // namespace Drawings
