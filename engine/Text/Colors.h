#pragma once

#include <Kavari/BlockColor.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <numeric>

namespace TextLayout {

/// How far two colours are apart: by the channel that differs most.
inline int32_t GetDistance(Kavari::CBlockColor a, Kavari::CBlockColor b) {
    return std::max({std::abs(a.Red() - b.Red()), std::abs(a.Green() - b.Green()), std::abs(a.Blue() - b.Blue())});
}

/// How far a colour is from grey.
inline int32_t GetTint(Kavari::CBlockColor color) {
    return std::max({color.Red(), color.Green(), color.Blue()}) - std::min({color.Red(), color.Green(), color.Blue()});
}

/// Tells the usual one of many colours, channel by channel.
class CColorCounts {
public:
    void Add(Kavari::CBlockColor color, int32_t count = 1) {
        levels[0][color.Red()] += count;
        levels[1][color.Green()] += count;
        levels[2][color.Blue()] += count;
        all += count;
    }
    int64_t GetCount() const { return all; }
    /// The one that most have, or nearly have, as on a ground that becomes darker to one side; black without any.
    Kavari::CBlockColor GetMost() const {
        return Kavari::CBlockColor::FromChannels(FindMost(levels[0]), FindMost(levels[1]), FindMost(levels[2]));
    }
    /// The ground that letters stand on, whose grain is uneven: the middle of those that most nearly have; black
    /// without any.
    Kavari::CBlockColor GetGround() const {
        return Kavari::CBlockColor::FromChannels(FindMiddleOfMost(levels[0]), FindMiddleOfMost(levels[1]),
                                                 FindMiddleOfMost(levels[2]));
    }
    /// The colour that this share doesn't exceed; black without any.
    Kavari::CBlockColor Get(int32_t percent = 50) const {
        return Kavari::CBlockColor::FromChannels(Find(levels[0], percent), Find(levels[1], percent),
                                                 Find(levels[2], percent));
    }

private:
    using CLevels = std::array<int32_t, 256>;
    std::array<CLevels, 3> levels{};
    int64_t all = 0;

    static constexpr std::ptrdiff_t Near = 24;

    /// The first of the neighbouring levels that most have.
    static CLevels::const_iterator FindNearMost(const CLevels& channel) {
        auto first = channel.begin();
        int64_t most = 0;
        int64_t count = std::accumulate(channel.begin(), channel.begin() + Near, int64_t{0});
        for (auto begin = channel.begin(), end = begin + Near; end != channel.end(); ++begin, ++end) {
            count += *end;
            if (count > most) {
                most = count;
                first = begin;
            }
            count -= *begin;
        }
        return first;
    }
    static uint8_t FindMost(const CLevels& channel) {
        const auto first = FindNearMost(channel);
        return static_cast<uint8_t>(std::max_element(first, first + Near + 1) - channel.begin());
    }
    static uint8_t FindMiddleOfMost(const CLevels& channel) {
        auto level = FindNearMost(channel);
        const int64_t half = (std::accumulate(level, level + Near + 1, int64_t{0}) + 1) / 2;
        for (int64_t below = *level; below < half; below += *level) {
            ++level;
        }
        return static_cast<uint8_t>(level - channel.begin());
    }
    uint8_t Find(const CLevels& channel, int32_t percent) const {
        std::size_t level = 0;
        for (int64_t below = channel[0]; below * 100 < percent * all; below += channel[level]) {
            ++level;
        }
        return static_cast<uint8_t>(level);
    }
};

}  // namespace TextLayout
