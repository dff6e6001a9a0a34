#pragma once

#include <TextLayout/Letters.h>
#include <TextLayout/RecognizedText.h>

#include <algorithm>
#include <vector>

namespace TextLayout {

/// What letters are among small capitals, as those of a heading "PROFESSORS" behind its taller "P".
enum class ECapital : char { None, Tall, Small };

/// The capitals of a word, or of a part of one that a mark ends.
struct CCapitalPart {
    VObj::CArray<int32_t> places;
    /// Above the line.
    int32_t firstHeight = 0;
    /// Those of all others but for letters with accents. The first letter may be taller.
    VObj::CArray<int32_t> otherHeights;

    int32_t GetOthers() const {
        VObj::CArray<int32_t> others = otherHeights;
        const auto middle = others.begin() + std::ssize(others) / 2;
        std::ranges::nth_element(others, middle);
        return others.empty() ? firstHeight : *middle;
    }
};

constexpr bool HasAccent(char16_t letter) {
    return letter >= u'\u00C0' && letter < u'\u0250';
}

class CSmallCapitals {
public:
    explicit CSmallCapitals(const CRecognizedText& recognized) : text(recognized) {}

    /// Whether a line is a heading or a name in capitals. In a sentence these are abbreviations, whose letters may lean
    /// or be measured a little differently.
    bool IsOfCapitals(const CRecognizedLine& line) const {
        const VObj::CArray<const CRecognizedWord*> words = WordsOf(line);
        const auto isOfSmallLetters = [this](const CRecognizedWord* word) {
            return HasSmallLetter(*word) && (HasSmallLetter(*word, Alike) || CountCapitals(*word) < 2);
        };
        return 2 * std::ranges::count_if(words, isOfSmallLetters) < std::ssize(words);
    }

    /// Learns how high both kinds of capitals are in a line, if it shows both in one word.
    bool Learn(const CRecognizedLine& line) {
        for (const CRecognizedWord* const word : WordsOf(line)) {
            for (const CCapitalPart& part :
                 HasSmallLetter(*word, Alike) ? VObj::CArray<CCapitalPart>() : Measure(*word)) {
                if (HasBoth(part)) {
                    tall = part.firstHeight;
                    small = part.GetOthers();
                    return true;
                }
            }
        }
        return false;
    }

    /// The same where the taller ones stand in other words: most letters are equally low, all others equally tall, as
    /// the first one is.
    bool LearnFromWords(const CRecognizedLine& line) {
        constexpr std::size_t fewest = 8;
        VObj::CArray<int32_t> heights;
        VObj::CArray<int32_t> firstHeights;
        for (const CRecognizedWord* const word : WordsOf(line)) {
            const VObj::CArray<CCapitalPart> parts =
                HasSmallLetter(*word, Alike) ? VObj::CArray<CCapitalPart>() : Measure(*word);
            for (const CCapitalPart& part : parts) {
                heights.push_back(part.firstHeight);
                std::ranges::copy(part.otherHeights, std::back_inserter(heights));
            }
            if (!parts.empty()) {
                firstHeights.push_back(parts.front().firstHeight);
            }
        }
        if (heights.size() < fewest) {
            return false;
        }
        const int32_t first = heights.front();
        std::ranges::nth_element(heights, heights.begin() + std::ssize(heights) / 2);
        const int32_t low = heights[heights.size() / 2];
        const int32_t uneven = 1 + first / 12;
        const auto isTall = [=](int32_t height) { return std::abs(height - first) <= uneven; };
        const auto isOne = [=](int32_t height) { return isTall(height) || std::abs(height - low) <= uneven; };
        // A single word may only touch a line above it.
        if (low >= 0.88 * first || low <= 0.64 * first || std::ranges::count_if(firstHeights, isTall) < 2 ||
            !std::ranges::all_of(heights, isOne)) {
            return false;
        }
        tall = first;
        small = low;
        return true;
    }

    /// Marks the words of a line that are written so, with what stands between them.
    void Mark(const CRecognizedLine& line, int32_t from, int32_t to, std::vector<ECapital>& found) const {
        const auto at = [&](int32_t i) -> ECapital& { return found[static_cast<std::size_t>(i - from)]; };
        int32_t begin = -1;
        bool hasSmall = false;
        const auto finish = [&](int32_t end) {
            for (int32_t i = begin; begin >= 0 && hasSmall && i < end; ++i) {
                at(i) = at(i) == ECapital::None ? ECapital::Tall : at(i);
            }
            begin = -1;
            hasSmall = false;
        };
        int32_t last = 0;
        for (const CRecognizedWord* const word : WordsOf(line)) {
            if (word->begin < from || word->end > to || HasSmallLetter(*word, Low) ||
                (HasSmallLetter(*word) && !IsSmall(Measure(*word).front().GetOthers()))) {
                finish(last);
                continue;
            }
            begin = begin >= 0 ? begin : word->begin;
            last = word->end;
            for (const CCapitalPart& part : Measure(*word)) {
                for (std::size_t i = 0; i < part.places.size(); ++i) {
                    const bool isSmall = IsSmall(i == 0 ? part.firstHeight : part.GetOthers());
                    at(part.places[i]) = isSmall ? ECapital::Small : ECapital::Tall;
                    hasSmall = hasSmall || isSmall;
                }
            }
        }
        finish(last);
    }

private:
    /// Small letters that look like their capitals: some small capitals are taken for them.
    static constexpr VObj::CUnicodeStringView Alike = u"cosuvwxz";
    /// Those that are about as high as small capitals.
    static constexpr VObj::CUnicodeStringView Low = u"acemnorsuvwxz";

