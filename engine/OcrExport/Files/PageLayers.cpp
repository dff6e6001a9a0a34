#include "OcrExport/Files/PageLayers.h"

#include <array>
#include <map>

namespace OcrExport {

namespace {

using Image::CPix;
using Image::CPixView;

CPix Checked(PIX* made) {
    if (made == nullptr) {
        throw VObj::CMemoryException();
    }
    return CPix(made);
}

uint32_t GetLight(const uint32_t* row, int32_t x, bool isColored) {
    return isColored ? (77 * (row[x] >> 24) + 151 * (row[x] >> 16 & 0xFF) + 28 * (row[x] >> 8 & 0xFF)) >> 8
                     : GET_DATA_BYTE(row, x);
}

/// Where letters differ from their ground: the level that parts the two best, if they differ at all.
class CLevels {
public:
    void Add(uint32_t light) { ++counts[light]; }

    struct CCut {
        uint32_t level = 0;
        /// Letters take less room than their ground.
        bool areLettersDark = true;
    };
    VObj::COptional<CCut> Find() const {
        double total = 0;
        double sum = 0;
        for (std::size_t i = 0; i < counts.size(); ++i) {
            total += counts[i];
            sum += static_cast<double>(i) * counts[i];
        }
        CCut best;
        double bestSpread = 0;
        double difference = 0;
        double below = 0;
        double sumBelow = 0;
        for (std::size_t i = 0; i + 1 < counts.size(); ++i) {
            below += counts[i];
            sumBelow += static_cast<double>(i) * counts[i];
            if (below == 0 || below == total) {
                continue;
            }
            const double distance = (sum - sumBelow) / (total - below) - sumBelow / below;
            const double spread = below * (total - below) * distance * distance;
            if (spread > bestSpread) {
                bestSpread = spread;
                difference = distance;
                best = {static_cast<uint32_t>(i), 2 * below < total};
            }
        }
        constexpr double least = 40;
        return difference >= least ? VObj::COptional<CCut>(best) : std::nullopt;
    }

private:
    std::array<uint32_t, 256> counts{};
};

/// What stands in a piece of a line; light may change from one to the next.
void FindLetters(const PIX* picture, const VObj::CRect& piece, PIX* letters) {
    const CPixView source(picture);
    const bool isColored = pixGetDepth(source) == 32;
    const auto row = [](PIX* pix, int32_t y) {
        return pixGetData(pix) + static_cast<std::ptrdiff_t>(y) * pixGetWpl(pix);
    };
    CLevels levels;
    for (int32_t y = piece.top; y < piece.bottom; ++y) {
        for (int32_t x = piece.left; x < piece.right; ++x) {
            levels.Add(GetLight(row(source, y), x, isColored));
        }
    }
    const auto cut = levels.Find();
    for (int32_t y = piece.top; cut && y < piece.bottom; ++y) {
        for (int32_t x = piece.left; x < piece.right; ++x) {
            if ((GetLight(row(source, y), x, isColored) <= cut->level) == cut->areLettersDark) {
                SET_DATA_BIT(row(letters, y), x);
            }
        }
    }
}

/// Whatever else is dark belongs to the ground: stains, pictures, shadows.
CPix FindLetters(const CPage& page, const PIX* picture, const PIX* ink) {
    const VObj::CSize size = Image::GetPixels(picture).size;
    CPix letters = Checked(pixCreate(size.width, size.height, 1));
    const int32_t margin = page.resolution / 100;
    ForEachLine(page.blocks, [&](const CLine& line, const CBlock&) {
        const VObj::CRect rect = ClipTo(picture, {line.rect.left - margin, line.rect.top - margin,
                                                  line.rect.right + margin, line.rect.bottom + margin});
        if (ink != nullptr) {
            const CPixView source(ink);
            pixRasterop(letters.get(), rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top, PIX_SRC,
                        source, rect.left, rect.top);
            return;
        }
        const int32_t step = std::max(4 * (rect.bottom - rect.top), 1);
        for (int32_t left = rect.left; left < rect.right; left += step) {
            FindLetters(picture, {left, rect.top, std::min(left + step, rect.right), rect.bottom}, letters.get());
        }
    });
    return letters;
}

/// The colours of the ground, each from as many pixels as the scale says, without those that letters cover. Where
/// letters leave none, the ground looks like that beside it.
class CGround {
public:
    CGround(PIX* sourcePicture, PIX* letters, int32_t groundScale)
        : picture(sourcePicture),
          // The edges of letters are blurred into the ground.
          covered(Checked(pixDilateBrick(nullptr, letters, 5, 5))),
          scale(groundScale),
          isColored(pixGetDepth(picture) == 32),
          width((pixGetWidth(letters) + scale - 1) / scale),
          height((pixGetHeight(letters) + scale - 1) / scale),
          ground(Checked(pixCreate(width, height, isColored ? 32 : 8))),
          isHole(static_cast<std::size_t>(width) * static_cast<std::size_t>(height)) {}

