#include "Imaging/StraightLines.h"

#include <algorithm>
#include <cmath>

namespace Image {

namespace {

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
    const auto middle = heights.begin() + std::ssize(heights) / 2;
    std::ranges::nth_element(heights, middle);
    height = *middle;
    std::erase_if(letters, [=](const VObj::CRect& letter) {
        const int32_t own = letter.bottom - letter.top;
        return own * 2 < height || own > height * 3;
    });
    std::ranges::sort(letters, {}, &VObj::CRect::left);
    return letters;
}

/// The feet of letters that follow each other.
VObj::CArray<CLine> FindLines(const VObj::CArray<VObj::CRect>& letters, int32_t height) {
    constexpr std::size_t leastLetters = 5;
    VObj::CArray<CLine> lines;
    VObj::CArray<bool> isUsed(letters.size());
    for (std::size_t first = 0; first < letters.size(); ++first) {
        CLine line;
        for (std::size_t at = first; at < letters.size() && !isUsed[at];) {
            const VObj::CRect& letter = letters[at];
            isUsed[at] = true;
            line.push_back({(letter.left + letter.right) / 2, letter.bottom});
            std::size_t next = letters.size();
            int32_t nearest = 3 * height;
            for (std::size_t i = at + 1; i < letters.size() && letters[i].left < letter.right + 3 * height; ++i) {
                const int32_t common =
                    std::min(letters[i].bottom, letter.bottom) - std::max(letters[i].top, letter.top);
                const int32_t distance =
                    std::max(letters[i].left - letter.right, 0) + std::abs(letters[i].bottom - letter.bottom);
                if (!isUsed[i] && common * 2 > height && distance < nearest) {
                    nearest = distance;
                    next = i;
                }
            }
            at = next;
        }
        if (line.size() >= leastLetters) {
            lines.push_back(std::move(line));
        }
    }
    return lines;
}

/// Solves a symmetrical system of equations; false when it has no single answer.
template <std::size_t Count>
bool Solve(std::array<std::array<double, Count + 1>, Count>& rows) {
    for (std::size_t i = 0; i < Count; ++i) {
        const auto pivot =
            std::max_element(rows.begin() + static_cast<std::ptrdiff_t>(i), rows.end(),
                             [i](const auto& a, const auto& b) { return std::abs(a[i]) < std::abs(b[i]); });
        std::swap(rows[i], *pivot);
        if (std::abs(rows[i][i]) < 1e-9) {
            return false;
        }
        for (std::size_t row = 0; row < Count; ++row) {
            const double factor = row == i ? 0 : rows[row][i] / rows[i][i];
            for (std::size_t k = i; k <= Count; ++k) {
                rows[row][k] -= factor * rows[i][k];
            }
        }
    }
    for (std::size_t i = 0; i < Count; ++i) {
        rows[i][Count] /= rows[i][i];
    }
    return true;
}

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
            std::erase_if(lines, [this](const CLine& line) { return MeasureLine(line, curves) > 0.3 * height; });
        }
        return true;
    }
    std::size_t CountLines() const { return lines.size(); }
    const CLineCurves& GetCurves() const { return curves; }
    /// By how much letters are off their line in the end, usually.
    double MeasureRest() const {
        VObj::CArray<double> all;
        for (const CLine& line : lines) {
            for (const double offset : GetOffsets(line, curves)) {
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
    using CTerms = CLineCurves::CTerms;
    static constexpr std::size_t Count = CLineCurves::TermCount;

    VObj::CArray<CLine> lines;
    const double height;
    CLineCurves curves;

    /// How far each letter stands below the line's own place.
    static VObj::CArray<double> GetOffsets(const CLine& line, const CLineCurves& known) {
        VObj::CArray<double> offsets;
        for (const VObj::CPoint& foot : line) {
            offsets.push_back(foot.y - known.GetShift(foot.x, foot.y));
        }
        const double middle = GetRank(offsets, 0.5);
        for (double& offset : offsets) {
            offset -= middle;
        }
        return offsets;
    }
    static double GetRank(VObj::CArray<double> values, double rank) {
        const auto place = values.begin() + static_cast<std::ptrdiff_t>(static_cast<double>(values.size()) * rank);
        std::ranges::nth_element(values, place);
        return *place;
    }
    static double MeasureLine(const CLine& line, const CLineCurves& known) {
        VObj::CArray<double> offsets = GetOffsets(line, known);
        std::ranges::transform(offsets, offsets.begin(), [](double offset) { return std::abs(offset); });
        return GetRank(std::move(offsets), 0.5);
    }
    /// Feet further off than that belong to letters that reach below their line.
    bool Fit(double limit) {
        std::array<std::array<double, Count + 1>, Count> equations{};
        for (const CLine& line : lines) {
            const VObj::CArray<double> offsets = GetOffsets(line, curves);
            CTerms meanTerms{};
            double meanShift = 0;
            int32_t count = 0;
            const auto forEachFoot = [&](auto&& use) {
                for (std::size_t i = 0; i < line.size(); ++i) {
                    if (std::abs(offsets[i]) <= limit) {
                        const double shift = offsets[i] + curves.GetShift(line[i].x, line[i].y);
                        use(curves.GetTerms(line[i].x, line[i].y), shift);
                    }
                }
            };
            forEachFoot([&](const CTerms& terms, double shift) {
                for (std::size_t i = 0; i < Count; ++i) {
                    meanTerms[i] += terms[i];
                }
                meanShift += shift;
                ++count;
            });
            forEachFoot([&](CTerms terms, double shift) {
                for (std::size_t i = 0; i < Count; ++i) {
                    terms[i] -= meanTerms[i] / count;
                }
                for (std::size_t i = 0; i < Count; ++i) {
                    for (std::size_t k = 0; k < Count; ++k) {
                        equations[i][k] += terms[i] * terms[k];
                    }
                    equations[i][Count] += terms[i] * (shift - meanShift / count);
                }
            });
        }
        for (std::size_t i = 0; i < Count; ++i) {
            equations[i][i] += 0.5;  // what no line tells stays small
        }
        if (!Solve<Count>(equations)) {
            return false;
        }
        for (std::size_t i = 0; i < Count; ++i) {
            curves.factors[i] = equations[i][Count];
        }
        return true;
    }
};

}  // namespace

VObj::COptional<CLineCurves> FindLineCurves(const PIX* pix) {
    constexpr std::size_t leastLines = 4;
    const CPixView view(pix);
    const VObj::CSize size = GetSize(pix);
    const int32_t scale = std::max(size.width, size.height) > 2000 ? 2 : 1;
    const CPix gray = view.Own(pixConvertTo8(view, 0));
    const CPix small = scale == 2 ? Checked(pixScaleAreaMap2(gray.get())) : Copy(gray.get());
    const CPix ink = Convert(small.get(), EColorType::BlackAndWhite);
    int32_t height = 0;
    const VObj::CArray<VObj::CRect> letters = FindLetters(ink.get(), height);
    const VObj::CArray<CLine> lines = FindLines(letters, height);
    if (lines.size() < leastLines) {
        return std::nullopt;
    }
    CCurveFit fit(lines, GetSize(ink.get()), height);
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
    constexpr int32_t step = 32;
    const CPixels source = GetPixels(pix);
    const auto [width, height] = source.size;
    CPix straight = CreatePix(source.type, source.size);
    pixCopyResolution(straight.get(), const_cast<PIX*>(pix));
    VObj::CArray<double> upper(static_cast<std::size_t>(width));
    VObj::CArray<double> lower(upper);
    const auto read = [&](int32_t y, VObj::CArray<double>& row) {
        for (int32_t x = 0; x < width; ++x) {
            row[static_cast<std::size_t>(x)] = curves.GetShift(x, y);
        }
    };
    for (int32_t y = 0; y < height; ++y) {
        if (y % step == 0) {
            read(y, upper);
            read(y + step, lower);
        }
        const double down = double(y % step) / step;
        l_uint32* const row = pixGetData(straight.get()) + std::ptrdiff_t{y} * pixGetWpl(straight.get());
        for (int32_t x = 0; x < width; ++x) {
            const auto i = static_cast<std::size_t>(x);
            const double from = std::clamp(y + upper[i] * (1 - down) + lower[i] * down, 0., height - 1.);
            const auto top = static_cast<int32_t>(from);
            const auto part = static_cast<uint32_t>((from - top) * 256);
            const uint32_t* const first = source.Row(top);
            const uint32_t* const second = source.Row(std::min(top + 1, height - 1));
            if (source.type == EColorType::BlackAndWhite) {
                if (GET_DATA_BIT(part < 128 ? first : second, x) != 0) {
                    SET_DATA_BIT(row, x);
                }
            } else if (source.type == EColorType::Gray) {
                SET_DATA_BYTE(row, x, (GET_DATA_BYTE(first, x) * (256 - part) + GET_DATA_BYTE(second, x) * part) >> 8);
            } else {
                const auto mix = [=](uint32_t mask, int32_t shift) {
                    return ((((first[x] >> shift) & mask) * (256 - part) + ((second[x] >> shift) & mask) * part) >> 8) &
                           mask;
                };
                row[x] = mix(0xFF00FF, 8) << 8 | (mix(0xFF, 16) << 16);
            }
        }
    }
    return straight;
}

}  // namespace Image
