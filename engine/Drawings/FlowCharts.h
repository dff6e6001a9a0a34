#pragma once

#include "Drawings/PageTexts.h"

#include <vector>

namespace Drawings {

/// Whether shapes that touch are boxes with texts and the lines and arrows between these, as in the chart of a process
/// or of who works where. The lines of tables and forms join no boxes that stand apart.
bool AreFlowChart(const std::vector<CDrawnShape>& shapes, const CPlace& whole, const CPageTexts& texts,
                  CEffort& effort);

}  // namespace Drawings
