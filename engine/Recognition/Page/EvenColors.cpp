#include "Recognition/Page/EvenColors.h"

#include "Recognition/Page/CleanPage.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

namespace {

struct CWordInk {
    VObj::CRect word;
    int32_t level = 0;
    /// Whether all strokes have that colour. What shows through the paper, stains and parts of pictures have many.
    bool isEven = false;
};

CWordInk MeasureInk(PIX* gray, const VObj::CRect& word, int32_t ground) {
    const CNumbers levels(pixGetGrayHistogram(Cut(gray, word).get(), 1));
    const auto countTo = [&](int32_t level) {
        l_float32 count = 0;
        numaGetSumOnInterval(levels.get(), 0, level, &count);
        return count;
    };
    l_float32 darkest = 0;
    numaHistogramGetValFromRank(levels.get(), 0.03f, &darkest);
    const auto ink = static_cast<int32_t>(darkest);
    const int32_t contrast = ground - ink;
    return {word, ink, countTo(ground - contrast * 3 / 4) * 2 > countTo(ground - contrast / 4)};
}

/// Words on paper whose ink is lighter than the usual one.
VObj::CArray<CWordInk> FindLightWords(PIX* even, int32_t ground, int32_t usualInk, int32_t resolution, PIX* gray) {
    const int32_t usual = ground - usualInk;
    const CPix letters = Checked(pixThresholdToBinary(even, ground - usual / 5));
    const CPix words = Checked(pixCloseBrick(nullptr, letters.get(), resolution / 30, 1));
    const int32_t least = std::max(resolution / 30, 10);
    const int32_t darkestPaper = MeasurePaper(gray) * 17 / 20;  // pictures are darker
    VObj::CArray<CWordInk> light;
    for (const VObj::CRect& word : FindShapes(words.get())) {
        if (Height(word) < least || Height(word) > resolution / 2) {
            continue;
        }
        const CWordInk ink = MeasureInk(even, word, ground);
        const int32_t contrast = ground - ink.level;
        if (contrast * 5 >= usual && contrast * 4 < usual * 3 && MeasurePaper(Cut(gray, word).get()) >= darkestPaper) {
            light.push_back(ink);
        }
    }
    return light;
}

/// What is half as light as the paper close around it is no shadow, but a thick letter of a headline. What is longer
/// is the edge of a sheet.
void CoverHeadlines(PIX* paper, int32_t resolution) {
    const int32_t thickest = resolution / 5 | 1;
    const int32_t longest = resolution * 4 / 5;
    const CPix around = Checked(pixCloseGray(paper, thickest, thickest));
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
    const CPix paper(small ? pixCloseGray(small.get(), stroke, stroke) : nullptr);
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

void EvenInk(PIX* even, int32_t ground, int32_t usualInk, int32_t resolution, PIX* gray) {
    const VObj::CArray<CWordInk> words = FindLightWords(even, ground, usualInk, resolution, gray);
    if (std::ranges::count_if(words, &CWordInk::isEven) * 2 < std::ssize(words)) {
        return;  // the few that seem to be are like the others
    }
    for (const auto& [word, ink, isEven] : words) {
        if (!isEven) {
            continue;
        }
        const VObj::CRect withDots = Common(Widened(word, 2, Height(word) / 3), BoundsOf(even));
        const CPix part = Cut(even, withDots);
        const CNumbers darker(numaCreate(256));
        for (int32_t i = 0; i < 256; ++i) {
            const int32_t level = ground - (ground - i) * (ground - usualInk) / (ground - ink);
            numaAddNumber(darker.get(), static_cast<float>(std::clamp(level, 0, 255)));
        }
        pixTRCMap(part.get(), nullptr, darker.get());
        pixRasterop(even, withDots.left, withDots.top, Width(withDots), Height(withDots), PIX_SRC, part.get(), 0, 0);
    }
}

}  // namespace Recognition