    CPix Make() {
        VObj::CArray<CSum> sums;
        for (int32_t y = 0; y < height; ++y) {
            sums.assign(static_cast<std::size_t>(width), {});
            for (int32_t i = y * scale; i < std::min((y + 1) * scale, pixGetHeight(picture)); ++i) {
                AddRow(i, sums);
            }
            for (int32_t x = 0; x < width; ++x) {
                const CSum& sum = sums[static_cast<std::size_t>(x)];
                IsHole(x, y) = sum.count == 0;
                const uint32_t count = std::max(sum.count, 1U);
                Set(x, y,
                    isColored ? sum.red / count << 24 | sum.green / count << 16 | sum.blue / count << 8
                              : sum.red / count);
            }
        }
        FillHoles();
        return std::move(ground);
    }

private:
    /// Grey counts as red.
    struct CSum {
        uint32_t red = 0;
        uint32_t green = 0;
        uint32_t blue = 0;
        uint32_t count = 0;
    };
    PIX* const picture;
    const CPix covered;
    const int32_t scale;
    const bool isColored;
    const int32_t width;
    const int32_t height;
    CPix ground;
    VObj::CArray<uint8_t> isHole;

    static uint32_t* GetRow(PIX* pix, int32_t y) {
        return pixGetData(pix) + static_cast<std::ptrdiff_t>(y) * pixGetWpl(pix);
    }
    uint8_t& IsHole(int32_t x, int32_t y) {
        return isHole[static_cast<std::size_t>(y) * static_cast<std::size_t>(width) + static_cast<std::size_t>(x)];
    }
    uint32_t Get(int32_t x, int32_t y) const {
        const uint32_t* const row = GetRow(ground.get(), y);
        return isColored ? row[x] : GET_DATA_BYTE(row, x);
    }
    void Set(int32_t x, int32_t y, uint32_t value) {
        uint32_t* const row = GetRow(ground.get(), y);
        if (isColored) {
            row[x] = value;
        } else {
            SET_DATA_BYTE(row, x, value);
        }
    }

    void AddRow(int32_t y, VObj::CArray<CSum>& sums) const {
        const uint32_t* const pixels = GetRow(picture, y);
        const uint32_t* const letters = GetRow(covered.get(), y);
        for (int32_t x = 0; x < pixGetWidth(picture); ++x) {
            if (GET_DATA_BIT(letters, x) != 0) {
                continue;
            }
            CSum& sum = sums[static_cast<std::size_t>(x / scale)];
            ++sum.count;
            if (isColored) {
                sum.red += pixels[x] >> 24;
                sum.green += pixels[x] >> 16 & 0xFF;
                sum.blue += pixels[x] >> 8 & 0xFF;
            } else {
                sum.red += GET_DATA_BYTE(pixels, x);
            }
        }
    }

