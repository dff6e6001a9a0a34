#include "Imaging/Tones.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace Image {

namespace {

using CTable = std::array<int32_t, 256>;

template <class Change>
CTable MakeTable(Change&& change) {
    CTable table{};
    for (int32_t level = 0; level < 256; ++level) {
        table[static_cast<std::size_t>(level)] = static_cast<int32_t>(std::lround(std::clamp(change(level), 0., 255.)));
    }
    return table;
}

CPix Apply(const PIX* pix, const CTable& table) {
    const CTable same = MakeTable([](int32_t level) { return double(level); });
    if (table == same || GetType(pix) == EColorType::BlackAndWhite) {
        return nullptr;
    }
    const CNumbers levels(numaCreate(256));
    for (const int32_t level : table) {
        numaAddNumber(levels.get(), static_cast<l_float32>(level));
    }
    CPix changed = Copy(pix);
    pixTRCMap(changed.get(), nullptr, levels.get());
    return changed;
}

/// The levels that a hundredth of the image lies below, and above.
std::pair<double, double> FindEnds(const PIX* pix) {
    const CPix gray = Convert(pix, EColorType::Gray);
    const CNumbers levels(pixGetGrayHistogram(gray.get(), 4));
    l_float32 dark = 0;
    l_float32 light = 255;
    numaHistogramGetValFromRank(levels.get(), 0.01F, &dark);
    numaHistogramGetValFromRank(levels.get(), 0.99F, &light);
    return light - dark < 16 ? std::pair(0., 255.) : std::pair<double, double>(dark, light);
}

}  // namespace

CPix AdjustLevels(const PIX* pix, const CLevelsAdjustmentParams& params) {
    const double black = params.inputBlackPoint;
    const double range = std::max(params.inputWhitePoint - params.inputBlackPoint, 1);
    const double exponent = std::log(0.5) / std::log(std::clamp(params.mediumPoint, 0.01, 0.99));
    return Apply(pix, MakeTable([&](int32_t level) {
                     const double place = std::pow(std::clamp((level - black) / range, 0., 1.), exponent);
                     return params.outputBlackPoint + place * (params.outputWhitePoint - params.outputBlackPoint);
                 }));
}

CPix CorrectBrightnessContrast(const PIX* pix, const CBrightnessContrastCorrectionParams& params) {
    if (!params.brightness && !params.contrast) {
        const auto [dark, light] = FindEnds(pix);
        return Apply(pix, MakeTable([&](int32_t level) { return (level - dark) * 255 / (light - dark); }));
    }
    constexpr double middle = 127.5;
    const double brightness = std::clamp(params.brightness.value_or(0), -100, 100) * 1.275;
    const double contrast = std::clamp(params.contrast.value_or(0), -100, 100);
    const double slope = contrast > 0 ? 100 / std::max(100 - contrast, 1.) : 1 + contrast / 100;
    return Apply(pix, MakeTable([&](int32_t level) { return (level - middle) * slope + middle + brightness; }));
}

CPix Dither(const PIX* pix, EDithering method) {
    const CPix gray = Convert(pix, EColorType::Gray);
    if (method == EDithering::ErrorDiffusion) {
        return Checked(pixDitherToBinary(gray.get()));
    }
    constexpr std::array<std::array<uint8_t, 4>, 4> order{
        {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}}};
    const VObj::CSize size = GetSize(pix);
    CPix dithered = CreatePix(EColorType::BlackAndWhite, size);
    const CPixels pixels = GetPixels(gray.get());
    for (int32_t y = 0; y < size.height; ++y) {
        uint32_t* const row = GetRow(dithered.get(), y);
        for (int32_t x = 0; x < size.width; ++x) {
            const auto limit = order[static_cast<std::size_t>(y % 4)][static_cast<std::size_t>(x % 4)] * 16U + 8;
            if (GET_DATA_BYTE(pixels.Row(y), x) < limit) {
                SET_DATA_BIT(row, x);
            }
        }
    }
    pixCopyResolution(dithered.get(), gray.get());
    return dithered;
}

CPix BinarizeFast(const PIX* pix) {
    const CPix gray = Convert(pix, EColorType::Gray);
    const CPix small(pixScaleBySampling(gray.get(), 0.25F, 0.25F));  // null for a line of pixels
    l_int32 level = 128;
    pixSplitDistributionFgBg(small ? small.get() : gray.get(), 0.1F, 1, &level, nullptr, nullptr, nullptr);
    return Binarize(gray.get(), std::clamp(level, 40, 215));
}

}  // namespace Image
