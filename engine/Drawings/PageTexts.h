#pragma once

#include "Drawings/Places.h"

#include <cstdint>
#include <vector>

namespace Drawings {

/// The texts of a page, and which of them could be labels of a drawing: short ones, of a few lines.
class CPageTexts {
public:
    /// Both must live as long as this does.
    CPageTexts(const std::vector<CPlace>& pageWords, CEffort& pageEffort);

    /// Lines of one size below each other.
    struct CText {
        CPlace place;
        double lineHeight = 0;
        int32_t lineCount = 1;
        double room = 0;  ///< Between the last two lines.
    };
    const std::vector<CPlace>& GetWords() const { return words; }
    const std::vector<CPlace>& GetLines() const { return lines; }
    const std::vector<CText>& GetTexts() const { return texts; }

    std::vector<CPlace> GetWords(const CPlace& place) const;
    /// Whether more stands there than labels: two long lines below each other, or the last of a text below a very long
    /// one, or the rows of a table.
    bool HoldText(const CPlace& place) const;
    bool AreLabels(const CPlace& place) const;
    /// Whether a text there beside the drawing is too large for a label of that, as a name beside a logo is.
    bool HaveTitle(const CPlace& place, const CPlace& drawing) const;
    /// Whether a text there beside or below the drawing is larger than any label.
    bool HaveHeadline(const CPlace& place, const CPlace& drawing) const;
    /// Whether a tiny mark stands before a text outside the drawing, as before the items of a list.
    bool IsBullet(const CPlace& mark, const CPlace& drawing) const;
    /// Whether a line of text goes on beyond the left or right side of a drawing, with no more room there than between
    /// two words.
    bool RunsOverEdge(const CPlace& line, const CPlace& drawing) const;
    /// How often several texts stand side by side, but for those that run upwards, as below a chart.
    std::ptrdiff_t CountRows(const CPlace& place) const;

    static constexpr int32_t MostLines = 3;     ///< Of a label.
    static constexpr double NarrowLabel = 4;    ///< Times the height of a line; the numbers of a scale have more lines.
    static constexpr double LargestLabel = 26;  ///< The height of its lines, in points.
    static constexpr double LongestLabel = 14;  ///< Times the height of a line.

private:
    static bool AreLong(const std::vector<CPlace>& inside);
    static bool AreRows(const std::vector<CPlace>& inside);
    bool RunsOver(const CPlace& line, double edge) const;

    const std::vector<CPlace>& words;
    CEffort& effort;
    const std::vector<CPlace> lines;
    const std::vector<CText> texts;
    /// The indices of the words in the order of their middles.
    std::vector<std::size_t> fromTop;

    double GetMiddle(std::size_t word) const { return (words[word].top + words[word].bottom) / 2; }
};

}  // namespace Drawings
