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
    const CPix inside = Checked(pixRemoveBorderConnComps(dark.get(), 8));
    const CPix bars = Checked(pixSelectBySize(inside.get(), 0, thickest, 8, L_SELECT_HEIGHT, L_SELECT_IF_LTE, nullptr));
    pixOr(letters.get(), letters.get(), bars.get());
    pixCombineMasked(paper, around.get(), Checked(pixDilateBrick(nullptr, letters.get(), 3, 3)).get());
}

/// How much smaller the picture is that the paper is seen on, and how many of its pixels a tile has at each side.
constexpr int32_t scale = 4;
constexpr int32_t tile = 4;

/// The level of each tile of paper; null for too small a picture, or when all of it is dark.
CPix MeasureTiles(PIX* paper) {
    constexpr int32_t darkest = 60;  // less is ink, however much there is
    PIX* levels = nullptr;
    pixGetBackgroundGrayMap(paper, nullptr, tile, tile, darkest, tile * tile / 4, &levels);
    return CPix(levels);
}

/// Each pixel counts there, as far as the tiles around it are as light. What is dark over no more than some letters
/// isn't paper, but what dense ones, as Chinese, leave of it.
CPaperEdges EvenEdges(PIX* gray, PIX* paper, int32_t resolution, int32_t ground) {
    constexpr int32_t abrupt = 40;
    // Thin gaps between marked lines tell nothing of their ground.
    const CPix whole = Checked(pixOpenGray(paper, 3, 3));
    const CPix map = MeasureTiles(CloseGray(whole.get(), resolution / 10, resolution / 30).get());
    if (map == nullptr) {
        return {};
    }
    const CPix darkest = Checked(pixErodeGray(map.get(), 3, 3));
    const CPix lightest = Checked(pixDilateGray(map.get(), 3, 3));
    const CPix difference = Checked(pixSubtractGray(nullptr, lightest.get(), darkest.get()));
    const CPix edges = Checked(pixThresholdToBinary(difference.get(), abrupt));
    pixInvert(edges.get(), edges.get());
    l_int32 isEven = 0;
    if (pixZero(edges.get(), &isEven) == 0 && isEven != 0) {
        return {};
    }
    const CPix levels =
        Checked(pixMinOrMax(nullptr, paper, Checked(pixExpandReplicate(darkest.get(), tile)).get(), L_CHOOSE_MAX));
    pixMinOrMax(levels.get(), levels.get(), Checked(pixExpandReplicate(lightest.get(), tile)).get(), L_CHOOSE_MIN);
    // A pixel at the edge itself has some of both, too. What is lighter than its ground is white.
    const CPix inverse(pixGetInvBackgroundMap(Checked(pixErodeGray(levels.get(), 3, 3)).get(), ground, 0, 0));
    CPix even(inverse ? pixApplyInvBackgroundGrayMap(gray, inverse.get(), scale, scale) : nullptr);
    return even ? CPaperEdges{Checked(pixExpandReplicate(edges.get(), scale * tile)), std::move(even)} : CPaperEdges();
}

}  // namespace

CPix EvenGround(PIX* gray, int32_t ground, int32_t resolution, CPaperEdges* edges) {
    // First the letters go, whatever their colour: bold ones fill most of a tile.
    const CPix small(
        pixScaleAreaMapToSize(gray, (pixGetWidth(gray) + scale - 1) / scale, (pixGetHeight(gray) + scale - 1) / scale));
    const int32_t stroke = resolution / 40 | 1;
    const CPix paper = small ? CloseGray(small.get(), stroke, stroke) : nullptr;
    if (paper != nullptr) {
        CoverHeadlines(paper.get(), resolution / scale);
    }
    const CPix map = paper ? MeasureTiles(paper.get()) : nullptr;
    const CPix inverse(map ? pixGetInvBackgroundMap(map.get(), ground, 1, 1) : nullptr);
    CPix even(inverse ? pixApplyInvBackgroundGrayMap(gray, inverse.get(), scale * tile, scale * tile) : nullptr);
    if (even != nullptr && edges != nullptr) {
        *edges = EvenEdges(gray, paper.get(), resolution, ground);
    }
    return even ? std::move(even) : Checked(pixCopy(nullptr, gray));  // too small a picture, or all of it is dark
}

}  // namespace Recognition
