#include "Recognition/Page/InkLevel.h"

#include <algorithm>
#include <array>
#include <numeric>

namespace Recognition {

namespace {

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

/// Half of all places have as much contrast, or less.
std::size_t MeasureUsualContrast(const std::array<int64_t, 256>& count) {
    std::size_t usual = 0;
    for (int64_t rest = std::accumulate(count.begin(), count.end(), int64_t{0}) / 2; rest > count[usual]; ++usual) {
        rest -= count[usual];
    }
    return usual;
}

}  // namespace

int32_t FindInkLevel(PIX* gray) {
    const float scale = pixGetWidth(gray) > 1500 ? 0.5f : 1.0f;
    const CPix sample = Checked(pixScaleBySampling(gray, scale, scale));
    const auto [count, sum] = CountContrasts(sample.get());
    // What is black around torn paper, dark heads of tables and notes with a pen are few beside pale print.
    constexpr std::size_t leastOfPrint = 40;
    const int64_t all = int64_t{pixGetWidth(sample.get())} * pixGetHeight(sample.get());
    const int64_t edges = std::accumulate(count.begin() + leastOfPrint, count.end(), int64_t{0});
    std::size_t strongest = 255;
    for (int64_t rest = std::clamp(edges / 10, all / 200, all / 33); strongest > 1 && rest > count[strongest];
         --strongest) {
        rest -= count[strongest];
    }
    // The paper's grain is everywhere, and hardly stronger in some places. Beside it there are a few letters at most.
    const std::size_t usual = MeasureUsualContrast(count);
    const bool isGrain = strongest < std::min(leastOfPrint, 3 * usual);
    int64_t places = 0;
    int64_t levels = 0;
    for (std::size_t contrast = isGrain ? 4 * usual : strongest * 3 / 5; contrast < count.size(); ++contrast) {
        places += count[contrast];
        levels += sum[contrast];
    }
    return places != 0 ? static_cast<int32_t>(levels / places / 2) : isGrain ? 0 : 128;
}

}  // namespace Recognition
