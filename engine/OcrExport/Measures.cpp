#include "OcrExport/Measures.h"

#include <cmath>

namespace OcrExport {

static VObj::CRect GetLinesRect(const CParagraph& paragraph) {
    VObj::CRect rect = paragraph.lines.front().rect;
    for (const CLine& line : paragraph.lines) {
        rect = {std::min(rect.left, line.rect.left), std::min(rect.top, line.rect.top),
                std::max(rect.right, line.rect.right), std::max(rect.bottom, line.rect.bottom)};
    }
    return rect;
}

CMeasures Measure(const CPage& page, const CParagraph& paragraph) {
    CMeasures measures;
    measures.rect = GetLinesRect(paragraph);
    for (const CRun& run : paragraph.runs) {
        measures.size = std::max(measures.size, run.params.size);
    }
    // Office programs put the depth of a font below the baseline, and all that is left of a line above it.
    constexpr double usualDistance = 1.2;
    constexpr double depth = 0.22;
    measures.lineDistance = static_cast<int32_t>(std::lround(measures.size * usualDistance));
    const int32_t first = paragraph.lines.front().words.front().baseline;
    const int32_t last = paragraph.lines.back().words.front().baseline;
    if (const auto steps = static_cast<int32_t>(paragraph.lines.size()) - 1; steps > 0 && last > first) {
        measures.lineDistance = std::max(page.ToTwips(last - first) / steps, measures.size);
    }
    measures.top =
        std::max(page.ToTwips(first) + static_cast<int32_t>(measures.size * depth) - measures.lineDistance, 0);
    return measures;
}

}  // namespace OcrExport
