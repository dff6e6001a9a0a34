#pragma once

#include "Text/SmallCapitals.h"

#include <TextLayout/Amounts.h>
#include <TextLayout/RecognizedText.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <span>

/// What the letters of recognised lines look like: their size, weight, slant and kind of face. All of it comes from the
/// places of the letters, and from what was measured of each word while it was read.
namespace TextLayout {

enum class EFace { Serif, Sans, Monospaced };

/// The heights of a face's letters, against its size, as they come out of a scan.
struct CFaceMeasures {
    double small;
    double tall;
};
/// Of the faces that texts are set in afterwards, so that letters are as high as they were.
constexpr CFaceMeasures MeasuresOf(EFace face) {
    return face == EFace::Serif  ? CFaceMeasures{0.455, 0.668}
           : face == EFace::Sans ? CFaceMeasures{0.53, 0.72}
                                 : CFaceMeasures{0.43, 0.60};
}

/// How far italic letters lean at least, in degrees.
constexpr int32_t LeastSlant = 5;

/// The weight of letters, see `CLook::GetWeight`, that those of ordinary faces don't exceed.
constexpr double HeaviestOrdinary = 0.15;

struct CLetterHeights {
    double small = 0;
    double tall = 0;
    /// From letter to letter.
    double step = 0;

