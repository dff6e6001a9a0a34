#include "Imaging/Noise.h"

#include "Imaging/Geometry.h"
#include "Imaging/Ranks.h"

#include <cmath>

namespace Image {

namespace {

/// The middle one of nine numbers, for whole rows at once.
void TakeMedians(const std::array<const uint8_t*, 3>& rows, std::ptrdiff_t step, std::ptrdiff_t begin,
                 std::ptrdiff_t end, uint8_t* result) {
    const auto sort = [](uint8_t& low, uint8_t& high) {
        const uint8_t least = std::min(low, high);
        high = std::max(low, high);
        low = least;
    };
    for (std::ptrdiff_t i = begin; i < end; ++i) {
        std::array<uint8_t, 9> v{rows[0][i - step], rows[0][i],        rows[0][i + step], rows[1][i - step], rows[1][i],
                                 rows[1][i + step], rows[2][i - step], rows[2][i],        rows[2][i + step]};
        for (const std::size_t first : {0U, 3U, 6U}) {
            sort(v[first], v[first + 1]);
            sort(v[first + 1], v[first + 2]);
            sort(v[first], v[first + 1]);
        }
        const uint8_t lowest = std::max({v[0], v[3], v[6]});
        const uint8_t highest = std::min({v[2], v[5], v[8]});
        const uint8_t middle = std::max(std::min(v[1], v[4]), std::min(std::max(v[1], v[4]), v[7]));
        result[i] = std::max(std::min(lowest, middle), std::min(std::max(lowest, middle), highest));
    }
}

CPix FilterByMedian(const PIX* pix) {
    const bool isGray = GetType(pix) == EColorType::Gray;
    CPix source = Copy(pix);
    if (isGray) {
        pixEndianByteSwap(source.get());  // neighbours lie side by side then
    }
    CPix filtered = Copy(source.get());
    const auto [width, height] = GetSize(pix);
    const std::ptrdiff_t rowSize = std::ptrdiff_t{pixGetWpl(source.get())} * 4;
    const auto* const from = reinterpret_cast<const uint8_t*>(pixGetData(source.get()));
    auto* const to = reinterpret_cast<uint8_t*>(pixGetData(filtered.get()));
    const std::ptrdiff_t step = isGray ? 1 : 4;
    for (int32_t y = 1; y + 1 < height; ++y) {
        const uint8_t* const row = from + y * rowSize;
        TakeMedians({row - rowSize, row, row + rowSize}, step, step, (width - 1) * step, to + y * rowSize);
    }
    if (isGray) {
        pixEndianByteSwap(filtered.get());
    }
    return filtered;
}

/// Sums of colours by place and lightness. What was put in comes out as the mean of all that lay near it and was about
/// as light.
class CSimilarPixels {
public:
    CSimilarPixels(VObj::CSize imageSize, int32_t nearness, float likeness)
        : side(nearness), width(static_cast<std::size_t>(imageSize.width / side + 3)) {
        for (std::size_t level = 0; level < levels.size(); ++level) {
            const float place = static_cast<float>(level) / likeness + 1;
            levels[level] = {static_cast<std::size_t>(place), place - std::floor(place)};
        }
        depth = levels.back().first + 3;
        cells.resize(width * static_cast<std::size_t>(imageSize.height / side + 3) * depth);
        row.resize(width * depth);
    }

