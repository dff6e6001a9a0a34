#include "Imaging/StraightLines.h"

#include "Imaging/Ranks.h"

#include <cmath>

namespace Image {

namespace {

/// The feet of its letters.
using CLine = VObj::CArray<VObj::CPoint>;

/// The frames of what has about the size of most letters, from left to right.
VObj::CArray<VObj::CRect> FindLetters(PIX* ink, int32_t& height) {
    const CBoxes found(pixConnCompBB(ink, 8));
    VObj::CArray<VObj::CRect> letters;
    VObj::CArray<int32_t> heights;
    for (int32_t i = 0; found && i < boxaGetCount(found.get()); ++i) {
        BOX box{};
        boxaGetBoxGeometry(found.get(), i, &box.x, &box.y, &box.w, &box.h);
        if (box.h >= 6 && box.w >= 2 && box.w < 8 * box.h && box.h < 8 * box.w) {
            letters.push_back({box.x, box.y, box.x + box.w, box.y + box.h});
            heights.push_back(box.h);
        }
    }
    if (letters.empty()) {
        return letters;
    }
    height = GetRank(std::move(heights), 0.5);
    std::erase_if(letters, [=](const VObj::CRect& letter) {
        const int32_t own = letter.bottom - letter.top;
        return own * 2 < height || own > height * 3;
    });
    std::ranges::sort(letters, {}, &VObj::CRect::left);
    return letters;
}

/// Links the letters of each line, from left to right.
class CLineFinder {
public:
    CLineFinder(const VObj::CArray<VObj::CRect>& pageLetters, int32_t letterHeight)
        : letters(pageLetters), height(letterHeight), isUsed(letters.size()) {}

    VObj::CArray<CLine> Find() {
        constexpr std::size_t leastLetters = 5;
        VObj::CArray<CLine> lines;
        for (std::size_t first = 0; first < letters.size(); ++first) {
            CLine line;
            for (std::size_t i = first; i < letters.size() && !isUsed[i]; i = FindNext(i)) {
                isUsed[i] = true;
                line.push_back({(letters[i].left + letters[i].right) / 2, letters[i].bottom});
            }
            if (line.size() >= leastLetters) {
                lines.push_back(std::move(line));
            }
        }
        return lines;
    }

private:
    const VObj::CArray<VObj::CRect>& letters;
    const int32_t height;
    VObj::CArray<bool> isUsed;

    /// The nearest one that stands beside a letter; the number of letters when there is none.
    std::size_t FindNext(std::size_t at) const {
        const VObj::CRect& letter = letters[at];
        std::size_t next = letters.size();
        int32_t nearest = 3 * height;
        for (std::size_t i = at + 1; i < letters.size() && letters[i].left < letter.right + 3 * height; ++i) {
            const VObj::CRect& other = letters[i];
            const int32_t common = std::min(other.bottom, letter.bottom) - std::max(other.top, letter.top);
            const int32_t distance = std::max(other.left - letter.right, 0) + std::abs(other.bottom - letter.bottom);
            if (!isUsed[i] && common * 2 > height && distance < nearest) {
                nearest = distance;
                next = i;
            }
        }
        return next;
    }
};

/// What is known of the factors of the curves, and the factors that fit it best.
class CEquations {
public:
    using CTerms = CLineCurves::CTerms;

