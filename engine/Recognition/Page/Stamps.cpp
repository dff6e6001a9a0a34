#include "Recognition/Page/Stamps.h"

#include "Recognition/Page/CleanPage.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

namespace {

/// A part of the page as its brightest channel shows it: coloured ink is light there, and black ink black.
struct CInks {
    CPix bright;
    CPix colored;
    CPix black;
};

int32_t GetBrightest(l_uint32 pixel) {
    return static_cast<int32_t>(std::max({pixel >> 24, pixel >> 16 & 0xFF, pixel >> 8 & 0xFF}));
}

/// How far it is from grey.
int32_t GetTint(l_uint32 pixel) {
    return GetBrightest(pixel) - static_cast<int32_t>(std::min({pixel >> 24, pixel >> 16 & 0xFF, pixel >> 8 & 0xFF}));
}

/// The least tint of coloured ink: much more than that of the paper, which may be yellow with age. Nothing where hardly
/// any pixel has it, as on most pages.
VObj::COptional<int32_t> FindLeastTint(const Image::CPixels& colors, int32_t resolution) {
    constexpr int32_t contrast = 60;  // shaded paper and the edges of black letters have less
    constexpr int32_t step = 4;
    VObj::CArray<int32_t> tints;
    for (int32_t y = 0; y < colors.size.height; y += step) {
        for (int32_t x = 0; x < colors.size.width; x += step) {
            tints.push_back(GetTint(colors.Row(y)[x]));
        }
    }
    const auto middle = tints.begin() + std::ssize(tints) / 2;
    std::ranges::nth_element(tints, middle);
    const int32_t least = *middle + contrast;
    const auto count = std::ranges::count_if(tints, [=](int32_t tint) { return tint >= least; });
    return count * step * step > resolution * resolution / 50 ? VObj::COptional<int32_t>(least) : std::nullopt;
}

/// Of each so many pixels, both ways, one is taken.
CInks DivideInks(const Image::CPixels& colors, int32_t leastTint, const VObj::CRect& part, int32_t step) {
    constexpr int32_t lightestBlack = 110;
    const int32_t width = Width(part) / step;
    const int32_t height = Height(part) / step;
    CInks inks{Checked(pixCreate(width, height, 8)), Checked(pixCreate(width, height, 1)),
               Checked(pixCreate(width, height, 1))};
    for (int32_t y = 0; y < height; ++y) {
        const auto rowOf = [=](const CPix& pix) {
            return pixGetData(pix.get()) + static_cast<std::ptrdiff_t>(y) * pixGetWpl(pix.get());
        };
        l_uint32* const bright = rowOf(inks.bright);
        l_uint32* const colored = rowOf(inks.colored);
        l_uint32* const black = rowOf(inks.black);
        const l_uint32* const row = colors.Row(part.top + y * step) + part.left;
        for (int32_t x = 0; x < width; ++x) {
            const l_uint32 pixel = row[x * step];
            SET_DATA_BYTE(bright, x, GetBrightest(pixel));
            if (GetTint(pixel) >= leastTint) {
                SET_DATA_BIT(colored, x);
            } else if (GetBrightest(pixel) < lightestBlack) {
                SET_DATA_BIT(black, x);
            }
        }
    }
    return inks;
}

/// What is no coloured ground or picture.
CPix FindStrokes(PIX* colored, int32_t resolution) {
    const int32_t thickest = std::max(resolution / 8, 3);
    const CPix grounds = Checked(pixOpenBrick(nullptr, colored, thickest, thickest));
    return Checked(pixSubtract(nullptr, colored, Checked(pixDilateBrick(nullptr, grounds.get(), 5, 5)).get()));
}

int64_t CountBlack(PIX* binary, const VObj::CRect& part) {
    const CPix cut = Cut(binary, part);
    l_int32 count = 0;
    return cut && pixCountPixels(cut.get(), &count, nullptr) == 0 ? count : 0;
}

/// The level that some part of the masked pixels doesn't reach.
int32_t GetLevel(PIX* gray, PIX* mask, float rank) {
    const CNumbers levels(pixGetGrayHistogramMasked(gray, mask, 0, 0, 1));
    l_float32 level = 0;
    return levels && numaHistogramGetValFromRank(levels.get(), rank, &level) == 0 ? static_cast<int32_t>(level) : 0;
}

/// Whether a good part of the mark's ink lies on letters, not just beside them, and paper is around it, not a picture
/// or a coloured ground.
bool LiesOverLetters(PIX* strokes, const VObj::CRect& mark, const VObj::CArray<VObj::CRect>& letters, const CInks& inks,
                     int32_t paper, int32_t resolution) {
    int64_t over = 0;
    for (const VObj::CRect& letter : letters) {
        if (const VObj::CRect common = Common(letter, mark); !common.IsEmpty()) {
            over += CountBlack(strokes, common);
        }
    }
    const VObj::CRect around = Widened(mark, resolution / 10, resolution / 10);
    return over * 30 > CountBlack(strokes, mark) && CountBlack(inks.colored.get(), around) * 2 < Area(around) &&
           GetLevel(Cut(inks.bright.get(), mark).get(), nullptr, 0.5f) * 5 > paper * 4;
}

/// Shows a place as through glass of the mark's colour, where the mark is as light as the paper.
void TakeOff(PIX* gray, const Image::CPixels& colors, int32_t leastTint, const VObj::CRect& mark, int32_t resolution,
             int32_t paper) {
    constexpr int32_t darkest = 90;  // what is nearly black hides the letters from any glass
    const VObj::CRect place = Common(Widened(mark, 3, 3), BoundsOf(gray));
    const CInks inks = DivideInks(colors, leastTint, place, 1);
    const CPix strokes = FindStrokes(inks.colored.get(), resolution);
    const int32_t level = GetLevel(inks.bright.get(), strokes.get(), 0.2f);
    if (level < darkest) {
        return;
    }
    const CNumbers lighter(numaCreate(256));
    for (int32_t i = 0; i < 256; ++i) {
        numaAddNumber(lighter.get(), static_cast<float>(std::min(i * paper / level, paper)));
    }
    pixTRCMap(inks.bright.get(), nullptr, lighter.get());
    const CPix withEdges = Checked(pixDilateBrick(nullptr, strokes.get(), 5, 5));
    const CPix part = Cut(gray, place);
    pixCombineMasked(part.get(), inks.bright.get(), withEdges.get());
    pixRasterop(gray, place.left, place.top, Width(place), Height(place), PIX_SRC, part.get(), 0, 0);
}

}  // namespace

