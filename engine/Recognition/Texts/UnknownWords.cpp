/*
 * Collects the words whose letters a dictionary lacks, pairs each with the single known word that
 * differs from it in one easily mistaken spot, and has them read again one by one through a
 * callback. The same trimming of marks makes the keys of the map and finds them again in the text,
 * so both passes depend on it alike. Corrections go into the text from its last word to its first.
 * Numbers in italics take a path of their own without a dictionary, where two readings must agree.
 * Once the callback returns nothing the work stops, and corrections already made stay in the text.
 */
#include "Recognition/Texts/UnknownWords.h"

#include "Recognition/Texts/ReadText.h"
#include "Recognition/Texts/TextComparison.h"
#include "Text/LineLooks.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

/// The letters of a word without the marks around them; empty where it is no plain word.
static VObj::CInterval FindLetters(const TextLayout::CRecognizedText& text, const TextLayout::CRecognizedWord& word) {
    constexpr std::ptrdiff_t fewest = 3;
    constexpr std::ptrdiff_t longestAbbreviation = 4;
    constexpr VObj::CUnicodeStringView opening = u"([{<'\"\u2018\u201A\u201C\u201E\u00AB";
    const auto end = text.text.begin() + word.end;
    const auto first = std::find_if(text.text.begin() + word.begin, end,
                                    [=](char16_t unit) { return opening.find(unit) == opening.npos; });
    // If there are only opening marks, first equals end, so the length has to be tested before
    // first is read.
    if (end - first < fewest || TextLayout::IsDigit(*first)) {
        return {};
    }
    const auto last = std::find_if_not(first + 1, end, TextLayout::IsLetter);  // the first may be taken for a sign
    // A hyphen, letter or digit behind the first run of letters shows that the run is only a
    // piece: "well-known" and "abc3" give nothing, while "(Haus)," gives "Haus".
    const bool isWhole = std::none_of(last, end, [](char16_t unit) {
        return unit == u'-' || TextLayout::IsLetter(unit) || TextLayout::IsDigit(unit);
    });
    // Four capitals such as "HAUS" are skipped as an abbreviation, but "STRASSE" is long enough to
    // be looked up.
    const bool isAbbreviation =
        last - first <= longestAbbreviation && std::none_of(first, last, TextLayout::IsSmallLetter);
    return isWhole && last - first >= fewest && !isAbbreviation
               ? VObj::CInterval{static_cast<int32_t>(first - text.text.begin()),
                                 static_cast<int32_t>(last - text.text.begin())}
               : VObj::CInterval();
}

static VObj::CUnicodeString GetText(const TextLayout::CRecognizedText& text, const VObj::CInterval& part) {
    return text.text.substr(static_cast<std::size_t>(part.begin), static_cast<std::size_t>(part.end - part.begin));
}

bool IsKnownInAnyCase(VObj::CUnicodeStringView word, const CDictionary& dictionary) {
    const VObj::CUnicodeString small = TextLayout::ToSmallLetters(word);
    // "House" has no capital behind its first letter and "HOUSE" no small one, so neither is held
    // back here and both may also be found in small letters.
    const bool isAbbreviation = word.substr(0, 1) != small.substr(0, 1) && word.substr(1) != small.substr(1) &&
                                std::ranges::any_of(word, TextLayout::IsSmallLetter);  // "RfD"
    return !isAbbreviation && (dictionary(word) || (small != word && dictionary(small)));
}