    /// The shifts of places that belong to one line. Where the line itself lies is not known, so only what differs
    /// between them tells something.
    void Add(VObj::CArray<std::pair<CTerms, double>> places) {
        CTerms meanTerms{};
        double meanShift = 0;
        for (const auto& [terms, shift] : places) {
            for (std::size_t i = 0; i < Count; ++i) {
                meanTerms[i] += terms[i] / static_cast<double>(places.size());
            }
            meanShift += shift / static_cast<double>(places.size());
        }
        for (auto& [terms, shift] : places) {
            for (std::size_t i = 0; i < Count; ++i) {
                terms[i] -= meanTerms[i];
            }
            for (std::size_t i = 0; i < Count; ++i) {
                for (std::size_t k = 0; k < Count; ++k) {
                    rows[i][k] += terms[i] * terms[k];
                }
                rows[i][Count] += terms[i] * (shift - meanShift);
            }
        }
    }
    /// Nothing when there is no single answer. To be called once.
    VObj::COptional<CTerms> Solve() {
        for (std::size_t i = 0; i < Count; ++i) {
            rows[i][i] += 0.5;  // what no line tells stays small
        }
        for (std::size_t i = 0; i < Count; ++i) {
            const auto pivot =
                std::max_element(rows.begin() + static_cast<std::ptrdiff_t>(i), rows.end(),
                                 [i](const auto& a, const auto& b) { return std::abs(a[i]) < std::abs(b[i]); });
            std::swap(rows[i], *pivot);
            if (std::abs(rows[i][i]) < 1e-9) {
                return std::nullopt;
            }
            for (std::size_t row = 0; row < Count; ++row) {
                const double factor = row == i ? 0 : rows[row][i] / rows[i][i];
                for (std::size_t k = i; k <= Count; ++k) {
                    rows[row][k] -= factor * rows[i][k];
                }
            }
        }
        CTerms factors{};
        for (std::size_t i = 0; i < Count; ++i) {
            factors[i] = rows[i][Count] / rows[i][i];
        }
        return factors;
    }

private:
    static constexpr std::size_t Count = CLineCurves::TermCount;

    std::array<std::array<double, Count + 1>, Count> rows{};
};

/// The curves that fit all lines best, and how far letters are off before and after.
class CCurveFit {
public:
    CCurveFit(VObj::CArray<CLine> pageLines, VObj::CSize size, int32_t letterHeight)
        : lines(std::move(pageLines)), height(letterHeight) {
        curves.size = size;
    }

    bool Run() {
        constexpr int32_t rounds = 4;
        for (int32_t round = 0; round < rounds; ++round) {
            if (!Fit(round == 0 ? curves.size.height : 0.3 * height)) {
                return false;
            }
            // What is no line of letters, like the edges of a book's pages, goes its own way.
            std::erase_if(lines, [this](const CLine& line) { return MeasureLine(line) > 0.3 * height; });
        }
        return true;
    }
    std::size_t CountLines() const { return lines.size(); }
    const CLineCurves& GetCurves() const { return curves; }
    /// By how much letters are off their line in the end, usually.
    double MeasureRest() const {
        VObj::CArray<double> all;
        for (const CLine& line : lines) {
            for (const double offset : GetOffsets(line)) {
                all.push_back(std::abs(offset));
            }
        }
        return GetRank(std::move(all), 0.5);
    }
    /// By how much the curves have moved a good many letters within their line.
    double MeasureChange() const {
        VObj::CArray<double> all;
        for (const CLine& line : lines) {
            VObj::CArray<double> shifts;
            for (const VObj::CPoint& foot : line) {
                shifts.push_back(curves.GetShift(foot.x, foot.y));
            }
            const double middle = GetRank(shifts, 0.5);
            std::ranges::transform(shifts, std::back_inserter(all),
                                   [=](double shift) { return std::abs(shift - middle); });
        }
        return GetRank(std::move(all), 0.8);
    }

private:
    VObj::CArray<CLine> lines;
    const double height;
    CLineCurves curves;

