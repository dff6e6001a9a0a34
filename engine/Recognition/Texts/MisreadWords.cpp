#include "Recognition/Texts/MisreadWords.h"

#include "Recognition/Texts/Stems.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

namespace {

/// Puts another text in the place of one letter, or of two.
struct CChange {
    std::size_t begin = 0;
    std::size_t count = 0;
    VObj::CUnicodeString text;
};

/// A word without the marks around it.
class CCore {
public:
    explicit CCore(const CReadWord& itsWord) : word(itsWord) {
        const auto isLetter = [](const CReadLetter& letter) { return TextLayout::IsLetter(letter.text[0]); };
        const auto first = std::ranges::find_if(word.letters, isLetter);
        const auto last = std::find_if(word.letters.rbegin(), word.letters.rend(), isLetter).base();
        begin = static_cast<std::size_t>(first - word.letters.begin());
        end = std::max(begin, static_cast<std::size_t>(last - word.letters.begin()));
    }

    std::size_t GetLength() const { return end - begin; }
    VObj::CUnicodeString GetText(const CChange& change) const {
        VObj::CUnicodeString text;
        for (std::size_t i = begin; i < end; ++i) {
            const bool isChanged = i >= change.begin && i < change.begin + change.count;
            text += !isChanged ? word.letters[i].text : i == change.begin ? change.text : VObj::CUnicodeString();
        }
        return text;
    }
    /// "rn" is taken for an "m", an "r" or "rm", and "ar" for an "m", and the engine is in doubt.
    VObj::CArray<CChange> FindJoined() const;
    /// What else the engine finds possible. An accent was seen, so it stays, and none was above a letter that is low.
    /// Short words may well be names or abbreviations, so there it has to be nearly as likely.
    VObj::CArray<CChange> FindOthers() const;

private:
    const CReadWord& word;
    std::size_t begin = 0;
    std::size_t end = 0;
};

VObj::CArray<CChange> CCore::FindJoined() const {
    VObj::CArray<CChange> changes;
    for (std::size_t i = begin; i < end; ++i) {
        const CReadLetter& letter = word.letters[i];
        const bool isBeforeM = i + 1 < end && word.letters[i + 1].text == u"m";
        if ((letter.text == u"m" && (!word.isKnown || letter.MayBe(u"r", 20))) ||
            (letter.text == u"r" && letter.MayBe(u"m", 50))) {
            changes.push_back({i, letter.text == u"r" && isBeforeM ? std::size_t{2} : std::size_t{1}, u"rn"});
        }
        if (letter.text == u"m" && letter.MayBe(u"a", 50)) {
            changes.push_back({i, 1, u"ar"});
        }
    }
    return changes;
}

VObj::CArray<CChange> CCore::FindOthers() const {
    constexpr std::size_t fewestOfLongWords = 5;
    const bool isShort = GetLength() < fewestOfLongWords;
    const uint8_t leastQuality = isShort ? 45 : 5;
    VObj::CArray<CChange> changes;
    for (std::size_t i = begin; i < end; ++i) {
        const CReadLetter& letter = word.letters[i];
        if (isShort && !TextLayout::IsSmallLetter(letter.text[0])) {
            continue;
        }
        for (const TextLayout::CReading& other : letter.others) {
            const bool losesAccent = letter.text[0] > u'z' && other.text[0] <= u'z';
            const bool isLow = static_cast<float>(Height(letter.found.rect)) <
                               (TextLayout::IsSmallLetter(letter.text[0]) ? 1.15f : 1.5f) * word.smallLetterHeight;
            const bool winsAccent = isLow && letter.text[0] <= u'z' && other.text[0] > u'z';
            const bool isAsLow = !isShort || TextLayout::IsSmallLetter(other.text[0]);
            if (other.quality >= leastQuality && TextLayout::IsLetter(other.text[0]) && !losesAccent && !winsAccent &&
                isAsLow) {
                changes.push_back({i, 1, other.text});
            }
        }
    }
    return changes;
}

void Apply(const CChange& change, CReadWord& word) {
    const auto first = word.letters.begin() + static_cast<std::ptrdiff_t>(change.begin);
    first->text = change.text;
    if (change.count == 2) {
        first->found.rect = Joined(first->found.rect, first[1].found.rect);
        word.letters.erase(first + 1);
    }
}

}  // namespace

