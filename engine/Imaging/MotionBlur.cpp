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
            TransformRow(&At(0, y));
        }
    }
    static void TransformRow(CWave* row) {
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
        for (int32_t length = 2; length <= Side; length *= 2) {
            for (int32_t k = 0; k < length / 2; ++k) {
                const CWave turn = std::polar(
                    1.F, -2 * std::numbers::pi_v<float> * static_cast<float>(k) / static_cast<float>(length));
                for (int32_t i = k; i < Side; i += length) {
                    CWave& first = row[i];
                    CWave& second = row[i + length / 2];
                    const CWave turned(second.real() * turn.real() - second.imag() * turn.imag(),
                                       second.real() * turn.imag() + second.imag() * turn.real());
                    second = first - turned;
                    first += turned;
                }
            }
        }
    }
};

/// The squares with the most contrast.
VObj::CArray<VObj::CPoint> ChooseSquares(const CPixels& gray) {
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
    VObj::CArray<VObj::CPoint> chosen;
    for (std::size_t i = 0; i < std::min(enough, squares.size()); ++i) {
        chosen.push_back(squares[i].second);
    }
    return chosen;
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

}  // namespace

VObj::COptional<VObj::CPoint> FindMotion(const PIX* pix) {
    constexpr int32_t side = CSpectrum::Side;
    constexpr int32_t least = 7;  // shorter ones look like the strokes of letters
    constexpr int32_t most = 40;
    constexpr float leastTrace = 0.04F;
    const CPix converted = Convert(pix, EColorType::Gray);
    const CPixels gray = GetPixels(converted.get());
    const VObj::CArray<VObj::CPoint> squares = ChooseSquares(gray);
    if (squares.empty()) {
        return std::nullopt;
    }
    VObj::CArray<float> window;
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
        CSpectrum both;
        for (int32_t y = 0; y < side; ++y) {
            for (int32_t x = 0; x < side; ++x) {
                both.At(x, y) = {levelAt(squares[i], x, y),
                                 levelAt(squares[std::min(i + 1, squares.size() - 1)], x, y)};
            }
        }
        both.Transform();
        for (int32_t y = 0; y < side; ++y) {
            for (int32_t x = 0; x < side; ++x) {
                const CWave wave = both.At(x, y);
                const CWave opposite = std::conj(both.At((side - x) % side, (side - y) % side));
                strengths.At(x, y) +=
                    (std::log(400 + std::norm(wave + opposite)) + std::log(400 + std::norm(wave - opposite))) /
                    static_cast<float>(squares.size() + squares.size() % 2);
            }
        }
    }
    // A movement wipes out waves at regular distances, and those are a wave in their turn.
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
    return motion == VObj::CPoint{} ? std::nullopt : VObj::COptional<VObj::CPoint>(motion);
}

CPix RemoveMotionBlur(const PIX* pix, const IRegion& region) {
    const VObj::CRect whole = Clip(region.GetBoundingRect(), GetSize(pix));
    if (whole.IsEmpty() || GetType(pix) == EColorType::BlackAndWhite) {
        return nullptr;
    }
    const CPix part = Cut(pix, whole, Kavari::WhiteColor).pix;
    const auto motion = FindMotion(part.get());
    if (!motion) {
        return nullptr;
    }
    const float length = std::hypot(static_cast<float>(motion->x), static_cast<float>(motion->y));
    const VObj::CArray<float> weights = MakeInverse(length);
    const auto reach = static_cast<int32_t>(weights.size() / 2);
    const CPix converted = Convert(part.get(), EColorType::Gray);
    const CPixels gray = GetPixels(converted.get());
    const auto [width, height] = gray.size;
    // The lines around the present one, with what lies beyond their ends.
    const auto margin = static_cast<std::size_t>(reach);
    VObj::CArray<VObj::CArray<float>> lines(weights.size());
    const auto read = [&](int32_t y) {
        VObj::CArray<float>& line = lines[static_cast<std::size_t>((y + reach) % static_cast<int32_t>(lines.size()))];
        line.resize(static_cast<std::size_t>(width) + 2 * margin);
        for (int32_t x = -reach; x < width + reach; ++x) {
            line[static_cast<std::size_t>(x + reach)] =
                static_cast<float>(GET_DATA_BYTE(gray.Row(std::clamp(y, 0, height - 1)), std::clamp(x, 0, width - 1)));
        }
    };
    for (int32_t y = -reach; y < reach; ++y) {
        read(y);
    }
    VObj::CArray<float> sharp(static_cast<std::size_t>(width));
    for (int32_t y = 0; y < height; ++y) {
        read(y + reach);
        std::ranges::fill(sharp, 0.F);
        for (int32_t i = -reach; i <= reach; ++i) {
            const auto right = static_cast<int32_t>(std::lround(static_cast<float>(i * motion->x) / length));
            const auto down = static_cast<int32_t>(std::lround(static_cast<float>(i * motion->y) / length));
            const float* const from =
                &lines[static_cast<std::size_t>((y + down + reach) % static_cast<int32_t>(lines.size()))]
                      [static_cast<std::size_t>(right + reach)];
            const float weight = weights[static_cast<std::size_t>(i + reach)];
            for (std::size_t x = 0; x < sharp.size(); ++x) {
                sharp[x] += from[x] * weight;
            }
        }
        l_uint32* const row = pixGetData(part.get()) + std::ptrdiff_t{y} * pixGetWpl(part.get());
        for (int32_t x = 0; x < width; ++x) {
            const auto made = static_cast<int32_t>(sharp[static_cast<std::size_t>(x)] + 0.5F);
            const int32_t change = made - GET_DATA_BYTE(gray.Row(y), x);
            const auto level = [=](uint32_t old) {
                return static_cast<uint32_t>(std::clamp(static_cast<int32_t>(old) + change, 0, 255));
            };
            if (GetType(pix) == EColorType::Gray) {
                SET_DATA_BYTE(row, x, level(GET_DATA_BYTE(row, x)));
            } else {
                row[x] = level(row[x] >> 24) << 24 | level(row[x] >> 16 & 0xFF) << 16 | level(row[x] >> 8 & 0xFF) << 8;
            }
        }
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