    /// How far each letter stands below the line's own place.
    VObj::CArray<double> GetOffsets(const CLine& line) const {
        VObj::CArray<double> offsets;
        for (const VObj::CPoint& foot : line) {
            offsets.push_back(foot.y - curves.GetShift(foot.x, foot.y));
        }
        const double middle = GetRank(offsets, 0.5);
        for (double& offset : offsets) {
            offset -= middle;
        }
        return offsets;
    }
    double MeasureLine(const CLine& line) const {
        VObj::CArray<double> offsets = GetOffsets(line);
        std::ranges::transform(offsets, offsets.begin(), [](double offset) { return std::abs(offset); });
        return GetRank(std::move(offsets), 0.5);
    }
    /// Feet further off than that belong to letters that reach below their line.
    bool Fit(double limit) {
        CEquations equations;
        for (const CLine& line : lines) {
            const VObj::CArray<double> offsets = GetOffsets(line);
            VObj::CArray<std::pair<CLineCurves::CTerms, double>> places;
            for (std::size_t i = 0; i < line.size(); ++i) {
                if (std::abs(offsets[i]) <= limit) {
                    const auto [x, y] = line[i];
                    places.push_back({curves.GetTerms(x, y), offsets[i] + curves.GetShift(x, y)});
                }
            }
            equations.Add(std::move(places));
        }
        const auto factors = equations.Solve();
        curves.factors = factors.value_or(curves.factors);
        return factors.has_value();
    }
};

/// So many 256ths of the second pixel, and the rest of the first.
uint32_t MixColors(uint32_t first, uint32_t second, uint32_t part) {
    constexpr uint32_t outer = 0xFF00FF;  // two channels at once: between them is room for longer numbers
    const auto mix = [=](uint32_t a, uint32_t b) {
        return (((a & outer) * (256 - part) + (b & outer) * part) >> 8) & outer;
    };
    return mix(first >> 8, second >> 8) << 8 | mix(first >> 16, second >> 16) << 16;
}

/// The pixel at a place between two rows.
uint32_t ReadBetween(const CPixels& source, int32_t x, double y) {
    const double inside = std::clamp(y, 0., source.size.height - 1.);
    const auto top = static_cast<int32_t>(inside);
    const auto part = static_cast<uint32_t>((inside - top) * 256);
    const uint32_t* const first = source.Row(top);
    const uint32_t* const second = source.Row(std::min(top + 1, source.size.height - 1));
    switch (source.type) {
        case EColorType::BlackAndWhite:
            return GET_DATA_BIT(part < 128 ? first : second, x);
        case EColorType::Gray:
            return (GET_DATA_BYTE(first, x) * (256 - part) + GET_DATA_BYTE(second, x) * part) >> 8;
        default:
            return MixColors(first[x], second[x], part);
    }
}

}  // namespace

VObj::COptional<CLineCurves> FindLineCurves(const PIX* pix) {
    constexpr std::size_t leastLines = 4;
    constexpr int32_t leastSize = 50;  // of a page with so many lines
    const VObj::CSize size = GetSize(pix);
    if (std::min(size.width, size.height) < leastSize) {
        return std::nullopt;
    }
    const int32_t scale = std::max(size.width, size.height) > 2000 ? 2 : 1;
    const CPix gray = Convert(pix, EColorType::Gray);
    const CPix small = scale == 2 ? Checked(pixScaleAreaMap2(gray.get())) : nullptr;
    const CPix ink = Convert(small ? small.get() : gray.get(), EColorType::BlackAndWhite);
    int32_t height = 0;
    const VObj::CArray<VObj::CRect> letters = FindLetters(ink.get(), height);
    VObj::CArray<CLine> lines = CLineFinder(letters, height).Find();
    if (lines.size() < leastLines) {
        return std::nullopt;
    }
    CCurveFit fit(std::move(lines), GetSize(ink.get()), height);
    if (!fit.Run() || fit.CountLines() < leastLines || fit.MeasureChange() < 0.2 * height ||
        fit.MeasureRest() > 0.15 * height) {
        return std::nullopt;
    }
    CLineCurves curves = fit.GetCurves();
    curves.size = size;
    for (double& factor : curves.factors) {
        factor *= scale;
    }
    return curves;
}

CPix StraightenLines(const PIX* pix, const CLineCurves& curves) {
    constexpr int32_t step = 32;  // rows, over which the curves hardly change
    const CPixels source = GetPixels(pix);
    const auto [width, height] = source.size;
    CPix straight = CreatePix(source.type, source.size);
    pixCopyResolution(straight.get(), const_cast<PIX*>(pix));
    VObj::CArray<double> upper(static_cast<std::size_t>(width));
    VObj::CArray<double> lower(upper);
    for (int32_t y = 0; y < height; ++y) {
        for (int32_t x = 0; x < width && y % step == 0; ++x) {
            upper[static_cast<std::size_t>(x)] = curves.GetShift(x, y);
            lower[static_cast<std::size_t>(x)] = curves.GetShift(x, y + step);
        }
        const double down = double(y % step) / step;
        uint32_t* const row = GetRow(straight.get(), y);
        for (int32_t x = 0; x < width; ++x) {
            const auto i = static_cast<std::size_t>(x);
            const uint32_t pixel = ReadBetween(source, x, y + upper[i] * (1 - down) + lower[i] * down);
            if (source.type == EColorType::Color) {
                row[x] = pixel;
            } else if (source.type == EColorType::Gray) {
                SET_DATA_BYTE(row, x, pixel);
            } else if (pixel != 0) {
                SET_DATA_BIT(row, x);
            }
        }
    }
    return straight;
}

}  // namespace Image
