#include "Imaging/StraightLines.h"

#include "Imaging/LetterLines.h"
#include "Imaging/Ranks.h"

#include <cmath>

namespace Image {

namespace {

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
            rows[i][i] += 0.01;  // what no line tells stays small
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
    CCurveFit(VObj::CArray<CLetterLine> pageLines, VObj::CSize size, int32_t letterHeight)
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
            std::erase_if(lines, [this](const CLetterLine& line) { return MeasureLine(line) > 0.3 * height; });
            if (round == 0) {
                JoinRows();
            }
        }
        return true;
    }
    std::size_t CountLines() const { return lines.size(); }
    std::size_t CountLetters() const {
        std::size_t count = 0;
        for (const CLetterLine& line : lines) {
            count += line.size();
        }
        return count;
    }
    const CLineCurves& GetCurves() const { return curves; }
    /// By how much letters are off their line in the end, usually.
    double MeasureRest() const {
        VObj::CArray<double> all;
        for (const CLetterLine& line : lines) {
            for (const double offset : GetOffsets(line)) {
                all.push_back(std::abs(offset));
            }
        }
        return GetRank(std::move(all), 0.5);
    }
    /// By how much the curves have moved a good many letters within their line.
    double MeasureChange() const {
        VObj::CArray<double> all;
        for (const CLetterLine& line : lines) {
            VObj::CArray<double> shifts;
            for (const VObj::CPoint& foot : line) {
                shifts.push_back(curves.GetShift(foot.x, foot.y));
            }
            const double middle = GetRank(shifts, 0.5);
            std::ranges::transform(shifts, std::back_inserter(all),
                                   [=](double shift) { return std::abs(shift - middle); });
        }
        return GetRank(std::move(all), 0.95);
    }

private:
    VObj::CArray<CLetterLine> lines;
    const double height;
    CLineCurves curves;

    /// Where the letters stand once the curves are straight.
    VObj::CArray<double> GetFeet(const CLetterLine& line) const {
        VObj::CArray<double> feet;
        std::ranges::transform(line, std::back_inserter(feet),
                               [this](const VObj::CPoint& foot) { return foot.y - curves.GetShift(foot.x, foot.y); });
        return feet;
    }
    /// How far each letter stands below the line's own place.
    VObj::CArray<double> GetOffsets(const CLetterLine& line) const {
        VObj::CArray<double> offsets = GetFeet(line);
        const double middle = GetRank(offsets, 0.5);
        for (double& offset : offsets) {
            offset -= middle;
        }
        return offsets;
    }
    /// The cells in a row of a table are too short to tell how the row runs, and together they do.
    void JoinRows() {
        constexpr double sameHeight = 0.35;
        struct CPart {
            double foot;
            CLetterLine line;
        };
        VObj::CArray<CPart> rows;
        std::ranges::sort(lines, {}, [](const CLetterLine& line) { return line.front().x; });
        for (CLetterLine& line : lines) {
            const double foot = GetRank(GetFeet(line), 0.5);
            const auto row = std::ranges::find_if(rows, [&](const CPart& part) {
                return part.line.back().x < line.front().x && std::abs(part.foot - foot) < sameHeight * height;
            });
            if (row == rows.end()) {
                rows.push_back({foot, std::move(line)});
            } else {
                row->foot = foot;
                row->line.insert(row->line.end(), line.begin(), line.end());
            }
        }
        lines.clear();
        std::ranges::transform(rows, std::back_inserter(lines), [](CPart& part) { return std::move(part.line); });
    }
    double MeasureLine(const CLetterLine& line) const {
        VObj::CArray<double> offsets = GetOffsets(line);
        std::ranges::transform(offsets, offsets.begin(), [](double offset) { return std::abs(offset); });
        return GetRank(std::move(offsets), 0.5);
    }
    /// Feet further off than that belong to letters that reach below their line.
    bool Fit(double limit) {
        CEquations equations;
        for (const CLetterLine& line : lines) {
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
    constexpr std::size_t usualLetters = 8;
    constexpr int32_t leastSize = 50;  // of a page with so many lines
    const VObj::CSize size = GetSize(pix);
    if (std::min(size.width, size.height) < leastSize) {
        return std::nullopt;
    }
    const int32_t scale = std::max(size.width, size.height) > 2000 ? 2 : 1;
    const CPix gray = Convert(pix, EColorType::Gray);
    const CPix small = scale == 2 ? Checked(pixScaleAreaMap2(gray.get())) : nullptr;
    const CPix ink = Convert(small ? small.get() : gray.get(), EColorType::BlackAndWhite);
    auto [lines, height] = FindLetterLines(ink.get(), FewestLetters);
    if (lines.size() < leastLines) {
        return std::nullopt;
    }
    CCurveFit fit(std::move(lines), GetSize(ink.get()), height);
    // Letters stand on their line, and what seems to be letters in a picture is only near one. Names on a map are
    // short, and each runs its own way.
    if (!fit.Run() || fit.CountLines() < leastLines || fit.MeasureChange() < 0.1 * height ||
        fit.MeasureRest() > 0.07 * height || fit.CountLetters() < fit.CountLines() * usualLetters) {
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
