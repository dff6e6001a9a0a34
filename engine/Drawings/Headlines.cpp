#include "Drawings/Headlines.h"

#include "Drawings/DrawingParts.h"

#include <algorithm>

namespace Drawings {

CPlace WithoutHeadline(const CPlace& picture, const CPageTexts& texts, const std::vector<CDrawnShape>& shapes,
                       CEffort& effort) {
    effort.Add(shapes.size() * texts.GetLines().size());
    double drawn = picture.bottom;
    for (const CDrawnShape& shape : shapes) {
        const auto isLetter = [&](const CPlace& line) { return HoldsMiddle(Widened(line, 1), shape.place); };
        const bool isEdge =
            !Touch(Widened(picture, -2 * PartGap), shape.place) || 2 * Area(shape.place) > Area(picture);
        if (HoldsMiddle(picture, shape.place) && !isEdge && std::ranges::none_of(texts.GetLines(), isLetter)) {
            drawn = std::min(drawn, shape.place.top);
        }
    }
    bool hasHeadline = false;
    CPlace rest = picture;
    for (const CPlace& line : texts.GetLines()) {
        if (HoldsMiddle(picture, line) && line.bottom < drawn + 1) {
            hasHeadline |= Height(line) > CPageTexts::LargestLabel;
            rest.top = std::max(rest.top, line.bottom);
        }
    }
    return hasHeadline ? rest : picture;
}

}  // namespace Drawings
