/*
 * Finds words that two texts of a page have both read, and takes the lines that consist mostly of
 * them out of the text with the weaker claim. All words are placed and compared before any text
 * changes, so the outcome doesn't hang on which text is rebuilt first. The offsets of a word hold
 * only until its own text is replaced.
 */
#include "Recognition/Texts/LinesReadTwice.h"

#include "Recognition/Texts/ReadText.h"

#include <algorithm>

namespace Recognition {

namespace {

struct CPlacedWord {
    /// Among the texts.
    std::size_t text = 0;
    /// Where it begins in its text.
    int32_t begin = 0;
    int32_t length = 0;
    VObj::CRect rect;
    /// How much of it lies in the region of its text.
    int64_t inside = 0;
};

VObj::CArray<CPlacedWord> GetWords(std::span<const CTextOfRegion> texts) {
    VObj::CArray<CPlacedWord> words;
    for (std::size_t i = 0; i < texts.size(); ++i) {
        const TextLayout::CRecognizedText& text = *texts[i].text;
        for (const TextLayout::CRecognizedWord& word : text.words) {
            VObj::CRect rect;
            for (auto letter = static_cast<std::size_t>(word.begin); letter < static_cast<std::size_t>(word.end);
                 ++letter) {
                const VObj::CRect& own = text.chars[letter].rect;
                // The first box replaces the empty rectangle; the others widen it.
                rect = rect.IsEmpty() ? own : Joined(rect, own);
            }
            words.push_back({i, word.begin, word.end - word.begin, rect, texts[i].region->GetCommonArea(rect)});
        }
    }
    return words;
}

/// Whether another text has read the same ink, and holds more of it, or stands before this one.
bool BelongsToOther(const CPlacedWord& word, const VObj::CArray<CPlacedWord>& words) {
    // The boxes must cover each other both ways, so a short word within a much larger box isn't
    // taken for the same. Of such a pair, exactly one word gives way: the one with 300 inside its
    // region to that with 500, and at a tie the one of the later text.
    return std::ranges::any_of(words, [&](const CPlacedWord& other) {
        return other.text != word.text && CoversMost(other.rect, word.rect) && CoversMost(word.rect, other.rect) &&
               (other.inside > word.inside || (other.inside == word.inside && other.text < word.text));
    });
}

}  // namespace

void DropLinesReadTwice(std::span<const CTextOfRegion> texts) {
    const VObj::CArray<CPlacedWord> words = GetWords(texts);
    VObj::CArray<CPlacedWord> doubled;
    std::ranges::copy_if(words, std::back_inserter(doubled),
                         [&](const CPlacedWord& word) { return BelongsToOther(word, words); });
    for (std::size_t i = 0; i < texts.size(); ++i) {
        TextLayout::CRecognizedText& text = *texts[i].text;
        const auto isDoubled = [&](const TextLayout::CRecognizedLine& line) {
            int32_t length = 0;
            for (const CPlacedWord& word : doubled) {
                length += word.text == i && word.begin >= line.begin && word.begin < line.end ? word.length : 0;
            }
            // Only a line that is doubled by more than three quarters goes: of 20 letters, blanks
            // included, 16 must be doubled (64 > 60), and 15 aren't enough. An empty line stays.
            return length * 4 > (line.end - line.begin) * 3;
        };
        if (std::ranges::any_of(text.lines, isDoubled)) {
            TextLayout::CRecognizedText rest;
            for (const TextLayout::CRecognizedLine& line : text.lines) {
                if (!isDoubled(line)) {
                    AddLine(text, line, rest);
                }
            }
            // Not before all lines are copied, as `line` and `isDoubled` use the offsets of the
            // old text.
            text = std::move(rest);
        }
    }
}

}  // namespace Recognition
