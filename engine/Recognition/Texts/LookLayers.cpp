/*
 * Judges the typeface of words from a picture of text, by running a small neural network on
 * numbers read from a file. Read checks the file against the sizes fixed here and keeps the
 * matrices in the order in which the other methods pick them by position. FindFeatures sends the
 * picture through the stroke layers, which shrink it to a single row of steps, and condenses the
 * steps of a word into its features. Tell sets these beside the means of the word's line and of
 * the page, so it needs the words of the whole page at once.
 */
#include "Recognition/Texts/LookLayers.h"

#include <algorithm>
#include <cmath>
#include <cstring>

// The file has the matrices of all layers, whose numbers are little-endian:
//
//     int32[2]  how many outputs and inputs it has
//     float[]   for each output, by how much to multiply its weights
//     float[]   what is added to each output
//     int8[]    the weights of the first output, of the second, and so on

namespace Recognition {

namespace {

/// Looks at some rows and columns of cells at a time, and goes on by some.
struct CStrokeLayer {
    std::size_t channels;
    std::size_t outputs;
    std::size_t height;
    std::size_t width;
    std::size_t down;
    std::size_t right;
    /// Empty cells above and below.
    std::size_t border;
};
// A picture of 32 rows shrinks to 16, 8, 4, 1 and 1 rows. The first two layers halve the columns,
// which makes one step of four columns. The channels of a layer have to equal the outputs of the
// one before, and a change here must agree with Height, Step, Features and the file.
constexpr CStrokeLayer StrokeLayers[] = {
    {1, 16, 3, 3, 2, 2, 1},  {16, 32, 3, 3, 2, 2, 1}, {32, 48, 3, 3, 2, 1, 1},
    {48, 64, 4, 3, 1, 1, 0}, {64, 64, 1, 3, 1, 1, 0},
};
constexpr std::size_t StrokeLayerCount = std::size(StrokeLayers);
constexpr std::size_t AnswerCount = 5;
/// Outputs and inputs of those that tell what a word is like, compare it with others, and answer.
constexpr std::array<std::size_t, 2> OtherLayers[] = {{CLookLayers::Features, CLookLayers::Features},
                                                      {CLookLayers::Features, 3 * CLookLayers::Features},
                                                      {AnswerCount, CLookLayers::Features}};
// Positions in matrices: the stroke layers take 0 to 4, so Word is 5. The order is that of
// OtherLayers.
enum EOtherLayer : std::size_t { Word = StrokeLayerCount, Among, Look };

/// The channels of a cell stand beside each other, and so do the cells of a row.
struct CCells {
    std::size_t rows = 0;
    std::size_t columns = 0;
    std::size_t channels = 0;
    std::vector<float> values;
};

constexpr std::size_t Together = 4;  // cells whose outputs are found at once
// Two vectors of eight floats. AddUp works on whole blocks, so the outputs of a stroke layer must
// be a multiple of this, as 16, 32, 48 and 64 are.
constexpr std::size_t Block = 16;    // outputs of each of them

/// Numbers that are worked on at once, wherever they lie.
using CVector = float __attribute__((vector_size(32), aligned(4), may_alias));

/// With empty cells around, and more at the right, so that whole groups of cells can be worked on.
CCells AddBorder(const CCells& cells, const CStrokeLayer& layer) {
    // One of the added columns goes to the left. A last group may begin at the last cell that
    // counts, and its three other cells then read up to 3 * right columns further, which still lie
    // in the same row.
    CCells wider{cells.rows + 2 * layer.border, cells.columns + 2 + Together * layer.right, cells.channels, {}};
    wider.values.resize(wider.rows * wider.columns * wider.channels);
    for (std::size_t y = 0; y < cells.rows; ++y) {
        std::copy_n(cells.values.data() + y * cells.columns * cells.channels, cells.columns * cells.channels,
                    wider.values.data() + ((y + layer.border) * wider.columns + 1) * cells.channels);
    }
    return wider;
}

/// Adds up what some cells beside each other see, for a block of outputs.
[[gnu::always_inline]] inline void AddUp(const CStrokeLayer& layer, const CCells& cells, const float* from,
                                         const float* weights, const float* constants, float* to) {
    constexpr std::size_t half = Block / 2;
    CVector sums[Together][2];
    for (auto& sum : sums) {
        sum[0] = *reinterpret_cast<const CVector*>(constants);
        sum[1] = *reinterpret_cast<const CVector*>(constants + half);
    }
    const std::size_t next = layer.right * layer.channels;
    for (std::size_t y = 0; y < layer.height; ++y) {
        const float* const row = from + y * cells.columns * cells.channels;
        // The part of a row that a cell sees is one unbroken run of numbers, so a single index
        // goes through its columns and channels.
        for (std::size_t i = 0; i < layer.width * layer.channels; ++i) {
            const CVector first = *reinterpret_cast<const CVector*>(weights);
            const CVector second = *reinterpret_cast<const CVector*>(weights + half);
            for (std::size_t cell = 0; cell < Together; ++cell) {
                sums[cell][0] += row[cell * next + i] * first;
                sums[cell][1] += row[cell * next + i] * second;
            }
            // The weights of one input for the layer's outputs lie together; this goes to the next
            // input but stays in the same block of outputs.
            weights += layer.outputs;
        }
    }
    for (std::size_t cell = 0; cell < Together; ++cell) {
        *reinterpret_cast<CVector*>(to + cell * Block) = sums[cell][0];
        *reinterpret_cast<CVector*>(to + cell * Block + half) = sums[cell][1];
    }
}

[[gnu::always_inline]] inline void FindCells(const CStrokeLayer& layer, const CCells& cells, const float* weights,
                                             const float* constants, CCells& found) {
    // AddUp fills four whole cells, even where the row ends sooner, so its sums go here first. Of
    // 10 columns, the group at 8 has two cells copied and two dropped.
    float sums[Together][Block];
    for (std::size_t first = 0; first < layer.outputs; first += Block) {  // the weights of a block stay at hand
        for (std::size_t y = 0; y < found.rows; ++y) {
            for (std::size_t x = 0; x < found.columns; x += Together) {
                const float* const from =
                    cells.values.data() + (y * layer.down * cells.columns + x * layer.right) * cells.channels;
                AddUp(layer, cells, from, weights + first, constants + first, &sums[0][0]);
                for (std::size_t cell = 0; cell < std::min(Together, found.columns - x); ++cell) {
                    float* const to = found.values.data() + (y * found.columns + x + cell) * layer.outputs + first;
                    std::ranges::transform(sums[cell], to, [](float sum) { return std::max(sum, 0.0f); });
                }
            }
        }
    }
}

#ifdef __x86_64__
/// The same, several times as fast, on all but old processors.
[[gnu::target("avx2,fma")]] void FindCellsFast(const CStrokeLayer& layer, const CCells& cells, const float* weights,
                                               const float* constants, CCells& found) {
    // Being always inlined, FindCells and AddUp are compiled again here with the wider
    // instructions. Without that attribute they could stay calls to the plain code.
    FindCells(layer, cells, weights, constants, found);
}
#endif

CCells Apply(const CStrokeLayer& layer, const CCells& cells, const float* weights, const float* constants) {
    const CCells wider = AddBorder(cells, layer);
    // The columns are counted without the spare ones at the right, which would otherwise give
    // cells of their own: 8 columns give (8 + 2 - 3) / 2 + 1 = 4.
    CCells found{(wider.rows - layer.height) / layer.down + 1,
                 (cells.columns + 2 - layer.width) / layer.right + 1,
                 layer.outputs,
                 {}};
    found.values.resize(found.rows * found.columns * found.channels);
#ifdef __x86_64__
    // Asked once and then kept. Both are needed, as FindCellsFast may use either and would fail on
    // a processor without them.
    static const bool isFast = __builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma");
    if (isFast) {
        FindCellsFast(layer, wider, weights, constants, found);
        return found;
    }
#endif
    FindCells(layer, wider, weights, constants, found);
    return found;
}

// Turns any sum into a share: 0 gives 0.5, and 2 about 0.88.
float GetLikelihood(float sum) {
    return 1 / (1 + std::exp(-sum));
}

}  // namespace

VObj::COptional<CLookLayers> CLookLayers::Read(std::span<const char> file) {
    CLookLayers layers;
    // Takes the next bytes off the front of the file, or nothing if too few are left. The calls
    // below must therefore keep the order of the file.
    const auto take = [&](void* to, std::size_t size) {
        if (file.size() < size) {
            return false;
        }
        std::memcpy(to, file.data(), size);
        file = file.subspan(size);
        return true;
    };
    for (std::size_t i = 0; i < StrokeLayerCount + std::size(OtherLayers); ++i) {
        const auto [outputs, inputs] =
            i < StrokeLayerCount ? std::array{StrokeLayers[i].outputs,
                                              StrokeLayers[i].height * StrokeLayers[i].width * StrokeLayers[i].channels}
                                 : OtherLayers[i - StrokeLayerCount];
        // Room is made by the sizes known here; those in the file are merely compared with them.
        std::array<int32_t, 2> size{};
        std::vector<float> scales(outputs);
        std::vector<int8_t> weights(outputs * inputs);
        CMatrix matrix{outputs, inputs, std::vector<float>(outputs * inputs), std::vector<float>(outputs)};
        if (!take(size.data(), sizeof size) || size[0] != static_cast<int32_t>(outputs) ||
            size[1] != static_cast<int32_t>(inputs) || !take(scales.data(), outputs * sizeof(float)) ||
            !take(matrix.constants.data(), outputs * sizeof(float)) || !take(weights.data(), weights.size())) {
            return std::nullopt;
        }
        for (std::size_t output = 0; output < outputs; ++output) {
            for (std::size_t input = 0; input < inputs; ++input) {
                // Turns the matrix around, so that the weights of one input lie together, as AddUp
                // and Multiply go through them. In the first layer, with 16 outputs and 9 inputs,
                // the weight of output 2 and input 5 moves from 23 to 82.
                matrix.weights[input * outputs + output] = scales[output] * weights[output * inputs + input];
            }
        }
        layers.matrices.push_back(std::move(matrix));
    }
    return layers;
}

/// What the last layers make of some numbers.
static std::vector<float> Multiply(const auto& matrix, std::span<const float> inputs) {
    // The matrix is passed as auto because CMatrix is private and can't be named outside the
    // class.
    std::vector<float> sums = matrix.constants;
    for (std::size_t input = 0; input < inputs.size(); ++input) {
        const float* const weights = matrix.weights.data() + input * matrix.outputs;
        for (std::size_t output = 0; output < sums.size(); ++output) {
            sums[output] += inputs[input] * weights[output];
        }
    }
    return sums;
}

// The same cut as FindCells makes. The sums of Look go without it, since a negative one stands for
// a likelihood below one half.
static void DropNegative(std::vector<float>& sums) {
    std::ranges::for_each(sums, [](float& sum) { sum = std::max(sum, 0.0f); });
}

VObj::CArray<CLookLayers::CFeatures> CLookLayers::FindFeatures(std::span<const float> picture,
                                                               std::span<const CSteps> words) const {
    CCells cells{Height, picture.size() / Height, 1, {picture.begin(), picture.end()}};
    for (std::size_t i = 0; i < StrokeLayerCount; ++i) {
        cells = Apply(StrokeLayers[i], cells, matrices[i].weights.data(), matrices[i].constants.data());
    }
    VObj::CArray<CFeatures> found;
    for (const CSteps& word : words) {
        std::vector<float> mean(cells.channels);
        for (int32_t step = word.begin; step < word.end; ++step) {
            // One row is left by now, so a step's number is enough to find its channels. Its
            // values depend on up to 31 columns of the picture, from 15 before column 4 * step to
            // 15 behind it, and so on neighbouring words, too.
            const float* const values = cells.values.data() + static_cast<std::size_t>(step) * cells.channels;
            for (std::size_t i = 0; i < mean.size(); ++i) {
                // A word without steps never gets here, and its mean stays zero.
                mean[i] += values[i] / static_cast<float>(word.end - word.begin);
            }
        }
        std::vector<float> features = Multiply(matrices[Word], mean);
        DropNegative(features);
        std::ranges::copy(features, found.emplace_back().begin());
    }
    return found;
}

static CLookLayers::CFeatures GetMean(std::span<const CLookLayers::CFeatures> words) {
    CLookLayers::CFeatures mean{};
    for (const CLookLayers::CFeatures& word : words) {
        for (std::size_t i = 0; i < mean.size(); ++i) {
            mean[i] += word[i] / static_cast<float>(words.size());
        }
    }
    return mean;
}

VObj::CArray<CLookLayers::CAnswer> CLookLayers::Tell(std::span<const CFeatures> words,
                                                     std::span<const std::size_t> lineEnds) const {
    const CFeatures page = GetMean(words);
    VObj::CArray<CAnswer> answers;
    for (const std::size_t end : lineEnds) {
        // The words answered so far tell where the line begins: with ends 3 and 5, the second line
        // has words 3 and 4. The ends must not fall or go beyond the words, and words behind the
        // last end get no answer. The mean has to be taken before answers grows.
        const CFeatures line = GetMean(words.subspan(answers.size(), end - answers.size()));
        while (answers.size() < end) {
            answers.push_back(Tell(words[answers.size()], line, page));
        }
    }
    return answers;
}

CLookLayers::CAnswer CLookLayers::Tell(const CFeatures& word, const CFeatures& line, const CFeatures& page) const {
    std::vector<float> all;
    // This order is part of what the matrix expects: inputs 0 to 63 are the word's, the next 64
    // the line's and the last 64 the page's.
    for (const CFeatures* const each : {&word, &line, &page}) {
        all.insert(all.end(), each->begin(), each->end());
    }
    std::vector<float> compared = Multiply(matrices[Among], all);
    DropNegative(compared);
    const std::vector<float> sums = Multiply(matrices[Look], compared);
    // Bold and italic are judged independently, but the three faces share a total of 1. With equal
    // sums, each has a third. The share of the first isn't returned; it is what sans and typed
    // leave.
    const float faces = std::exp(sums[2]) + std::exp(sums[3]) + std::exp(sums[4]);
    return {GetLikelihood(sums[0]), GetLikelihood(sums[1]), std::exp(sums[3]) / faces, std::exp(sums[4]) / faces};
}

}  // namespace Recognition