// Tries each single replacement, of a group of letters that look alike or of one letter by another
// of its width, and keeps the result only if exactly one known word comes out. Two mistakes in one
// word are not undone.
static VObj::CUnicodeString FindOnlyKnown(const VObj::CUnicodeString& word, const CDictionary& dictionary) {
    constexpr std::size_t fewest = 5;  // most shorter ones are like several
    constexpr std::pair<VObj::CUnicodeStringView, VObj::CUnicodeStringView> alike[] = {
        {u"mn", u"um"}, {u"nm", u"mu"}, {u"in", u"m"}, {u"ni", u"m"}, {u"m", u"in"}, {u"m", u"ni"}, {u"li", u"h"},
        {u"hi", u"h"},  {u"cl", u"d"},  {u"d", u"cl"}, {u"ii", u"n"}, {u"n", u"ii"}, {u"n", u"ri"}, {u"ri", u"n"}};
    constexpr VObj::CUnicodeStringView equallyWide[] = {u"fijlrt", u"abcdeghknopqsuvxyz", u"mw"};
    VObj::CUnicodeString only;
    // Starting as true for short words turns every later try into a no-op, so they end up empty
    // without a look into the dictionary.
    bool areSeveral = word.size() < fewest;
    const auto tryWith = [&](std::size_t begin, std::size_t count, VObj::CUnicodeStringView letters) {
        const VObj::CUnicodeString other = VObj::CUnicodeString(word).replace(begin, count, letters);
        if (!areSeveral && other != word && other != only && IsKnownInAnyCase(other, dictionary)) {
            // The first hit finds only still empty and leaves this false; a second, different one
            // sets it, which stops further lookups. Reaching the same word in two ways doesn't
            // count as a second hit.
            areSeveral = !only.empty();
            only = other;
        }
    };
    for (std::size_t i = 0; i < word.size(); ++i) {
        for (const auto& [from, to] : alike) {
            if (word.compare(i, from.size(), from) == 0) {
                tryWith(i, from.size(), to);
            }
        }
        for (const VObj::CUnicodeStringView letters : equallyWide) {
            // The first letter is not exchanged by width, though a pair from the list above may
            // still change it. From "hcuse" the "c" at 1 leads to "house", since "c" and "o" are
            // in one group.
            const bool areTheirs = i > 0 && letters.find(TextLayout::ToSmallLetter(word[i])) != letters.npos;
            for (const char16_t letter : areTheirs ? letters : VObj::CUnicodeStringView()) {
                const char16_t other = TextLayout::IsSmallLetter(word[i]) ? letter : TextLayout::ToCapital(letter);
                tryWith(i, 1, {&other, 1});
            }
        }
    }
    return areSeveral ? VObj::CUnicodeString() : only;
}

// Words are counted each time they occur, not once per spelling, so a repeated unknown name weighs
// more in the share of unknown words.
CUnknownWords FindUnknownWords(const TextLayout::CRecognizedText& text, const CDictionary& dictionary) {
    constexpr int32_t enough = 20;
    CUnknownWords unknown;
    int32_t count = 0;
    int32_t unknownCount = 0;
    for (const TextLayout::CRecognizedWord& each : text.words) {
        const VObj::CUnicodeString word = GetText(text, FindLetters(text, each));
        count += word.empty() ? 0 : 1;
        // A spelling that is already in the map is counted without another lookup. The search by
        // the word's beginning needs knownWords in ascending order.
        if (!word.empty() && (unknown.contains(word) || (!std::ranges::binary_search(text.knownWords, each.begin) &&
                                                         !IsKnownInAnyCase(word, dictionary)))) {
            unknown.emplace(word, VObj::CUnicodeString());
            ++unknownCount;
        }
    }
    // Of 20 words, 10 unknown ones are kept but 11 empty the result; with fewer than 20 the share
    // isn't judged.
    if (count >= enough && 2 * unknownCount > count) {
        return {};
    }
    // Comes after the test of the share because it asks the dictionary many times for each word.
    for (auto& [word, only] : unknown) {
        only = FindOnlyKnown(word, dictionary);
    }
    return unknown;
}