    /// From the left, then from the right, then from above.
    void FillHoles() {
        const auto fill = [&](int32_t x, int32_t y, int32_t fromX, int32_t fromY) {
            if (IsHole(x, y) != 0 && fromX >= 0 && fromX < width && fromY >= 0 && IsHole(fromX, fromY) == 0) {
                Set(x, y, Get(fromX, fromY));
                IsHole(x, y) = 0;
            }
        };
        for (int32_t y = 0; y < height; ++y) {
            for (int32_t x = 0; x < width; ++x) {
                fill(x, y, x - 1, y);
            }
            for (int32_t x = width; x-- > 0;) {
                fill(x, y, x + 1, y);
                fill(x, y, x, y - 1);
            }
        }
    }
};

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
        ForEachLine(page.blocks, [&](const CLine& line, const CBlock&) {
            const VObj::CRect rect = ClipTo(letters.get(), line.rect);
            if (rect.IsEmpty()) {
                return;
            }
            VObj::CArray<std::pair<VObj::CRect, Kavari::CBlockColor>> words;
            for (const CWord& word : line.words) {
                if (const VObj::CRect part = ClipTo(letters.get(), word.rect); !part.IsEmpty()) {
                    words.emplace_back(part, FindColor(colors, letters.get(), part));
                }
            }
            const Kavari::CBlockColor usual =
                words.empty() ? FindColor(colors, letters.get(), rect) : FindUsualColor(words);
            for (const auto& [part, color] : words) {
                const CStranger stranger = FindStranger(part, usual);
                if (stranger.share > 0 && stranger.share < 0.7) {
                    pieces.push_back({part, FindGroup(usual), FindGroup(stranger.color)});
                } else if (GetTintDistance(color, usual) >= alike) {
                    // Short words have too few pixels to tell how light they are.
                    pieces.push_back({part, FindGroup(color), {}});
                }
            }
            const CStranger stranger = FindStranger(rect, usual);
            const std::size_t group = FindGroup(usual);
            pieces.push_back(
                {rect, group,
                 stranger.share > 0 ? VObj::COptional<std::size_t>(FindGroup(stranger.color)) : std::nullopt});
        });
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

/// The colour that most pixels have, give or take a little.
Kavari::CBlockColor FindUsualColor(PIX* picture) {
    const bool isColored = pixGetDepth(picture) == 32;
    struct CSum {
        std::array<uint32_t, 3> levels{};
        uint32_t count = 0;
    };
    std::map<uint32_t, CSum> sums;
    for (int32_t y = 0; y < pixGetHeight(picture); ++y) {
        const uint32_t* const row = pixGetData(picture) + static_cast<std::ptrdiff_t>(y) * pixGetWpl(picture);
        for (int32_t x = 0; x < pixGetWidth(picture); ++x) {
            const uint32_t pixel = isColored ? row[x] : GET_DATA_BYTE(row, x) * 0x01010100U;
            CSum& sum = sums[pixel & 0xF0F0F000];
            ++sum.count;
            for (std::size_t i = 0; i < 3; ++i) {
                sum.levels[i] += pixel >> (24 - 8 * i) & 0xFF;
            }
        }
    }
    const auto most = std::ranges::max_element(sums, {}, [](const auto& sum) { return sum.second.count; })->second;
    const auto level = [&](std::size_t i) { return static_cast<uint8_t>(most.levels[i] / most.count); };
    return Kavari::CBlockColor::FromChannels(level(0), level(1), level(2));
}

}  // namespace

CPageLayers MakeLayers(const CPage& page, const PIX* picture, const CLayerRules& rules, const PIX* ink) {
    CPageLayers layers;
    if (Image::GetPixels(picture).type == Image::EColorType::BlackAndWhite) {
        const CPixView source(picture);
        layers.letters.push_back({rules.textColor.value_or(Kavari::BlackColor), source.Own(pixCopy(nullptr, source))});
        return layers;
    }
    const CPixView source(picture);
    CPix letters = FindLetters(page, picture, ink);
    if (rules.keepsGround || !rules.groundColor) {
        const CPix ground = CGround(source, letters.get(), std::max(rules.groundScale, 1)).Make();
        if (rules.keepsGround) {
            layers.ground = PackJpeg(ground.get(), rules.quality);
        } else {
            layers.groundColor = FindUsualColor(ground.get());
        }
    } else {
        layers.groundColor = *rules.groundColor;
    }
    if (rules.textColor) {
        layers.letters.push_back({*rules.textColor, std::move(letters)});
    } else {
        layers.letters = CColorGroups(page, source, std::move(letters)).Take();
    }
    return layers;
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
