#include "Recognition/Texts/UnsureWords.h"

#include "Recognition/Texts/ReadText.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

namespace {

constexpr int32_t Unsure = 88;

/// A word without the brackets and marks around it; empty where it is nothing else.
VObj::CInterval FindInside(const TextLayout::CRecognizedText& text, const TextLayout::CRecognizedWord& word) {
    constexpr VObj::CUnicodeStringView marks =
        u"()[]{}<>.,;:!?|*-\"'\u2013\u2014\u2018\u2019\u201A\u2026\u201C\u201D\u201E\u00AB\u00BB";
    return FindBetweenMarks(text, word, marks);
}

VObj::CUnicodeString GetInside(const TextLayout::CRecognizedText& text, const TextLayout::CRecognizedWord& word) {
    const VObj::CInterval inside = FindInside(text, word);
    return text.text.substr(static_cast<std::size_t>(inside.begin),
                            static_cast<std::size_t>(inside.end - inside.begin));
}

/// Whether the engine tells what it knows and what it doesn't: most letters beside each other are an abbreviation.
bool MayBeInDictionary(const VObj::CUnicodeString& word) {
    constexpr std::size_t fewest = 3;
    constexpr std::size_t longestAbbreviation = 4;
    return word.size() >= fewest && std::ranges::all_of(word, TextLayout::IsLetter) &&
           (word.size() > longestAbbreviation || std::ranges::any_of(word, TextLayout::IsSmallLetter));
}

/// Of a "C", only the line tells whether it is a large letter.
void TakeSizeOfFirstLetter(const VObj::CUnicodeString& word, VObj::CUnicodeString& found) {
    constexpr VObj::CUnicodeStringView equallyShaped = u"cosvwxz";
    const char16_t small = TextLayout::ToSmallLetter(found[0]);
    if (found.size() > 1 && TextLayout::IsSmallLetter(found[1]) && TextLayout::IsLetter(word[0]) &&
        equallyShaped.find(small) != equallyShaped.npos) {
        found[0] = TextLayout::IsSmallLetter(word[0]) ? small : TextLayout::ToCapital(small);
    }
}

/// What stands in the place of a word.
struct COtherWord {
    /// Without marks around it; empty where the engine sees several words.
    VObj::CUnicodeString text;
    int32_t confidence = 0;
    bool isKnown = false;
};

constexpr int32_t Likely = 80;

/// Nothing when it was stopped.
VObj::COptional<COtherWord> ReadOther(const VObj::CRect& place, int32_t scale, const CReadAlone& read) {
    const VObj::COptional<CLoneReading> reading = read(place, scale);
    if (!reading) {
        return std::nullopt;
    }
    const TextLayout::CRecognizedText& text = reading->text;
    const bool isOne = text.words.size() == 1 && text.text.find(TextLayout::SmallPicture) == text.text.npos;
    return isOne ? COtherWord{GetInside(text, text.words.front()), reading->confidence, reading->isKnown}
                 : COtherWord();
}

/// Whether a letter may be what is seen in its place by itself: only its line tells apart large and small letters,
/// plain strokes, and the marks in numbers. Thin strokes are lost there, so that the "e" of a known word may look like
/// a "c", but what is seen as an "e" is no "c".
bool IsAlike(char16_t own, char16_t seen, bool isKnown) {
    constexpr VObj::CUnicodeStringView alike[] = {u"Il1|", u"0OQo", u",.", u"-\u2013"};
    constexpr VObj::CUnicodeStringView round = u"ceo";
    const auto areBoth = [=](VObj::CUnicodeStringView some) {
        return some.find(own) != some.npos && some.find(seen) != some.npos;
    };
    return TextLayout::ToSmallLetter(own) == TextLayout::ToSmallLetter(seen) || std::ranges::any_of(alike, areBoth) ||
           (isKnown && areBoth(round) && !(own == u'c' && seen == u'e'));
}

bool AreAlike(const COtherWord& word, const COtherWord& other) {
    return std::ranges::equal(word.text, other.text,
                              [&](char16_t own, char16_t seen) { return IsAlike(own, seen, word.isKnown); });
}

/// Whether a word is legible that was read alike once. Single letters and signs are easily alike.
VObj::COptional<bool> IsReadAlikeAgain(const COtherWord& word, const VObj::CRect& place, const CReadAlone& read) {
    constexpr std::ptrdiff_t fewest = 4;
    if (std::ranges::count_if(word.text, TextLayout::IsLetter) < fewest) {
        return false;
    }
    const VObj::COptional<COtherWord> other = ReadOther(place, 3, read);
    return other ? VObj::COptional<bool>(AreAlike(word, *other)) : std::nullopt;
}

/// What a word is at several sizes, or itself; empty where it is read otherwise each time. Nothing when it was stopped.
VObj::COptional<COtherWord> ReadAtSeveralSizes(const COtherWord& word, const VObj::CRect& place,
                                               const CReadAlone& read) {
    constexpr int32_t sure = 86;
    constexpr int32_t clearlySurer = 10;
    constexpr int32_t legible = 35;
    constexpr int32_t legibleAsKnown = 70;
    VObj::COptional<COtherWord> found = ReadOther(place, 2, read);
    if (!found) {
        return found;
    }
    if (AreAlike(word, *found)) {
        const VObj::COptional<bool> isLegible =
            found->confidence >= Likely ? true : IsReadAlikeAgain(word, place, read);
        return isLegible ? VObj::COptional<COtherWord>(
                               {word.text, *isLegible ? std::max(found->confidence, Likely) : 0, word.isKnown})
                         : std::nullopt;
    }
    const bool isLikely = found->isKnown && found->confidence >= std::max(Likely, word.confidence + 1) &&
                          !LosesStrokes(found->text, word.text);
    // Among others, letters at the end of a word get lost, and hardly legible ones are doubled.
    const bool isLonger = found->text.size() > word.text.size();
    const bool mayBeName =
        (word.isKnown ? found->text.starts_with(word.text) : isLonger || word.confidence < Unsure / 2) &&
        MayBeSpelt(found->text, word.text);
    if ((!isLikely && !mayBeName) || found->text.empty() || word.text.find(found->text) != word.text.npos) {
        return COtherWord();
    }
    int32_t count = 1;
    const int32_t surer = isLikely ? std::max(Likely, word.confidence + 1) : word.confidence + 1;
    int32_t surerCount = found->confidence >= surer ? 1 : 0;
    for (const int32_t scale : {3, 1}) {
        const VObj::COptional<COtherWord> other = ReadOther(place, scale, read);
        if (!other) {
            return std::nullopt;
        }
        if (other->text == found->text && other->confidence >= (isLikely ? legibleAsKnown : legible)) {
            ++count;
            surerCount += other->confidence >= surer ? 1 : 0;
            found->confidence = std::max(found->confidence, other->confidence);
        }
        const int32_t enough = word.isKnown ? 3 : 2;  // a known word is rarely another one
        if (isLikely && count >= enough && surerCount > 1 && found->confidence >= sure &&
            MayBeInDictionary(found->text)) {
            return found;
        }
    }
    const bool isWhole = found->text.size() >= std::max<std::size_t>(word.text.size(), 2);
    const bool isAlwaysAlike = count == 3 && surerCount > 1;
    const bool isName = mayBeName && found->confidence >= word.confidence + clearlySurer &&
                        (isAlwaysAlike || (surerCount > 1 && isLonger && !word.isKnown));
    return isName || (isLikely && isAlwaysAlike && isWhole) ? found : COtherWord();
}

}  // namespace