VObj::CRect GetPlace(const TextLayout::CRecognizedText& text, std::size_t word) {
    const auto getLetter = [&](int32_t position) { return text.chars[static_cast<std::size_t>(position)].rect; };
    const TextLayout::CRecognizedWord& own = text.words[word];
    // Takes the first line that ends at or behind the word, which needs lines in the order of the
    // text and a line for every word, as the result is used unchecked.
    const auto line =
        std::ranges::find_if(text.lines, [&](const TextLayout::CRecognizedLine& each) { return each.end >= own.end; });
    const int32_t near = Height(line->rect) / 3;
    VObj::CRect place{getLetter(own.begin).left, line->rect.top, getLetter(own.end - 1).right, line->rect.bottom};
    const int32_t before = own.begin > line->begin ? place.left - getLetter(text.words[word - 1].end - 1).right : near;
    const int32_t behind = own.end < line->end ? getLetter(text.words[word + 1].begin).left - place.right : near;
    place.left -= std::clamp(before / 2, 0, near);
    place.right += std::clamp(behind / 2, 0, near);
    return place;
}

bool LosesStrokes(const VObj::CUnicodeString& found, const VObj::CUnicodeString& word) {
    return std::ranges::equal(found, word, [](char16_t seen, char16_t own) {
        return seen == own || (seen <= u'z' && own > u'z') || (seen == u'O' && own == u'Q');
    });
}

bool MayBeSpelt(const VObj::CUnicodeString& found, const VObj::CUnicodeString& word) {
    constexpr std::size_t fewest = 4;
    constexpr double alike = 0.6;
    constexpr VObj::CUnicodeStringView signs = u"/'\u00B5\u2019";
    const auto isLetter = [=](char16_t unit) { return TextLayout::IsLetter(unit) || signs.find(unit) != signs.npos; };
    // The reading may be longer, but at most one letter shorter than the word. The last test also
    // turns down the word itself, so that it isn't counted as a new spelling.
    return found.size() >= fewest && found.size() + 1 >= word.size() && std::ranges::all_of(found, isLetter) &&
           std::ranges::find(word, u'-') == word.end() && GetCommonShare(word, found) >= alike &&
           !LosesStrokes(found, word);
}

/// What a word is read as by itself, at several sizes: a known word, or itself where that is what stands there. Empty
/// when that isn't clear, nothing when it was stopped.
static VObj::COptional<VObj::CUnicodeString> ReadAlone(const VObj::CUnicodeString& word, const VObj::CRect& place,
                                                       const CReadAlone& read) {
    constexpr int32_t likely = 50;
    constexpr int32_t likelier = 75;  // where letters are missing, which may have been cut off
    constexpr int32_t sure = 80;
    constexpr double alike = 2.0 / 3;
    VObj::CUnicodeString best;
    int32_t confidence = 0;
    bool isAlwaysAlike = true;
    VObj::CMap<VObj::CUnicodeString, int32_t> others;
    for (const int32_t scale : {2, 3, 1}) {
        const VObj::COptional<CLoneReading> reading = read(place, scale);
        if (!reading) {
            return std::nullopt;
        }
        const TextLayout::CRecognizedText& text = reading->text;
        // Several words in the place of one count as an empty reading.
        VObj::CUnicodeString found =
            text.words.size() == 1 ? GetText(text, FindLetters(text, text.words.front())) : VObj::CUnicodeString();
        // Only its line tells how large a letter is.
        if (TextLayout::ToSmallLetters(found) == TextLayout::ToSmallLetters(word)) {
            found = word;
        }
        const bool isAlike = GetCommonShare(word, found) >= alike;
        // A known word replaces an earlier one only with higher confidence: after one at 60 the
        // next needs 61, or 75 if it is shorter than the word.
        const int32_t least = std::max(found.size() < word.size() ? likelier : likely, confidence + 1);
        if (isAlike && reading->isKnown && reading->confidence >= least) {
            best = found;
            confidence = reading->confidence;
        }
        // Ends early on a sure reading that is like the word. If an earlier size gave a known
        // word, that one wins even where this reading repeats the original.
        if (isAlike && reading->confidence >= sure && (!best.empty() || found == word)) {
            return best.empty() ? word : best;
        }
        isAlwaysAlike &= found == word;
        // Unsure or unlikely readings still get an entry, but with 0, so a spelling needs two
        // sizes to exceed 1 below.
        others[found] += reading->confidence >= sure && MayBeSpelt(found, word) ? 1 : 0;
    }
    const auto other = std::ranges::find_if(others, [](const auto& each) { return each.second > 1; });
    // The same reading at all sizes confirms the word; a spelling seen twice only counts where no
    // known word was found.
    return isAlwaysAlike ? word : best.empty() && other != others.end() ? other->first : best;
}

