#include "Imaging/MotionBlur.h"

#include "Imaging/Geometry.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>

namespace Image {

namespace {

using CWave = std::complex<float>;

/// A square of an image, and the waves that it is made of.
class CSpectrum {
public:
    static constexpr int32_t Side = 256;

    CSpectrum() : waves(std::size_t{Side} * Side) {}

    CWave& At(int32_t x, int32_t y) { return waves[static_cast<std::size_t>(y * Side + x)]; }

    /// Columns become rows by it, so a second time they are columns again.
    void Transform() {
        TransformRows();
        for (int32_t y = 0; y < Side; ++y) {
            for (int32_t x = 0; x < y; ++x) {
                std::swap(At(x, y), At(y, x));
            }
        }
        TransformRows();
    }

private:
    VObj::CArray<CWave> waves;

    void TransformRows() {
        for (int32_t y = 0; y < Side; ++y) {
            Shuffle(&At(0, y));
            Combine(&At(0, y));
        }
    }
    /// Puts each number where its index leads that is read from the last bit to the first.
    static void Shuffle(CWave* row) {
        for (int32_t i = 1, reversed = 0; i < Side; ++i) {
            int32_t bit = Side / 2;
            for (; (reversed & bit) != 0; bit /= 2) {
                reversed ^= bit;
            }
            reversed ^= bit;
            if (i < reversed) {
                std::swap(row[i], row[reversed]);
            }
        }
    }
    static void Combine(CWave* row) {
        for (int32_t length = 2; length <= Side; length *= 2) {
            for (int32_t k = 0; k < length / 2; ++k) {
                const CWave turn = std::polar(
                    1.F, -2 * std::numbers::pi_v<float> * static_cast<float>(k) / static_cast<float>(length));
                for (int32_t i = k; i < Side; i += length) {
                    CWave& first = row[i];
                    CWave& second = row[i + length / 2];
                    // As the operator does it, without its care for infinite numbers.
                    const CWave turned(second.real() * turn.real() - second.imag() * turn.imag(),
                                       second.real() * turn.imag() + second.imag() * turn.real());
                    second = first - turned;
                    first += turned;
                }
            }
        }
    }
};

using CSquares = VObj::CArray<VObj::CPoint>;

/// The corners of the squares with the most contrast.
CSquares ChooseSquares(const CPixels& gray) {
    constexpr std::size_t enough = 16;
    constexpr int32_t side = CSpectrum::Side;
    VObj::CArray<std::pair<int64_t, VObj::CPoint>> squares;
    for (int32_t top = 0; top + side <= gray.size.height; top += side) {
        for (int32_t left = 0; left + side <= gray.size.width; left += side) {
            int64_t count = 0;
            int64_t sum = 0;
            int64_t sumOfSquares = 0;
            for (int32_t y = top; y < top + side; y += 4) {
                for (int32_t x = left; x < left + side; x += 4) {
                    const int32_t level = GET_DATA_BYTE(gray.Row(y), x);
                    ++count;
                    sum += level;
                    sumOfSquares += int64_t{level} * level;
                }
            }
            squares.push_back({sumOfSquares * count - sum * sum, {left, top}});
        }
    }
    std::ranges::sort(squares, std::greater());
    squares.resize(std::min(enough, squares.size()));
    CSquares chosen;
    std::ranges::transform(squares, std::back_inserter(chosen), [](const auto& square) { return square.second; });
    return chosen;
}

/// How strong the waves of the squares are on an average, as logarithms.
CSpectrum MeasureWaves(const CPixels& gray, const CSquares& squares) {
    constexpr int32_t side = CSpectrum::Side;
    constexpr float noise = 400;
    VObj::CArray<float> window;  // without it the squares' edges would be waves as well
    for (int32_t i = 0; i < side; ++i) {
        const float sine = std::sin(std::numbers::pi_v<float> * (static_cast<float>(i) + 0.5F) / side);
        window.push_back(sine * sine);
    }
    const auto levelAt = [&](VObj::CPoint square, int32_t x, int32_t y) {
        return static_cast<float>(GET_DATA_BYTE(gray.Row(square.y + y), square.x + x)) *
               window[static_cast<std::size_t>(x)] * window[static_cast<std::size_t>(y)];
    };
    CSpectrum strengths;
    for (std::size_t i = 0; i < squares.size(); i += 2) {  // two at once: the numbers have two parts
        const VObj::CPoint second = squares[std::min(i + 1, squares.size() - 1)];
        CSpectrum both;
        for (int32_t y = 0; y < side; ++y) {
            for (int32_t x = 0; x < side; ++x) {
                both.At(x, y) = {levelAt(squares[i], x, y), levelAt(second, x, y)};
            }
        }
        both.Transform();
        for (int32_t y = 0; y < side; ++y) {
            for (int32_t x = 0; x < side; ++x) {
                const CWave wave = both.At(x, y);
                const CWave opposite = std::conj(both.At((side - x) % side, (side - y) % side));
                strengths.At(x, y) +=
                    (std::log(noise + std::norm(wave + opposite)) + std::log(noise + std::norm(wave - opposite))) /
                    static_cast<float>(squares.size() + squares.size() % 2);
            }
        }
    }
    return strengths;
}

/// By how much levels differ at that distance where they differ most.
int32_t MeasureSteps(const CPixels& gray, const CSquares& squares, VObj::CPoint distance) {
    constexpr int32_t margin = 4;
    constexpr int32_t side = CSpectrum::Side - 2 * margin;
    std::array<int32_t, 256> counts{};
    for (const VObj::CPoint& square : squares) {
        for (int32_t y = square.y + margin; y < square.y + margin + side; ++y) {
            const uint32_t* const row = gray.Row(y);
            const uint32_t* const other = gray.Row(y + distance.y);
            for (int32_t x = square.x + margin; x < square.x + margin + side; ++x) {
                const int32_t step = GET_DATA_BYTE(row, x) - GET_DATA_BYTE(other, x + distance.x);
                ++counts[static_cast<std::size_t>(std::abs(step))];
            }
        }
    }
    const auto most = static_cast<int32_t>(squares.size()) * side * side / 300;
    int32_t step = 255;
    for (int32_t above = 0; step > 0 && (above += counts[static_cast<std::size_t>(step)]) < most; --step) {
    }
    return step;
}

/// A movement leaves edges sharp that run along with it. The strokes of sharp letters are all equally wide, which looks
/// like one otherwise.
bool IsSoftAlong(const CPixels& gray, const CSquares& squares, VObj::CPoint motion) {
    const double length = std::hypot(motion.x, motion.y) / 2;
    const VObj::CPoint along{static_cast<int32_t>(std::lround(motion.x / length)),
                             static_cast<int32_t>(std::lround(motion.y / length))};
    return MeasureSteps(gray, squares, along) * 20 < MeasureSteps(gray, squares, {-along.y, along.x}) * 17;
}

/// What a movement of that length does to a line is undone by these weights of the pixels on it, from one end to the
/// other. Waves that the movement has wiped out stay away.
VObj::CArray<float> MakeInverse(float length) {
    constexpr double noise = 0.01;
    constexpr int32_t steps = 2048;
    const auto reach = static_cast<int32_t>(std::ceil(length * 2.5F));
    VObj::CArray<float> weights;
    float sum = 0;
    for (int32_t i = -reach; i <= reach; ++i) {
        double weight = 0;
        for (int32_t k = 0; k < steps; ++k) {
            const double wave = std::numbers::pi * (k + 0.5) / steps;
            const double left = std::sin(wave * length / 2) / (wave * length / 2);
            weight += left / (left * left + noise) * std::cos(wave * i);
        }
        weights.push_back(static_cast<float>(weight * (1 + std::cos(std::numbers::pi * i / (reach + 1)))));
        sum += weights.back();
    }
    for (float& weight : weights) {
        weight /= sum;
    }
    return weights;
}

/// The rows around a present one, as numbers. Beyond its sides the image goes on as it ends.
class CRowsAround {
public:
    CRowsAround(const CPixels& image, int32_t reachAround)
        : gray(image), reach(reachAround), rows(static_cast<std::size_t>(2 * reach + 1)) {
        for (int32_t y = -reach; y < reach; ++y) {
            Read(y);
        }
    }
    /// Rows are asked for one after another, beginning with the first.
    void MoveTo(int32_t y) {
        present = y;
        Read(y + reach);
    }
    const float* At(int32_t right, int32_t down) {
        return &Find(present + down)[static_cast<std::size_t>(reach + right)];
    }

private:
    const CPixels gray;
    const int32_t reach;
    int32_t present = 0;
    VObj::CArray<VObj::CArray<float>> rows;

