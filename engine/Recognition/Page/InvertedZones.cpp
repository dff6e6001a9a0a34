#include "Recognition/Page/InvertedZones.h"

#include "Recognition/Page/CleanPage.h"
#include "Recognition/Page/InkLevel.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

namespace {

/// Dark areas are looked for on the page made that many times smaller.
constexpr int32_t ZoneScale = 8;

/// Letters stand in lines from this number on.
constexpr int32_t ShortestLine = 3;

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

/// Whether nearly all shapes stand in lines, as in a banner, where these differ in size and may stand beside each
/// other. Those of pictures lie anywhere.
bool StandInLines(const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    VObj::CArray<CShapeRow> lines = FindRows(shapes);
    std::erase_if(lines, [](const CShapeRow& line) { return line.count < ShortestLine; });
    for (auto line = lines.begin(); line != lines.end(); ++line) {  // from top to bottom
        const int32_t height = Height(line->rect);
        const auto isOver = [&](const CShapeRow& above) {
            const VObj::CRect common = Common(above.rect, line->rect);
            return !common.IsEmpty() && Height(common) > height / 4;
        };
        if (height < LeastLetterHeight(resolution) || height > resolution || std::any_of(lines.begin(), line, isOver)) {
            return false;
        }
    }
    const auto isInLine = [&](const VObj::CRect& shape) {  // also the point of a letter
        return std::ranges::any_of(lines, [&](const CShapeRow& line) { return CoversMost(line.rect, shape); });
    };
    return std::ranges::count_if(shapes, isInLine) * 5 >= std::ssize(shapes) * 4 && !lines.empty();
}

/// Photos and drawings that lie on a dark ground beside its letters. Their small parts are close to large ones, and
/// stand in no line.
VObj::CArray<VObj::CRect> FindPhotos(PIX* light, int32_t resolution) {
    const int32_t near = resolution / 15;
    VObj::CArray<VObj::CRect> parts = FindShapes(light);
    const auto isSmall = [=](const VObj::CRect& shape) {
        return std::min(Width(shape), Height(shape)) <= resolution / 4 ||
               std::max(Width(shape), Height(shape)) <= resolution / 2;
    };
    const auto small = std::ranges::partition(parts, std::not_fn(isSmall));
    VObj::CArray<VObj::CRect> photos(parts.begin(), small.begin());
    parts.erase(parts.begin(), small.begin());
    if (photos.empty()) {
        return photos;
    }
    VObj::CArray<CShapeRow> lines = FindRows(parts);
    std::erase_if(lines, [](const CShapeRow& line) { return line.count < ShortestLine; });
    std::erase_if(parts, [&](const VObj::CRect& part) {
        return std::ranges::any_of(lines, [&](const CShapeRow& line) { return CoversMost(line.rect, part); });
    });
    for (std::size_t i = 0; i < photos.size(); ++i) {
        const auto isNear = [&](const VObj::CRect& part) {
            return !Common(Widened(photos[i], near, near), part).IsEmpty();
        };
        const auto join = [&](VObj::CArray<VObj::CRect>& others, std::ptrdiff_t first) {
            const auto own = std::partition(others.begin() + first, others.end(), std::not_fn(isNear));
            const VObj::CRect whole = std::accumulate(own, others.end(), photos[i], Joined);
            const bool isLarger = own != others.end();
            others.erase(own, others.end());
            photos[i] = whole;
            return isLarger;
        };
        while (join(parts, 0) || join(photos, static_cast<std::ptrdiff_t>(i) + 1)) {
        }
    }
    return photos;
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

/// Whether a dark bar across the page is as high as a line and holds nothing but letters, however few: it is the head
/// of a table. Elsewhere they may be signs of a drawing.
bool IsHeadAcross(PIX* letters, const VObj::CRect& bar, int32_t pageWidth, int32_t resolution) {
    const VObj::CArray<VObj::CRect> shapes = FindShapes(letters);
    return Width(bar) * 3 > pageWidth * 2 && Height(bar) * 5 < resolution * 2 && !shapes.empty() &&
           std::ranges::all_of(shapes, [&](const VObj::CRect& shape) {
               return Height(shape) >= LeastLetterHeight(resolution) && Height(shape) * 4 > Height(bar) &&
                      Width(shape) < 2 * Height(shape);
           });
}

/// Whether shapes fill their frames, as letters never do.
bool AreSolid(PIX* shapes) {
    int64_t frames = 0;
    for (const VObj::CRect& shape : FindShapes(shapes)) {
        frames += Area(shape);
    }
    l_int32 filled = 0;
    pixCountPixels(shapes, &filled, nullptr);
    return int64_t{filled} * 10 > frames * 9;
}

/// Whether the shapes on a box are a line of letters as high as each other, such as a number.
bool AreNumber(PIX* letters, int32_t resolution) {
    const VObj::CArray<VObj::CRect> shapes = FindShapes(letters);
    const int32_t height = MeasureLetters(shapes);
    return height >= LeastLetterHeight(resolution) && height <= resolution && FindRows(shapes).size() == 1 &&
           std::ranges::all_of(shapes, [=](const VObj::CRect& shape) { return Height(shape) * 4 > height * 3; });
}

/// Where letters have broken the edge of a dark place, it is whole again.
void CloseEdge(PIX* dark, CPix& bar, int32_t widest) {
    const CPix upright = Checked(pixCloseSafeBrick(nullptr, bar.get(), 1, widest));
    bar = Checked(pixCloseSafeBrick(nullptr, bar.get(), widest, 1));
    pixOr(bar.get(), bar.get(), upright.get());
    pixOr(bar.get(), bar.get(), Checked(pixHolesByFilling(bar.get(), 4)).get());
    const CPix edge = Checked(pixErodeBrick(nullptr, bar.get(), 3, 3));
    pixXor(edge.get(), edge.get(), bar.get());
    pixOr(dark, dark, edge.get());
}

/// A dark place with light letters.
struct CInvertedZone {
    VObj::CRect place;
    CPix picture;
    /// All of it but what lies beside.
    CPix bar;
    CPix letters;
    CPix linesAcross;
    VObj::CArray<VObj::CRect> photos;
    /// Whether it is a small box with nothing but a number, as that of a page, which may touch its edge.
    bool isNumber = false;
};

/// What is light inside a dark place: not what lies beside it, or on another ground.
CPix FindLightShapes(PIX* dark, const VObj::CRect& inside) {
    const CPix light = Checked(pixInvert(nullptr, dark));
    CPix shapes = Checked(pixRemoveBorderConnComps(light.get(), 8));
    for (const VObj::CRect& shape : FindShapes(shapes.get())) {
        if (Common(shape, inside).IsEmpty()) {
            Fill(shapes.get(), shape, PIX_CLR);
        }
    }
    return shapes;
}

/// Some grains of a dark place may be as light as its letters, and then they are more than these. Smoothed, it has
/// none.
CPix WithoutGrain(CPix part, int32_t resolution) {
    const int32_t largest = std::max(resolution / 100, 1);
    const CPix light = Checked(pixThresholdToBinary(part.get(), FindInkLevel(part.get())));
    pixInvert(light.get(), light.get());
    const VObj::CArray<VObj::CRect> shapes = FindShapes(light.get());
    const auto isGrain = [=](const VObj::CRect& shape) { return std::max(Width(shape), Height(shape)) <= largest; };
    return std::ranges::count_if(shapes, isGrain) * 2 < std::ssize(shapes)
               ? std::move(part)
               : Checked(pixBlockconvGray(part.get(), nullptr, largest, largest));
}

/// The light lines between dark cells above each other, whole even if only pieces of thin ones are seen.
CPix FindLinesAcross(PIX* dark, const VObj::CRect& inside, int32_t resolution) {
    const CPix light = Checked(pixInvert(nullptr, Cut(dark, inside).get()));
    const int32_t width = pixGetWidth(light.get()) * 9 / 10;
    CPix lines = Checked(pixSelectBySize(light.get(), 0, LeastLetterHeight(resolution) / 2, 8, L_SELECT_HEIGHT,
                                         L_SELECT_IF_LTE, nullptr));
    const CPix whole = Checked(pixSelectBySize(light.get(), width, 0, 8, L_SELECT_WIDTH, L_SELECT_IF_GTE, nullptr));
    pixOr(lines.get(), lines.get(), whole.get());
    pixCloseSafeBrick(lines.get(), lines.get(), resolution / 10, 3);
    lines = FindBricks(lines.get(), std::max(resolution / 5, 1), 1);  // the points of letters are shorter
    pixCloseSafeBrick(lines.get(), lines.get(), resolution / 3, 3);
    for (const VObj::CRect& line : FindShapes(lines.get())) {
        if (Width(line) < width || Height(line) * 8 > resolution) {
            Fill(lines.get(), line, PIX_CLR);
        }
    }
    CPix found = Checked(pixCreateTemplate(dark));
    pixRasterop(found.get(), inside.left, inside.top, Width(inside), Height(inside), PIX_SRC, lines.get(), 0, 0);
    return found;
}

/// Letters that touch the edge of their bar, as the first ones of headings without a margin do, are open to the paper
/// beside it. They stand in a line with others, while the gaps between cells are as high as these.
void AddLettersAtEdge(const CPix& dark, CInvertedZone& zone, const VObj::CRect& inside, int32_t resolution) {
    const VObj::CArray<VObj::CRect> letters = FindShapes(zone.letters.get());
    const VObj::CArray<CShapeRow> lines = FindRows(letters);
    CPix bar = Checked(pixCopy(nullptr, zone.bar.get()));
    CloseEdge(dark.get(), bar, MeasureLetters(letters));
    const CPix closed = FindLightShapes(dark.get(), inside);
    pixSubtract(closed.get(), closed.get(),
                Checked(pixSeedfillBinary(nullptr, zone.letters.get(), closed.get(), 8)).get());
    RemoveLinesBetween(closed.get(), resolution);
    for (const VObj::CRect& shape : FindShapes(closed.get())) {
        const auto isInLine = [&](const CShapeRow& line) {
            const int32_t height = Height(line.rect);
            const int32_t between = std::max(line.rect.left - shape.right, shape.left - line.rect.right);
            return line.count >= ShortestLine && between < height &&
                   CoversMost(Widened(line.rect, resolution, 0), shape) && Height(shape) * 2 > height &&
                   Width(shape) < 3 * height;
        };
        if (Height(shape) * 10 < Height(inside) * 9 && std::ranges::any_of(lines, isInLine)) {
            const VObj::CRect around = Common(Widened(shape, 3, 3), BoundsOf(bar.get()));
            const auto add = [&](PIX* to, PIX* from) {
                pixRasterop(to, around.left, around.top, Width(around), Height(around), PIX_SRC | PIX_DST, from,
                            around.left, around.top);
            };
            add(zone.bar.get(), bar.get());
            add(zone.letters.get(), closed.get());
        }
    }
}

/// A dark place without the letters right beside it. Its own may be holes.
CPix FindBar(PIX* dark, int32_t resolution) {
    const CPix bar = Checked(pixHolesByFilling(dark, 4));
    pixOr(bar.get(), bar.get(), dark);
    const int32_t thick = std::max(resolution / 16, 1);
    return Checked(pixSeedfillBinary(nullptr, FindBricks(bar.get(), thick, thick).get(), bar.get(), 4));
}

/// Finds the letters of a dark place; none if there is something else.
VObj::COptional<CInvertedZone> FindLetters(PIX* gray, const VObj::CRect& place, int32_t resolution) {
    CInvertedZone zone;
    zone.place = Common(Widened(place, ZoneScale, ZoneScale), BoundsOf(gray));
    zone.picture = WithoutGrain(Cut(gray, zone.place), resolution);
    const CPix dark = Checked(pixThresholdToBinary(zone.picture.get(), FindInkLevel(zone.picture.get())));
    zone.bar = FindBar(dark.get(), resolution);
    const VObj::CRect inside = Widened(Moved(place, -zone.place.left, -zone.place.top), -ZoneScale / 2, -ZoneScale / 2);
    if (GetBlackShare(Cut(zone.bar.get(), inside).get()) < 0.87f) {
        return std::nullopt;  // bold letters are dark too, but the paper between them is open
    }
    zone.letters = FindLightShapes(dark.get(), inside);
    PIX* const letters = zone.letters.get();
    zone.photos = FindPhotos(letters, resolution);
    std::ranges::for_each(zone.photos, [=](const VObj::CRect& photo) { Fill(letters, photo, PIX_CLR); });
    RemoveLinesBetween(letters, resolution);
    zone.linesAcross = FindLinesAcross(dark.get(), inside, resolution);
    pixSubtract(letters, letters, Checked(pixDilateBrick(nullptr, zone.linesAcross.get(), 3, 5)).get());
    if (GetBlackShare(Cut(letters, inside).get()) > 0.5f || AreSolid(letters)) {
        return std::nullopt;  // these are pale grounds between dark lines, with dark letters or none
    }
    if (AreLetters(letters, resolution) || IsHeadAcross(letters, place, pixGetWidth(gray), resolution)) {
        AddLettersAtEdge(dark, zone, inside, resolution);
        return zone;
    }
    if (std::max(Width(place), Height(place)) <= resolution) {
        CloseEdge(dark.get(), zone.bar, std::max(resolution / 25, std::min(Width(place), Height(place)) / 3));
        zone.letters = FindLightShapes(dark.get(), inside);
        zone.isNumber = FindShapes(zone.letters.get()).size() > 1 && AreNumber(zone.letters.get(), resolution);
    }
    return zone.isNumber ? VObj::COptional(std::move(zone)) : std::nullopt;
}

/// The level that most places have with those near it, and how many. They no longer count afterwards.
std::pair<int32_t, l_float32> TakeUsual(NUMA* counts, int32_t near) {
    std::pair<int32_t, l_float32> usual;
    for (int32_t level = 0; level < 256; ++level) {
        l_float32 count = 0;
        numaGetSumOnInterval(counts, std::max(level - near, 0), std::min(level + near, 255), &count);
        usual = count > usual.second ? std::pair(level, count) : usual;
    }
    for (int32_t level = std::max(usual.first - near, 0); level <= std::min(usual.first + near, 255); ++level) {
        numaSetValue(counts, level, 0);
    }
    return usual;
}

/// Whether there are more than three colours, and hardly more of one than of others.
bool HasManyColors(NUMA* levels, int32_t near) {
    const CNumbers counts(numaCopy(levels));
    l_float32 all = 0;
    numaGetSum(counts.get(), &all);
    l_float32 even = 0;
    for (int32_t i = 0; i < 3; ++i) {
        even += TakeUsual(counts.get(), near).second;
    }
    return even < 0.87f * all;
}

/// Whether there are but a few words on a ground that has many colours.
bool IsTitledPhoto(PIX* gray, const CInvertedZone& zone, int32_t resolution) {
    constexpr int32_t near = 6;
    if (std::min(Width(zone.place), Height(zone.place)) < 2 * resolution) {
        return false;
    }
    VObj::CArray<CShapeRow> lines = FindRows(FindShapes(zone.letters.get()));
    const int64_t texts = std::accumulate(lines.begin(), lines.end(), int64_t{0}, [](int64_t sum, const auto& line) {
        return line.count < ShortestLine ? sum : sum + Area(line.rect);
    });
    // Small, so that the dots of a print don't count.
    const CPix small = Checked(pixScaleAreaMap(Cut(gray, zone.place).get(), 1.0f / ZoneScale, 1.0f / ZoneScale));
    const CPix letters = Checked(pixReduceRankBinaryCascade(zone.letters.get(), 1, 1, 1, 0));
    pixInvert(letters.get(), letters.get());
    const CNumbers counts(pixGetGrayHistogramMasked(small.get(), letters.get(), 0, 0, 1));
    return HasManyColors(counts.get(), near) && texts * 8 < Area(zone.place);
}

CPix Smooth(PIX* gray, int32_t resolution) {
    const int32_t grain = std::max(resolution / 150, 1);
    return Checked(pixBlockconvGray(gray, nullptr, grain, grain));
}

/// A light box with dark letters on a bar, as that of a number, is like paper. Null for photos and drawings.
CPix PutBoxOnPaper(PIX* box, int32_t paper, int32_t resolution) {
    constexpr float even = 0.08f;
    const CPix smooth = Smooth(box, resolution);
    const CPix light = Checked(pixThresholdToBinary(smooth.get(), FindInkLevel(smooth.get())));
    pixInvert(light.get(), light.get());
    const CPix whole = Checked(pixHolesByFilling(light.get(), 4));
    const CPix letters = Checked(pixCopy(nullptr, whole.get()));
    pixOr(whole.get(), whole.get(), light.get());
    l_float32 usual = 255;
    pixGetRankValueMasked(box, light.get(), 0, 0, 1, 0.5f, &usual, nullptr);
    const CPix ground =
        Checked(pixGenerateMaskByBand(smooth.get(), static_cast<l_int32>(usual * (1 - even)), 255, 1, 0));
    if (GetBlackShare(whole.get()) < 0.85f || GetBlackShare(ground.get()) < 0.85f * GetBlackShare(light.get()) ||
        !(AreLetters(letters.get(), resolution) || AreNumber(letters.get(), resolution))) {
        return nullptr;
    }
    CPix onPaper = Checked(pixCopy(nullptr, box));
    pixMultConstantGray(onPaper.get(), static_cast<float>(paper) / usual);
    const CPix beside = Checked(pixErodeBrick(nullptr, whole.get(), 5, 5));
    pixInvert(beside.get(), beside.get());
    pixSetMasked(onPaper.get(), beside.get(), static_cast<l_uint32>(paper));
    return onPaper;
}

void PutOnPaper(PIX* gray, const CInvertedZone& zone, int32_t paper, int32_t resolution) {
    const CPix part = Checked(pixCopy(nullptr, zone.picture.get()));
    const CPix ground = Checked(pixDilateBrick(nullptr, zone.letters.get(), 5, 5));
    pixAnd(ground.get(), ground.get(), zone.bar.get());  // beyond its edge there is paper, as light as the letters
    pixInvert(ground.get(), ground.get());
    Darken(part.get(), zone.letters.get(), Checked(pixAnd(nullptr, ground.get(), zone.bar.get())).get(), paper);
    pixSetMasked(part.get(), ground.get(), static_cast<l_uint32>(paper));
    const int32_t margin = resolution / 14;
    if (!zone.isNumber && BoundsOf(gray).IncludesRect(Widened(zone.place, margin, margin))) {
        // Too faint for ink, but it tells the head of a table. None comes close to the edge of the page.
        const CPix edge = Checked(pixErodeBrick(nullptr, zone.bar.get(), 7, 7));
        pixXor(edge.get(), edge.get(), zone.bar.get());
        pixAnd(edge.get(), edge.get(), ground.get());
        pixSetMasked(part.get(), edge.get(), static_cast<l_uint32>(paper * 85 / 100));
    }
    for (const VObj::CRect& photo : zone.photos) {
        const CPix own = Cut(gray, Moved(photo, zone.place.left, zone.place.top));
        const CPix onPaper = PutBoxOnPaper(own.get(), paper, resolution);
        pixRasterop(part.get(), photo.left, photo.top, Width(photo), Height(photo), PIX_SRC,
                    (onPaper != nullptr ? onPaper : own).get(), 0, 0);
    }
    pixSetMasked(part.get(), Checked(pixDilateBrick(nullptr, zone.linesAcross.get(), 3, 5)).get(),
                 static_cast<l_uint32>(paper));
    // The lines of the table go on beside it.
    const CPix whole = Cut(gray, zone.place);
    pixCombineMasked(whole.get(), part.get(), Checked(pixDilateBrick(nullptr, zone.bar.get(), 3, 3)).get());
    pixRasterop(gray, zone.place.left, zone.place.top, Width(zone.place), Height(zone.place), PIX_SRC, whole.get(), 0,
                0);
}

/// Whether all that can be seen on a ground, but for its grain, are darker letters: no lines, drawings or light words.
bool HasDarkLettersOnly(PIX* box, int32_t ground, int32_t resolution) {
    constexpr float few = 0.005f;
    const CPix smooth = Smooth(box, resolution);
    const CPix letters = Checked(pixThresholdToBinary(smooth.get(), FindInkLevel(smooth.get())));
    const CPix light = Checked(pixThresholdToBinary(smooth.get(), std::min(ground * 6 / 5, 255)));
    pixInvert(light.get(), light.get());
    return GetBlackShare(light.get()) < few && AreLetters(letters.get(), resolution) &&
           std::ranges::all_of(FindShapes(letters.get()), [=](const VObj::CRect& shape) {
               return std::max(Width(shape), Height(shape)) < resolution;
           });
}

/// Whether a dark place is whole and as high everywhere. It may slope.
bool IsBox(PIX* place, int32_t width) {
    const CNumbers heights(pixCountPixelsByColumn(place));
    l_float32 highest = 0;
    l_float32 all = 0;
    return FindShapes(place).size() == 1 && numaGetMax(heights.get(), &highest, nullptr) == 0 &&
           numaGetSum(heights.get(), &all) == 0 && all > 0.9f * highest * static_cast<float>(width);
}

/// A ground of one colour whose letters are darker still becomes paper: at its edge, its grain would lie among these.
/// Answers whether it is one.
bool PutDarkLettersOnPaper(PIX* gray, const VObj::CRect& ground, int32_t paper, int32_t resolution) {
    const VObj::CRect place = Common(Widened(ground, ZoneScale, ZoneScale), BoundsOf(gray));
    const CPix whole = Cut(gray, place);
    const CPix bar = FindBar(Checked(pixThresholdToBinary(whole.get(), paper * 4 / 5)).get(), resolution);
    l_float32 usual = 0;
    if (!IsBox(bar.get(), Width(ground)) ||
        pixGetRankValueMasked(whole.get(), bar.get(), 0, 0, 1, 0.5f, &usual, nullptr) != 0) {
        return false;
    }
    const CPix box = Checked(pixCopy(nullptr, whole.get()));
    pixSetMasked(box.get(), Checked(pixInvert(nullptr, bar.get())).get(), static_cast<l_uint32>(usual));
    const CPix onPaper = HasDarkLettersOnly(box.get(), static_cast<int32_t>(usual), resolution)
                             ? PutBoxOnPaper(box.get(), paper, resolution)
                             : nullptr;
    if (onPaper == nullptr) {
        return false;
    }
    pixCombineMasked(whole.get(), onPaper.get(), Checked(pixDilateBrick(nullptr, bar.get(), 3, 3)).get());
    pixRasterop(gray, place.left, place.top, Width(place), Height(place), PIX_SRC, whole.get(), 0, 0);
    return true;
}

/// Cells above each other are grounds of their own.
VObj::CArray<VObj::CRect> DivideIntoCells(const CInvertedZone& zone, const VObj::CRect& ground, int32_t resolution) {
    VObj::CArray<VObj::CRect> lines = FindShapes(zone.linesAcross.get());
    std::ranges::sort(lines, {}, &VObj::CRect::top);
    VObj::CArray<VObj::CRect> cells{ground};
    for (const VObj::CRect& each : lines) {
        const VObj::CRect line = Moved(each, zone.place.left, zone.place.top);
        if (std::min(line.top - cells.back().top, ground.bottom - line.bottom) > LeastLetterHeight(resolution)) {
            cells.back().bottom = line.top;
            cells.push_back({ground.left, line.bottom, ground.right, ground.bottom});
        }
    }
    return cells;
}

bool IsSolid(PIX* dark, const VObj::CRect& area) {
    return GetBlackShare(Cut(dark, area).get()) >= 0.85f;
}

/// The largest solid strip that leads from one side of an area to the other; empty without any.
VObj::CRect FindStrip(PIX* dark, const VObj::CRect& area) {
    const CPix own = Cut(dark, area);
    VObj::CRect largest;
    const auto search = [&](NUMA* counts, int32_t length, auto makeStrip) {
        for (int32_t begin = 0, end = 0; end <= numaGetCount(counts); ++end) {
            l_float32 count = 0;
            numaGetFValue(counts, end, &count);
            if (end == numaGetCount(counts) || count < 0.85f * static_cast<float>(length)) {
                const VObj::CRect strip = makeStrip(begin, end);
                largest = begin < end && Area(strip) > Area(largest) ? strip : largest;
                begin = end + 1;
            }
        }
    };
    search(CNumbers(pixCountPixelsByRow(own.get(), nullptr)).get(), Width(area), [&](int32_t begin, int32_t end) {
        return VObj::CRect{area.left, area.top + begin, area.right, area.top + end};
    });
    search(CNumbers(pixCountPixelsByColumn(own.get())).get(), Height(area), [&](int32_t begin, int32_t end) {
        return VObj::CRect{area.left + begin, area.top, area.left + end, area.bottom};
    });
    return largest;
}

/// The dark places of a page, without light letters. What has several colours is several grounds.
class CDarkPlaces {
public:
    CDarkPlaces(PIX* small, int32_t pagePaper, int32_t pageResolution)
        : paper(pagePaper),
          near(paper / 20),
          resolution(pageResolution / ZoneScale),
          levels(Checked(pixOpenGray(small, 7, 7))),
          dark(Join(Checked(pixThresholdToBinary(small, paper * 4 / 5)))) {}

    /// Those of one colour before those of several.
    VObj::CArray<VObj::CRect> FindGrounds() const {
        VObj::CArray<VObj::CRect> grounds;
        for (const VObj::CRect& area : FindShapes(dark.get())) {
            if (IsLarge(area)) {  // most are letters
                AddGrounds(area, grounds);
                AddParts(dark.get(), area, grounds);
            }
        }
        std::erase_if(grounds, [this](const VObj::CRect& ground) { return !IsLarge(ground); });
        return grounds;
    }

    /// Each with all that is dark and touches it.
    VObj::CArray<VObj::CRect> FindWhole() const {
        VObj::CArray<VObj::CRect> areas = FindShapes(dark.get());
        std::erase_if(areas, [this](const VObj::CRect& area) { return !IsLarge(area); });
        return areas;
    }

private:
    const int32_t paper;
    const int32_t near;
    const int32_t resolution;
    const CPix levels;
    const CPix dark;

    /// Whether a line of text fits on it, or the number of a page.
    bool IsLarge(const VObj::CRect& ground) const {
        return (Height(ground) * 8 >= resolution && Width(ground) * 3 >= resolution) ||
               std::min(Height(ground), Width(ground)) * 4 >= resolution;
    }

    /// Without what is thinner than any ground.
    static CPix Join(const CPix& places) {
        const CPix solid = FindBricks(places.get(), 3, 3);
        return Checked(pixCloseSafeBrick(nullptr, solid.get(), 5, 5));
    }

    /// Adds an area if it is solid, and the strips that make it up, as a table's head and the names of its rows do.
    void AddParts(PIX* places, const VObj::CRect& area, VObj::CArray<VObj::CRect>& parts) const {
        const VObj::CRect whole = WithoutText(places, area);
        const bool isSolid = IsSolid(places, whole);
        if (isSolid) {
            parts.push_back(whole);
        }
        const VObj::CRect strip = FindStrip(places, area);
        if (!IsLarge(strip) || strip == whole) {
            return;
        }
        parts.push_back(strip);
        const CPix rest = Cut(places, area);
        Fill(rest.get(), Moved(isSolid && whole != area ? whole : strip, -area.left, -area.top), PIX_CLR);
        VObj::CArray<VObj::CRect> others;
        for (const VObj::CRect& part : FindShapes(rest.get())) {
            if (IsLarge(part)) {
                AddParts(rest.get(), part, others);
            }
        }
        std::ranges::transform(others, std::back_inserter(parts),
                               [&](const VObj::CRect& part) { return Moved(part, area.left, area.top); });
    }

    /// Of a bar that fades away: parts of one colour would cut its words.
    void AddDarkEnds(PIX* bar, const VObj::CRect& area, VObj::CArray<VObj::CRect>& grounds) const {
        for (const VObj::CRect& end : FindShapes(Join(Checked(pixThresholdToBinary(bar, paper * 3 / 5))).get())) {
            grounds.push_back(Moved(end, area.left, area.top));
        }
    }

    void AddGrounds(const VObj::CRect& area, VObj::CArray<VObj::CRect>& grounds) const {
        constexpr int32_t most = 6;
        const CPix own = Cut(levels.get(), area);
        const CNumbers counts(pixGetGrayHistogramMasked(own.get(), Cut(dark.get(), area).get(), 0, 0, 1));
        l_float32 all = 0;
        numaGetSum(counts.get(), &all);
        if (Height(area) * 2 < resolution && IsSolid(dark.get(), area) && HasManyColors(counts.get(), near)) {
            AddDarkEnds(own.get(), area, grounds);
        }
        for (int32_t i = 0; i < most; ++i) {
            const auto [usual, count] = TakeUsual(counts.get(), near);
            if (count * 20 < all) {
                return;
            }
            if (i == 0 && count * 5 > all * 4 && IsSolid(dark.get(), area)) {
                grounds.push_back(WithoutText(dark.get(), area));  // what else is on it are photos
            }
            const CPix same = Join(Checked(
                pixGenerateMaskByBand(own.get(), std::max(usual - near, 0), std::min(usual + near, 255), 1, 0)));
            for (const VObj::CRect& ground : FindShapes(same.get())) {
                VObj::CArray<VObj::CRect> parts;
                if (Width(ground) > resolution) {  // narrower next to other colours it is a part of something drawn
                    AddParts(same.get(), ground, parts);
                }
                std::ranges::transform(parts, std::back_inserter(grounds),
                                       [&](const VObj::CRect& part) { return Moved(part, area.left, area.top); });
            }
        }
    }
};

}  // namespace

bool AreLetters(PIX* letters, int32_t resolution) {
    VObj::CArray<VObj::CRect> shapes = FindShapes(letters);
    RemoveThinLine(shapes, resolution);
    const int32_t height = MeasureLetters(shapes);
    const std::ptrdiff_t alike = CountAlike(shapes, height);
    return height >= LeastLetterHeight(resolution) && height <= resolution / 2 && alike >= 3 &&
           (alike * 2 >= std::ssize(shapes) || StandInLines(shapes, resolution));
}

CInvertedZones TurnInvertedZones(PIX* gray, int32_t resolution, const VObj::CArray<VObj::CRect>& codes) {
    CInvertedZones turned;
    const CPix small(pixScaleGrayRankCascade(gray, 2, 2, 2, 0));
    if (small == nullptr) {
        return turned;
    }
    const int32_t paper = MeasurePaper(small.get());
    const auto isNew = [&](const VObj::CRect& zone) {
        const VObj::CRect inside = Widened(zone, -ZoneScale, -ZoneScale);  // grounds beside each other share an edge
        const auto isOver = [&](const VObj::CRect& other) { return !Common(inside, other).IsEmpty(); };
        const auto isInCode = [&](const VObj::CRect& code) { return CoversMost(code, zone); };
        return std::ranges::none_of(turned.all, isOver) && std::ranges::none_of(codes, isInCode);
    };
    const CDarkPlaces dark(small.get(), paper, resolution);
    for (const VObj::CRect& ground : dark.FindGrounds()) {
        const VObj::CRect zone = Enlarged(ground, ZoneScale);
        if (const auto found = isNew(zone) ? FindLetters(gray, zone, resolution) : std::nullopt) {
            if (IsTitledPhoto(gray, *found, resolution)) {
                turned.photos.push_back(zone);
            }
            PutOnPaper(gray, *found, paper, resolution);
            std::ranges::copy(DivideIntoCells(*found, zone, resolution), std::back_inserter(turned.all));
        }
    }
    for (const VObj::CRect& ground : dark.FindWhole()) {
        const VObj::CRect zone = Enlarged(ground, ZoneScale);
        if (isNew(zone) && PutDarkLettersOnPaper(gray, zone, paper, resolution)) {
            turned.all.push_back(zone);
        }
    }
    return turned;
}

}  // namespace Recognition