    /// That of tall letters, or what it would be where there are none.
    double GetTall() const { return tall != 0 ? tall : small * 1.45; }
    /// That of the face's letters of these heights. A letter whose place was not found is too high rather than too low.
    double GetSize(EFace face) const {
        const CFaceMeasures measures = MeasuresOf(face);
        const double bySmall = small / measures.small;
        const double byTall = tall / measures.tall;
        const double byHeight = small == 0 ? byTall : tall == 0 ? bySmall : std::min(bySmall, byTall);
        return face == EFace::Monospaced && step != 0 ? std::min(step / 0.6, byHeight * 1.3) : byHeight;
    }
};

template <class Value>
Value MedianOf(VObj::CArray<Value> values) {
    if (values.empty()) {
        return {};
    }
    const auto middle = values.begin() + std::ssize(values) / 2;
    std::ranges::nth_element(values, middle);
    return *middle;
}

/// The mean of the half that lies in the middle, since pixels are large against small letters; 0 without any.
inline double MiddleOf(VObj::CArray<int32_t> values) {
    std::ranges::sort(values);
    const std::span middle = std::span(values).subspan(values.size() / 4, values.size() - values.size() / 4 * 2);
    return middle.empty() ? 0 : std::accumulate(middle.begin(), middle.end(), 0.0) / static_cast<double>(middle.size());
}

/// Chinese, Japanese and Korean ones, which fill squares.
constexpr bool IsSquareLetter(char16_t letter) {
    return (letter >= u'\u2E80' && letter < u'\u3000') || (letter >= u'\u3040' && letter < u'\uA4D0') ||
           (letter >= u'\uAC00' && letter < u'\uD7B0') || (letter >= u'\uF900' && letter < u'\uFB00');
}

/// How high small capitals are against others.
constexpr double ShareOfSmallCapitals = 0.78;

/// Letters are spread that stand farther apart than so many heights of tall ones: typewriters leave them less room.
constexpr double LeastSpread = 1.12;

/// Whose upright strokes end on the line, on serifs if their face has any.
inline constexpr VObj::CUnicodeStringView LettersWithFeet = u"fhilmnrFHIPTY";

/// What is neither a letter nor a digit, and says nothing of their height.
constexpr bool IsMark(char16_t letter) {
    return letter < u'0' || (letter > u'9' && letter < u'A') || (letter > u'Z' && letter < u'a') ||
           (letter > u'z' && letter < u'\u00C0') || (letter >= u'\u2000' && letter < u'\u2E80') ||
           (letter >= u'\u3000' && letter < u'\u3040') || letter >= u'\uFF00';
}

/// Where the room of a letter ends: full-width commas and points stand in a corner of their square.
inline int32_t GetRoomEnd(char16_t letter, const VObj::CRect& rect, double size) {
    constexpr VObj::CUnicodeStringView marks = u"\u3001\u3002\uFF0C\uFF0E";
    return marks.find(letter) != marks.npos ? std::max(rect.right, rect.left + static_cast<int32_t>(0.9 * size))
                                            : rect.right;
}

inline bool IsMostlyRightToLeft(VObj::CUnicodeStringView text) {
    int64_t balance = 0;
    for (const char16_t unit : text) {
        const bool isToLeft = (unit >= u'\u0590' && unit < u'\u0900') || (unit >= u'\uFB1D' && unit < u'\uFF00');
        balance += isToLeft ? 1 : unit >= u'A' ? -1 : 0;
    }
    return balance > 0;
}

/// How many words of a line stand behind the last gap such as rows of tables have; 0 without one. Stretched lines have
/// gaps, too, but no narrow ones beside them, and one behind a number says nothing. An amount stands in a column of its
/// own behind any gap that is wider than a few blanks: all those in a row of figures are.
inline int32_t CountWordsBehindGap(const CRecognizedText& text, int32_t begin, int32_t end, double size) {
    constexpr int32_t longestNumber = 4;
    struct CGap {
        int32_t width = 0;
        bool isBeforeAmount = false;
    };
    VObj::CArray<CGap> gaps;
    for (int32_t i = begin + 1; i + 1 < end; ++i) {
        const auto at = static_cast<std::size_t>(i);
        if (text.text[at] == u' ' && (!gaps.empty() || i - begin > longestNumber)) {
            const auto next = VObj::CUnicodeStringView(text.text).substr(at + 1, static_cast<std::size_t>(end - i - 1));
            gaps.push_back({text.chars[at + 1].rect.left - text.chars[at - 1].rect.right,
                            HasAmount(next.substr(0, next.find(u' ')))});
        }
    }
    const int32_t narrowest = gaps.empty() ? 0 : std::ranges::min(gaps, {}, &CGap::width).width;
    const auto last = std::find_if(gaps.rbegin(), gaps.rend(), [&](const CGap& gap) {
        return gap.width > 4 * size || (gap.width > 2 * size && gap.width > 3 * narrowest) ||
               (gap.isBeforeAmount && gap.width > (gap.width > 2.5 * narrowest ? 0.8 : 1.5) * size);
    });
    return last != gaps.rend() ? static_cast<int32_t>(last - gaps.rbegin()) + 1 : 0;
}

/// How many letters of a word have upright strokes, as far as their script is known: only these tell whether it leans.
inline int32_t CountUprights(VObj::CUnicodeStringView word) {
    constexpr VObj::CUnicodeStringView uprights = u"bdfhijklmnpqrtuBDEFHIKLMNPRTU1";
    return static_cast<int32_t>(std::ranges::count_if(word, [&](char16_t letter) {
        return uprights.find(letter) != uprights.npos || (letter >= u'\u00C0' && !IsMark(letter));
    }));
}

/// That of a word's letters, as far as their script has slanted ones. Only with upright strokes can they lean as
/// far as those of "7" and "A" do, none as far as a slash, and a single letter says nothing.
inline int32_t GetSlant(const CRecognizedText& text, const CRecognizedWord& word) {
    constexpr int32_t furthest = 16;
    const auto letters = VObj::CUnicodeStringView(text.text).substr(static_cast<std::size_t>(word.begin),
                                                                    static_cast<std::size_t>(word.end - word.begin));
    const bool canSlant = letters.size() > 1 && letters[0] < u'\u0590';
    const bool canLeanFurther = CountUprights(letters) > 1 && letters.find(u'/') == letters.npos;
    return canSlant && (word.look.slant <= furthest || canLeanFurther) ? word.look.slant : 0;
}

/// The height that a word takes on the page, in pixels.
inline int32_t GetHeight(const CRecognizedText& text, const CRecognizedWord& word) {
    int32_t top = INT32_MAX;
    int32_t bottom = INT32_MIN;
    for (int32_t i = word.begin; i < word.end; ++i) {
        const VObj::CRect& rect = text.chars[static_cast<std::size_t>(i)].rect;
        top = std::min(top, rect.top);
        bottom = std::max(bottom, rect.bottom);
    }
    return word.begin < word.end ? bottom - top : 0;
}

/// How thick the upright strokes of a word are, in pixels, or would be in letters: those of figures are thinner.
/// Printers and scanners make all a little thicker. 0 when nobody has measured it.
inline double GetStroke(const CRecognizedText& text, const CRecognizedWord& word) {
    constexpr double ofFigures = 0.95;
    constexpr double spread = 0.5;
    const bool hasLetter = std::any_of(text.text.begin() + word.begin, text.text.begin() + word.end, IsLetter);
    const double stroke = word.look.stem / 1000.0 * GetHeight(text, word) / (hasLetter ? 1 : ofFigures);
    return std::max(stroke - spread, stroke / 2);
}

/// Gathers what some characters of a recognised text look like.
class CLook {
public:
    void Add(const CRecognizedText& text, int32_t from, int32_t to) {
        auto word = std::ranges::upper_bound(text.words, from, {}, &CRecognizedWord::end);
        const std::vector<ECapital> capitals = FindSmallCapitals(text, from, to);
        const auto isSmall = [&](int32_t i) {
            return !capitals.empty() && capitals[static_cast<std::size_t>(i - from)] == ECapital::Small;
        };
        for (; word != text.words.end() && word->begin < to; ++word) {
            AddWord(text, *word, std::max(word->begin, from), std::min(word->end, to), isSmall);
        }
    }