    void Add(int32_t x, int32_t y, std::size_t lightness, uint32_t pixel) {
        const auto place = [this](int32_t at) { return static_cast<std::size_t>((at + side / 2) / side + 1); };
        const auto [level, rest] = levels[lightness];
        CCell& cell = cells[(place(y) * width + place(x)) * depth + level + (rest < 0.5F ? 0 : 1)];
        const CChannels channels = GetChannels(pixel);
        for (std::size_t i = 0; i < channels.size(); ++i) {
            cell[i] += static_cast<float>(channels[i]);
        }
        ++cell.back();
    }
    /// To be called once, when all were added: what lies near is also put together with what is about as light.
    void Spread() {
        for (const std::size_t step : {std::size_t{1}, depth, depth * width}) {
            for (std::size_t first = 0; first < step; ++first) {
                CCell before{};
                for (std::size_t i = first; i + step < cells.size(); i += step) {
                    const CCell old = cells[i];
                    for (std::size_t k = 0; k < old.size(); ++k) {
                        cells[i][k] = before[k] + 2 * old[k] + cells[i + step][k];
                    }
                    before = old;
                }
            }
        }
    }
    /// Pixels are read row by row.
    void BeginRow(int32_t y) {
        const float place = static_cast<float>(y) / static_cast<float>(side) + 1;
        const float below = place - std::floor(place);
        const CCell* const upper = &cells[static_cast<std::size_t>(place) * row.size()];
        const CCell* const lower = upper + row.size();
        for (std::size_t i = 0; i < row.size(); ++i) {
            for (std::size_t k = 0; k < row[i].size(); ++k) {
                row[i][k] = upper[i][k] * (1 - below) + lower[i][k] * below;
            }
        }
    }
    uint32_t Get(int32_t x, std::size_t lightness) const {
        const auto [level, lighter] = levels[lightness];
        const int32_t left = x / side;
        const float right = static_cast<float>(x - left * side) / static_cast<float>(side);
        const CCell* const cell = &row[static_cast<std::size_t>(left + 1) * depth + level];
        CCell sum{};
        for (std::size_t k = 0; k < sum.size(); ++k) {
            sum[k] = (cell[0][k] * (1 - lighter) + cell[1][k] * lighter) * (1 - right) +
                     (cell[depth][k] * (1 - lighter) + cell[depth + 1][k] * lighter) * right;
        }
        const auto channel = [&](std::size_t i) { return static_cast<int32_t>(sum[i] / sum.back() + 0.5F); };
        return JoinChannels({channel(0), channel(1), channel(2)});
    }

private:
    /// Red, green, blue, and the number of pixels.
    using CCell = std::array<float, 4>;