CPix WithoutStamps(const Image::CPixels& colors, const Image::CPixels& gray, int32_t resolution) {
    constexpr int32_t step = 2;  // enough to find them
    const VObj::COptional<int32_t> leastTint = FindLeastTint(colors, resolution);
    if (std::min(colors.size.width, colors.size.height) < step || !leastTint) {
        return nullptr;
    }
    const CInks inks = DivideInks(colors, *leastTint, {0, 0, colors.size.width, colors.size.height}, step);
    const int32_t inch = resolution / step;
    const CPix strokes = FindStrokes(inks.colored.get(), inch);
    const int32_t gap = std::max(inch / 15, 1);  // between the letters of a stamp
    VObj::CArray<VObj::CRect> marks = FindShapes(Checked(pixCloseSafeBrick(nullptr, strokes.get(), gap, gap)).get());
    std::erase_if(marks, [=](const VObj::CRect& mark) { return std::max(Width(mark), Height(mark)) <= inch / 4; });
    VObj::CArray<VObj::CRect> letters = marks.empty() ? VObj::CArray<VObj::CRect>() : FindShapes(inks.black.get());
    std::erase_if(letters, [=](const VObj::CRect& shape) {
        return Height(shape) < inch / 40 || Height(shape) > inch / 4 || Width(shape) > inch / 2;
    });
    const int32_t paper = MeasurePaper(inks.bright.get());
    CPix cleaned;
    for (const VObj::CRect& mark : marks) {
        if (LiesOverLetters(strokes.get(), mark, letters, inks, paper, inch)) {
            cleaned = cleaned ? std::move(cleaned) : Checked(pixCopy(nullptr, CPixView(gray)));
            TakeOff(cleaned.get(), colors, *leastTint, Enlarged(mark, step), resolution, paper);
        }
    }
    return cleaned;
}

}  // namespace Recognition
