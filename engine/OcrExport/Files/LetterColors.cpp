#include "OcrExport/Files/LetterColors.h"

#include <array>

namespace OcrExport {

namespace {

using Image::CPix;
using Image::CPixView;

/// The colour of the letters in a rectangle, from those of their pixels that differ most from the ground: edges are
/// blurred.
Kavari::CBlockColor FindColor(const PIX* picture, PIX* letters, const VObj::CRect& rect) {
    const CPixView source(picture);
    const bool isColored = pixGetDepth(source) == 32;
    struct CMean {
        std::array<uint64_t, 3> levels{};
        uint64_t light = 0;
        uint64_t count = 0;

        uint64_t Light() const { return light / std::max<uint64_t>(count, 1); }
    };
    const auto average = [&](const auto& isWanted) {
        CMean mean;
        for (int32_t y = rect.top; y < rect.bottom; ++y) {
            const uint32_t* const row = pixGetData(source) + static_cast<std::ptrdiff_t>(y) * pixGetWpl(source);
            const uint32_t* const marks = pixGetData(letters) + static_cast<std::ptrdiff_t>(y) * pixGetWpl(letters);
            for (int32_t x = rect.left; x < rect.right; ++x) {
                const uint64_t light = GetLight(row, x, isColored);
                if (!isWanted(GET_DATA_BIT(marks, x) != 0, light)) {
                    continue;
                }
                ++mean.count;
                mean.light += light;
                for (std::size_t i = 0; i < 3; ++i) {
                    mean.levels[i] += isColored ? row[x] >> (24 - 8 * i) & 0xFF : light;
                }
            }
        }
        return mean;
    };
    const uint64_t ground = average([](bool isLetter, uint64_t) { return !isLetter; }).Light();
    const uint64_t usual = average([](bool isLetter, uint64_t) { return isLetter; }).Light();
    const CMean mean = average(
        [&](bool isLetter, uint64_t light) { return isLetter && (usual <= ground ? light <= usual : light >= usual); });
    const auto level = [&](std::size_t i) {
        return static_cast<uint8_t>(mean.levels[i] / std::max<uint64_t>(mean.count, 1));
    };
    return Kavari::CBlockColor::FromChannels(level(0), level(1), level(2));
}

/// Most pages are written in one colour. A line or word of another one gets a layer with those like it.
class CColorGroups {
public:
    CColorGroups(const CPage& page, const PIX* colors, CPix found) : picture(colors), letters(std::move(found)) {
        ForEachLine(page.blocks, [&](const CLine& line, const CBlock&) { Add(line); });
    }

    VObj::CArray<CLetters> Take() {
        VObj::CArray<CLetters> layers;
        for (const Kavari::CBlockColor color : groups) {
            layers.push_back({color, Checked(pixCreate(pixGetWidth(letters.get()), pixGetHeight(letters.get()), 1))});
        }
        for (const auto& [rect, group, stranger] : pieces) {  // a word's pixels are gone when its line comes
            const int32_t width = rect.right - rect.left;
            const int32_t height = rect.bottom - rect.top;
            if (stranger) {
                TakeStranger(rect, groups[group], groups[*stranger], layers[*stranger].pixels.get());
            }
            pixRasterop(layers[group].pixels.get(), rect.left, rect.top, width, height, PIX_PAINT, letters.get(),
                        rect.left, rect.top);
            pixRasterop(letters.get(), rect.left, rect.top, width, height, PIX_CLR, nullptr, 0, 0);
        }
        if (!layers.empty()) {
            PIX* const first = layers.front().pixels.get();
            pixOr(first, first, letters.get());
        }
        return layers;
    }

private:
    struct CPiece {
        VObj::CRect rect;
        std::size_t group = 0;
        /// That of a stamp or a pen which crosses the letters.
        VObj::COptional<std::size_t> stranger;
    };
    struct CStranger {
        Kavari::CBlockColor color;
        /// Of the letters' pixels.
        double share = 0;
    };
    static constexpr int32_t alike = 120;

    const CPixView picture;
    CPix letters;
    VObj::CArray<Kavari::CBlockColor> groups;
    VObj::CArray<CPiece> pieces;

    /// Words come before their line.
    void Add(const CLine& line) {
        const VObj::CRect rect = ClipTo(letters.get(), line.rect);
        if (rect.IsEmpty()) {
            return;
        }
        VObj::CArray<std::pair<VObj::CRect, Kavari::CBlockColor>> words;
        for (const CWord& word : line.words) {
            if (const VObj::CRect part = ClipTo(letters.get(), word.rect); !part.IsEmpty()) {
                words.emplace_back(part, FindColor(picture, letters.get(), part));
            }
        }
        const Kavari::CBlockColor usual =
            words.empty() ? FindColor(picture, letters.get(), rect) : FindUsualColor(words);
        const std::size_t own = FindGroup(usual);  // first of all: what lies outside lines joins the first group
        for (const auto& [part, color] : words) {
            constexpr double mostOfWord = 0.7;
            const CStranger stranger = FindStranger(part, usual);
            if (stranger.share > 0 && stranger.share < mostOfWord) {
                pieces.push_back({part, own, FindGroup(stranger.color)});
            } else if (GetTintDistance(color, usual) >= alike) {
                // Short words have too few pixels to tell how light they are.
                pieces.push_back({part, FindGroup(color), {}});
            }
        }
        CPiece& whole = pieces.emplace_back(CPiece{rect, own, {}});
        if (const CStranger stranger = FindStranger(rect, usual); stranger.share > 0) {
            whole.stranger = FindGroup(stranger.color);
        }
    }