    int32_t GetLetterCount() const { return letterCount; }
    int32_t GetBaseline() const { return MedianOf(bottoms); }

    /// Letters that all take the same room stand at equal distances, and wide ones. In Cyrillic and Greek texts others
    /// nearly do, but for the wide ones. Of the others, those with serifs stand on wide feet. Without serifs, only
    /// typewriters have a wide "i". Where nobody has measured feet, small "i" and "l" are as wide as their serifs, or
    /// else as their strokes, which are wider in bold letters. Some faces without serifs bend the foot of "l", but none
    /// that of "i".
    VObj::COptional<EFace> FindFace() const {
        const CLetterHeights heights = GetHeights();
        if (HavePitch() && (heights.step > 0.72 * heights.GetTall() || AreLettersFull())) {
            return EFace::Monospaced;
        }
        if (!feet.empty()) {
            constexpr int32_t widestStroke = 120;
            const double lean = std::tan(GetSlant() * std::numbers::pi / 180);  // which makes narrow letters wider
            const bool areNarrowWide =
                narrowWidths.size() > 1 && MedianOf(narrowWidths) > (0.3 + lean) * heights.GetTall();
            return MedianOf(feet) >= widestStroke ? EFace::Serif
                   : areNarrowWide                ? EFace::Monospaced
                   : MayBeMonospaced()            ? VObj::COptional<EFace>()
                                                  : EFace::Sans;
        }
        const VObj::CArray<int32_t> narrow = FindNarrowWidths(narrowWidths);
        const VObj::CArray<int32_t> ofI = FindNarrowWidths(smallIWidths);
        const double widestStroke = (GetWeight() > HeaviestOrdinary ? 0.36 : 0.31) * MedianOf(smallHeights);
        const int32_t width = ofI.empty() ? MedianOf(narrow) : std::min(MedianOf(narrow), MedianOf(ofI));
        return narrow.empty() ? VObj::COptional<EFace>() : width < widestStroke ? EFace::Sans : EFace::Serif;
    }
    /// Whether all letters seem to take the same room. A few do in any face.
    bool HavePitch() const {
        const CLetterHeights heights = GetHeights();
        const bool areSpread = heights.step > LeastSpread * heights.GetTall();  // titles look more even then
        return !areSpread && steps.size() >= 8 && GetSpread(steps) < 0.1 && MedianOf(wideSteps) < 1.08 * heights.step;
    }
    /// How many letters tell the face that was found from others. One on its feet tells as much as several narrow ones.
    int32_t CountTellingLetters(VObj::COptional<EFace> found) const {
        constexpr double leastHeight = 11.5;  // where pixels show serifs
        const std::size_t count = found == EFace::Monospaced ? narrowWidths.size() + wideSteps.size()
                                  : !feet.empty()            ? 3 * feet.size()
                                                             : FindNarrowWidths(narrowWidths).size();
        const bool isHardlySeen = found == EFace::Sans && GetHeights().GetTall() < leastHeight;
        return isHardlySeen ? std::min(static_cast<int32_t>(count), 3) : static_cast<int32_t>(count);
    }

