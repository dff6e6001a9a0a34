#include "Recognition/Texts/WordCorrection.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/LetterPlaces.h"
#include "Recognition/Texts/Punctuation.h"
#include "Recognition/Texts/QuotationMarks.h"
#include "Recognition/Texts/ReadText.h"
#include "Recognition/Texts/Stems.h"
#include "Recognition/Texts/WordDashes.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

/// Whether a mark reaches below the figures beside it.
static bool HasTail(const VObj::CRect& mark, const VObj::CRect& before, const VObj::CRect& behind) {
    return (mark.bottom - std::max(before.bottom, behind.bottom)) * 30 > std::max(Height(before), Height(behind));
}

/// Whether a shape is the point or the comma of a number whose figures are that high, and end there.
static bool IsPointOfNumber(const VObj::CRect& shape, int32_t height, int32_t base) {
    const int32_t rise = base - shape.top;
    return rise * 3 < height && rise * 10 > height && Width(shape) * 10 >= height && Width(shape) * 4 <= height;
}

/// In tables of small numbers, "4.7" is read as "47". In longer ones a third shape may be dirt.
static void AddLostPoint(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    if (letters.size() != 2 || word.shapes.size() != 3 || !IsFigure(letters[0]) || !IsFigure(letters[1])) {
        return;
    }
    const VObj::CRect& point = word.shapes[1];
    const int32_t height = std::max(Height(word.shapes[0]), Height(word.shapes[2]));
    if (IsPointOfNumber(point, height, std::max(word.shapes[0].bottom, word.shapes[2].bottom))) {
        const bool isComma = HasTail(point, word.shapes[0], word.shapes[2]);
        letters.insert(letters.begin() + 1, MakeSeenLetter(isComma ? u"," : u".", point));
    }
}

/// Whether two small letters are beside a place, or two capitals, or it is before the comma of "e.g.,".
static bool MayPointStandBefore(const VObj::CArray<CReadLetter>& letters, std::size_t place) {
    const char16_t before = letters[place - 1].text[0];
    const char16_t behind = letters[place].text[0];
    const bool endsAbbreviation =
        behind == u',' && place + 1 == letters.size() && place > 1 && letters[place - 2].text == u".";
    return TextLayout::IsSmallLetter(before) ? TextLayout::IsSmallLetter(behind) || endsAbbreviation
                                             : TextLayout::IsCapital(before) && TextLayout::IsCapital(behind);
}

/// The point of a name that no dictionary has, as "clock.txt" or "G.L.A.", is left out. Pieces of broken letters are
/// less even.
static void AddInnerPoint(CReadWord& word) {
    constexpr int32_t least = 3;
    constexpr float filled = 0.7f;
    VObj::CArray<CReadLetter>& letters = word.letters;
    if (word.isKnown || word.shapes.size() != letters.size() + 1) {
        return;
    }
    const auto isPoint = [&](const VObj::CRect& shape) {
        const int32_t width = Width(shape);
        const int32_t height = Height(shape);
        return std::min(width, height) >= least && std::abs(width - height) * 4 <= std::max(width, height) + 3 &&
               !IsLonger(std::max(width, height), word, 0.4f) &&
               !IsLonger(std::abs(shape.bottom - word.baseline), word, 0.1f) &&
               GetBlackShare(Cut(word.ink, shape).get()) > filled;
    };
    std::size_t place = 0;
    while (place < letters.size() && (!isPoint(word.shapes[place]) || letters[place].text == u".")) {
        ++place;
    }
    bool isOnlyOne = true;
    for (std::size_t i = place; i < letters.size(); ++i) {
        isOnlyOne &= !isPoint(word.shapes[i + 1]) || letters[i].IsOneOf(u".,");
    }
    if (isOnlyOne && place > 0 && place < letters.size() && MayPointStandBefore(letters, place)) {
        letters.insert(letters.begin() + static_cast<std::ptrdiff_t>(place), MakeSeenLetter(u".", word.shapes[place]));
        PlaceLetters(word);
    }
}

/// Whether a shape before a figure can hardly be dirt: it is as broad as high, right on the line, and near.
static bool IsClearPoint(const VObj::CRect& shape, const VObj::CRect& figure) {
    constexpr int32_t least = 3;
    const int32_t height = Height(figure);
    const int32_t gap = figure.left - shape.right;
    return std::min(Width(shape), Height(shape)) >= least &&
           std::abs(Width(shape) - Height(shape)) <= 1 + height / 20 &&
           std::abs(shape.bottom - figure.bottom) * 16 <= height && gap * 2 < height;
}

/// The point of ".4%", or the one of "41.7", is taken for a part of the figure behind it. Where the engine has no
/// doubt, it may be dirt, unless the number begins with it, and its place and shape tell.
static void AddTakenPoint(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    const auto isMark = [](const CReadLetter& letter) { return letter.IsOneOf(u".,"); };
    if (word.shapes.size() <= letters.size() || std::ranges::any_of(letters, isMark)) {
        return;
    }
    for (std::size_t i = 0; i < letters.size(); ++i) {
        const VObj::CRect place = letters[i].found.rect;
        const auto point =
            std::ranges::find_if(word.shapes, [&](const VObj::CRect& each) { return place.IncludesRect(each); });
        const bool isBeforeFigure = word.shapes.end() - point > 1 && MiddleOf(point[1]).x < place.right;
        const bool beginsNumber = i == 0 && letters.size() > 1 && IsFigure(letters[1]);
        if (IsFigure(letters[i]) && isBeforeFigure && (i == 0 || IsFigure(letters[i - 1])) &&
            (letters[i].MayBe(u".", 0) || (beginsNumber && IsClearPoint(*point, point[1]))) &&
            IsPointOfNumber(*point, Height(point[1]), point[1].bottom)) {
            letters[i].found.rect = point[1];
            letters.insert(letters.begin() + static_cast<std::ptrdiff_t>(i), MakeSeenLetter(u".", *point));
            return;
        }
    }
}

/// Whether just three figures stand behind a mark, and one before it.
static bool DividesThousands(const CReadWord& word, std::size_t mark) {
    const auto behind = word.letters.begin() + static_cast<std::ptrdiff_t>(mark) + 1;
    return IsFigure(behind[-2]) && std::find_if_not(behind, word.letters.end(), IsFigure) - behind == 3;
}

/// Whether a mark reaches below the line of its word. Where it begins there, the line is somewhere else.
static bool IsLow(const VObj::CRect& mark, const CReadWord& word) {
    constexpr int32_t tooSmallToTell = 6;
    const bool isPoint = Height(mark) <= Width(mark) && Height(mark) >= tooSmallToTell;
    return mark.top <= word.baseline && static_cast<float>(mark.bottom - word.baseline) * 14 > word.smallLetterHeight &&
           !isPoint && !IsLonger(Height(mark), word, 0.6f);
}

