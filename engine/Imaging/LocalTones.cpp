#include "Imaging/LocalTones.h"

#include "Imaging/Ranks.h"

namespace Image {

namespace {

/// Squares of 1.4 mm on a sheet of A4, which are an even number of pixels wide. What is left over at the right and
/// below belongs to the last ones. A strip is at least one square wide.
CGrid Divide(const PIX* pix) {
    const auto [width, height] = GetSize(pix);
    const int32_t usual = std::max(std::max(width, height) / 440 * 2, 4);
    const int32_t step = std::min(usual, std::min(width, height) / 2 * 2);
    return {step, {width / step, height / step}, {}};
}

/// The squares that belong to the paper: from the lightest ones on, as far as it darkens gradually. Pictures, and the
/// table below the sheet, begin with an edge. The ground is grey.
CPix FindPaper(PIX* ground) {
    constexpr float gradual = 0.88F;
    constexpr float darkest = 0.2F;
    const CPixels pixels = GetPixels(ground);
    const CNumbers levels(pixGetGrayHistogram(ground, 1));
    l_float32 lightest = 255;
    numaHistogramGetValFromRank(levels.get(), 0.9F, &lightest);
    CPix paper = CreatePix(EColorType::BlackAndWhite, pixels.size);
    VObj::CArray<VObj::CPoint> open;
    const auto add = [&](int32_t x, int32_t y, float least) {
        const bool isInside = x >= 0 && y >= 0 && x < pixels.size.width && y < pixels.size.height;
        uint32_t* const row = GetRow(paper.get(), y);
        if (isInside && GET_DATA_BIT(row, x) == 0 && static_cast<float>(GET_DATA_BYTE(pixels.Row(y), x)) >= least) {
            SET_DATA_BIT(row, x);
            open.push_back({x, y});
        }
    };
    for (int32_t y = 0; y < pixels.size.height; ++y) {
        for (int32_t x = 0; x < pixels.size.width; ++x) {
            add(x, y, lightest * 0.9F);
        }
    }
    while (!open.empty()) {
        const auto [x, y] = open.back();
        open.pop_back();
        const float least = std::max(static_cast<float>(GET_DATA_BYTE(pixels.Row(y), x)) * gradual, lightest * darkest);
        add(x - 1, y, least);
        add(x + 1, y, least);
        add(x, y - 1, least);
        add(x, y + 1, least);
    }
    return paper;
}

/// Squares outside the mask get what lies beside it.
CGrid Fill(CGrid grid, PIX* levels, PIX* mask, int32_t smoothing) {
    const CPix rest = Checked(pixInvert(nullptr, mask));
    const CPix filled = Copy(levels);
    pixSetMasked(filled.get(), rest.get(), 0);
    pixFillMapHoles(filled.get(), pixGetWidth(levels), pixGetHeight(levels), L_FILL_BLACK);
    const CPix smooth = Checked(pixBlockconv(filled.get(), smoothing, smoothing));
    const CPixels pixels = GetPixels(smooth.get());
    for (int32_t y = 0; y < grid.size.height; ++y) {
        for (int32_t x = 0; x < grid.size.width; ++x) {
            grid.values.push_back(static_cast<float>(std::max<int32_t>(GET_DATA_BYTE(pixels.Row(y), x), 1)));
        }
    }
    return grid;
}

template <class Finder>
CGrids Measure(const PIX* pix, Finder&& findMask) {
    constexpr int32_t letters = 5;
    constexpr int32_t smoothing = 2;
    const CPixView view(pix);
    const CGrid grid = Divide(pix);
    const float scale = 1.F / static_cast<float>(grid.step);
    const CPix small = Checked(pixScaleAreaMap(view, scale, scale));
    const CPix gray = Checked(pixCloseGray(Convert(small.get(), EColorType::Gray).get(), letters, letters));
    const CPix mask = findMask(gray.get());
    if (GetType(pix) == EColorType::Gray) {
        return {Fill(grid, gray.get(), mask.get(), smoothing)};
    }
    CGrids grids;
    for (const int32_t channel : {COLOR_RED, COLOR_GREEN, COLOR_BLUE}) {
        const CPix levels = Checked(pixGetRGBComponent(small.get(), channel));
        const CPix ground = Checked(pixCloseGray(levels.get(), letters, letters));
        grids.push_back(Fill(grid, ground.get(), mask.get(), smoothing));
    }
    return grids;
}

/// How much darker than the paper around it the darkest thing in each square is, from 0 to 255.
CPix MeasureDepths(const PIX* pix, int32_t step) {
    const CPix gray = Convert(pix, EColorType::Gray);
    const CPix half = Checked(pixScaleAreaMap2(gray.get()));  // without the paper's grain
    const CPix darkest = Checked(pixScaleGrayMinMax(half.get(), step / 2, step / 2, L_CHOOSE_MIN));
    const CPix lightest = Checked(pixScaleGrayMinMax(half.get(), step / 2, step / 2, L_CHOOSE_MAX));
    const CPix ground = Checked(pixCloseGray(lightest.get(), 3, 3));
    const CPixels dark = GetPixels(darkest.get());
    const CPixels light = GetPixels(ground.get());
    CPix depths = CreatePix(EColorType::Gray, dark.size);
    for (int32_t y = 0; y < dark.size.height; ++y) {
        uint32_t* const row = GetRow(depths.get(), y);
        for (int32_t x = 0; x < dark.size.width; ++x) {
            const int32_t paper = std::max<int32_t>(GET_DATA_BYTE(light.Row(y), x), 1);
            SET_DATA_BYTE(row, x, std::max<int32_t>(paper - GET_DATA_BYTE(dark.Row(y), x), 0) * 255 / paper);
        }
    }
    return depths;
}

/// The grid's numbers for one row of pixels.
void ReadRow(const CGrid& grid, int32_t y, VObj::CArray<float>& row) {
    const auto step = static_cast<float>(grid.step);
    const float place =
        std::clamp((static_cast<float>(y) + 0.5F) / step - 0.5F, 0.F, static_cast<float>(grid.size.height - 1));
    const auto top = static_cast<int32_t>(place);
    const int32_t bottom = std::min(top + 1, grid.size.height - 1);
    const float down = place - static_cast<float>(top);
    const auto value = [&](int32_t square) {
        const int32_t x = std::clamp(square, 0, grid.size.width - 1);
        return grid.At(x, top) * (1 - down) + grid.At(x, bottom) * down;
    };
    const auto width = static_cast<int32_t>(std::ssize(row));
    for (int32_t square = 0, x = -grid.step / 2; x < width; ++square, x += grid.step) {
        const float left = value(square - 1);
        const float slope = (value(square) - left) / step;
        for (int32_t i = std::max(-x, 0); i < std::min(grid.step, width - x); ++i) {
            row[static_cast<std::size_t>(x + i)] = left + slope * (static_cast<float>(i) + 0.5F);
        }
    }
}

}  // namespace

bool HasTones(const PIX* pix) {
    constexpr int32_t smallest = 50;
    const VObj::CSize size = GetSize(pix);
    return GetType(pix) != EColorType::BlackAndWhite && std::min(size.width, size.height) >= smallest;
}

CGrids MeasureGround(const PIX* pix) {
    return Measure(pix, [](PIX* ground) {
        CPix all = CreatePix(EColorType::BlackAndWhite, GetSize(ground));
        pixSetAll(all.get());
        return all;
    });
}

CGrids MeasurePaper(const PIX* pix) {
    return Measure(pix, FindPaper);
}

CContrast MeasureContrast(const PIX* pix) {
    constexpr int32_t word = 9;
    constexpr int32_t least = 25;
    CGrid ink = Divide(pix);
    const CPix depths = MeasureDepths(pix, ink.step);
    l_int32 split = 0;
    pixSplitDistributionFgBg(depths.get(), 0.5F, 1, &split, nullptr, nullptr, nullptr);
    const CNumbers levels(pixGetGrayHistogram(depths.get(), 1));
    const CNumbers specks(numaClipToInterval(levels.get(), 0, split));
    l_float32 grain = 0;
    numaHistogramGetValFromRank(specks.get(), 0.8F, &grain);
    const CPix wide = Checked(pixDilateGray(depths.get(), word, word));
    const CPix letters = Checked(pixThresholdToBinary(wide.get(), std::max(split, least)));
    pixInvert(letters.get(), letters.get());
    if (!HasInk(letters.get())) {
        pixSetAllArbitrary(wide.get(), 255);
        pixSetAll(letters.get());
    }
    ink = Fill(std::move(ink), wide.get(), letters.get(), word / 2);
    for (float& value : ink.values) {
        value /= 255;
    }
    return {std::move(ink), grain / 255};
}

float GetLightest(const CGrid& grid) {
    return GetRank(grid.values, 0.9);
}

CPix Apply(const PIX* pix, const CLocalTones& tones) {
    const CPixels source = GetPixels(pix);
    CPix changed = CreatePix(source.type, source.size);
    pixCopyResolution(changed.get(), const_cast<PIX*>(pix));
    const VObj::CArray<float> empty(static_cast<std::size_t>(source.size.width));
    std::array factors{empty, empty, empty};
    std::array shifts{empty, empty, empty};
    const auto change = [&](int32_t level, std::size_t channel, std::size_t x) {
        const auto old = static_cast<float>(level);
        const float made = old * factors[channel][x] + shifts[channel][x] + 0.5F;
        return static_cast<int32_t>(std::clamp(made, 0.F, tones.onlyDarkens ? old : 255.F));
    };
    for (int32_t y = 0; y < source.size.height; ++y) {
        for (std::size_t channel = 0; channel < tones.factors.size(); ++channel) {
            ReadRow(tones.factors[channel], y, factors[channel]);
            if (!tones.shifts.empty()) {
                ReadRow(tones.shifts[channel], y, shifts[channel]);
            }
        }
        const uint32_t* const from = source.Row(y);
        uint32_t* const to = GetRow(changed.get(), y);
        for (std::size_t x = 0; x < empty.size(); ++x) {
            if (source.type == EColorType::Gray) {
                SET_DATA_BYTE(to, x, change(GET_DATA_BYTE(from, x), 0, x));
            } else {
                const auto [red, green, blue] = GetChannels(from[x]);
                to[x] = JoinChannels({change(red, 0, x), change(green, 1, x), change(blue, 2, x)});
            }
        }
    }
    return changed;
}

}  // namespace Image
