#include "Recognition/Texts/LetterShapes.h"

#include "Recognition/Texts/UnknownWords.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

namespace {

/// The word around a letter, which may be a number or a code.
VObj::CUnicodeStringView GetWordAround(const TextLayout::CRecognizedText& text, std::size_t position) {
    const TextLayout::CRecognizedWord* const word = text.FindWord(static_cast<int32_t>(position));
    return word != nullptr
               ? VObj::CUnicodeStringView(text.text).substr(static_cast<std::size_t>(word->begin),
                                                            static_cast<std::size_t>(word->end - word->begin))
               : VObj::CUnicodeStringView();
}

bool IsLetterO(char16_t unit) {
    return unit == u'O' || unit == u'o';
}

/// Of a script whose letters stand apart, and aren't thousands.
bool IsLoneLetter(char16_t unit) {
    constexpr char16_t firstHebrew = u'\u0590';
    return unit < firstHebrew && TextLayout::IsLetter(unit);
}

/// Whether a dictionary has the word around a letter.
bool IsInKnownWord(const TextLayout::CRecognizedText& text, std::size_t position) {
    const TextLayout::CRecognizedWord* const word = text.FindWord(static_cast<int32_t>(position));
    return word != nullptr && std::ranges::binary_search(text.knownWords, word->begin);
}

/// Whether a letter surely is what it was read as.
bool IsExample(const TextLayout::CRecognizedText& text, std::size_t position) {
    if (TextLayout::IsDigit(text.text[position])) {
        return std::ranges::none_of(GetWordAround(text, position), TextLayout::IsLetter);
    }
    return IsLoneLetter(text.text[position]) && !text.chars[position].isDoubtful && IsInKnownWord(text, position);
}

/// Whether the unit before or behind one is of some kind.
template <class Function>
bool IsBeside(const TextLayout::CRecognizedText& text, std::size_t position, Function&& isOfKind) {
    return (position > 0 && isOfKind(text.text[position - 1])) ||
           (position + 1 < text.text.size() && isOfKind(text.text[position + 1]));
}

/// Whether a letter may be another one. Nothing but their looks tells that of figures. In a word that dictionaries
/// have, two letters that touch each other may look like a third.
bool MayBeWrong(const TextLayout::CRecognizedText& text, std::size_t position) {
    const char16_t unit = text.text[position];
    return TextLayout::IsDigit(unit) ||
           (IsLoneLetter(unit) && text.chars[position].isDoubtful && !IsInKnownWord(text, position)) ||
           (IsLetterO(unit) && IsBeside(text, position, TextLayout::IsDigit));
}

/// Whether a letter may be another one in a word that no dictionary has.
bool MayBeMisspelt(const TextLayout::CRecognizedText& text, std::size_t position) {
    return IsLoneLetter(text.text[position]) && !IsInKnownWord(text, position);
}

/// How the examples of a kind look beside a letter.
struct CLikeness {
    int32_t count = 0;
    float nearest = 1;
    float second = 1;