/// Whether a mark that hardly reaches below the line gets narrow there, as no point does.
static bool IsTapered(const VObj::CRect& mark, const CReadWord& word) {
    const VObj::CRect ink = FindInked(word.ink, mark);
    const int32_t part = std::max(Height(ink) / 3, 1);
    return ink.bottom > word.baseline &&
           Width(FindInked(word.ink, {ink.left, ink.bottom - part, ink.right, ink.bottom})) * 2 <=
               Width(FindInked(word.ink, {ink.left, ink.top, ink.right, ink.top + part}));
}

/// Whether a mark is higher than wide, and reaches below the line. Points on copies hardly ever do both.
static bool IsHighAndLow(const VObj::CRect& mark, const CReadWord& word) {
    const VObj::CRect ink = FindInked(word.ink, mark);
    return Height(ink) > Width(ink) && IsLonger(ink.bottom - word.baseline, word, 0.05f) &&
           !IsLonger(Height(ink), word, 0.6f);
}

/// Whether the point that ends a word is a comma. On a poor print nothing may be left below the line, but no sentence
/// ends before a small letter, and only points that stand for letters left out have another one before them.
static bool IsLastComma(const CReadWord& word) {
    constexpr uint8_t possible = 20;
    constexpr uint8_t likely = 40;
    constexpr uint8_t likelier = 60;
    constexpr uint8_t asLikely = 70;
    constexpr std::size_t longestAbbreviation = 7;
    constexpr std::size_t longestKnownAbbreviation = 4;  // "etc." is a word of dictionaries
    const std::size_t count = word.letters.size() - 1;
    const CReadLetter& mark = word.letters.back();
    const CReadLetter& before = word.letters[count - 1];
    const bool isBehindPoint = before.text == u"." && count > 1 && word.letters[count - 2].text != u".";
    const bool endsSmallWord = word.isBeforeSmallLetter && TextLayout::IsSmallLetter(before.text[0]);
    return (isBehindPoint && mark.MayBe(u",", likely)) ||
           (mark.MayBe(u",", possible) && IsHighAndLow(mark.found.rect, word)) ||
           (mark.MayBe(u",", likelier) && IsTapered(mark.found.rect, word)) ||
           (mark.MayBe(u",", asLikely) && word.isBeforeSmallLetter && count >= longestAbbreviation) ||
           (mark.MayBe(u",", possible) && endsSmallWord && word.isKnown && count > longestKnownAbbreviation);
}

/// Small ones are taken for points, or in numbers for strokes, though they are low.
static void TellCommas(CReadWord& word) {
    constexpr uint8_t likely = 40;
    constexpr uint8_t likelier = 60;
    constexpr uint8_t asLikely = 70;
    VObj::CArray<CReadLetter>& letters = word.letters;
    const bool arePlaced = letters.size() == word.shapes.size();
    for (std::size_t i = 1; i < letters.size(); ++i) {
        const CReadLetter& letter = letters[i];
        const bool isInNumber = i + 1 < letters.size() && IsFigure(letters[i - 1]) && IsFigure(letters[i + 1]);
        if (letter.text == u"/" && isInNumber && arePlaced && Height(word.shapes[i]) * 2 < Height(word.shapes[i - 1])) {
            letters[i].text = u",";
        }
        if (letter.text != u".") {
            continue;
        }
        const bool isComma = isInNumber ? (letter.MayBe(u",", likely) && arePlaced &&
                                           HasTail(word.shapes[i], word.shapes[i - 1], word.shapes[i + 1])) ||
                                              (DividesThousands(word, i) && letter.MayBe(u",", asLikely))
                                        : (letter.MayBe(u",", likelier) && IsLow(letter.found.rect, word)) ||
                                              (i + 1 == letters.size() && IsLastComma(word));
        if (isComma) {
            letters[i].text = u",";
        }
    }
}

/// The one that closes is taken for another bracket, or for a bar.
static void TellBraces(CReadWord& word) {
    constexpr uint8_t leastQuality = 20;
    bool isOpen = false;
    for (CReadLetter& letter : word.letters) {
        if (isOpen && letter.IsOneOf(u"])|") && letter.MayBe(u"}", leastQuality)) {
            letter.text = u"}";
        }
        isOpen = letter.text == u"{" || (isOpen && letter.text != u"}");
    }
}

/// Whether a word begins with a letter that is divided by another one, as the "1/n" of a formula. "I/O" isn't.
static bool BeginsWithFraction(const VObj::CArray<CReadLetter>& letters, std::size_t first) {
    const auto isLetter = [](const CReadLetter& letter) { return TextLayout::IsLetter(letter.text[0]); };
    return letters.size() > first + 2 && (first == 0 || letters[first - 1].text == u"(") &&
           letters[first + 1].text == u"/" && TextLayout::IsSmallLetter(letters[first + 2].text[0]) &&
           std::ranges::none_of(letters | std::views::drop(first + 3), isLetter);
}

/// The one of "1-year", "file-1.txt" and "(1/n)" is taken for a letter.
static void TellNumberOne(CReadWord& word) {
    constexpr uint8_t leastQuality = 50;
    VObj::CArray<CReadLetter>& letters = word.letters;
    for (std::size_t i = 0; i + 1 < letters.size() && letters.size() > 2; ++i) {
        const bool isAlone =
            i == 0 ? letters[1].text == u"-" : letters[i - 1].text == u"-" && letters[i + 1].text == u".";
        if ((isAlone || BeginsWithFraction(letters, i)) && letters[i].IsOneOf(u"lI") &&
            letters[i].MayBe(u"1", leastQuality)) {
            letters[i].text = u"1";
        }
    }
}

/// The "o" of an address, which no dictionary has, is taken for a figure, though it is as low as the letters beside it.
static void TellLowZeros(CReadWord& word) {
    constexpr uint8_t leastQuality = 50;
    VObj::CArray<CReadLetter>& letters = word.letters;
    const auto isSmall = [](const CReadLetter& letter) { return TextLayout::IsSmallLetter(letter.text[0]); };
    for (std::size_t i = 1; i + 1 < letters.size(); ++i) {
        const bool isLow = !IsLonger(Height(letters[i].found.rect), word, 1.15f);
        if (letters[i].text == u"0" && letters[i].MayBe(u"o", leastQuality) && isLow && isSmall(letters[i - 1]) &&
            isSmall(letters[i + 1])) {
            letters[i].text = u"o";
        }
    }
}

