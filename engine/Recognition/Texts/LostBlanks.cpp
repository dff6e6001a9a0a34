#include "Recognition/Texts/LostBlanks.h"

#include "Recognition/Texts/LetterForms.h"
#include "Recognition/Texts/LetterPlaces.h"
#include "Recognition/Texts/SmallShapes.h"
#include "Text/LineLooks.h"

#include <TextLayout/Letters.h>

#include <algorithm>
#include <cmath>

namespace Recognition {

namespace {

int32_t GetGap(const CReadWord& word, std::size_t next) {
    return word.letters[next].found.rect.left - word.letters[next - 1].found.rect.right;
}

/// A "1" leaves much room beside it.
bool IsBesideOne(const CReadWord& word, std::size_t next) {
    return word.letters[next - 1].text == u"1" || word.letters[next].text == u"1";
}

/// It leaves less where it stands on a foot.
bool IsBesideNarrowOne(const CReadWord& word, std::size_t next) {
    const VObj::CRect& one = word.letters[word.letters[next].text == u"1" ? next : next - 1].found.rect;
    return IsBesideOne(word, next) && Width(one) * 2 <= Height(one);
}

bool IsStroke(const CReadLetter& letter) {
    return letter.IsOneOf(u"-\u2013\u2014/+=\u00D7");
}

bool IsBesideStroke(const CReadWord& word, std::size_t next) {
    return IsStroke(word.letters[next - 1]) || IsStroke(word.letters[next]);
}

bool IsLetterOrFigure(const CReadLetter& letter) {
    return !TextLayout::IsMark(letter.text[0]) || letter.IsOneOf(u"\u00BC\u00BD\u00BE");
}

/// How wide gaps between letters are, though most may be blanks; 0 where nothing tells. Those beside marks may be left
/// out.
int32_t GetUsualGap(const CReadWord& word, std::size_t next, bool withMarks) {
    VObj::CArray<int32_t> others;
    for (std::size_t i = 1; i < word.letters.size(); ++i) {
        const bool isOfLetters = IsLetterOrFigure(word.letters[i - 1]) && IsLetterOrFigure(word.letters[i]);
        if (i != next && !IsBesideNarrowOne(word, i) && !IsBesideStroke(word, i) && (withMarks || isOfLetters)) {
            others.push_back(GetGap(word, i));
        }
    }
    const auto usual = others.begin() + std::max<std::ptrdiff_t>(std::ssize(others) - 1, 0) / 4;
    std::ranges::nth_element(others, usual);
    return others.empty() ? 0 : *usual;
}

/// Letters stand near to a dash, a stroke or a plus sign, and nearest to a long dash, unless it has blanks on both
/// sides, as in "10 \u2013 20", "l / 100" and "\u2013 3 \u2013".
bool IsBlankBesideStroke(const CReadWord& word, std::size_t next) {
    const std::size_t stroke = IsStroke(word.letters[next]) ? next : next - 1;
    const int32_t own = GetGap(word, next);
    const int32_t before = stroke > 0 ? GetGap(word, stroke) : own;
    const int32_t behind = stroke + 1 < word.letters.size() ? GetGap(word, stroke + 1) : own;
    const bool isPageNumber = IsStroke(word.letters.front()) && IsStroke(word.letters.back());
    const bool isLong = static_cast<float>(Width(word.letters[stroke].found.rect)) > 0.8f * word.smallLetterHeight;
    const float leastOfBoth = isPageNumber ? 1.2f : isLong ? 1.5f : 1.7f;
    return IsLetterOrFigure(word.letters[stroke == next ? next - 1 : next]) &&
           static_cast<float>(own) > 0.6f * word.blank &&
           static_cast<float>(before + behind) > leastOfBoth * word.blank;
}

/// Figures stand near behind a comma or a point, and a colon near behind a word, but for "2, 3", "4. 17." and a French
/// "Mars :".
bool IsBlankBesideMark(const CReadWord& word, std::size_t next) {
    const CReadLetter& before = word.letters[next - 1];
    const CReadLetter& behind = word.letters[next];
    const auto gap = static_cast<float>(GetGap(word, next));
    return (before.IsOneOf(u",.") && TextLayout::IsDigit(behind.text[0]) && next > 1 && gap > 0.85f * word.blank &&
            gap > 2.4f * static_cast<float>(GetGap(word, next - 1))) ||
           (behind.IsOneOf(u":;!?") && TextLayout::IsLetter(before.text[0]) && gap > word.blank &&
            gap * 10 > static_cast<float>(GetUsualGap(word, next, false)) * 19);
}

/// From the middle of one letter to that of the next.
float GetDistance(const VObj::CRect& letter, const VObj::CRect& next) {
    return static_cast<float>(next.left + next.right - letter.left - letter.right) / 2;
}

/// How wide a gap has to be for a lost blank.
float GetLeastBlank(const CReadWord& word, std::size_t next) {
    const char16_t before = word.letters[next - 1].text[0];
    const char16_t behind = word.letters[next].text[0];
    const bool isIf = next == 2 && word.letters[0].text == u"I" && before == u'f';  // it leans over; no word begins so
    const bool isArticle = next == 1 && before == u'A';                             // "Ais" may be a name
    const bool isBesideOne = IsBesideNarrowOne(word, next) && (behind == u'1' || !TextLayout::IsSmallLetter(behind));
    constexpr VObj::CUnicodeStringView stems = u"Iil1|";  // those of typewriters stand far apart
    const bool areStems = stems.find(before) != stems.npos && stems.find(behind) != stems.npos;
    const float share = isIf                                                         ? 0.5f
                        : TextLayout::IsDigit(behind) && TextLayout::IsDigit(before) ? (isBesideOne ? 1.3f : 0.8f)
                        : isBesideOne                                                ? (before == u'1' ? 1.2f : 0.9f)
                        : areStems                                                   ? 0.9f
                        : word.isKnown && !isArticle                                 ? 0.85f
                                                                                     : 0.65f;
    return share * word.blank;
}

/// The points of a leader are as far apart in any font. One that stands alone tells how its font goes.
VObj::CArray<VObj::CRect> WithoutLeaders(const VObj::CArray<VObj::CRect>& shapes) {
    const int32_t tallest = shapes.empty() ? 0 : Height(*std::ranges::max_element(shapes, {}, Height));
    const auto isPoint = [&](std::size_t i) {
        return i < shapes.size() && std::max(Width(shapes[i]), Height(shapes[i])) <= tallest / 4;
    };
    VObj::CArray<VObj::CRect> others;
    for (std::size_t i = 0; i < shapes.size(); ++i) {
        if (!isPoint(i) || !(isPoint(i + 1) || (i > 0 && isPoint(i - 1)))) {
            others.push_back(shapes[i]);
        }
    }
    return others;
}

}  // namespace

/// Such a gap is about as wide as the other blanks of the line, and much wider than others between the word's letters:
/// than most of them, and clearly wider than any that is no blank.
bool IsBlankLost(const CReadWord& word, std::size_t next) {
    if (!word.arePlaced) {
        return false;
    }
    const VObj::CArray<CReadLetter>& letters = word.letters;
    if (word.isEndApart && next + 1 == letters.size()) {
        return true;
    }
    if (word.pitch > 0 && !TextLayout::IsWithoutBlanks(letters[next].text[0])) {
        return GetDistance(letters[next - 1].found.rect, letters[next].found.rect) > 1.5f * word.pitch;
    }
    const int32_t gap = GetGap(word, next);
    const auto isWide = [&](bool withMarks) { return gap * 10 > GetUsualGap(word, next, withMarks) * 19; };
    if (IsBesideStroke(word, next)) {
        return IsBlankBesideStroke(word, next) && isWide(false);
    }
    if (IsBlankBesideMark(word, next)) {
        return true;
    }
    const char16_t before = letters[next - 1].text[0];
    const char16_t behind = letters[next].text[0];
    const auto isMark = [](char16_t letter) {
        return TextLayout::IsMark(letter) && letter != u'%' && letter != u'\u20AC' && letter != u'\u00B7' &&
               letter != u'\u00A7' && letter != u'*' && (letter < u'\u00BC' || letter > u'\u00BE');
    };
    const bool isInitial = before == u'.' && IsCapital(behind);  // as in "C. B."
    const bool isNextWord =
        (before == u',' || before == u'\u00BA' || before == u'\u00AA') && TextLayout::IsLetter(behind);
    if ((isMark(behind) && behind != u'\u00B0') || (isMark(before) && !isInitial && !isNextWord) ||
        TextLayout::IsWithoutBlanks(behind)) {
        return false;
    }
    constexpr float narrowest = 0.3f;  // where a line has blanks in its words, too
    if (static_cast<float>(gap) < std::max(GetLeastBlank(word, next), narrowest * word.smallLetterHeight)) {
        return false;
    }
    // As in "3 \u00E0 5", where all gaps are blanks.
    if (TextLayout::IsDigit(before) != TextLayout::IsDigit(behind) &&
        TextLayout::IsSmallLetter(TextLayout::IsDigit(before) ? behind : before) && !IsBesideOne(word, next) &&
        static_cast<float>(gap) >= word.blank) {
        return true;
    }
    if (letters.size() == 2) {
        return !word.isKnown || static_cast<float>(gap) >= word.blank;  // as in "A 1", which may be "Al"
    }
    for (std::size_t i = 1; i < letters.size(); ++i) {
        const int32_t other = GetGap(word, i);
        if (i != next && IsBesideOne(word, i) == IsBesideOne(word, next) && gap * 5 < other * 6 &&
            static_cast<float>(other) < GetLeastBlank(word, i)) {
            return false;
        }
    }
    return isWide(true);
}

bool IsInAddress(const CReadWord& word, char16_t last, VObj::CUnicodeStringView next) {
    VObj::CUnicodeString text;
    std::ranges::for_each(word.letters, [&](const CReadLetter& letter) { text += letter.text; });
    const VObj::CUnicodeStringView host = text == u"@" ? next : VObj::CUnicodeStringView(text);
    const std::size_t point = host.find(u'.', 1);
    return (text[0] == u'@' || last == u'@') && point < host.size() - 1 && TextLayout::IsLetter(host[point + 1]) &&
           word.lastEnd && static_cast<float>(word.letters[0].found.rect.left - *word.lastEnd) < 2 * word.blank;
}

bool IsBehindMinus(const CReadWord& word, char16_t last) {
    constexpr VObj::CUnicodeStringView dashes = u"-\u2212\u2013";
    return dashes.find(last) != dashes.npos && word.lastEnd && BeginsAmount(word.letters[0].text[0]) &&
           static_cast<float>(word.letters[0].found.rect.left - *word.lastEnd) < 0.35f * word.smallLetterHeight;
}

float MeasurePitch(PIX* ink, const VObj::CRect& line) {
    constexpr std::size_t fewest = 5;
    const VObj::CArray<VObj::CRect> shapes = WithoutLeaders(FindLetterShapes(ink, line));
    if (shapes.size() < fewest) {
        return 0;
    }
    VObj::CArray<float> distances;
    for (std::size_t i = 1; i < shapes.size(); ++i) {
        distances.push_back(GetDistance(shapes[i - 1], shapes[i]));
    }
    const float pitch = TextLayout::MedianOf(distances);
    if (pitch > TextLayout::LeastSpread * Height(*std::ranges::max_element(shapes, {}, Height))) {
        return 0;  // as between the signs of "x + y = z"
    }
    int32_t count = 0;
    int32_t narrowCount = 0;
    for (std::size_t i = 1; i < shapes.size(); ++i) {
        const float places = distances[i - 1] / pitch;
        const auto [narrower, wider] = std::minmax({Width(shapes[i - 1]), Width(shapes[i])});
        const bool isOnGrid = static_cast<float>(wider) < 1.05f * pitch && places > 0.5f &&
                              std::abs(places - std::round(places)) <= 0.15f;
        count += isOnGrid ? 1 : 0;
        narrowCount += static_cast<float>(narrower) > 0.4f * pitch ? 0 : isOnGrid ? 1 : -7;
    }
    return narrowCount > 0 && count * 8 > std::ssize(distances) * 7 ? pitch : 0;
}

bool IsInTypewrittenWord(const CReadWord& word, const VObj::CRect& last) {
    return word.lastEnd && word.pitch > 0 && GetDistance(last, word.letters[0].found.rect) < 1.25f * word.pitch;
}

VObj::COptional<CReadLetter> FindLostStroke(const CReadWord& word) {
    const VObj::CRect& next = word.letters[0].found.rect;
    const auto room = static_cast<int32_t>(word.blank / 2);
    const int32_t begin = word.lastEnd.value_or(std::max(next.left - word.lineHeight, 0));
    if (RunsToLeft(word) || next.left - begin <= 3 * room) {
        return std::nullopt;
    }
    constexpr float tallest = 1.8f;
    const VObj::CRect gap = {begin + 1, word.baseline - static_cast<int32_t>(tallest * word.smallLetterHeight),
                             next.left - 1, word.baseline + static_cast<int32_t>(word.smallLetterHeight / 2)};
    const VObj::CArray<VObj::CRect> shapes = FindLetterShapes(word.ink, gap);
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
    const char16_t letter = CorrectByForm(u'|', Cut(word.ink, stroke).get(), word.smallLetterHeight, EAlone::Word);
    return CReadLetter{VObj::CUnicodeString(1, letter == u'|' ? u'I' : letter), {stroke, SeenConfidence, false}, {}};
}

}  // namespace Recognition