bool ReadUnsureWords(const CReadAlone& read, TextLayout::CRecognizedText& text) {
    constexpr std::ptrdiff_t few = 20;
    const auto isUnsure = [](const auto& word) { return word.second < Unsure; };
    const std::ptrdiff_t count = std::ranges::count_if(text.wordConfidences, isUnsure);
    if (count > few && count * 2 > std::ssize(text.wordConfidences)) {
        return true;
    }
    for (std::size_t i = text.words.size(); i-- > 0;) {  // those before a word stay where they are
        const auto own =
            std::ranges::find(text.wordConfidences, text.words[i].begin, &std::pair<int32_t, int32_t>::first);
        const VObj::CInterval inside = FindInside(text, text.words[i]);
        if (own == text.wordConfidences.end() || !isUnsure(*own) || inside.begin == inside.end) {
            continue;
        }
        const COtherWord word{GetInside(text, text.words[i]), own->second,
                              std::ranges::binary_search(text.knownWords, own->first)};
        VObj::COptional<COtherWord> found = ReadAtSeveralSizes(word, GetPlace(text, i), read);
        if (!found) {
            return false;
        }
        own->second = std::max(own->second, found->confidence);
        if (!found->text.empty() && found->text != word.text) {
            TakeSizeOfFirstLetter(word.text, found->text);
            ReplaceLetters(inside, found->text, text);
        }
    }
    return true;
}

}  // namespace Recognition
