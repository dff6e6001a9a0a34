#include "Recognition/Page/Grains.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

namespace {

/// Grains are looked for on the page made that many times smaller.
constexpr int32_t Block = 8;

bool IsBlackAndWhite(PIX* gray) {
    constexpr int32_t some = 4;  // of the pixels tell enough
    constexpr int32_t near = 8;
    const CNumbers counts(pixGetGrayHistogram(gray, some));
    l_float32 between = 0;
    l_float32 all = 0;
    numaGetSumOnInterval(counts.get(), near, 255 - near, &between);
    numaGetSum(counts.get(), &all);
    return between * 100 < all;
}

/// Where black and white change as often as in no text, from left to right or downwards.
CPix FindChanges(PIX* binary, int32_t right, int32_t down) {
    constexpr int32_t fewest = 70;  // of 255
    const CPix changes = Checked(pixCopy(nullptr, binary));
    pixRasterop(changes.get(), right, down, pixGetWidth(binary), pixGetHeight(binary), PIX_SRC ^ PIX_DST, binary, 0, 0);
    return Checked(pixThresholdToBinary(Checked(pixScaleToGray8(changes.get())).get(), 255 - fewest));
}

/// The places of tints, on the small page. The palest is the lightest grey that they may be.
CPix FindTints(PIX* binary, int32_t resolution, int32_t palest) {
    const int32_t letter = std::max(resolution / 5 / Block, 3);
    const int32_t lowest = std::max(resolution / 8 / Block, 3);
    CPix tints = Checked(pixThresholdToBinary(Checked(pixScaleToGray8(binary)).get(), palest));
    pixAnd(tints.get(), tints.get(), FindChanges(binary, 1, 0).get());
    pixAnd(tints.get(), tints.get(), FindChanges(binary, 0, 1).get());
    const CPix grains = Checked(pixCopy(nullptr, tints.get()));
    pixCloseSafeBrick(tints.get(), tints.get(), letter, letter);  // over light letters
    tints = FindBricks(tints.get(), lowest, lowest);
    // Where small black letters are close to each other, some change as often, but few of them.
    for (const VObj::CRect& tint : FindShapes(tints.get())) {
        if (GetBlackShare(Cut(grains.get(), tint).get()) < 0.5f * GetBlackShare(Cut(tints.get(), tint).get())) {
            Fill(tints.get(), tint, PIX_CLR);
        }
    }
    return tints;
}

/// What was found on the small page, as large as the page.
CPix AsLargeAs(const CPix& small, PIX* page) {
    return Checked(pixResizeToMatch(Checked(pixExpandReplicate(small.get(), Block)).get(), page, 0, 0));
}

CPix Blur(PIX* gray) {
    return Checked(pixBlockconvGray(Checked(pixBlockconvGray(gray, nullptr, 1, 1)).get(), nullptr, 1, 1));
}

/// Without those that lie together by chance, and are lower than letters.
CPix FindLightLetters(PIX* blurred, int32_t resolution) {
    constexpr int32_t lightest = 235;
    const CPix light = Checked(pixThresholdToBinary(blurred, lightest));
    pixInvert(light.get(), light.get());
    const int32_t lowest = resolution / 25;
    const CPix high = Checked(pixSelectBySize(light.get(), 0, lowest, 8, L_SELECT_HEIGHT, L_SELECT_IF_GTE, nullptr));
    return Checked(
        pixSelectByArea(high.get(), static_cast<l_float32>(lowest * lowest / 2), 8, L_SELECT_IF_GTE, nullptr));
}

/// Whether a tint is one ground: those of photos and drawings go from light to dark.
bool IsEven(PIX* tint, PIX* levels) {
    constexpr int32_t unevenGrains = 45;
    l_float32 dark = 0;
    l_float32 light = 255;
    return pixGetRankValueMasked(levels, tint, 0, 0, 1, 0.2f, &dark, nullptr) == 0 &&
           pixGetRankValueMasked(levels, tint, 0, 0, 1, 0.8f, &light, nullptr) == 0 && light - dark < unevenGrains;
}

/// Takes the grains of pale tints off the paper. Letters on them are black, and denser.
void ClearPaleTints(PIX* gray, PIX* binary, PIX* darkTints, int32_t resolution) {
    constexpr int32_t palest = 215;
    constexpr int32_t sparsest = 105;  // of what is blurred
    CPix tints = FindTints(binary, resolution, palest);
    pixSubtract(tints.get(), tints.get(), Checked(pixDilateBrick(nullptr, darkTints, 3, 3)).get());
    const int32_t inch = std::max(resolution / Block, 1);
    tints = FindBricks(tints.get(), inch / 2, inch / 2);
    const CPix levels = Checked(pixScaleToGray8(binary));
    for (const VObj::CRect& tint : FindShapes(tints.get())) {
        if (!IsEven(Cut(tints.get(), tint).get(), Cut(levels.get(), tint).get())) {
            Fill(tints.get(), tint, PIX_CLR);
        }
    }
    if (FindShapes(tints.get()).empty()) {
        return;
    }
    const CPix ink = Checked(pixThresholdToBinary(Blur(gray).get(), sparsest));
    const int32_t point = std::max(resolution / 75, 1);
    const CPix letters =
        Checked(pixSelectBySize(ink.get(), point, point, 8, L_SELECT_IF_EITHER, L_SELECT_IF_GTE, nullptr));
    const CPix grains = AsLargeAs(Checked(pixDilateBrick(nullptr, tints.get(), 5, 5)), binary);
    pixSubtract(grains.get(), grains.get(), Checked(pixDilateBrick(nullptr, letters.get(), 3, 3)).get());
    pixSetMasked(gray, grains.get(), 255);
}

/// No grains are black for so long.
CPix FindBlackLines(PIX* binary, int32_t resolution) {
    const int32_t length = resolution / 8;
    CPix lines = FindBricks(binary, length, 1);
    pixCloseSafeBrick(lines.get(), lines.get(), length, 1);
    const CPix down = FindBricks(binary, 1, length);
    pixCloseSafeBrick(down.get(), down.get(), 1, length);
    pixOr(lines.get(), lines.get(), down.get());
    return lines;
}

/// The light grains of black grounds, which are thicker than the strokes of letters.
CPix FindLightGrains(PIX* binary, int32_t resolution) {
    constexpr int32_t darkest = 55;  // of a tint
    constexpr int32_t palest = 190;
    const int32_t largest = std::max(resolution / 60, 1);
    const int32_t thick = resolution / 12;
    const int32_t letter = resolution / 5;
    const CPix light = Checked(pixInvert(nullptr, binary));
    CPix grains =
        Checked(pixSelectBySize(light.get(), largest, largest, 4, L_SELECT_IF_BOTH, L_SELECT_IF_LTE, nullptr));
    const CPix whole = Checked(pixOr(nullptr, binary, grains.get()));
    const CPix solid = FindBricks(whole.get(), thick, thick);
    const CPix grounds = Checked(pixSeedfillBinary(nullptr, solid.get(), whole.get(), 4));
    pixCloseSafeBrick(grounds.get(), grounds.get(), letter, letter);  // also inside light letters
    pixAnd(grains.get(), grains.get(), grounds.get());
    // Grounds that are tints, or go on as such, have about as many light ones as dark ones.
    const CPix half = Checked(pixGenerateMaskByBand(Checked(pixScaleToGray8(binary)).get(), darkest, palest, 1, 0));
    const CPix tints = FindBricks(half.get(), letter / Block, letter / Block);
    const CPix tinted = AsLargeAs(tints, binary);
    pixAnd(tinted.get(), tinted.get(), grounds.get());
    pixSubtract(grains.get(), grains.get(), Checked(pixSeedfillBinary(nullptr, tinted.get(), grounds.get(), 4)).get());
    // Where letters are more, these are their points.
    const CPix letters =
        Checked(pixSubtract(nullptr, Checked(pixAnd(nullptr, light.get(), grounds.get())).get(), grains.get()));
    if (FindShapes(grains.get()).size() < FindShapes(letters.get()).size()) {
        pixClearAll(grains.get());
    }
    return grains;
}

/// Tinted cells beside each other may leave out others. The tints are those of the small page.
VObj::CArray<VObj::CRect> DivideIntoRects(PIX* tints, int32_t resolution) {
    constexpr std::size_t most = 50;
    const int32_t thinnest = std::max(resolution / 12 / Block, 1);
    const CPix rest = Checked(pixCopy(nullptr, tints));
    VObj::CArray<VObj::CRect> rects;
    while (rects.size() < most) {
        BOX* box = nullptr;
        l_int32 x = 0;
        l_int32 y = 0;
        l_int32 width = 0;
        l_int32 height = 0;
        const bool isFound = pixFindLargestRectangle(rest.get(), 1, &box, nullptr) == 0 &&
                             boxGetGeometry(box, &x, &y, &width, &height) == 0;
        boxDestroy(&box);
        if (!isFound || std::min(width, height) < thinnest) {
            break;
        }
        const VObj::CRect rect{x, y, x + width, y + height};
        Fill(rest.get(), rect, PIX_CLR);
        rects.push_back(Enlarged(rect, Block));
    }
    return rects;
}

}  // namespace

