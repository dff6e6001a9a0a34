#include "Recognition/Page/CleanPage.h"

#include "Recognition/Page/EvenColors.h"
#include "Recognition/Page/FadedInk.h"
#include "Recognition/Page/Grains.h"
#include "Recognition/Page/InkLevel.h"
#include "Recognition/Page/InvertedZones.h"
#include "Recognition/Page/Leaders.h"
#include "Recognition/Page/PaleDashes.h"
#include "Recognition/Page/PunchHoles.h"
#include "Recognition/Page/Shapes.h"
#include "Recognition/Page/SquareCodes.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace Recognition {

namespace {

/// What large areas are looked for on: the page made that many times smaller.
constexpr int32_t SmallScale = 8;

/// The level of paper whose ground was made even. What is lighter than it stays so.
constexpr int32_t EvenPaper = 200;

/// The strokes of lower letters are partly paler than the middle between ink and paper, and would fall into pieces.
/// On clean paper nothing else is as dark as these parts.
constexpr int32_t SmallLetters = 26;

/// Whether a dark area ends abruptly, as what lies around a sheet does. A shadow fades away, and may have text.
bool HasEdge(PIX* area, PIX* ground) {
    constexpr float abrupt = 1.15f;  // soft shadows reach 1.08, a dark sheet on a dark table 1.2
    const CPix rim = Checked(pixDilateBrick(nullptr, area, 3, 3));
    pixXor(rim.get(), rim.get(), area);
    const CPix lightest = Checked(pixDilateGray(ground, 5, 5));
    const CPix darkest = Checked(pixErodeGray(ground, 5, 5));
    l_float32 outside = 0;
    l_float32 inside = 0;
    return pixGetAverageMasked(lightest.get(), rim.get(), 0, 0, 1, L_MEAN_ABSVAL, &outside) != 0 ||
           pixGetAverageMasked(darkest.get(), rim.get(), 0, 0, 1, L_MEAN_ABSVAL, &inside) != 0 ||
           outside > inside * abrupt;
}

/// How many corners of the picture lie in an area.
int32_t CountCorners(PIX* area) {
    l_uint32 corners = 0;
    for (const l_int32 x : {0, pixGetWidth(area) - 1}) {
        for (const l_int32 y : {0, pixGetHeight(area) - 1}) {
            l_uint32 isInside = 0;
            pixGetPixel(area, x, y, &isInside);
            corners += isInside;
        }
    }
    return static_cast<int32_t>(corners);
}

/// The areas are those of the small page. Their edges go too.
void PaintOver(PIX* gray, PIX* areas, int32_t paper) {
    const CPix wider = Checked(pixDilateBrick(nullptr, areas, 5, 5));
    const CPix mask = Checked(pixExpandReplicate(wider.get(), SmallScale));
    pixSetMasked(gray, mask.get(), static_cast<l_uint32>(paper));
}

/// Whether a dark area at the edge is a photo: that is uneven, and leaves at least two corners to the page. A table is
/// uneven too, but reaches around what lies on it.
bool IsPhoto(PIX* area, PIX* ground) {
    constexpr float even = 3;  // what is left of the grain of lids and covers
    const CPix inside = Checked(pixErodeBrick(nullptr, area, 9, 9));
    const CPix contrast = Checked(pixDilateGray(ground, 5, 5));
    pixSubtractGray(contrast.get(), contrast.get(), Checked(pixErodeGray(ground, 5, 5)).get());
    l_float32 mean = 0;
    return CountCorners(area) <= 2 &&
           pixGetAverageMasked(contrast.get(), inside.get(), 0, 0, 1, L_MEAN_ABSVAL, &mean) == 0 && mean > even;
}

/// Leaves only what lies around the page.
void RemoveShadowsAndPhotos(PIX* areas, PIX* ground) {
    const CPix rest = Checked(pixCopy(nullptr, areas));
    l_int32 x = 0;
    l_int32 y = 0;
    while (nextOnPixelInRaster(rest.get(), x, y, &x, &y) == 1) {
        const CPix seed = Checked(pixCreateTemplate(areas));
        pixSetPixel(seed.get(), x, y, 1);
        const CPix area = Checked(pixSeedfillBinary(nullptr, seed.get(), rest.get(), 4));
        pixSubtract(rest.get(), rest.get(), area.get());
        if (!HasEdge(area.get(), ground) || IsPhoto(area.get(), ground)) {
            pixSubtract(areas, areas, area.get());
        }
    }
}

/// Paints over what lies around the paper: the scanner's lid, a table, the cover of the book.
void ClearSurroundings(PIX* gray) {
    const CPix small(pixScaleAreaMap(gray, 1.0f / SmallScale, 1.0f / SmallScale));
    const CPix ground = small ? CloseGray(small.get(), 9, 9) : nullptr;  // without letters
    if (ground == nullptr) {
        return;  // too small a picture to have any
    }
    const int32_t paper = MeasurePaper(ground.get());
    const CPix dark = Checked(pixThresholdToBinary(ground.get(), paper * 35 / 100));
    const CPix edge = Checked(pixCreateTemplate(dark.get()));
    pixSetOrClearBorder(edge.get(), 1, 1, 1, 1, PIX_SET);
    pixAnd(edge.get(), edge.get(), dark.get());
    l_int32 isClean = 0;
    if (pixZero(edge.get(), &isClean) == 0 && isClean != 0) {
        return;
    }
    const CPix around = Checked(pixSeedfillBinary(nullptr, edge.get(), dark.get(), 4));
    RemoveShadowsAndPhotos(around.get(), ground.get());
    PaintOver(gray, around.get(), paper);
}

/// Dots in rows as long as an inch, as where one is to write, become lines: scans leave so little of each dot that it
/// would be taken for a speck. Those that lead from titles to numbers stay. Answers whether there are any.
bool JoinFineDots(PIX* binary, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    const int32_t largest = resolution / 100;
    const int32_t apart = resolution / 25;
    const int32_t thickest = resolution / 40;  // halftones have rows above each other
    const auto isDot = [=](const VObj::CRect& shape) { return std::max(Width(shape), Height(shape)) <= largest; };
    if (std::ranges::count_if(shapes, isDot) * (largest + apart) < resolution) {
        return false;  // most pages have too few for a row
    }
    const CPix dots = Checked(pixSelectBySize(binary, largest, largest, 8, L_SELECT_IF_BOTH, L_SELECT_IF_LTE, nullptr));
    const CPix wider = Checked(pixDilateBrick(nullptr, dots.get(), 1, 3));
    const CPix joined = Checked(pixCloseSafeBrick(nullptr, wider.get(), apart, 1));
    bool isAny = false;
    for (const VObj::CRect& row : FindShapes(FindBricks(joined.get(), resolution, 1).get())) {
        const auto isFree = [&](int32_t left, int32_t right) {
            const CPix beside = Cut(binary, {left, row.top - 2 * thickest, right, row.bottom});
            return beside == nullptr || GetBlackShare(beside.get()) == 0;
        };
        if (Height(row) <= thickest && isFree(row.left - resolution / 4, row.left - apart) &&
            isFree(row.right + apart, row.right + resolution / 4)) {
            Fill(binary, row, PIX_SET);
            isAny = true;
        }
    }
    return isAny;
}

/// Takes out what is much smaller than the letters, but only where there is too much of it to be dots. Those that lead
/// from titles to numbers may be more than all letters.
CPix WithoutSpecks(CPix binary, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    const int32_t speck = std::min(MeasureLetters(shapes) / 4, resolution / 50);
    const auto isSpeck = [=](const VObj::CRect& shape) { return std::max(Width(shape), Height(shape)) <= speck; };
    auto specks = std::ranges::count_if(shapes, isSpeck);
    const auto most = 2 * (std::ssize(shapes) - specks);
    if (speck > 0 && specks > most) {
        for (const CLeader& leader : FindLeaders(shapes, resolution)) {
            specks -= std::ranges::count_if(leader, isSpeck);
        }
    }
    if (speck <= 0 || specks <= most) {
        return binary;
    }
    const CPix letters =
        Checked(pixSelectBySize(binary.get(), speck, speck, 8, L_SELECT_IF_EITHER, L_SELECT_IF_GT, nullptr));
    // Close to a letter it may be a point.
    const int32_t point = std::max(speck / 2, 2);
    const CPix points =
        Checked(pixSelectBySize(binary.get(), point, point, 8, L_SELECT_IF_BOTH, L_SELECT_IF_GTE, nullptr));
    const CPix found = Checked(pixDilateBrick(nullptr, letters.get(), 4 * speck + 1, 4 * speck + 1));
    pixAnd(found.get(), found.get(), points.get());
    pixOr(found.get(), found.get(), letters.get());
    return Checked(pixSeedfillBinary(nullptr, found.get(), binary.get(), 8));
}

/// By how much a picture must be made smaller. The recogniser takes no longer sides, and seven times as many bytes as
/// there are pixels.
int32_t FindScale(VObj::CSize size) {
    constexpr int64_t mostPixels = 200'000'000;
    int32_t scale = 1;
    while (std::max(size.width, size.height) / scale > INT16_MAX ||
           int64_t{size.width / scale} * (size.height / scale) > mostPixels) {
        scale *= 2;
    }
    return scale;
}

/// Whether there is a text whose letters are smaller than that.
bool AreLettersSmall(PIX* binary, int32_t readable) {
    constexpr int32_t smallest = 4;  // less is dust
    constexpr std::ptrdiff_t leastLetters = 20;
    VObj::CArray<VObj::CRect> shapes = FindShapes(binary);
    // Frames and pictures would count as the largest letters.
    const int32_t tallest = pixGetHeight(binary) / 12;
    std::erase_if(shapes, [=](const VObj::CRect& shape) { return Height(shape) > tallest; });
    const int32_t height = MeasureLetters(shapes);
    return height >= smallest && height < readable && CountAlike(shapes, height) >= leastLetters;
}

}  // namespace

