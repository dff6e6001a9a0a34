#include "Synthesis/Lists.h"

#include <TextLayout/Letters.h>

namespace Synthesis {

/// A list may go on in the next column, where its innermost markers stand elsewhere.
void CListLevels::FollowColumn(const CParagraphFacts& paragraph) {
    const bool isOther = paragraph.page != page || paragraph.GetTop() < top;
    page = paragraph.page;
    top = paragraph.GetTop();
    if (isOther && !lefts.empty()) {
        const double shift = paragraph.lines.front().left - lefts.back();
        std::ranges::for_each(lefts, [&](double& left) { left += shift; });
    }
}

VObj::COptional<int32_t> CListLevels::Next(const CParagraphFacts& paragraph, bool canBeItem) {
    FollowColumn(paragraph);
    const double tolerance = 0.5 * paragraph.GetSize();
    const double left = paragraph.lines.front().left;
    if (canBeItem && TextLayout::GetMarkerLength(paragraph.beginning) > 0) {
        while (!lefts.empty() && left < lefts.back() - tolerance) {
            lefts.pop_back();
        }
        if (lefts.empty() || left > lefts.back() + tolerance) {
            lefts.push_back(left);
        }
        return static_cast<int32_t>(std::min<std::size_t>(lefts.size(), 100)) - 1;
    }
    if (lefts.empty() || (canBeItem && left > lefts.back() + tolerance)) {
        return std::nullopt;
    }
    lefts.clear();
    return -1;
}

}  // namespace Synthesis
