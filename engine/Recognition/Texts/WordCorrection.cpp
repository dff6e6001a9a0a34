#include "Recognition/Texts/WordCorrection.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/LetterPlaces.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

static bool IsFigure(const CReadLetter& letter) {
    return TextLayout::IsDigit(letter.text[0]);
}

/// Whether a mark reaches below the figures beside it.
static bool HasTail(const VObj::CRect& mark, const VObj::CRect& before, const VObj::CRect& behind) {
    return (mark.bottom - std::max(before.bottom, behind.bottom)) * 30 > std::max(Height(before), Height(behind));
}

/// In tables of small numbers, "4.7" is read as "47". In longer ones a third shape may be dirt.
static void AddLostPoint(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    if (letters.size() != 2 || word.shapes.size() != 3 || !IsFigure(letters[0]) || !IsFigure(letters[1])) {
        return;
    }
    const VObj::CRect& point = word.shapes[1];
    const int32_t height = std::max(Height(word.shapes[0]), Height(word.shapes[2]));
    const int32_t base = std::max(word.shapes[0].bottom, word.shapes[2].bottom);
    if ((base - point.top) * 3 < height && (base - point.top) * 10 > height && Width(point) * 10 >= height &&
        Width(point) * 4 <= height) {
        const bool isComma = HasTail(point, word.shapes[0], word.shapes[2]);
        letters.insert(letters.begin() + 1, {isComma ? u"," : u".", {point, SeenConfidence, false}, {}});
    }
}

/// Where the longest dash of a place is: all ink there is in the middle of small letters, though it may touch those
/// beside it.
static VObj::CInterval FindDash(const CReadWord& word, int32_t left, int32_t right) {
    const auto height = static_cast<int32_t>(word.smallLetterHeight);
    const CPix all = Cut(word.ink, {left, word.rect.top, right, word.rect.bottom});
    const CPix middle = Cut(word.ink, {left, word.baseline - height * 4 / 5, right, word.baseline - height / 4});
    VObj::CInterval dash;
    if (all != nullptr && middle != nullptr) {
        const CNumbers ink(pixCountPixelsByColumn(all.get()));
        const CNumbers inkOfDash(pixCountPixelsByColumn(middle.get()));
        for (int32_t x = 0, begin = 0; x < pixGetWidth(all.get()); ++x) {
            l_int32 black = 0;
            l_int32 blackOfDash = 0;
            numaGetIValue(ink.get(), x, &black);
            numaGetIValue(inkOfDash.get(), x, &blackOfDash);
            if (black == 0 || black != blackOfDash) {
                begin = x + 1;
            } else if (x + 1 - begin > dash.end - dash.begin) {
                dash = {begin, x + 1};
            }
        }
    }
    return {left + dash.begin, left + dash.end};
}

static bool IsLonger(int32_t length, const CReadWord& word, float letters) {
    return static_cast<float>(length) > letters * word.smallLetterHeight;
}

/// The engine loses dashes between words that touch their letters.
static void AddLostDash(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    const VObj::CInterval dash = FindDash(word, word.rect.left, word.rect.right);
    const auto narrow = static_cast<int32_t>(word.smallLetterHeight) / 4;  // the frames of letters are not exact
    const auto next = std::ranges::find_if(
        letters, [&](const CReadLetter& letter) { return letter.found.rect.left + narrow > dash.begin; });
    const auto mayBeDash = [](const CReadLetter& letter) {  // as some are in Asian scripts
        return letter.text[0] >= u'\u0590' && TextLayout::IsLetter(letter.text[0]);
    };
    if (IsLonger(dash.end - dash.begin, word, 1.7f) && next != letters.begin() && next != letters.end() &&
        dash.end + narrow < word.rect.right && std::ranges::none_of(letters, mayBeDash)) {
        const VObj::CRect place{dash.begin, word.rect.top, dash.end, word.rect.bottom};
        letters.insert(next, {u"\u2014", {place, SeenConfidence, false}, {}});
    }
}