bool ReadUnknownWords(CUnknownWords unknown, const CReadAlone& read, TextLayout::CRecognizedText& text) {
    for (std::size_t i = text.words.size(); i-- > 0 && !unknown.empty();) {  // those before a word stay where they are
        const VObj::CInterval letters = FindLetters(text, text.words[i]);
        const VObj::CUnicodeString word = GetText(text, letters);
        const auto own = unknown.find(word);
        // Words without plain letters give an empty string, which is no key of the map, so they
        // end here too.
        if (own == unknown.end()) {
            continue;
        }
        const VObj::COptional<VObj::CUnicodeString> found = ReadAlone(word, GetPlace(text, i), read);
        if (!found) {
            return false;
        }
        // An unclear reading falls back on the known word from the map; if that is empty as well,
        // the text stays as it is.
        const VObj::CUnicodeString& better = found->empty() ? own->second : *found;
        if (better == word) {
            unknown.erase(own);  // a name, which isn't read again
        } else if (!better.empty()) {
            ReplaceLetters(letters, better, text);
        }
    }
    return true;
}

/// A word without the brackets and marks around it. Empty where it has less than two figures, or letters.
static VObj::CInterval FindNumber(const TextLayout::CRecognizedText& text, const TextLayout::CRecognizedWord& word) {
    const VObj::CInterval inside = FindBetweenMarks(text, word, u"()[].,;:");
    const auto begin = text.text.begin();
    // Figures are counted between the marks, but a letter anywhere in the word rules it out: "(7)"
    // has too few figures, and "A12" has a letter.
    const bool isNumber = std::count_if(begin + inside.begin, begin + inside.end, TextLayout::IsDigit) > 1 &&
                          std::none_of(begin + word.begin, begin + word.end, TextLayout::IsLetter);
    return isNumber ? inside : VObj::CInterval();
}

bool ReadLeaningNumbers(const CReadAlone& read, TextLayout::CRecognizedText& text) {
    constexpr int32_t likely = 50;
    // Goes backwards since a replacement of another length would shift the words behind it.
    for (std::size_t i = text.words.size(); i-- > 0;) {
        const VObj::CInterval own = FindNumber(text, text.words[i]);
        if (own.begin == own.end || TextLayout::GetSlant(text, text.words[i]) < TextLayout::LeastSlant) {
            continue;
        }
        const VObj::CUnicodeString number = GetText(text, own);
        VObj::CUnicodeString other;
        for (const int32_t scale : {2, 1}) {  // both have to tell the same
            const VObj::COptional<CLoneReading> reading = read(GetPlace(text, i), scale);
            if (!reading) {
                return false;
            }
            const VObj::CUnicodeString found =
                reading->text.words.size() == 1 && reading->confidence >= likely
                    ? GetText(reading->text, FindNumber(reading->text, reading->text.words.front()))
                    : VObj::CUnicodeString();
            // A shorter reading is turned down as one that lost figures; this also drops the empty
            // string of an unsure reading.
            const bool isOther = found.size() >= number.size() && found != number;
            // The larger size proposes a number and the original size must repeat it. Any other
            // result empties it, which ends the loop and keeps the old number.
            other = isOther && (scale == 2 || found == other) ? found : VObj::CUnicodeString();
            if (other.empty()) {
                break;
            }
        }
        if (!other.empty()) {
            ReplaceLetters(own, other, text);
        }
    }
    return true;
}

}  // namespace Recognition
