#include "Recognition/Texts/Punctuation.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/LetterPlaces.h"

#include <algorithm>

namespace Recognition {

/// Whether a sign has a point below all else, as "!" and "?" have.
static bool HasPointBelow(const CReadWord& word, const VObj::CRect& sign) {
    const CPix pixels = Cut(word.ink, sign);
    VObj::CArray<VObj::CRect> shapes = pixels != nullptr ? FindShapes(pixels.get()) : VObj::CArray<VObj::CRect>();
    std::erase_if(shapes, [&](const VObj::CRect& shape) {  // specks
        return std::max(Width(shape), Height(shape)) * 12 < Height(sign);
    });
    if (shapes.size() < 2) {
        return false;
    }
    std::ranges::sort(shapes, {}, &VObj::CRect::bottom);
    const VObj::CRect& point = shapes.back();
    return shapes[shapes.size() - 2].bottom < point.top && Height(point) * 4 < Height(sign) &&
           Width(point) < 2 * Height(point) && Height(point) < 2 * Width(point);
}

/// The mark of "Oh!" is taken for a letter or a bar, though it has a point below its stroke.
static void TellExclamation(CReadWord& word) {
    constexpr uint8_t leastQuality = 25;
    const auto last = std::find_if_not(word.letters.rbegin(), word.letters.rend(),
                                       [](const CReadLetter& letter) { return letter.IsOneOf(u"\"'\u2019\u201D)"); });
    if (last == word.letters.rend() || !last->IsOneOf(u"Il1|") || !last->MayBe(u"!", leastQuality)) {
        return;
    }
    // Its own place may hold the letter before it, too.
    const bool isAtEnd = last == word.letters.rbegin() && !word.shapes.empty();
    if (HasPointBelow(word, isAtEnd ? word.shapes.back() : last->found.rect)) {
        last->text = u"!";
    }
}

/// The marks of "1971?" and "??.??." are taken for figures. The engine is in doubt about one of them at least.
static void TellQuestions(CReadWord& word) {
    constexpr uint8_t leastQuality = 20;
    const auto isQuestion = [&](const CReadLetter& letter) {
        return letter.IsOneOf(u"27") && HasPointBelow(word, letter.found.rect);
    };
    if (std::ranges::any_of(word.letters, [&](const CReadLetter& letter) {
            return letter.MayBe(u"?", leastQuality) && isQuestion(letter);
        })) {
        for (CReadLetter& letter : word.letters) {
            letter.text = isQuestion(letter) ? u"?" : letter.text;
        }
    }
}

/// Of "end:" and "end;", there may be only a point, so that it is "end." or "end,", and what is wide and higher than
/// small letters is the mark of "end?".
static void TellColons(CReadWord& word) {
    constexpr uint8_t leastQuality = 40;
    for (CReadLetter& letter : word.letters) {
        const auto shape = letter.IsOneOf(u":;") ? FindShapeOf(word, letter) : word.shapes.end();
        if (shape == word.shapes.end()) {
            continue;
        }
        const VObj::CRect& sign = *shape;
        const VObj::CUnicodeStringView point = letter.text == u":" ? u"." : u",";
        const bool isAtBaseline = !IsLonger(std::abs(word.baseline - sign.bottom), word, 0.2f);
        if (letter.MayBe(point, leastQuality) && isAtBaseline && !IsLonger(Height(sign), word, 0.55f)) {
            letter.text = point;
        } else if (word.letters.size() > 1 && IsLonger(Height(sign), word, 1.25f) && Width(sign) * 3 > Height(sign) &&
                   HasPointBelow(word, sign)) {
            letter.text = u"?";
        }
    }
}

/// The one that ends "(by sea)" is taken for a brace, though it has no point at its middle.
static void TellBrackets(CReadWord& word) {
    constexpr uint8_t leastQuality = 20;
    if (std::ranges::any_of(word.letters, [](const CReadLetter& letter) { return letter.text == u"{"; })) {
        return;
    }
    for (CReadLetter& letter : word.letters) {
        if (letter.text != u"}" || !letter.MayBe(u")", leastQuality)) {
            continue;
        }
        const VObj::CRect& sign = letter.found.rect;
        const auto findEdge = [&](int32_t from, int32_t to) {  // in tenths from its top
            return FindInked(word.ink, {sign.left, sign.top + Height(sign) * from / 10, sign.right,
                                        sign.top + Height(sign) * to / 10})
                .right;
        };
        if ((findEdge(4, 6) - findEdge(2, 3)) * 4 < Width(sign)) {
            letter.text = u")";
        }
    }
}

/// Whether a shape is a point above one stroke.
static bool IsDottedStroke(const CReadWord& word, const VObj::CRect& shape) {
    const CPix pixels = Cut(word.ink, shape);
    VObj::CArray<VObj::CRect> parts = pixels != nullptr ? FindShapes(pixels.get()) : VObj::CArray<VObj::CRect>();
    std::ranges::sort(parts, {}, &VObj::CRect::top);
    return parts.size() == 2 && parts[0].bottom < parts[1].top && Height(parts[0]) * 2 < Height(parts[1]) &&
           Width(parts[1]) < Height(parts[1]);
}

/// The letter of "(i)" is taken for a part of the brackets.
static void AddLetterInBrackets(CReadWord& word) {
    if (word.shapes.size() != word.letters.size() + 1) {
        return;
    }
    for (std::size_t i = 1; i < word.letters.size(); ++i) {
        if (word.letters[i - 1].text == u"(" && word.letters[i].text == u")" && IsDottedStroke(word, word.shapes[i])) {
            word.letters.insert(word.letters.begin() + static_cast<std::ptrdiff_t>(i),
                                MakeSeenLetter(u"i", word.shapes[i]));
            PlaceLetters(word);
            return;
        }
    }
}

/// The upper part of an apostrophe, and a piece of the lower one.
static std::pair<VObj::CRect, VObj::CRect> FindHeadAndTail(const CReadWord& word, const VObj::CRect& sign) {
    const auto find = [&](int32_t from, int32_t to) {  // in tenths from its top
        const int32_t top = sign.top + Height(sign) * from / 10;
        return FindInked(word.ink, {sign.left, top, sign.right, std::max(sign.top + Height(sign) * to / 10, top + 1)});
    };
    return {find(0, 4), find(6, 7)};
}

/// Whether an apostrophe ends with a tail at its right, as in "can\u2019t". A straight one gets narrow at both sides.
static bool EndsInTail(const CReadWord& word, const VObj::CRect& sign) {
    constexpr int32_t least = 5;
    const auto [head, tail] = FindHeadAndTail(word, sign);
    return Height(sign) >= least && !tail.IsEmpty() && (tail.left - head.left) * 10 >= Width(head) * 3 &&
           (head.right - tail.right) * 5 <= Width(head);
}

/// Whether an apostrophe is a straight stroke that leans, whose lower part is at the left of its upper one.
static bool IsLeaning(const CReadWord& word, const VObj::CRect& sign) {
    const auto [head, tail] = FindHeadAndTail(word, sign);
    return !tail.IsEmpty() && (head.right - tail.right) * 2 > Width(head);
}

/// The engine takes small ones for straight, but is in doubt.
static void TellCurvedApostrophes(CReadWord& word) {
    constexpr uint8_t likely = 46;
    for (std::size_t i = 1; i + 1 < word.letters.size(); ++i) {
        CReadLetter& letter = word.letters[i];
        const VObj::CRect& sign = letter.found.rect;
        if (letter.text == u"'" && TextLayout::IsLetter(word.letters[i - 1].text[0]) &&
            TextLayout::IsLetter(word.letters[i + 1].text[0]) &&
            (EndsInTail(word, sign) || (letter.MayBe(u"\u2019", likely) && !IsLeaning(word, sign)))) {
            letter.text = u"\u2019";
        }
    }
}

/// The one of "a week\u2019s notice" is taken for a part of the letter behind it. Before a last "s", it may be one that
/// the engine only thought of.
static void AddLostApostrophe(CReadWord& word) {
    constexpr uint8_t likely = 50;
    if (word.shapes.size() != word.letters.size() + 1) {
        return;
    }
    for (std::size_t i = 1; i < word.letters.size(); ++i) {
        const VObj::CRect& sign = word.shapes[i];
        const CReadLetter& letter = word.letters[i];
        const bool isLast = i + 1 == word.letters.size() || !TextLayout::IsLetter(word.letters[i + 1].text[0]);
        const bool isBeforeLastS = isLast && letter.IsOneOf(u"sS") && letter.MayBe(u"\u2019", 0) &&
                                   TextLayout::IsLetter(word.letters[i - 1].text[0]) &&
                                   Height(sign) * 5 > Width(sign) * 6 &&
                                   IsLonger(word.baseline - sign.top, word, 1.15f);
        const bool isInWord = letter.MayBe(u"\u2019", likely) && TextLayout::IsSmallLetter(letter.text[0]) &&
                              TextLayout::IsSmallLetter(word.letters[i - 1].text[0]);
        if ((isBeforeLastS || (isInWord && letter.found.rect.IncludesRect(sign))) &&
            !IsLonger(Height(sign), word, 0.6f) && IsLonger(word.baseline - sign.bottom, word, 0.6f)) {
            word.letters.insert(word.letters.begin() + static_cast<std::ptrdiff_t>(i),
                                MakeSeenLetter(isInWord ? u"\u2019" : u"'", sign));
            PlaceLetters(word);
            return;
        }
    }
}

/// The comma of "(e.g.," is taken for the point before it, though it is higher and reaches further down.
static void AddCommaBehindPoint(CReadWord& word) {
    constexpr std::size_t fewest = 3;
    if (word.letters.size() < fewest || word.shapes.size() != word.letters.size() + 1 ||
        word.letters.back().text != u"." || word.letters[word.letters.size() - 2].text == u".") {
        return;
    }
    const VObj::CRect& point = word.shapes[word.shapes.size() - 2];
    const VObj::CRect& comma = word.shapes.back();
    if (Height(comma) * 4 > Height(point) * 5 && !IsLonger(Height(point), word, 0.35f) &&
        !IsLonger(Height(comma), word, 0.6f) && Width(comma) < Height(comma) &&
        IsLonger(comma.bottom - point.bottom, word, 0.08f) && std::abs(comma.top - point.top) * 2 <= Height(point)) {
        word.letters.push_back(MakeSeenLetter(u",", comma));
        PlaceLetters(word);
    }
}

/// How many points a row of them has that ends with a word. Close ones run into each other in thick print.
static std::size_t CountPoints(const CReadWord& word, const VObj::CRect& row, VObj::CArray<VObj::CRect>& points) {
    constexpr int32_t least = 4;
    std::ranges::copy_if(word.shapes, std::back_inserter(points),
                         [&](const VObj::CRect& shape) { return MiddleOf(shape).x > row.left; });
    if (points.empty() || points.front().left + 1 < row.left) {
        return 0;
    }
    const int32_t height = Height(points.front());
    const bool isRow = std::ranges::all_of(points, [&](const VObj::CRect& point) {
        return std::abs(Height(point) - height) * 4 <= height &&
               std::abs(point.bottom - points.front().bottom) * 3 <= height;
    });
    if (!isRow || IsLonger(height, word, 0.5f)) {
        return 0;
    }
    const int32_t width = Width(FrameOf(points));
    const bool areThreeJoined = points.size() < 3 && height >= least && width * 10 > 27 * height && width < 4 * height;
    return areThreeJoined ? 3 : points.size();
}

/// Of the three points that end "and so on...", the engine may see one or two.
static void CountLastPoints(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    const auto isPoint = [](const CReadLetter& letter) { return letter.text == u"."; };
    const auto first = std::find_if_not(letters.rbegin(), letters.rend(), isPoint).base();
    if (first == letters.end()) {
        return;
    }
    VObj::CArray<VObj::CRect> points;
    const VObj::CRect row = Joined(first->found.rect, letters.back().found.rect);
    if (CountPoints(word, row, points) != 3 || letters.end() - first >= 3) {
        return;
    }
    const VObj::CRect frame = FrameOf(points);
    letters.erase(first, letters.end());
    for (int32_t i = 0; i < 3; ++i) {
        letters.push_back(MakeSeenLetter(u".", {frame.left + Width(frame) * i / 3, frame.top,
                                                frame.left + Width(frame) * (i + 1) / 3, frame.bottom}));
    }
}

/// Whether a shape is a disc, as large ones show: of a small cross, scans leave as much ink.
static bool IsDisc(const CReadWord& word, const VObj::CRect& shape) {
    constexpr int32_t tooSmallToTell = 4;  // its edges are most of it, and those of the points of a colon
    const bool isSmall = std::max(Width(shape), Height(shape)) <= tooSmallToTell && !word.letters[0].IsOneOf(u":;");
    const float filled = isSmall ? 0.5f : 0.7f;
    if (shape.IsEmpty()) {
        return false;
    }
    const int32_t edge = std::max(Height(shape) / 6, 1);
    const auto isEmpty = [&](int32_t left, int32_t top) {
        return FindInked(word.ink, {left, top, left + edge, top + edge}).IsEmpty();
    };
    const int32_t right = shape.right - edge;
    const int32_t bottom = shape.bottom - edge;
    return std::abs(Width(shape) - Height(shape)) <= 1 + Height(shape) / 4 &&
           GetBlackShare(Cut(word.ink, shape).get()) > filled &&
           (!IsLonger(Height(shape), word, 0.45f) || (isEmpty(shape.left, shape.top) && isEmpty(right, shape.top) &&
                                                      isEmpty(shape.left, bottom) && isEmpty(right, bottom)));
}

/// The dot between two words, as in "Tel. 555 \u00B7 Fax 556", is taken for a dash, a colon or a star. Large ones are
/// bullets.
static void TellDotBetweenWords(CReadWord& word) {
    if (word.letters.size() != 1 || word.isAloneInLine ||
        !word.letters[0].IsOneOf(u"-\u2013\u2014:;.,*'\"~=+\u00B0\u00AB\u00BB\u2022\u00B7")) {
        return;
    }
    for (const int32_t beside : {0, static_cast<int32_t>(word.smallLetterHeight / 4)}) {  // the engine may cut it
        const VObj::CRect dot = FindInked(word.ink, Widened(word.rect, beside, 0));
        const int32_t rise = word.baseline - MiddleOf(dot).y;
        const bool isWhole = FindInked(word.ink, Widened(dot, 1, 0)) == dot;  // and none of the end of a dash
        if (isWhole && IsLonger(rise, word, 0.3f) && !IsLonger(rise, word, 1) && IsDisc(word, dot)) {
            word.letters[0] = MakeSeenLetter(IsLonger(Height(dot), word, 0.45f) ? u"\u2022" : u"\u00B7", dot);
            return;
        }
    }
}

/// The sign behind "2.\u00BA" and "n.\u00BA" is taken for a mark that no point stands before.
static void TellOrdinals(CReadWord& word) {
    constexpr uint8_t leastQuality = 50;
    for (std::size_t i = 2; i < word.letters.size(); ++i) {
        CReadLetter& letter = word.letters[i];
        const CReadLetter& number = word.letters[i - 2];
        if (word.letters[i - 1].text == u"." && (IsFigure(number) || number.IsOneOf(u"nN")) &&
            letter.IsOneOf(u"\"\u201D*?") && letter.MayBe(u"\u00BA", leastQuality)) {
            letter.text = u"\u00BA";
        }
    }
}

void TellPunctuation(CReadWord& word) {
    TellOrdinals(word);
    TellDotBetweenWords(word);
    CountLastPoints(word);
    AddCommaBehindPoint(word);
    TellExclamation(word);
    TellQuestions(word);
    TellColons(word);
    TellBrackets(word);
    AddLetterInBrackets(word);
    AddLostApostrophe(word);
    TellCurvedApostrophes(word);
}

void AddSignBehindMarks(CReadWord& word) {
    const VObj::CRect& last = word.letters.back().found.rect;
    const auto height = static_cast<int32_t>(word.smallLetterHeight);
    const int32_t end = std::min(last.right + height, word.nextBegin.value_or(INT32_MAX));
    const VObj::CRect place{std::max(last.right, word.rect.right), word.baseline - height, end,
                            word.baseline + height * 2 / 3};
    const VObj::CArray<VObj::CRect> shapes =
        place.IsEmpty() ? VObj::CArray<VObj::CRect>() : FindLetterShapes(word.ink, place);
    if (shapes.empty()) {
        return;
    }
    const VObj::CRect& sign = shapes.front();
    const bool isLow = !IsLonger(word.baseline - sign.top, word, 0.45f) && sign.bottom < place.bottom &&
                       !IsLonger(word.baseline - sign.bottom, word, 0.1f);
    if (isLow && IsLonger(Height(sign), word, 0.12f) && !IsLonger(Width(sign), word, 0.4f) && sign.right < end) {
        const bool isComma = IsLonger(sign.bottom - word.baseline, word, 0.08f);
        word.letters.push_back(MakeSeenLetter(isComma ? u"," : u".", sign));
    }
}

void MakeApostrophesAlike(VObj::CUnicodeString& text) {
    constexpr char16_t curved = u'\u2019';
    VObj::CArray<std::size_t> all;
    bool isAnyCurved = false;
    for (std::size_t i = 1; i + 1 < text.size(); ++i) {
        if ((text[i] == u'\'' || text[i] == curved) && TextLayout::IsLetter(text[i - 1]) &&
            TextLayout::IsLetter(text[i + 1])) {
            isAnyCurved |= text[i] == curved;
            all.push_back(i);
        }
    }
    for (const std::size_t i : isAnyCurved ? all : VObj::CArray<std::size_t>()) {
        text[i] = curved;
    }
}

}  // namespace Recognition
