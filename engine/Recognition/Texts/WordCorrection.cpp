#include "Recognition/Texts/WordCorrection.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/Accents.h"
#include "Recognition/Texts/LetterCase.h"
#include "Recognition/Texts/LetterForms.h"
#include "Recognition/Texts/SmallShapes.h"
#include "Recognition/Texts/WordLook.h"
#include "Text/LineLooks.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

namespace {

constexpr const char16_t* EmptyBox = u"\u2610";
constexpr const char16_t* TickedBox = u"\u2612";

/// The shapes of a place from left to right; dots and accents belong to what is above or below them.
VObj::CArray<VObj::CRect> FindLetterShapes(PIX* ink, const VObj::CRect& place) {
    const CPix pixels = Cut(ink, place);
    VObj::CArray<VObj::CRect> shapes = pixels != nullptr ? FindShapes(pixels.get()) : VObj::CArray<VObj::CRect>();
    std::erase_if(shapes, [](const VObj::CRect& shape) { return Area(shape) <= 3; });
    std::ranges::sort(shapes);
    VObj::CArray<VObj::CRect> joined;
    for (const VObj::CRect& shape : shapes) {
        const VObj::CRect next = Moved(shape, std::max(place.left, 0), std::max(place.top, 0));
        if (!joined.empty()) {
            VObj::CRect& last = joined.back();
            const int32_t common = std::min(last.right, next.right) - next.left;
            if (common * 2 > std::min(Width(last), Width(next))) {
                last = Joined(last, next);
                continue;
            }
        }
        joined.push_back(next);
    }
    return joined;
}

/// Whether the engine finds another reading of a letter so likely.
bool IsInDoubt(const CReadLetter& letter, VObj::CUnicodeStringView reading, uint8_t leastDoubt) {
    return std::ranges::any_of(letter.others, [=](const TextLayout::CReading& other) {
        return other.text == reading && other.quality >= leastDoubt;
    });
}

/// Whether the engine lost a blank before a letter, as in "Afinished", "I am" and "20 %". Such a gap is about as wide
/// as the other blanks of the line, and much wider than others between the word's letters.
bool IsBlankLost(const CReadWord& word, std::size_t next) {
    const VObj::CArray<CReadLetter>& letters = word.letters;
    const char16_t before = letters[next - 1].text[0];
    const char16_t behind = letters[next].text[0];
    const auto isMark = [](char16_t letter) {
        return TextLayout::IsMark(letter) && letter != u'%' && letter != u'\u20AC' && letter != u'\u00B7';
    };
    const bool isInitial = before == u'.' && behind >= u'A' && behind <= u'Z';  // as in "C. B."
    if ((isMark(behind) && behind != u'\u00B0') || (isMark(before) && !isInitial) ||
        TextLayout::IsWithoutBlanks(behind)) {
        return false;
    }
    const auto getGap = [&](std::size_t i) { return letters[i].found.rect.left - letters[i - 1].found.rect.right; };
    const int32_t gap = getGap(next);
    const bool isIf = next == 2 && letters[0].text == u"I" && before == u'f';  // it leans over, and no word begins so
    const float leastShare = isIf                                   ? 0.5f
                             : IsFigure(behind) && IsFigure(before) ? 1.3f
                             : behind == u'1' || (before == u'1' && !TextLayout::IsSmallLetter(behind))
                                 ? 1.0f  // it leaves much room
                             : word.isKnown ? 0.85f
                                            : 0.65f;
    if (static_cast<float>(gap) < leastShare * word.blank) {
        return false;
    }
    if (letters.size() == 2) {
        return !word.isKnown;
    }
    VObj::CArray<int32_t> others;
    for (std::size_t i = 1; i < letters.size(); ++i) {
        if (i != next && letters[i - 1].text != u"1" && letters[i].text != u"1") {
            others.push_back(getGap(i));
        }
    }
    const auto usual = others.begin() + std::max<std::ptrdiff_t>(std::ssize(others) - 1, 0) / 3;  // some may be blanks
    std::ranges::nth_element(others, usual);
    return others.empty() || gap * 10 > *usual * 19;
}

class CCorrection {
public:
    CCorrection(CReadWord& readWord, PIX* pageInk, const VObj::CArray<CTickBox>& boxesOfPage);

