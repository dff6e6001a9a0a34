#include "Recognition/Layout/Tables/TableLines.h"

#include "Recognition/Page/EvenColors.h"
#include "Recognition/Page/Shapes.h"
#include "Text/LineLooks.h"

#include <algorithm>

namespace Recognition {

/// Whether dots lie in one line and not all over a strip, as those of a tint between two lines do.
static bool AreInLine(PIX* dots, const VObj::CRect& strip, int32_t inch) {
    constexpr int32_t widest = 4;
    VObj::CArray<int32_t> widths;
    for (int32_t y = strip.top; y < strip.bottom; y += inch / 2) {
        widths.push_back(Width(FindInked(dots, {strip.left, y, strip.right, std::min(y + inch / 2, strip.bottom)})));
    }
    return TextLayout::MedianOf(std::move(widths)) <= widest;
}

/// The upright lines of which a black-and-white scan or a copier has left but dots. Nothing else on clean paper lies in
/// such long rows away from letters, without dots beside it.
static CPix FindDottedLinesDown(PIX* rules, PIX* letters, int32_t inch) {
    constexpr float cleanest = 0.01f;
    const int32_t beside = inch / 25;
    const int32_t around = inch / 10 | 1;
    const CPix apart = Checked(pixSubtract(nullptr, rules, Checked(pixDilateBrick(nullptr, letters, around, 5)).get()));
    constexpr int32_t thickest = 2;  // the dashes of empty cells are wider
    const CPix dots =
        Checked(pixSelectBySize(apart.get(), thickest, inch / 3, 8, L_SELECT_IF_BOTH, L_SELECT_IF_LTE, nullptr));
    CPix lines = Checked(pixCreateTemplate(rules));
    if (GetBlackShare(dots.get()) > cleanest) {
        return lines;
    }
    const auto count = [&](const VObj::CRect& place) { return CountBlack(dots.get(), place); };
    // The commas of prices below each other hang lower than their digits.
    const CPix joined =
        Checked(pixSubtract(nullptr, dots.get(), Checked(pixDilateBrick(nullptr, letters, around, around)).get()));
    pixDilateBrick(joined.get(), joined.get(), 3, 1);  // they may slope a little
    pixCloseSafeBrick(joined.get(), joined.get(), 1, inch * 2 / 5);
    for (const VObj::CRect& line : FindShapes(FindBricks(joined.get(), 1, inch).get())) {
        if (Width(line) < 2 * beside && 4 * count(Widened(line, beside, 0)) < 5 * count(line) &&
            AreInLine(dots.get(), line, inch)) {
            Fill(lines.get(), line, PIX_SET);
        }
    }
    return lines;
}

/// What is long and thin on a page of half the size, also where it is lighter than any ink.
static CPix FindRules(PIX* gray, PIX* ink, int32_t resolution) {
    constexpr int32_t ground = 200;
    constexpr int32_t white = 254;
    constexpr int32_t faintest = 12;
    constexpr int32_t thickest = 7;
    constexpr int32_t leastInch = 50;
    constexpr int32_t leastLetter = 4;
    // Many files tell a wrong resolution, at which the strokes of letters would be lines.
    const int32_t inch = std::max({resolution, leastInch, 12 * MeasureUsualLetters(FindShapes(ink), leastLetter)});
    // Darker than both sides, as tinted bars are not.
    const CPix even = EvenGround(gray, ground, inch);
    const CPix contrast = CloseGray(even.get(), thickest, thickest);
    pixSubtractGray(contrast.get(), contrast.get(), even.get());
    const CPix rules = Checked(pixThresholdToBinary(contrast.get(), faintest));
    pixInvert(rules.get(), rules.get());
    pixOr(rules.get(), rules.get(), ink);
    // The soft edges of letters would join to lines. What is thinner than a letter is a piece of one, and a corner
    // where two meet fills less of its place.
    const CPix filled = Checked(pixSelectByAreaFraction(ink, 0.1f, 8, L_SELECT_IF_GTE, nullptr));
    const CPix whole = Checked(pixSelectBySize(filled.get(), 3, 3, 8, L_SELECT_IF_BOTH, L_SELECT_IF_GT, nullptr));
    const CPix letters =
        Checked(pixSelectBySize(whole.get(), inch / 2, inch / 2, 8, L_SELECT_IF_BOTH, L_SELECT_IF_LT, nullptr));
    const auto withoutLetters = [&](int32_t width) {
        const CPix wider = Checked(pixDilateBrick(nullptr, letters.get(), width, 3));
        return Checked(pixSubtract(nullptr, rules.get(), wider.get()));
    };
    CPix across = withoutLetters(3);
    CPix down = withoutLetters(1);  // may stand close to the letters of narrow cells
    // Grain and what shows through the paper would be many short lines.
    const CPix joined = Checked(pixCloseSafeBrick(nullptr, across.get(), 5, 5));
    const int32_t thick = inch / 25;
    const CPix areas = FindBricks(joined.get(), thick, thick);
    pixDilateBrick(areas.get(), areas.get(), 5, 5);
    const CPix solid = FindBricks(ink, thick, thick);
    const auto removeGrain = [&](PIX* lines, int32_t width, int32_t height) {  // a tinted head is full of it
        const CPix sure = FindBricks(lines, width, height);
        pixSubtract(sure.get(), sure.get(), solid.get());
        pixSubtract(sure.get(), areas.get(), sure.get());
        pixSubtract(lines, lines, sure.get());
    };
    removeGrain(across.get(), inch / 3, 1);
    removeGrain(down.get(), 1, inch / 3);
    pixCloseSafeBrick(across.get(), across.get(), 5, 3);
    across = FindBricks(across.get(), inch / 5, 1);
    // Upright strokes of letters above and below a line would join with it.
    pixSubtract(down.get(), down.get(), across.get());
    pixCloseSafeBrick(down.get(), down.get(), 3, 5);
    down = FindBricks(down.get(), 1, inch / 5);
    pixOr(across.get(), across.get(), down.get());
    // Grey ones have no white paper, but grain, which seems to be dots.
    const bool isGrey = GetBlackShare(Checked(pixThresholdToBinary(gray, white)).get()) >= 0.5f;
    PIX* const dots = isGrey ? ink : rules.get();
    pixOr(across.get(), across.get(), FindDottedLinesDown(dots, letters.get(), inch).get());
    const auto turn = [](PIX* page, int32_t quarters) { return Checked(pixRotateOrth(page, quarters)); };
    const CPix dotted = FindDottedLinesDown(turn(dots, 1).get(), turn(letters.get(), 1).get(), inch);
    pixOr(across.get(), across.get(), turn(dotted.get(), 3).get());
    return across;
}

CPix AddFaintLines(const CPagePix& page, int32_t resolution) {
    CPix all = Checked(pixCopy(nullptr, page.binary.get()));
    const CPix gray(pixScaleAreaMap2(page.gray.get()));
    const CPix ink(pixReduceRankBinary2(page.binary.get(), 1, nullptr));
    if (gray != nullptr && ink != nullptr) {  // too small a page has none
        const CPix rules = FindRules(gray.get(), ink.get(), resolution / 2);
        pixOr(all.get(), all.get(), Checked(pixExpandReplicate(rules.get(), 2)).get());
    }
    return all;
}

CPix FindLinePixels(PIX* region, EWay way) {
    const bool isDown = way == EWay::Down;
    const int32_t length = std::max(40, (isDown ? pixGetHeight(region) : pixGetWidth(region)) / 3);
    const CPix closed = Checked(pixCloseSafeBrick(nullptr, region, isDown ? 3 : 9, isDown ? 9 : 3));
    return FindBricks(closed.get(), isDown ? 1 : length, isDown ? length : 1);
}

VObj::CArray<int32_t> FindLines(PIX* lines, EWay way) {
    const bool isDown = way == EWay::Down;
    const int32_t length = std::max(40, (isDown ? pixGetHeight(lines) : pixGetWidth(lines)) / 3);
    const CPix thicker = Checked(pixDilateBrick(nullptr, lines, isDown ? 3 : 1, isDown ? 1 : 3));
    const CNumbers black(isDown ? pixCountPixelsByColumn(thicker.get()) : pixCountPixelsByRow(thicker.get(), nullptr));
    VObj::CArray<int32_t> middles;
    int32_t begin = -1;
    for (l_int32 i = 0; black != nullptr && i <= numaGetCount(black.get()); ++i) {
        l_float32 count = 0;
        const bool isLine =
            i < numaGetCount(black.get()) && numaGetFValue(black.get(), i, &count) == 0 && count >= length;
        if (isLine && begin < 0) {
            begin = i;
        } else if (!isLine && begin >= 0) {
            middles.push_back((begin + i) / 2);
            begin = -1;
        }
    }
    return middles;
}

/// How many rows or columns of a strip have something black.
static int32_t CountCrossed(PIX* strip, bool isDown) {
    const CNumbers black(isDown ? pixCountPixelsByRow(strip, nullptr) : pixCountPixelsByColumn(strip));
    int32_t crossed = 0;
    for (l_int32 i = 0; black != nullptr && i < numaGetCount(black.get()); ++i) {
        l_float32 count = 0;
        crossed += numaGetFValue(black.get(), i, &count) == 0 && count > 0;
    }
    return crossed;
}

bool HasLine(PIX* lines, const VObj::CRect& side) {
    constexpr int32_t tolerance = 6;  // lines are never quite straight
    const bool isDown = Height(side) > Width(side);
    const CPix strip = Cut(lines, Widened(side, isDown ? tolerance : 0, isDown ? 0 : tolerance));
    return strip != nullptr && CountCrossed(strip.get(), isDown) * 2 > std::max(Width(side), Height(side));
}

bool IsEvenLine(PIX* ink, const VObj::CRect& line) {
    constexpr int32_t beside = 2;
    const auto countCrossed = [=](const VObj::CRect& place) {
        const CPix strip = Cut(ink, place);
        return strip != nullptr ? CountCrossed(strip.get(), true) : 0;
    };
    const int32_t crossed = countCrossed(Widened(line, beside, 0));
    return crossed * 5 < Height(line) || crossed * 20 > Height(line) * 19 ||
           (countCrossed({line.left - beside, line.top, line.left, line.bottom}) +
            countCrossed({line.right, line.top, line.right + beside, line.bottom})) *
                   5 <
               Height(line);
}

void RemovePiecesOfLines(const CTableGrid& grid, int32_t resolution, VObj::CArray<VObj::CRect>& letters) {
    const int32_t thickest = resolution / 40;
    const auto isOn = [=](const VObj::CArray<int32_t>& lines, int32_t begin, int32_t end) {
        const auto next = std::ranges::lower_bound(lines, end - thickest);
        return next != lines.end() && *next - thickest <= begin;
    };
    const auto isCrossed = [&](const VObj::CRect& letter) {  // a text may go over a line of other rows
        return std::ranges::any_of(grid.spans, [&](const VObj::CRect& span) {
            return Widened(grid.GetPlace(span), -thickest, -thickest).IncludesRect(letter);
        });
    };
    std::erase_if(letters, [&](const VObj::CRect& letter) {
        return (isOn(grid.columns, letter.left, letter.right) || isOn(grid.rows, letter.top, letter.bottom)) &&
               !isCrossed(letter);
    });
}

}  // namespace Recognition
