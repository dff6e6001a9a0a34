#pragma once

#include "Synthesis/LetterClasses.h"

namespace Synthesis {

/// Calls `work(text, word, begin, end)` with each word that was read, and where it stands in the paragraph.
template <class Function>
void ForEachWord(const TextLayout::CParagraph& paragraph, Function&& work) {
    for (const auto& run : paragraph.places.GetRuns()) {
        if (run.value.text == nullptr) {
            continue;
        }
        const TextLayout::CRecognizedText& text = *run.value.text;
        const int32_t from = run.value.position;
        const int32_t to = from + run.end - run.begin;
        auto word = std::ranges::upper_bound(text.words, from, {}, &TextLayout::CRecognizedWord::end);
        for (; word != text.words.end() && word->begin < to; ++word) {
            work(text, *word, run.begin + std::max(word->begin, from) - from,
                 run.begin + std::min(word->end, to) - from);
        }
    }
}

/// Which letters of a paragraph are bold and italic, word by word.
struct CWordLooks {
    std::vector<char> isBold;
    std::vector<char> isItalic;

    /// Up to where letters look like the one at the beginning.
    int32_t FindEnd(int32_t begin, int32_t limit) const;
};

/// Against the document's ordinary strokes, and sooner bold below a paragraph that begins so. The page's scale belongs
/// to the facts.
CWordLooks FindWordLooks(const TextLayout::CParagraph& paragraph, const CParagraphFacts& facts,
                         const CLetterClasses& classes, int32_t letterClass, double scale, bool isAfterBold);

enum class ELevel : char { OnLine, Raised, Lowered };

/// Which characters are small numbers above their line, as the signs of footnotes are, or below it.
std::vector<ELevel> FindShiftedNumbers(const TextLayout::CParagraph& paragraph);
/// The same of all characters, where a file tells how large each is. The scale is the page's.
std::vector<ELevel> FindShiftedLetters(const TextLayout::CParagraph& paragraph, double scale);
/// The same on scans, where one sees how large each is.
std::vector<ELevel> FindShiftedInk(const TextLayout::CParagraph& paragraph);

}  // namespace Synthesis
