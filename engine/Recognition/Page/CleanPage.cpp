#include "Recognition/Page/CleanPage.h"

#include "Recognition/Page/EvenColors.h"
#include "Recognition/Page/FadedInk.h"
#include "Recognition/Page/Leaders.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace Recognition {

namespace {

/// What large areas are looked for on: the page made that many times smaller.
constexpr int32_t SmallScale = 8;

/// How many places there are of each contrast, which is between the levels within two pixels.
struct CContrasts {
    std::array<int64_t, 256> count{};
    /// Of their lowest and highest levels.
    std::array<int64_t, 256> sum{};
};

/// In plain rows of bytes, which are compared many at a time: every page goes through this twice.
CContrasts CountContrasts(PIX* gray) {
    constexpr int32_t reach = 2;
    const CPix bytes = Checked(pixEndianByteSwapNew(gray));
    const auto width = static_cast<std::size_t>(pixGetWidth(gray));
    const int32_t height = pixGetHeight(gray);
    CContrasts contrasts;
    for (int32_t y = 0; y < height; ++y) {
        VObj::CBytes low(width + 2 * reach, 255);
        VObj::CBytes high(width + 2 * reach, 0);
        for (int32_t row = std::max(y - reach, 0); row <= std::min(y + reach, height - 1); ++row) {
            const auto* const levels = reinterpret_cast<const uint8_t*>(GetRow(bytes.get(), row));
            for (std::size_t x = 0; x < width; ++x) {
                low[x + reach] = std::min(low[x + reach], levels[x]);
                high[x + reach] = std::max(high[x + reach], levels[x]);
            }
        }
        for (const std::size_t step : {1, 2, 1}) {  // two, four, and then five places beside each other
            for (std::size_t x = 0; x + step < low.size(); ++x) {
                low[x] = std::min(low[x], low[x + step]);
                high[x] = std::max(high[x], high[x + step]);
            }
        }
        for (std::size_t x = 0; x < width; ++x) {
            const auto contrast = static_cast<std::size_t>(high[x] - low[x]);
            ++contrasts.count[contrast];
            contrasts.sum[contrast] += low[x] + high[x];
        }
    }
    return contrasts;
}

/// The level between ink and ground, told by the strongest edges only. So it does not matter how much text there is,
/// and stains, letters that show through and the paper's grain stay on the side of the ground.
int32_t FindInkLevel(PIX* gray) {
    const float scale = pixGetWidth(gray) > 1500 ? 0.5f : 1.0f;
    const CPix sample = Checked(pixScaleBySampling(gray, scale, scale));
    const auto [count, sum] = CountContrasts(sample.get());
    std::size_t strongest = 255;
    for (int64_t rest = int64_t{pixGetWidth(sample.get())} * pixGetHeight(sample.get()) / 200;
         strongest > 1 && rest > count[strongest]; --strongest) {
        rest -= count[strongest];
    }
    int64_t places = 0;
    int64_t levels = 0;
    for (std::size_t contrast = strongest * 3 / 5; contrast < count.size(); ++contrast) {
        places += count[contrast];
        levels += sum[contrast];
    }
    return places == 0 ? 128 : static_cast<int32_t>(levels / places / 2);
}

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
    const CPix ground(small ? pixCloseGray(small.get(), 9, 9) : nullptr);  // without letters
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

/// How many shapes are about as tall as the letters of a text, and no wider.
std::ptrdiff_t CountAlike(const VObj::CArray<VObj::CRect>& shapes, int32_t height) {
    return std::ranges::count_if(shapes, [=](const VObj::CRect& shape) {
        return Height(shape) * 2 > height && Height(shape) < height * 2 && Width(shape) < height * 3;
    });
}

/// Between the dark head of a table and the line below it a thin light one may show, or pieces of it.
void RemoveThinLine(VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    const auto isThin = [=](const VObj::CRect& shape) { return Height(shape) * 3 < LeastLetterHeight(resolution); };
    const auto longest = std::ranges::max_element(shapes, {}, Width);
    if (longest != shapes.end() && isThin(*longest)) {
        const VObj::CRect line = Widened(*longest, 0, LeastLetterHeight(resolution));
        std::erase_if(shapes, [&](const VObj::CRect& shape) {
            return isThin(shape) && shape.top >= line.top && shape.bottom <= line.bottom;
        });
    }
}

/// Whether nearly all shapes stand in lines one below the other, as in a banner, where these differ in size. Those of
/// pictures lie anywhere.
bool StandInLines(const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    constexpr int32_t shortestLine = 3;
    VObj::CArray<CShapeRow> lines = FindRows(shapes);
    std::erase_if(lines, [](const CShapeRow& line) { return line.count < shortestLine; });
    std::ptrdiff_t inLines = 0;
    int32_t bottom = 0;
    for (const CShapeRow& line : lines) {  // from top to bottom
        if (line.rect.top < bottom || Height(line.rect) < LeastLetterHeight(resolution) ||
            Height(line.rect) > resolution / 2) {
            return false;
        }
        bottom = line.rect.bottom;
        inLines += line.count;
    }
    return inLines * 5 >= std::ssize(shapes) * 4 && !lines.empty();
}

/// Whether what is light in a dark area looks like lines of letters, and not like a picture or a shadow.
bool AreLetters(PIX* letters, int32_t resolution) {
    VObj::CArray<VObj::CRect> shapes = FindShapes(letters);
    RemoveThinLine(shapes, resolution);
    const int32_t height = MeasureLetters(shapes);
    const std::ptrdiff_t alike = CountAlike(shapes, height);
    return height >= LeastLetterHeight(resolution) && height <= resolution / 2 && alike >= 3 &&
           (alike * 2 >= std::ssize(shapes) || StandInLines(shapes, resolution));
}

/// Between the cells of a dark head thin light lines may show, or a few pieces of them above each other.
void RemoveLinesBetween(PIX* letters, int32_t resolution) {
    const int32_t height = pixGetHeight(letters);
    const int32_t thickest = LeastLetterHeight(resolution) / 3;
    const CPix thin = Checked(pixSelectBySize(letters, thickest, 0, 8, L_SELECT_WIDTH, L_SELECT_IF_LTE, nullptr));
    constexpr int32_t longest = 10'000;  // that can be closed
    const CPix joined = Checked(pixCloseSafeCompBrick(nullptr, thin.get(), 3, std::clamp(height / 2, 1, longest)));
    for (const VObj::CRect& line : FindShapes(joined.get())) {
        if (Width(line) <= 2 * thickest && Height(line) * 2 > height) {
            Fill(letters, line, PIX_CLR);
        }
    }
}

/// Makes light letters as dark as ink and the ground around them, however pale, as light as paper. The ink of the
/// ground runs into them, so their edges count more than those of dark ones.
void Darken(PIX* gray, PIX* letters, PIX* ground, int32_t paper) {
    l_float32 light = 255;
    l_float32 dark = 0;
    pixGetRankValueMasked(gray, letters, 0, 0, 1, 0.9f, &light, nullptr);
    pixGetRankValueMasked(gray, ground, 0, 0, 1, 0.5f, &dark, nullptr);
    const CNumbers turned(numaCreate(256));
    for (int32_t i = 0; i < 256; ++i) {
        const float share = std::clamp((light - static_cast<float>(i)) / std::max(light - dark, 1.0f), 0.0f, 1.0f);
        numaAddNumber(turned.get(), static_cast<float>(paper) * share * share);
    }
    pixTRCMap(gray, nullptr, turned.get());
}

/// Answers whether it has done so.
bool TurnInvertedZone(PIX* gray, const VObj::CRect& dark, int32_t paper, int32_t resolution) {
    const VObj::CRect zone = Common(Widened(dark, SmallScale, SmallScale), BoundsOf(gray));
    const CPix part = Cut(gray, zone);
    const CPix light = Checked(pixThresholdToBinary(part.get(), FindInkLevel(part.get())));
    const CPix bar = Checked(pixHolesByFilling(light.get(), 4));  // the letters are holes
    pixOr(bar.get(), bar.get(), light.get());
    const VObj::CRect inside = Widened(Moved(dark, -zone.left, -zone.top), -SmallScale / 2, -SmallScale / 2);
    if (GetBlackShare(Cut(bar.get(), inside).get()) < 0.87f) {
        return false;  // bold letters are dark too, but the paper between them is open
    }
    const CPix edge = Checked(pixErodeBrick(nullptr, bar.get(), 7, 7));
    pixXor(edge.get(), edge.get(), bar.get());
    pixInvert(light.get(), light.get());
    const CPix letters = Checked(pixRemoveBorderConnComps(light.get(), 8));
    VObj::CArray<VObj::CRect> photos = FindShapes(letters.get());  // that lie on it, too
    std::erase_if(photos, [=](const VObj::CRect& shape) {
        return std::min(Width(shape), Height(shape)) <= resolution / 4 ||
               std::max(Width(shape), Height(shape)) <= resolution / 2;
    });
    for (const VObj::CRect& photo : photos) {
        Fill(letters.get(), photo, PIX_CLR);
    }
    RemoveLinesBetween(letters.get(), resolution);
    if (!AreLetters(letters.get(), resolution)) {
        return false;
    }
    const CPix ground = Checked(pixDilateBrick(nullptr, letters.get(), 5, 5));
    pixInvert(ground.get(), ground.get());
    Darken(part.get(), letters.get(), Checked(pixAnd(nullptr, ground.get(), bar.get())).get(), paper);
    pixSetMasked(part.get(), ground.get(), static_cast<l_uint32>(paper));
    // Too faint for ink, but it tells the head of a table.
    pixSetMasked(part.get(), edge.get(), static_cast<l_uint32>(paper * 85 / 100));
    for (const VObj::CRect& photo : photos) {
        pixRasterop(part.get(), photo.left, photo.top, Width(photo), Height(photo), PIX_SRC, gray,
                    zone.left + photo.left, zone.top + photo.top);
    }
    // The lines of the table go on beside it.
    const CPix whole = Cut(gray, zone);
    pixCombineMasked(whole.get(), part.get(), Checked(pixDilateBrick(nullptr, bar.get(), 3, 3)).get());
    pixRasterop(gray, zone.left, zone.top, Width(zone), Height(zone), PIX_SRC, whole.get(), 0, 0);
    return true;
}

/// A dark area without the lines of text above and below that have grown together with it.
VObj::CRect WithoutText(PIX* dark, VObj::CRect area) {
    const auto isText = [&](int32_t y) {
        return GetBlackShare(Cut(dark, {area.left, y, area.right, y + 1}).get()) < 0.5f;
    };
    while (Height(area) > 1 && isText(area.top)) {
        ++area.top;
    }
    while (Height(area) > 1 && isText(area.bottom - 1)) {
        --area.bottom;
    }
    return area;
}

/// Light letters on a dark bar or box become dark letters on paper. To be done before the ground is evened out, which
/// would bleach the bar, and the letters with it.
VObj::CArray<VObj::CRect> TurnInvertedZones(PIX* gray, int32_t resolution) {
    VObj::CArray<VObj::CRect> turned;
    const CPix small(pixScaleAreaMap(gray, 1.0f / SmallScale, 1.0f / SmallScale));
    if (small == nullptr) {
        return turned;
    }
    const int32_t paper = MeasurePaper(small.get());
    const CPix dark = Checked(pixThresholdToBinary(small.get(), paper * 4 / 5));
    const CPix solid = Checked(pixOpenBrick(nullptr, dark.get(), 3, 3));
    const CPix whole = Checked(pixCloseSafeBrick(nullptr, solid.get(), 5, 5));
    for (const VObj::CRect& found : FindShapes(whole.get())) {
        const VObj::CRect shape = WithoutText(whole.get(), found);
        const VObj::CRect zone = Enlarged(shape, SmallScale);
        if (Height(zone) >= resolution / 8 && Width(zone) >= resolution / 3 &&
            GetBlackShare(Cut(whole.get(), shape).get()) >= 0.85f && TurnInvertedZone(gray, zone, paper, resolution)) {
            turned.push_back(zone);
        }
    }
    return turned;
}

/// Takes out what is much smaller than the letters, but only where there is too much of it to be dots. Those that lead
/// from titles to numbers may be more than all letters.
CPix WithoutSpecks(CPix binary, int32_t resolution) {
    const VObj::CArray<VObj::CRect> shapes = FindShapes(binary.get());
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

/// Whether there is a text whose letters are smaller than the recogniser and the search for the upright side need them,
/// as on screenshots.
bool AreLettersSmall(PIX* binary) {
    constexpr int32_t smallest = 4;  // less is dust
    constexpr int32_t readable = 12;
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
    const CPix even = EvenGround(view, 200, resolution);
    const CPix ink = Checked(pixThresholdToBinary(even.get(), FindInkLevel(even.get())));
    const CPix outside = Checked(pixExpandReplicate(around.get(), SmallScale));
    const CPix light = Checked(pixSubtract(nullptr, outside.get(), ink.get()));
    pixAnd(ink.get(), ink.get(), outside.get());
    if (AreLetters(ink.get(), resolution) || AreLetters(light.get(), resolution)) {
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

void Normalize(CPagePix& pix, int32_t resolution) {
    constexpr int32_t ground = 200;  // so that what is lighter than the paper stays so
    CPix even = EvenGround(pix.gray.get(), ground, resolution);
    const int32_t level = std::clamp(FindInkLevel(even.get()), 1, ground - 10);
    RestoreFadedInk(even.get(), ground, 2 * level - ground, resolution);
    pix.binary = WithoutSpecks(Checked(pixThresholdToBinary(even.get(), level)), resolution);

    const int32_t black = 2 * level - ground;
    const int32_t white = ground - 15;
    const CNumbers stretched(numaCreate(256));
    for (int32_t i = 0; i < 256; ++i) {
        numaAddNumber(stretched.get(), static_cast<float>(std::clamp((i - black) * 255 / (white - black), 0, 255)));
    }
    pixTRCMap(even.get(), nullptr, stretched.get());
    const CPix away = Checked(pixDilateBrickDwa(nullptr, pix.binary.get(), 7, 7));
    pixInvert(away.get(), away.get());
    pixSetMasked(even.get(), away.get(), 255);
    pix.normalized = std::move(even);
}

namespace {

/// Whatever the size of the letters.
CCleanPage CleanOnce(const Image::CPixels& picture, int32_t resolution, bool isDigital) {
    CCleanPage page;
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
    // Before the surroundings go, as a dark bar at the page's edge looks like them.
    page.invertedZones = TurnInvertedZones(gray, page.resolution);
    if (!isDigital) {
        ClearSurroundings(gray);
    }
    Normalize(page.pix, page.resolution);
    page.isEmpty = CountSignLetters(page.pix.binary.get(), page.resolution) == 0;
    return page;
}

}  // namespace

CCleanPage CleanPage(const Image::CPixels& picture, int32_t resolution, bool isDigital) {
    constexpr int32_t parts = 2;
    constexpr int32_t usual = 300;  // what files tell of small letters is often too much
    CCleanPage page = CleanOnce(picture, resolution, isDigital);
    if (FindScale({parts * picture.size.width, parts * picture.size.height}) == 1 &&
        AreLettersSmall(page.pix.binary.get())) {
        const CPixView view(picture);
        const CPix large = Checked(pixScale(view, parts, parts));
        page = CleanOnce(GetPixels(large.get()), std::min(parts * resolution, usual), isDigital);
        page.scale.parts = parts;
    }
    return page;
}

}  // namespace Recognition
