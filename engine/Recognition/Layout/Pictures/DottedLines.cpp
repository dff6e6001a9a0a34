#include "Recognition/Layout/Pictures/DottedLines.h"

#include "Recognition/Page/Shapes.h"

#include <iterator>

namespace Recognition {

static bool IsAsHighAsText(const VObj::CRect& row, int32_t resolution) {
    return Height(row) * 18 >= resolution && Height(row) * 4 <= resolution && Width(row) >= 3 * Height(row);
}

/// Whether dots are as many as in letters, with nothing else around them, and stand together where strokes are.
static bool IsWritten(PIX* ink, PIX* dots, const VObj::CRect& line, int32_t resolution) {
    constexpr int32_t fewestDots = 10;  // in a square as high as the line
    const int32_t stroke = (resolution / 30) | 1;
    const VObj::CRect around = Widened(line, 0, Height(line) / 2);
    const CPix inside = Cut(dots, line);
    return std::ssize(FindShapes(inside.get())) * Height(line) >= fewestDots * Width(line) &&
           CountBlack(ink, around) * 9 <= CountBlack(dots, line) * 10 &&
           GetBlackShare(Checked(pixCloseSafeBrick(nullptr, inside.get(), stroke, stroke)).get()) < 1.0f / 3;
}

VObj::CArray<VObj::CRect> FindDottedLines(PIX* gray, int32_t resolution) {
    constexpr int32_t palest = 204;  // of a single black pixel on a page that was turned
    const int32_t largest = resolution / 20;
    const CPix ink = Checked(pixThresholdToBinary(gray, palest));
    const CPix dots =
        Checked(pixSelectBySize(ink.get(), largest, largest, 8, L_SELECT_IF_BOTH, L_SELECT_IF_LTE, nullptr));
    const CPix joined = Checked(pixCloseSafeBrick(nullptr, dots.get(), (resolution / 10) | 1, (resolution / 30) | 1));
    VObj::CArray<VObj::CRect> lines;
    for (const VObj::CRect& row : FindShapes(joined.get())) {
        if (!IsAsHighAsText(row, resolution)) {
            continue;
        }
        const VObj::CRect line = FindInked(dots.get(), Widened(row, Height(row) / 2, Height(row) / 4));
        if (IsWritten(ink.get(), dots.get(), line, resolution)) {
            lines.push_back(line);
        }
    }
    return lines;
}

}  // namespace Recognition