CClearPage ClearGrains(PIX* gray, int32_t resolution) {
    constexpr l_int32 palest = 200;  // of the edges of letters
    constexpr int32_t palestDark = 190;
    if (std::min(pixGetWidth(gray), pixGetHeight(gray)) < Block || !IsBlackAndWhite(gray)) {
        return {};
    }
    const CPix binary = Checked(pixThresholdToBinary(gray, 128));
    CPix clear = Checked(pixCopy(nullptr, gray));
    const CPix lightGrains = FindLightGrains(binary.get(), resolution);
    pixSetMasked(clear.get(), lightGrains.get(), 0);
    pixOr(binary.get(), binary.get(), lightGrains.get());
    const CPix tints = FindTints(binary.get(), resolution, palestDark);
    ClearPaleTints(clear.get(), binary.get(), tints.get(), resolution);
    if (FindShapes(tints.get()).empty()) {
        return {std::move(clear)};
    }
    // A tint ends with its last grains, not with a block.
    const CPix places = AsLargeAs(Checked(pixDilateBrick(nullptr, tints.get(), 3, 3)), binary.get());
    pixAnd(places.get(), places.get(), Checked(pixCloseSafeBrick(nullptr, binary.get(), 5, 5)).get());
    pixOr(places.get(), places.get(), AsLargeAs(tints, binary.get()).get());

    const CPix blurred = Blur(clear.get());
    const CPix letters = FindLightLetters(blurred.get(), resolution);
    pixDilateBrick(letters.get(), letters.get(), 3, 3);
    pixInvert(blurred.get(), blurred.get());
    pixGammaTRC(blurred.get(), blurred.get(), 1, 0, 255 - palest);

    pixSetMasked(clear.get(), places.get(), 255);
    pixAnd(letters.get(), letters.get(), places.get());
    pixCombineMasked(clear.get(), blurred.get(), letters.get());
    const CPix lines = FindBlackLines(binary.get(), resolution);
    pixAnd(lines.get(), lines.get(), places.get());
    pixSetMasked(clear.get(), lines.get(), 0);
    return {std::move(clear), DivideIntoRects(tints.get(), resolution)};
}

}  // namespace Recognition