CPix WithoutSurroundings(const Image::CPixels& gray, const Image::CQuad& sheet, int32_t resolution) {
    constexpr double edge = 2 * SmallScale;
    const CPixView view(gray);
    const CPix small(pixScaleAreaMap(view, 1.0f / SmallScale, 1.0f / SmallScale));
    const CPix around = Checked(pixCreate(pixGetWidth(small.get()), pixGetHeight(small.get()), 1));
    for (int32_t y = 0; y < pixGetHeight(small.get()); ++y) {
        for (int32_t x = 0; x < pixGetWidth(small.get()); ++x) {
            bool isOutside = false;
            for (std::size_t i = 0; i < sheet.size(); ++i) {  // the corners go round clockwise
                const VObj::CPoint from = sheet[i];
                const VObj::CPoint to = sheet[(i + 1) % sheet.size()];
                const double inwards = double(to.x - from.x) * (y * SmallScale - from.y) -
                                       double(to.y - from.y) * (x * SmallScale - from.x);
                isOutside |= inwards < -edge * std::hypot(to.x - from.x, to.y - from.y);
            }
            pixSetPixel(around.get(), x, y, isOutside ? 1 : 0);
        }
    }
    if (CountCorners(around.get()) < 4) {
        return nullptr;
    }
    const CPix even = EvenGround(view, EvenPaper, resolution);
    const CPix ink = Checked(pixThresholdToBinary(even.get(), FindInkLevel(even.get())));
    const CPix outside = Checked(pixExpandReplicate(around.get(), SmallScale));
    pixAnd(ink.get(), ink.get(), outside.get());
    const CPix turned = Checked(pixCopy(nullptr, view));
    const auto isOutside = [&](const VObj::CRect& zone) {
        return GetBlackShare(Cut(outside.get(), zone).get()) > 0.25f;
    };
    if (AreLetters(ink.get(), resolution) ||
        std::ranges::any_of(TurnInvertedZones(turned.get(), resolution, {}).all, isOutside)) {
        return nullptr;
    }
    CPix cleared = Checked(pixCopy(nullptr, view));
    PaintOver(cleared.get(), around.get(), MeasurePaper(view));
    return cleared;
}