    /// That of most words, even where a stamp covers some.
    static Kavari::CBlockColor FindUsualColor(std::span<const std::pair<VObj::CRect, Kavari::CBlockColor>> words) {
        const auto middle = [&](auto getLevel) {
            VObj::CArray<uint8_t> levels;
            for (const auto& word : words) {
                levels.push_back(static_cast<uint8_t>(getLevel(word.second)));
            }
            const auto place = levels.begin() + std::ssize(levels) / 2;
            std::ranges::nth_element(levels, place);
            return *place;
        };
        return Kavari::CBlockColor::FromChannels(middle([](Kavari::CBlockColor color) { return color.Red(); }),
                                                 middle([](Kavari::CBlockColor color) { return color.Green(); }),
                                                 middle([](Kavari::CBlockColor color) { return color.Blue(); }));
    }

    /// Of two colours, however light they are. Dark ink of any colour is nearly as dark as black.
    static int32_t GetTintDistance(Kavari::CBlockColor a, Kavari::CBlockColor b) {
        return 2 * (std::abs(a.Red() - a.Green() - b.Red() + b.Green()) +
                    std::abs(a.Green() - a.Blue() - b.Green() + b.Blue()));
    }
    static int32_t GetDistance(Kavari::CBlockColor a, Kavari::CBlockColor b) {
        return std::max(std::abs(a.Red() - b.Red()) + std::abs(a.Green() - b.Green()) + std::abs(a.Blue() - b.Blue()),
                        GetTintDistance(a, b));
    }
    /// Calls with the place and the colour of each pixel of letters, if the page has colours.
    template <class Function>
    void ForEachPixel(const VObj::CRect& rect, Function&& function) const {
        for (int32_t y = rect.top; pixGetDepth(picture) == 32 && y < rect.bottom; ++y) {
            const uint32_t* const row = pixGetData(picture) + static_cast<std::ptrdiff_t>(y) * pixGetWpl(picture);
            const uint32_t* const marks =
                pixGetData(letters.get()) + static_cast<std::ptrdiff_t>(y) * pixGetWpl(letters.get());
            for (int32_t x = rect.left; x < rect.right; ++x) {
                if (GET_DATA_BIT(marks, x) != 0) {
                    function(x, y,
                             Kavari::CBlockColor::FromChannels(static_cast<uint8_t>(row[x] >> 24),
                                                               static_cast<uint8_t>(row[x] >> 16),
                                                               static_cast<uint8_t>(row[x] >> 8)));
                }
            }
        }
    }
    CStranger FindStranger(const VObj::CRect& rect, Kavari::CBlockColor usual) const {
        std::array<uint64_t, 3> levels{};
        uint64_t all = 0;
        uint64_t count = 0;
        ForEachPixel(rect, [&](int32_t, int32_t, Kavari::CBlockColor color) {
            ++all;
            if (GetTintDistance(color, usual) >= alike) {
                ++count;
                levels[0] += color.Red();
                levels[1] += color.Green();
                levels[2] += color.Blue();
            }
        });
        if (count < 2 * static_cast<uint64_t>(rect.bottom - rect.top)) {  // less than a stroke across the line
            return {};
        }
        const auto level = [&](std::size_t i) { return static_cast<uint8_t>(levels[i] / count); };
        const auto color = Kavari::CBlockColor::FromChannels(level(0), level(1), level(2));
        // The coloured edges of letters on screens are of no colour together.
        return {color,
                GetTintDistance(color, usual) >= alike ? static_cast<double>(count) / static_cast<double>(all) : 0};
    }
    void TakeStranger(const VObj::CRect& rect, Kavari::CBlockColor own, Kavari::CBlockColor stranger, PIX* layer) {
        const int32_t distance = GetTintDistance(own, stranger);
        ForEachPixel(rect, [&](int32_t x, int32_t y, Kavari::CBlockColor color) {
            if (GetTintDistance(color, own) * 4 >= distance) {  // edges are blurred
                pixSetPixel(layer, x, y, 1);
                pixSetPixel(letters.get(), x, y, 0);
            }
        });
    }
    std::size_t FindGroup(Kavari::CBlockColor color) {
        // With few of them, white words on a dark bar could get the colour of that bar.
        constexpr std::size_t most = 16;
        const auto distance = [&](Kavari::CBlockColor group) { return GetDistance(group, color); };
        auto nearest = std::ranges::min_element(groups, {}, distance);
        if (nearest == groups.end() || (distance(*nearest) >= alike && groups.size() < most)) {
            groups.push_back(color);
            nearest = groups.end() - 1;
        }
        return static_cast<std::size_t>(nearest - groups.begin());
    }
};

}  // namespace

uint32_t GetLight(const uint32_t* row, int32_t x, bool isColored) {
    return isColored ? (77 * (row[x] >> 24) + 151 * (row[x] >> 16 & 0xFF) + 28 * (row[x] >> 8 & 0xFF)) >> 8
                     : GET_DATA_BYTE(row, x);
}

VObj::CArray<CLetters> DivideByColor(const CPage& page, const PIX* picture, Image::CPix letters) {
    return CColorGroups(page, picture, std::move(letters)).Take();
}

const CLetters* FindLayerOf(const VObj::CArray<CLetters>& layers, const VObj::CRect& rect) {
    const CLetters* found = nullptr;
    int32_t most = 0;
    for (const CLetters& layer : layers) {
        const VObj::CRect inside = ClipTo(layer.pixels.get(), rect);
        BOX box{inside.left, inside.top, inside.right - inside.left, inside.bottom - inside.top, 0};
        int32_t count = 0;
        if (!inside.IsEmpty() && pixCountPixelsInRect(layer.pixels.get(), &box, &count, nullptr) == 0 && count > most) {
            most = count;
            found = &layer;
        }
    }
    return found;
}

}  // namespace OcrExport