/// The one of "10x" is taken for a part of the figure behind it.
static void AddLostOne(CReadWord& word) {
    constexpr uint8_t leastQuality = 90;
    VObj::CArray<CReadLetter>& letters = word.letters;
    if (word.shapes.size() != letters.size() + 1 || !IsFigure(letters[0]) || !letters[0].MayBe(u"I", leastQuality)) {
        return;
    }
    const VObj::CRect& one = word.shapes[0];
    const VObj::CRect& next = word.shapes[1];
    if (Width(one) * 3 < Width(next) * 2 && std::abs(Height(one) - Height(next)) * 8 < Height(next) &&
        next.right <= letters[0].found.rect.right + Width(one) / 2) {
        letters.insert(letters.begin(), MakeSeenLetter(u"1", one));
        PlaceLetters(word);
    }
}

/// The "Q" that a number such as "Q-1177" begins with is taken for a zero, though its tail reaches below the line.
static void TellLetterOfNumber(CReadWord& word) {
    constexpr uint8_t leastQuality = 20;
    CReadLetter& first = word.letters.front();
    const auto figure = std::find_if(word.letters.begin() + 1, word.letters.end(), IsFigure);
    if (first.text != u"0" || !first.MayBe(u"Q", leastQuality) || word.shapes.size() != word.letters.size() ||
        figure == word.letters.end()) {
        return;
    }
    const VObj::CRect& letter = word.shapes.front();
    const VObj::CRect& other = word.shapes[static_cast<std::size_t>(figure - word.letters.begin())];
    if ((letter.bottom - other.bottom) * 10 > Height(letter) && (letter.top - other.top) * 20 < Height(letter)) {
        first.text = u"Q";
    }
}

/// A "7" with a bar through its middle is taken for a "T", which has one only at its top.
static void TellCrossedSevens(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    for (std::size_t i = 0; i < letters.size(); ++i) {
        const bool isBesideFigure =
            (i > 0 && IsFigure(letters[i - 1])) || (i + 1 < letters.size() && IsFigure(letters[i + 1]));
        const auto shape =
            letters[i].text == u"T" && isBesideFigure ? FindShapeOf(word, letters[i]) : word.shapes.end();
        if (shape == word.shapes.end()) {
            continue;
        }
        const VObj::CRect middle{shape->left, shape->top + Height(*shape) * 7 / 20, shape->right,
                                 shape->top + Height(*shape) * 13 / 20};
        if (Width(FindInked(word.ink, middle)) * 3 > Width(*shape) * 2) {
            letters[i].text = u"7";
        }
    }
}

/// The "@" between a name and a domain is taken for two signs, though it is one shape, or for a capital.
static void TellSignOfAddress(CReadWord& word) {
    constexpr uint8_t leastQuality = 50;
    VObj::CArray<CReadLetter>& letters = word.letters;
    const auto isSmall = [](const CReadLetter& letter) { return TextLayout::IsSmallLetter(letter.text[0]); };
    const auto isPoint = [](const CReadLetter& letter) { return letter.text == u"."; };
    const bool isAnyThere = std::ranges::any_of(letters, [](const CReadLetter& letter) { return letter.text == u"@"; });
    for (std::size_t i = 1; i + 2 < letters.size(); ++i) {
        const bool mayBeSign = letters[i].text == u"\u00D8" || letters[i].MayBe(u"@", leastQuality);
        if (mayBeSign && !isAnyThere && isSmall(letters[i - 1]) && isSmall(letters[i + 1]) &&
            std::ranges::any_of(std::span(letters).subspan(i), isPoint)) {
            letters[i].text = u"@";
        }
        const CReadLetter& bracket = letters[i];
        const CReadLetter& letter = letters[i + 1];
        const auto sign = std::ranges::find_if(word.shapes, [&](const VObj::CRect& shape) {
            return MiddleOf(bracket.found.rect).x > shape.left && MiddleOf(letter.found.rect).x < shape.right;
        });
        const bool isBetweenNames = IsLetterOrDigit(letters[i - 1].text[0]) && IsLetterOrDigit(letters[i + 2].text[0]);
        const bool isSign = bracket.IsOneOf(u"(Q") ? letter.text == u"@" || letter.MayBe(u"@", leastQuality)
                                                   : bracket.text == u"@" && letter.text == u"Q";
        if (isSign && isBetweenNames && sign != word.shapes.end()) {
            letters[i] = MakeSeenLetter(u"@", *sign);
            letters.erase(letters.begin() + static_cast<std::ptrdiff_t>(i) + 1);
            PlaceLetters(word);
        }
    }
}

/// The "c" of an address, which no dictionary has, is taken for an "e", though it has no bar, and an "f" for an "s",
/// though it is high. In other words the bar of an "e" may be lost, and old prints have a high "s".
static void TellLettersOfAddress(CReadWord& word) {
    constexpr uint8_t leastQuality = 50;
    if (std::ranges::none_of(word.letters, [](const CReadLetter& letter) { return letter.IsOneOf(u"@/"); })) {
        return;
    }
    for (CReadLetter& letter : word.letters) {
        const VObj::CRect& rect = letter.found.rect;
        const VObj::CRect bar{rect.left + Width(rect) * 4 / 10, rect.top + Height(rect) * 4 / 10,
                              rect.left + Width(rect) * 7 / 10, rect.top + Height(rect) * 6 / 10};
        if (letter.text == u"e" && letter.MayBe(u"c", leastQuality) && Width(FindInked(word.ink, bar)) == 0) {
            letter.text = u"c";
        }
        if (letter.text == u"s" && letter.MayBe(u"f", leastQuality)) {
            const int32_t top = FindInked(word.ink, {rect.left, word.rect.top, rect.right, word.baseline}).top;
            letter.text = IsLonger(word.baseline - top, word, 1.35f) ? u"f" : u"s";
        }
    }
}

/// Of the ink at the top of a sign, where a "7" has a bar.
static int32_t MeasureTop(const CReadWord& word, const VObj::CRect& sign) {
    return Width(FindInked(word.ink, {sign.left, sign.top, sign.right, sign.top + std::max(Height(sign) / 6, 1)}));
}

static bool IsSlash(const CReadWord& word, const VObj::CRect& sign) {
    return MeasureTop(word, sign) * 2 < Width(sign);
}

