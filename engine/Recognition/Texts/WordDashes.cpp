#include "Recognition/Texts/WordDashes.h"

#include "Recognition/Texts/LetterPlaces.h"

#include <algorithm>
#include <utility>

namespace Recognition {

/// Where the longest dash of a place is: all ink there is between two heights, though it may touch the letters beside
/// it.
static VObj::CInterval FindStroke(const CReadWord& word, int32_t left, int32_t right, VObj::CInterval heights) {
    const CPix all = Cut(word.ink, {left, word.rect.top, right, std::max(word.rect.bottom, heights.end)});
    const CPix middle = Cut(word.ink, {left, heights.begin, right, heights.end});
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

/// In the middle of small letters.
static VObj::CInterval FindDash(const CReadWord& word, int32_t left, int32_t right) {
    const auto height = static_cast<int32_t>(word.smallLetterHeight);
    return FindStroke(word, left, right, {word.baseline - height * 4 / 5, word.baseline - height / 4});
}

static bool IsDash(const CReadLetter& letter) {
    return letter.IsOneOf(u"-\u2013\u2014");
}

/// The engine loses dashes between words that touch their letters.
static void AddLostDash(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    const VObj::CInterval dash = FindDash(word, word.rect.left, word.rect.right);
    const auto isThere = [&](const CReadLetter& letter) {
        const VObj::CRect& place = letter.found.rect;
        return letter.text == u"_" || (IsDash(letter) && place.left < dash.end && place.right > dash.begin);
    };
    const auto narrow = static_cast<int32_t>(word.smallLetterHeight) / 4;  // the frames of letters are not exact
    const auto next = std::ranges::find_if(letters, [&](const CReadLetter& letter) {
        return letter.found.rect.left + letter.found.rect.right > dash.begin + dash.end;
    });
    const auto mayBeDash = [](const CReadLetter& letter) {  // as some are in Asian scripts
        return letter.text[0] >= u'\u0590' && TextLayout::IsLetter(letter.text[0]);
    };
    if (IsLonger(dash.end - dash.begin, word, 1.7f) && next != letters.begin() && next != letters.end() &&
        dash.end + narrow < word.rect.right && std::ranges::none_of(letters, mayBeDash) &&
        std::ranges::none_of(letters, isThere)) {
        letters.insert(next, MakeSeenLetter(u"\u2014", {dash.begin, word.rect.top, dash.end, word.rect.bottom}));
    }
}

/// Whether a shape is one that stands in the middle of small letters.
static bool IsDashOf(const CReadWord& word, const VObj::CRect& shape) {
    const float rise = static_cast<float>(word.baseline - MiddleOf(shape).y) / word.smallLetterHeight;
    return Width(shape) > 2 * Height(shape) && IsLonger(Width(shape), word, 0.4f) && rise > 0.3f && rise < 0.8f;
}

/// Whether a shape is a dash beside a figure. Of "- 2 -" alone, the engine takes the dashes for what stands on the
/// line.
static bool IsDashBeside(const CReadWord& word, const VObj::CRect& shape, const VObj::CRect& figure) {
    const int32_t rise = figure.bottom - MiddleOf(shape).y;
    return Width(shape) > 2 * Height(shape) && IsLonger(Width(shape), word, 0.4f) && rise * 3 > Height(figure) &&
           rise * 5 < 3 * Height(figure);
}

/// The minus of "-18.60" is taken for a part of the figure behind it.
static void AddFirstDash(CReadWord& word) {
    if (word.shapes.size() == word.letters.size() + 1 && IsFigure(word.letters.front()) &&
        (IsDashOf(word, word.shapes.front()) || IsDashBeside(word, word.shapes.front(), word.shapes[1]))) {
        word.letters.insert(word.letters.begin(), MakeSeenLetter(u"-", word.shapes.front()));
        PlaceLetters(word);
    }
}

/// The engine leaves out some at the end of a line. Of a letter in pieces, one may look like a dash, but none stands so
/// far to the right.
static void AddLastDash(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    const bool isThere = letters.back().IsOneOf(u"-_") || letters.back().text[0] >= u'\u0590';
    if (isThere || word.shapes.size() < 2 || !IsDashOf(word, word.shapes.back())) {
        return;
    }
    const VObj::CRect last = word.shapes.back();
    const auto isBefore = [&](const VObj::CRect& shape) { return shape.right <= last.left; };
    const bool isApart = !word.nextBegin && word.shapes.size() > letters.size() && IsLonger(Width(last), word, 0.8f) &&
                         std::all_of(word.shapes.begin(), word.shapes.end() - 1, isBefore);
    if (isApart || word.shapes.size() == letters.size() + 1) {
        const bool isWide = IsFigure(letters.back()) && IsLonger(Width(last), word, 0.8f);
        letters.push_back(MakeSeenLetter(isWide ? u"\u2013" : u"-", last));
        PlaceLetters(word);
    }
}

/// The one of "1.7\u20132.6" is left out, or taken for two. Of a figure in pieces, one may look like a dash.
static void CountDashes(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    const auto isSeen = [&](const VObj::CRect& shape) { return IsDashOf(word, shape); };
    const auto seenCount = std::ranges::count_if(word.shapes, isSeen);
    const auto dash = std::ranges::find_if(word.shapes, isSeen);
    const auto first = std::ranges::find_if(letters, IsDash);
    const auto end = std::find_if_not(first, letters.end(), IsDash);
    const bool isInNumbers = first != letters.begin() && end != letters.end() && IsFigure(first[-1]) && IsFigure(*end);
    if (end - first > 1 && (seenCount == 1 || (seenCount == 0 && isInNumbers))) {
        const VObj::CRect place = seenCount == 1 ? *dash : Joined(first->found.rect, end[-1].found.rect);
        *first = MakeSeenLetter(u"\u2013", place);
        letters.erase(first + 1, end);
        PlaceLetters(word);
        return;
    }
    const auto i = dash - word.shapes.begin();
    if (first != letters.end() || seenCount != 1 || word.shapes.size() != letters.size() + 1 || i == 0 ||
        i >= std::ssize(letters)) {
        return;
    }
    const auto next = letters.begin() + i;
    const bool isBetweenNumbers =
        IsFigure(next[-1]) && IsFigure(*next) && std::ranges::count(letters, u".", &CReadLetter::text) == 2;
    const bool isBetweenWords = TextLayout::IsSmallLetter(next[-1].text[0]) && TextLayout::IsLetter(next->text[0]) &&
                                Width(*dash) > 3 * Height(*dash) && IsLonger(Width(*dash), word, 0.6f);
    if (isBetweenNumbers || isBetweenWords) {
        letters.insert(next, MakeSeenLetter(u"-", *dash));
        PlaceLetters(word);
    }
}

/// The engine takes a long dash between letters for a hyphen, or for several, and a shorter one for two. One at the end
/// of a word, or alone, it takes for the longest.
static void TellLongDashes(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    for (auto first = std::ranges::find_if(letters, IsDash); first != letters.end();
         first = std::find_if(first + 1, letters.end(), IsDash)) {
        const auto next = std::find_if_not(first, letters.end(), IsDash);
        const VObj::CInterval dash =
            FindDash(word, first != letters.begin() ? first[-1].found.rect.left : word.rect.left,
                     next != letters.end() ? next->found.rect.right : word.rect.right);
        if (IsLonger(dash.end - dash.begin, word, 1.4f)) {
            first->text = u"\u2014";
            first->found.rect = {dash.begin, word.rect.top, dash.end, word.rect.bottom};
            letters.erase(first + 1, next);
        } else if (next - first > 1 && next != letters.end() && dash.begin < first->found.rect.right &&
                   dash.end > next[-1].found.rect.left) {
            first->text = u"\u2013";
            first->found.rect.right = next[-1].found.rect.right;
            letters.erase(first + 1, next);
        } else if (next == letters.end() && letters.back().text == u"\u2014") {
            letters.back().text = u"\u2013";
        } else if (letters.size() == 1 && IsLonger(dash.end - dash.begin, word, 0.8f)) {
            first->text = u"\u2013";
        }
    }
}

/// Behind a part of a word, at the end of a line, only the longest dash stands without a blank.
static void TellLastHyphen(CReadWord& word) {
    const std::size_t count = word.letters.size();
    if (!word.nextBegin && count > 1 && word.letters[count - 1].text == u"\u2013" &&
        TextLayout::IsSmallLetter(word.letters[count - 2].text[0])) {
        word.letters[count - 1].text = u"-";
    }
}

/// Or it takes the dash for the blank between two words, which it then belongs to.
static void AddDashBehind(CReadWord& word) {
    if (!word.nextBegin || word.letters.back().text[0] >= u'\u0590') {
        return;
    }
    const VObj::CInterval dash = FindDash(word, word.rect.right, *word.nextBegin);
    const auto near = static_cast<int32_t>(word.smallLetterHeight) / 2;
    if (IsLonger(dash.end - dash.begin, word, 1.4f) && dash.begin < word.rect.right + near &&
        dash.end + near > *word.nextBegin) {
        word.letters.push_back(MakeSeenLetter(u"\u2014", {dash.begin, word.rect.top, dash.end, word.rect.bottom}));
    }
}

/// The engine takes the stroke of "2012_2" for a blank. Lines below words reach further.
static void AddUnderscoreBehind(CReadWord& word) {
    if (!word.nextBegin || !IsFigure(word.letters.back())) {
        return;
    }
    const auto height = static_cast<int32_t>(word.smallLetterHeight);
    const VObj::CInterval low{word.baseline + 2, word.baseline + height / 2};
    const int32_t left = word.letters.back().found.rect.left;
    const int32_t right = *word.nextBegin + height * 2;
    const VObj::CInterval stroke = FindStroke(word, left, right, low);
    const int32_t length = stroke.end - stroke.begin;
    const int32_t whole = Width(FindInked(word.ink, {left, low.begin, right, low.end}));
    if (IsLonger(length, word, 0.6f) && whole * 4 < length * 5) {
        word.letters.push_back(MakeSeenLetter(u"_", {stroke.begin, low.begin, stroke.end, low.end}));
    }
}

void TellUnderscores(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    for (std::size_t i = 1; i + 1 < letters.size() && letters.size() == word.shapes.size(); ++i) {
        if (letters[i].text == u"_" && letters[i - 1].text != u"_" && letters[i + 1].text != u"_" &&
            IsLonger(Width(word.shapes[i]), word, 1.7f) && !IsLonger(Width(word.shapes[i]), word, 2.8f)) {
            letters.insert(letters.begin() + static_cast<std::ptrdiff_t>(i), letters[i]);
        }
    }
    const auto stroke = std::ranges::find_if(word.shapes, [&](const VObj::CRect& shape) {
        return Width(shape) > 4 * Height(shape) && IsLonger(Width(shape), word, 0.6f) && shape.top >= word.baseline;
    });
    const auto i = stroke - word.shapes.begin();
    if (i == 0 || i + 1 >= std::ssize(word.shapes) || (stroke[1].left - stroke[-1].right) * 4 < Width(*stroke) * 3) {
        return;
    }
    const auto letter = letters.begin() + std::min(i, std::ssize(letters));
    if (word.shapes.size() == letters.size() && letter->IsOneOf(u".,-\u2013\u2014")) {
        letter->text = u"_";
    } else if (word.shapes.size() == letters.size() + 1 && letter->text != u"_" && letter[-1].text != u"_") {
        letters.insert(letter, MakeSeenLetter(u"_", *stroke));
        PlaceLetters(word);
    }
}

/// How much further from a figure its neighbours stand as it is narrower than others: a "1".
static int32_t GetRoomBeside(const VObj::CRect& figure) {
    return std::max(Height(figure) * 3 / 5 - Width(figure), 0) / 2;
}

/// Whether the dash between two letters is as wide as a figure, and nearly touches those beside it. Where letters touch
/// each other, shapes tell better than their frames where these are.
static bool IsWideDash(const CReadWord& word, VObj::CRect before, VObj::CRect behind) {
    const auto own = std::ranges::find_if(word.shapes, [&](const VObj::CRect& shape) {
        return IsDashOf(word, shape) && shape.left > before.left && shape.right < behind.right;
    });
    VObj::CInterval dash = FindDash(word, before.left, behind.right);
    if (own != word.shapes.end() && own != word.shapes.begin() && own + 1 != word.shapes.end()) {
        dash = {own->left, own->right};
        before = own[-1];
        behind = own[1];
    }
    const int32_t length = dash.end - dash.begin;
    const auto small = static_cast<int32_t>(word.smallLetterHeight);  // which no line of figures alone tells
    const int32_t figure = std::max(Height(before), Height(behind));
    const int32_t room = behind.left - before.right - GetRoomBeside(before) - GetRoomBeside(behind);
    return (IsLonger(length, word, 0.8f) || (figure * 5 > small * 6 && length * 9 > figure * 5)) &&
           room * 10 < length * 17;
}

/// Whether a word is a range of days, months or letters, as "Mo\u2013Fr". In some fonts the hyphen of "Post-Meyer" is
/// as wide as a dash.
static bool IsRangeOfNames(const VObj::CArray<CReadLetter>& letters, std::size_t dash) {
    constexpr std::ptrdiff_t longest = 3;
    const auto isLetter = [](const CReadLetter& letter) { return TextLayout::IsLetter(letter.text[0]); };
    const auto isShortName = [&](auto begin, auto end) {
        const auto length = std::find_if_not(begin, end, isLetter) - begin;
        return length > 0 && length <= longest;
    };
    const char16_t next = letters[dash + 1].text[0];
    const auto place = letters.begin() + static_cast<std::ptrdiff_t>(dash);
    return TextLayout::ToSmallLetter(next) != next && isShortName(place + 1, letters.end()) &&
           isShortName(std::make_reverse_iterator(place), letters.rend());
}

/// Whether the dash behind a number is the hyphen of "30-second". In "2004\u2013today" it is none.
static bool IsBeforeUnit(const VObj::CArray<CReadLetter>& letters, std::size_t dash) {
    constexpr std::size_t figuresOfYear = 4;
    const auto place = letters.begin() + static_cast<std::ptrdiff_t>(dash);
    const auto before = std::find_if_not(std::make_reverse_iterator(place), letters.rend(), IsFigure);
    return TextLayout::IsSmallLetter(letters[dash + 1].text[0]) &&
           std::cmp_less(before - std::make_reverse_iterator(place), figuresOfYear);
}

void TellDashes(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    CountDashes(word);
    TellLongDashes(word);
    AddLostDash(word);
    TellLastHyphen(word);
    for (std::size_t i = 1; i + 1 < letters.size(); ++i) {
        const bool mayBeRange = IsFigure(letters[i - 1]) ? !IsBeforeUnit(letters, i) : IsRangeOfNames(letters, i);
        if (letters[i].text == u"-" && mayBeRange) {
            letters[i].text = IsWideDash(word, letters[i - 1].found.rect, letters[i + 1].found.rect) ? u"\u2013" : u"-";
        }
    }
}

void AddOuterDashes(CReadWord& word) {
    AddFirstDash(word);
    AddLastDash(word);
}

void AddStrokesBehind(CReadWord& word) {
    AddUnderscoreBehind(word);
    AddDashBehind(word);
}

}  // namespace Recognition
