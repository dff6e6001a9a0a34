#include "Recognition/Layout/Marks/BusinessCards.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

namespace {

constexpr int32_t Scale = 8;

struct CCardSize {
    int32_t longest;
    int32_t highest;
    /// Cards lie or stand.
    bool Holds(const VObj::CRect& rect) const {
        return std::max(Width(rect), Height(rect)) <= longest && std::min(Width(rect), Height(rect)) <= highest;
    }
};

/// From 75 x 42 to 100 x 65 mm, askew by some degrees.
VObj::CArray<VObj::CRect> FindByEdges(PIX* small, int32_t resolution) {
    constexpr int32_t leastContrast = 6;
    const int32_t letters = std::max(resolution / Scale / 4, 3) | 1;  // 6 mm, and odd
    const CPix ground = CloseGray(small, letters, letters);
    l_int32 level = 0;
    l_int32 dark = 0;
    l_int32 light = 0;
    pixSplitDistributionFgBg(ground.get(), 0.5f, 1, &level, &dark, &light, nullptr);
    if (light - dark < leastContrast) {
        return {};
    }
    const CPix darker = Checked(pixThresholdToBinary(ground.get(), level));
    const CPix lighter = Checked(pixInvert(nullptr, darker.get()));
    VObj::CArray<VObj::CRect> cards;
    for (PIX* const areas : {lighter.get(), darker.get()}) {
        const CPix solid = FindBricks(areas, letters, letters);
        for (const VObj::CRect& shape : FindShapes(solid.get())) {
            const VObj::CRect card = Enlarged(shape, Scale);
            const bool isCard = CCardSize{resolution * 395 / 100, resolution * 256 / 100}.Holds(card) &&
                                !CCardSize{resolution * 295 / 100, resolution * 256 / 100}.Holds(card) &&
                                std::min(Width(card), Height(card)) * 100 > resolution * 165;
            if (isCard && GetBlackShare(Cut(solid.get(), shape).get()) > 0.8f) {
                cards.push_back(card);
            }
        }
        if (!cards.empty()) {
            break;
        }
    }
    return cards;
}

/// Cards as white as the scanner's lid are told by their print: groups of it that lie apart, none larger than a card.
VObj::CArray<VObj::CRect> FindByPrint(PIX* small, int32_t resolution) {
    const CCardSize card{resolution * 340 / 100, resolution * 210 / 100};
    const int32_t apart = resolution / Scale / 5 | 1;  // 5 mm
    const CPix ink = Checked(pixThresholdToBinary(small, 200));
    const CPix joined = Checked(pixCloseSafeBrick(nullptr, ink.get(), apart, apart));
    VObj::CArray<VObj::CRect> groups;
    for (const VObj::CRect& shape : FindShapes(joined.get())) {
        if (std::max(Width(shape), Height(shape)) > 2) {
            groups.push_back(Enlarged(shape, Scale));
        }
    }
    constexpr std::size_t mostGroups = 200;
    while (groups.size() <= mostGroups) {  // the nearest two that fit on one card are on one card
        int32_t nearest = INT32_MAX;
        std::pair<std::size_t, std::size_t> pair;
        for (std::size_t i = 0; i < groups.size(); ++i) {
            for (std::size_t k = i + 1; k < groups.size(); ++k) {
                const VObj::CRect common = Common(groups[i], groups[k]);
                const int32_t distance = std::max(-Width(common), 0) + std::max(-Height(common), 0);
                if (distance < nearest && card.Holds(Joined(groups[i], groups[k]))) {
                    nearest = distance;
                    pair = {i, k};
                }
            }
        }
        if (nearest == INT32_MAX) {
            break;
        }
        groups[pair.first] = Joined(groups[pair.first], groups[pair.second]);
        groups.erase(groups.begin() + static_cast<std::ptrdiff_t>(pair.second));
    }
    const auto isCard = [&](const VObj::CRect& group) {
        return card.Holds(group) && Width(group) * 5 > resolution * 4;
    };
    if (groups.size() < 2 || !std::ranges::all_of(groups, isCard)) {
        return {};
    }
    const int32_t margin = resolution / 8;
    std::ranges::transform(groups, groups.begin(),
                           [=](const VObj::CRect& group) { return Widened(group, margin, margin); });
    return groups;
}

}  // namespace

VObj::CArray<VObj::CRect> FindBusinessCards(PIX* gray, int32_t resolution) {
    const CPix small(pixScaleAreaMap(gray, 1.0f / Scale, 1.0f / Scale));
    if (small == nullptr || std::min(pixGetWidth(small.get()), pixGetHeight(small.get())) * Scale < resolution * 2) {
        return {};
    }
    VObj::CArray<VObj::CRect> cards = FindByEdges(small.get(), resolution);
    if (cards.empty()) {
        cards = FindByPrint(small.get(), resolution);
    }
    std::ranges::sort(cards, {}, &VObj::CRect::top);
    for (auto row = cards.begin(); row != cards.end();) {
        const int32_t middle = (row->top + row->bottom) / 2;
        const auto end = std::find_if(row, cards.end(), [=](const VObj::CRect& card) { return card.top > middle; });
        std::ranges::sort(row, end, {}, &VObj::CRect::left);
        row = end;
    }
    std::ranges::transform(cards, cards.begin(), [&](const VObj::CRect& card) { return Common(card, BoundsOf(gray)); });
    return cards;
}

}  // namespace Recognition