    void Add(float distance) {
        ++count;
        second = std::min(second, std::max(nearest, distance));
        nearest = std::min(nearest, distance);
    }
};

/// Whether a letter may stand for another where it is: figures beside figures only, and letters in words that have
/// some. Many fonts draw upright strokes alike, and half a "u" is one. What stands beside a letter may have been drawn
/// in its place, where frames are moved.
bool MayStand(char16_t kind, const CDrawnLetter& letter) {
    constexpr VObj::CUnicodeStringView strokes = u"IJl1ij\u00EC\u00ED\u00EE\u00EF\u0131";
    const char16_t own = letter.Get();
    const auto isBeside = [&](auto&& isOfKind) { return IsBeside(*letter.text, letter.position, isOfKind); };
    if (TextLayout::ToSmallLetter(kind) == TextLayout::ToSmallLetter(own) || strokes.find(kind) != strokes.npos) {
        return false;
    }
    if (TextLayout::IsDigit(kind) && !TextLayout::IsDigit(own)) {
        return isBeside([](char16_t unit) { return TextLayout::IsDigit(unit) || IsLetterO(unit); }) &&
               std::ranges::any_of(GetWordAround(*letter.text, letter.position), TextLayout::IsDigit);
    }
    const bool isInWord = !TextLayout::IsDigit(own) || TextLayout::IsDigit(kind) ||
                          std::ranges::any_of(GetWordAround(*letter.text, letter.position), TextLayout::IsLetter);
    return isInWord && !isBeside([=](char16_t unit) { return unit == kind; });
}

/// Beside each kind of letters and figures.
using CLikenesses = VObj::CMap<char16_t, CLikeness>;

CLikenesses CompareWith(const VObj::CArray<const CDrawnLetter*>& examples, const CDrawnLetter& letter) {
    CLikenesses kinds;
    for (const CDrawnLetter* const example : examples) {
        if (example != &letter) {
            kinds[example->Get()].Add(GetDistance(letter.look, example->look));
        }
    }
    return kinds;
}

constexpr int32_t EnoughToTell = 3;

constexpr float Unlike = 0.03f;

/// Whether a letter is so much like an example of its own kind that its look can't make it another.
bool IsLikeOwnKind(const VObj::CArray<const CDrawnLetter*>& examples, const CDrawnLetter& letter) {
    return std::ranges::any_of(examples, [&](const CDrawnLetter* example) {
        return example != &letter && example->Get() == letter.Get() &&
               GetDistance(letter.look, example->look) <= Unlike;
    });
}

/// What a letter is: the kind that it is much more like than its own.
char16_t FindKind(const CDrawnLetter& letter, CLikenesses kinds) {
    constexpr float alike = 0.03f;
    constexpr float nearer = 3;
    constexpr float muchNearer = 10;  // where few of its own kind are known
    const CLikeness own = kinds[letter.Get()];
    const auto& [kind, found] =
        *std::ranges::min_element(kinds, {}, [](const auto& each) { return each.second.nearest; });
    const float least = std::max(Unlike, found.second * (own.count < EnoughToTell ? muchNearer : nearer));
    const bool isLikeIt = own.count > 0 && found.count >= EnoughToTell && found.nearest < alike && own.nearest > least;
    return isLikeIt && MayStand(kind, letter) ? kind : letter.Get();
}

/// The letters around one, which has another in its place.
VObj::CUnicodeString SpellWith(char16_t kind, const CDrawnLetter& letter) {
    const VObj::CUnicodeString& text = letter.text->text;
    const auto own = text.begin() + static_cast<std::ptrdiff_t>(letter.position);
    const auto begin = std::find_if_not(std::reverse_iterator(own), text.rend(), TextLayout::IsLetter).base();
    VObj::CUnicodeString word(begin, std::find_if_not(own, text.end(), TextLayout::IsLetter));
    word[static_cast<std::size_t>(own - begin)] = kind;
    return word;
}

/// The kind that a letter is as much like as its own, and that makes a known word of an unknown one.
char16_t FindSpelling(const CDrawnLetter& letter, CLikenesses kinds, const CDictionary& dictionary) {
    constexpr float alike = 0.04f;
    constexpr float asNear = 1.1f;
    constexpr std::size_t fewest = 4;  // shorter ones are abbreviations
    const char16_t unit = letter.Get();
    const CLikeness own = kinds[unit];
    std::erase_if(kinds, [&](const auto& each) {
        return each.second.count < EnoughToTell || each.second.nearest > std::min(alike, asNear * own.nearest) ||
               !TextLayout::IsLetter(each.first) || (unit > u'z' && each.first <= u'z');  // its accent was seen
    });
    const VObj::CUnicodeString word = SpellWith(unit, letter);
    if (own.count == 0 || kinds.empty() || word.size() < fewest || IsKnownInAnyCase(word, dictionary)) {
        return unit;
    }
    std::erase_if(kinds,
                  [&](const auto& each) { return !IsKnownInAnyCase(SpellWith(each.first, letter), dictionary); });
    const auto nearest = std::ranges::min_element(kinds, {}, [](const auto& each) { return each.second.nearest; });
    return nearest != kinds.end() ? nearest->first : unit;
}

/// Takes so many examples of each kind as are needed, and no more.
class CEnoughExamples {
public:
    bool Takes(const TextLayout::CRecognizedText& text, std::size_t position) {
        constexpr int32_t enough = 60;
        return IsExample(text, position) && counts[text.text[position]]++ < enough;
    }

private:
    VObj::CMap<char16_t, int32_t> counts;
};

}  // namespace

void TellLettersByShape(std::span<TextLayout::CRecognizedText* const> texts, PIX* gray, const CToPage& toPage,
                        const CDictionary& dictionary) {
    CEnoughExamples drawn;
    const VObj::CArray<CDrawnLetter> letters = DrawLetters(texts, gray, toPage, [&](const auto& text, std::size_t i) {
        return MayBeWrong(text, i) || MayBeMisspelt(text, i) || drawn.Takes(text, i);
    });
    CEnoughExamples taken;
    VObj::CArray<const CDrawnLetter*> examples;
    for (const CDrawnLetter& letter : letters) {
        if (taken.Takes(*letter.text, letter.position)) {
            examples.push_back(&letter);
        }
    }
    VObj::CArray<std::pair<const CDrawnLetter*, char16_t>> found;
    for (const CDrawnLetter& letter : letters) {
        const bool mayBeWrong = MayBeWrong(*letter.text, letter.position);
        const bool mayBeMisspelt = MayBeMisspelt(*letter.text, letter.position);
        if (!mayBeMisspelt && (!mayBeWrong || IsLikeOwnKind(examples, letter))) {
            continue;
        }
        const CLikenesses kinds = CompareWith(examples, letter);
        char16_t kind = mayBeWrong ? FindKind(letter, kinds) : letter.Get();
        if (kind == letter.Get() && mayBeMisspelt) {
            kind = FindSpelling(letter, kinds, dictionary);
        }
        if (kind != letter.Get()) {
            found.emplace_back(&letter, kind);
        }
    }
    const auto touchesNext = [](const auto& one, const auto& next) {  // "rn" looks like an "m" twice
        return one.first->text == next.first->text && one.first->position + 1 == next.first->position;
    };
    for (std::size_t i = 0; i < found.size(); ++i) {
        if ((i == 0 || !touchesNext(found[i - 1], found[i])) &&
            (i + 1 == found.size() || !touchesNext(found[i], found[i + 1]))) {
            found[i].first->Get() = found[i].second;
        }
    }
}

}  // namespace Recognition
