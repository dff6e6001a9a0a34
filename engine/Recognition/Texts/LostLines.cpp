#include "Recognition/Texts/LostLines.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

VObj::CArray<int32_t> DivideAtLostLines(PIX* ink, const TextLayout::CRecognizedText& text, int32_t resolution) {
    constexpr int32_t fewestLetters = 4;
    VObj::CArray<VObj::CRect> lines;
    std::ranges::transform(text.lines, std::back_inserter(lines), &TextLayout::CRecognizedLine::rect);
    std::ranges::sort(lines, {}, &VObj::CRect::top);
    const int32_t height = pixGetHeight(ink);
    lines.push_back({0, height, 0, height});
    const VObj::CArray<VObj::CRect> shapes = FindShapes(ink);
    VObj::CArray<int32_t> cuts;
    int32_t above = 0;  // where the lines above end
    for (const VObj::CRect& line : lines) {
        int32_t count = 0;
        int32_t top = height;
        int32_t bottom = 0;
        for (const VObj::CRect& shape : shapes) {
            const bool isLetter = Height(shape) >= LeastLetterHeight(resolution) && Width(shape) < 3 * Height(shape);
            if (isLetter && shape.top >= above && shape.bottom <= line.top) {
                ++count;
                top = std::min(top, shape.top);
                bottom = std::max(bottom, shape.bottom);
            }
        }
        if (count >= fewestLetters && above > 0) {
            cuts.push_back((above + top) / 2);
        }
        if (count >= fewestLetters && line.top < height) {
            cuts.push_back((bottom + line.top) / 2);
        }
        above = std::max(above, line.bottom);
    }
    return cuts;
}

}  // namespace Recognition
