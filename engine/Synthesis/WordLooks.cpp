#include "Synthesis/WordLooks.h"

#include "Synthesis/LinesAboveTexts.h"

#include <TextLayout/Letters.h>

#include <cmath>
#include <map>

namespace Synthesis {

namespace {

using TextLayout::CRecognizedText;
using TextLayout::CRecognizedWord;

/// How thick the strokes of a word would be in small letters: with serifs, those of capitals are thicker.
double GetStrokeAmongSmall(const CRecognizedText& text, const CRecognizedWord& word) {
    constexpr double ofCapitals = 1.12;
    constexpr int32_t leastFeet = 120;
    const auto letters = VObj::CUnicodeStringView(text.text).substr(static_cast<std::size_t>(word.begin),
                                                                    static_cast<std::size_t>(word.end - word.begin));
    const bool areThicker = word.look.feet >= leastFeet && IsInCapitals(letters);
    return TextLayout::GetStroke(text, word) / (areThicker ? ofCapitals : 1);
}

/// What a word says of one look.
struct CEvidence {
    /// How many letters say that it has it, or, below 0, that it hasn't.
    double letters = 0;
    /// How thick its strokes are, or how far they lean; 0 where nobody has measured it.
    double measured = 0;
    int32_t letterCount = 0;
    bool isMarked = false;
};

/// A word of the paragraph, as it was measured on the page.
struct CWord {
    int32_t begin = 0;
    int32_t end = 0;
    CEvidence bold;
    CEvidence italic;
};

/// The mean of some words, and how far they are from it on average.
struct CMeanLook {
    double mean = 0;
    double spread = 0;
    double count = 0;
};

CMeanLook FindMeanLook(const VObj::CArray<CWord>& words, CEvidence CWord::*look, bool isMarked, int32_t fewestLetters) {
    CMeanLook found;
    double squares = 0;
    for (const CWord& word : words) {
        const CEvidence& own = word.*look;
        if (own.isMarked == isMarked && own.letterCount >= fewestLetters &&
            (own.measured > 0 || look == &CWord::italic)) {
            found.count += own.letterCount;
            found.mean += own.measured * own.letterCount;
            squares += own.measured * own.measured * own.letterCount;
        }
    }
    if (found.count > 0) {
        found.mean /= found.count;
        found.spread = std::sqrt(std::max(squares / found.count - found.mean * found.mean, 0.0));
    }
    return found;
}

/// Whether the marked words really look otherwise than the rest, and not only as much as those of worn papers do.
bool AreTwoLooks(const VObj::CArray<CWord>& words, CEvidence CWord::*look, double leastDifference) {
    constexpr int32_t enoughLetters = 3;
    constexpr double farther = 3.3;
    const CMeanLook marked = FindMeanLook(words, look, true, 1);
    const CMeanLook rest = FindMeanLook(words, look, false, 1);
    const double spread = FindMeanLook(words, look, false, enoughLetters).spread;
    return marked.count > 0 && rest.count > 0 && marked.mean - rest.mean >= std::max(leastDifference, farther * spread);
}

/// Takes the looks that contradict the fewest letters, where a paragraph that changes its look must have more than
/// some to say so: short words are measured badly. What is expected needs fewer, but a single letter says nothing.
void Decide(VObj::CArray<CWord>& words, CEvidence CWord::*look, bool isExpected, double change) {
    const double surprise = std::min(2.0, 0.95 * change);  // a whole paragraph differs sooner than a part of it
    std::array<double, 2> contradicted{isExpected ? surprise : 0,
                                       isExpected ? 0 : surprise};  // by how the last word looks
    VObj::CArray<std::array<bool, 2>> before;
    for (const CWord& word : words) {
        const auto [plain, marked] = contradicted;
        const double letters = (word.*look).letters;
        const bool fromMarked = marked + change < plain;
        const bool fromPlain = marked < plain + change;
        before.push_back({fromMarked, fromPlain});
        contradicted = {std::min(plain, marked + change) + std::max(letters, 0.0),
                        std::min(marked, plain + change) + std::max(-letters, 0.0)};
    }
    bool isMarked = contradicted[1] < contradicted[0];
    for (std::size_t i = words.size(); i-- > 0;) {
        (words[i].*look).isMarked = isMarked;
        isMarked = before[i][isMarked ? 1 : 0];
    }
}

/// A short name that leans wherever the paragraph has it says so more surely than each of its places alone.
void JoinLeaning(VObj::CArray<CWord>& words, VObj::CUnicodeStringView text, int32_t leastSlant) {
    std::map<VObj::CUnicodeString, VObj::CArray<CWord*>> places;
    for (CWord& word : words) {
        VObj::CUnicodeString name(
            text.substr(static_cast<std::size_t>(word.begin), static_cast<std::size_t>(word.end - word.begin)));
        std::erase_if(name, TextLayout::IsMark);
        places[name].push_back(&word);
    }
    for (const auto& [name, same] : places) {
        const auto leans = [=](const CWord* word) { return word->italic.measured > leastSlant; };
        if (same.size() > 1 && std::ranges::all_of(same, leans)) {
            std::ranges::for_each(same, [](CWord* word) { word->italic.letters = 2 * word->italic.letterCount; });
        }
    }
}

/// What the end of a line has parted leans as a whole.
void JoinParted(VObj::CArray<CWord>& words, VObj::CUnicodeStringView text) {
    for (std::size_t i = 0; i + 1 < words.size(); ++i) {
        const auto end = static_cast<std::size_t>(words[i].end);
        if (text[end - 1] == u'-' && TextLayout::IsLineEnd(text[end])) {
            double& one = words[i].italic.letters;
            double& other = words[i + 1].italic.letters;
            one = other = (one + other) / 2;
        }
    }
}

void DecideBold(VObj::CArray<CWord>& words, double leastBoldness, bool isExpected) {
    constexpr int32_t enoughLetters = 3;
    for (CWord& word : words) {
        CEvidence& own = word.bold;
        const double bolder = own.measured > 0 ? (own.measured - leastBoldness) / 0.15 : 0;
        const bool isUnsure = own.letterCount < enoughLetters && words.size() > 1;
        own.letters = std::clamp(bolder, -1.0, isUnsure ? 1.0 : 2.0) * own.letterCount;
    }
    Decide(words, &CWord::bold, isExpected, 2.4);
}

/// From where on words are bold in a text with a label before it, such as "Keywords".
struct CBoldLabel {
    double leastBoldness = HUGE_VAL;
    /// Whether few letters are enough to tell it.
    bool isSure = false;
    /// Whether each of its words is much bolder than all behind it, however these differ.
    bool isApart = false;
};

/// Whether each of the first words is bolder than all behind them.
bool AreApart(const VObj::CArray<CWord>& words, std::size_t count) {
    constexpr double apart = 0.1;
    const auto isThinner = [](const CWord& one, const CWord& other) { return one.bold.measured < other.bold.measured; };
    const auto end = words.begin() + static_cast<std::ptrdiff_t>(count);
    return std::min_element(words.begin(), end, isThinner)->bold.measured >
           std::max_element(end, words.end(), isThinner)->bold.measured + apart;
}

/// Bold words are nearer to the label than to the rest. Nothing where the first ones don't all stand out. Few letters
/// are enough before a colon, and below a text that begins bold where all are much bolder, as in "Dec 3 Concert".
CBoldLabel FindBoldLabel(const VObj::CArray<CWord>& words, VObj::CUnicodeStringView text, double leastDifference,
                         bool isAfterBold) {
    constexpr std::size_t longest = 6;
    constexpr double leastOfLabel = 1.3;
    const auto measure = [&](std::size_t begin, std::size_t end) {
        CEvidence sum;
        for (std::size_t i = begin; i < end; ++i) {
            sum.measured += words[i].bold.measured * words[i].bold.letterCount;
            sum.letterCount += words[i].bold.letterCount;
        }
        sum.measured /= std::max(sum.letterCount, 1);
        return sum;
    };
    for (std::size_t end = 1; end < std::min(words.size(), longest + 1); ++end) {
        const CEvidence label = measure(0, end);
        const CEvidence rest = measure(end, words.size());
        const bool hasColon = text[static_cast<std::size_t>(words[end - 1].end) - 1] == u':';
        const bool isMuchBolder = label.measured - rest.measured > 0.3 && AreApart(words, end);
        const int32_t fewestLetters = hasColon || (isAfterBold && isMuchBolder) ? 3 : 5;
        const double limit = 0.6 * label.measured + 0.4 * rest.measured;
        const auto standsOut = [=](const CWord& word) {
            return word.bold.letterCount == 0 || word.bold.measured > limit;
        };
        if (std::min(label.letterCount, rest.letterCount) >= fewestLetters && label.measured > leastOfLabel &&
            label.measured - rest.measured > leastDifference && !standsOut(words[end]) &&
            std::all_of(words.begin(), words.begin() + static_cast<std::ptrdiff_t>(end), standsOut)) {
            return {limit, hasColon || isMuchBolder, isMuchBolder};
        }
    }
    return {};
}

/// A letter or two behind a bold label's colon don't tell their weight, and look as the text behind them does, as in
/// "Present: B. Smart".
void EndAtColons(VObj::CArray<CWord>& words, VObj::CUnicodeStringView text) {
    constexpr int32_t enoughLetters = 3;
    for (std::size_t i = words.size(); i-- > 2;) {
        CEvidence& own = words[i - 1].bold;
        const bool isBehindColon = text[static_cast<std::size_t>(words[i - 2].end) - 1] == u':';
        if (isBehindColon && own.letterCount < enoughLetters && !words[i].bold.isMarked) {
            own.isMarked = false;
        }
    }
}

/// Where the words hardly differ, all look as the paragraph does.
void Even(VObj::CArray<CWord>& words, CEvidence CWord::*look, bool isUsual, double leastDifference) {
    if (!AreTwoLooks(words, look, leastDifference)) {
        std::ranges::for_each(words, [&](CWord& word) { (word.*look).isMarked = isUsual; });
    }
}

/// What a network takes for italics must lean, too: scans that were set straight have places where upright words seem
/// to lean a little, above all where few strokes tell it. Without any, only whole paragraphs are italic.
void Straighten(VObj::CArray<CWord>& words) {
    constexpr double least = 6.5;
    constexpr double ofOneStroke = 2;
    const auto isItalic = [](const CWord& word) { return word.italic.isMarked; };
    for (auto begin = std::ranges::find_if(words, isItalic); begin != words.end();) {
        const auto end = std::find_if_not(begin, words.end(), isItalic);
        const bool areAll = begin == words.begin() && end == words.end();
        double slant = 0;
        int32_t strokes = 0;
        for (const CWord& word : std::span(begin, end)) {
            slant += word.italic.measured * word.italic.letterCount;
            strokes += word.italic.letterCount;
        }
        if (strokes > 0 ? slant < least * strokes + ofOneStroke : !areAll) {
            std::for_each(begin, end, [](CWord& word) { word.italic.isMarked = false; });
        }
        begin = std::find_if(end, words.end(), isItalic);
    }
}

/// Blanks and signs that were not read look as the letters around them do.
std::vector<char> Spread(const VObj::CArray<CWord>& words, CEvidence CWord::*look, int32_t length) {
    std::vector<char> looks(static_cast<std::size_t>(length));
    for (std::size_t i = 0; i < words.size(); ++i) {
        const bool isMarked = (words[i].*look).isMarked;
        const bool isJoined = isMarked && i + 1 < words.size() && (words[i + 1].*look).isMarked;
        const int32_t end = isJoined ? words[i + 1].begin : words[i].end;
        std::fill(looks.begin() + words[i].begin, looks.begin() + end, isMarked);
    }
    return looks;
}

/// That of a character on the page; empty for one that has no place there.
VObj::CRect RectAt(const TextLayout::CParagraph& paragraph, int32_t index) {
    const TextLayout::CRecognizedPlace place = paragraph.places.At(index);
    return place.text != nullptr ? place.text->chars[static_cast<std::size_t>(place.position)].rect : VObj::CRect();
}

/// Whether a digit ends where the middle of the one before it is, as in "2002" with the mark of a note. Old forms reach
/// less far below each other.
bool IsAboveDigit(const VObj::CRect& before, const VObj::CRect& rect) {
    return before.bottom - rect.bottom > 0.35 * (before.bottom - before.top);
}

/// Whether a real blank parts a number from the word before it: marks of notes and powers stand close to theirs.
bool IsApart(const TextLayout::CParagraph& paragraph, int32_t begin, int32_t index, double height) {
    const auto at = [&](int32_t i) { return paragraph.text[static_cast<std::size_t>(i)]; };
    while (index > begin && TextLayout::IsDigit(at(index - 1))) {
        if (IsAboveDigit(RectAt(paragraph, index - 1), RectAt(paragraph, index))) {
            return false;
        }
        --index;
    }
    if (index < begin + 2 || at(index - 1) != u' ') {
        return false;
    }
    const VObj::CRect before = RectAt(paragraph, index - 2);
    const VObj::CRect rect = RectAt(paragraph, index);
    // Where the line seems to lie lower, as a rule below its other words does, the letter before stands as high.
    const bool isBesideLetter = TextLayout::IsLetter(at(index - 2)) && before.bottom - rect.bottom < 0.15 * height;
    return !before.IsEmpty() && !rect.IsEmpty() && (isBesideLetter || rect.left - before.right > 0.4 * height);
}

/// Those of most characters in a line.
struct CUsualPlace {
    double height = 0;
    int32_t bottom = 0;
};

CUsualPlace FindUsualPlace(const TextLayout::CParagraph& paragraph, int32_t begin, int32_t end) {
    VObj::CArray<int32_t> heights;
    VObj::CArray<int32_t> bottoms;
    for (int32_t i = begin; i < end; ++i) {
        if (const VObj::CRect rect = RectAt(paragraph, i); !rect.IsEmpty()) {
            heights.push_back(rect.bottom - rect.top);
            bottoms.push_back(rect.bottom);
        }
    }
    return {static_cast<double>(TextLayout::MedianOf(std::move(heights))), TextLayout::MedianOf(std::move(bottoms))};
}

/// Whether a digit stands below the end of a larger one, as in "578" with the base that it is written in. Old forms
/// that reach as low are taller.
bool IsBaseOf(const VObj::CRect& number, const VObj::CRect& rect) {
    const int32_t height = number.bottom - number.top;
    return 4 * (rect.bottom - rect.top) < 3 * height && 12 * (rect.bottom - number.bottom) > height;
}

/// Against half of the line, digits too: a row of numbers may have nothing else but what a pen left beside it. Lowered
/// ones belong to a letter or a larger number; the old forms of some digits reach as low, but are taller.
void MarkShiftedNumbers(const TextLayout::CParagraph& paragraph, int32_t begin, int32_t end,
                        std::vector<ELevel>& levels) {
    const auto isDigit = [&](int32_t i) { return TextLayout::IsDigit(paragraph.text[static_cast<std::size_t>(i)]); };
    VObj::CArray<int32_t> digits;
    for (int32_t i = begin; i < end; ++i) {
        if (isDigit(i)) {
            digits.push_back(i);
        }
    }
    if (digits.empty()) {
        return;
    }
    const auto [height, bottom] = FindUsualPlace(paragraph, begin, end);
    for (const int32_t i : digits) {
        const VObj::CRect rect = RectAt(paragraph, i);
        ELevel& level = levels[static_cast<std::size_t>(i)];
        if (rect.IsEmpty() || rect.bottom - rect.top >= 1.2 * height) {
            continue;
        }
        const VObj::CRect before = i > begin ? RectAt(paragraph, i - 1) : VObj::CRect();
        const bool isLowered = i == begin || before.IsEmpty() ? false
                               : !isDigit(i - 1)              ? rect.bottom - bottom > 0.15 * height
                               : levels[static_cast<std::size_t>(i) - 1] == ELevel::Lowered
                                   ? 8 * (before.bottom - rect.bottom) < before.bottom - before.top
                                   : IsBaseOf(before, rect);
        // Notes may follow each other in a line, each behind its mark.
        const bool hasNotes = levels[static_cast<std::size_t>(begin)] == ELevel::Raised;
        if (bottom - rect.bottom > 0.3 * height && (hasNotes || !IsApart(paragraph, begin, i, height))) {
            level = ELevel::Raised;
        } else if (isLowered) {
            level = ELevel::Lowered;
        }
    }
    // Old forms of digits stand at different heights in one number, which a small one never goes on with.
    for (int32_t i = end - 1; i-- > begin;) {
        if (isDigit(i) && isDigit(i + 1) && levels[static_cast<std::size_t>(i) + 1] == ELevel::OnLine) {
            levels[static_cast<std::size_t>(i)] = ELevel::OnLine;
        }
    }
}

/// A few smaller letters beside the usual ones, or any number of references. Where a file tells the letters, their
/// places are as high as their font, but some programs say that a font reaches no lower than those of its letters that
/// they need.
void MarkShiftedLetters(const TextLayout::CParagraph& paragraph, double scale, int32_t begin, int32_t end,
                        std::vector<ELevel>& levels) {
    constexpr int32_t longest = 5;
    VObj::CArray<int32_t> sizes;
    for (int32_t i = begin; i < end; ++i) {
        sizes.push_back(paragraph.params.At(i).size);
    }
    const int32_t usual = TextLayout::MedianOf(sizes);
    const auto hasSmallFont = [&](int32_t i) { return sizes[static_cast<std::size_t>(i - begin)] < 0.85 * usual; };
    const auto isSmall = [&](int32_t i) {
        const char16_t letter = paragraph.text[static_cast<std::size_t>(i)];
        return hasSmallFont(i) && !RectAt(paragraph, i).IsEmpty() && letter != u',' && letter != u'.';
    };
    const auto baselineOf = [&](int32_t i) {
        constexpr double aboveLine = 0.7;  // of a size, at least
        const VObj::CRect rect = RectAt(paragraph, i);
        const double size = sizes[static_cast<std::size_t>(i - begin)] / (20 * scale);
        const int32_t height = rect.bottom - rect.top;
        return rect.bottom - std::clamp(height - aboveLine * size, 0.0, 0.2 * height);
    };
    // "[1][2][3]"
    const auto isOfReference = [](char16_t unit) { return TextLayout::IsDigit(unit) || unit == u'[' || unit == u']'; };
    VObj::CArray<double> baselines;
    VObj::CArray<int32_t> heights;
    for (int32_t i = begin; i < end; ++i) {
        if (const VObj::CRect rect = RectAt(paragraph, i); !rect.IsEmpty() && !isSmall(i)) {
            baselines.push_back(baselineOf(i));
            heights.push_back(rect.bottom - rect.top);
        }
    }
    const double baseline = TextLayout::MedianOf(std::move(baselines));
    const int32_t height = TextLayout::MedianOf(std::move(heights));
    const auto isLow = [&](int32_t i) { return baseline - baselineOf(i) < -0.06 * height; };
    for (int32_t first = begin, last = begin; first < end; first = last) {
        for (last = first; last < end && isSmall(last);) {
            ++last;
        }
        const bool isBeside = first == begin || paragraph.text[static_cast<std::size_t>(first) - 1] != u' ';
        const auto letters = VObj::CUnicodeStringView(paragraph.text)
                                 .substr(static_cast<std::size_t>(first), static_cast<std::size_t>(last - first));
        const bool areShort = last - first <= longest || std::ranges::all_of(letters, isOfReference);
        for (int32_t i = first; i < last && areShort && isBeside; ++i) {
            const double shift = baseline - baselineOf(i);
            levels[static_cast<std::size_t>(i)] = shift > 0.12 * height ? ELevel::Raised
                                                  : isLow(i)            ? ELevel::Lowered
                                                                        : levels[static_cast<std::size_t>(i)];
        }
        last = std::max(last, first + 1);
    }
    // An index may have several words.
    const auto goesOn = [&](int32_t i) {
        return i < end && hasSmallFont(i) && !RectAt(paragraph, i).IsEmpty() && isLow(i);
    };
    for (int32_t i = begin + 1; i < end; ++i) {
        ELevel& level = levels[static_cast<std::size_t>(i)];
        if (level == ELevel::OnLine && levels[static_cast<std::size_t>(i) - 1] == ELevel::Lowered &&
            goesOn(RectAt(paragraph, i).IsEmpty() ? i + 1 : i)) {
            level = ELevel::Lowered;
        }
    }
}

/// Up to three small letters that end a word on a scan, as in "24th" and "UFa", whose places are those of their ink.
void MarkShiftedInk(const TextLayout::CParagraph& paragraph, int32_t begin, int32_t end, std::vector<ELevel>& levels) {
    constexpr int32_t longest = 3;
    const CUsualPlace usual = FindUsualPlace(paragraph, begin, end);
    const auto at = [&](int32_t i) { return paragraph.text[static_cast<std::size_t>(i)]; };
    const auto find = [&](int32_t i, int32_t first) {
        const auto isOneOf = [letter = at(i)](VObj::CUnicodeStringView some) { return some.find(letter) != some.npos; };
        const VObj::CRect rect = RectAt(paragraph, i);
        const double height = (rect.bottom - rect.top) / usual.height;
        const double rise = (usual.bottom - rect.bottom) / usual.height;
        const bool isLetter = TextLayout::IsLetter(at(i)) && !TextLayout::IsWithoutBlanks(at(i));
        const bool isSign = isOneOf(u"+#$\u2020\u2021");
        const double most = isSign ? 1.6 : isOneOf(u"acemnorsuvwxz") ? 0.9 : 1.2;
        const bool isSmall = !rect.IsEmpty() && height > 0.35 && height < most;
        // What only reaches as low as a lowered letter touches the line below its word.
        const bool beginsLower = first > begin && rect.top - RectAt(paragraph, first - 1).top > 0.15 * usual.height;
        return isSmall && rise > 0.3 && (isLetter || isSign)                                      ? ELevel::Raised
               : isSmall && rise < -0.15 && beginsLower && isLetter && !isOneOf(u"gjpqyQJ\u00E7") ? ELevel::Lowered
                                                                                                  : ELevel::OnLine;
    };
    for (int32_t i = begin, last = begin; i < end; i = last) {
        const ELevel level = find(i, i);
        do {
            ++last;
        } while (level != ELevel::OnLine && last < end && find(last, i) == level);
        const bool endsWord = i > begin && at(i - 1) != u' ' && (last == end || !TextLayout::IsLetter(at(last)));
        if (level == ELevel::OnLine || last - i > longest || !endsWord) {
            continue;
        }
        // Within a word it is only measured badly, unless it ends a number, as in "3rd".
        const bool isInWord = TextLayout::IsSmallLetter(at(i - 1)) && TextLayout::IsLetter(at(i));
        const bool endsNumber = i > begin + 1 && TextLayout::IsDigit(at(i - 2));
        if (!isInWord || endsNumber) {
            std::fill(levels.begin() + i - (isInWord ? 1 : 0), levels.begin() + last, level);
        }
    }
}

template <class... Functions>
std::vector<ELevel> FindInLines(const TextLayout::CParagraph& paragraph, const Functions&... mark) {
    std::vector<ELevel> levels(paragraph.text.size());
    for (int32_t begin = 0, end = 0; begin < paragraph.GetLength(); begin = end + 1) {
        end = begin;
        while (end < paragraph.GetLength() && !TextLayout::IsLineEnd(paragraph.text[static_cast<std::size_t>(end)])) {
            ++end;
        }
        (mark(paragraph, begin, end, levels), ...);
    }
    return levels;
}

}  // namespace

std::vector<ELevel> FindShiftedNumbers(const TextLayout::CParagraph& paragraph) {
    return FindInLines(paragraph, MarkShiftedNumbers);
}

std::vector<ELevel> FindShiftedLetters(const TextLayout::CParagraph& paragraph, double scale) {
    return FindInLines(paragraph, MarkShiftedNumbers,
                       [=](const TextLayout::CParagraph& whole, int32_t begin, int32_t end,
                           std::vector<ELevel>& levels) { MarkShiftedLetters(whole, scale, begin, end, levels); });
}

std::vector<ELevel> FindShiftedInk(const TextLayout::CParagraph& paragraph) {
    return FindInLines(paragraph, MarkShiftedNumbers, MarkShiftedInk);
}

int32_t CWordLooks::FindEnd(int32_t begin, int32_t limit) const {
    const auto at = [](const std::vector<char>& looks, int32_t i) { return looks[static_cast<std::size_t>(i)]; };
    int32_t end = begin + 1;
    while (end < limit && at(isBold, end) == at(isBold, begin) && at(isItalic, end) == at(isItalic, begin)) {
        ++end;
    }
    return end;
}

CWordLooks FindWordLooks(const TextLayout::CParagraph& paragraph, const CParagraphFacts& facts,
                         const CLetterClasses& classes, int32_t letterClass, double scale, bool isAfterBold) {
    constexpr double thickest = 2;  // what is thicker is badly measured
    const CLetterClass& own = classes.Get()[static_cast<std::size_t>(letterClass)];
    const bool areAllCapitals = IsInCapitals(paragraph.text);
    const bool areSeen = facts.letters.AreSeen();
    VObj::CArray<CWord> words;
    ForEachWord(paragraph, [&](const CRecognizedText& text, const CRecognizedWord& word, int32_t begin, int32_t end) {
        const auto letters = VObj::CUnicodeStringView(paragraph.text)
                                 .substr(static_cast<std::size_t>(begin), static_cast<std::size_t>(end - begin));
        const auto count = static_cast<int32_t>(
            std::ranges::count_if(letters, [](char16_t letter) { return !TextLayout::IsMark(letter); }));
        const int32_t uprights = TextLayout::CountUprights(letters);
        const double stroke = areAllCapitals ? TextLayout::GetStroke(text, word) : GetStrokeAmongSmall(text, word);
        const double measured = classes.GetBoldness(stroke * scale, own.GetSeenSize(), own.face, facts.page);
        const bool isSeen = areSeen && word.look.seen.bold != 0;
        const double boldness = isSeen && facts.letters.seen.tellsBold
                                    ? WeighBoldness(measured, GetEvidence(word.look.seen.bold), count)
                                    : measured;
        const int32_t slant = TextLayout::GetSlant(text, word);
        const double steeper = (slant - classes.GetLeastSlant() - 1) / 4.0;
        // The raised mark of a note makes a word seem to lean, as the strokes of a "W" do, which says nothing unless
        // others beside it lean too.
        constexpr double littleEvidence = 1.9;
        const bool canSeemToLean =
            letters.front() == u'W' || (TextLayout::IsLetter(letters.front()) && TextLayout::IsDigit(letters.back()));
        // A name alone leans for sure where two or three letters agree.
        constexpr double enoughAlone = 4.5;
        const bool leansSurely = uprights > 1 && slant >= std::max(uprights > 2 ? 8 : 10, classes.GetLeastSlant() + 1);
        const bool standsSurely = uprights > 1 && slant == 0;
        // Some degrees may be those of letters that lean least.
        const double least = slant > 2 && slant < TextLayout::LeastSlant ? -0.4 : -1;
        const double ownLeaning = std::clamp(steeper, least, 1.5) * uprights;
        const double leaning = standsSurely  ? std::min(ownLeaning, -enoughAlone)
                               : leansSurely ? std::max(ownLeaning, enoughAlone)
                                             : ownLeaning;
        const double italic = isSeen          ? GetItalicEvidence(word.look) * count
                              : canSeemToLean ? std::min(leaning, littleEvidence)
                                              : leaning;
        words.push_back(
            {begin, end, {0, std::min(boldness, thickest), count}, {italic, static_cast<double>(slant), uprights}});
    });
    const double leastOfLabel = isAfterBold ? 0.15 : 0.22;
    const bool canBeBold = classes.GetLeastBoldness() < thickest;
    const CBoldLabel label =
        own.isBold || !canBeBold ? CBoldLabel() : FindBoldLabel(words, paragraph.text, leastOfLabel, isAfterBold);
    const bool beginsBold = own.isBold || isAfterBold || label.isSure;
    DecideBold(words, std::min(classes.GetLeastBoldness(), label.leastBoldness), beginsBold);
    if (own.isBold || std::ranges::any_of(words, [](const CWord& word) { return word.bold.isMarked; })) {
        // What is bold against the texts around it stays so.
        constexpr double enough = 0.15;
        const double usual = classes.GetBoldness(facts.letters.stroke, own.GetSeenSize(), own.face, facts.page);
        const double least = std::min(classes.GetLeastBoldness(own.face), label.leastBoldness);
        DecideBold(words, own.isBold && usual > 0 ? std::min(least, usual - enough) : least, beginsBold);
    }
    EndAtColons(words, paragraph.text);
    if (!areSeen) {
        JoinLeaning(words, paragraph.text, classes.GetLeastSlant());
    }
    JoinParted(words, paragraph.text);
    Decide(words, &CWord::italic, own.isItalic, areSeen ? 4 : 2);
    if (facts.letters.stroke > 0 && !label.isApart) {
        const bool isAllBold =
            words.size() > 1 && std::ranges::all_of(words, [](const CWord& word) { return word.bold.isMarked; });
        Even(words, &CWord::bold, own.isBold || isAllBold, label.leastBoldness < HUGE_VAL ? leastOfLabel : 0.25);
    }
    if (areSeen) {
        Straighten(words);
    } else {
        Even(words, &CWord::italic, own.isItalic, 5);
    }
    return {Spread(words, &CWord::bold, paragraph.GetLength()), Spread(words, &CWord::italic, paragraph.GetLength())};
}

}  // namespace Synthesis
