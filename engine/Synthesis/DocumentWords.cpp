#include "Synthesis/DocumentWords.h"

#include "Text/PlacedText.h"

#include <TextLayout/Letters.h>
#include <TextLayout/Paragraph.h>

namespace Synthesis {

namespace {

bool IsInWord(char16_t unit) {
    return unit == u'-' || (unit >= u'A' && unit <= u'Z') || (unit >= u'a' && unit <= u'z') ||
           (unit >= u'\u00C0' && unit < u'\u2000');
}

/// A hyphen that ends a line or the text. It may already be marked as one that only the line's end asked for.
bool IsHyphenAtEnd(VObj::CUnicodeStringView text, std::size_t index) {
    return index < text.size() && (text[index] == u'-' || text[index] == u'\u00AC') &&
           (index + 1 == text.size() || TextLayout::IsLineEnd(text[index + 1]));
}

}  // namespace

void CDocumentWords::Add(VObj::CUnicodeStringView text) {
    for (std::size_t i = 0; i + 1 < text.size(); ++i) {
        lineEnds += TextLayout::IsLineEnd(text[i]) ? 1 : 0;
        hyphens += IsHyphenAtEnd(text, i) ? 1 : 0;
    }
    for (std::size_t begin = 0; begin < text.size();) {
        std::size_t end = begin;
        while (end < text.size() && IsInWord(text[end])) {
            ++end;
        }
        const bool isBroken =
            IsHyphenAtEnd(text, begin - 2) || IsHyphenAtEnd(text, end - 1) || IsHyphenAtEnd(text, end);
        if (end > begin && !isBroken) {
            const VObj::CUnicodeString word = TextLayout::ToSmallLetters(text.substr(begin, end - begin));
            words.insert(word);
            if (const std::size_t hyphen = word.find(u'-'); hyphen != word.npos) {
                words.insert(word.substr(0, hyphen + 1));
            }
        }
        begin = end + 1;
    }
}

/// Whether a word ends with one that links others, as in "rez-de-chauss\u00E9e".
static bool EndsWithLink(VObj::CUnicodeStringView word) {
    constexpr VObj::CUnicodeStringView links[] = {u"-de", u"-du", u"-des", u"-en",     u"-sur", u"-sous",
                                                  u"-le", u"-la", u"-les", u"-\u00E0", u"-moi", u"-toi",
                                                  u"-in", u"-of", u"-the", u"-to"};
    return std::ranges::any_of(links, [=](VObj::CUnicodeStringView each) { return word.ends_with(each); });
}

/// Whether English links a word to the one before it, as in "school-related". Behind a prefix it is one word with that.
static bool IsLinked(VObj::CUnicodeStringView first, VObj::CUnicodeStringView second) {
    constexpr VObj::CUnicodeStringView linked[] = {u"adjusted", u"based",    u"depth",     u"driven",   u"employed",
                                                   u"funded",   u"granting", u"income",    u"known",    u"level",
                                                   u"oriented", u"owned",    u"providing", u"related",  u"scale",
                                                   u"sized",    u"specific", u"term",      u"weighted", u"year"};
    constexpr VObj::CUnicodeStringView prefixes[] = {u"un", u"re", u"dis", u"mis", u"inter", u"over", u"under"};
    return std::ranges::find(linked, second) != std::end(linked) &&
           std::ranges::find(prefixes, first) == std::end(prefixes);
}

/// Whether English words end so, and none is only that, as in "breath-ing" and "ques-tions".
static bool IsOnlyEnding(VObj::CUnicodeStringView second) {
    constexpr VObj::CUnicodeStringView endings[] = {u"ance", u"cies", u"ence",  u"ing",  u"ings",  u"ment", u"ments",
                                                    u"ness", u"sion", u"sions", u"tion", u"tions", u"tive", u"ture"};
    return std::ranges::find(endings, second) != std::end(endings);
}

/// Whether other words go on over the place of a hyphen as its own word would: "version" does so for "ver-sions".
bool CDocumentWords::HasWordAcross(VObj::CUnicodeStringView first, VObj::CUnicodeStringView second) const {
    constexpr std::size_t fewest = 3;
    const VObj::CUnicodeString beginning = VObj::CUnicodeString(first) + VObj::CUnicodeString(second.substr(0, fewest));
    const auto word = words.lower_bound(beginning);
    return first.size() >= fewest && second.size() >= fewest && word != words.end() && word->starts_with(beginning);
}

std::pair<VObj::CUnicodeString, VObj::CUnicodeString> CDocumentWords::FindHalves(VObj::CUnicodeStringView before,
                                                                                 VObj::CUnicodeStringView after) {
    const auto firstOf = [](auto begin, auto end) { return std::find_if_not(begin, end, IsInWord); };
    return {TextLayout::ToSmallLetters({firstOf(before.rbegin(), before.rend()).base(), before.end()}),
            TextLayout::ToSmallLetters({after.begin(), firstOf(after.begin(), after.end())})};
}

bool CDocumentWords::HasJoined(VObj::CUnicodeStringView before, VObj::CUnicodeStringView after) const {
    const auto [first, second] = FindHalves(before, after);
    return words.contains(first + second);
}

bool CDocumentWords::IsOnlyAtLineEnd(VObj::CUnicodeStringView before, VObj::CUnicodeStringView after) const {
    const auto [first, second] = FindHalves(before, after);
    if (words.contains(first + second) || IsOnlyEnding(second) || HasWordAcross(first, second)) {
        return true;
    }
    // Who breaks words breaks several. But a half of two letters is a syllable.
    const bool isOnlyHyphen = hyphens == 1 && lineEnds >= 6 && std::min(first.size(), second.size()) > 2;
    if (EndsWithLink(first) || IsLinked(first, second) || TextLayout::BeginsWithConjunction(after)) {
        return false;
    }
    if (isOnlyHyphen || first.size() == 1) {  // nobody breaks one behind its first letter, but there are e-mails
        return false;
    }
    const bool areWords = std::min(first.size(), second.size()) >= 4 && words.contains(first) && words.contains(second);
    // What is a part of one such word is so in others: "half-year" and "half-term".
    return !words.contains(first + u'-') && !words.contains(first + u'-' + second) && !areWords;
}

}  // namespace Synthesis