/// In italics, a "1" is taken for a "7", though it has no bar.
static void TellLeaningOnes(CReadWord& word) {
    constexpr uint8_t leastQuality = 30;
    for (CReadLetter& letter : word.letters) {
        const VObj::CRect& sign = letter.found.rect;
        if (letter.text == u"7" && letter.MayBe(u"1", leastQuality) && MeasureTop(word, sign) * 5 < Width(sign) * 3) {
            letter.text = u"1";
        }
    }
}

/// A sign alone between marks may be several: the "1" of "less than 1 percent" and "(1)" is taken for an "I", and an
/// "I" for a bar, which is higher. The engine is in doubt then. A rupee sign stands before a number.
static void TellLoneSign(CReadWord& word) {
    constexpr uint8_t likely = 40;
    constexpr uint8_t leastQuality = 50;
    constexpr uint8_t sure = 80;
    const auto isMark = [](const CReadLetter& letter) {
        return letter.IsOneOf(u"()[].,:;'\"\u2018\u2019\u201C\u201D");
    };
    const auto sign = std::ranges::find_if_not(word.letters, isMark);
    if (sign == word.letters.end() || !std::all_of(sign + 1, word.letters.end(), isMark)) {
        return;
    }
    // In some fonts an "I" is only a stroke. A "1" is one in hardly any.
    const bool isBar = Width(sign->found.rect) * 5 < Height(sign->found.rect) && word.letters.size() == 1;
    const bool isInText = isBar && !word.isAloneInLine;
    const bool isStroke = sign->text == u"/" || (sign->text == u"J" && sign->MayBe(u"/", leastQuality));
    const bool isReference = word.letters.size() > 2 && isStroke && word.letters.front().text == u"(";
    if (isReference || (!isInText && sign->IsOneOf(u"Il") && sign->MayBe(u"1", leastQuality))) {
        sign->text = u"1";
    } else if (sign->text == u"\u2265" && sign->MayBe(u"2", leastQuality)) {
        sign->text = u"2";
    } else if (sign->text == u"@" && sign->MayBe(u"0", likely)) {
        sign->text = u"0";
    } else if (sign->text == u"\u20B9" && word.isBeforeSmallLetter && !sign->others.empty()) {
        sign->text = sign->others.front().text;
    } else if (sign->text == u"7" && word.letters.size() == 1 && IsSlash(word, sign->found.rect)) {
        sign->text = u"/";
    } else if (sign->text == u"|" && sign->MayBe(u"I", word.isBeforeSmallLetter ? leastQuality : sure) &&
               word.nextBegin && !IsLonger(Height(sign->found.rect), word, 1.8f)) {
        sign->text = u"I";
    }
}

/// Old figures stand like small letters: "25" is taken for "as", and "19" for "i9", though an "s" doesn't reach below
/// its line, and an "i" has a point.
static void TellOldFigures(CReadWord& word) {
    constexpr uint8_t likely = 50;
    const auto isFigure = [](const TextLayout::CReading& other) { return TextLayout::IsDigit(other.text[0]); };
    const auto isMark = [](const CReadLetter& letter) { return letter.IsOneOf(u".,;:)"); };
    const auto end = std::find_if_not(word.letters.rbegin(), word.letters.rend(), isMark).base();
    const std::span number(word.letters.begin(), end);
    if (number.size() < 2 || std::ranges::any_of(number, [&](const CReadLetter& letter) {
            return !IsFigure(letter) && std::ranges::none_of(letter.others, isFigure);
        })) {
        return;
    }
    const int32_t base = std::ranges::min(number, {}, [](const CReadLetter& letter) {
                             return letter.found.rect.bottom;
                         }).found.rect.bottom;
    const bool isOld = std::ranges::any_of(number, [&](const CReadLetter& letter) {
        const VObj::CRect& rect = letter.found.rect;
        const bool isLow = IsLonger(Height(rect), word, 1.15f) && IsLonger(rect.bottom - base, word, 0.15f);
        const bool isWithoutPoint = !IsLonger(Height(rect), word, 1.15f) && letter.MayBe(u"1", likely);
        return (letter.text == u"s" && isLow) ||
               (letter.text == u"i" && isWithoutPoint && std::ranges::any_of(number, IsFigure));
    });
    for (CReadLetter& letter : isOld ? number : std::span<CReadLetter>()) {
        if (!IsFigure(letter)) {
            letter.text = std::ranges::find_if(letter.others, isFigure)->text;
            word.isKnown = false;
        }
    }
}

/// A stem alone may be read as two signs, as "i)" for "1". Those of "(i" are rather there.
static void JoinStem(CReadWord& word) {
    const auto isStem = [](const CReadLetter& letter) { return letter.IsOneOf(u"iIlJ1|()[]/!"); };
    if (word.letters.size() == 2 && word.shapes.size() == 1 && std::ranges::all_of(word.letters, isStem) &&
        word.letters[0].text != u"(" && Width(word.shapes[0]) * 2 < Height(word.shapes[0])) {
        word.letters = {MakeSeenLetter(u"1", word.shapes[0])};
    }
}

/// The sign between two measures, as in "40 \u00D7 60" and "2\u00D7", is taken for a letter. That would stand on the
/// line.
static void TellTimesSign(CReadWord& word) {
    constexpr uint8_t likely = 30;
    const auto isOfNumber = [](const CReadLetter& letter) { return IsFigure(letter) || letter.IsOneOf(u".,"); };
    const auto sign = std::ranges::find_if_not(word.letters, isOfNumber);
    if (sign == word.letters.end() || !sign->IsOneOf(u"xX") || !std::all_of(sign + 1, word.letters.end(), isOfNumber)) {
        return;
    }
    const VObj::CRect& rect = sign->found.rect;
    const int32_t rise = word.baseline - rect.bottom;
    if (Width(rect) * 5 > Height(rect) * 3 && !IsLonger(Height(rect), word, 1.15f) && !IsLonger(rise, word, 0.45f) &&
        (IsLonger(rise, word, 0.15f) || (sign->MayBe(u"\u00D7", likely) && IsLonger(rise, word, 0.05f)))) {
        sign->text = u"\u00D7";
    }
}

/// Of the ink between two heights of a sign, in tenths from its top.
static int32_t MeasureWidth(const CReadWord& word, const VObj::CRect& sign, int32_t from, int32_t to) {
    const int32_t height = Height(sign);
    return Width(
        FindInked(word.ink, {sign.left, sign.top + height * from / 10, sign.right, sign.top + height * to / 10}));
}

/// Of how many pieces the ink of a sign is.
static std::size_t CountPieces(const CReadWord& word, const VObj::CRect& sign) {
    const CPix pixels = Cut(word.ink, sign);
    return pixels != nullptr ? FindShapes(pixels.get()).size() : 0;
}

