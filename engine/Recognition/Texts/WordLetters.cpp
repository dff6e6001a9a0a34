#include "Recognition/Texts/WordLetters.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/Accents.h"
#include "Recognition/Texts/LetterCase.h"
#include "Recognition/Texts/LetterForms.h"
#include "Recognition/Texts/LetterPlaces.h"
#include "Recognition/Texts/LostBlanks.h"
#include "Recognition/Texts/SmallShapes.h"
#include "Text/LineLooks.h"

#include <TextLayout/Letters.h>

#include <algorithm>
#include <utility>

namespace Recognition {

namespace {

/// Some letters are taken for others that have another form. The first one may stand alone, as in "\u00A7 5", where the
/// engine sees one word.
void RestoreForms(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    const EAlone alone = letters.size() > 1 ? EAlone::Nothing : word.isAlone ? EAlone::Line : EAlone::Word;
    const bool isFirstApart = letters.size() > 1 && IsBlankLost(word, 1);
    for (CReadLetter& letter : letters) {
        const VObj::CRect& rect = letter.found.rect;
        const CPix pixels = letter.text.size() == 1 ? Cut(word.ink, rect) : nullptr;
        if (pixels != nullptr) {
            const bool isApart = isFirstApart && &letter == &letters.front();
            const EAlone own = !isApart ? alone : letter.MayBe(u"1", 70) ? EAlone::Line : EAlone::Word;
            const char16_t form = CorrectByForm(letter.text[0], pixels.get(), word.smallLetterHeight, own);
            // Among figures that reach below the line, a point seems to stand high.
            const bool isPoint = form == u'\u00B7' && letters.size() > 1 && letter.MayBe(u".", 20);
            const bool isBracket = form == u'1' && (rect.bottom - word.baseline) * 8 > Height(rect);  // as in "[2]"
            letter.text = isPoint ? u'.' : isBracket ? letter.text[0] : form;
        }
    }
}

/// The "\u00B5" of a unit, as "\u00B5g/l" and "cells/\u00B5l", is taken for a "p", a "u", a "y" or a "B", which are
/// none.
void RestoreMicro(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    const auto isAt = [&](std::size_t letter, VObj::CUnicodeStringView some) {
        return letter < letters.size() && letters[letter].IsOneOf(some);
    };
    for (std::size_t i = 0; i + 1 < letters.size(); ++i) {
        const bool isAlone = i + 2 == letters.size() || TextLayout::IsMark(letters[i + 2].text[0]);
        const bool isUnit = isAlone ? isAt(i + 1, i > 0 ? u"AFVglms1I" : u"AFVglms")
                                    : isAt(i + 1, u"m") && isAt(i + 2, u"o") && isAt(i + 3, u"l");
        const bool mayBe = isUnit && letters[i].isPlaced && isAt(i, u"puyB") && (i == 0 || isAt(i - 1, u"/("));
        const CPix pixels = mayBe ? Cut(word.ink, letters[i].found.rect) : nullptr;
        if (pixels != nullptr && IsMicro(pixels.get())) {
            letters[i].text = u"\u00B5";
            if (isAt(i + 1, u"1I")) {
                letters[i + 1].text = u"l";
            }
        }
    }
}

/// A point is taken for a comma. But that reaches below the line, as the letter before it tells, and is higher than
/// wide.
void RestorePoints(CReadWord& word) {
    constexpr VObj::CUnicodeStringView descending = u"gjpqyQJ";
    int32_t line = word.baseline;
    for (CReadLetter& letter : word.letters) {
        const VObj::CRect& rect = letter.found.rect;
        if (letter.text == u"," && letter.MayBe(u".", 20) && Height(rect) * 5 <= Width(rect) * 6 &&
            (rect.bottom - line) * 4 < Height(rect)) {
            letter.text = u".";
        }
        const bool tells = !TextLayout::IsMark(letter.text[0]) && !letter.IsOneOf(descending);
        line = tells ? std::min(word.baseline, rect.bottom) : word.baseline;
    }
}

/// The "@" of an address is taken for an "O" or a "Q", which have nothing in their middle.
void RestoreAddressSigns(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    std::size_t end = letters.size() - 1;  // behind the last point that is followed by something, as that of a host
    while (end > 0 && letters[end - 1].text != u".") {
        --end;
    }
    for (std::size_t i = 0; i < end; ++i) {
        const VObj::CRect& rect = letters[i].found.rect;
        const bool mayBe =
            letters[i].isPlaced && letters[i].IsOneOf(u"OQ") && TextLayout::IsSmallLetter(letters[i + 1].text[0]);
        const CPix middle = mayBe ? Cut(word.ink, Widened(rect, -Width(rect) * 3 / 8, -Height(rect) * 3 / 8)) : nullptr;
        if (middle != nullptr && GetBlackShare(middle.get()) > 0) {
            letters[i].text = u"@";
        }
    }
}

/// A "Q" is taken for an "O", which doesn't go on below the "u" behind it.
void RestoreQ(CReadWord& word) {
    for (std::size_t i = 0; i + 1 < word.letters.size(); ++i) {
        CReadLetter& letter = word.letters[i];
        const CReadLetter& next = word.letters[i + 1];
        if (letter.isPlaced && letter.text == u"O" && next.text == u"u" &&
            (letter.found.rect.bottom - next.found.rect.bottom) * 8 > Height(letter.found.rect)) {
            letter.text = u"Q";
        }
    }
}

/// A colon is taken for an apostrophe, a ring or an "s". But it is two points, of which one stands on the line.
void RestoreColons(CReadWord& word) {
    for (CReadLetter& letter : word.letters) {
        const VObj::CRect& rect = letter.found.rect;
        const bool isAlike = letter.IsOneOf(u"'\u2019\u00B0") || (letter.text == u"s" && letter.MayBe(u":", 50));
        const bool mayBe =
            isAlike && Height(rect) > 3 * Width(rect) && std::abs(rect.bottom - word.baseline) <= Width(rect) / 2;
        const CPix pixels = mayBe ? Cut(word.ink, rect) : nullptr;
        const VObj::CArray<VObj::CRect> points =
            pixels != nullptr ? FindShapes(pixels.get()) : VObj::CArray<VObj::CRect>();
        if (points.size() == 2 && std::ranges::all_of(points, [](const VObj::CRect& point) {
                return std::abs(Width(point) - Height(point)) * 3 <= Height(point);
            })) {
            letter.text = u":";
        }
    }
}

/// A comma is taken for a point, and a semicolon for a colon, where its tail is too thin to be black. But something
/// grey is left of it below the point, where the soft edge of that has ended. None stands in a row of points.
void RestoreThinTails(CReadWord& word) {
    constexpr uint8_t leastDoubt = 20;
    constexpr l_int32 darkest = 185;
    char16_t last = u'.';
    for (CReadLetter& letter : word.letters) {
        const bool mayBeComma = letter.text == u"." && last != u'.' && letter.MayBe(u",", leastDoubt);
        const bool mayBeSemicolon = letter.text == u":" && letter.MayBe(u";", leastDoubt);
        const VObj::CRect& rect = letter.found.rect;
        const int32_t room = std::max(Width(rect) / 2, 2);
        const bool isNarrow = static_cast<float>(Width(rect)) < 0.5f * word.smallLetterHeight;  // else it holds more
        const CPix below = isNarrow && (mayBeComma || mayBeSemicolon)
                               ? Cut(word.gray, {rect.left, rect.bottom + room, rect.right, rect.bottom + 2 * room})
                               : nullptr;
        if (below != nullptr && GetBlackShare(Checked(pixThresholdToBinary(below.get(), darkest)).get()) > 0) {
            letter.text = mayBeComma ? u"," : u";";
        }
        last = letter.text.back();
    }
}

/// Where the engine is in doubt, the dot tells an "i" from a stem: "ml" is "mi" else, and "If" is "if".
void RestoreDottedStems(CReadWord& word) {
    constexpr uint8_t leastDoubt = 50;
    for (CReadLetter& letter : word.letters) {
        const bool mayBeStem =
            letter.text == u"i" && (letter.MayBe(u"l", leastDoubt) || letter.MayBe(u"I", leastDoubt));
        const bool mayBeDotted = letter.text == u"I" && letter.MayBe(u"i", leastDoubt);
        const CPix pixels = mayBeStem || mayBeDotted ? Cut(word.ink, letter.found.rect) : nullptr;
        if (pixels == nullptr) {
            continue;
        }
        const std::size_t parts = FindShapes(pixels.get()).size();
        if (mayBeStem && parts == 1 && GetBlackShare(pixels.get()) > 0.85f) {
            const auto other = std::ranges::find_if(
                letter.others, [](const TextLayout::CReading& each) { return each.text == u"l" || each.text == u"I"; });
            letter.text = other->text;
        } else if (mayBeDotted && parts == 2) {
            letter.text = u"i";
        }
    }
}

/// Where the engine is in doubt, the upper end tells: an "f" bends there, where an "F" has a corner, and the stem of
/// the "b" in "17b" goes straight up, where a "6" bends. And no "n" is as high as an "h".
void RestoreBends(CReadWord& word) {
    constexpr uint8_t leastDoubt = 50;
    for (CReadLetter& letter : word.letters) {
        if (letter.text == u"n" && letter.MayBe(u"h", leastDoubt) &&
            static_cast<float>(Height(letter.found.rect)) > 1.25f * word.smallLetterHeight) {
            letter.text = u"h";
        }
        const bool mayBeF = letter.text == u"F" && letter.MayBe(u"f", leastDoubt);
        const bool mayBeB = letter.text == u"6" && letter.MayBe(u"b", leastDoubt);
        const CPix pixels = mayBeF || mayBeB ? Cut(word.ink, letter.found.rect) : nullptr;
        if (pixels == nullptr) {
            continue;
        }
        const l_int32 width = pixGetWidth(pixels.get());
        const CExtent end = GetExtent(pixels.get(), 3, mayBeF ? 8 : 20);
        if (mayBeF && end.right >= 0 && end.left * 5 > width) {
            letter.text = u"f";
        } else if (mayBeB && end.right >= 0 && end.left * 16 <= width && end.right * 5 < width * 2) {
            letter.text = u"b";
        }
    }
}

/// An "\u00F3" is taken for a "d", as in "Zs\u00F3fia", or for a "6", an "\u00E2" for a "d", and an "\u00E9" for a "&",
/// which stands behind no small letter.
char16_t FindBelowAccent(const CReadLetter& letter, char16_t last) {
    return letter.text == u"d" && letter.MayBe(u"o", 50)            ? u'o'
           : letter.text == u"d" && letter.MayBe(u"a", 40)          ? u'a'
           : letter.text == u"6" && TextLayout::IsLetter(last)      ? u'o'
           : letter.text == u"&" && TextLayout::IsSmallLetter(last) ? u'e'
                                                                    : letter.text[0];
}

/// The letter with what stands near above it: the frame of a line may end below the accents of its capitals.
VObj::CRect WithAccentAbove(const CReadWord& word, const VObj::CRect& letter) {
    const auto reach = static_cast<int32_t>(0.45f * word.smallLetterHeight);
    const VObj::CRect above = {letter.left, letter.top - reach, letter.right, letter.top};
    const VObj::CArray<VObj::CRect> found = FindLetterShapes(word.ink, above);
    const bool isAccent = !found.empty() && FrameOf(found).top > above.top && FrameOf(found).bottom < above.bottom;
    return isAccent ? Joined(letter, FrameOf(found)) : letter;
}

/// Words that the engine takes for those of a language without accents lose them. But names keep theirs everywhere.
void RestoreAccents(CReadWord& word) {
    const char16_t initial = word.letters[0].text[0];
    const bool isName = initial > u'9' && !TextLayout::IsMark(initial) && !TextLayout::IsSmallLetter(initial);
    char16_t last = 0;
    for (CReadLetter& letter : word.letters) {
        const char16_t read = FindBelowAccent(letter, last);
        const bool isOfLigature = std::exchange(last, read) == u'f' && read == u'i';  // the "f" reaches above it
        const bool isTall = static_cast<float>(Height(letter.found.rect)) > 1.15f * word.smallLetterHeight;
        const bool isCertain = word.isKnown && read > u'z';
        const bool mayHaveAccent =
            letter.isPlaced && isTall && letter.text.size() == 1 && MayHaveAccent(read) && !isCertain && !isOfLigature;
        const VObj::CRect rect =
            mayHaveAccent && IsCapital(read) ? WithAccentAbove(word, letter.found.rect) : letter.found.rect;
        if (const CPix pixels = mayHaveAccent ? Cut(word.ink, rect) : nullptr) {
            const bool isInDoubt =
                std::ranges::any_of(letter.others, [](const auto& other) { return other.quality >= 50; });
            const char16_t restored = AddAccent(read, pixels.get(), (isName || isInDoubt) && word.arePlaced);
            letter.text[0] = restored == read ? letter.text[0] : restored;
        }
    }
}

/// A "c" is lower than the letters beside it only where it has a cedilla, as in "Fran\u00E7ois".
void RestoreCedillas(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    for (std::size_t i = 0; i + 1 < letters.size(); ++i) {
        const int32_t next = letters[i + 1].found.rect.bottom;
        const int32_t last = i > 0 ? letters[i - 1].found.rect.bottom : next;
        const int32_t line = std::max({word.baseline, next, last});
        const bool isLower = static_cast<float>(letters[i].found.rect.bottom - line) > 0.25f * word.smallLetterHeight;
        if (isLower && (letters[i].text == u"c" || letters[i].text == u"C")) {
            letters[i].text = letters[i].text == u"c" ? u"\u00E7" : u"\u00C7";
        }
    }
}

/// The "\u00F8" of "S\u00F8ren" is taken for a "g", but it ends on the line as the letters beside it do, of which one
/// may be a "g". It has two holes. An "@" has them, too, but it stands in no name.
void RestoreStruckLetter(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    const auto isPoint = [](const CReadLetter& letter) { return letter.text == u"."; };
    const bool isName = IsCapital(letters[0].text[0]) && std::none_of(letters.begin(), letters.end() - 1, isPoint);
    const VObj::CUnicodeStringView alike = isName ? u"go\u00A2@" : u"go\u00A2";
    for (std::size_t i = 1; i + 1 < letters.size(); ++i) {
        const VObj::CRect& rect = letters[i].found.rect;
        const int32_t line = std::min(letters[i - 1].found.rect.bottom, letters[i + 1].found.rect.bottom);
        const auto tail = static_cast<float>(rect.bottom - line);
        const bool mayBe = !word.isKnown && letters[i].IsOneOf(alike) &&
                           TextLayout::IsSmallLetter(letters[i + 1].text[0]) && tail < 0.15f * word.smallLetterHeight &&
                           static_cast<float>(Height(rect)) < 1.3f * word.smallLetterHeight;
        const CPix pixels = mayBe ? Cut(word.ink, rect) : nullptr;
        if (pixels != nullptr && CountHoles(pixels.get()) == 2) {
            letters[i].text = u'\u00F8';
        }
    }
}

/// Engines that don't know the "\u0142" of "Pawe\u0142" take it for an "l" or a "t".
void RestoreCrossedL(CReadWord& word) {
    const bool isName = IsCapital(word.letters[0].text[0]);
    for (CReadLetter& letter : word.letters) {
        const bool mayBe = isName && letter.IsOneOf(u"ltLE") &&
                           static_cast<float>(Height(letter.found.rect)) > 1.35f * word.smallLetterHeight;
        const CPix pixels = mayBe ? Cut(word.ink, letter.found.rect) : nullptr;
        if (pixels != nullptr && IsCrossedL(pixels.get())) {
            letter.text = letter.IsOneOf(u"LE") ? u'\u0141' : u'\u0142';
        }
    }
}

/// An "I" without serifs is taken for a bar, and so is an "l". But bars reach far below the line.
void RestoreBars(CReadWord& word) {
    char16_t last = 0;
    for (CReadLetter& letter : word.letters) {
        const VObj::CRect& rect = letter.found.rect;
        if (letter.text == u"|" && (rect.bottom - word.baseline) * 8 < Height(rect)) {
            letter.text = TextLayout::IsSmallLetter(last) ? u"l" : u"I";
        }
        last = letter.text.back();
    }
}

/// An "I" without serifs is taken for a "1", but that has a flag. Only in words of capitals is it in doubt.
void RestoreCapitalBars(CReadWord& word) {
    const auto isCapital = [](const CReadLetter& letter) { return IsCapital(letter.text[0]); };
    const auto one = std::ranges::find(word.letters, u"1", &CReadLetter::text);
    if (one == word.letters.end() || !one->MayBe(u"I", 50) || word.letters.size() < 2 ||
        std::ranges::count_if(word.letters, isCapital) + 1 != std::ssize(word.letters)) {
        return;
    }
    const CPix pixels = Cut(word.ink, one->found.rect);
    if (pixels != nullptr && GetBlackShare(pixels.get()) > 0.85f) {
        one->text = u"I";
    }
}

/// How much farther to the right a letter stands above than below; twice.
int32_t GetLean(const CReadWord& word, const CReadLetter& letter) {
    const CPix pixels = Cut(word.ink, letter.found.rect);
    if (pixels == nullptr) {
        return 0;
    }
    const CExtent top = GetExtent(pixels.get(), 0, 15);
    const CExtent bottom = GetExtent(pixels.get(), 85, 100);
    return top.GetWidth() == 0 || bottom.GetWidth() == 0 ? 0 : top.left + top.right - bottom.left - bottom.right;
}

/// The stroke of "N/A" is taken for an "I", but it leans, as no other letter of the word does then.
void RestoreStrokes(CReadWord& word) {
    for (std::size_t i = 1; i + 1 < word.letters.size(); ++i) {
        CReadLetter& letter = word.letters[i];
        if (!letter.IsOneOf(u"Il1") || !IsCapital(word.letters[i - 1].text[0]) ||
            !IsCapital(word.letters[i + 1].text[0])) {
            continue;
        }
        const int32_t lean = GetLean(word, letter);
        const auto leansToo = [&](const CReadLetter& other) {
            return !other.IsOneOf(u"Il1") && GetLean(word, other) * 2 >= lean;
        };
        if (lean > 3 && lean * 5 > Height(letter.found.rect) && std::ranges::none_of(word.letters, leansToo)) {
            letter.text = u"/";
        }
    }
}

/// An "l" is taken for an "I". But none stands between a letter and a small one, nor behind a small one at the end, nor
/// alone behind a stroke, as in "mmol/l", where it is taken for a "1", too.
void RestoreSmallL(CReadWord& word) {
    for (std::size_t i = 1; i < word.letters.size(); ++i) {
        const char16_t last = word.letters[i - 1].text.back();
        const char16_t next = i + 1 < word.letters.size() ? word.letters[i + 1].text[0] : u'\0';
        const bool isInWord =
            last > u'9' && !TextLayout::IsMark(last) &&
            (TextLayout::IsSmallLetter(next) || (TextLayout::IsSmallLetter(last) && TextLayout::IsMark(next)));
        const bool isLitre = last == u'/' && TextLayout::IsMark(next);
        const bool isOfUnit = isLitre && i > 1 && TextLayout::IsLetter(word.letters[i - 2].text.back()) &&
                              TextLayout::IsSmallLetter(word.letters[0].text[0]);
        if ((word.letters[i].text == u"I" && (isInWord || isLitre)) || (word.letters[i].text == u"1" && isOfUnit)) {
            word.letters[i].text = u"l";
        }
    }
}

/// The "l" of "Il" is taken for an "I". But in most fonts it is higher than the capital before it. The "I" of "FAIR"
/// may be so, too, where a scan has lost the top of the "A".
void RestoreTallL(CReadWord& word) {
    for (std::size_t i = 1; i < word.letters.size(); ++i) {
        CReadLetter& letter = word.letters[i];
        const int32_t more = Height(letter.found.rect) - Height(word.letters[i - 1].found.rect);
        const bool isInCapitals = i + 1 < word.letters.size() && IsCapital(word.letters[i + 1].text[0]);
        if (letter.text == u"I" && letter.MayBe(u"l", 20) && IsCapital(word.letters[i - 1].text[0]) && !isInCapitals &&
            more >= 2 && more * 20 >= Height(letter.found.rect)) {
            letter.text = u"l";
        }
    }
}

/// The word "Il" in leaning letters is taken for two strokes. But its second letter is higher.
void RestoreLeaningIl(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    if (letters.size() == 2 && letters[0].text == u"/" && letters[1].text == u"/" &&
        Height(letters[1].found.rect) > Height(letters[0].found.rect)) {
        letters[0].text = u"I";
        letters[1].text = u"l";
    }
}

/// The dot of the "i" behind an "f" may be one with that.
void RestoreDotBehindF(CReadWord& word) {
    for (std::size_t i = 1; !word.isKnown && i < word.letters.size(); ++i) {
        CReadLetter& letter = word.letters[i];
        if (letter.text == u"\u0131" && word.letters[i - 1].text == u"f" &&
            letter.found.rect.left <= word.letters[i - 1].found.rect.right) {
            letter.text = u"i";
        }
    }
}

/// The article of "l'\u00C9cluse" is taken for an "I". But only that one stands before a capital vowel.
void RestoreArticle(CReadWord& word) {
    constexpr VObj::CUnicodeStringView vowels = u"AEIOU\u00C0\u00C2\u00C8\u00C9\u00CA\u00CE\u00D4";
    VObj::CArray<CReadLetter>& letters = word.letters;
    if (letters.size() > 3 && letters[0].text == u"I" && letters[1].IsOneOf(u"'\u2019") && letters[2].IsOneOf(vowels)) {
        letters[0].text = u"l";
    }
}

/// An "I" is taken for an "l". But it stands before consonants that follow no "l" at the beginning of a word, or is a
/// word. And "lan" is none, but "Ian" a frequent name. Behind "ll" no consonant stands there, as in "Ils", but for the
/// "w" of Welsh words.
void RestoreCapitalI(CReadWord& word) {
    constexpr VObj::CUnicodeStringView consonants = u"cdfghknpqrstvwz";
    const VObj::CArray<CReadLetter>& letters = word.letters;
    if (letters.size() < 2 || letters[0].text != u"l") {
        return;
    }
    const bool isIan = letters.size() > 2 && letters[1].text == u"a" && letters[2].text == u"n" &&
                       (letters.size() == 3 || TextLayout::IsMark(letters[3].text[0]));
    const bool isIls =
        letters.size() > 2 && letters[1].text == u"l" && letters[2].text != u"w" && letters[2].IsOneOf(consonants);
    if (isIan || isIls || IsBlankLost(word, 1) || (letters[1].IsOneOf(consonants) && letters[0].MayBe(u"I", 50))) {
        word.letters[0].text = u"I";
    }
}

}  // namespace

void RestoreLetters(CReadWord& word) {
    if (word.arePlaced) {
        RestoreForms(word);
        RestorePoints(word);
        RestoreDottedStems(word);
        RestoreBends(word);
        RestoreCase(word.letters);
        RestoreCapitals(word);
        RestoreTallL(word);
        RestoreCedillas(word);
        RestoreStruckLetter(word);
        RestoreCrossedL(word);
        RestoreCapitalBars(word);
        RestoreStrokes(word);
        RestoreLeaningIl(word);
        RestoreDotBehindF(word);
    }
    RestoreAddressSigns(word);
    RestoreQ(word);
    RestoreColons(word);
    RestoreThinTails(word);
    RestoreAccents(word);
    // Last, as they ask how the other letters go.
    RestoreBars(word);
    RestoreSmallL(word);
    RestoreArticle(word);
    RestoreCapitalI(word);
    RestoreMicro(word);
}

}  // namespace Recognition
