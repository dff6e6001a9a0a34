#include "Recognition/Page/EvenColors.h"

#include "Recognition/Page/Shapes.h"

namespace Recognition {

namespace {

/// What is half as light as the paper close around it is no shadow, but a thick letter of a headline. What is longer
/// is the edge of a sheet.
void CoverHeadlines(PIX* paper, int32_t resolution) {
    const int32_t thickest = resolution / 5 | 1;
    const int32_t longest = resolution * 4 / 5;
    const CPix around = CloseGray(paper, thickest, thickest);
    const CPix difference = Checked(pixCopy(nullptr, around.get()));
    pixMultConstantGray(difference.get(), 0.5f);
    pixSubtractGray(difference.get(), difference.get(), paper);
    const CPix dark = Checked(pixThresholdToBinary(difference.get(), 1));
    pixInvert(dark.get(), dark.get());
    const CPix letters =
        Checked(pixSelectBySize(dark.get(), longest, longest, 8, L_SELECT_IF_BOTH, L_SELECT_IF_LT, nullptr));
    pixCombineMasked(paper, around.get(), Checked(pixDilateBrick(nullptr, letters.get(), 3, 3)).get());
}

}  // namespace

CPix EvenGround(PIX* gray, int32_t ground, int32_t resolution) {
    constexpr int32_t scale = 4;
    constexpr int32_t tile = 4;
    constexpr int32_t darkest = 60;  // less is ink, however much there is
    // First the letters go, whatever their colour: bold ones fill most of a tile.
    const CPix small(
        pixScaleAreaMapToSize(gray, (pixGetWidth(gray) + scale - 1) / scale, (pixGetHeight(gray) + scale - 1) / scale));
    const int32_t stroke = resolution / 40 | 1;
    const CPix paper = small ? CloseGray(small.get(), stroke, stroke) : nullptr;
    PIX* levels = nullptr;
    if (paper != nullptr) {
        CoverHeadlines(paper.get(), resolution / scale);
        pixGetBackgroundGrayMap(paper.get(), nullptr, tile, tile, darkest, tile * tile / 4, &levels);
    }
    const CPix map(levels);
    const CPix inverse(map ? pixGetInvBackgroundMap(map.get(), ground, 1, 1) : nullptr);
    CPix even(inverse ? pixApplyInvBackgroundGrayMap(gray, inverse.get(), scale * tile, scale * tile) : nullptr);
    return even ? std::move(even) : Checked(pixCopy(nullptr, gray));  // too small a picture, or all of it is dark
}

}  // namespace Recognition