/// Models that have learned "\u2264" and "\u2265" also see them in "a<b", though its foot is narrow, and in the low "2"
/// that some fonts have, as in "e2fsck".
static void TellPlainSigns(CReadWord& word) {
    constexpr uint8_t leastQuality = 50;
    for (std::size_t i = 0; i < word.letters.size(); ++i) {
        CReadLetter& letter = word.letters[i];
        const VObj::CRect& sign = letter.found.rect;
        const bool isBeforeLetter = i + 1 < word.letters.size() && TextLayout::IsLetter(word.letters[i + 1].text[0]);
        if (!letter.IsOneOf(u"\u2264\u2265") || CountPieces(word, sign) != 1) {
            continue;
        }
        if (MeasureWidth(word, sign, 9, 10) * 2 < Width(sign)) {
            letter.text = letter.text == u"\u2264" ? u"<" : u">";
        } else if (isBeforeLetter && letter.MayBe(u"2", leastQuality)) {
            letter.text = u"2";
        }
    }
}

/// Models that haven't learned them take them for what stands above the line there.
static void TellComparisons(CReadWord& word) {
    TellPlainSigns(word);
    for (CReadLetter& letter : word.letters) {
        if (!letter.IsOneOf(u"<>")) {
            continue;
        }
        const VObj::CRect& sign = letter.found.rect;
        const auto below = static_cast<int32_t>(word.smallLetterHeight / 2);
        const CPix ink = Cut(word.ink, {sign.left, MiddleOf(sign).y, sign.right, sign.bottom + below});
        if (ink != nullptr && GetBlackShare(FindBricks(ink.get(), Width(sign) * 4 / 5, 1).get()) > 0) {
            letter.text = letter.text == u"<" ? u"\u2264" : u"\u2265";
        }
    }
}

/// In "CIs" and "PIs", which no dictionary has, the second capital is taken for a small letter.
static void TellCapitals(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    for (std::size_t i = 1; i + 1 < letters.size() && !word.isKnown; ++i) {
        const char16_t before = letters[i - 1].text[0];
        const bool isLast = i + 2 == letters.size() || !TextLayout::IsLetter(letters[i + 2].text[0]);
        if (letters[i].text == u"l" && letters[i + 1].text == u"s" && isLast && TextLayout::IsLetter(before) &&
            TextLayout::ToSmallLetter(before) != before) {
            letters[i].text = u"I";
        }
    }
}

/// Both ends of "I20\u2013I25" begin alike.
static void TellRange(CReadWord& word) {
    constexpr uint8_t leastQuality = 40;
    VObj::CArray<CReadLetter>& letters = word.letters;
    const auto dash = std::ranges::find_if(letters, [](const CReadLetter& each) { return each.IsOneOf(u"-\u2013"); });
    const auto first = std::find_if_not(std::make_reverse_iterator(dash), letters.rend(), IsFigure).base();
    if (dash - first > 1 && letters.end() - dash > dash - first && first->text == u"1" && dash[1].text == u"I" &&
        first->MayBe(u"I", leastQuality) && std::all_of(dash + 2, dash + 1 + (dash - first), IsFigure)) {
        first->text = u"I";
    }
}

/// Of the signs that look like an italic "t", none is as low. The engine prefers them where no dictionary has the word,
/// as in "trans.inp".
static void TellLowCrosses(CReadWord& word) {
    constexpr uint8_t leastQuality = 50;
    for (std::size_t i = 0; i + 1 < word.letters.size(); ++i) {
        CReadLetter& letter = word.letters[i];
        const VObj::CRect& sign = letter.found.rect;
        const bool mayBeCross =
            letter.IsOneOf(u"\u2020\u2021") ||
            (letter.text == u"f" && (letter.MayBe(u"\u2020", leastQuality) || letter.MayBe(u"\u2021", leastQuality)));
        if (mayBeCross && TextLayout::IsSmallLetter(word.letters[i + 1].text[0]) &&
            !IsLonger(word.baseline - sign.top, word, 1.3f) && !IsLonger(sign.bottom - word.baseline, word, 0.15f) &&
            !IsLonger(word.baseline - sign.bottom, word, 0.15f)) {
            letter.text = u"t";
        }
    }
}

/// The one of "Model-Y" is taken for a sign that only stands beside numbers.
static void TellLastY(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    for (std::size_t i = 1; i < letters.size(); ++i) {
        const bool endsName = letters[i - 1].text == u"-" || TextLayout::IsLetter(letters[i - 1].text[0]);
        if (letters[i].text == u"\u00A5" && endsName && (i + 1 == letters.size() || !IsFigure(letters[i + 1]))) {
            letters[i].text = u"Y";
        }
    }
}

/// In fonts whose "t" is as high as an "f", only the hook of the latter tells them apart. A line may have cut that off,
/// so the dictionary has the last word.
static void TellCrosses(CReadWord& word) {
    constexpr uint8_t leastQuality = 50;
    for (CReadLetter& letter : word.letters) {
        const auto measure = [&](int32_t from, int32_t to) { return MeasureWidth(word, letter.found.rect, from, to); };
        if (letter.text == u"f" && (letter.MayBe(u"t", leastQuality) || letter.MayBe(u"\u2020", leastQuality)) &&
            measure(0, 2) * 2 < measure(5, 8) * 3) {
            letter.others.push_back({0, std::exchange(letter.text, u"t"), 100});
            word.isKnown = false;
        }
    }
}

/// The "g" of "25g" is taken for a figure, though it stands lower than the one before it. A "6" or an "8" doesn't tell:
/// in old fonts they stand higher than a "9".
static void TellGrams(CReadWord& word) {
    constexpr uint8_t leastQuality = 60;
    for (std::size_t i = 1; i < word.letters.size() && word.letters.size() == word.shapes.size(); ++i) {
        CReadLetter& letter = word.letters[i];
        const VObj::CRect& before = word.shapes[i - 1];
        const int32_t lower = std::min(word.shapes[i].top - before.top, word.shapes[i].bottom - before.bottom);
        if (letter.text == u"9" && letter.MayBe(u"g", leastQuality) && word.letters[i - 1].IsOneOf(u"0123457") &&
            lower * 8 > Height(before)) {
            letter.text = u"g";
        }
    }
}

