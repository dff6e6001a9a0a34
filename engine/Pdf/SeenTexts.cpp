#include "Pdf/SeenTexts.h"

#include <algorithm>
#include <utility>

namespace PdfService {

static bool Holds(const CBox& outer, const CBox& inner) {
    return outer.llx <= inner.llx && outer.lly <= inner.lly && outer.urx >= inner.urx && outer.ury >= inner.ury;
}

/// Takes away the end of a text that a box hides: the cells below one may be painted one after the other.
static void CutOff(const CBox& cover, CBox& text) {
    const auto cut = [](double begin, double end, double& ownBegin, double& ownEnd) {
        if (begin <= ownBegin) {
            ownBegin = std::max(ownBegin, end);
        } else if (end >= ownEnd) {
            ownEnd = std::min(ownEnd, begin);
        }
    };
    if (cover.lly <= text.lly && cover.ury >= text.ury) {
        cut(cover.llx, cover.urx, text.llx, text.urx);
    } else if (cover.llx <= text.llx && cover.urx >= text.urx) {
        cut(cover.lly, cover.ury, text.lly, text.ury);
    }
}

bool CSeenTexts::Allows(std::size_t moreSteps) {
    constexpr std::size_t most = 100'000'000;  // part of a second
    steps += moreSteps;
    return steps < most;
}

bool CSeenTexts::IsOnColor(const CBox& place) {
    if (!Allows(paints.size())) {
        return true;
    }
    const auto last = std::find_if(paints.rbegin(), paints.rend(), [&](const CPaint& paint) {
        return paint.isWhite ? paint.hidesAll && Holds(paint.place, place) : HasArea(Common(paint.place, place));
    });
    return last != paints.rend() && !last->isWhite;
}

std::vector<CSeenTexts::CText> CSeenTexts::Paint(const CPaint& paint) {
    paints.push_back(paint);
    std::vector<CText> hidden;
    if (paint.hidesAll && Allows(texts.size())) {
        constexpr double seam = 0.25;  // the cells of a table may stand so far apart
        const CBox cover{paint.place.llx - seam, paint.place.lly - seam, paint.place.urx + seam,
                         paint.place.ury + seam};
        std::ranges::for_each(texts, [&](CText& text) { CutOff(cover, text.place); });
        const auto covered =
            std::ranges::stable_partition(texts, [&](const CText& text) { return !Holds(cover, text.place); });
        hidden.assign(covered.begin(), covered.end());
        texts.erase(covered.begin(), covered.end());
    }
    return hidden;
}

std::vector<CSeenTexts::CText> CSeenTexts::PaintPage() {
    return std::exchange(texts, {});
}

}  // namespace PdfService
