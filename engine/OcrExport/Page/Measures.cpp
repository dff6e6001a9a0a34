#include "OcrExport/Page/Measures.h"

#include "OcrExport/Page/Directions.h"

#include <TextLayout/Letters.h>

#include <cmath>
#include <limits>

namespace OcrExport {

/// Not that of a mark that stands raised before the text of a note, nor of the large number of a step.
static int32_t FindBaseline(const CPage& page, const CLine& line) {
    const int32_t first = line.words.front().baseline;
    const int32_t next = line.words[line.words.size() > 1 ? 1 : 0].baseline;
    const int32_t lower = page.ToTwips(next - first);
    const bool isOther =
        lower > line.size / 6 || (-lower > line.size / 6 && TextLayout::GetMarkerLength(line.text) > 0);
    return isOther ? next : first;
}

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
    const int32_t first = FindBaseline(page, paragraph.lines.front());
    const int32_t last = FindBaseline(page, paragraph.lines.back());
    if (const auto steps = static_cast<int32_t>(paragraph.lines.size()) - 1; steps > 0 && last > first) {
        measures.lineDistance = std::max(page.ToTwips(last - first) / steps, size);
    }
    measures.top = std::max(page.ToTwips(first) + static_cast<int32_t>(size * depth) - measures.lineDistance, 0);
    return measures;
}

int32_t FindLeastLineDistance(const CParagraph& paragraph) {
    constexpr int32_t leastHeight = 93;  // of capitals and what reaches below the line, in hundredths of the size
    const int32_t size =
        std::ranges::max(paragraph.runs, {}, [](const CRun& run) { return run.params.size; }).params.size;
    return size * leastHeight / 100;
}

int32_t FindMostWidth(const CParagraph& paragraph) {
    if (paragraph.lines.size() < 2) {
        return std::numeric_limits<int32_t>::max() / 2;
    }
    VObj::CRect rect;
    std::ranges::for_each(paragraph.lines, [&](const CLine& line) { Unite(rect, line.rect); });
    const int32_t own = rect.right - rect.left;
    if (paragraph.format.justification != TextLayout::EJustification::None) {
        return own;
    }
    const bool isRightToLeft = IsRightToLeft(paragraph);
    int32_t most = std::numeric_limits<int32_t>::max() / 2;
    for (std::size_t i = 1; i < paragraph.lines.size(); ++i) {
        const VObj::CRect& line = paragraph.lines[i - 1].rect;
        const VObj::CRect& word = paragraph.lines[i].words.front().rect;
        const int32_t blank = (line.bottom - line.top) / 4;
        const int32_t end = isRightToLeft ? rect.right - line.left : line.right - rect.left;
        most = std::min(most, end + blank + word.right - word.left);
    }
    return std::max(most, own);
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