int32_t MeasurePaper(PIX* gray) {
    constexpr l_int32 sampling = 4;
    const CNumbers levels(pixGetGrayHistogram(gray, sampling));
    l_float32 paper = 255;
    numaHistogramGetValFromRank(levels.get(), 0.8f, &paper);
    return static_cast<int32_t>(paper);
}

/// What lies as close to ink as a letter is wide.
static CPix FindPlacesOfLetters(PIX* binary, int32_t resolution) {
    const int32_t letter = std::clamp(resolution / 15, 7, 31) | 1;
    return Checked(pixDilateBrick(nullptr, binary, letter, letter));
}

/// Nearly all of the paper is as light, or lighter: neither grain nor what is printed overleaf is darker. Close to ink
/// there are its edges.
static int32_t MeasureDarkestPaper(PIX* even, PIX* close) {
    const CPix free = Checked(pixInvert(nullptr, close));
    const CNumbers levels(pixGetGrayHistogramMasked(even, free.get(), 0, 0, 4));
    l_float32 darkest = 0;  // as it stays where ink is everywhere
    numaHistogramGetValFromRank(levels.get(), 0.03f, &darkest);
    return static_cast<int32_t>(darkest);
}

static bool IsClean(int32_t darkestPaper) {
    return darkestPaper > EvenPaper - 15;
}

