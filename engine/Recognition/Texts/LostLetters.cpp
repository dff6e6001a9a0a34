#include "Recognition/Texts/LostLetters.h"

#include "Recognition/Texts/LetterForms.h"
#include "Recognition/Texts/LetterPlaces.h"
#include "Recognition/Texts/SmallShapes.h"
#include "Text/LineLooks.h"

#include <TextLayout/Letters.h>

#include <algorithm>
#include <span>
#include <utility>

namespace Recognition {

void TakeShapesBetween(CReadWord& word) {
    if (!word.lastEnd || !word.nextBegin || word.rect.left >= *word.lastEnd) {
        return;
    }
    const VObj::CRect room = {*word.lastEnd, word.baseline - static_cast<int32_t>(1.8f * word.smallLetterHeight),
                              *word.nextBegin, word.baseline + static_cast<int32_t>(0.5f * word.smallLetterHeight)};
    VObj::CArray<VObj::CRect> found = room.IsEmpty() ? VObj::CArray<VObj::CRect>() : FindLetterShapes(word.ink, room);
    if (found.size() == word.letters.size() && found.front().left > room.left && found.back().right < room.right) {
        word.shapes = std::move(found);
    }
}

void AddLostInitial(CReadWord& word) {
    VObj::CArray<VObj::CRect>& shapes = word.shapes;
    const VObj::CRect& own = word.letters[0].found.rect;
    const int32_t farthest = own.left - 2 * word.lineHeight;
    const int32_t end = std::max(word.lastEnd.value_or(farthest), farthest);
    if (word.letters.size() == 2 && word.letters[1].text == u"%" && !shapes.empty() && Width(own) <= 2) {
        shapes = {FrameOf(shapes)};  // its parts may stand apart
    }
    if (shapes.size() + 1 != word.letters.size() || Width(own) > 2 || end + 1 >= own.left) {
        return;
    }
    const int32_t top = word.baseline - static_cast<int32_t>(1.5f * word.smallLetterHeight);
    const VObj::CRect before = {end + 1, std::min(own.top, top), own.left, own.bottom};
    const VObj::CArray<VObj::CRect> found = FindLetterShapes(word.ink, before);
    if (found.size() == 1 && found.front().left > before.left) {  // else it is the end of the last letter
        shapes.insert(shapes.begin(), found.front());
    }
}

void AddLostEnd(CReadWord& word) {
    const VObj::CArray<CReadLetter>& letters = word.letters;
    VObj::CArray<VObj::CRect>& shapes = word.shapes;
    constexpr VObj::CUnicodeStringView narrow = u"1Iil!|";
    const VObj::CRect& own = letters.back().found.rect;
    const char16_t last = letters.back().text[0];
    if (shapes.empty() || shapes.size() + 1 != letters.size() || Width(own) * 4 > Height(own) ||
        (TextLayout::IsMark(last) && last != u':') || narrow.find(last) != narrow.npos) {
        return;
    }
    const VObj::CRect behind = {word.rect.right, word.rect.top, word.rect.right + 2 * word.lineHeight,
                                word.rect.bottom};
    const VObj::CArray<VObj::CRect> found = FindLetterShapes(word.ink, behind);
    const auto blank = static_cast<int32_t>(word.blank / 2);
    if (!found.empty() && found.front().left - behind.left > blank &&
        (found.size() == 1 || found[1].left - found[0].right > blank)) {
        shapes.push_back(found.front());
        const bool isInNumber =
            letters.size() > 1 && TextLayout::IsDigit(last) && TextLayout::IsDigit(letters[letters.size() - 2].text[0]);
        word.isEndApart = !isInNumber;  // where a "1" has much room beside it
    }
}

void AddLostMinus(CReadWord& word) {
    const VObj::CArray<VObj::CRect>& shapes = word.shapes;
    if (shapes.size() == word.letters.size() + 1 && BeginsAmount(word.letters[0].text[0]) &&
        IsDashBeside(shapes[0], shapes[1]) && word.letters[0].found.rect.left < shapes[0].right) {
        word.letters.insert(word.letters.begin(), {u"-", {shapes[0], SeenConfidence, false}, {}});
    }
}

void AddLostMarks(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    if (word.shapes.size() <= letters.size()) {
        return;
    }
    VObj::CUnicodeString number;
    std::ranges::for_each(letters, [&](const CReadLetter& letter) { number += letter.text[0]; });
    for (const CLostMark& lost : FindLostMarks(number, word.shapes)) {
        letters.insert(letters.begin() + static_cast<std::ptrdiff_t>(lost.letter),
                       {VObj::CUnicodeString(1, lost.mark), {{}, SeenConfidence, false}, {}});
    }
}

/// As in "49 m" and "km". Behind longer words stand the marks of notes.
static bool EndsWithMetres(const CReadWord& word) {
    const auto isNoLetter = [](const CReadLetter& letter) { return !TextLayout::IsLetter(letter.text[0]); };
    const auto unit = std::find_if(word.letters.rbegin(), word.letters.rend(), isNoLetter);
    return word.letters.back().text == u"m" && unit - word.letters.rbegin() <= 2;
}

void AddLostRaised(CReadWord& word) {
    if (word.shapes.size() != word.letters.size() + 1 || !EndsWithMetres(word)) {
        return;
    }
    const VObj::CRect& raised = word.shapes.back();
    if (const CPix pixels = word.IsRaised(raised) ? Cut(word.ink, raised) : nullptr) {
        const char16_t letter = CorrectByForm(u'?', pixels.get(), static_cast<float>(Height(raised)), EAlone::Nothing);
        word.letters.push_back({VObj::CUnicodeString(1, letter), {raised, SeenConfidence, false}, {}});
    }
}

/// Whether a point and a raised letter may follow, as in "3.\u00BA" and "n.\u00BA": behind sentences and years stand
/// the marks of notes. Where blanks are lost, as in "3.\u00BA a 6.\u00BA", the first one tells the others.
static bool AreBeforeOrdinal(std::span<const CReadLetter> letters) {
    constexpr std::size_t mostFigures = 2;
    const auto isFigure = [](const CReadLetter& letter) { return TextLayout::IsDigit(letter.text[0]); };
    const auto isOrdinal = [](const CReadLetter& letter) { return letter.IsOneOf(u"\u00AA\u00BA"); };
    return std::ranges::any_of(letters, isOrdinal) || (letters.size() == 1 && letters[0].IsOneOf(u"nN")) ||
           (!letters.empty() && letters.size() <= mostFigures && std::ranges::all_of(letters, isFigure));
}

/// What a raised shape right behind a point is; 0 if it is no letter of ordinals.
static char16_t ReadOrdinal(const CReadWord& word, std::size_t raised) {
    const VObj::CRect& point = word.shapes[raised - 1];
    const bool mayBe = static_cast<float>(Height(point)) < 0.4f * word.smallLetterHeight &&
                       point.bottom > word.shapes[raised].bottom && word.IsRaised(word.shapes[raised]);
    const CPix pixels = mayBe ? Cut(word.ink, word.shapes[raised]) : nullptr;
    return pixels == nullptr               ? u'\0'
           : IsRaisedA(pixels.get())       ? u'\u00AA'
           : CountHoles(pixels.get()) == 1 ? u'\u00BA'
                                           : u'\0';
}

/// The letters that the engine has read in some shapes, which follow each other. Its frames tell only where it has
/// found more or fewer letters than there are shapes.
static std::pair<std::size_t, std::size_t> FindLettersOf(const VObj::CArray<CReadLetter>& letters,
                                                         const VObj::CArray<VObj::CRect>& shapes, std::size_t first,
                                                         std::size_t last) {
    if (letters.size() == shapes.size()) {
        return {first, last + 1};
    }
    const auto countBefore = [&](int32_t x) {
        const auto isBefore = [=](const CReadLetter& letter) { return MiddleOf(letter.found.rect).x < x; };
        return static_cast<std::size_t>(std::ranges::partition_point(letters, isBefore) - letters.begin());
    };
    const std::size_t begin = countBefore(shapes[first].left);
    return {begin, std::max(begin, countBefore(shapes[last].right))};
}

void FindOrdinals(CReadWord& word) {
    const VObj::CArray<VObj::CRect>& shapes = word.shapes;
    VObj::CArray<CReadLetter> letters;
    for (std::size_t i = 2; i < shapes.size(); ++i) {
        const char16_t ordinal = ReadOrdinal(word, i);
        if (ordinal == 0) {
            continue;
        }
        if (letters.empty()) {
            letters = word.letters;
        }
        const auto [begin, end] = FindLettersOf(letters, shapes, i - 1, i);
        if (AreBeforeOrdinal(std::span(letters).first(begin))) {
            const auto place = letters.erase(letters.begin() + static_cast<std::ptrdiff_t>(begin),
                                             letters.begin() + static_cast<std::ptrdiff_t>(end));
            letters.insert(place, {{u".", {shapes[i - 1], SeenConfidence, false}, {}},
                                   {VObj::CUnicodeString(1, ordinal), {shapes[i], SeenConfidence, false}, {}}});
        }
    }
    if (!letters.empty() && letters.size() == shapes.size()) {
        word.letters = std::move(letters);
    }
}

/// Only an apostrophe is a small stroke above the middle of the letters, with nothing below it. Dirt, dots of leaning
/// letters and pieces of capitals may stand anywhere, an apostrophe only before a few endings and behind an article.
void AddLostApostrophe(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    const VObj::CArray<VObj::CRect>& shapes = word.shapes;
    if (shapes.size() != letters.size() + 1) {
        return;
    }
    const auto isApostrophe = [&](const VObj::CRect& shape) {
        const auto height = static_cast<float>(Height(shape));
        return static_cast<float>(word.baseline - shape.bottom) > 0.6f * word.smallLetterHeight &&
               height > 0.3f * word.smallLetterHeight && height < 0.8f * word.smallLetterHeight &&
               Height(shape) * 2 >= Width(shape) * 3;
    };
    const auto found = std::ranges::find_if(shapes, isApostrophe);
    const auto before = static_cast<std::size_t>(found - shapes.begin());
    if (found == shapes.end() || before == 0) {
        return;
    }
    constexpr VObj::CUnicodeStringView vowels = u"aeiouhAEIOUH\u00E0\u00E2\u00E9\u00E8\u00EA\u00CA\u00C9\u00C8";
    const bool isElided = before == 1 && before < letters.size() && letters[0].IsOneOf(u"dlDL") &&
                          letters[1].IsOneOf(vowels) && !word.isKnown;  // as in "L'\u00E9glise"
    if (!isElided && (!TextLayout::IsSmallLetter(letters[before - 1].text[0]) || letters[before - 1].IsOneOf(u"ij"))) {
        return;
    }
    VObj::CUnicodeString ending;
    for (std::size_t i = before; i < letters.size() && TextLayout::IsLetter(letters[i].text[0]); ++i) {
        ending += letters[i].text;
    }
    constexpr VObj::CUnicodeStringView endings[] = {u"d", u"ll", u"m", u"re", u"s", u"t", u"ve"};
    const bool isEnding =
        ending.empty() ? letters[before - 1].text == u"s" : std::ranges::find(endings, ending) != std::end(endings);
    if (isElided || isEnding) {
        letters.insert(letters.begin() + static_cast<std::ptrdiff_t>(before),
                       {u"\u2019", {*found, SeenConfidence, false}, {}});
    }
}

}  // namespace Recognition
