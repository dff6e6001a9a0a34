#include "Recognition/Page/FadedInk.h"

#include "Recognition/Page/Shapes.h"
#include "Text/LineLooks.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <iterator>

namespace Recognition {

namespace {

/// A part of a word, as wide as it is tall, since ink may fade within a word. Each begins in the middle of the last.
struct CInkPlace {
    VObj::CRect rect;
    /// Between its strokes and the ground.
    int32_t contrast = 0;
    float sharpness = 0;
    /// The same where an edge may be as much longer as enlarging makes those of thick strokes.
    float sharpnessIfThick = 0;
    /// How many edges its strokes have for each pixel.
    float density = 0;
};

/// That of the darkest pixels, without the few that are darker still.
int32_t MeasureContrast(PIX* even, const VObj::CRect& rect, int32_t ground, double few) {
    std::array<int32_t, 256> counts{};
    for (int32_t y = rect.top; y < rect.bottom; ++y) {
        const l_uint32* const line = GetRow(even, y);
        for (int32_t x = rect.left; x < rect.right; ++x) {
            ++counts[GET_DATA_BYTE(line, x)];
        }
    }
    auto rest = static_cast<int32_t>(few * static_cast<double>(Area(rect)));
    int32_t level = 0;
    while (level < ground && rest >= counts[static_cast<std::size_t>(level)]) {
        rest -= counts[static_cast<std::size_t>(level)];
        ++level;
    }
    return ground - level;
}

/// How many of the strokes' edges are steep, whatever the size of the letters. Areas of one colour have hardly any.
void MeasureEdges(PIX* even, CInkPlace& place, int32_t ground, int32_t parts) {
    const int32_t middle = ground - place.contrast / 2;
    const int32_t reach = 2 * parts;  // enlarging has blurred the edges
    int32_t edges = 0;
    int32_t steep = 0;
    int32_t steepIfThick = 0;
    for (int32_t y = place.rect.top; y < place.rect.bottom; ++y) {
        const l_uint32* const line = GetRow(even, y);
        const int32_t end = std::min(place.rect.right, pixGetWidth(even) - reach + 1);
        for (int32_t x = std::max(place.rect.left, reach); x < end; ++x) {
            const int32_t before = GET_DATA_BYTE(line, x - 1);
            const int32_t level = GET_DATA_BYTE(line, x);
            if ((before < middle) != (level < middle)) {
                const int32_t step = std::max(std::abs(level - GET_DATA_BYTE(line, x - reach)),
                                              std::abs(GET_DATA_BYTE(line, x + reach - 1) - before));
                const int32_t longStep =
                    std::max(std::abs(GET_DATA_BYTE(line, x + parts - 1) - GET_DATA_BYTE(line, x - reach)),
                             std::abs(GET_DATA_BYTE(line, x + reach - 1) - GET_DATA_BYTE(line, x - parts)));
                ++edges;
                steep += step * 10 >= place.contrast * 7 ? 1 : 0;
                steepIfThick += longStep * 10 >= place.contrast * 7 ? 1 : 0;
            }
        }
    }
    place.density = static_cast<float>(edges) / static_cast<float>(Area(place.rect));
    const auto all = static_cast<float>(std::max(edges, 2 * Height(place.rect)));
    place.sharpness = static_cast<float>(steep) / all;
    place.sharpnessIfThick = static_cast<float>(steepIfThick) / all;
}

/// What is lighter than that may be the paper's grain.
int32_t MeasureGrain(PIX* even, int32_t ground) {
    const CNumbers levels(pixGetGrayHistogram(even, 4));
    l_float32 middle = 0;
    l_float32 light = 0;  // nothing that is printed makes paper lighter
    numaHistogramGetValFromRank(levels.get(), 0.5f, &middle);
    numaHistogramGetValFromRank(levels.get(), 0.9f, &light);
    return ground - static_cast<int32_t>(middle - 3 * (light - middle));
}

/// Words, together with those beside them and the dashes between: what is lower at their ends may be grain. Beside
/// something tall, which may be a picture, each stands for itself.
VObj::CArray<VObj::CRect> FindWords(PIX* ink, int32_t resolution) {
    const int32_t least = std::max(resolution / 30, 10);
    const auto findJoined = [=](int32_t gap) {
        VObj::CArray<VObj::CRect> found = FindShapes(Checked(pixCloseSafeBrick(nullptr, ink, gap | 1, 1)).get());
        std::erase_if(found, [=](const VObj::CRect& shape) { return Height(shape) < least; });
        return found;
    };
    const VObj::CArray<VObj::CRect> words = findJoined(resolution / 30);
    VObj::CArray<VObj::CRect> places;
    for (const VObj::CRect& row : findJoined(resolution / 7)) {
        VObj::CArray<VObj::CRect> inRow;
        std::ranges::copy_if(words, std::back_inserter(inRow),
                             [&](const VObj::CRect& word) { return row.IncludesRect(word); });
        if (Height(row) > resolution / 2) {
            std::ranges::copy(inRow, std::back_inserter(places));
        } else if (!inRow.empty()) {
            places.push_back(FrameOf(inRow));
        }
    }
    return places;
}

VObj::CArray<CInkPlace> FindPlaces(PIX* even, int32_t ground, int32_t faintest, int32_t resolution) {
    constexpr double noise = 0.03;
    const CPix ink = Checked(pixThresholdToBinary(even, ground - faintest));
    const CPix words = FindBricks(ink.get(), 2, 2);  // in a shadow there is more noise than elsewhere
    const VObj::CArray<VObj::CRect> shapes = FindWords(words.get(), resolution);
    const auto isFrame = [&](const VObj::CRect& shape) {  // a pale one is meant to be pale
        return std::ranges::any_of(
            shapes, [&](const VObj::CRect& other) { return other != shape && shape.IncludesRect(other); });
    };
    VObj::CArray<CInkPlace> places;
    for (const VObj::CRect& word : shapes) {
        const bool isUprightLine = 12 * Width(word) < Height(word);  // as at the edge of a ground
        if (Height(word) > resolution / 2 || isUprightLine || isFrame(word)) {
            continue;
        }
        const int32_t count = std::max(Width(word) / Height(word), 1);
        for (int32_t i = 0; i < 2 * count - 1; ++i) {
            const VObj::CRect rect{word.left + Width(word) * i / (2 * count), word.top,
                                   word.left + Width(word) * (i + 2) / (2 * count), word.bottom};
            places.push_back({rect, MeasureContrast(even, rect, ground, noise)});
        }
    }
    return places;
}

/// The sharpness and density of most places.
CInkPlace MeasureUsualEdges(PIX* even, const VObj::CArray<CInkPlace>& places, int32_t ground, int32_t parts) {
    constexpr std::size_t enough = 100;
    VObj::CArray<float> sharpness;
    VObj::CArray<float> sharpnessIfThick;
    VObj::CArray<float> density;
    for (std::size_t i = 0; i < places.size(); i += places.size() / enough + 1) {
        CInkPlace place = places[i];
        MeasureEdges(even, place, ground, parts);
        sharpness.push_back(place.sharpness);
        sharpnessIfThick.push_back(place.sharpnessIfThick);
        density.push_back(place.density);
    }
    return {.rect = {},
            .sharpness = TextLayout::MedianOf(std::move(sharpness)),
            .sharpnessIfThick = TextLayout::MedianOf(std::move(sharpnessIfThick)),
            .density = TextLayout::MedianOf(std::move(density))};
}

/// Together with those that are as light beside it in its line, since a few letters tell little. The places are sorted
/// by their tops.
float GetSharpnessAround(const CInkPlace& place, const VObj::CArray<CInkPlace>& places, float CInkPlace::*sharpness) {
    const int32_t height = Height(place.rect);
    const auto getTop = [](const CInkPlace& each) { return each.rect.top; };
    const auto last = std::ranges::upper_bound(places, place.rect.top + height, {}, getTop);
    float sum = 0;
    int32_t count = 0;
    for (auto each = std::ranges::lower_bound(places, place.rect.top - height, {}, getTop); each != last; ++each) {
        const VObj::CRect common = Common(place.rect, each->rect);
        if (Height(common) * 2 > height && -Width(common) < 3 * height && each->contrast * 5 >= place.contrast * 3 &&
            place.contrast * 5 >= each->contrast * 3) {
            sum += (*each).*sharpness;
            ++count;
        }
    }
    return sum / static_cast<float>(count);
}

void Darken(PIX* even, PIX* before, const CInkPlace& place, int32_t ground, int32_t usual) {
    const VObj::CRect withDots =
        Common(Widened(place.rect, Height(place.rect) / 4, Height(place.rect) / 3), BoundsOf(even));
    for (int32_t y = withDots.top; y < withDots.bottom; ++y) {
        const l_uint32* const from = GetRow(before, y);
        l_uint32* const to = GetRow(even, y);
        for (int32_t x = withDots.left; x < withDots.right; ++x) {
            const int32_t level = ground - (ground - GET_DATA_BYTE(from, x)) * usual / place.contrast;
            if (level < GET_DATA_BYTE(to, x)) {  // places overlap
                SET_DATA_BYTE(to, x, std::max(level, 0));
            }
        }
    }
}

}  // namespace

bool RestoreFadedInk(PIX* even, int32_t ground, int32_t usualInk, int32_t resolution, int32_t parts,
                     const VObj::CArray<VObj::CRect>& invertedZones) {
    const int32_t usual = ground - usualInk;
    const int32_t faintest = std::max(usual / 10, MeasureGrain(even, ground));
    if (faintest * 4 >= usual * 3 || faintest >= ground) {
        return true;  // no paper, but a picture
    }
    VObj::CArray<CInkPlace> light = FindPlaces(even, ground, faintest, resolution);
    const auto isDark = [=](const CInkPlace& place) { return place.contrast * 4 >= usual * 3; };
    const auto firstLight = std::ranges::partition(light, isDark).begin();
    const VObj::CArray<CInkPlace> dark(light.begin(), firstLight);
    light.erase(light.begin(), firstLight);
    const auto isAtZone = [&](const CInkPlace& place) {
        const VObj::CRect around = Widened(place.rect, resolution / 30, resolution / 30);
        return std::ranges::any_of(invertedZones,
                                   [&](const VObj::CRect& zone) { return !Common(around, zone).IsEmpty(); });
    };
    std::erase_if(light, [&](const CInkPlace& place) {  // those with hardly any ink, or a bit of a dark letter
        return place.contrast < std::max(faintest, usual / 5) || isAtZone(place) ||
               MeasureContrast(even, place.rect, ground, 0.005) * 2 > place.contrast * 3;
    });
    if (light.empty() || dark.empty()) {
        return true;
    }
    for (CInkPlace& place : light) {
        MeasureEdges(even, place, ground, parts);
    }
    std::ranges::sort(light, {}, [](const CInkPlace& place) { return place.rect.top; });
    constexpr float sharp = 0.05f;
    const CInkPlace usualEdges = MeasureUsualEdges(even, dark, ground, parts);
    if (usualEdges.sharpness < sharp) {
        return false;
    }
    const auto isSharp = [&](const CInkPlace& place, float CInkPlace::*sharpness) {
        const float least = std::max(sharp, usualEdges.*sharpness * 0.4f);  // what shows through is less so
        return GetSharpnessAround(place, light, sharpness) >= least;
    };
    constexpr float grain = 2;  // that much denser are its edges than those of strokes
    for (CInkPlace& place : light) {
        if (place.density > grain * usualEdges.density) {
            place.sharpness = 0;
            place.sharpnessIfThick = 0;
        }
    }
    const CPix before = Checked(pixCopy(nullptr, even));
    for (const CInkPlace& place : light) {
        const bool isHeading = Height(place.rect) * 6 > resolution;
        if (isSharp(place, &CInkPlace::sharpness) || (isHeading && isSharp(place, &CInkPlace::sharpnessIfThick))) {
            Darken(even, before.get(), place, ground, usual);
        }
    }
    return true;
}

}  // namespace Recognition