/// Adds small pale shapes that stand between letters and have none above or below: the points of typewritten numbers
/// are far from the figures.
static void AddPalePoints(PIX* even, PIX* binary, int32_t level, int32_t resolution, PIX* places) {
    const int32_t largest = resolution / 25;
    const CPix pale = Checked(pixThresholdToBinary(even, EvenPaper - (EvenPaper - level) / 6));
    const CPix points =
        Checked(pixSelectBySize(pale.get(), largest, largest, 8, L_SELECT_IF_BOTH, L_SELECT_IF_LTE, nullptr));
    const CPix between = Checked(pixCloseSafeBrick(nullptr, binary, resolution / 7, 1));
    pixSubtract(between.get(), between.get(), Checked(pixDilateBrick(nullptr, binary, 1, 2 * largest + 1)).get());
    pixAnd(between.get(), between.get(), points.get());
    const CPix whole = Checked(pixSeedfillBinary(nullptr, between.get(), points.get(), 8));
    pixDilateBrick(whole.get(), whole.get(), 3, 3);
    pixOr(places, places, whole.get());
}

/// Whitens what is not close to ink, and makes what is just dark enough to be ink middle grey. Of faint letters only
/// parts are as dark. On clean paper the others may be nearly as pale as it, and as far away as a letter is wide; all
/// shades of ink stay there, so that pale strokes are seen beside black ones.
static void ClearPaper(PIX* even, PIX* binary, const CPaperEdges& edges, int32_t level, int32_t resolution) {
    constexpr int32_t middle = 128;
    CPix close = FindPlacesOfLetters(binary, resolution);
    const int32_t darkestPaper = MeasureDarkestPaper(even, close.get());
    const bool isClean = IsClean(darkestPaper);
    if (edges.places != nullptr) {
        pixCombineMasked(even, edges.even.get(), edges.places.get());
    }
    if (isClean) {
        AddPalePoints(even, binary, level, resolution, close.get());
    } else {
        close = Checked(pixDilateBrickDwa(nullptr, binary, 7, 7));
    }
    const int32_t white = isClean ? EvenPaper - (EvenPaper - level) / 12 : std::max(darkestPaper, level + 5);
    const int32_t black = isClean ? -20 : 2 * level - EvenPaper;
    std::array<uint8_t, 256> shades{};
    for (int32_t i = 0; i < 256; ++i) {
        const int32_t lighter =
            i < level ? (i - level) * middle / (level - black) : (i - level) * (255 - middle) / (white - level);
        shades[static_cast<std::size_t>(i)] = static_cast<uint8_t>(std::clamp(middle + lighter, 0, 255));
    }
    const int32_t width = pixGetWidth(even);
    for (int32_t y = 0; y < pixGetHeight(even); ++y) {
        const l_uint32* const isClose = GetRow(close.get(), y);
        l_uint32* const row = GetRow(even, y);
        for (int32_t x = 0; x < width;) {
            if (x % 32 == 0 && isClose[x / 32] == 0) {  // as most of a page is
                std::fill(row + x / 4, row + std::min(x / 4 + 8, pixGetWpl(even)), UINT32_MAX);
                x += 32;
            } else {
                SET_DATA_BYTE(row, x, GET_DATA_BIT(isClose, x) != 0 ? shades[GET_DATA_BYTE(row, x)] : 255);
                ++x;
            }
        }
    }
}