    VObj::CArray<float>& Find(int32_t y) { return rows[static_cast<std::size_t>(y + reach) % rows.size()]; }
    void Read(int32_t y) {
        const uint32_t* const from = gray.Row(std::clamp(y, 0, gray.size.height - 1));
        VObj::CArray<float>& row = Find(y);
        row.clear();
        for (int32_t x = -reach; x < gray.size.width + reach; ++x) {
            row.push_back(static_cast<float>(GET_DATA_BYTE(from, std::clamp(x, 0, gray.size.width - 1))));
        }
    }
};

/// No place becomes lighter than the lightest one is now: around letters the inverse would make rims of light, and
/// paper has none.
CPix TakeBack(PIX* blurred, VObj::CPoint motion) {
    l_int32 lightest = 255;
    pixGetExtremeValue(blurred, 1, L_SELECT_MAX, nullptr, nullptr, nullptr, &lightest);
    const CPixels gray = GetPixels(blurred);
    const float length = std::hypot(static_cast<float>(motion.x), static_cast<float>(motion.y));
    const VObj::CArray<float> weights = MakeInverse(length);
    const auto reach = static_cast<int32_t>(weights.size() / 2);
    CRowsAround rows(gray, reach);
    CPix sharp = CreatePix(EColorType::Gray, gray.size);
    VObj::CArray<float> sums(static_cast<std::size_t>(gray.size.width));
    for (int32_t y = 0; y < gray.size.height; ++y) {
        rows.MoveTo(y);
        std::ranges::fill(sums, 0.5F);
        for (int32_t i = -reach; i <= reach; ++i) {
            const float* const from =
                rows.At(static_cast<int32_t>(std::lround(static_cast<float>(i * motion.x) / length)),
                        static_cast<int32_t>(std::lround(static_cast<float>(i * motion.y) / length)));
            const float weight = weights[static_cast<std::size_t>(i + reach)];
            for (std::size_t x = 0; x < sums.size(); ++x) {
                sums[x] += from[x] * weight;
            }
        }
        uint32_t* const row = GetRow(sharp.get(), y);
        for (std::size_t x = 0; x < sums.size(); ++x) {
            SET_DATA_BYTE(row, x, static_cast<int32_t>(std::clamp(sums[x], 0.F, static_cast<float>(lightest))));
        }
    }
    return sharp;
}

/// Makes a coloured image as light as the new grey one, where it was as light as the old one.
void ChangeLight(PIX* pix, const PIX* oldGray, const PIX* newGray) {
    const CPixels before = GetPixels(oldGray);
    const CPixels after = GetPixels(newGray);
    for (int32_t y = 0; y < before.size.height; ++y) {
        uint32_t* const row = GetRow(pix, y);
        for (int32_t x = 0; x < before.size.width; ++x) {
            const int32_t change = GET_DATA_BYTE(after.Row(y), x) - GET_DATA_BYTE(before.Row(y), x);
            CChannels channels = GetChannels(row[x]);
            for (int32_t& channel : channels) {
                channel = std::clamp(channel + change, 0, 255);
            }
            row[x] = JoinChannels(channels);
        }
    }
}

}  // namespace

VObj::COptional<VObj::CPoint> FindMotion(const PIX* pix) {
    constexpr int32_t side = CSpectrum::Side;
    constexpr int32_t least = 7;  // shorter ones look like the strokes of letters
    constexpr int32_t most = 40;
    constexpr float leastTrace = 0.04F;
    const CPix converted = Convert(pix, EColorType::Gray);
    const CPixels gray = GetPixels(converted.get());
    const CSquares squares = ChooseSquares(gray);
    if (squares.empty()) {
        return std::nullopt;
    }
    // A movement wipes out waves at regular distances, and those are a wave in their turn.
    CSpectrum strengths = MeasureWaves(gray, squares);
    strengths.Transform();
    VObj::CPoint motion;
    float deepest = -leastTrace;
    for (int32_t y = -most; y <= most; ++y) {
        for (int32_t x = 0; x <= most; ++x) {
            const float trace = strengths.At(x, (y + side) % side).real() / (side * side);
            const int32_t distance = x * x + y * y;
            if (distance >= least * least && distance <= most * most && trace < deepest) {
                deepest = trace;
                motion = {x, y};
            }
        }
    }
    const bool isFound = motion != VObj::CPoint{} && IsSoftAlong(gray, squares, motion);
    return isFound ? VObj::COptional<VObj::CPoint>(motion) : std::nullopt;
}

CPix RemoveMotionBlur(const PIX* pix, const IRegion& region) {
    const VObj::CRect whole = Clip(region.GetBoundingRect(), GetSize(pix));
    if (whole.IsEmpty() || GetType(pix) == EColorType::BlackAndWhite) {
        return nullptr;
    }
    CPix part = Cut(pix, whole, Kavari::WhiteColor).pix;
    const auto motion = FindMotion(part.get());
    if (!motion) {
        return nullptr;
    }
    const CPix gray = Convert(part.get(), EColorType::Gray);
    CPix sharp = TakeBack(gray.get(), *motion);
    if (GetType(pix) == EColorType::Gray) {
        part = std::move(sharp);
    } else {
        ChangeLight(part.get(), gray.get(), sharp.get());
    }
    CPix result = Copy(pix);
    for (const VObj::CRect& rect : region.GetRects()) {
        const VObj::CRect inside = Clip(rect, GetSize(pix));
        pixRasterop(result.get(), inside.left, inside.top, inside.right - inside.left, inside.bottom - inside.top,
                    PIX_SRC, part.get(), inside.left - whole.left, inside.top - whole.top);
    }
    return result;
}

}  // namespace Image