    const int32_t side;
    const std::size_t width;
    std::size_t depth = 0;
    /// Where among the cells of a place a lightness stands.
    std::array<std::pair<std::size_t, float>, 256> levels{};
    VObj::CArray<CCell> cells;
    VObj::CArray<CCell> row;
};

/// Each pixel becomes the mean of those around it whose place is about as light. How light a place is, the guide tells.
CPix Mix(const PIX* pix, const PIX* guide, int32_t radius, float likeness) {
    const CPix color = Convert(pix, EColorType::Color);
    const VObj::CSize size = GetSize(pix);
    CSimilarPixels similar(size, radius, likeness);
    const CPixels lightness = GetPixels(guide);
    for (int32_t y = 0; y < size.height; ++y) {
        const uint32_t* const row = GetRow(color.get(), y);
        for (int32_t x = y % 2; x < size.width; x += 2) {  // half of them are enough
            similar.Add(x, y, GET_DATA_BYTE(lightness.Row(y), x), row[x]);
        }
    }
    similar.Spread();
    for (int32_t y = 0; y < size.height; ++y) {
        uint32_t* const row = GetRow(color.get(), y);
        similar.BeginRow(y);
        for (int32_t x = 0; x < size.width; ++x) {
            row[x] = similar.Get(x, GET_DATA_BYTE(lightness.Row(y), x));
        }
    }
    return Convert(color.get(), GetType(pix));
}

/// Takes out what is no larger than that, in black and in white. Null when there is no such thing.
CPix RemoveSpecks(const PIX* pix, int32_t size) {
    CPix clean = Copy(pix);
    bool isChanged = false;
    for (int32_t i = 0; i < 2; ++i) {
        l_int32 isFound = 0;
        const CPix rest =
            Checked(pixSelectBySize(clean.get(), size, size, 8, L_SELECT_IF_EITHER, L_SELECT_IF_GT, &isFound));
        clean = Checked(pixInvert(nullptr, rest.get()));
        isChanged = isChanged || isFound != 0;
    }
    return isChanged ? std::move(clean) : nullptr;
}

}  // namespace

float MeasureNoise(const PIX* pix) {
    constexpr int32_t side = 8;
    constexpr int32_t distance = 24;
    const CPix gray = Convert(pix, EColorType::Gray);
    const CPixels pixels = GetPixels(gray.get());
    VObj::CArray<float> deviations;
    for (int32_t top = 0; top + side <= pixels.size.height; top += distance) {
        for (int32_t left = 0; left + side <= pixels.size.width; left += distance) {
            int32_t sum = 0;
            int32_t squares = 0;
            for (int32_t y = top; y < top + side; ++y) {
                for (int32_t x = left; x < left + side; ++x) {
                    const int32_t level = GET_DATA_BYTE(pixels.Row(y), x);
                    sum += level;
                    squares += level * level;
                }
            }
            constexpr float count = side * side;
            const float mean = static_cast<float>(sum) / count;
            deviations.push_back(std::sqrt(std::max(static_cast<float>(squares) / count - mean * mean, 0.F)));
        }
    }
    return deviations.empty() ? 0 : GetRank(std::move(deviations), 0.25);
}

CPix Average(const PIX* pix, const CAveragingParams& params) {
    if (GetType(pix) == EColorType::BlackAndWhite) {
        return nullptr;
    }
    const int32_t half = params.areaSize / 2;
    const VObj::CSize size = GetSize(pix);
    CPix averaged = Copy(pix);
    const VObj::CArray<VObj::CRect> whole{{0, 0, size.width, size.height}};
    for (const VObj::CRect& rect : params.region ? params.region->GetRects() : whole) {
        const VObj::CRect inside = Clip(rect, size);
        if (inside.IsEmpty()) {
            continue;
        }
        const VObj::CRect around =
            Clip({inside.left - half, inside.top - half, inside.right + half, inside.bottom + half}, size);
        const CPix part = Cut(pix, around, Kavari::WhiteColor).pix;
        const CPix smooth = Checked(pixBlockconv(part.get(), half, half));
        pixRasterop(averaged.get(), inside.left, inside.top, inside.right - inside.left, inside.bottom - inside.top,
                    PIX_SRC, smooth.get(), inside.left - around.left, inside.top - around.top);
    }
    return averaged;
}

CPix RemoveNoise(const PIX* pix, const CDenoiseParams& params) {
    if (GetType(pix) == EColorType::BlackAndWhite) {
        return RemoveSpecks(pix, params.hasLargeCharacters ? 4 : 2);
    }
    if (params.mode == EDenoising::Noise2) {
        return ApplySigmaFilter(pix, {params.hasLargeCharacters ? 20 : 12, 3});
    }
    CPix once = FilterByMedian(pix);
    return params.hasLargeCharacters ? FilterByMedian(once.get()) : std::move(once);
}

CPix ApplySigmaFilter(const PIX* pix, const CSigmaFilterParams& params) {
    constexpr float leastNoise = 1.5F;
    constexpr float leastLikeness = 12;
    const float noise = MeasureNoise(pix);
    if (noise < leastNoise || GetType(pix) == EColorType::BlackAndWhite) {
        return nullptr;
    }
    const float likeness = std::max(static_cast<float>(params.threshold) * noise * 0.6F, leastLikeness);
    const CPix guide =
        Checked(pixBlockconv(Convert(pix, EColorType::Gray).get(), 1, 1));  // else specks keep themselves
    return Mix(pix, guide.get(), params.radius, likeness);
}

CPix SmoothTexture(const PIX* pix) {
    constexpr float leastNoise = 3;
    constexpr int32_t radius = 12;
    if (MeasureNoise(pix) < leastNoise || GetType(pix) == EColorType::BlackAndWhite) {
        return nullptr;
    }
    const int32_t half = std::clamp(pixGetXRes(const_cast<PIX*>(pix)) / 100, 1, 6);
    const CPix guide = Checked(pixBlockconv(Convert(pix, EColorType::Gray).get(), half, half));
    return Mix(pix, guide.get(), radius, std::max(MeasureNoise(guide.get()) * 2.5F, 16.F));
}

}  // namespace Image