/// What is printed overleaf shows through old paper: little of it is as dark as ink. Only that tells it where all is
/// blurred. It is less than what is printed here: where most is pale, the print is.
static void RemoveShowingThrough(PIX* binary, PIX* even, int32_t level) {
    const CPix dark = Checked(pixThresholdToBinary(even, std::max(level - (EvenPaper - level) * 7 / 20, 1)));
    const CPix clear = Checked(pixCopy(nullptr, binary));
    for (const VObj::CRect& shape : FindShapes(binary)) {
        const CPix ink = Cut(binary, shape);
        const float share = GetBlackShare(ink.get());
        pixAnd(ink.get(), ink.get(), Cut(dark.get(), shape).get());
        if (GetBlackShare(ink.get()) < 0.2f * share) {
            Fill(clear.get(), shape, PIX_CLR);
        }
    }
    if (GetBlackShare(clear.get()) > 0.5f * GetBlackShare(binary)) {
        pixCopy(binary, clear.get());
    }
}

void Normalize(CPagePix& pix, int32_t resolution, int32_t parts, const VObj::CArray<VObj::CRect>& invertedZones) {
    CPaperEdges edges;
    CPix even = EvenGround(pix.gray.get(), EvenPaper, resolution, &edges);
    int32_t level = std::clamp(FindInkLevel(even.get()), 1, EvenPaper - 10);
    const bool isSharp =
        RestoreFadedInk(even.get(), EvenPaper, 2 * level - EvenPaper, resolution, parts, invertedZones);
    pix.binary = Checked(pixThresholdToBinary(even.get(), level));
    VObj::CArray<VObj::CRect> shapes = FindShapes(pix.binary.get());
    if (MeasureLetters(shapes) < SmallLetters &&
        IsClean(MeasureDarkestPaper(even.get(), FindPlacesOfLetters(pix.binary.get(), resolution).get()))) {
        level += (EvenPaper - level) / 5;
        const CPix paler = Checked(pixThresholdToBinary(even.get(), level));
        pix.binary = Checked(pixSeedfillBinary(nullptr, pix.binary.get(), paler.get(), 8));
        shapes = FindShapes(pix.binary.get());
    }
    if (!isSharp) {
        RemoveShowingThrough(pix.binary.get(), even.get(), level);
        shapes = FindShapes(pix.binary.get());
    }
    if (JoinFineDots(pix.binary.get(), shapes, resolution)) {
        shapes = FindShapes(pix.binary.get());
    }
    pix.binary = WithoutSpecks(std::move(pix.binary), shapes, resolution);
    DarkenPaleDashes(even.get(), pix.binary.get(), level, EvenPaper, resolution);
    ClearPaper(even.get(), pix.binary.get(), edges, level, resolution);
    pix.normalized = std::move(even);
}

