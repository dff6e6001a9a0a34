#include "OcrExport/Page/Measures.h"

#include <cmath>

namespace OcrExport {

CMeasures Measure(const CPage& page, const CParagraph& paragraph) {
    CMeasures measures;
    for (const CLine& line : paragraph.lines) {
        Unite(measures.rect, line.rect);
    }
    int32_t size = 0;  // of the largest letters
    for (const CRun& run : paragraph.runs) {
        size = std::max(size, run.params.size);
    }
    // Office programs put the depth of a font below the baseline, and all that is left of a line above it.
    constexpr double usualDistance = 1.2;
    constexpr double depth = 0.22;
    measures.lineDistance = static_cast<int32_t>(std::lround(size * usualDistance));
    const int32_t first = paragraph.lines.front().words.front().baseline;
    const int32_t last = paragraph.lines.back().words.front().baseline;
    if (const auto steps = static_cast<int32_t>(paragraph.lines.size()) - 1; steps > 0 && last > first) {
        measures.lineDistance = std::max(page.ToTwips(last - first) / steps, size);
    }
    measures.top = std::max(page.ToTwips(first) + static_cast<int32_t>(size * depth) - measures.lineDistance, 0);
    return measures;
}

void Widen(VObj::CRect& place, const CParagraph& paragraph) {
    using TextLayout::EAlignment;
    const int32_t width = place.right - place.left;
    const bool isStretched = paragraph.format.justification != TextLayout::EJustification::None;
    const int32_t room = isStretched ? width / 50 : width / 20 + 100;
    const int32_t atLeft = paragraph.format.alignment == EAlignment::Left     ? 0
                           : paragraph.format.alignment == EAlignment::Center ? room / 2
                                                                              : room;
    place.left -= atLeft;
    place.right += room - atLeft;
}

}  // namespace OcrExport