/// Whether all parts of a compound are known.
static bool IsKnown(VObj::CUnicodeStringView word, const CDictionary& dictionary) {
    for (std::size_t begin = 0; begin <= word.size();) {
        const std::size_t end = std::min(word.find(u'-', begin), word.size());
        if (!dictionary(word.substr(begin, end - begin))) {
            return false;
        }
        begin = end + 1;
    }
    return true;
}

/// The "I" of "/mportant" leans, and was taken for a stroke. Those before the folders of a path stay.
static void RestoreLeaningI(CReadWord& word, const CDictionary& dictionary) {
    constexpr std::size_t fewest = 4;
    const CCore rest(word);
    if (rest.GetLength() < fewest || !word.letters[0].IsOneOf(u"/|") ||
        !TextLayout::IsLetter(word.letters[1].text[0])) {
        return;
    }
    const VObj::CUnicodeString known = rest.GetText({});
    if (!IsKnown(known, dictionary) && IsKnown(u"I" + known, dictionary)) {
        word.letters[0].text = u"I";
    }
}

/// The "I" of "Ireland" is taken for an "l". Where no dictionary knows the word, or both, only the letter's serifs
/// tell.
static void RestoreFirstI(CReadWord& word, const CDictionary& dictionary) {
    constexpr uint8_t leastQuality = 50;
    constexpr std::size_t fewest = 3;
    const auto isLetter = [](const CReadLetter& letter) { return TextLayout::IsLetter(letter.text[0]); };
    const auto first = std::ranges::find_if(word.letters, isLetter);
    const VObj::CUnicodeString own = CCore(word).GetText({});
    if (own.size() < fewest || first->text != u"l" || !TextLayout::IsSmallLetter(own[1])) {
        return;
    }
    const bool isOwnKnown = IsKnown(own, dictionary);
    const bool isOtherKnown = IsKnown(u"I" + own.substr(1), dictionary);
    const bool isInDoubt = isOwnKnown == isOtherKnown && (!isOwnKnown || first->MayBe(u"I", leastQuality));
    if ((!isOwnKnown && isOtherKnown) || (isInDoubt && HasSerifsOfI(word, first->found.rect))) {
        first->text = u"I";
    }
}

/// Whether the engine also finds each letter of the "rn" in the place of an "m", as in "turn", which it takes for
/// "tum". It hardly ever does where there is an "m".
static bool AreBothSeen(const CReadLetter& letter) {
    constexpr uint8_t likely = 50;
    return letter.text == u"m" && letter.MayBe(u"r", likely) && letter.MayBe(u"n", likely);
}

void RestoreKnownWord(CReadWord& word, const CDictionary& dictionary) {
    constexpr std::size_t fewest = 2;
    constexpr std::size_t fewestOfJoined = 4;  // nearly every shorter one is a word or an abbreviation
    constexpr std::size_t fewestOfSeen = 3;
    RestoreLeaningI(word, dictionary);
    RestoreFirstI(word, dictionary);
    const CCore core(word);
    if (core.GetLength() < fewest) {
        return;
    }
    const auto isUnknown = [&](const CChange& change) { return !IsKnown(core.GetText(change), dictionary); };
    const bool isKnown = word.isKnown || !isUnknown({});
    VObj::CArray<CChange> changes = core.GetLength() < fewestOfSeen ? VObj::CArray<CChange>() : core.FindJoined();
    std::erase_if(changes, [&](const CChange& change) {  // "comers" is a word, too, but has one shape less
        const bool isWhole = word.letters.size() + change.text.size() - change.count == word.shapes.size();
        const bool mayStay = core.GetLength() >= fewestOfJoined && (!isKnown || isWhole);
        return !(mayStay || AreBothSeen(word.letters[change.begin])) || isUnknown(change);
    });
    if (changes.empty() && !isKnown) {
        changes = core.FindOthers();
        std::erase_if(changes, isUnknown);
    }
    if (changes.size() == 1) {
        Apply(changes.front(), word);
    }
}

}  // namespace Recognition
