#include "Recognition/Page/SpeckledGrounds.h"

#include "Recognition/Page/CleanPage.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

namespace {

/// Grounds are looked for on the page made that many times smaller.
constexpr int32_t GroundScale = 8;

/// Dots that touch make shapes as long as letters, but no large ones.
CPix FindLetters(PIX* binary, int32_t resolution) {
    const int32_t side = std::max(resolution / 25, 3);
    const CPix letters =
        Checked(pixSelectByArea(binary, static_cast<l_float32>(side * side), 8, L_SELECT_IF_GTE, nullptr));
    const CPix tall =
        Checked(pixSelectBySize(binary, 0, resolution / 20, 8, L_SELECT_HEIGHT, L_SELECT_IF_GTE, nullptr));
    return Checked(pixOr(nullptr, letters.get(), tall.get()));
}

CPix Widen(PIX* binary, int32_t by) {
    return Checked(pixDilateBrick(nullptr, binary, 2 * by + 1, 2 * by + 1));
}

/// Most parts of broken letters are larger, and those of pale lines and logos fewer.
bool AreSpecks(PIX* dots, int32_t resolution) {
    constexpr double fewest = 260;  // on a square inch
    const int32_t largest = std::max(resolution / 40, 2);
    const VObj::CArray<VObj::CRect> shapes = FindShapes(dots);
    const auto isSpeck = [=](const VObj::CRect& shape) { return std::max(Width(shape), Height(shape)) <= largest; };
    const double area = static_cast<double>(Area(BoundsOf(dots))) / resolution / resolution;
    return std::ranges::count_if(shapes, isSpeck) * 7 > std::ssize(shapes) * 6 &&
           static_cast<double>(shapes.size()) > fewest * area;
}

/// Where dots lie everywhere between the letters, on the small page. Those of broken letters lie among them, and rows
/// of dots have none above and below.
CPix FindGrounds(PIX* dots, PIX* black, PIX* letters, int32_t resolution) {
    constexpr l_int32 fewest = 4;  // of 255 pixels
    const CPix near = Widen(letters, resolution / 30);
    const CPix beside = Checked(pixSubtract(nullptr, dots, near.get()));
    const CPix counts = Checked(pixScaleToGray8(beside.get()));
    pixInvert(counts.get(), counts.get());
    const CPix mean = Checked(pixBlockconvGray(counts.get(), nullptr, 4, 1));
    const CPix grounds = Checked(pixThresholdToBinary(mean.get(), fewest));
    pixInvert(grounds.get(), grounds.get());
    const int32_t inch = std::max(resolution / GroundScale, 4);
    pixCloseSafeBrick(grounds.get(), grounds.get(), inch * 2 / 5, inch / 5);
    CPix found = FindBricks(grounds.get(), inch / 2, inch / 8 + 1);
    for (const VObj::CRect& ground : FindShapes(found.get())) {
        const VObj::CRect place = Enlarged(ground, GroundScale);
        const bool arePale =
            CountBlack(black, place) * 8 < CountBlack(dots, place);  // as the parts of grey letters are
        if (arePale || !AreSpecks(Cut(dots, place).get(), resolution)) {
            Fill(found.get(), ground, PIX_CLR);
        }
    }
    return found;
}

}  // namespace

CPix ClearSpeckledGrounds(PIX* gray, int32_t resolution) {
    constexpr int32_t coarsest = 180;  // where dots can be told from small letters
    if (resolution < coarsest || std::min(pixGetWidth(gray), pixGetHeight(gray)) < 8 * GroundScale) {
        return nullptr;
    }
    const int32_t paper = MeasurePaper(gray);
    const CPix binary = Checked(pixThresholdToBinary(gray, paper * 7 / 10));
    const CPix black = Checked(pixThresholdToBinary(gray, paper * 11 / 20));
    const CPix letters = FindLetters(binary.get(), resolution);
    const CPix dots = Checked(pixSubtract(nullptr, binary.get(), letters.get()));
    pixAnd(black.get(), black.get(), dots.get());
    const CPix grounds = FindGrounds(dots.get(), black.get(), letters.get(), resolution);
    if (FindShapes(grounds.get()).empty()) {
        return nullptr;
    }
    // Small letters and points are solid, and close to others.
    const int32_t solid = std::max(resolution / 75, 2);
    const CPix kept = Checked(pixCopy(nullptr, letters.get()));
    for (int32_t i = 0; i < 2; ++i) {
        const CPix parts = FindBricks(dots.get(), solid, solid);
        pixAnd(parts.get(), parts.get(), Widen(kept.get(), resolution / 30).get());
        pixOr(kept.get(), kept.get(), Checked(pixSeedfillBinary(nullptr, parts.get(), dots.get(), 8)).get());
    }
    const CPix places =
        Checked(pixResizeToMatch(Checked(pixExpandReplicate(grounds.get(), GroundScale)).get(), binary.get(), 0, 0));
    const CPix cleared = Checked(pixSubtract(nullptr, Widen(binary.get(), 2).get(), Widen(kept.get(), 1).get()));
    pixAnd(cleared.get(), cleared.get(), places.get());
    CPix clear = Checked(pixCopy(nullptr, gray));
    pixSetMasked(clear.get(), cleared.get(), static_cast<l_uint32>(paper));
    return clear;
}

}  // namespace Recognition
