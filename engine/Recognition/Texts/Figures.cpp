#include "Recognition/Texts/Figures.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/LetterForms.h"
#include "Recognition/Texts/SmallShapes.h"
#include "Text/LineLooks.h"

#include <TextLayout/Letters.h>

#include <algorithm>
#include <utility>

namespace Recognition {

namespace {

/// Figures are taken for others, as a five for a nine or a zero, and the engine is in doubt. But their holes tell: an
/// eight has two, and threes and fives are open.
void RestoreByHoles(CReadWord& word) {
    constexpr uint8_t leastDoubt = 10;
    for (CReadLetter& letter : word.letters) {
        const bool isInDoubt = std::ranges::any_of(
            letter.others, [](const TextLayout::CReading& other) { return other.quality >= leastDoubt; });
        const bool mayBeOpen = letter.IsOneOf(u"0689") && isInDoubt;
        const bool mayBeEight = letter.text == u"3" && letter.isPlaced;
        const CPix pixels = mayBeOpen || mayBeEight ? Cut(word.ink, letter.found.rect) : nullptr;
        const int32_t holes = pixels != nullptr ? CountHoles(pixels.get()) : 1;
        if (mayBeEight && holes == 2) {
            letter.text = u"8";
        } else if (mayBeOpen && holes == 0 && (IsFive(pixels.get()) || letter.MayBe(u"5", leastDoubt))) {
            letter.text = u"5";
        } else if (mayBeOpen && holes == 0 && letter.MayBe(u"3", leastDoubt)) {
            letter.text = u"3";
        }
    }
}

/// The "g" of "(a, g)" is taken for a figure. But figures begin as high as the bracket beside them, and end above its
/// lower end.
void RestoreBracketedG(CReadWord& word) {
    for (std::size_t i = 0; i < word.letters.size(); ++i) {
        CReadLetter& letter = word.letters[i];
        const bool isBefore = i + 1 < word.letters.size() && word.letters[i + 1].text == u")";
        if (!letter.IsOneOf(u"89") || !letter.MayBe(u"g", 40) ||
            !(isBefore || (i > 0 && word.letters[i - 1].text == u"("))) {
            continue;
        }
        const VObj::CRect& own = letter.found.rect;
        const VObj::CRect& bracket = word.letters[isBefore ? i + 1 : i - 1].found.rect;
        if (own.top - bracket.top > bracket.bottom - own.bottom) {
            letter.text = u"g";
        }
    }
}

/// The "g" of "8.5 g" is taken for cents or a figure. But only a "g" reaches so far below the line, and begins lower
/// than the figure before. Old-style figures do so, too, but then the engine is in no doubt of a "9" that stands alone.
void RestoreGrams(CReadWord& word) {
    const VObj::CRect& lone = word.letters[0].found.rect;
    if (word.letters.size() == 1 && word.letters[0].text == u"9" && word.letters[0].MayBe(u"g", 50) &&
        (lone.bottom - word.baseline) * 5 > Height(lone)) {
        word.letters[0].text = u"g";
    }
    for (std::size_t i = 0; i < word.letters.size(); ++i) {
        CReadLetter& letter = word.letters[i];
        const VObj::CRect& rect = letter.found.rect;
        if (letter.text == u"\u00A2" && (rect.bottom - word.baseline) * 5 > Height(rect)) {
            letter.text = u"g";
        }
        if (i == 0 || i + 1 < word.letters.size() || !TextLayout::IsDigit(letter.text[0]) ||
            !TextLayout::IsDigit(word.letters[i - 1].text[0])) {
            continue;
        }
        const VObj::CRect& before = word.letters[i - 1].found.rect;
        const bool isApart = static_cast<float>(rect.left - before.right) > 0.65f * word.blank;
        if (isApart && (rect.bottom - before.bottom) * 5 > Height(rect) && (rect.top - before.top) * 8 > Height(rect)) {
            letter.text = u"g";
        }
    }
}

/// No price begins with "&". In thin faces a "\u00A3" is also taken for a "$", an "S" or a "5", but only it stands on a
/// flat foot.
void RestorePounds(CReadWord& word) {
    if (word.letters.size() < 2 || !TextLayout::IsDigit(word.letters[1].text[0])) {
        return;
    }
    constexpr uint8_t leastDoubt = 50;
    CReadLetter& first = word.letters[0];
    const bool mayBe = first.text == u"$" || (first.text == u"S" && first.MayBe(u"$", leastDoubt)) ||
                       (first.text == u"5" && first.MayBe(u"\u00A3", leastDoubt));
    const CPix pixels = mayBe ? Cut(word.ink, first.found.rect) : nullptr;
    const bool hasFoot =
        pixels != nullptr && GetExtent(pixels.get(), 90, 100).GetWidth() * 4 > Width(first.found.rect) * 3;
    if (first.text == u"&" || hasFoot) {
        first.text = u"\u00A3";
    }
}

/// The "l" of "0,7 l" is taken for a "1" where the blank is narrow. But a "1" has a flag, and no gap before it. An "l"
/// with serifs is as narrow as some ones, and the gap is wider than theirs then.
void RestoreLitreBehindNumber(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    for (std::size_t i = 1; i < letters.size(); ++i) {
        const VObj::CRect& bar = letters[i].found.rect;
        const bool hasSerifs = Width(bar) * 4 > Height(bar);
        const float least = (hasSerifs ? 0.85f : 0.7f) * word.blank;
        const auto isGap = [&](std::size_t next) {
            return next == letters.size() ||
                   static_cast<float>(letters[next].found.rect.left - letters[next - 1].found.rect.right) > least;
        };
        const bool isAsLast = letters[i - 1].text == u"1" &&  // as in "11", where both have room beside them
                              std::abs(Width(letters[i - 1].found.rect) - Width(bar)) <= 2;
        if (letters[i].text == u"1" && TextLayout::IsDigit(letters[i - 1].text[0]) && !isAsLast &&
            (Width(bar) * 5 <= Height(bar) || (hasSerifs && Width(bar) * 3 <= Height(bar))) && isGap(i) &&
            isGap(i + 1)) {
            letters[i].text = u"l";
        }
    }
}

/// An old-style "1" is taken for an "i" without its dot, which begins no word, or for an "I". But no capital is so much
/// lower than the "k" of "1 kg".
void RestoreOldOnes(CReadWord& word) {
    CReadLetter& first = word.letters[0];
    const bool isLow = word.letters.size() > 1 && TextLayout::IsSmallLetter(word.letters[1].text[0]) &&
                       Height(word.letters[1].found.rect) * 10 > Height(first.found.rect) * 13;
    if ((first.text == u"\u0131" && first.MayBe(u"1", 15)) || (first.text == u"I" && isLow)) {
        first.text = u"1";
    }
}

/// Whether a letter goes on below the line by a fifth.
bool IsLowered(const CReadWord& word, const CReadLetter& letter) {
    return (letter.found.rect.bottom - word.baseline) * 5 > Height(letter.found.rect);
}

/// What an old-style figure is taken for: one that is as high as small letters for an "o" or a stem, and a "5" for an
/// "s", which goes on below no line. Answers 0 for other letters.
char16_t ToOldFigure(const CReadWord& word, const CReadLetter& letter) {
    return letter.IsOneOf(u"oO")                               ? u'0'
           : letter.IsOneOf(u"\u0131Ili")                      ? u'1'
           : letter.IsOneOf(u"sS$") && IsLowered(word, letter) ? u'5'
                                                               : u'\0';
}

/// Old-style figures are told by those that go on below the line, and by a comma between others, as in "1,000". Where
/// other letters seem to go on there, too, the word stands lower than its line.
void RestoreOldFigures(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    int32_t lowest = INT16_MAX;
    bool isOld = false;
    for (std::size_t i = 0; i < letters.size(); ++i) {
        const CReadLetter& letter = letters[i];
        const char16_t read = letter.text[0];
        const char16_t figure = ToOldFigure(word, letter);
        const bool isFigure = TextLayout::IsDigit(read);
        const bool mayBeLowered = figure == u'5' || isFigure || TextLayout::IsMark(read);
        if (!mayBeLowered && (IsLowered(word, letter) || (figure == 0 && !IsCapital(read)))) {
            return;
        }
        isOld |= figure == u'5' || (isFigure && IsLowered(word, letter)) ||
                 (read == u',' && i > 0 && i + 1 < letters.size() && letters[i + 1].IsOneOf(u"oO"));
        if (figure != 0 || letter.IsOneOf(u"012")) {
            lowest = std::min(lowest, Height(letter.found.rect));
        }
    }
    for (CReadLetter& letter : letters) {
        const char16_t figure = isOld ? ToOldFigure(word, letter) : u'\0';
        if (figure == u'5' || (figure != 0 && Height(letter.found.rect) * 10 <= lowest * 12)) {
            letter.text = figure;
        }
    }
}

/// A figure that stands above the line behind an "m" belongs to the unit, as in "m\u00B2", also where it is taken for a
/// letter. Another one, as in "10\u2079", is taken for the ring of degrees, which is as wide as high.
void RestoreRaised(CReadWord& word) {
    constexpr VObj::CUnicodeStringView figures = u"0123456789";
    constexpr VObj::CUnicodeStringView raised = u"\u2070\u00B9\u00B2\u00B3\u2074\u2075\u2076\u2077\u2078\u2079";
    for (std::size_t i = 0; i < word.letters.size(); ++i) {
        CReadLetter& letter = word.letters[i];
        const VObj::CRect& rect = letter.found.rect;
        const bool isRaised = i > 0 && word.letters[i - 1].text == u"m" &&
                              (word.letters[i - 1].found.rect.bottom - rect.bottom) * 3 > Height(rect);
        const bool isLast = i + 1 == word.letters.size();
        const CPix pixels = isRaised && isLast && TextLayout::IsLetter(letter.text[0]) ? Cut(word.ink, rect) : nullptr;
        if (pixels != nullptr) {
            letter.text = CorrectByForm(u'?', pixels.get(), static_cast<float>(Height(rect)), EAlone::Nothing);
        }
        const bool isPower = isRaised && letter.IsOneOf(u"23");
        const bool isNoRing = letter.text == u"\u00B0" && Height(rect) * 4 > Width(rect) * 5;
        const auto figure = std::ranges::find_if(figures, [&](char16_t each) {
            return isPower ? letter.text[0] == each : isNoRing && letter.MayBe(VObj::CUnicodeStringView(&each, 1), 50);
        });
        if (figure != figures.end()) {
            letter.text = raised[static_cast<std::size_t>(figure - figures.begin())];
        }
    }
}

/// Whether the next letter that is no "O" is a figure, or the last one.
bool IsBesideFigure(const VObj::CArray<CReadLetter>& letters, std::size_t letter) {
    const auto isOther = [](const CReadLetter& other) { return other.text != u"O"; };
    const auto next = std::find_if(letters.begin() + static_cast<std::ptrdiff_t>(letter), letters.end(), isOther);
    return (letter > 0 && TextLayout::IsDigit(letters[letter - 1].text[0])) ||
           (next != letters.end() && TextLayout::IsDigit(next->text[0]));
}

/// Whether what was read as a zero behind a capital is clearly wider than another one, as in "BO3302".
bool IsWiderThanZeros(const VObj::CArray<CReadLetter>& letters, std::size_t letter) {
    const int32_t own = Width(letters[letter].found.rect);
    return letter > 0 && IsCapital(letters[letter - 1].text[0]) && letters[letter].MayBe(u"O", 20) &&
           std::ranges::any_of(letters, [=](const CReadLetter& other) {
               const int32_t width = Width(other.found.rect);
               return other.text == u"0" && own * 8 > width * 9 && own > width + 2;
           });
}

/// In codes, as "DE02" and "CO2", zeros and an "O" are taken for each other. But an "O" is no narrower than other
/// capitals, nor much higher than wide. Beside a figure, a zero is as wide as that. In what is no code, only the round
/// capitals are sure enough, as typewriters have narrow ones. One that stands in a line, as in "O Lord", is no zero.
void RestoreZeros(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    int32_t narrowest = INT32_MAX;
    int32_t widest = 0;
    int32_t widestOther = 0;
    int32_t widestFigure = 0;
    for (const CReadLetter& letter : letters) {
        const int32_t width = Width(letter.found.rect);
        if (letter.IsOneOf(u"CDGQ")) {
            narrowest = std::min(narrowest, width);
            widest = std::max(widest, width);
        } else if (letter.IsOneOf(u"ABEFKNPRUVX")) {
            widestOther = std::max(widestOther, width);
        } else if (TextLayout::IsDigit(letter.text[0])) {
            widestFigure = std::max(widestFigure, width);
        }
    }
    const auto isSmall = [](const CReadLetter& letter) { return TextLayout::IsSmallLetter(letter.text[0]); };
    const bool endsWithTwo = letters.size() == 4 && letters[2].IsOneOf(u"0O") && letters[3].IsOneOf(u"0O");
    const bool isCode = (widestFigure > 0 || endsWithTwo) && std::ranges::none_of(letters, isSmall);
    for (std::size_t i = 0; i < letters.size(); ++i) {
        CReadLetter& letter = letters[i];
        const int32_t width = Width(letter.found.rect);
        const int32_t height = Height(letter.found.rect);
        const bool isInNumber = i > 0 && TextLayout::IsDigit(letters[i - 1].text[0]) && letter.MayBe(u"0", 50);
        const bool isNarrower = isCode ? width * 9 <= std::max(widest, widestOther) * 8 : width * 8 < widest * 7;
        const bool isAsFigures = width * 20 <= widestFigure * 23 && width <= narrowest && IsBesideFigure(letters, i);
        const bool isNarrow = letters.size() > 1 ? width * 4 <= height * 3 && (isInNumber || isAsFigures || isNarrower)
                                                 : word.isAlone && width * 3 < height * 2 &&
                                                       static_cast<float>(height) < 1.6f * word.smallLetterHeight;
        if (letter.text == u"O" && isNarrow) {  // a higher one has an accent
            letter.text = u"0";
        } else if (letter.text == u"0" &&
                   ((width >= narrowest && letter.MayBe(u"O", 50)) || IsWiderThanZeros(letters, i))) {
            letter.text = u"O";
        }
    }
}

/// The raised letter of "47\u00AA" is taken for the ring of degrees.
void RestoreOrdinals(CReadWord& word) {
    for (std::size_t i = 1; i < word.letters.size(); ++i) {
        CReadLetter& letter = word.letters[i];
        const bool mayBe = letter.text == u"\u00B0" && TextLayout::IsDigit(word.letters[i - 1].text[0]);
        const CPix pixels = mayBe ? Cut(word.ink, letter.found.rect) : nullptr;
        if (pixels != nullptr && IsRaisedA(pixels.get())) {
            letter.text = u"\u00AA";
        }
    }
}

/// The first "1" of "11c" is taken for an "l", which stands before no figure. And a "6" that stands alone is taken for
/// an "\u00E9", but it has no accent.
void RestoreFirstFigure(CReadWord& word) {
    CReadLetter& first = word.letters[0];
    if (word.letters.size() > 1 && first.text == u"l" && first.MayBe(u"1", 50) &&
        TextLayout::IsDigit(word.letters[1].text[0])) {
        first.text = u"1";
    }
    const bool mayBeSix = word.letters.size() == 1 && first.text == u"\u00E9" && first.MayBe(u"6", 50);
    const CPix pixels = mayBeSix ? Cut(word.ink, first.found.rect) : nullptr;
    if (pixels != nullptr && FindShapes(pixels.get()).size() == 1) {
        first.text = u"6";
    }
}

/// Behind the hyphen of a code no number begins with an "O", as in "PRN-02".
void RestoreFirstZero(CReadWord& word) {
    for (std::size_t i = 2; i + 1 < word.letters.size(); ++i) {
        if (word.letters[i].text == u"O" && word.letters[i - 1].text == u"-" &&
            TextLayout::IsDigit(word.letters[i + 1].text[0])) {
            word.letters[i].text = u"0";
        }
    }
}

/// Where a blank was lost, as in "5 of", an "o" is taken for a zero, and in "3 a 6" an "a" for a two. But such letters
/// are lower than the first figure, and stand apart from the one before.
void RestoreLowLetters(CReadWord& word) {
    constexpr VObj::CUnicodeStringView low = u"aeo";
    for (std::size_t i = 1; i + 1 < word.letters.size(); ++i) {
        CReadLetter& letter = word.letters[i];
        const VObj::CRect& own = letter.found.rect;
        const int32_t before = own.left - word.letters[i - 1].found.rect.right;
        const int32_t behind = word.letters[i + 1].found.rect.left - own.right;
        const bool isApart = TextLayout::IsSmallLetter(word.letters[i + 1].text[0])
                                 ? before > 2 * behind
                                 : static_cast<float>(std::min(before, behind)) > 0.7f * word.blank;
        const bool isLow = Height(own) * 5 < Height(word.letters[0].found.rect) * 4;
        const auto mayBe = [&](char16_t each) { return letter.MayBe(VObj::CUnicodeStringView(&each, 1), 20); };
        const auto read = std::ranges::find_if(low, mayBe);
        if (TextLayout::IsDigit(letter.text[0]) && isApart && isLow && read != low.end()) {
            letter.text = *read;
        }
    }
}

/// No text ends with an "I" behind a number: "20 l" does.
void RestoreLitre(TextLayout::CRecognizedText& text) {
    const std::size_t count = text.words.size();
    const auto end = static_cast<std::size_t>(text.words.empty() ? 0 : text.words.back().begin);
    if (count > 1 && text.words[count - 2].begin >= text.lines.back().begin && end + 1 == text.text.size() &&
        text.text.back() == u'I') {
        const VObj::CUnicodeStringView before = VObj::CUnicodeStringView(text.text).substr(0, end);
        const std::size_t last = before.find_last_not_of(u' ');
        if (last != before.npos &&
            (TextLayout::IsDigit(before[last]) || before[last] == u'\u00BC' || before[last] == u'\u00BD')) {
            text.text.back() = u'l';
        }
    }
}

/// The "III" of a class or a title is taken for "Ill". But that word begins a sentence.
void RestoreRomanThree(TextLayout::CRecognizedText& text) {
    constexpr VObj::CUnicodeStringView ends = u".!?:\u2026\"\u201D";
    for (std::size_t i = 0; i < text.words.size(); ++i) {
        const auto begin = static_cast<std::size_t>(text.words[i].begin);
        const auto end = static_cast<std::size_t>(text.words[i].end);
        const char16_t last = i > 0 ? text.text[static_cast<std::size_t>(text.words[i - 1].end) - 1] : u'.';
        const bool isWhole = end == begin + 3 || (end > begin + 3 && TextLayout::IsMark(text.text[begin + 3]));
        const bool mayBeWord = text.words.size() > 1 && end == begin + 3 && ends.find(last) != ends.npos;
        if (isWhole && !mayBeWord && text.text.compare(begin, 3, u"Ill") == 0) {
            text.text.replace(begin, 3, u"III");
        }
    }
}

/// Before a unit, which has no vowels, an "O" is a zero, as in "0 mg/l". It is much higher than wide.
void RestoreZeroOfUnit(TextLayout::CRecognizedText& text) {
    constexpr VObj::CUnicodeStringView vowels = u"AEIOUYaeiouy";
    for (std::size_t i = 1; i < text.words.size(); ++i) {
        const TextLayout::CRecognizedWord& zero = text.words[i - 1];
        const TextLayout::CRecognizedWord& unit = text.words[i];
        const auto begin = static_cast<std::size_t>(zero.begin);
        const VObj::CRect& rect = text.chars[begin].rect;
        if (zero.end - zero.begin == 1 && text.text[begin] == u'O' && Width(rect) * 4 < Height(rect) * 3 &&
            TextLayout::IsSmallLetter(text.text[static_cast<std::size_t>(unit.begin)]) &&
            text.text.substr(static_cast<std::size_t>(unit.begin), static_cast<std::size_t>(unit.end - unit.begin))
                    .find_first_of(vowels) == text.text.npos) {
            text.text[begin] = u'0';
        }
    }
}

/// The numbers of accounts and the like begin with two letters and two figures, as in "DE00 1234", where an engine may
/// see "DEOO".
void RestoreAccounts(TextLayout::CRecognizedText& text) {
    for (std::size_t i = 1; i < text.words.size(); ++i) {
        const auto begin = static_cast<std::size_t>(text.words[i - 1].begin);
        const auto next = static_cast<std::size_t>(text.words[i].begin);
        const auto isFigure = [&](std::size_t letter) {
            return TextLayout::IsDigit(text.text[letter]) || (text.text[letter] | 0x20) == u'o';
        };
        if (text.words[i - 1].end - text.words[i - 1].begin == 4 && IsCapital(text.text[begin]) &&
            IsCapital(text.text[begin + 1]) && isFigure(begin + 2) && isFigure(begin + 3) &&
            text.words[i].end - text.words[i].begin >= 4 && TextLayout::IsDigit(text.text[next]) &&
            TextLayout::IsDigit(text.text[next + 1])) {
            for (const std::size_t letter : {begin + 2, begin + 3}) {
                text.text[letter] = TextLayout::IsDigit(text.text[letter]) ? text.text[letter] : u'0';
            }
        }
    }
}

/// Whether a word is the first half of a British post code, as "LN1".
bool IsPostArea(VObj::CUnicodeStringView word) {
    const std::size_t letters = word.size() > 1 && IsCapital(word[1]) ? 2 : 1;
    return word.size() > letters && word.size() <= letters + 2 && IsCapital(word[0]) &&
           TextLayout::IsDigit(word[letters]);
}

/// The figures at the end of such a half may be taken for letters, as in "PEIO" for "PE10".
VObj::CUnicodeString ToPostArea(VObj::CUnicodeStringView word) {
    VObj::CUnicodeString area(word);
    for (std::size_t i = 2; i < area.size(); ++i) {
        area[i] = area[i] == u'I' ? u'1' : area[i] == u'O' ? u'0' : area[i];
    }
    return IsPostArea(area) ? area : VObj::CUnicodeString();
}

/// The second half of a British post code is a figure and two letters, as in "SA46 0BX", where an engine may see "OBX"
/// or "SBX". If one of the two is likely a letter, the other one is, too, as in "1ZZ" for "122".
void RestorePostCodes(TextLayout::CRecognizedText& text) {
    constexpr VObj::CUnicodeStringView possible = u"ABDEFGHJLNPQRSTUWXYZ";
    const auto toLetter = [&](std::size_t letter, uint8_t leastQuality) {
        const bool isSmall = TextLayout::IsSmallLetter(text.text[letter]) && text.text[letter] <= u'z';
        if (const char16_t capital = isSmall ? text.text[letter] - 32 : 0; possible.find(capital) != possible.npos) {
            return capital;
        }
        if (possible.find(text.text[letter]) != possible.npos) {
            return text.text[letter];
        }
        return FindOtherReading(text, letter, possible, leastQuality);
    };
    const auto isKnown = [&](const TextLayout::CRecognizedWord& word) {
        return std::ranges::find(text.knownWords, word.begin) != text.knownWords.end();
    };
    for (std::size_t i = 1; i < text.words.size(); ++i) {
        const TextLayout::CRecognizedWord& half = text.words[i];
        const auto begin = static_cast<std::size_t>(half.begin);
        if (half.end - half.begin < 3 || TextLayout::IsSmallLetter(text.text[begin + 1]) ||
            !std::all_of(text.text.begin() + half.begin + 3, text.text.begin() + half.end, TextLayout::IsMark)) {
            continue;
        }
        const auto area = static_cast<std::size_t>(text.words[i - 1].begin);
        const auto areaSize = static_cast<std::size_t>(text.words[i - 1].end) - area;
        const VObj::CUnicodeString areaRead = text.text.substr(area, areaSize);
        const VObj::CUnicodeString areaText = ToPostArea(areaRead);
        const bool isWord = areaText != areaRead && isKnown(text.words[i - 1]);  // as "TWO"
        const bool hasVowel = text.text.substr(begin, 3).find_first_of(u"AEIOUY") != text.text.npos;
        if (areaText.empty() || isWord || (isKnown(half) && hasVowel)) {
            continue;
        }
        const char16_t first = text.text[begin];
        constexpr uint8_t likely = 50;
        const char16_t figure = TextLayout::IsDigit(first)       ? first
                                : first == u'O' || first == u'o' ? u'0'
                                : first == u'I'                  ? u'1'
                                : first == u'S'                  ? u'5'
                                                                 : FindOtherReading(text, begin, u"23456789", likely);
        const bool isOneLikely = toLetter(begin + 1, likely) != 0 || toLetter(begin + 2, likely) != 0;
        const char16_t second = toLetter(begin + 1, isOneLikely ? 1 : likely);
        const char16_t third = toLetter(begin + 2, isOneLikely ? 1 : likely);
        if (figure != 0 && second != 0 && third != 0) {
            text.text.replace(begin, 3, VObj::CUnicodeString{figure, second, third});
            text.text.replace(area, areaSize, areaText);
        }
    }
}

}  // namespace

char16_t FindOtherReading(const TextLayout::CRecognizedText& text, std::size_t letter, VObj::CUnicodeStringView some,
                          uint8_t leastQuality) {
    const auto other = std::ranges::find_if(text.readings.ofChars, [&](const TextLayout::CReading& each) {
        return std::cmp_equal(each.position, letter) && each.quality >= leastQuality && each.text.size() == 1 &&
               some.find(each.text[0]) != some.npos;
    });
    return other != text.readings.ofChars.end() ? other->text[0] : u'\0';
}

void RestoreFigures(CReadWord& word) {
    RestoreByHoles(word);
    RestoreFirstFigure(word);
    RestoreFirstZero(word);
    if (word.arePlaced) {
        RestoreBracketedG(word);
        RestoreGrams(word);
        RestorePounds(word);
        RestoreLitreBehindNumber(word);
        RestoreOldOnes(word);
        RestoreOldFigures(word);
        RestoreRaised(word);
        RestoreOrdinals(word);
        RestoreZeros(word);
        RestoreLowLetters(word);
    }
}

void RestoreCodes(TextLayout::CRecognizedText& text) {
    RestoreLitre(text);
    RestoreRomanThree(text);
    RestoreZeroOfUnit(text);
    RestoreAccounts(text);
    RestorePostCodes(text);
}

}  // namespace Recognition