namespace {

/// Whatever the size of the letters.
CCleanPage CleanOnce(const Image::CPixels& picture, int32_t resolution, bool isDigital, int32_t parts) {
    CCleanPage page;
    page.scale.parts = parts;
    const int32_t joined = FindScale(picture.size);
    page.scale.joined = joined;
    page.resolution = std::max(resolution / joined, 1);
    constexpr int32_t leastSize = 8;  // of a letter
    const VObj::CSize size{picture.size.width / joined, picture.size.height / joined};
    if (std::min(size.width, size.height) < leastSize) {
        page.pix.gray = Checked(pixCreate(std::max(size.width, 1), std::max(size.height, 1), 8));
        pixSetAllArbitrary(page.pix.gray.get(), 255);
        page.pix.normalized = Checked(pixCopy(nullptr, page.pix.gray.get()));
        page.pix.binary = Checked(pixCreate(std::max(size.width, 1), std::max(size.height, 1), 1));
        page.isEmpty = true;
        return page;
    }
    const CPixView source(picture);
    const float factor = 1.0f / static_cast<float>(joined);
    page.pix.gray = Checked(joined == 1 ? pixCopy(nullptr, source) : pixScaleAreaMap(source, factor, factor));
    PIX* const gray = page.pix.gray.get();
    // Asked first: the margins of an inverted page look like surroundings.
    const CPix sample = Checked(pixScaleBySampling(gray, 0.25f, 0.25f));
    page.isInverted =
        GetBlackShare(Checked(pixThresholdToBinary(sample.get(), FindInkLevel(sample.get()))).get()) > 0.75f;
    if (page.isInverted) {
        pixInvert(gray, gray);
    }
    page.codes = FindSquareCodes(Checked(pixThresholdToBinary(gray, FindInkLevel(gray))).get());
    // Before the surroundings go, as a dark bar at the page's edge looks like them.
    CInvertedZones inverted = TurnInvertedZones(gray, page.resolution, page.codes);
    page.invertedZones = std::move(inverted.all);
    page.titledPhotos = std::move(inverted.photos);
    if (!isDigital) {
        ClearSurroundings(gray);
        ClearPunchHoles(gray, page.resolution);
    }
    Normalize(page.pix, page.resolution, parts, page.invertedZones);
    page.isEmpty = CountSignLetters(page.pix.binary.get(), page.resolution) == 0;
    return page;
}

}  // namespace

CCleanPage CleanPage(const Image::CPixels& picture, int32_t resolution, bool isDigital, int32_t readable) {
    constexpr int32_t parts = 2;
    constexpr int32_t usual = 300;  // what files tell of small letters is often too much
    const CClearPage clear = isDigital ? CClearPage() : ClearGrains(CPixView(picture), resolution);
    const Image::CPixels source = clear.gray != nullptr ? GetPixels(clear.gray.get()) : picture;
    CCleanPage page = CleanOnce(source, resolution, isDigital, 1);
    if (FindScale({parts * source.size.width, parts * source.size.height}) == 1 &&
        AreLettersSmall(page.pix.binary.get(), readable)) {
        const CPixView view(source);
        const CPix large = Checked(pixScale(view, parts, parts));
        page = CleanOnce(GetPixels(large.get()), std::min(parts * resolution, usual), isDigital, parts);
    }
    page.isBlackAndWhite = clear.gray != nullptr;
    std::ranges::transform(clear.darkTints, std::back_inserter(page.grainyGrounds), [&](const VObj::CRect& tint) {
        return Reduced(Enlarged(tint, page.scale.parts), page.scale.joined);
    });
    return page;
}

}  // namespace Recognition
