#include "OcrExport/Files/PageLayers.h"

#include <array>
#include <map>

namespace OcrExport {

namespace {

using Image::CPix;
using Image::CPixView;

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

/// Calls with the place of each pixel and how light it is.
template <class Function>
void ForEachPixel(const PIX* picture, const VObj::CRect& rect, Function&& function) {
    const CPixView source(picture);
    const bool isColored = pixGetDepth(source) == 32;
    for (int32_t y = rect.top; y < rect.bottom; ++y) {
        const uint32_t* const row = pixGetData(source) + static_cast<std::ptrdiff_t>(y) * pixGetWpl(source);
        for (int32_t x = rect.left; x < rect.right; ++x) {
            function(x, y, GetLight(row, x, isColored));
        }
    }
}

/// How many more dark pixels than light ones the words have that reach into a piece of their line.
int64_t CountDarkInWords(const PIX* picture, const CLine& line, const VObj::CRect& piece, uint32_t level) {
    int64_t count = 0;
    for (const CWord& word : line.words) {
        const VObj::CRect rect = ClipTo(picture, word.rect);
        if (rect.left < piece.right && rect.right > piece.left) {
            ForEachPixel(picture, {rect.left, piece.top, rect.right, piece.bottom},
                         [&](int32_t, int32_t, uint32_t light) { count += light <= level ? 1 : -1; });
        }
    }
    return count;
}

/// What stands in a piece of a line; light may change from one to the next.
void FindLetters(const PIX* picture, const CLine& line, const VObj::CRect& piece, PIX* letters) {
    CLevels levels;
    ForEachPixel(picture, piece, [&](int32_t, int32_t, uint32_t light) { levels.Add(light); });
    auto cut = levels.Find();
    if (!cut) {
        return;
    }
    if (!cut->areLettersDark) {  // or are they dark, beside a bar that hides others?
        const int64_t dark = CountDarkInWords(picture, line, piece, cut->level);
        if (dark == 0) {  // all are hidden
            return;
        }
        cut->areLettersDark = dark < 0;
    }
    uint32_t* const bits = pixGetData(letters);
    ForEachPixel(picture, piece, [&](int32_t x, int32_t y, uint32_t light) {
        if ((light <= cut->level) == cut->areLettersDark) {
            SET_DATA_BIT(bits + static_cast<std::ptrdiff_t>(y) * pixGetWpl(letters), x);
        }
    });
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
            FindLetters(picture, line, {left, rect.top, std::min(left + step, rect.right), rect.bottom}, letters.get());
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
        layers.letters = DivideByColor(page, source, std::move(letters));
    }
    return layers;
}

}  // namespace OcrExport
