#include "Recognition/Texts/WordColors.h"

#include "Recognition/Page/Pix.h"
#include "Recognition/Texts/WordLook.h"
#include "Text/Colors.h"

#include <algorithm>
#include <array>

namespace Recognition {

namespace {

using Kavari::CBlockColor;
using TextLayout::CRecognizedText;
using TextLayout::CRecognizedWord;
using TextLayout::CWordColors;
using TextLayout::GetDistance;

/// Calls `work` with the colour of each pixel of a part that lies on the picture.
template <class Function>
void ForEachPixel(const Image::CPixels& pixels, const VObj::CRect& part, Function&& work) {
    for (int32_t y = part.top; y < part.bottom; ++y) {
        const uint32_t* const row = pixels.Row(y);
        for (int32_t x = part.left; x < part.right; ++x) {
            if (pixels.type == Image::EColorType::Color) {
                const uint32_t pixel = row[x];
                work(CBlockColor::FromChannels(pixel >> 24, pixel >> 16 & 0xFF, pixel >> 8 & 0xFF));
            } else if (pixels.type == Image::EColorType::Gray) {
                work(CBlockColor::FromGray(GET_DATA_BYTE(row, x)));
            } else {
                work(GET_DATA_BIT(row, x) != 0 ? Kavari::BlackColor : Kavari::WhiteColor);
            }
        }
    }
}

/// Strokes end halfway between ink and ground, however much of their edges the scanner has blurred.
int32_t MeasureStrokes(const Image::CPixels& pixels, const VObj::CRect& word, CBlockColor ground, int32_t contrast) {
    const CPix strokes = Checked(pixCreate(Width(word), Height(word), 1));
    int32_t x = 0;
    int32_t y = 0;
    ForEachPixel(pixels, word, [&](CBlockColor pixel) {
        if (GetDistance(pixel, ground) * 2 > contrast) {
            SET_DATA_BIT(GetRow(strokes.get(), y), x);
        }
        if (++x == Width(word)) {
            x = 0;
            ++y;
        }
    });
    return MeasureStem(strokes.get());
}

/// Most of what lies in and around a word is its ground; one that was drawn has the same colour everywhere. The ink is
/// what differs most from that: the middle of the strokes, where no ground shines in.
CWordColors Measure(const Image::CPixels& pixels, const VObj::CRect& word, bool isDrawn, int32_t* stem) {
    constexpr int32_t leastContrast = 40;
    const VObj::CRect whole{0, 0, pixels.size.width, pixels.size.height};
    const int32_t margin = std::max(Height(word) / (isDrawn ? 4 : 8), 2);
    const VObj::CRect around = Common(Widened(word, margin, margin), whole);
    TextLayout::CColorCounts most;
    ForEachPixel(pixels, around, [&](CBlockColor pixel) { most.Add(pixel); });
    const CBlockColor common = isDrawn ? most.GetMost() : most.Get();

    std::array<int32_t, 256> distances{};
    const VObj::CRect inside = Common(word, whole);
    ForEachPixel(pixels, inside,
                 [&](CBlockColor pixel) { ++distances[static_cast<std::size_t>(GetDistance(pixel, common))]; });
    int32_t farthest = 255;
    for (int64_t rest = Area(inside) / 32; farthest > 0 && rest >= distances[static_cast<std::size_t>(farthest)];) {
        rest -= distances[static_cast<std::size_t>(farthest--)];
    }
    if (farthest < leastContrast) {
        return {};
    }
    if (stem != nullptr) {
        *stem = MeasureStrokes(pixels, inside, common, farthest);
    }
    TextLayout::CColorCounts ink;
    TextLayout::CColorCounts darkInk;
    TextLayout::CColorCounts ground;
    ForEachPixel(pixels, inside, [&](CBlockColor pixel) {
        const int32_t distance = GetDistance(pixel, common);
        if (distance * 16 >= farthest * 15) {
            ink.Add(pixel);
            if (!pixel.IsLight()) {
                darkInk.Add(pixel);
            }
        } else if (distance * 8 <= farthest) {
            ground.Add(pixel);
        }
    });
    // Where only a part of a word is marked, the paper beside it may differ as much from the mark as the ink does.
    const bool hasPaper = isDrawn && common.IsLight() && darkInk.GetCount() * 8 > ink.GetCount();
    return {(hasPaper ? darkInk : ink).Get(), ground.GetCount() > 0 ? ground.Get() : common};
}

VObj::CRect GetFrame(const CRecognizedText& text, const CRecognizedWord& word) {
    VObj::CRect frame;
    for (int32_t i = word.begin; i < word.end; ++i) {
        const VObj::CRect& rect = text.chars[static_cast<std::size_t>(i)].rect;
        frame = frame.IsEmpty() ? rect : rect.IsEmpty() ? frame : Joined(frame, rect);
    }
    return frame;
}

}  // namespace

void MeasureColors(const Image::IImage& picture, bool isFromFile, bool isUpright, CRecognizedText& text) {
    constexpr int32_t noise = 12;
    const Image::CPixels pixels = picture.GetPixels();
    VObj::CArray<CRecognizedWord*> words;
    std::ranges::transform(text.words, std::back_inserter(words), [](CRecognizedWord& word) { return &word; });
    // Long words are measured best, and others that seem to have their colours do have them.
    std::ranges::stable_sort(words, std::ranges::greater(), [](const auto* word) { return word->end - word->begin; });
    VObj::CArray<CWordColors> known;
    for (CRecognizedWord* const word : words) {
        VObj::CRect frame = GetFrame(text, *word);
        if (isFromFile) {  // other lines and the end of its ground lie that near
            frame = Widened(frame, 0, -Height(frame) / 4);
        }
        int32_t* const stem = isUpright && !isFromFile ? &word->look.stem : nullptr;
        const CWordColors colors = frame.IsEmpty() ? CWordColors() : Measure(pixels, frame, isFromFile, stem);
        const auto same = std::ranges::find_if(known, [&](const CWordColors& other) {
            return GetDistance(other.ink, colors.ink) <= noise && GetDistance(other.ground, colors.ground) <= noise;
        });
        word->look.colors = same != known.end() ? *same : colors;
        if (same == known.end() && colors != CWordColors()) {
            known.push_back(colors);
        }
    }
}

}  // namespace Recognition