    /// Of letters like "x" and of all that are higher, in pixels; 0 where there are none. Letters of other scripts
    /// count as capitals of their size. Digits that are hardly higher than "x" are those of a face with low ones.
    CLetterHeights GetHeights() const {
        const double small = GetSmall();
        const double digits = MiddleOf(digitHeights);
        if (HasOthersPlaces(small)) {
            return {0, static_cast<double>(std::ranges::max(digitHeights)), MedianOf(steps)};
        }
        const double tall = HasTall()                    ? MiddleOf(tallHeights)
                            : digits > 1.25 * small      ? digits
                            : !smallHeights.empty()      ? 0
                            : !descendingHeights.empty() ? MiddleOf(descendingHeights)
                                                         : MiddleOf(smallCapitalHeights) / ShareOfSmallCapitals;
        return {small, tall, MedianOf(steps)};
    }

    /// Whether small letters seem as high as tall ones: those of digital pages all reach from the highest to the lowest
    /// place of their font.
    bool AreLettersFull() const {
        const CLetterHeights heights = GetHeights();
        return heights.small != 0 && heights.small > 0.95 * heights.tall;
    }

    /// See `TextLayout::GetStroke`. The few letters of the shortest words don't tell it.
    double GetStroke() const { return stems.size() >= 3 ? MedianOf(stems) : 0; }
    /// How much the strokes of half of the letters differ, against the usual one; 0 for a few letters.
    double GetStrokeSpread() const { return stems.size() >= 40 ? GetSpread(stems) : 0; }
    /// The width of upright strokes against the height of tall letters, 0 when nobody has measured it: 0.08 to 0.14 in
    /// ordinary faces, 0.16 to 0.22 in bold ones.
    double GetWeight() const {
        const CLetterHeights heights{MiddleOf(smallHeights), HasTall() ? MiddleOf(tallHeights) : 0};
        const double height = heights.GetTall();
        return height != 0 ? GetStroke() / height : 0;
    }
    /// Two letters may be anything: the strokes of "W" lean, too.
    int32_t GetSlant() const { return slants.size() >= 3 ? MedianOf(slants) : 0; }
    /// How many letters tell whether they lean, and how many of these do so a little, as no letters were set.
    int32_t CountTellingSlant() const { return static_cast<int32_t>(slants.size()); }
    int32_t CountHardlySlanted() const {
        return static_cast<int32_t>(
            std::ranges::count_if(slants, [](int32_t slant) { return slant > 0 && slant < LeastSlant; }));
    }

private:
    int32_t letterCount = 0;
    VObj::CArray<int32_t> bottoms;
    VObj::CArray<int32_t> smallHeights;
    VObj::CArray<int32_t> tallHeights;
    /// They say nothing of a text that has others.
    VObj::CArray<int32_t> smallCapitalHeights;
    /// Some faces have low ones.
    VObj::CArray<int32_t> digitHeights;
    /// As high as capitals, but lower down.
    VObj::CArray<int32_t> descendingHeights;
    VObj::CArray<int32_t> narrowWidths;
    VObj::CArray<int32_t> smallIWidths;
    VObj::CArray<int32_t> feet;
    /// From the middle of one letter to the next.
    VObj::CArray<double> steps;
    /// To and from letters that are wide in most faces.
    VObj::CArray<double> wideSteps;
    // One for each letter of a word, so that long words count more.
    VObj::CArray<double> stems;
    VObj::CArray<int32_t> slants;

