#include "Pdf/SeenTexts.h"

#include <algorithm>
#include <utility>

namespace PdfService {

static bool Holds(const CBox& outer, const CBox& inner) {
    return outer.llx <= inner.llx && outer.lly <= inner.lly && outer.urx >= inner.urx && outer.ury >= inner.ury;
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
        const auto covered =
            std::ranges::stable_partition(texts, [&](const CText& text) { return !Holds(paint.place, text.place); });
        hidden.assign(covered.begin(), covered.end());
        texts.erase(covered.begin(), covered.end());
    }
    return hidden;
}

std::vector<CSeenTexts::CText> CSeenTexts::PaintPage() {
    return std::exchange(texts, {});
}

}  // namespace PdfService