namespace {

/// Two letters of a word that may both have been read from one shape.
class CEcho {
public:
    CEcho(const CReadWord& itsWord, const CReadLetter& itsFirst, const CReadLetter& itsSecond)
        : word(itsWord), first(itsFirst), second(itsSecond), both(Joined(first.found.rect, second.found.rect)) {
        const auto isTheirs = [&](const VObj::CRect& each) {
            const int32_t common = std::min(each.right, both.right) - std::max(each.left, both.left);
            return common * 2 > std::min(Width(each), Width(both));
        };
        if (std::ranges::count_if(word.shapes, isTheirs) == 1) {
            shape = *std::ranges::find_if(word.shapes, isTheirs);
        }
    }

    /// A "\u00FC" may be read as two letters.
    bool IsUmlaut() const {
        return first.text == u"i" && second.text == u"i" && first.MayBe(u"\u00FC", 30) && !shape.IsEmpty();
    }
    bool IsFirstTooMuch() const { return IsMisreadU(first, second) || IsOf(second, first); }
    bool IsSecondTooMuch() const {
        return IsMisreadU(second, first) || IsOf(first, second) || IsInOtherCase() || IsFigureOfHalf();
    }

private:
    const CReadWord& word;
    const CReadLetter& first;
    const CReadLetter& second;
    VObj::CRect both;
    /// Empty where they have several.
    VObj::CRect shape;

    bool IsOf(const CReadLetter& sign, const CReadLetter& letter) const {
        const bool isAccented = sign.text[0] >= u'\u00C0' && sign.text[0] < u'\u0180' && sign.MayBe(letter.text, 1);
        return (isAccented || sign.IsOneOf(u"\u2265\u2264\u00B1\u00D7\u00B5\u00A5")) && !shape.IsEmpty() &&
               !IsLonger(Width(shape), word, 1.4f);  // else they touch each other
    }
    /// Which has no tail.
    bool IsMisreadU(const CReadLetter& sign, const CReadLetter& letter) const {
        return sign.text == u"\u00B5" && letter.text == u"u" && IsOf(sign, letter) &&
               !IsLonger(shape.bottom - word.baseline, word, 0.2f);
    }
    bool IsInOtherCase() const {
        return first.text != second.text &&
               TextLayout::ToSmallLetters(first.text) == TextLayout::ToSmallLetters(second.text) && !shape.IsEmpty() &&
               Width(shape) * 4 <= Height(shape) * 5;
    }
    /// Which has several shapes.
    bool IsFigureOfHalf() const {
        return first.text == u"\u00BD" && IsFigure(second) &&
               !IsLonger(Width(both), word, 2.1f);  // else it has room of its own
    }
};

}  // namespace

/// Where a model has learned a sign later, it may also see what it took the sign for before: "\u2264" is read as
/// "s\u2264s" then, and "\u00B5" twice. A lone "x" may be read as "Xx". Answers whether it did.
static bool DropEchoes(CReadWord& word) {
    const std::size_t count = word.letters.size();
    for (std::size_t i = 0; i + 1 < word.letters.size();) {
        const auto letter = word.letters.begin() + static_cast<std::ptrdiff_t>(i);
        const CEcho echo(word, letter[0], letter[1]);
        if (echo.IsUmlaut()) {
            letter->text = u"\u00FC";
            word.letters.erase(letter + 1);
        } else if (echo.IsFirstTooMuch()) {
            word.letters.erase(letter);
        } else if (echo.IsSecondTooMuch()) {
            word.letters.erase(letter + 1);
        } else {
            ++i;
        }
    }
    return word.letters.size() < count;
}

/// The last sign of "3\u00BD" is taken for two figures, or for a stroke and one, though the "1" stands above the line.
static void TellHalves(CReadWord& word) {
    constexpr uint8_t leastQuality = 80;
    VObj::CArray<CReadLetter>& letters = word.letters;
    for (std::size_t i = 0; i + 1 < letters.size(); ++i) {
        const bool mayBeHalf = letters[i].MayBe(u"\u00BD", leastQuality) && IsFigure(letters[i + 1]);
        if (!mayBeHalf || !(IsFigure(letters[i]) || letters[i].text == u"/")) {
            continue;
        }
        const VObj::CRect place = Joined(letters[i].found.rect, letters[i + 1].found.rect);
        const CPix pixels = Cut(word.ink, place);
        const VObj::CArray<VObj::CRect> shapes = pixels ? FindShapes(pixels.get()) : VObj::CArray<VObj::CRect>();
        const auto one = std::ranges::min_element(shapes, {}, &VObj::CRect::left);
        if (one != shapes.end() && Height(*one) * 2 > Height(place) &&
            (Height(place) - one->bottom) * 4 > Height(place)) {
            letters[i].text = u"\u00BD";
        }
    }
}

static bool HasHole(const CReadWord& word, const VObj::CRect& letter) {
    const CPix pixels = Cut(word.ink, letter);
    const CPix framed = pixels != nullptr ? Checked(pixAddBorder(pixels.get(), 1, 0)) : nullptr;
    return framed != nullptr && FindShapes(Checked(pixInvert(nullptr, framed.get())).get(), 4).size() > 1;
}

/// Whether two strokes cross two others, as in a "#".
static bool IsHash(const CReadWord& word, const VObj::CRect& sign) {
    const int32_t edge = std::max(Height(sign) / 8, 1);
    const auto findStrokes = [&](int32_t top, int32_t bottom, int32_t longest) {
        const CPix pixels = Cut(word.ink, {sign.left, top, sign.right, bottom});
        return pixels != nullptr ? FindShapes(FindBricks(pixels.get(), longest, 1).get()) : VObj::CArray<VObj::CRect>();
    };
    const VObj::CArray<VObj::CRect> bars = findStrokes(sign.top + edge, sign.bottom - edge, Width(sign) * 3 / 4);
    const auto isInside = [&](const VObj::CRect& bar) { return bar.top > 0 && bar.bottom < Height(sign) - 2 * edge; };
    return Width(sign) <= Height(sign) && bars.size() == 2 && std::ranges::all_of(bars, isInside) &&
           HasHole(word, sign) && findStrokes(sign.top, sign.top + edge, 1).size() == 2 &&
           findStrokes(sign.bottom - edge, sign.bottom, 1).size() == 2;
}