    /// A few capitals stand at nearly equal distances in any face.
    bool MayBeMonospaced() const {
        constexpr int32_t few = 40;
        return letterCount < few && narrowWidths.size() < 2 &&
               (steps.empty() || (GetSpread(steps) < 0.2 && MedianOf(steps) > 0.72 * GetHeights().GetTall()));
    }
    /// Those that seem lower than small letters were cut.
    bool HasTall() const { return !tallHeights.empty() && MiddleOf(tallHeights) > 0.9 * GetSmall(); }
    /// Whether all letters seem higher than any digit, as when a word touches the dashes below it. Raised digits are
    /// lower still.
    bool HasOthersPlaces(double small) const {
        const int32_t tall = MedianOf(tallHeights);
        const int32_t digits = digitHeights.size() > 2 ? std::ranges::max(digitHeights) : 0;
        return 5 * tall > 6 * digits && 2 * tall <= 3 * digits && (small == 0 || 20 * small > 19 * tall);
    }
    /// Without small letters that seem higher than tall ones, unless all do: they have the places of others.
    double GetSmall() const {
        const double small = MiddleOf(smallHeights);
        const double tall = MiddleOf(tallHeights);
        VObj::CArray<int32_t> lower = smallHeights;
        std::erase_if(lower, [=](int32_t height) { return height > tall; });
        return small > tall && !lower.empty() ? MiddleOf(std::move(lower)) : small;
    }
    /// How much half of the values differ, against their middle.
    static double GetSpread(VObj::CArray<double> values) {
        std::ranges::sort(values);
        const auto at = [&](std::size_t part) { return values[values.size() * part / 8]; };
        return at(4) > 0 ? (at(6) - at(2)) / at(4) : 1;
    }
    /// Without those of letters that touch the next one.
    VObj::CArray<int32_t> FindNarrowWidths(VObj::CArray<int32_t> widths) const {
        std::erase_if(widths, [height = MedianOf(smallHeights)](int32_t width) { return width * 4 > height * 3; });
        return widths;
    }
    static bool IsOneOf(char16_t letter, VObj::CUnicodeStringView letters) {
        return letters.find(letter) != letters.npos;
    }
    /// How high capitals are of the same size as a letter.
    static int32_t AsCapital(char16_t letter, int32_t height) {
        const bool isHebrew = letter >= u'\u0590' && letter < u'\u0600';
        return IsSquareLetter(letter) ? height * 3 / 4 : isHebrew ? height * 5 / 4 : height;
    }

