#pragma once

#include <VObj/Base/Values.h>

#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace Recognition {

/// Of a network that tells what words look like, see tools/letters/looks.py, which trains it.
class CLookLayers {
public:
    static constexpr int32_t Height = 32;
    /// How many columns become one step.
    static constexpr int32_t Step = 4;
    static constexpr std::size_t Features = 64;

    /// What strokes tell of a word.
    using CFeatures = std::array<float, Features>;
    /// How likely something is, from 0 to 1.
    struct CAnswer {
        float bold = 0;
        float italic = 0;
        float sans = 0;
        float typed = 0;
    };
    struct CSteps {
        int32_t begin = 0;
        int32_t end = 0;
    };

    /// Empty for a file that isn't one.
    static VObj::COptional<CLookLayers> Read(std::span<const char> file);

    /// Told the rows of a picture, one after the other, 0 to 1 for ink, and where its words stand. Its width is a
    /// number of whole steps.
    VObj::CArray<CFeatures> FindFeatures(std::span<const float> picture, std::span<const CSteps> words) const;
    /// Told all words of a page, and after how many of them each line ends.
    VObj::CArray<CAnswer> Tell(std::span<const CFeatures> words, std::span<const std::size_t> lineEnds) const;

private:
    struct CMatrix {
        std::size_t outputs = 0;
        std::size_t inputs = 0;
        /// For each input, by how much to multiply it for each output.
        std::vector<float> weights;
        /// What is added to each output.
        std::vector<float> constants;
    };
    std::vector<CMatrix> matrices;

    CAnswer Tell(const CFeatures& word, const CFeatures& line, const CFeatures& page) const;
};

}  // namespace Recognition
