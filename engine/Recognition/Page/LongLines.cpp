/*
 * Finds long straight rules in a page's gray and black pictures, and paints the upright ones white
 * in the picture that is read. Candidates come from two gray thresholds, joined by a seed fill,
 * and from the black picture. Taking them away then tests each against the letters and level lines
 * around it, and leaves the gray and black pictures as they were.
 */
#include "Recognition/Page/LongLines.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

/// Takes the grain from upright lines, but leaves the gaps between letters below each other.
static CPix SmoothDown(PIX* gray, int32_t length) {
    L_KERNEL* kernel = makeFlatKernel(length, 1, length / 2, 0);
    CPix smooth(pixConvolve(gray, kernel, 8, 1));
    kernelDestroy(&kernel);
    return Checked(smooth.release());
}

CPix FindLongLines(const CPagePix& page, int32_t resolution, bool isLevel, int32_t shortest, bool isDigital) {
    const auto findLines = [=](PIX* ink, int32_t length) {
        // A sloping line steps sideways; thickened by a pixel on both sides, its pieces overlap
        // enough for one straight run to go on across the step.
        const CPix thick = Checked(pixDilateBrick(nullptr, ink, isLevel ? 1 : 3, isLevel ? 3 : 1));
        return FindBricks(thick.get(), isLevel ? length : 1, isLevel ? 1 : length);
    };
    const bool mayHaveGrain = !isLevel && !isDigital;  // level dashes would become lines
    const CPix gray =
        mayHaveGrain ? SmoothDown(page.gray.get(), std::max(resolution / 40, 1)) : CPix(pixClone(page.gray.get()));
    const int32_t paper = MeasurePaper(page.gray.get());
    const int32_t thickest = resolution / 25;
    const auto findThin = [&](int32_t percent) {
        CPix ink = Checked(pixThresholdToBinary(gray.get(), paper * percent / 100));
        // What is at least this thick across the line's direction, 12 pixels at a resolution of
        // 300, is a dark area and no line, so it is taken out.
        const CPix grounds = FindBricks(ink.get(), isLevel ? 1 : thickest, isLevel ? thickest : 1);
        pixSubtract(ink.get(), ink.get(), grounds.get());
        if (isDigital) {
            constexpr int32_t widestGap = 2;
            // Closing with 3 pixels along the line bridges gaps of up to 2.
            pixCloseSafeBrick(ink.get(), ink.get(), isLevel ? widestGap + 1 : 1, isLevel ? 1 : widestGap + 1);
        }
        return ink;
    };
    // With a shortest length of 100, a pale line needs a run of 200, but is kept only where 33 of
    // it are darker, or pass the same threshold on digital pages. The fill then brings back its
    // whole length from that piece.
    const CPix pale = findLines(findThin(90).get(), 2 * shortest);
    const CPix sure = findLines(findThin(isDigital ? 90 : mayHaveGrain ? 85 : 80).get(), shortest / 3);
    pixAnd(sure.get(), sure.get(), pale.get());
    CPix lines = Checked(pixSeedfillBinary(nullptr, sure.get(), pale.get(), 8));
    pixOr(lines.get(), lines.get(), findLines(page.binary.get(), shortest).get());
    return lines;
}

/// Whether a letter of a huge title stands beside it, which may be one, too.
static bool IsBesideLetter(const VObj::CRect& line, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    return Height(line) < 2 * resolution && std::ranges::any_of(shapes, [&](const VObj::CRect& shape) {
               // The line is itself among the shapes, so what overlaps it doesn't count.
               return Height(shape) * 2 > Height(line) && Height(shape) * 4 < Height(line) * 5 &&
                      Width(shape) * 5 > Height(shape) &&
                      !Common(Widened(line, Height(line) / 2, 0), shape).IsEmpty() && Common(line, shape).IsEmpty();
           });
}

/// Whether most rows beside it have lines, too. The cells between these are cut out by all four of their sides.
static bool IsOfGrid(const VObj::CRect& line, PIX* levelLines, int32_t resolution) {
    const CPix crossing = Cut(levelLines, Widened(line, resolution / 10, 0));
    return std::ssize(FindShapes(crossing.get())) * 2 * resolution > 5 * Height(line);
}

void TakeUprightLines(CPagePix& pix, int32_t resolution) {
    const int32_t thickest = resolution / 25;
    const CPix lines = FindLongLines(pix, resolution, false, resolution / 3);
    const VObj::CArray<VObj::CRect> shapes = FindShapes(pix.binary.get());
    const CPix levelLines = FindBricks(pix.binary.get(), resolution / 4, 1);
    bool isAny = false;
    for (const VObj::CRect& line : FindShapes(lines.get())) {
        // A sloping line has a wider box, so the limit grows with height: 32 pixels for one 1000
        // high at 300.
        const bool isTaken = Width(line) < thickest + Height(line) / 50 && !IsBesideLetter(line, shapes, resolution) &&
                             !IsOfGrid(line, levelLines.get(), resolution);
        isAny |= isTaken;
        if (!isTaken) {
            Fill(lines.get(), line, PIX_CLR);
        }
    }
    if (isAny) {
        // Painting goes into a copy, so whatever else holds the old picture keeps its rules.
        pix.normalized = Checked(pixCopy(nullptr, pix.normalized.get()));
        pixSetMasked(pix.normalized.get(), Checked(pixDilateBrick(nullptr, lines.get(), 3, 5)).get(), 255);
    }
}

}  // namespace Recognition
