#include "Recognition/Texts/LetterPlaces.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/Accents.h"
#include "Recognition/Texts/LetterForms.h"
#include "Recognition/Texts/LostLetters.h"
#include "Recognition/Texts/SmallShapes.h"
#include "Recognition/Texts/WordLook.h"
#include "Text/LineLooks.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

namespace {

/// The engine's frame of a single letter, as "I", may lie in the blank beside it.
void FindLetterBeside(CReadWord& word) {
    if (word.letters.size() != 1 || !word.shapes.empty()) {
        return;
    }
    const auto reach = static_cast<int32_t>(word.blank);
    VObj::CRect around = Widened(word.rect, reach, 0);
    around.left = std::max(around.left, word.lastEnd.value_or(around.left) + 1);
    const VObj::CArray<VObj::CRect> found = FindLetterShapes(word.ink, around);
    if (found.size() == 1 && found.front().left > around.left && found.front().right < around.right) {
        word.shapes = found;
    }
}

/// The engine's frame of a "%" or a fraction that stands alone may cover its stroke only, and cut what is beside it.
void FindWholePercentSign(CReadWord& word) {
    if (word.letters.size() != 1 || word.letters[0].text != u"%") {
        return;
    }
    VObj::CRect around = Widened(word.rect, Height(word.rect) / 2, 0);
    around.left = std::max(around.left, word.lastEnd.value_or(around.left) + 1);
    around.right = std::min(around.right, word.nextBegin.value_or(around.right));
    const VObj::CArray<VObj::CRect> found = FindLetterShapes(word.ink, around);
    const VObj::CRect sign = found.empty() ? VObj::CRect() : FrameOf(found);
    if (sign.left > around.left && sign.right < around.right && Width(sign) * 2 < Height(sign) * 3) {
        word.shapes = {sign};
    }
}

/// The frame of a word may cut a strip off the letter beside it.
void DropStrips(CReadWord& word) {
    std::erase_if(word.shapes, [&](const VObj::CRect& shape) {
        return Width(shape) == 1 && Width(word.rect) > 1 &&
               (shape.left == word.rect.left || shape.right == word.rect.right);
    });
}

/// The frame of a word may hold the next one, too, as in "100 %", or a part of its first letter, as in "18 \u00BC".
void DropNextWord(CReadWord& word) {
    if (word.nextBegin && word.rect.left < *word.nextBegin && *word.nextBegin <= word.rect.right) {
        std::erase_if(word.shapes, [&](const VObj::CRect& shape) { return MiddleOf(shape).x > *word.nextBegin; });
        if (word.shapes.size() > word.letters.size() && word.shapes.back().right >= *word.nextBegin) {
            word.shapes.pop_back();
        }
    }
}

/// The frame of a word may cut its last letter, as the raised figure of "s\u00B2", which goes on beside it then.
void WidenCutEnd(CReadWord& word) {
    const VObj::CRect& rect = word.rect;
    if (word.shapes.empty() || word.shapes.back().right != rect.right) {
        return;
    }
    VObj::CRect& last = word.shapes.back();
    const CPix beside = Cut(word.ink, {rect.right, last.top, rect.right + 1, last.bottom});
    if (beside == nullptr || GetBlackShare(beside.get()) == 0) {
        return;
    }
    const auto reach = static_cast<int32_t>(word.blank / 2);
    const VObj::CRect whole = {last.left, rect.top, rect.right + reach, rect.bottom};
    const VObj::CArray<VObj::CRect> found = FindLetterShapes(word.ink, whole);
    if (!found.empty() && found.front().left == last.left && found.front().right < whole.right) {
        last = found.front();
    }
}

/// In a wide gap behind a word the engine may see a line that isn't there, and an apostrophe in its last column.
void DropMarkInGap(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    const VObj::CArray<VObj::CRect>& shapes = word.shapes;
    const CReadLetter& last = letters.back();
    const bool isLine = last.text == u"_" && !shapes.empty() && Height(shapes.back()) * 2 > Width(shapes.back());
    const bool isColumn =
        last.IsOneOf(u"'\u2018\u2019") && Width(last.found.rect) == 1 && letters.size() == shapes.size() + 1;
    if (letters.size() > 1 && (isLine || isColumn)) {
        letters.pop_back();
    }
}

/// Beside a bullet the engine may see a letter that isn't there.
void DropLetterOfBullet(CReadWord& word) {
    if (word.letters.size() == 2 && word.shapes.size() == 1 && IsBullet(word.look)) {
        word.letters.pop_back();
    }
}

/// The two rings and the stroke of a "%" may stand apart. Together they are hardly wider than high.
void JoinPercentSign(CReadWord& word) {
    const VObj::CArray<CReadLetter>& letters = word.letters;
    VObj::CArray<VObj::CRect>& shapes = word.shapes;
    constexpr std::size_t mostParts = 3;
    if (letters.back().text == u"%" && shapes.size() < letters.size() + mostParts) {
        while (shapes.size() > letters.size()) {
            const VObj::CRect sign = Joined(shapes[shapes.size() - 2], shapes.back());
            if (Width(sign) * 2 > Height(sign) * 3) {
                return;
            }
            shapes.pop_back();
            shapes.back() = sign;
        }
    }
}

/// The dots of an "\u00EF" stand on both sides of its stem.
void JoinDotsBesideStem(CReadWord& word) {
    VObj::CArray<VObj::CRect>& shapes = word.shapes;
    const auto isDot = [&](const VObj::CRect& shape) {
        return static_cast<float>(word.baseline - shape.bottom) > word.smallLetterHeight &&
               std::abs(Width(shape) - Height(shape)) * 3 <= Height(shape);
    };
    for (std::size_t i = 1; i + 1 < shapes.size() && shapes.size() >= word.letters.size() + 2; ++i) {
        if (isDot(shapes[i - 1]) && isDot(shapes[i + 1]) &&
            shapes[i + 1].left - shapes[i - 1].right < Height(shapes[i]) / 2) {
            shapes[i - 1] = Joined(Joined(shapes[i - 1], shapes[i]), shapes[i + 1]);
            shapes.erase(shapes.begin() + static_cast<std::ptrdiff_t>(i),
                         shapes.begin() + static_cast<std::ptrdiff_t>(i) + 2);
        }
    }
}

/// The dot of a leaning "i" may stand beside its stem, which is no higher than small letters, and the upper point of a
/// leaning colon beside the lower one.
void JoinLeaningDots(CReadWord& word) {
    VObj::CArray<VObj::CRect>& shapes = word.shapes;
    const auto isPoint = [](const VObj::CRect& shape) {
        return std::abs(Width(shape) - Height(shape)) * 3 <= Height(shape);
    };
    for (std::size_t i = 1; i < shapes.size(); ++i) {
        const VObj::CRect& dot = shapes[i];
        const VObj::CRect& stem = shapes[i - 1];
        const bool isColon =
            isPoint(stem) && static_cast<float>(std::max(Height(stem), Height(dot))) < 0.4f * word.smallLetterHeight;
        const bool isStem = shapes.size() > word.letters.size() &&
                            static_cast<float>(word.baseline - dot.bottom) > word.smallLetterHeight;
        if ((isColon || isStem) && isPoint(dot) && static_cast<float>(Height(stem)) < 1.15f * word.smallLetterHeight &&
            dot.bottom <= stem.top && dot.left - stem.right <= Width(dot) / 2) {
            shapes[i - 1] = Joined(stem, dot);
            shapes.erase(shapes.begin() + static_cast<std::ptrdiff_t>(i));
        }
    }
}

/// An "\u00FC" in a word that the engine takes for one of another language is read as "ii", and an "\u00F1" as "fi".
/// But each is one shape.
void JoinAccented(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    for (std::size_t i = 1; i < letters.size(); ++i) {
        const bool mayBeN = letters[i - 1].text == u"f";
        if (letters[i].text != u"i" || !(mayBeN || letters[i - 1].text == u"i")) {
            continue;
        }
        const char16_t accented = mayBeN ? u'\u00F1' : u'\u00FC';
        const VObj::CRect both = Joined(letters[i - 1].found.rect, letters[i].found.rect);
        const auto isAccented = [&](const VObj::CRect& shape) {
            const CPix pixels = CoversMost(both, shape) ? Cut(word.ink, shape) : nullptr;
            return pixels != nullptr && AddAccent(mayBeN ? u'n' : u'i', pixels.get(), mayBeN) == accented;
        };
        if (std::ranges::any_of(word.shapes, isAccented)) {
            letters[i - 1].text = accented;
            letters[i - 1].found.rect = both;
            letters.erase(letters.begin() + static_cast<std::ptrdiff_t>(i));
        }
    }
}

/// The "\u00B5" of "cells/\u00B5l" may be read as two letters, as "jal". But it is one shape.
void JoinMicro(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    for (std::size_t i = 1; letters.size() == word.shapes.size() + 1 && i + 2 < letters.size(); ++i) {
        const bool mayBe = letters[i - 1].text == u"/" && letters[i].IsOneOf(u"jpuy") && letters[i + 2].IsOneOf(u"glm");
        const CPix pixels = mayBe ? Cut(word.ink, word.shapes[i]) : nullptr;
        if (pixels != nullptr && IsMicro(pixels.get())) {
            letters[i].text = u"\u00B5";
            letters.erase(letters.begin() + static_cast<std::ptrdiff_t>(i) + 1);
        }
    }
}

/// How far the frame of a letter is from that of a shape.
int32_t GetDistance(const CReadLetter& letter, const VObj::CRect& shape) {
    return std::abs(letter.found.rect.left - shape.left) + std::abs(letter.found.rect.right - shape.right);
}

/// The engine may read one shape as two letters, of which it finds each possible at the place of the other: a small
/// raised figure is "7?" then, a ring "eo", a "g" "2g" and a "1" "1l". One of them has a frame of its own beside that
/// of the shape, or the shape is lower than letters. A "g" may also become "\u00A2g", but no letter follows cents.
void JoinDoubles(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    const VObj::CArray<VObj::CRect>& shapes = word.shapes;
    constexpr uint8_t leastDoubt = 50;
    for (std::size_t i = 0; letters.size() == shapes.size() + 1 && i < shapes.size(); ++i) {
        const CReadLetter& first = letters[i];
        const CReadLetter& second = letters[i + 1];
        const bool areCents = first.text == u"\u00A2" && TextLayout::IsLetter(second.text[0]);
        const bool areThree = i > 0 && letters[i - 1].text == first.text && first.text == second.text &&
                              TextLayout::IsSmallLetter(first.text[0]);  // none would be missing in "Rollladen"
        const bool areAlike = first.MayBe(second.text, leastDoubt) || second.MayBe(first.text, leastDoubt);
        const bool isLow = static_cast<float>(Height(shapes[i])) < 0.85f * word.smallLetterHeight;
        const int32_t firstDistance = GetDistance(first, shapes[i]);
        const int32_t secondDistance = GetDistance(second, shapes[i]);
        const bool isOfNext = i + 1 < shapes.size() && GetDistance(second, shapes[i + 1]) * 2 < Width(shapes[i + 1]);
        const bool isOneBeside = !isOfNext && std::min(firstDistance, secondDistance) * 4 < Width(shapes[i]) &&
                                 std::max(firstDistance, secondDistance) * 2 >= Width(shapes[i]);
        if (areCents || areThree || (areAlike && (isLow || (isOneBeside && !word.isKnown)))) {
            const bool isFirstBetter = !areCents && (isLow ? first.found.confidence > second.found.confidence
                                                           : firstDistance < secondDistance);
            letters.erase(letters.begin() + static_cast<std::ptrdiff_t>(isFirstBetter ? i + 1 : i));
        }
    }
}

/// In names and codes the engine may read one letter as two, as in "Lindgqvist". It finds one of them possible in the
/// place of the other then, and there are fewer shapes than letters.
void DropDoubtfulDouble(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    constexpr uint8_t leastDoubt = 45;
    for (std::size_t i = 1; !word.isKnown && letters.size() > word.shapes.size() && i < letters.size(); ++i) {
        const CReadLetter& first = letters[i - 1];
        const CReadLetter& second = letters[i];
        if (!TextLayout::IsMark(first.text[0]) && !TextLayout::IsMark(second.text[0]) && first.text != second.text &&
            (first.MayBe(second.text, leastDoubt) || second.MayBe(first.text, leastDoubt))) {
            const bool isFirstBetter = first.found.confidence > second.found.confidence;
            letters.erase(letters.begin() + static_cast<std::ptrdiff_t>(isFirstBetter ? i : i - 1));
        }
    }
}

/// A "0" that stands alone may be read as "0)", "(0)" or "fe)". But brackets have shapes of their own.
void DropBrackets(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    const bool mayBe = (letters.size() == 2 || letters.size() == 3) && word.shapes.size() == 1 &&
                       letters.back().text == u")" && Width(word.shapes[0]) * 4 <= Height(word.shapes[0]) * 3;
    const CPix pixels = mayBe ? Cut(word.ink, word.shapes[0]) : nullptr;
    if (pixels != nullptr && CountHoles(pixels.get()) == 1) {
        letters = {{u"0", {word.shapes[0], letters[1].found.confidence, false}, {}}};
    }
}

/// A letter that stands alone is read as a capital and as a small one when it may be both, as "Cc" or "xX".
void JoinBothCases(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    if (letters.size() == 2 && word.shapes.size() == 1 &&
        IsCapital(letters[0].text[0]) != IsCapital(letters[1].text[0]) &&
        (letters[0].text[0] ^ letters[1].text[0]) == 0x20) {
        const bool isCapital = static_cast<float>(Height(word.shapes[0])) > 1.2f * word.smallLetterHeight;
        letters.erase(isCapital == IsCapital(letters[0].text[0]) ? letters.begin() + 1 : letters.begin());
    }
}

/// Behind an "f" or a "t", some letters touch it or are one with it, as in "staff", "first" and "tin".
void SplitLigature(CReadWord& word) {
    const VObj::CArray<CReadLetter>& letters = word.letters;
    VObj::CArray<VObj::CRect>& shapes = word.shapes;
    const auto isPair = [&](std::size_t i) { return letters[i].IsOneOf(u"ft") && letters[i + 1].IsOneOf(u"filt"); };
    for (std::size_t i = 0; shapes.size() + 1 == letters.size() && i < shapes.size(); ++i) {
        const bool isWide = static_cast<float>(Width(shapes[i])) > 0.75f * word.smallLetterHeight;
        if (isPair(i) && isWide && static_cast<float>(Height(shapes[i])) > 1.2f * word.smallLetterHeight) {
            VObj::CRect second = shapes[i];
            second.left = shapes[i].right = MiddleOf(shapes[i]).x;
            shapes.insert(shapes.begin() + static_cast<std::ptrdiff_t>(i) + 1, second);
        }
    }
}

/// The two strokes of a quotation mark stand apart, and may be read as two apostrophes or as one.
void JoinQuotationMarks(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    VObj::CArray<VObj::CRect>& shapes = word.shapes;
    constexpr VObj::CUnicodeStringView apostrophes = u"'\u2018\u2019";
    constexpr VObj::CUnicodeStringView marks = u"\"\u201C\u201D";
    const auto isStroke = [&](std::size_t i) {
        const float above = static_cast<float>(word.baseline - shapes[i].bottom);
        return above > 0.4f * word.smallLetterHeight && Height(shapes[i]) > Width(shapes[i]);
    };
    for (std::size_t i = 0; i + 1 < shapes.size() && i < letters.size(); ++i) {
        const auto getKind = [&](std::size_t letter) {
            const VObj::CUnicodeString& text = letters[letter].text;
            const std::size_t single = apostrophes.find(text);
            return single != apostrophes.npos ? single : marks.find(text);
        };
        const std::size_t kind = getKind(i);
        if (kind == marks.npos || !isStroke(i) || !isStroke(i + 1) || (i + 2 < shapes.size() && isStroke(i + 2)) ||
            shapes[i + 1].left - shapes[i].right > Height(shapes[i])) {
            continue;
        }
        shapes[i] = Joined(shapes[i], shapes[i + 1]);
        shapes.erase(shapes.begin() + static_cast<std::ptrdiff_t>(i) + 1);
        letters[i].text = marks[kind];
        if (i + 1 < letters.size() && letters.size() > shapes.size() && getKind(i + 1) != marks.npos) {
            letters.erase(letters.begin() + static_cast<std::ptrdiff_t>(i) + 1);
        }
    }
}

/// Engines that don't know fractions take "\u00BD" for one or two other letters. Its figures may stand apart from its
/// stroke, but not beside it.
void RestoreFractions(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    VObj::CArray<VObj::CRect>& shapes = word.shapes;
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
        const CPix pixels = isSquare ? Cut(word.ink, shape) : nullptr;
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

/// Letters that touch share a shape, and each shape goes to those whose frames fit it best. One that has a shape to
/// itself stands there, whatever the others do.
void PlaceLettersApart(CReadWord& word) {
    const std::size_t letterCount = word.letters.size();
    const std::size_t shapeCount = word.shapes.size();
    if (shapeCount == 0 || shapeCount >= letterCount) {
        return;
    }
    struct CFit {
        int32_t distance = INT32_MAX / 2;
        /// Where the letters of the last shape begin.
        std::size_t begin = 0;
    };
    // Of the first letters to the first shapes.
    VObj::CArray<VObj::CArray<CFit>> fits(shapeCount + 1, VObj::CArray<CFit>(letterCount + 1));
    fits[0][0].distance = 0;
    for (std::size_t shape = 1; shape <= shapeCount; ++shape) {
        const VObj::CRect& rect = word.shapes[shape - 1];
        for (std::size_t end = shape; end <= letterCount; ++end) {
            for (std::size_t begin = shape - 1; begin < end; ++begin) {
                const int32_t distance = fits[shape - 1][begin].distance +
                                         std::abs(word.letters[begin].found.rect.left - rect.left) +
                                         std::abs(word.letters[end - 1].found.rect.right - rect.right);
                if (distance < fits[shape][end].distance) {
                    fits[shape][end] = {distance, begin};
                }
            }
        }
    }
    for (std::size_t shape = shapeCount, end = letterCount; shape > 0; --shape) {
        const std::size_t begin = fits[shape][end].begin;
        if (end - begin == 1) {
            word.letters[begin].found.rect = word.shapes[shape - 1];
            word.letters[begin].isPlaced = true;
        }
        end = begin;
    }
}

/// Where letters touch, the engine's frames of them may all be as high as their line. The ink in each tells its height.
void LowerFrames(CReadWord& word) {
    const auto isAsHigh = [&](const CReadLetter& letter) {
        return letter.found.rect.top == word.rect.top && letter.found.rect.bottom == word.rect.bottom;
    };
    if (word.letters.size() < 2 || !std::ranges::all_of(word.letters, isAsHigh)) {
        return;
    }
    for (CReadLetter& letter : word.letters) {
        VObj::CRect& rect = letter.found.rect;
        const VObj::CArray<VObj::CRect> inked = FindLetterShapes(word.ink, rect);
        if (!inked.empty()) {
            rect = {rect.left, FrameOf(inked).top, rect.right, FrameOf(inked).bottom};
        }
    }
}

}  // namespace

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

bool RunsToLeft(const CReadWord& word) {
    VObj::CUnicodeString text;
    std::ranges::for_each(word.letters, [&](const CReadLetter& letter) { text += letter.text; });
    return TextLayout::IsMostlyRightToLeft(text);
}

void PlaceLetters(CReadWord& word) {
    word.shapes = FindLetterShapes(word.ink, word.rect);
    const bool runsToLeft = RunsToLeft(word);
    DropStrips(word);
    DropNextWord(word);
    WidenCutEnd(word);
    FindLetterBeside(word);
    DropMarkInGap(word);
    if (!runsToLeft) {
        TakeShapesBetween(word);
        AddLostInitial(word);  // before the point behind it looks like a bullet
    }
    DropLetterOfBullet(word);
    if (!runsToLeft) {  // else the first letter is the last shape
        JoinPercentSign(word);
        JoinQuotationMarks(word);
        JoinDotsBesideStem(word);
        JoinLeaningDots(word);
        JoinAccented(word);
        SplitLigature(word);
        JoinMicro(word);
        AddLostEnd(word);
        DropBrackets(word);
        JoinBothCases(word);
        JoinDoubles(word);
        DropDoubtfulDouble(word);
        AddLostMinus(word);
        AddLostMarks(word);
        FindOrdinals(word);
        AddLostRaised(word);
        AddLostApostrophe(word);
        FindWholePercentSign(word);
        RestoreFractions(word);
    }
    word.arePlaced = word.shapes.size() == word.letters.size();
    for (std::size_t i = 0; word.arePlaced && i < word.shapes.size(); ++i) {
        CReadLetter& letter = word.letters[runsToLeft ? word.shapes.size() - 1 - i : i];
        letter.found.rect = word.shapes[i];
        letter.isPlaced = true;
    }
    if (!word.arePlaced) {
        LowerFrames(word);
    }
    if (!word.arePlaced && !runsToLeft) {
        PlaceLettersApart(word);
    }
}

}  // namespace Recognition