/// The engine's models take the dash of "2010\u20132020" for a hyphen, though it is as wide as a figure and nearly
/// touches those beside it. One between words they take for the longest.
static void TellDashes(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    const auto isDash = [](const CReadLetter& letter) { return letter.IsOneOf(u"-\u2013\u2014_"); };
    if (std::ranges::none_of(letters, isDash)) {
        AddLostDash(word);
    } else if (letters.size() == 1 && letters[0].text == u"\u2014" && !IsLonger(Width(word.rect), word, 1.4f)) {
        letters[0].text = u"\u2013";
    }
    for (std::size_t i = 1; i + 1 < letters.size(); ++i) {
        if (letters[i].text == u"-" && IsFigure(letters[i - 1])) {
            const VObj::CRect& before = letters[i - 1].found.rect;
            const VObj::CRect& behind = letters[i + 1].found.rect;
            const VObj::CInterval dash = FindDash(word, before.left, behind.right);
            const int32_t length = dash.end - dash.begin;
            const bool isWide = IsLonger(length, word, 0.8f) && (behind.left - before.right) * 5 < length * 8;
            letters[i].text = isWide ? u"\u2013" : u"-";
        }
    }
}

/// Small ones are taken for points.
static void TellCommas(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    const bool arePlaced = letters.size() == word.shapes.size();
    for (std::size_t i = 1; arePlaced && i + 1 < letters.size(); ++i) {
        if (letters[i].text == u"." && letters[i].MayBe(u",", 50) && IsFigure(letters[i - 1]) &&
            IsFigure(letters[i + 1]) && HasTail(word.shapes[i], word.shapes[i - 1], word.shapes[i + 1])) {
            letters[i].text = u",";
        }
    }
}

/// The one in "3'949.75" is taken for a point or a figure.
static void TellApostrophes(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    for (std::size_t i = 1; i + 1 < letters.size(); ++i) {
        const VObj::CRect& before = letters[i - 1].found.rect;
        if (letters[i].found.rect.bottom < MiddleOf(before).y && letters[i].MayBe(u"'", 50) &&
            IsFigure(letters[i - 1]) && IsFigure(letters[i + 1])) {
            letters[i].text = u"'";
        }
    }
}

static bool HasHole(const CReadWord& word, const VObj::CRect& letter) {
    const CPix pixels = Cut(word.ink, letter);
    const CPix framed = pixels != nullptr ? Checked(pixAddBorder(pixels.get(), 1, 0)) : nullptr;
    return framed != nullptr && FindShapes(Checked(pixInvert(nullptr, framed.get())).get(), 4).size() > 1;
}

/// Where the strokes of a 3 or a 5 come close to each other, it is taken for an 8 or a 6. These have holes.
static void TellOpenFigures(CReadWord& word) {
    constexpr uint8_t leastQuality = 60;
    if (word.letters.size() != word.shapes.size()) {
        return;
    }
    for (CReadLetter& letter : word.letters) {
        const auto open = std::ranges::find_if(letter.others, [](const TextLayout::CReading& other) {
            return other.quality >= leastQuality && (other.text == u"3" || other.text == u"5");
        });
        if (letter.IsOneOf(u"68") && open != letter.others.end() && !HasHole(word, letter.found.rect)) {
            letter.text = open->text;
        }
    }
}

void CorrectWord(CReadWord& word, bool isTypewritten) {
    PlaceLetters(word);
    TellOpenFigures(word);
    TellApostrophes(word);
    AddLostPoint(word);
    TellCommas(word);
    // Letters that touch each other may be typewritten, too, where nothing tells it.
    if (!isTypewritten && word.shapes.size() + 2 >= word.letters.size()) {
        TellDashes(word);
    }
    DivideInk(word);
}

}  // namespace Recognition
