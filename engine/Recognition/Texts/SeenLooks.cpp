#include "Recognition/Texts/SeenLooks.h"

#include "Recognition/Texts/LetterNetworks.h"
#include "Recognition/Texts/LookLayers.h"

#include <algorithm>
#include <cmath>

namespace Recognition {

namespace {

using TextLayout::CRecognizedText;
using TextLayout::CRecognizedWord;

/// Null without the network.
const CLookLayers* GetLayers() {
    static const auto* const layers = new const VObj::COptional<CLookLayers>(CLookLayers::Read(ReadNetwork("looks")));
    return layers->has_value() ? &**layers : nullptr;
}

struct CWordOfRow {
    CRecognizedWord* word = nullptr;
    VObj::CRect rect;
};

/// Whether the network has learned such letters.
bool IsKnownScript(const CRecognizedText& text, const CRecognizedWord& word) {
    constexpr char16_t firstOther = u'\u0590';
    constexpr char16_t firstSign = u'\u2000';
    constexpr char16_t lastSign = u'\u2300';
    return std::all_of(text.text.begin() + word.begin, text.text.begin() + word.end, [](char16_t letter) {
        return letter < firstOther || (letter >= firstSign && letter < lastSign);
    });
}

VObj::CArray<CWordOfRow> FindWords(CRecognizedText& text, const TextLayout::CRecognizedLine& line,
                                   const CToPage& toPage) {
    VObj::CArray<CWordOfRow> words;
    const auto first = std::ranges::lower_bound(text.words, line.begin, {}, &CRecognizedWord::begin);
    for (auto word = first; word != text.words.end() && word->end <= line.end; ++word) {
        if (!IsKnownScript(text, *word)) {
            continue;
        }
        VObj::CRect frame;
        for (int32_t i = word->begin; i < word->end; ++i) {
            const VObj::CRect& rect = text.chars[static_cast<std::size_t>(i)].rect;
            frame = rect.IsEmpty() ? frame : frame.IsEmpty() ? rect : Joined(frame, rect);
        }
        if (!frame.IsEmpty()) {
            words.push_back({&*word, toPage(frame)});
        }
    }
    return words;
}

/// The words of a line side by side, as looks.py draws them.
class CRowOfWords {
public:
    /// Empty if the line doesn't lie on the page, or is too low to be seen.
    CRowOfWords(const VObj::CArray<CWordOfRow>& words, PIX* gray) {
        VObj::CRect place = words.front().rect;
        for (const CWordOfRow& word : words) {
            place = Joined(place, word.rect);
        }
        place = Common(Widened(place, 3, 0), BoundsOf(gray));
        constexpr int32_t lowest = 5;
        const CPix line = Height(place) >= lowest ? Cut(gray, place) : nullptr;
        if (line == nullptr) {
            return;
        }
        const float scale = static_cast<float>(CLookLayers::Height) / static_cast<float>(Height(place));
        const CPix scaled = Checked(pixScale(line.get(), scale, scale));
        for (const CWordOfRow& word : words) {
            AddWord(scaled.get(), static_cast<float>(word.rect.left - place.left) * scale,
                    static_cast<float>(word.rect.right - place.left) * scale);
        }
    }

    const VObj::CArray<CLookLayers::CSteps>& GetSteps() const { return steps; }

    /// Row by row, and as dark as if the strokes of the line were black.
    std::vector<float> GetPicture() const {
        std::vector<uint8_t> pixels;
        for (const auto& column : columns) {
            pixels.insert(pixels.end(), column.begin(), column.end());
        }
        const auto black = pixels.end() - static_cast<std::ptrdiff_t>(pixels.size() / 20) - 1;
        std::ranges::nth_element(pixels, black);
        const float strongest = std::max<float>(*black, 1);
        std::vector<float> picture(columns.size() * CLookLayers::Height);
        for (std::size_t x = 0; x < columns.size(); ++x) {
            for (std::size_t y = 0; y < CLookLayers::Height; ++y) {
                picture[y * columns.size() + x] = std::min(static_cast<float>(columns[x][y]) / strongest, 1.0f);
            }
        }
        return picture;
    }

private:
    VObj::CArray<std::array<uint8_t, CLookLayers::Height>> columns;
    VObj::CArray<CLookLayers::CSteps> steps;

    /// Light letters on dark ground.
    static void InvertIfLight(std::span<std::array<uint8_t, CLookLayers::Height>> word) {
        constexpr int64_t dark = 150;
        int64_t sum = 0;
        for (const auto& column : word) {
            sum = std::accumulate(column.begin(), column.end(), sum);
        }
        if (sum > dark * CLookLayers::Height * std::ssize(word)) {
            for (auto& column : word) {
                std::ranges::transform(column, column.begin(), [](uint8_t pixel) { return uint8_t(255 - pixel); });
            }
        }
    }

    void AddWord(PIX* line, float left, float right) {
        constexpr int32_t longest = 160;
        constexpr int32_t step = CLookLayers::Step;
        const int32_t first = std::max(static_cast<int32_t>(left) - 1, 0);
        const int32_t end =
            std::max(std::min({static_cast<int32_t>(right) + 2, first + longest, pixGetWidth(line)}), first);
        const int32_t begin = static_cast<int32_t>(columns.size()) / step;
        for (int32_t x = first; x < end; ++x) {
            for (int32_t y = 0; y < CLookLayers::Height; ++y) {
                const l_uint32* const row = GetRow(line, std::min(y, pixGetHeight(line) - 1));
                auto& column = y == 0 ? columns.emplace_back() : columns.back();
                column[static_cast<std::size_t>(y)] = static_cast<uint8_t>(255 - GET_DATA_BYTE(row, x));
            }
        }
        InvertIfLight(std::span(columns).subspan(static_cast<std::size_t>(begin * step)));
        steps.push_back({begin, begin + (end - first + step - 1) / step});
        columns.resize(static_cast<std::size_t>((steps.back().end + 1) * step));  // with a gap behind it
    }
};

int32_t GetPercent(float likelihood) {
    return std::clamp(static_cast<int32_t>(std::lround(100 * likelihood)), 1, 100);
}

}  // namespace

void TellLooks(std::span<CRecognizedText* const> texts, PIX* gray, const CToPage& toPage) {
    const CLookLayers* const layers = GetLayers();
    if (layers == nullptr) {
        return;
    }
    VObj::CArray<CRecognizedWord*> words;
    VObj::CArray<CLookLayers::CFeatures> features;
    VObj::CArray<std::size_t> lineEnds;
    for (CRecognizedText* const text : texts) {
        for (const TextLayout::CRecognizedLine& line : text->lines) {
            const VObj::CArray<CWordOfRow> placed = FindWords(*text, line, toPage);
            if (placed.empty()) {
                continue;
            }
            const CRowOfWords row(placed, gray);
            if (!row.GetSteps().empty()) {
                std::ranges::transform(placed, std::back_inserter(words), &CWordOfRow::word);
                std::ranges::copy(layers->FindFeatures(row.GetPicture(), row.GetSteps()), std::back_inserter(features));
                lineEnds.push_back(words.size());
            }
        }
    }
    const VObj::CArray<CLookLayers::CAnswer> answers = layers->Tell(features, lineEnds);
    for (std::size_t i = 0; i < answers.size(); ++i) {
        words[i]->look.seen = {GetPercent(answers[i].bold), GetPercent(answers[i].italic), GetPercent(answers[i].sans),
                               GetPercent(answers[i].typed)};
    }
}

}  // namespace Recognition
