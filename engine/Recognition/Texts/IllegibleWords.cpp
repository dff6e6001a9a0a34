#include "Recognition/Texts/IllegibleWords.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/ReadText.h"
#include "Recognition/Texts/ReadWord.h"
#include "Recognition/Texts/Symbols.h"
#include "Recognition/Texts/TextComparison.h"
#include "Recognition/Texts/UnknownWords.h"

#include <TextLayout/Letters.h>

#include <algorithm>
#include <iterator>
#include <ranges>
#include <utility>

namespace Recognition {

namespace {

constexpr int32_t SureWord = 80;

/// Words that may be names drawn with letters at several heights, which look like capitals to the recogniser; and what
/// may stand in a formula: signs, figures and single letters.
enum class EWordKind { Capitals, Signs, Other };

struct CSeenWord {
    /// Among those of the text.
    std::size_t index = 0;
    EWordKind kind = EWordKind::Other;
    /// In percent.
    int32_t confidence = 0;
    bool isKnown = false;
    /// With a letter or bracket that always does: such words stand at several heights though nothing is lowered.
    bool reachesBelowLine = false;
};

/// Words beside each other, by their indices, from one to the last.
struct CRun {
    std::size_t first = 0;
    std::size_t last = 0;
};

VObj::CUnicodeStringView GetRunText(const TextLayout::CRecognizedText& text, const CRun& run) {
    const auto begin = static_cast<std::size_t>(text.words[run.first].begin);
    return VObj::CUnicodeStringView(text.text).substr(begin,
                                                      static_cast<std::size_t>(text.words[run.last].end) - begin);
}

/// Without marks, which come and go, and whether letters are small.
VObj::CUnicodeString GetPlain(VObj::CUnicodeStringView text) {
    VObj::CUnicodeString plain;
    std::ranges::copy_if(text, std::back_inserter(plain),
                         [](char16_t unit) { return TextLayout::IsLetter(unit) || TextLayout::IsDigit(unit); });
    return TextLayout::ToSmallLetters(plain);
}

EWordKind TellKind(VObj::CUnicodeStringView word) {
    constexpr VObj::CUnicodeStringView ofCode = u"/\\@_{}#|~\u2022\uFFFC";
    const auto isLatin = [](char16_t unit) { return unit < u'\u0250' || (unit >= u'\u2000' && unit < u'\u2C00'); };
    if (word.find_first_of(ofCode) != word.npos || !std::ranges::all_of(word, isLatin)) {
        return EWordKind::Other;
    }
    const auto areLetters = [](char16_t first, char16_t second) {
        return TextLayout::IsLetter(first) && TextLayout::IsLetter(second);
    };
    const auto areFigures = [](char16_t first, char16_t second) {
        return TextLayout::IsDigit(first) && TextLayout::IsDigit(second);
    };
    if (std::ranges::adjacent_find(word, areLetters) == word.end()) {
        return std::ranges::adjacent_find(word, areFigures) == word.end() ? EWordKind::Signs : EWordKind::Other;
    }
    const auto isCapital = [](char16_t unit) { return TextLayout::ToSmallLetter(unit) != unit; };
    const auto isOfOther = [](char16_t unit) { return unit == u'-' || TextLayout::IsDigit(unit); };
    return std::ranges::count_if(word, isCapital) > 1 && std::ranges::none_of(word, isOfOther) ? EWordKind::Capitals
                                                                                               : EWordKind::Other;
}

VObj::CArray<CSeenWord> GetWords(const TextLayout::CRecognizedText& text, const TextLayout::CRecognizedLine& line) {
    constexpr VObj::CUnicodeStringView low = u"gjpqyJQ()[]";
    VObj::CArray<CSeenWord> words;
    for (std::size_t i = 0; i < text.words.size(); ++i) {
        const TextLayout::CRecognizedWord& word = text.words[i];
        if (word.begin >= line.begin && word.begin < line.end) {
            const auto found = std::ranges::find(text.wordConfidences, word.begin, &std::pair<int32_t, int32_t>::first);
            const VObj::CUnicodeStringView letters = GetRunText(text, {i, i});
            words.push_back({i, TellKind(letters), found != text.wordConfidences.end() ? found->second : 100,
                             std::ranges::binary_search(text.knownWords, word.begin),
                             letters.find_first_of(low) != letters.npos});
        }
    }
    return words;
}

/// The dictionaries have single letters, and short words that look like what they are none of. Large letters, as those
/// of titles, seem sure even where they make up no word.
bool IsUnsure(const CSeenWord& word) {
    constexpr int32_t hardlySeen = 30;
    constexpr int32_t clearlySeen = 90;
    if (word.kind == EWordKind::Capitals) {
        return word.confidence < (word.isKnown ? hardlySeen : word.reachesBelowLine ? SureWord : clearlySeen);
    }
    return word.kind == EWordKind::Signs && word.confidence < SureWord;
}

/// Whether there is a sign of an amount that no figure stands beside: it is that of a set's members.
bool HasMemberSign(VObj::CUnicodeStringView signs) {
    const std::size_t sign = signs.find(u'\u20AC');
    const auto isFigure = [&](std::size_t place) { return place == signs.npos || TextLayout::IsDigit(signs[place]); };
    return sign != signs.npos && sign > 0 && !isFigure(signs.find_last_not_of(u' ', sign - 1)) &&
           !isFigure(signs.find_first_not_of(u' ', sign + 1));
}

/// An unsure word with the unsure signs behind it, or signs and single letters beside each other, of which several are
/// unsure.
VObj::CArray<CRun> FindUnsureRuns(const TextLayout::CRecognizedText& text, const VObj::CArray<CSeenWord>& words) {
    constexpr std::ptrdiff_t fewestSigns = 3;
    constexpr std::ptrdiff_t fewestLetters = 2;
    VObj::CArray<CRun> runs;
    const auto isSign = [](const CSeenWord& word) { return word.kind == EWordKind::Signs; };
    for (auto word = words.begin(); word != words.end(); ++word) {
        auto end = std::find_if_not(word, words.end(), isSign);
        if (end == word) {
            if (word->kind != EWordKind::Capitals || !IsUnsure(*word)) {
                continue;
            }
            end = std::find_if_not(word + 1, words.end(), [&](const CSeenWord& sign) {
                return isSign(sign) && sign.confidence <= SureWord + 1;
            });
        } else {
            const VObj::CUnicodeStringView signs = GetRunText(text, {word->index, (end - 1)->index});
            if (end - word < fewestSigns || (std::count_if(word, end, IsUnsure) < 2 && !HasMemberSign(signs)) ||
                std::ranges::count_if(signs, TextLayout::IsLetter) < fewestLetters) {
                word = end - 1;
                continue;
            }
        }
        runs.push_back({word->index, (end - 1)->index});
        word = end - 1;
    }
    return runs;
}

/// What the ink in a part of a page is made of.
VObj::CArray<VObj::CRect> FindShapesIn(const VObj::CRect& part, PIX* page) {
    VObj::CArray<VObj::CRect> shapes = FindShapes(Checked(pixConvertTo1(Cut(page, part).get(), 128)).get());
    for (VObj::CRect& shape : shapes) {
        shape = Moved(shape, part.left, part.top);
    }
    return shapes;
}

/// The frame of all letters that mostly stand in a place, and of those that nearly touch them: the recogniser may have
/// lost the last ones. Empty without any.
VObj::CRect FindLetters(const VObj::CRect& place, PIX* page) {
    const VObj::CRect around = Common(Widened(place, Height(place), Height(place) / 3), BoundsOf(page));
    if (around.IsEmpty()) {
        return {};
    }
    VObj::CArray<VObj::CRect> letters = FindShapesIn(around, page);
    const auto others =
        std::ranges::partition(letters, [&](const VObj::CRect& letter) { return CoversMost(place, letter); });
    if (others.begin() == letters.begin()) {
        return {};
    }
    VObj::CRect frame = FrameOf(std::span(letters.begin(), others.begin()));
    const int32_t close = Height(place) / 16 + 1;
    for (VObj::CRect before; before != frame;) {
        before = frame;
        for (const VObj::CRect& letter : others) {
            const bool isInLine = MiddleOf(letter).y > place.top && MiddleOf(letter).y < place.bottom;
            frame = isInLine && !Common(Widened(frame, close, 0), letter).IsEmpty() ? Joined(frame, letter) : frame;
        }
    }
    return frame;
}

/// Whether letters are raised or lowered against the others, as in names that are drawn.
bool StandAtSeveralHeights(const VObj::CRect& place, PIX* page) {
    const CPix pixels = Cut(page, Common(place, BoundsOf(page)));
    VObj::CArray<int32_t> feet;
    for (const VObj::CRect& shape : FindShapes(Checked(pixConvertTo1(pixels.get(), 128)).get())) {
        if (Height(shape) * 2 > Height(place)) {  // no mark
            feet.push_back(shape.bottom);
        }
    }
    std::ranges::sort(feet);
    const int32_t least = Height(place) / 8;
    return !feet.empty() &&
           (feet.back() - feet[feet.size() / 2] > least || feet[feet.size() / 2] - feet.front() > least);
}

/// Whether a place is read otherwise at other sizes; nothing when it was stopped.
VObj::COptional<bool> IsReadOtherwise(VObj::CUnicodeStringView own, const VObj::CRect& place, PIX* page,
                                      const CReadPixels& read) {
    constexpr int32_t likely = 60;
    constexpr int32_t possible = 40;
    constexpr double alike = 0.85;
    const int32_t margin = Height(place) / 6 + 2;
    const CPix pixels = Cut(page, Common(Widened(place, margin, margin), BoundsOf(page)));
    int32_t possibleCount = 0;
    for (const float scale : {1.5f, 0.8f, 2.2f}) {
        const VObj::COptional<TextLayout::CRecognizedText> other =
            read(Checked(pixScale(pixels.get(), scale, scale)).get());
        if (!other) {
            return std::nullopt;
        }
        int32_t confidence = 100;
        for (const auto& [position, each] : other->wordConfidences) {
            confidence = std::min(confidence, each);
        }
        if (confidence >= possible && GetCommonShare(GetPlain(own), GetPlain(other->text)) > alike) {
            ++possibleCount;
            if (confidence >= likely || possibleCount > 1) {
                return false;
            }
        }
    }
    return true;
}

/// In place of the words of a run.
void PutPicture(const VObj::CRect& place, const CRun& run, TextLayout::CRecognizedText& text) {
    const VObj::CInterval part{text.words[run.first].begin, text.words[run.last].end};
    const auto isInside = [&](int32_t position) { return position > part.begin && position < part.end; };
    text.words[run.first].end = part.end;
    std::erase_if(text.words, [&](const auto& word) { return isInside(word.begin); });
    std::erase_if(text.knownWords, isInside);
    std::erase_if(text.wordConfidences, [&](const auto& word) { return isInside(word.first); });
    std::erase_if(text.readings.ofWords, [&](const auto& reading) { return isInside(reading.position); });
    ReplaceLetters(part, {&TextLayout::SmallPicture, 1}, text);
    text.chars[static_cast<std::size_t>(part.begin)] = {place, SeenConfidence, false};
}

/// Whether a word surely is one with a high letter and one that reaches below the line by itself, as "My" and "by" are.
bool IsShortWord(const TextLayout::CRecognizedText& text, std::size_t word) {
    constexpr VObj::CUnicodeStringView small = u"acemnorsuvwxzgpqy";
    const VObj::CUnicodeStringView letters = GetRunText(text, {word, word});
    const int32_t begin = text.words[word].begin;
    const auto own = std::ranges::find(text.wordConfidences, begin, &std::pair<int32_t, int32_t>::first);
    return letters.size() == 2 && small.find(letters[0]) == small.npos &&
           VObj::CUnicodeStringView(u"gpqy").find(letters[1]) != letters.npos &&
           std::ranges::binary_search(text.knownWords, begin) &&
           (own == text.wordConfidences.end() || own->second >= SureWord);
}

/// Whether a word is a number with a mark behind it, as the day in a date. In old prints the comma is as large as a
/// small letter.
bool IsMarkedNumber(VObj::CUnicodeStringView word) {
    constexpr std::size_t fewest = 2;
    const std::size_t end = std::min(word.find_first_of(u".,;:"), word.size());
    return end >= fewest && end + 1 == word.size() && std::ranges::all_of(word.substr(0, end), TextLayout::IsDigit);
}

/// Whether a word may be a symbol that was misread: one letter or two, with a small one below their line that isn't
/// read as such.
bool MayBeSymbol(const TextLayout::CRecognizedText& text, std::size_t word) {
    constexpr std::ptrdiff_t longest = 3;
    constexpr std::ptrdiff_t longestUnsure = 2;
    const VObj::CUnicodeStringView letters = GetRunText(text, {word, word});
    const auto length = std::ranges::count_if(letters, [](char16_t unit) { return IsLetterOrDigit(unit); });
    const bool isKnown = std::ranges::binary_search(text.knownWords, text.words[word].begin);
    return length > 0 && length <= (isKnown ? longestUnsure : longest) && !IsShortWord(text, word) &&
           !IsMarkedNumber(letters) && letters.find(TextLayout::SmallPicture) == letters.npos;
}

/// Whether a word is a letter that never reaches below its line, of which the recogniser isn't sure.
bool MayBeLowLetter(const TextLayout::CRecognizedText& text, std::size_t word) {
    constexpr VObj::CUnicodeStringView standing = u"abcdehiklmnorstuvwxzABCDEFGHIKLMNOPRSTUVWXYZ0126";
    const VObj::CUnicodeStringView letter = GetRunText(text, {word, word});
    const auto own =
        std::ranges::find(text.wordConfidences, text.words[word].begin, &std::pair<int32_t, int32_t>::first);
    return letter.size() == 1 && standing.find(letter[0]) != standing.npos && own != text.wordConfidences.end() &&
           own->second < SureWord;
}

/// Adds a picture behind a word.
void InsertPicture(const VObj::CRect& place, std::size_t word, TextLayout::CRecognizedText& text) {
    const int32_t end = text.words[word].end;
    const auto last = static_cast<std::size_t>(end) - 1;
    const TextLayout::CRecognizedChar letter = text.chars[last];
    ReplaceLetters({end - 1, end}, VObj::CUnicodeString{text.text[last], u' ', TextLayout::SmallPicture}, text);
    text.chars[last] = letter;
    text.chars[last + 1] = {};
    text.chars[last + 2] = {place, SeenConfidence, false};
    text.words[word].end = end;
    text.words.insert(text.words.begin() + static_cast<std::ptrdiff_t>(word) + 1,
                      {end + 1, end + 2, text.words[word].language});
}

/// The room between a word and the next one of its line, if both have letters; empty without any.
VObj::CRect FindGapBehind(const TextLayout::CRecognizedText& text, std::size_t word) {
    const TextLayout::CRecognizedWord& own = text.words[word];
    if (word + 1 == text.words.size() || text.words[word + 1].begin != own.end + 1 ||
        text.text[static_cast<std::size_t>(own.end)] != u' ') {
        return {};
    }
    const VObj::CRect& before = text.chars[static_cast<std::size_t>(own.end) - 1].rect;
    const VObj::CRect& behind = text.chars[static_cast<std::size_t>(own.end) + 1].rect;
    return {before.right, std::min(before.top, behind.top), behind.left, std::max(before.bottom, behind.bottom)};
}

/// Whether the small letter of a word was read as what it is.
bool IsReadAlone(const VObj::CRect& lowered, const TextLayout::CRecognizedText& text, std::size_t word) {
    for (auto i = static_cast<std::size_t>(text.words[word].begin); std::cmp_less(i, text.words[word].end); ++i) {
        const TextLayout::CRecognizedChar& letter = text.chars[i];
        if (CoversMost(lowered, letter.rect) &&
            (TextLayout::IsDigit(text.text[i]) || letter.confidence == SeenConfidence)) {
            return true;
        }
    }
    return false;
}

/// Puts pictures in the place of symbols with letters below their line, unless these were read by themselves.
void KeepSymbols(PIX* page, TextLayout::CRecognizedText& text) {
    VObj::CRect place;
    for (const TextLayout::CRecognizedLine& line : text.lines) {
        place = place.IsEmpty() ? line.rect : Joined(place, line.rect);
    }
    place = Common(Widened(place, 0, Height(text.lines.front().rect)), BoundsOf(page));
    const CSymbolFinder finder(FindShapesIn(place, page));
    for (std::size_t word = text.words.size(); word-- > 0;) {  // what stands before a picture stays where it is
        const VObj::CRect gap = FindGapBehind(text, word);
        if (const VObj::COptional<VObj::CRect> lost = gap.IsEmpty() ? std::nullopt : finder.FindBetween(gap)) {
            InsertPicture(*lost, word, text);
        }
        if (const auto low = MayBeLowLetter(text, word) ? finder.FindLowLetter(GetPlace(text, word)) : std::nullopt) {
            PutPicture(*low, {word, word}, text);
            continue;
        }
        const auto symbol = MayBeSymbol(text, word) ? finder.Find(GetPlace(text, word)) : std::nullopt;
        if (symbol && !IsReadAlone(symbol->lowered, text, word)) {
            PutPicture(symbol->rect, {word, word}, text);
        }
    }
}

/// Whether a word is one of running text, whatever marks are around it: no name, abbreviation or formula.
bool IsPlainWord(VObj::CUnicodeStringView word) {
    constexpr std::ptrdiff_t fewest = 4;
    return std::ranges::count_if(word, TextLayout::IsSmallLetter) >= fewest &&
           std::ranges::none_of(word, TextLayout::IsDigit) &&
           std::ranges::none_of(word.substr(1), TextLayout::IsCapital);
}

/// Whether most words are sure, and nearly all that anybody could read, so that the others aren't only faint, dirty or
/// worn.
bool IsLegible(const TextLayout::CRecognizedText& text) {
    constexpr std::ptrdiff_t fewest = 3;
    std::ptrdiff_t sure = 0;
    std::ptrdiff_t plain = 0;
    std::ptrdiff_t unsurePlain = 0;
    for (const auto& [position, confidence] : text.wordConfidences) {
        const TextLayout::CRecognizedWord* const word = text.FindWord(position);
        const bool isSure = confidence >= SureWord;
        const bool isPlain = word != nullptr && IsPlainWord(VObj::CUnicodeStringView(text.text).substr(
                                                    static_cast<std::size_t>(word->begin),
                                                    static_cast<std::size_t>(word->end - word->begin)));
        sure += isSure ? 1 : 0;
        plain += isPlain ? 1 : 0;
        unsurePlain += isPlain && !isSure ? 1 : 0;
    }
    return sure >= fewest && sure * 5 > std::ssize(text.wordConfidences) * 3 && (unsurePlain - 2) * 40 <= plain;
}

}  // namespace

bool KeepIllegibleWords(PIX* page, const CReadPixels& read, TextLayout::CRecognizedText& text) {
    if (!IsLegible(text)) {
        return true;
    }
    KeepSymbols(page, text);
    VObj::CArray<CRun> runs;
    for (const TextLayout::CRecognizedLine& line : text.lines) {
        std::ranges::move(FindUnsureRuns(text, GetWords(text, line)), std::back_inserter(runs));
    }
    for (const CRun& run : std::views::reverse(runs)) {  // what stands before a picture stays where it is
        const VObj::CRect place = Joined(GetPlace(text, run.first), GetPlace(text, run.last));
        const VObj::CRect letters = FindLetters(place, page);
        const bool isName = TellKind(GetRunText(text, {run.first, run.first})) == EWordKind::Capitals;
        if (letters.IsEmpty() || (isName && !StandAtSeveralHeights(letters, page))) {
            continue;
        }
        const VObj::CUnicodeStringView own = GetRunText(text, run);
        const VObj::COptional<bool> isIllegible =
            HasMemberSign(own) ? true : IsReadOtherwise(own, Joined(place, letters), page, read);
        if (!isIllegible) {
            return false;
        }
        if (*isIllegible) {
            PutPicture(letters, run, text);
        }
    }
    return true;
}

}  // namespace Recognition
