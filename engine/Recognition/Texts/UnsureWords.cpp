#include "Recognition/Texts/UnsureWords.h"

#include "Recognition/Texts/ReadText.h"

#include <TextLayout/Letters.h>

#include <algorithm>
#include <span>

namespace Recognition {

namespace {

constexpr int32_t Unsure = 88;

/// A word without the brackets and marks around it; empty where it is nothing else.
VObj::CInterval FindInside(const TextLayout::CRecognizedText& text, const TextLayout::CRecognizedWord& word) {
    constexpr VObj::CUnicodeStringView marks =
        u"()[]{}<>.,;:!?|*-\"'\u2013\u2014\u2018\u2019\u201A\u201C\u201D\u201E\u00AB\u00BB";
    return FindBetweenMarks(text, word, marks);
}

VObj::CUnicodeString GetInside(const TextLayout::CRecognizedText& text, const TextLayout::CRecognizedWord& word) {
    const VObj::CInterval inside = FindInside(text, word);
    return text.text.substr(static_cast<std::size_t>(inside.begin),
                            static_cast<std::size_t>(inside.end - inside.begin));
}

/// Alike for texts that only their line tells apart: large and small letters, plain strokes, and the marks in numbers.
/// Thin strokes are lost by themselves, too, so that the "e" of a known word may look like a "c".
VObj::CUnicodeString GetShapes(const VObj::CUnicodeString& word, bool isKnown) {
    constexpr std::pair<char16_t, char16_t> alike[] = {{u'l', u'i'}, {u'1', u'i'},      {u'|', u'i'}, {u'0', u'o'},
                                                       {u',', u'.'}, {u'\u2013', u'-'}, {u'e', u'c'}, {u'o', u'c'}};
    constexpr std::size_t alwaysAlike = 6;
    VObj::CUnicodeString shapes = TextLayout::ToSmallLetters(word);
    for (const auto& [from, to] : std::span(alike).first(isKnown ? std::size(alike) : alwaysAlike)) {
        std::ranges::replace(shapes, from, to);
    }
    return shapes;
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

bool AreAlike(const COtherWord& word, const COtherWord& other) {
    return GetShapes(word.text, word.isKnown) == GetShapes(other.text, word.isKnown);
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
    if (found->confidence < std::max(Likely, word.confidence + 1) || !found->isKnown || found->text.empty() ||
        word.text.find(found->text) != word.text.npos) {
        return COtherWord();
    }
    int32_t count = 1;
    for (const int32_t scale : {3, 1}) {
        const VObj::COptional<COtherWord> other = ReadOther(place, scale, read);
        if (!other) {
            return std::nullopt;
        }
        if (other->text == found->text && other->confidence >= std::max(Likely, word.confidence + 1)) {
            ++count;
            found->confidence = std::max(found->confidence, other->confidence);
        }
        const int32_t enough = word.isKnown ? 3 : 2;  // a known word is rarely another one
        if (count >= enough && found->confidence >= sure && MayBeInDictionary(found->text)) {
            return found;
        }
    }
    const bool isWhole = found->text.size() >= std::max<std::size_t>(word.text.size(), 2);
    return count == 3 && isWhole ? found : COtherWord();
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