    const CRecognizedText& text;
    /// The heights of both kinds.
    int32_t tall = 0;
    int32_t small = 0;

    /// Those of a line below may be other capitals, which are lower still.
    bool IsSmall(int32_t height) const { return 2 * height < tall + small && 8 * height > 7 * small - 8; }
    char16_t LetterAt(int32_t i) const { return text.text[static_cast<std::size_t>(i)]; }
    const VObj::CRect& RectAt(int32_t i) const { return text.chars[static_cast<std::size_t>(i)].rect; }
    VObj::CArray<const CRecognizedWord*> WordsOf(const CRecognizedLine& line) const {
        VObj::CArray<const CRecognizedWord*> words;
        auto word = std::ranges::upper_bound(text.words, line.begin, {}, &CRecognizedWord::end);
        for (; word != text.words.end() && word->begin < line.end; ++word) {
            words.push_back(&*word);
        }
        return words;
    }
    bool HasSmallLetter(const CRecognizedWord& word, VObj::CUnicodeStringView butFor = {}) const {
        return std::any_of(text.text.begin() + word.begin, text.text.begin() + word.end, [=](char16_t letter) {
            return IsSmallLetter(letter) && butFor.find(letter) == butFor.npos;
        });
    }
    std::ptrdiff_t CountCapitals(const CRecognizedWord& word) const {
        return std::count_if(text.text.begin() + word.begin, text.text.begin() + word.end, IsCapital);
    }
    VObj::CArray<CCapitalPart> Measure(const CRecognizedWord& word) const {
        VObj::CArray<int32_t> bottoms;
        for (int32_t i = word.begin; i < word.end; ++i) {
            if (IsCapital(LetterAt(i)) || IsSmallLetter(LetterAt(i))) {
                bottoms.push_back(RectAt(i).bottom);
            }
        }
        VObj::CArray<CCapitalPart> parts;
        if (bottoms.empty()) {
            return parts;
        }
        std::ranges::nth_element(bottoms, bottoms.begin() + std::ssize(bottoms) / 2);
        const int32_t baseline = bottoms[bottoms.size() / 2];
        for (int32_t i = word.begin; i < word.end; ++i) {
            if (!IsCapital(LetterAt(i)) && !IsSmallLetter(LetterAt(i))) {
                continue;
            }
            const int32_t height = baseline - RectAt(i).top;
            if (parts.empty() || parts.back().places.back() + 1 != i) {
                parts.push_back({{}, height, {}});
            } else if (!HasAccent(LetterAt(i))) {
                parts.back().otherHeights.push_back(height);
            }
            parts.back().places.push_back(i);
        }
        return parts;
    }
    /// Whether all letters but the first are equally lower, and some would look otherwise if they were small letters.
    bool HasBoth(const CCapitalPart& part) const {
        constexpr VObj::CUnicodeStringView alike = u"COSUVWXZcosuvwxz";
        if (part.otherHeights.size() < 2 || HasAccent(LetterAt(part.places.front()))) {
            return false;
        }
        const auto [least, most] = std::ranges::minmax(part.otherHeights);
        const bool areEven = most - least <= 1 + part.firstHeight / 12;
        const bool areLower = most < 0.88 * part.firstHeight && least > 0.64 * part.firstHeight;
        return areEven && areLower && std::any_of(part.places.begin() + 1, part.places.end(), [&](int32_t i) {
                   return alike.find(LetterAt(i)) == alike.npos;
               });
    }
};

/// Told by the heights of the letters, since nearly all were read as capitals. Has a value for each character from the
/// first on, the same for marks and digits that stand among such words; empty where the lines have no small capitals.
inline std::vector<ECapital> FindSmallCapitals(const CRecognizedText& text, int32_t from, int32_t to) {
    std::vector<ECapital> found;
    CSmallCapitals capitals(text);
    const auto begin = std::ranges::upper_bound(text.lines, from, {}, &CRecognizedLine::end);
    for (auto line = begin; line != text.lines.end() && line->begin < to; ++line) {
        // The second line of a heading may have only words like "of".
        if (capitals.IsOfCapitals(*line) && (capitals.Learn(*line) || capitals.LearnFromWords(*line) ||
                                             (line != text.lines.begin() && capitals.Learn(*(line - 1))))) {
            found.resize(static_cast<std::size_t>(to - from));
            capitals.Mark(*line, from, to, found);
        }
    }
    return found;
}

}  // namespace TextLayout
