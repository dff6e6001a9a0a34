#include "Recognition/Texts/WordLook.h"

#include "Text/LineLooks.h"

#include <array>
#include <cmath>
#include <numbers>

namespace Recognition {

namespace {

/// The median length of the black runs in the rows, in pixels.
double MeasureRuns(PIX* word) {
    std::array<int32_t, 256> runs{};
    int32_t total = 0;
    const l_int32 width = pixGetWidth(word);
    for (l_int32 y = 0; y < pixGetHeight(word); ++y) {
        const l_uint32* const row = GetRow(word, y);
        std::size_t run = 0;
        for (l_int32 x = 0; x <= width; ++x) {
            if (x < width && GET_DATA_BIT(row, x) != 0) {
                ++run;
            } else if (run != 0) {
                ++runs[std::min(run, runs.size() - 1)];
                ++total;
                run = 0;
            }
        }
    }
    int32_t below = 0;
    for (std::size_t length = 1; length < runs.size(); ++length) {
        if (total != 0 && (below + runs[length]) * 2 >= total) {
            return static_cast<double>(length) - 0.5 + (total / 2.0 - below) / runs[length];
        }
        below += runs[length];
    }
    return 0;
}

/// The angle, in degrees, at which the columns are sharpest.
int32_t MeasureSlant(PIX* word) {
    constexpr int32_t most = 20;
    constexpr int32_t step = 2;
    const l_int32 height = pixGetHeight(word);
    VObj::CArray<VObj::CPoint> ink;
    for (l_int32 y = 0; y < height; ++y) {
        const l_uint32* const row = GetRow(word, y);
        for (l_int32 x = 0; x < pixGetWidth(word); ++x) {
            if (GET_DATA_BIT(row, x) != 0) {
                ink.push_back({x + height / 2, y - height / 2});
            }
        }
    }
    int64_t sharpest = 0;
    int32_t slant = 0;
    VObj::CArray<int32_t> columns;
    for (int32_t degrees = 0; degrees <= most; degrees += step) {
        const double lean = std::tan(degrees * std::numbers::pi / 180);
        columns.assign(static_cast<std::size_t>(pixGetWidth(word) + 2 * height), 0);
        for (const VObj::CPoint& pixel : ink) {
            ++columns[static_cast<std::size_t>(pixel.x + std::lround(pixel.y * lean))];
        }
        int64_t sharpness = 0;
        for (const int64_t black : columns) {
            sharpness += black * black;
        }
        if (sharpness > sharpest) {
            sharpest = sharpness;
            slant = degrees;
        }
    }
    return slant;
}

}  // namespace

int32_t MeasureStem(PIX* word) {
    return static_cast<int32_t>(std::lround(MeasureRuns(word) * 1000 / pixGetHeight(word)));
}

int32_t MeasureSlant(const CReadWord& word) {
    const CPix pixels = Cut(word.ink, word.rect);
    for (const CReadLetter& letter : word.letters) {
        if (pixels != nullptr && letter.IsOneOf(u"vwxyzAVWXYZ247/\\%")) {
            Fill(pixels.get(), Moved(letter.found.rect, -word.rect.left, -word.rect.top), PIX_CLR);
        }
    }
    return pixels != nullptr ? MeasureSlant(pixels.get()) : 0;
}

/// Without the feet of letters beside it, which reach below the arms of some.
static VObj::CRect LeaveOutArms(const CReadLetter& letter) {
    const VObj::CRect& rect = letter.found.rect;
    const int32_t arm = Width(rect) / 6;
    return {letter.IsOneOf(u"TY") ? rect.left + arm : rect.left, rect.top,
            letter.IsOneOf(u"FPTY") ? rect.right - arm : rect.right, rect.bottom};
}

int32_t MeasureFeet(const CReadWord& word) {
    VObj::CArray<int32_t> feet;
    for (const CReadLetter& letter : word.letters) {
        const CPix pixels = letter.IsOneOf(TextLayout::LettersWithFeet) ? Cut(word.ink, LeaveOutArms(letter)) : nullptr;
        if (pixels == nullptr) {
            continue;
        }
        const CNumbers rows(pixCountPixelsByRow(pixels.get(), nullptr));
        const auto height = static_cast<int32_t>(word.smallLetterHeight);
        const int32_t bottom = pixGetHeight(pixels.get());
        const auto widest = [&](int32_t from, int32_t to) {  // from the foot up
            l_int32 most = 0;
            for (int32_t i = from; i < std::min(to, bottom); ++i) {
                l_int32 black = 0;
                numaGetIValue(rows.get(), bottom - 1 - i, &black);
                most = std::max(most, black);
            }
            return most;
        };
        const int32_t stroke = widest(height * 3 / 10, height / 2);
        if (stroke > 0) {
            feet.push_back(widest(0, height / 5) * 100 / stroke);
        }
    }
    return TextLayout::MedianOf(std::move(feet));
}

bool IsBullet(const TextLayout::CWordLook& look) {
    return look.stem > 600 && look.stem < 1100;
}

}  // namespace Recognition