    void Run();

private:
    CReadWord& word;
    VObj::CArray<CReadLetter>& letters;
    PIX* const ink;
    const VObj::CArray<CTickBox>& boxes;
    /// What the word's ink is made of, from left to right.
    VObj::CArray<VObj::CRect> shapes;

    void FindLetterBeside();
    void DropLineInGap();
    void DropLetterOfBullet();
    void JoinPercentSign();
    void JoinUmlauts();
    void AddLostInitial();
    void AddLostEnd();
    void JoinDoubles();
    void AddLostMarks();
    void RestoreFractions();
    void PlaceLetters();
    void RestoreMinus();
    void RestoreBoxes();
    void RestoreFives();
    void RestoreDots();
    void RestoreForms();
    void RestorePowers();
    void RestoreAccents();
    void RestoreCedillas();
    void RestoreFigures();
    void RestoreStruckLetter();
    void RestoreZeros();
    void RestoreDashes();
    void RestoreStems();
    void RestoreDottedStems();
    void RestoreRing();
};

CCorrection::CCorrection(CReadWord& readWord, PIX* pageInk, const VObj::CArray<CTickBox>& boxesOfPage)
    : word(readWord),
      letters(readWord.letters),
      ink(pageInk),
      boxes(boxesOfPage),
      shapes(FindLetterShapes(pageInk, readWord.rect)) {}

void CCorrection::Run() {
    FindLetterBeside();
    DropLineInGap();
    DropLetterOfBullet();
    JoinPercentSign();
    JoinUmlauts();
    AddLostInitial();
    AddLostEnd();
    JoinDoubles();
    AddLostMarks();
    RestoreFractions();
    PlaceLetters();
    RestoreMinus();
    RestoreBoxes();
    RestoreFives();
    RestoreDots();
    if (word.arePlaced) {
        RestoreForms();
        RestorePowers();
        RestoreDottedStems();
        RestoreCase(letters);
        RestoreAccents();
        RestoreCedillas();
        RestoreFigures();
        RestoreStruckLetter();
        RestoreZeros();
        RestoreDashes();
    }
    RestoreStems();
    if (word.arePlaced) {
        RestoreRing();
    }
}

/// The engine's frame of a single letter, as "I", may lie in the blank beside it.
void CCorrection::FindLetterBeside() {
    if (letters.size() != 1 || !shapes.empty()) {
        return;
    }
    const auto reach = static_cast<int32_t>(word.blank);
    VObj::CRect around = Widened(word.rect, reach, 0);
    around.left = std::max(around.left, word.lastEnd.value_or(around.left) + 1);
    const VObj::CArray<VObj::CRect> found = FindLetterShapes(ink, around);
    if (found.size() == 1 && found.front().left > around.left && found.front().right < around.right) {
        shapes = found;
    }
}

/// In a wide gap behind a word the engine may see a line that isn't there.
void CCorrection::DropLineInGap() {
    if (letters.size() > 1 && letters.back().text == u"_" && !shapes.empty() &&
        Height(shapes.back()) * 2 > Width(shapes.back())) {
        letters.pop_back();
    }
}

/// Beside a bullet the engine may see a letter that isn't there.
void CCorrection::DropLetterOfBullet() {
    if (letters.size() == 2 && shapes.size() == 1 && IsBullet(word.look)) {
        letters.pop_back();
    }
}

/// The two rings and the stroke of a "%" may stand apart.
void CCorrection::JoinPercentSign() {
    constexpr std::size_t mostParts = 3;
    if (letters.back().text == u"%" && shapes.size() < letters.size() + mostParts) {
        while (shapes.size() > letters.size()) {
            const VObj::CRect part = shapes.back();
            shapes.pop_back();
            shapes.back() = Joined(shapes.back(), part);
        }
    }
}

/// An "\u00FC" in a word that the engine takes for one of another language is read as "ii". But it is one shape.
void CCorrection::JoinUmlauts() {
    for (std::size_t i = 1; i < letters.size(); ++i) {
        if (letters[i - 1].text != u"i" || letters[i].text != u"i") {
            continue;
        }
        const VObj::CRect both = Joined(letters[i - 1].found.rect, letters[i].found.rect);
        const auto isUmlaut = [&](const VObj::CRect& shape) {
            const CPix pixels = CoversMost(both, shape) ? Cut(ink, shape) : nullptr;
            return pixels != nullptr && AddAccent(u'i', pixels.get(), false) == u'\u00FC';
        };
        if (std::ranges::any_of(shapes, isUmlaut)) {
            letters[i - 1].text = u"\u00FC";
            letters[i - 1].found.rect = both;
            letters.erase(letters.begin() + static_cast<std::ptrdiff_t>(i));
        }
    }
}

/// The engine may read a letter before a word and leave its shape out: "A machine" is "Amachine" then.
void CCorrection::AddLostInitial() {
    const VObj::CRect& own = letters[0].found.rect;
    const int32_t farthest = own.left - 2 * word.lineHeight;
    const int32_t end = std::max(word.lastEnd.value_or(farthest), farthest);
    if (shapes.size() + 1 != letters.size() || Width(own) > 2 || end + 1 >= own.left) {
        return;
    }
    const VObj::CRect before = {end + 1, own.top, own.left, own.bottom};
    const VObj::CArray<VObj::CRect> found = FindLetterShapes(ink, before);
    if (found.size() == 1 && found.front().left > before.left) {  // else it is the end of the last letter
        shapes.insert(shapes.begin(), found.front());
    }
}

/// It does the same with the one behind a word: "on a" is "ona" then.
void CCorrection::AddLostEnd() {
    constexpr VObj::CUnicodeStringView narrow = u"1Iil!|";
    const VObj::CRect& own = letters.back().found.rect;
    const char16_t last = letters.back().text[0];
    if (shapes.empty() || shapes.size() + 1 != letters.size() || Width(own) * 5 > Height(own) ||
        TextLayout::IsMark(last) || narrow.find(last) != narrow.npos) {
        return;
    }
    const VObj::CRect behind = {word.rect.right, word.rect.top, word.rect.right + 2 * word.lineHeight,
                                word.rect.bottom};
    const VObj::CArray<VObj::CRect> found = FindLetterShapes(ink, behind);
    const auto blank = static_cast<int32_t>(word.blank / 2);
    if (!found.empty() && found.front().left - behind.left > blank &&
        (found.size() == 1 || found[1].left - found[0].right > blank)) {
        shapes.push_back(found.front());
    }
}

/// The engine may read a shape that is lower than letters as two, of which it finds each possible at the place of the
/// other: a ring is "eo" then, and a small raised figure "7?". A "g" may become "\u00A2g", but no letter follows cents.
void CCorrection::JoinDoubles() {
    constexpr uint8_t leastDoubt = 50;
    for (std::size_t i = 0; letters.size() == shapes.size() + 1 && i < shapes.size(); ++i) {
        const CReadLetter& first = letters[i];
        const CReadLetter& second = letters[i + 1];
        const bool areCents = first.text == u"\u00A2" && TextLayout::IsLetter(second.text[0]);
        if (areCents || (static_cast<float>(Height(shapes[i])) < 0.85f * word.smallLetterHeight &&
                         (IsInDoubt(first, second.text, leastDoubt) || IsInDoubt(second, first.text, leastDoubt)))) {
            const bool isFirstBetter = !areCents && first.found.confidence > second.found.confidence;
            letters.erase(letters.begin() + static_cast<std::ptrdiff_t>(isFirstBetter ? i + 1 : i));
        }
    }
}

void CCorrection::AddLostMarks() {
    if (shapes.size() <= letters.size()) {
        return;
    }
    VObj::CUnicodeString number;
    std::ranges::for_each(letters, [&](const CReadLetter& letter) { number += letter.text[0]; });
    for (const CLostMark& lost : FindLostMarks(number, shapes)) {
        letters.insert(letters.begin() + static_cast<std::ptrdiff_t>(lost.letter),
                       {VObj::CUnicodeString(1, lost.mark), {{}, SeenConfidence, false}, {}});
    }
}

/// Engines that don't know fractions take "\u00BD" for one or two other letters. Its figures may stand apart from its
/// stroke, but not beside it.
void CCorrection::RestoreFractions() {
    const bool isShort = letters.size() < 3;  // it may be a word, as "Yr"
    for (std::size_t i = 0; i < shapes.size() && (isShort || !word.isKnown); ++i) {
        const VObj::CRect stroke = shapes[i];
        const std::size_t first = i > 0 && shapes[i - 1].right > stroke.left ? i - 1 : i;
        const std::size_t last = i + 1 < shapes.size() && shapes[i + 1].left < stroke.right ? i + 1 : i;
        VObj::CRect shape = Joined(Joined(shapes[first], stroke), shapes[last]);
        if (shape.right == word.rect.right && last + 1 == shapes.size()) {  // the engine's frame may cut it off
            shape.right += static_cast<int32_t>(word.blank / 3);
        }
        const bool isSquare = static_cast<float>(Height(shape)) > 1.15f * word.smallLetterHeight &&
                              Width(shape) * 10 > Height(shape) * 7 && Width(shape) * 10 < Height(shape) * 15;
        const CPix pixels = isSquare ? Cut(ink, shape) : nullptr;
        const char16_t fraction = pixels != nullptr ? FindFraction(pixels.get()) : u'\0';
        const auto isPart = [&](const CReadLetter& letter) {
            const VObj::CRect& rect = letter.found.rect;
            const int32_t middle = MiddleOf(shape).x;
            return (rect.left <= middle && middle < rect.right) ||
                   (shape.left <= MiddleOf(rect).x && MiddleOf(rect).x < shape.right);
        };
        const auto read = std::ranges::find_if(letters, isPart);
        if (fraction != 0 && read != letters.end()) {
            *read = {VObj::CUnicodeString(1, fraction), {shape, SeenConfidence, false}, {}};
            letters.erase(std::remove_if(read + 1, letters.end(), isPart), letters.end());
            shapes[first] = shape;
            shapes.erase(shapes.begin() + static_cast<std::ptrdiff_t>(first + 1),
                         shapes.begin() + static_cast<std::ptrdiff_t>(last + 1));
            i = first;
        }
    }
}

/// Where a word has as many shapes as letters, the shapes tell the places, from left to right.
void CCorrection::PlaceLetters() {
    word.arePlaced = shapes.size() == letters.size();
    if (!word.arePlaced) {
        return;
    }
    VObj::CUnicodeString text;
    std::ranges::for_each(letters, [&](const CReadLetter& letter) { text += letter.text; });
    const bool runsToLeft = TextLayout::IsMostlyRightToLeft(text);
    for (std::size_t i = 0; i < shapes.size(); ++i) {
        letters[runsToLeft ? shapes.size() - 1 - i : i].found.rect = shapes[i];
    }
}

/// Words that the engine takes for those of a language without accents lose them. But names keep theirs everywhere.
void CCorrection::RestoreAccents() {
    const char16_t initial = letters[0].text[0];
    const bool isName =
        !word.isKnown && initial > u'9' && !TextLayout::IsMark(initial) && !TextLayout::IsSmallLetter(initial);
    for (CReadLetter& letter : letters) {
        const VObj::CRect& rect = letter.found.rect;
        const char16_t read = letter.text[0];
        const bool isTall = static_cast<float>(Height(rect)) > 1.15f * word.smallLetterHeight;
        const bool isCertain = word.isKnown && read > u'z';
        const bool mayHaveAccent = isTall && letter.text.size() == 1 && MayHaveAccent(read) && !isCertain;
        const CPix pixels = mayHaveAccent ? Cut(ink, rect) : nullptr;
        if (pixels != nullptr) {
            letter.text = AddAccent(read, pixels.get(), isName);
        }
    }
}

/// A "c" is lower than the letters beside it only where it has a cedilla, as in "Fran\u00E7ois".
void CCorrection::RestoreCedillas() {
    for (std::size_t i = 0; i + 1 < letters.size(); ++i) {
        const int32_t next = letters[i + 1].found.rect.bottom;
        const int32_t last = i > 0 ? letters[i - 1].found.rect.bottom : next;
        const int32_t line = std::max({word.baseline, next, last});
        const bool isLower = static_cast<float>(letters[i].found.rect.bottom - line) > 0.15f * word.smallLetterHeight;
        if (isLower && (letters[i].text == u"c" || letters[i].text == u"C")) {
            letters[i].text = letters[i].text == u"c" ? u"\u00E7" : u"\u00C7";
        }
    }
}

/// What the engine itself finds nearly as likely, and the form tells: an old-style "1" is no "i" without its dot, as
/// that begins no word, and a raised figure as in "10\u2079" is higher than the ring of degrees, which is as wide as
/// high.
void CCorrection::RestoreFigures() {
    if (letters.size() > 1 && letters[0].text == u"&" && IsFigure(letters[1].text[0])) {
        letters[0].text = u"\u00A3";  // no price begins with "&"
    }
    constexpr VObj::CUnicodeStringView raised = u"\u2070\u00B9\u00B2\u00B3\u2074\u2075\u2076\u2077\u2078\u2079";
    if (letters[0].text == u"\u0131" && IsInDoubt(letters[0], u"1", 15)) {
        letters[0].text = u"1";
    }
    // Such a "1" is taken for an "I", too, but no capital is so much lower than the "k" of "1 kg".
    if (letters.size() > 1 && letters[0].text == u"I" && TextLayout::IsSmallLetter(letters[1].text[0]) &&
        Height(letters[1].found.rect) * 10 > Height(letters[0].found.rect) * 13) {
        letters[0].text = u"1";
    }
    for (CReadLetter& letter : letters) {
        const VObj::CRect& rect = letter.found.rect;
        for (char16_t figure = u'0'; letter.text == u"\u00B0" && figure <= u'9'; ++figure) {
            if (Height(rect) * 4 > Width(rect) * 5 && IsInDoubt(letter, VObj::CUnicodeStringView(&figure, 1), 50)) {
                letter.text = raised[figure - u'0'];
            }
        }
    }
}

/// The "\u00F8" of "S\u00F8ren" is taken for a "g", but it ends on the line as the next letter does. It has two holes.
void CCorrection::RestoreStruckLetter() {
    constexpr VObj::CUnicodeStringView alike = u"go@\u00A2";
    for (std::size_t i = 1; i + 1 < letters.size(); ++i) {
        const VObj::CRect& rect = letters[i].found.rect;
        const auto tail = static_cast<float>(rect.bottom - letters[i + 1].found.rect.bottom);
        const bool mayBe = !word.isKnown && alike.find(letters[i].text[0]) != alike.npos &&
                           TextLayout::IsSmallLetter(letters[i + 1].text[0]) && tail < 0.15f * word.smallLetterHeight &&
                           static_cast<float>(Height(rect)) < 1.3f * word.smallLetterHeight;
        const CPix pixels = mayBe ? Cut(ink, rect) : nullptr;
        if (pixels != nullptr && CountHoles(pixels.get()) == 2) {
            letters[i].text = u'\u00F8';
        }
    }
}

/// In codes, as "DE02" and "0DX", some zeros are taken for an "O". But that is no narrower than other round capitals,
/// nor much higher than wide.
void CCorrection::RestoreZeros() {
    constexpr VObj::CUnicodeStringView round = u"CDGQ";
    const auto isWider = [&](const CReadLetter& letter, const CReadLetter& zero) {
        return round.find(letter.text[0]) != round.npos && Width(zero.found.rect) * 8 < Width(letter.found.rect) * 7;
    };
    const auto isAsWide = [&](const CReadLetter& letter, const CReadLetter& zero) {
        return round.find(letter.text[0]) != round.npos && Width(zero.found.rect) >= Width(letter.found.rect);
    };
    for (CReadLetter& letter : letters) {
        if (letter.text == u"O" && Width(letter.found.rect) * 4 <= Height(letter.found.rect) * 3 &&
            std::ranges::any_of(letters, [&](const CReadLetter& other) { return isWider(other, letter); })) {
            letter.text = u"0";
        } else if (letter.text == u"0" && IsInDoubt(letter, u"O", 50) &&
                   std::ranges::any_of(letters, [&](const CReadLetter& other) { return isAsWide(other, letter); })) {
            letter.text = u"O";  // as in "CO2"
        }
    }
    if (letters.size() == 1 && letters[0].text == u"O" &&
        Width(letters[0].found.rect) * 3 < Height(letters[0].found.rect) * 2 &&
        static_cast<float>(Height(letters[0].found.rect)) < 1.6f * word.smallLetterHeight) {  // else it has an accent
        letters[0].text = u"0";
    }
    // Where a blank was lost, as in "5 of", an "o" is taken for a zero. But it is lower than the figure before.
    for (std::size_t i = 1; i + 1 < letters.size(); ++i) {
        const VObj::CRect& before = letters[i - 1].found.rect;
        const VObj::CRect& own = letters[i].found.rect;
        if (letters[i].text == u"0" && IsInDoubt(letters[i], u"o", 20) && Height(own) * 5 < Height(before) * 4 &&
            TextLayout::IsSmallLetter(letters[i + 1].text[0]) &&
            own.left - before.right > 2 * (letters[i + 1].found.rect.left - own.right)) {
            letters[i].text = u"o";
        }
    }
}

/// Dashes around the number of a page are neither lines below letters nor minus signs.
void CCorrection::RestoreDashes() {
    constexpr VObj::CUnicodeStringView dashes = u"-_~\u2212\u2013\u2014";
    const VObj::CRect& figure = letters[letters.size() / 2].found.rect;
    const auto isDash = [&](const CReadLetter& letter) {
        return dashes.find(letter.text[0]) != dashes.npos && IsDashBeside(letter.found.rect, figure);
    };
    if (letters.size() > 2 && isDash(letters.front()) && isDash(letters.back())) {
        const bool isWide = Width(letters.front().found.rect) * 2 > Height(figure);
        letters.front().text = letters.back().text = isWide ? u"\u2013" : u"-";
    }
}

/// Minus signs are taken for hyphens, but they are nearly as wide as a digit is high.
void CCorrection::RestoreMinus() {
    constexpr VObj::CUnicodeStringView dashes = u"-\u2013\u2014";
    constexpr VObj::CUnicodeStringView beginnings = u"0123456789$\u00A3\u20AC";
    if (letters.size() > 1 && shapes.size() >= letters.size() && dashes.find(letters[0].text[0]) != dashes.npos &&
        beginnings.find(letters[1].text[0]) != beginnings.npos && Width(shapes[0]) * 2 > Height(shapes[1])) {
        letters[0].text = u"\u2212";
    }
}

/// Boxes to tick were shown as rings. One may be read as two letters.
void CCorrection::RestoreBoxes() {
    for (const CTickBox& box : boxes) {
        const VObj::CRect place = Widened(box.rect, 2, 2);
        const auto isRing = [&](const CReadLetter& letter) {
            VObj::CRect rest = letter.found.rect;
            if (Common(place, rest).IsEmpty()) {
                return false;
            }
            if (MiddleOf(rest).x < MiddleOf(place).x) {
                rest.right = place.left;
            } else {
                rest.left = place.right;
            }
            const CPix other = Cut(ink, rest);
            return other == nullptr || GetBlackShare(other.get()) == 0;
        };
        const auto ring = std::ranges::find_if(letters, isRing);
        if (ring != letters.end()) {
            *ring = {box.isTicked ? TickedBox : EmptyBox, {box.rect, SeenConfidence, false}, {}};
            letters.erase(std::remove_if(ring + 1, letters.end(), isRing), letters.end());
        }
    }
}

/// In numbers some fives are taken for nines, and the engine is in doubt. But a nine has a hole.
void CCorrection::RestoreFives() {
    constexpr uint8_t leastDoubt = 10;
    for (CReadLetter& letter : letters) {
        const auto five = std::ranges::find(letter.others, u"5", &TextLayout::CReading::text);
        if (letter.text == u"9" && five != letter.others.end() && five->quality >= leastDoubt) {
            const CPix pixels = Cut(ink, letter.found.rect);
            if (pixels == nullptr || CountHoles(pixels.get()) == 0) {
                std::swap(letter.text, five->text);
            }
        }
    }
}

/// Some letters are taken for others that have another form.
void CCorrection::RestoreForms() {
    const EAlone alone = letters.size() > 1 ? EAlone::Nothing : word.isAlone ? EAlone::Line : EAlone::Word;
    for (CReadLetter& letter : letters) {
        const VObj::CRect& rect = letter.found.rect;
        const CPix pixels = letter.text.size() == 1 ? Cut(ink, rect) : nullptr;
        if (pixels != nullptr) {
            const char16_t form = CorrectByForm(letter.text[0], pixels.get(), word.smallLetterHeight, alone);
            // Among figures that reach below the line, a point seems to stand high.
            letter.text = form == u'\u00B7' && letters.size() > 1 && IsInDoubt(letter, u".", 20) ? u'.' : form;
        }
    }
}

/// A figure that stands above the line behind an "m" belongs to the unit, as in "m\u00B2".
void CCorrection::RestorePowers() {
    for (std::size_t i = 1; i < letters.size(); ++i) {
        const int32_t above = letters[i - 1].found.rect.bottom - letters[i].found.rect.bottom;
        if (letters[i - 1].text == u"m" && (letters[i].text == u"2" || letters[i].text == u"3") &&
            above * 3 > Height(letters[i].found.rect)) {
            letters[i].text = letters[i].text == u"2" ? u"\u00B2" : u"\u00B3";
        }
    }
}

/// Dots that lead to a number are read as letters, but no letter is so low.
void CCorrection::RestoreDots() {
    constexpr std::ptrdiff_t fewest = 3;
    const auto isDot = [&](const CReadLetter& letter) {
        const VObj::CRect& rect = letter.found.rect;
        return !rect.IsEmpty() && static_cast<float>(Height(rect)) * 2 <= word.smallLetterHeight &&
               (letter.text[0] == u'.' || (letter.text[0] >= u'a' && letter.text[0] <= u'z'));
    };
    if (std::ranges::count_if(letters, isDot) >= fewest) {
        for (CReadLetter& letter : letters) {
            letter.text = isDot(letter) ? VObj::CUnicodeString(u".") : letter.text;
        }
    }
}

/// An "I" without serifs is taken for a bar, and so is an "l". But bars reach far below the line. An "l" that stands
/// alone behind a stroke, as in "mmol/l", is taken for an "I". Where both look the same, an "I" stands before a
/// consonant that begins no word with an "l", or is a word, and never between a letter and a small one.
void CCorrection::RestoreStems() {
    constexpr VObj::CUnicodeStringView consonants = u"cdfghknpqrstvwz";
    char16_t last = 0;
    for (std::size_t i = 0; i < letters.size(); ++i) {
        CReadLetter& letter = letters[i];
        const VObj::CRect& rect = letter.found.rect;
        const bool isLast = i + 1 == letters.size() || TextLayout::IsMark(letters[i + 1].text[0]);
        if (letter.text == u"|" && (rect.bottom - word.baseline) * 8 < Height(rect)) {
            letter.text = TextLayout::IsSmallLetter(last) ? u"l" : u"I";
        }
        const char16_t next = isLast ? u'\0' : letters[i + 1].text[0];
        if (letter.text == u"I" && ((last == u'/' && isLast) ||
                                    (!TextLayout::IsMark(last) && last > u'9' && TextLayout::IsSmallLetter(next)))) {
            letter.text = u"l";
        }
        const bool isWord = i == 0 && word.arePlaced && letters.size() > 1 && IsBlankLost(word, 1);
        // "lan" is no word of its own, but a frequent name.
        const bool isIan = letters.size() > 2 && next == u'a' && letters[2].text == u"n" &&
                           (letters.size() == 3 || TextLayout::IsMark(letters[3].text[0]));
        if (letter.text == u"l" && i == 0 &&
            (isWord || isIan || (consonants.find(next) != consonants.npos && IsInDoubt(letter, u"I", 50)))) {
            letter.text = u"I";
        }
        last = letter.text.back();
    }
}

/// Where the engine is in doubt, the dot tells an "i" from a stem: "ml" is "mi" else, and "If" is "if".
void CCorrection::RestoreDottedStems() {
    constexpr uint8_t leastDoubt = 50;
    for (CReadLetter& letter : letters) {
        const bool mayBeStem =
            letter.text == u"i" && (IsInDoubt(letter, u"l", leastDoubt) || IsInDoubt(letter, u"I", leastDoubt));
        const bool mayBeDotted = letter.text == u"I" && IsInDoubt(letter, u"i", leastDoubt);
        const CPix pixels = mayBeStem || mayBeDotted ? Cut(ink, letter.found.rect) : nullptr;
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

/// A small ring at the beginning of a line stands before an item of a list.
void CCorrection::RestoreRing() {
    if (!word.lastEnd && letters.size() == 1 &&
        IsRing(shapes[0], Cut(ink, shapes[0]).get(), word.smallLetterHeight, word.baseline)) {
        letters[0].text = u"\u25E6";
    }
}

}  // namespace

void CorrectWord(CReadWord& word, PIX* ink, const VObj::CArray<CTickBox>& boxes) {
    CCorrection(word, ink, boxes).Run();
}

VObj::COptional<CReadLetter> FindLostStroke(const CReadWord& word, PIX* ink) {
    const VObj::CRect& next = word.letters[0].found.rect;
    const auto room = static_cast<int32_t>(word.blank / 2);
    const int32_t begin = word.lastEnd.value_or(std::max(next.left - word.lineHeight, 0));
    if (next.left - begin <= 3 * room) {
        return std::nullopt;
    }
    constexpr float tallest = 1.8f;
    const VObj::CRect gap = {begin + 1, word.baseline - static_cast<int32_t>(tallest * word.smallLetterHeight),
                             next.left - 1, word.baseline + static_cast<int32_t>(word.smallLetterHeight / 2)};
    const VObj::CArray<VObj::CRect> shapes = FindLetterShapes(ink, gap);
    if (shapes.size() != 1) {
        return std::nullopt;
    }
    const VObj::CRect& stroke = shapes.front();
    const bool isApart = stroke.left - gap.left >= room && gap.right - stroke.right >= room;
    const auto height = static_cast<float>(Height(stroke));
    const bool isTall = height > 1.15f * word.smallLetterHeight && stroke.top > gap.top;
    if (!isApart || !isTall || std::abs(stroke.bottom - word.baseline) * 8 > Height(stroke) ||
        Width(stroke) * 2 > Height(stroke)) {
        return std::nullopt;
    }
    const char16_t letter = CorrectByForm(u'|', Cut(ink, stroke).get(), word.smallLetterHeight, EAlone::Word);
    return CReadLetter{VObj::CUnicodeString(1, letter == u'|' ? u'I' : letter), {stroke, SeenConfidence, false}, {}};
}

bool IsCutBefore(const CReadWord& word, std::size_t letter) {
    return IsBox(word.letters[letter]) || IsBox(word.letters[letter - 1]) ||
           (word.arePlaced && IsBlankLost(word, letter));
}

bool IsBox(const CReadLetter& letter) {
    return letter.text == EmptyBox || letter.text == TickedBox;
}

}  // namespace Recognition
