#include "Imaging/Light.h"

#include "Imaging/LocalTones.h"
#include "Imaging/Ranks.h"

#include <cmath>

namespace Image {

namespace {

float Largest(const CGrids& grids) {
    float largest = 0;
    for (const CGrid& grid : grids) {
        largest = std::max(largest, std::ranges::max(grid.values));
    }
    return largest;
}

/// A strip of columns, or of rows, counted in squares.
struct CStrip {
    bool isColumn = false;
    int32_t begin = 0;
    int32_t end = 0;
};

/// How light the columns are, or the rows. A picture on the way doesn't count.
VObj::CArray<float> MeasureProfile(const CGrid& ground, bool ofColumns) {
    const int32_t count = ofColumns ? ground.size.width : ground.size.height;
    const int32_t length = ofColumns ? ground.size.height : ground.size.width;
    VObj::CArray<float> profile;
    for (int32_t i = 0; i < count; ++i) {
        VObj::CArray<float> levels;
        for (int32_t j = 0; j < length; ++j) {
            levels.push_back(ofColumns ? ground.At(i, j) : ground.At(j, i));
        }
        profile.push_back(GetRank(std::move(levels), 0.5));
    }
    return profile;
}

/// Strips that are darker than the page: narrow ones along its edges, and in its middle, where a book is folded. They
/// end where that share of the paper's light is reached.
VObj::CArray<CStrip> FindShadows(const CGrid& ground, float light) {
    constexpr float shadow = 0.92F;
    VObj::CArray<CStrip> shadows;
    for (const bool ofColumns : {true, false}) {
        const VObj::CArray<float> profile = MeasureProfile(ground, ofColumns);
        const auto count = static_cast<int32_t>(profile.size());
        const float usual = GetRank(profile, 0.75);
        for (int32_t begin = 0; begin < count; ++begin) {
            int32_t end = begin;
            float darkest = usual;
            while (end < count && profile[static_cast<std::size_t>(end)] < usual * light) {
                darkest = std::min(darkest, profile[static_cast<std::size_t>(end++)]);
            }
            const bool isAtEdge = begin == 0 || end == count;
            const bool isFold = begin > count / 3 && end < count * 2 / 3;
            if (darkest < usual * shadow && (isAtEdge || isFold) && end - begin < count / 3) {
                shadows.push_back({ofColumns, begin, end});
            }
            begin = end;
        }
    }
    return shadows;
}

/// Makes a strip as light as what lies beside it.
void Bridge(CGrid& grid, const CStrip& strip) {
    const int32_t count = strip.isColumn ? grid.size.width : grid.size.height;
    const int32_t length = strip.isColumn ? grid.size.height : grid.size.width;
    for (int32_t j = 0; j < length; ++j) {
        const auto at = [&](int32_t i) -> float& {
            return grid
                .values[static_cast<std::size_t>(strip.isColumn ? j * grid.size.width + i : i * grid.size.width + j)];
        };
        const float before = at(strip.begin > 0 ? strip.begin - 1 : strip.end);
        const float after = at(strip.end < count ? strip.end : strip.begin - 1);
        for (int32_t i = strip.begin; i < strip.end; ++i) {
            const float part =
                static_cast<float>(i - strip.begin + 1) / static_cast<float>(strip.end - strip.begin + 1);
            at(i) = std::max(at(i), before + (after - before) * part);
        }
    }
}

}  // namespace

CPix EqualizeBrightness(const PIX* pix, bool hasWhiteBackground) {
    if (!HasTones(pix)) {
        return nullptr;
    }
    constexpr float white = 250;
    constexpr float strongest = 8;
    CGrids factors = MeasurePaper(pix);
    for (CGrid& grid : factors) {
        const float target = hasWhiteBackground ? white : GetLightest(grid);
        for (float& value : grid.values) {
            value = std::min(target / value, strongest);
        }
    }
    constexpr float visible = 1.03F;
    return Largest(factors) < visible ? nullptr : Apply(pix, {std::move(factors)});
}

CPix WhitenBackground(const PIX* pix) {
    if (!HasTones(pix)) {
        return nullptr;
    }
    const CGrids paper = MeasurePaper(pix);
    const CContrast contrast = MeasureContrast(pix);
    CLocalTones tones{paper, paper};
    for (std::size_t channel = 0; channel < paper.size(); ++channel) {
        for (std::size_t i = 0; i < contrast.ink.values.size(); ++i) {
            // As shares of the paper's level: what becomes black, and what becomes white.
            const float black = std::clamp(1 - contrast.ink.values[i], 0.2F, 0.7F);
            const float white = std::clamp(1 - 1.2F * contrast.grain, 0.5F + black / 2, 0.8F + black / 6);
            tones.factors[channel].values[i] = 255 / (paper[channel].values[i] * (white - black));
            tones.shifts[channel].values[i] = -255 * black / (white - black);
        }
    }
    return Apply(pix, tones);
}

CPix EnhanceLocalContrast(const PIX* pix) {
    if (!HasTones(pix)) {
        return nullptr;
    }
    constexpr float wanted = 0.85F;
    constexpr float strongest = 4;
    const CGrids paper = MeasurePaper(pix);
    const CContrast contrast = MeasureContrast(pix);
    const float grain = std::max(1.2F * contrast.grain, 0.1F);  // what is that light belongs to the paper
    CLocalTones tones{paper, paper, true};
    for (std::size_t channel = 0; channel < paper.size(); ++channel) {
        for (std::size_t i = 0; i < contrast.ink.values.size(); ++i) {
            const float letters = std::max(contrast.ink.values[i] - grain, grain / 2);
            const float factor = std::clamp((wanted - grain) / letters, 1.F, strongest);
            tones.factors[channel].values[i] = factor;
            tones.shifts[channel].values[i] = paper[channel].values[i] * (1 - grain) * (1 - factor);
        }
    }
    return Largest(tones.factors) < 1.1F ? nullptr : Apply(pix, tones);
}

CPix CorrectShadowsHighlights(const PIX* pix) {
    if (!HasTones(pix)) {
        return nullptr;
    }
    constexpr float middle = 200;  // darker places become lighter
    constexpr float glaring = 225;
    const CGrids ground = MeasureGround(pix);
    if (GetLightest(ground.front()) - std::ranges::min(ground.front().values) < 40) {
        return nullptr;  // even light
    }
    CLocalTones tones{ground, ground};
    for (std::size_t i = 0; i < ground.front().values.size(); ++i) {
        float light = 0;
        for (const CGrid& grid : ground) {
            light += grid.values[i] / static_cast<float>(ground.size());
        }
        const float lifted = std::pow(std::max(middle / light, 1.F), 0.85F);
        const float deepened = 1 + std::max(light - glaring, 0.F) / 60;
        for (std::size_t channel = 0; channel < ground.size(); ++channel) {
            tones.factors[channel].values[i] = lifted * deepened;
            tones.shifts[channel].values[i] = ground[channel].values[i] * (1 - deepened);
        }
    }
    return Apply(pix, tones);
}

CPix RemoveScannerShadow(const PIX* pix) {
    if (!HasTones(pix)) {
        return nullptr;
    }
    constexpr float black = 0.3F;  // below this share of the paper's level nothing can be seen
    const CGrids ground = MeasureGround(pix);
    const VObj::CArray<CStrip> shadows = FindShadows(ground[ground.size() / 2], 0.96F);
    if (shadows.empty()) {
        return nullptr;
    }
    CLocalTones tones{ground, ground};
    for (std::size_t channel = 0; channel < ground.size(); ++channel) {
        CGrid paper = ground[channel];
        for (const CStrip& strip : shadows) {
            Bridge(paper, strip);
        }
        for (std::size_t i = 0; i < paper.values.size(); ++i) {
            const float old = ground[channel].values[i];
            const bool isVisible = old > paper.values[i] * black;
            tones.factors[channel].values[i] = isVisible ? paper.values[i] / old : 0;
            tones.shifts[channel].values[i] = isVisible ? 0 : paper.values[i];
        }
    }
    return Apply(pix, tones);
}

VObj::CArray<VObj::CRect> FindShadowStrips(const PIX* pix) {
    VObj::CArray<VObj::CRect> strips;
    if (!HasTones(pix)) {
        return strips;
    }
    const CGrids ground = MeasureGround(pix);
    const int32_t step = ground.front().step;
    const auto [width, height] = GetSize(pix);
    for (const CStrip& strip : FindShadows(ground[ground.size() / 2], 0.7F)) {
        const int32_t length = strip.isColumn ? ground.front().size.width : ground.front().size.height;
        const int32_t end = strip.end == length ? std::max(width, height) : strip.end * step;
        strips.push_back(strip.isColumn ? VObj::CRect{strip.begin * step, 0, std::min(end, width), height}
                                        : VObj::CRect{0, strip.begin * step, width, std::min(end, height)});
    }
    return strips;
}

}  // namespace Image