    static bool IsInF(const CRecognizedText& text, int32_t begin, int32_t index) {
        const VObj::CRect& rect = text.chars[static_cast<std::size_t>(index)].rect;
        while (index > begin && text.text[static_cast<std::size_t>(index)] != u'f' &&
               text.chars[static_cast<std::size_t>(index) - 1].rect.top == rect.top &&
               text.chars[static_cast<std::size_t>(index) - 1].rect.bottom == rect.bottom) {
            --index;
        }
        return text.text[static_cast<std::size_t>(index)] == u'f';
    }
    /// Whether a letter was not told apart from one beside it that reaches below the line, unlike others of its word:
    /// those of digital pages all have one height.
    static bool IsInDescending(const CRecognizedText& text, const CRecognizedWord& word, int32_t index) {
        const VObj::CRect& rect = text.chars[static_cast<std::size_t>(index)].rect;
        const auto isAlike = [&](int32_t i) {
            const VObj::CRect& other = text.chars[static_cast<std::size_t>(i)].rect;
            return other.top == rect.top && other.bottom == rect.bottom;
        };
        int32_t begin = index;
        int32_t end = index + 1;
        while (begin > word.begin && isAlike(begin - 1)) {
            --begin;
        }
        while (end < word.end && isAlike(end)) {
            ++end;
        }
        return end - begin < word.end - word.begin &&
               std::any_of(text.text.begin() + begin, text.text.begin() + end,
                           [](char16_t letter) { return IsOneOf(letter, u"gjpqy"); });
    }
    void AddHeight(char16_t letter, int32_t height) {
        constexpr VObj::CUnicodeStringView small = u"acemnorsuvwxzαεικνοπστυωавгежзиклмнопстхчшъыьэюя";
        if (letter != u't') {  // which is neither small nor tall
            (IsDigit(letter)          ? digitHeights
             : IsOneOf(letter, small) ? smallHeights
                                      : tallHeights)
                .push_back(AsCapital(letter, height));
        }
    }
    void AddWord(const CRecognizedText& text, const CRecognizedWord& word, int32_t from, int32_t to,
                 const auto& isSmallCapital) {
        constexpr VObj::CUnicodeStringView descending = u"gjpqyQ,;()[]{}/|βγζημξρςφχψдрруфцщ";
        constexpr VObj::CUnicodeStringView wide = u"mwMWωΜΩжфшщыюДЖМФШЩЮ";
        const double stroke = TextLayout::GetStroke(text, word);
        const bool isSlanted = TextLayout::GetSlant(text, word) >= LeastSlant;
        for (int32_t i = from + 1; i < to; ++i) {
            const VObj::CRect& before = text.chars[static_cast<std::size_t>(i) - 1].rect;
            const VObj::CRect& rect = text.chars[static_cast<std::size_t>(i)].rect;
            const char16_t letter = text.text[static_cast<std::size_t>(i)];
            const char16_t last = text.text[static_cast<std::size_t>(i) - 1];
            const bool areFigures = IsDigit(letter) && IsDigit(last);
            const bool isOfLeader = IsMark(letter) && letter == last;
            if (IsSquareLetter(letter) || areFigures || isOfLeader ||  // which all take the same room in any face
                letter == u'_') {                                      // a line to write on was perhaps none of letters
                continue;
            }
            steps.push_back((rect.left + rect.right - before.left - before.right) / 2.0);
            if (IsOneOf(text.text[static_cast<std::size_t>(i) - 1], wide) || IsOneOf(letter, wide)) {
                wideSteps.push_back(steps.back());
            }
        }
        for (int32_t i = from; i < to; ++i) {
            const char16_t letter = text.text[static_cast<std::size_t>(i)];
            const VObj::CRect& rect = text.chars[static_cast<std::size_t>(i)].rect;
            const int32_t height = rect.bottom - rect.top;
            if (height <= 0 || IsMark(letter) || letter == u'\u00D7') {
                continue;
            }
            ++letterCount;
            // A slanted "f" reaches below the line, and so does what it is joined with, as in "fi".
            const bool isInF = isSlanted && IsInF(text, word.begin, i);
            if (!isInF && IsOneOf(letter, u"gjpqy")) {
                // Where the letters were not told apart, as in "Qty", each is as high as the word.
                const bool isWord = i > word.begin && height == GetHeight(text, word);
                descendingHeights.push_back(isWord ? height * 5 / 6 : height);
            } else if (!isInF && !IsOneOf(letter, descending) && !IsInDescending(text, word, i)) {
                bottoms.push_back(rect.bottom);
                if (isSmallCapital(i)) {
                    smallCapitalHeights.push_back(height);
                } else {
                    AddHeight(letter, height);
                }
            }
            if (letter == u'i' || letter == u'l' || letter == u'I') {
                narrowWidths.push_back(rect.right - rect.left);
            }
            if (letter == u'i') {
                smallIWidths.push_back(rect.right - rect.left);
            }
            if (stroke != 0) {
                stems.push_back(stroke);
            }
            if (word.look.feet != 0 && IsOneOf(letter, LettersWithFeet)) {
                feet.push_back(word.look.feet);
            }
            if (stroke != 0 && CountUprights({&letter, 1}) != 0) {
                slants.push_back(TextLayout::GetSlant(text, word));
            }
        }
    }
};

}  // namespace TextLayout