/// Those before the lines that a program prints, "##", are taken for all kinds of letters. More letters than that stand
/// below each other, where lines run downwards.
static void TellHashes(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    const auto end = std::ranges::find_if_not(word.shapes, [&](const VObj::CRect& sign) { return IsHash(word, sign); });
    const auto count = static_cast<std::size_t>(end - word.shapes.begin());
    if (count > 0 && count == word.shapes.size() && letters.size() <= count + 1) {
        letters.resize(count, letters.front());
    }
    for (std::size_t i = 0; i < count && letters.size() == word.shapes.size(); ++i) {
        if (letters[i].text != u"#") {
            letters[i] = MakeSeenLetter(u"#", word.shapes[i]);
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

/// The shape that is where a letter was found; none where several letters share one.
static const VObj::CRect* FindOwnShape(const CReadWord& word, const CReadLetter& letter) {
    const VObj::CRect& place = letter.found.rect;
    const auto own = std::ranges::find_if(word.shapes, [&](const VObj::CRect& shape) {
        return std::abs(shape.left - place.left) * 6 <= Width(place) &&
               std::abs(shape.right - place.right) * 6 <= Width(place);
    });
    return own != word.shapes.end() ? &*own : nullptr;
}

/// The unit of "2.8 \u00C5" is taken for an "A", though it is higher than any without a ring. Much higher ones are
/// initials.
static void TellAngstroms(CReadWord& word) {
    constexpr uint8_t leastQuality = 50;
    constexpr float lowest = 1.6f;
    constexpr float highest = 2.1f;
    VObj::CArray<CReadLetter>& letters = word.letters;
    for (std::size_t i = 0; i < letters.size(); ++i) {
        const bool isInName = (i > 0 && TextLayout::IsLetter(letters[i - 1].text[0])) ||
                              (i + 1 < letters.size() && TextLayout::IsLetter(letters[i + 1].text[0]));
        const bool mayBeUnit = !isInName && letters[i].text == u"A" && letters[i].MayBe(u"\u00C5", leastQuality);
        const VObj::CRect* const own = mayBeUnit ? FindOwnShape(word, letters[i]) : nullptr;
        const int32_t height = own != nullptr ? word.baseline - own->top : 0;
        if (IsLonger(height, word, lowest) && !IsLonger(height, word, highest)) {
            letters[i].text = u"\u00C5";
        }
    }
}

/// Whether a sign has the bar of a 4. Of a 1, only the stem is there.
static bool HasLowBar(const CReadWord& word, const VObj::CRect& sign) {
    return MeasureWidth(word, sign, 5, 8) * 3 > Width(sign) * 2;
}

/// Where the strokes of a 3 or a 5 come close to each other, it is taken for an 8, a 9 or a 6, and a bold 1 for a 4.
/// These have holes, or are wider.
static void TellOpenFigures(CReadWord& word) {
    constexpr uint8_t leastQuality = 60;
    for (CReadLetter& letter : word.letters) {
        const VObj::CRect* const own = letter.IsOneOf(u"4689") ? FindOwnShape(word, letter) : nullptr;
        if (own == nullptr) {
            continue;
        }
        const int32_t height = Height(*own);
        const bool mayBeOne = Width(*own) * 3 < height * 2 && !HasLowBar(word, *own);
        const bool mayBeThree = FindInked(word.ink, {own->left, own->top + height * 3 / 10, own->left + Width(*own) / 4,
                                                     own->top + height * 9 / 20})
                                    .IsEmpty();
        const auto open = std::ranges::find_if(letter.others, [&](const TextLayout::CReading& other) {
            return other.quality >= leastQuality && (letter.text == u"4"   ? other.text == u"1" && mayBeOne
                                                     : letter.text == u"9" ? other.text == u"3" && mayBeThree
                                                                           : other.text == u"3" || other.text == u"5");
        });
        if (open != letter.others.end() && !HasHole(word, *own)) {
            letter.text = open->text;
        }
    }
}

/// The 4 that is open at its top is taken for a 1, or for a half or a small "a", which are wide at their bottom. A half
/// has three pieces.
static void TellFours(CReadWord& word) {
    constexpr uint8_t leastQuality = 50;
    const auto isOther = [](const CReadLetter& letter) { return TextLayout::IsLetter(letter.text[0]); };
    const bool mayBeNumber = std::ranges::count_if(word.letters, isOther) == 1;
    for (CReadLetter& letter : word.letters) {
        if (letter.text == u"\u00BD" && CountPieces(word, letter.found.rect) < 3 &&
            MeasureWidth(word, letter.found.rect, 9, 10) * 2 < Width(letter.found.rect)) {
            letter.text = u"4";
        }
        const bool isAlike = letter.text == u"1" || (letter.text == u"a" && mayBeNumber);
        const VObj::CRect* const own =
            isAlike && letter.MayBe(u"4", leastQuality) ? FindOwnShape(word, letter) : nullptr;
        if (own != nullptr && HasLowBar(word, *own) &&
            (letter.text == u"1" || MeasureWidth(word, *own, 9, 10) * 5 < Width(*own) * 3)) {
            letter.text = u"4";
        }
    }
}

/// The last figure of "45" is taken for an "s", though it is as high as the one before it.
static void TellFives(CReadWord& word) {
    constexpr uint8_t leastQuality = 20;
    for (std::size_t i = 1; i < word.letters.size() && word.letters.size() == word.shapes.size(); ++i) {
        if (word.letters[i].IsOneOf(u"sS") && word.letters[i].MayBe(u"5", leastQuality) &&
            std::all_of(word.letters.begin(), word.letters.begin() + static_cast<std::ptrdiff_t>(i), IsFigure) &&
            Height(word.shapes[i]) * 10 > Height(word.shapes[i - 1]) * 9) {
            word.letters[i].text = u"5";
        }
    }
}

/// Whether the left side of a sign is a straight stroke, which may lean, and not that of an 8.
static bool IsStraightAtLeft(const CReadWord& word, const VObj::CRect& sign) {
    const auto findEdge = [&](int32_t part) {  // of twelve
        const int32_t height = Height(sign);
        return FindInked(word.ink, {sign.left, sign.top + height * part / 12, sign.right,
                                    sign.top + std::max(height * (part + 1) / 12, height * part / 12 + 1)})
            .left;
    };
    const int32_t top = findEdge(0);
    const int32_t bottom = findEdge(11);
    const int32_t least = Width(sign) / 8;
    return (3 * top + bottom) / 4 - findEdge(3) <= least && (top + 3 * bottom) / 4 - findEdge(8) <= least;
}

/// The initial of "B. Smith" is taken for a figure.
static void TellInitials(CReadWord& word) {
    constexpr uint8_t leastQuality = 20;
    VObj::CArray<CReadLetter>& letters = word.letters;
    if (letters.size() == 2 && word.shapes.size() == 2 && letters[0].text == u"8" && letters[1].text == u"." &&
        letters[0].MayBe(u"B", leastQuality) && IsStraightAtLeft(word, word.shapes[0])) {
        letters[0].text = u"B";
    }
}

/// Whether a shape is an upright cross whose arms are equally long.
static bool IsPlus(const CReadWord& word, const VObj::CRect& shape) {
    constexpr int32_t least = 8;
    const int32_t width = Width(shape);
    const int32_t height = Height(shape);
    const auto isEmpty = [&](int32_t left, int32_t top) {  // a corner, a third as wide and high
        return FindInked(word.ink, {left, top, left + width / 3, top + height / 3}).IsEmpty();
    };
    const int32_t right = shape.right - width / 3;
    const int32_t bottom = shape.bottom - height / 3;
    return std::min(width, height) >= least && std::abs(width - height) * 5 <= height &&
           isEmpty(shape.left, shape.top) && isEmpty(right, shape.top) && isEmpty(shape.left, bottom) &&
           isEmpty(right, bottom);
}

/// The one of "+49 30" is taken for a figure, and a wide one for a plus with dashes.
static void TellPlus(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    if (word.shapes.empty() || !IsPlus(word, word.shapes.front())) {
        return;
    }
    const auto end = std::ranges::find_if_not(letters, [&](const CReadLetter& letter) {
        return MiddleOf(letter.found.rect).x < word.shapes.front().right && letter.IsOneOf(u"+-\u2013\u2014\u00B141t");
    });
    if (end != letters.begin() && end != letters.end() && IsFigure(*end)) {
        letters.front().text = u"+";
        letters.erase(letters.begin() + 1, end);
        PlaceLetters(word);
    }
}

/// The one of "UTC+2" is taken for a dash, or for a dash and a plus.
static void TellInnerPlus(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    const auto isSign = [](const CReadLetter& letter) { return letter.IsOneOf(u"+-\u2013\u2014"); };
    for (auto sign = std::ranges::find_if(letters, isSign); sign != letters.end();
         sign = std::find_if(sign + 1, letters.end(), isSign)) {
        const auto end = std::find_if_not(sign, letters.end(), isSign);
        const VObj::CRect place = Joined(sign->found.rect, end[-1].found.rect);
        const auto plus = std::ranges::find_if(word.shapes, [&](const VObj::CRect& shape) {
            return MiddleOf(shape).x > place.left && MiddleOf(shape).x < place.right && IsPlus(word, shape);
        });
        if (plus != word.shapes.end()) {
            *sign = MakeSeenLetter(u"+", *plus);
            letters.erase(sign + 1, end);
            PlaceLetters(word);
        }
    }
}

/// The last sign of the time "14:45:00Z" is taken for a third figure of its seconds, also beside what it is.
static void TellTimeZone(CReadWord& word) {
    constexpr VObj::CUnicodeStringView pattern = u"00:00:002";
    VObj::CArray<CReadLetter>& letters = word.letters;
    const auto end = std::ranges::find_if_not(
        letters, [](const CReadLetter& letter) { return IsFigure(letter) || letter.text == u":"; });
    const auto begin = end - std::min(end - letters.begin(), std::ssize(pattern));
    const auto fits = [](char16_t sign, const CReadLetter& letter) {
        return sign == u'0' ? IsFigure(letter) : letter.text[0] == sign;
    };
    if (std::ranges::equal(pattern, std::ranges::subrange(begin, end), fits)) {
        end[-1].text = u"Z";
        if (end != letters.end() && end->text == u"Z") {
            letters.erase(end);
        }
    }
}

/// Whether a sign is as high as a bracket, and filled at its upper left, as only "\u00B6" is.
static bool IsPilcrow(const CReadWord& word, const VObj::CRect& sign) {
    constexpr float filled = 0.9f;
    const int32_t width = Width(sign);
    const int32_t height = Height(sign);
    const VObj::CRect bowl{sign.left + width / 5, sign.top + height / 8, sign.left + width / 2,
                           sign.top + height * 2 / 5};
    return width * 5 > height * 2 && width < height && IsLonger(height, word, 1.5f) &&
           IsLonger(sign.bottom - word.baseline, word, 0.15f) && IsLonger(word.baseline - sign.top, word, 1.2f) &&
           Width(bowl) > 1 && GetBlackShare(Cut(word.ink, bowl).get()) > filled;
}

/// The one before a paragraph or a note is taken for a "4" or a bracket.
static void TellPilcrow(CReadWord& word) {
    if (!word.shapes.empty() && word.letters.front().IsOneOf(u"4[{(9qI1|f\u00A7") &&
        IsPilcrow(word, word.shapes.front())) {
        word.letters.front() = MakeSeenLetter(u"\u00B6", word.shapes.front());
    }
}

/// The small sign that tills print behind "6%" is taken for a letter, but "2X" may be a number of pieces.
static void TellPercent(CReadWord& word) {
    constexpr uint8_t leastQuality = 45;
    for (std::size_t i = 1; i < word.letters.size(); ++i) {
        CReadLetter& letter = word.letters[i];
        if (letter.text == u"X" && letter.MayBe(u"%", leastQuality) && IsFigure(word.letters[i - 1])) {
            letter.text = u"%";
        }
    }
}

void CorrectWord(CReadWord& word, bool isTypewritten) {
    PlaceLetters(word);
    TellHalves(word);
    if (DropEchoes(word)) {
        PlaceLetters(word);
    }
    TellQuotationMarks(word);
    TellPlus(word);
    TellInnerPlus(word);
    TellTimeZone(word);
    TellHashes(word);
    TellUnderscores(word);
    TellOpenFigures(word);
    TellLeaningOnes(word);
    TellFours(word);
    TellFives(word);
    TellInitials(word);
    TellNumberOne(word);
    TellLowZeros(word);
    AddLostOne(word);
    TellLetterOfNumber(word);
    TellCrossedSevens(word);
    TellSignOfAddress(word);
    TellLettersOfAddress(word);
    JoinStem(word);
    TellOldFigures(word);
    TellLoneSign(word);
    TellTimesSign(word);
    TellComparisons(word);
    TellCapitals(word);
    TellAngstroms(word);
    TellStems(word);
    TellRange(word);
    TellLowCrosses(word);
    TellCrosses(word);
    TellLastY(word);
    TellPunctuation(word);
    TellGrams(word);
    TellPercent(word);
    TellPilcrow(word);
    TellBraces(word);
    TellApostrophes(word);
    AddLostPoint(word);
    AddInnerPoint(word);
    AddTakenPoint(word);
    AddOuterDashes(word);
    // Letters that touch each other may be typewritten, too, where nothing tells it.
    if (!isTypewritten && word.shapes.size() + 2 >= word.letters.size()) {
        TellDashes(word);
    }
    DivideInk(word);
    TellCommas(word);
    if (!isTypewritten) {
        AddStrokesBehind(word);
    }
}

}  // namespace Recognition
