#include "Imaging/ColorMarks.h"

#include "Imaging/Geometry.h"
#include "Imaging/LocalTones.h"
#include "Imaging/Painting.h"

#include <algorithm>
#include <array>

namespace Image {

namespace {

/// Part of the circle of hues, in degrees. Red is 0, green 120 and blue 240; a range may go past 360.
struct CHues {
    int32_t begin = 0;
    int32_t end = 0;

    bool Has(float hue) const {
        return (hue >= static_cast<float>(begin) && hue < static_cast<float>(end)) ||
               hue + 360 < static_cast<float>(end);
    }
};

/// The image as if the paper were white everywhere. A large tinted area may pass for paper, unless it is looked for.
CPix WhitenPaper(const PIX* pix, bool hasTints) {
    CGrids factors = MeasurePaper(pix);
    for (CGrid& grid : factors) {
        const float lightest = GetLightest(grid);
        for (float& value : grid.values) {
            value = 255 / (hasTints ? lightest : value);
        }
    }
    return Apply(pix, {std::move(factors)});
}

/// Nothing for what is nearly grey, like old ink, or black.
VObj::COptional<float> GetHue(uint32_t pixel) {
    constexpr int32_t leastColor = 30;
    constexpr int32_t leastLight = 64;
    const auto [red, green, blue] = GetChannels(pixel);
    const int32_t least = std::min({red, green, blue});
    const int32_t most = std::max({red, green, blue});
    const int32_t range = most - least;
    if (range < leastColor || most < leastLight || range * 3 < 255 - least) {
        return std::nullopt;
    }
    const int32_t sixth = most == red ? green - blue : most == green ? blue - red : red - green;
    const int32_t begin = most == red ? 0 : most == green ? 120 : 240;
    const float hue = static_cast<float>(begin) + 60 * static_cast<float>(sixth) / static_cast<float>(range);
    return hue < 0 ? hue + 360 : hue;
}

/// Tints are light: letters can be read on them.
bool IsTint(uint32_t pixel) {
    constexpr int32_t light = 155;
    const auto [red, green, blue] = GetChannels(pixel);
    return red + green + blue > 3 * light;
}

template <class Wanted>
CPix FindColored(const PIX* white, Wanted&& isWanted) {
    const CPixels pixels = GetPixels(white);
    CPix mask = CreatePix(EColorType::BlackAndWhite, pixels.size);
    for (int32_t y = 0; y < pixels.size.height; ++y) {
        const uint32_t* const from = pixels.Row(y);
        uint32_t* const to = GetRow(mask.get(), y);
        for (int32_t x = 0; x < pixels.size.width; ++x) {
            const auto hue = GetHue(from[x]);
            if (hue && isWanted(from[x], *hue)) {
                SET_DATA_BIT(to, x);
            }
        }
    }
    return mask;
}

/// How light the marks are in the light that they let through best, where nothing is printed below them.
int32_t MeasureTransparency(const PIX* white, const PIX* marks) {
    const CPixels pixels = GetPixels(white);
    const CPixels mask = GetPixels(marks);
    std::array<int32_t, 256> counts{};
    int32_t count = 0;
    for (int32_t y = 0; y < pixels.size.height; ++y) {
        for (int32_t x = 0; x < pixels.size.width; ++x) {
            if (GET_DATA_BIT(mask.Row(y), x) != 0) {
                ++counts[static_cast<std::size_t>(std::ranges::max(GetChannels(pixels.Row(y)[x])))];
                ++count;
            }
        }
    }
    int32_t level = 0;
    for (int32_t below = 0; level < 255 && (below += counts[static_cast<std::size_t>(level)]) * 3 < count; ++level) {
    }
    return std::max(level, 80);
}

/// Marked pixels as they look in light that the marks let through. The marks' soft edges belong to them.
CPix SeeThrough(const PIX* pix, const PIX* white, const PIX* marks, VObj::COptional<Kavari::CBlockColor> ground) {
    constexpr int32_t edges = 7;
    const CPix wide = Checked(pixDilateBrick(nullptr, CPixView(marks), edges, edges));
    CPix clean = Copy(pix);
    const CPixels mask = GetPixels(wide.get());
    const CPixels even = GetPixels(white);
    const int32_t all = MeasureTransparency(white, marks);
    const CChannels given = GetChannels(ground ? ToPixel(*ground, EColorType::Color) : 0);
    for (int32_t y = 0; y < mask.size.height; ++y) {
        uint32_t* const row = GetRow(clean.get(), y);
        for (int32_t x = 0; x < mask.size.width; ++x) {
            if (GET_DATA_BIT(mask.Row(y), x) == 0) {
                continue;
            }
            const CChannels seen = GetChannels(even.Row(y)[x]);
            const int32_t light = std::min(std::ranges::max(seen) * 255 / all, 255);
            CChannels channels = GetChannels(row[x]);
            for (std::size_t i = 0; i < channels.size(); ++i) {
                const int32_t paper = ground ? given[i] : std::min(channels[i] * 255 / std::max(seen[i], 1), 255);
                channels[i] = paper * light / 255;
            }
            row[x] = JoinChannels(channels);
        }
    }
    return clean;
}

}  // namespace

CPix FilterColor(const PIX* pix, const CColorFiltrationParams& params) {
    VObj::Verify(GetType(pix) == EColorType::Color);
    if (!HasTones(pix)) {
        return nullptr;
    }
    constexpr CHues colors[] = {{320, 400}, {75, 170}, {170, 285}, {40, 75}};  // red, green, blue, yellow
    const CHues& wanted = colors[static_cast<std::size_t>(params.color)];
    const bool onlyTints = params.mode == EColorFiltration::Background;
    const bool onlyInk = params.mode == EColorFiltration::Stamp;
    const CPix white = WhitenPaper(pix, onlyTints);
    CPix marks = FindColored(white.get(), [&](uint32_t pixel, float hue) {
        return wanted.Has(hue) && !(IsTint(pixel) ? onlyInk : onlyTints);
    });
    if (onlyTints) {
        constexpr int32_t edge = 5;  // of coloured letters
        marks = Checked(pixOpenBrick(nullptr, marks.get(), edge, edge));
    }
    if (params.region) {
        pixAnd(marks.get(), marks.get(), MakeMask(*params.region, GetSize(pix)).get());
    }
    return HasInk(marks.get()) ? SeeThrough(pix, white.get(), marks.get(), std::nullopt) : nullptr;
}

CColorMarks TakeColorMarks(const PIX* pix, const CColorityLayersSplittingParams& params) {
    // Red, orange, yellow, green, light blue, blue, purple.
    constexpr CHues named[] = {{345, 375}, {15, 45}, {45, 70}, {70, 160}, {160, 200}, {200, 260}, {260, 345}};
    constexpr int32_t tolerance = 15;
    if (!HasTones(pix)) {
        return {};
    }
    VObj::CArray<CHues> wanted;
    for (std::size_t i = 0; i < std::size(named); ++i) {
        if (params.colors.Has(static_cast<Kavari::TImagePreprocessColorName>(i))) {
            wanted.push_back(named[i]);
        }
    }
    for (const int32_t hue : params.hues) {
        const int32_t degrees = hue * 360 / 256 + (hue * 360 / 256 < tolerance ? 360 : 0);
        wanted.push_back({degrees - tolerance, degrees + tolerance});
    }
    const CPix white = WhitenPaper(pix, false);
    const CPix found = FindColored(white.get(), [&](uint32_t, float hue) {
        return std::ranges::any_of(wanted, [&](const CHues& hues) { return hues.Has(hue); });
    });
    if (!HasInk(found.get())) {
        return {};
    }
    CColorMarks taken{Copy(pix), SeeThrough(pix, white.get(), found.get(), params.background)};
    pixInvert(found.get(), found.get());
    pixSetMasked(taken.marks.get(), found.get(), 0xFFFFFF00);
    return taken;
}

}  // namespace Image
