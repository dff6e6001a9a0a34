#include "Recognition/Page/PageResolution.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

namespace {

constexpr int32_t Usual[] = {72, 75, 96, 100, 120, 150, 200, 240, 300, 400, 600, 1200};

/// How many times one number is the other, whichever is larger.
double Ratio(double a, double b) {
    return std::max(a, b) / std::min(a, b);
}

/// As if the letters were of 11 points, on the page as it was prepared; 0 when there are too few.
double ResolutionOfLetters(const CCleanPage& page) {
    constexpr double usualHeight = 24;  // at 300 dpi
    constexpr std::ptrdiff_t leastLetters = 20;
    VObj::CArray<VObj::CRect> shapes = FindShapes(page.pix.binary.get());
    const int32_t tallest = pixGetHeight(page.pix.binary.get()) / 12;
    std::erase_if(shapes, [=](const VObj::CRect& shape) { return Height(shape) > tallest || Height(shape) < 5; });
    return std::ssize(shapes) < leastLetters ? 0 : MeasureLetters(std::move(shapes)) * 300 / usualHeight;
}

}  // namespace

int32_t GuessResolution(const CCleanPage& page, VObj::CSize size, VObj::CInterval allowed) {
    struct CPaper {  // in inches
        double width;
        double height;
    };
    constexpr CPaper papers[] = {{8.27, 11.69}, {8.5, 11}, {8.5, 14}, {11.69, 16.54}, {5.83, 8.27}};
    constexpr double tolerance = 1.02;
    constexpr double largeType = 1.9;
    const double byLetters = ResolutionOfLetters(page) * page.scale.joined / page.scale.parts;
    const auto [shorter, longer] = std::minmax(size.width, size.height);
    double best = 0;
    const auto take = [&](int32_t resolution) {
        if (best == 0 || (byLetters > 0 && Ratio(resolution, byLetters) < Ratio(best, byLetters))) {
            best = resolution;
        }
    };
    for (const CPaper& paper : papers) {
        for (const int32_t resolution : Usual) {
            const bool isPaper = Ratio(shorter, paper.width * resolution) < tolerance &&
                                 Ratio(longer, paper.height * resolution) < tolerance;
            if (isPaper && (byLetters == 0 || Ratio(resolution, byLetters) < largeType)) {
                take(resolution);
            }
        }
    }
    if (best == 0 && byLetters > 0) {
        std::ranges::for_each(Usual, take);
    }
    return best > 0 && best >= allowed.begin && best <= allowed.end ? static_cast<int32_t>(best) : -1;
}

}  // namespace Recognition
